#include <gtest/gtest.h>

#include <algorithm>
#include <concepts>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "database/tables/block_record.h"

// Every class has to keep each value that it files. A new class takes part by being registered.

namespace {

using Kind = KyDbDwgFiler::Value;

constexpr const char* kKindNames[] = {
#define KY_KIND_NAME(Name, Type) #Name,
    KY_FILER_VALUES(KY_KIND_NAME)
#undef KY_KIND_NAME
};

struct Item {
  Kind kind;
  std::variant<int32_t, KyDbObjectId, KyGeVector3d, KyGeVector2d, KyGePoint3d, KyDbHardOwnershipId,
               KyDbSoftOwnershipId, KyDbHardPointerId, KyDbSoftPointerId, KyCmColor, double, float, QvStringA,
               KyGeScale3d, KyGePoint2d, int64_t, uint64_t, int16_t, uint32_t, uint16_t, uint8_t, int8_t,
               bool, kds_binary>
      value;

  friend bool operator==(const Item&, const Item&) = default;
  friend void PrintTo(const Item& item, std::ostream* out) {
    *out << kKindNames[static_cast<size_t>(item.kind)];
  }
};
using Stream = std::vector<Item>;

// Keeps every value with its kind. A read of another kind fails, as it would in a drawing file, unless it is
// forgiven and gives nothing.
class TestFiler : public KyDbDwgFiler {
 public:
  explicit TestFiler(KyDb::FilerType type, Stream stream = {}, bool forgives = false)
      : KyDbDwgFiler(type), stream(std::move(stream)), forgives_(forgives) {}

  Stream stream;

  bool nextIs(Kind kind) override { return forgives_ || isNext(kind); }
  Kyad::ErrorStatus readXdata(QvExtendedData&) override { return Kyad::eOk; }
  Kyad::ErrorStatus writeXdata(const QvExtendedData&) override { return Kyad::eOk; }

 protected:
  Kyad::ErrorStatus read(Kind kind, void* value) override {
    if (!isNext(kind)) return forgives_ ? Kyad::eOk : Kyad::eDataShort;
    const auto& item = stream[next_++].value;
    if (kind == Kind::kColor) {
      static_cast<KyCmColor*>(value)->setColor(std::get<KyCmColor>(item).color());
      return Kyad::eOk;
    }
    switch (kind) {
#define KY_READ(Name, Type)                            \
  case Kind::k##Name:                                  \
    *static_cast<Type*>(value) = std::get<Type>(item); \
    break;
      KY_FILER_VALUES(KY_READ)
#undef KY_READ
    }
    return Kyad::eOk;
  }

  Kyad::ErrorStatus write(Kind kind, const void* value) override {
    Item& item = stream.emplace_back();
    item.kind = kind;
    switch (kind) {
#define KY_WRITE(Name, Type)                                    \
  case Kind::k##Name:                                           \
    item.value.emplace<Type>(*static_cast<const Type*>(value)); \
    break;
      KY_FILER_VALUES(KY_WRITE)
#undef KY_WRITE
    }
    if (kind == Kind::kColor) std::get<KyCmColor>(item.value).setN(255);  // colours are filed without it
    return Kyad::eOk;
  }

 private:
  bool isNext(Kind kind) const { return next_ < stream.size() && stream[next_].kind == kind; }

  bool forgives_;
  size_t next_ = 0;
};

// Turns a value into another valid one of its kind.
struct Change {
  KyDbObjectId someObject;

  void operator()(bool& value) const { value = !value; }
  void operator()(std::integral auto& value) const { value ^= 1; }
  void operator()(std::floating_point auto& value) const { value = value == 0 ? 0.5 : value / 2; }
  void operator()(KyDbObjectId& value) const { value = value.isNull() ? someObject : KyDbObjectId(); }
  void operator()(KyCmColor& value) const { value.setRed(value.red() ^ 1); }
  void operator()(QvStringA& value) const { value += "x"; }
  void operator()(kds_binary& value) const { value.push_back(1); }
  void operator()(KyGeScale3d& value) const { value = {value.sx / 2, value.sy / 2, value.sz / 2}; }
  void operator()(KyGePoint2d& value) const { value = {value.y + 0.5, value.x}; }
  void operator()(KyGePoint3d& value) const { value = {value.z + 0.5, value.x, value.y}; }
  // Directions keep their length.
  void operator()(KyGeVector2d& value) const {
    value = {value.y == 0 && value.x == 0 ? 1 : value.y, -value.x};
  }
  void operator()(KyGeVector3d& value) const {
    value = value.isZeroLength() ? KyGeVector3d::kXAxis : KyGeVector3d(value.z, value.x, value.y);
  }
};

// Values that a class doesn't keep as it reads them, by their places after what every object files. Derived
// classes do the same, unless they have a row of their own.
struct Exceptions {
  std::set<size_t> inFiles, inMemory, inShortForm;
  std::set<size_t> inUndo = inMemory;
};
const std::map<std::string, Exceptions> kExceptions = {
    // Linetype, its scale, lineweight, text style and thickness are up to each kind of entity. In files a
    // group of later values begins with its length, and the exact draw order overrules the whole one.
    {"KyDbEntity", {{1, 3, 5, 7, 8, 9, 11}, {2, 3, 5, 7, 10}, {1, 3, 6}}},
    {"KyDbCurve", {{5, 7, 9, 11}, {7}, {}}},
    // Triangles without corners are dropped. A fragment has three unused values, and the ends of its lines
    // only
    // when it has lines.
    {"KyDbText", {{1, 3, 5, 7, 8, 9, 11, 28, 31}, {2, 3, 5, 7, 10, 27, 30}, {1, 3, 6}}},
    {"KyDbMText",
     {{1, 3, 5, 7, 8, 9, 11, 24, 29, 33, 35, 36, 37, 38, 50},
      {2, 3, 5, 7, 10, 23, 28, 31, 32, 38, 39, 40, 41, 54},
      {1, 3, 6},
      {2, 3, 5, 7, 10, 23, 28, 31, 32, 33}}},
    // What follows depends on the type of proxy, and triangles without corners are dropped.
    {"KyDbProxyEntity",
     {{1, 3, 5, 7, 8, 9, 11, 12, 21, 24},
      {2, 3, 5, 7, 10, 11, 20, 23},
      {1, 3, 6, 7},
      {2, 3, 5, 7, 10, 11, 31, 35}}},
    // One number alone makes no spline, and so the empty one stays.
    {"KyDbSpline",
     {{5, 7, 9, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25},
      {7, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24},
      {7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20}}},
    // A plain copy does without the block.
    {"KyDbDimension", {{1, 3, 5, 7, 8, 9, 11}, {2, 3, 5, 7, 10, 21}, {1, 3, 6, 17}}},
    // These begin with a version that isn't read. A document is as long as its chunks, and a value without a
    // type is none.
    {"KyDbQvRegion", {{1, 3, 5, 7, 8, 9, 11, 12}, {2, 3, 5, 7, 10, 11}, {1, 3, 6, 7}}},
    {"KyDbOle2Frame", {{1, 3, 5, 7, 8, 9, 11, 12}, {2, 3, 5, 7, 10, 11, 26, 27}, {1, 3, 6, 7, 22, 23}}},
    {"KyDbCustomEntity", {{1, 3, 5, 7, 8, 9, 11, 12, 14}, {2, 3, 5, 7, 10, 11, 13}, {0, 2}}},
    // Triangles without corners are dropped.
    {"KyDbAttribute", {{1, 3, 5, 7, 8, 9, 11, 30, 33}, {2, 3, 5, 7, 10, 29, 32}, {1, 3, 6}}},
    {"KyDbAttributeDefinition", {{1, 3, 5, 7, 8, 9, 11, 31, 34}, {2, 3, 5, 7, 10, 30, 33}, {1, 3, 6}}},
    // An unused value stands after the colour.
    {"KyDbLayerTableRecord", {{4}, {4}, {4}}},
};

const std::set<size_t>& exceptionsOf(const KyRxClass* itsClass, KyDb::FilerType type) {
  static const Exceptions none;
  const Exceptions* found = &none;
  for (; itsClass && found == &none; itsClass = itsClass->GetParent()) {
    if (const auto row = kExceptions.find(itsClass->name()); row != kExceptions.end()) found = &row->second;
  }
  if (type == KyDb::kFileFiler) return found->inFiles;
  if (type == KyDb::kUndoFiler) return found->inUndo;
  return type == KyDb::kSkipFiler ? found->inShortForm : found->inMemory;
}

class Filing : public testing::TestWithParam<KyDb::FilerType> {
 protected:
  using Object = std::unique_ptr<KyDbObject>;
  static Object create(const KyRxClass* itsClass) {
    return Object(static_cast<KyDbObject*>(itsClass->create()));
  }

  static Stream out(const KyDbObject& object) {
    TestFiler filer(GetParam());
    object.dwgOut(&filer);
    return std::move(filer.stream);
  }
  // What a new object files that has read the stream.
  static Stream inAndOut(const KyRxClass* itsClass, Stream stream, bool forgives = false) {
    const Object object = create(itsClass);
    TestFiler filer(GetParam(), std::move(stream), forgives);
    object->dwgIn(&filer);
    return out(*object);
  }

  // How many values belong to every object.
  size_t sizeOfHead(const Stream& stream) const {
    const Stream head = out(KyDbBlockTable());
    const auto isSameKind = [](const Item& a, const Item& b) { return a.kind == b.kind; };
    const bool hasHead =
        stream.size() >= head.size() && std::equal(head.begin(), head.end(), stream.begin(), isSameKind);
    return hasHead ? head.size() : 0;
  }

  void expectKeepsEveryValue(const KyRxClass* itsClass) const;

  KyDbDatabase database;
};

// Changes one value after another. Where that makes a list longer, the new element takes part from then on.
void Filing::expectKeepsEveryValue(const KyRxClass* itsClass) const {
  constexpr int kMostNewElements = 3;
  Stream stream = out(*create(itsClass));
  EXPECT_EQ(inAndOut(itsClass, stream), stream);

  const std::set<size_t>& exceptions = exceptionsOf(itsClass, GetParam());
  const size_t head = sizeOfHead(stream);
  int newElements = 0;
  for (size_t i = head; i < stream.size(); ++i) {
    if (exceptions.contains(i - head)) continue;
    Stream changed = stream;
    std::visit(Change{database.modelSpace()}, changed[i].value);
    if (inAndOut(itsClass, changed) == changed) continue;

    Stream longer = inAndOut(itsClass, changed, true);
    const bool isList = longer.size() > stream.size() && longer[i] == changed[i];
    EXPECT_TRUE(isList) << "value " << i - head << ", " << testing::PrintToString(changed[i]);
    if (!isList || ++newElements > kMostNewElements) continue;
    EXPECT_EQ(inAndOut(itsClass, longer), longer);
    stream = std::move(longer);
  }
}

}  // namespace

TEST_P(Filing, KeepsEveryValueOfEveryClass) {
  std::vector<const KyRxClass*> classes{KyDbObject::desc()};
  for (size_t i = 0; i < classes.size(); ++i) {
    SCOPED_TRACE(classes[i]->name());
    if (create(classes[i])) expectKeepsEveryValue(classes[i]);
    for (const KyRxClass* child = classes[i]->GetChild(); child; child = child->GetSibling()) {
      classes.push_back(child);
    }
  }
  EXPECT_GT(classes.size(), 20);
}

INSTANTIATE_TEST_SUITE_P(Each, Filing,
                         testing::Values(KyDb::kFileFiler, KyDb::kCopyFiler, KyDb::kUndoFiler,
                                         KyDb::kReferencesFiler, KyDb::kShareFiler, KyDb::kSkipFiler));
