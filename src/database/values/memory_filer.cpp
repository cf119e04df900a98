#include "database/values/memory_filer.h"

#include <algorithm>
#include <concepts>
#include <cstring>
#include <string_view>
#include <type_traits>

#include "database/objects/id_mapping.h"
#include "database/objects/object.h"

namespace {

// `Filed<T>` tells how values of the C++ type T are filed: with which type in front, and in which form
// (`Bare`). A number may be read back as a number of another C++ type that has the same form.
template <int16_t Type, class BareType>
struct FiledNumber {
  static constexpr int16_t type = Type;
  using Bare = BareType;
  template <class T>
  static Bare bare(T value) {
    return static_cast<Bare>(value);
  }
  template <class T>
  static void assign(T& value, Bare bare) {
    value = static_cast<T>(bare);
  }
};
template <class T>
struct Filed : FiledNumber<kShortCode, int16_t> {};
template <std::floating_point T>
struct Filed<T> : FiledNumber<kRealCode, double> {};
template <std::integral T>
requires(sizeof(T) == 4) struct Filed<T> : FiledNumber<kLongCode, int32_t> {
};
template <std::integral T>
requires(sizeof(T) == 8) struct Filed<T> : FiledNumber<kIdValue, int64_t> {
};

struct Coordinates {
  double x, y, z;
};

template <class T>
requires requires(T point) { point.x; }
struct Filed<T> {
  static constexpr int16_t type = kPointCode;
  using Bare = Coordinates;
  static Bare bare(const T& point) {
    if constexpr (requires { point.z; }) {
      return {point.x, point.y, point.z};
    } else {
      return {point.x, point.y, 0};
    }
  }
  static void assign(T& point, const Bare& bare) {
    if constexpr (requires { point.z; }) {
      point.set(bare.x, bare.y, bare.z);
    } else {
      point.set(bare.x, bare.y);
    }
  }
};

template <>
struct Filed<KyGeScale3d> {
  static constexpr int16_t type = kPointCode;
  using Bare = Coordinates;
  static Bare bare(const KyGeScale3d& scale) { return {scale.sx, scale.sy, scale.sz}; }
  static void assign(KyGeScale3d& scale, const Bare& bare) { scale = {bare.x, bare.y, bare.z}; }
};

template <int16_t Type>
struct FiledId {
  static constexpr int16_t type = Type;
  using Bare = uint64_t;
  static Bare bare(KyDbObjectId id) { return id.asOldId(); }
  static void assign(KyDbObjectId& id, Bare bare) { id.setFromOldId(bare); }
};
template <>
struct Filed<KyDbObjectId> : FiledId<kIdValue> {};
template <int kind>
struct Filed<KyDbReference<kind>> : FiledId<kIdValue - kind> {};

template <>
struct Filed<KyCmColor> {
  static constexpr int16_t type = kLongCode;
  using Bare = uint32_t;
  static Bare bare(const KyCmColor& color) { return color.color(); }
  static void assign(KyCmColor& color, Bare bare) { color.setColor(bare); }
};

// Texts are filed with their final zero, so that nodes can look at them in place.
template <>
struct Filed<QvStringA> {
  static constexpr int16_t type = kTextCode;
  using Bare = std::string_view;
  static Bare bare(const QvStringA& text) { return {text.c_str(), text.length() + 1}; }
  static void assign(QvStringA& text, Bare bare) {
    text = QvStringA::fromBytes(bare.substr(0, bare.empty() ? 0 : bare.size() - 1));
  }
};

template <>
struct Filed<kds_binary> {
  static constexpr int16_t type = kBytesCode;
  using Bare = std::string_view;
  static Bare bare(const kds_binary& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
  }
  static void assign(kds_binary& bytes, Bare bare) { bytes.assign(bare.begin(), bare.end()); }
};

// How a value of a given kind is filed. Of an Int only the low 16 bits are.
template <KyDbDwgFiler::Value kind, class T>
using FiledAs = Filed<std::conditional_t<kind == KyDbDwgFiler::Value::kInt, int16_t, T>>;

constexpr int16_t kFiledTypes[] = {
#define KY_FILED_TYPE(Name, Type) FiledAs<KyDbDwgFiler::Value::k##Name, Type>::type,
    KY_FILER_VALUES(KY_FILED_TYPE)
#undef KY_FILED_TYPE
};

// Reading and writing the bytes of a bare value, which may stand at any address. Texts and chunks begin with
// their length.
template <class Bare>
constexpr size_t sizeOf(const Bare&) {
  return sizeof(Bare);
}
size_t sizeOf(std::string_view bytes) { return sizeof(uint32_t) + bytes.size(); }

template <class Bare>
void store(uint8_t* to, const Bare& bare) {
  std::memcpy(to, &bare, sizeof(Bare));
}
void store(uint8_t* to, std::string_view bytes) {
  store(to, static_cast<uint32_t>(bytes.size()));
  if (!bytes.empty()) std::memcpy(to + sizeof(uint32_t), bytes.data(), bytes.size());
}

template <class Bare>
void load(const uint8_t* from, Bare& bare) {
  std::memcpy(&bare, from, sizeof(Bare));
}
void load(const uint8_t* from, std::string_view& bytes) {
  uint32_t length;
  load(from, length);
  bytes = {reinterpret_cast<const char*>(from + sizeof(length)), length};
}

size_t sizeInNode(QvNodeValue value) {
  switch (value) {
    case QvNodeValue::kNone:
      return 0;
    case QvNodeValue::kShort:
      return sizeof(int16_t);
    case QvNodeValue::kLong:
      return sizeof(int32_t);
    case QvNodeValue::kPoint:
      return sizeof(Coordinates);
    default:
      return sizeof(uint64_t);
  }
}

// Most objects fit, so that filing them takes memory once.
constexpr size_t kUsualSize = 240;

}  // namespace

bool KyDbDwgFilerImplement::isType(size_t place, int16_t type) const {
  if (place == end_) return false;
  int16_t there;
  load(&values_.bytes_[place], there);
  return there == type;
}

std::string_view KyDbDwgFilerImplement::valueAt(size_t place) const {
  int16_t type;
  const uint8_t* bytes = &values_.bytes_[place];
  load(bytes, type);
  bytes += sizeof(type);
  const QvNodeValue value = qvNodeValue(type);
  if (value != QvNodeValue::kString && value != QvNodeValue::kChunk) {
    return {reinterpret_cast<const char*>(bytes), sizeInNode(value)};
  }
  std::string_view view;
  load(bytes, view);
  return view;
}

size_t KyDbDwgFilerImplement::after(size_t place) const {
  const std::string_view value = valueAt(place);
  return reinterpret_cast<const uint8_t*>(value.data() + value.size()) - values_.bytes_.data();
}

uint8_t* KyDbDwgFilerImplement::insert(int16_t type, size_t length) {
  auto& bytes = values_.bytes_;
  const size_t size = sizeof(type) + length;
  if (size > bytes.size() - end_) bytes.resize(std::max({kUsualSize, 2 * bytes.size(), end_ + size}));
  uint8_t* place = &bytes[next_];
  if (next_ != end_) std::memmove(place + size, place, end_ - next_);
  if (next_ < scan_) scan_ += size;
  end_ += size;
  next_ += size;
  store(place, type);
  return place + sizeof(type);
}

template <class Bare>
void KyDbDwgFilerImplement::put(int16_t type, const Bare& bare) {
  store(insert(type, sizeOf(bare)), bare);
}

template <class Bare>
bool KyDbDwgFilerImplement::take(int16_t type, Bare& bare) {
  if (!isType(next_, type)) return false;
  load(&values_.bytes_[next_] + sizeof(type), bare);
  next_ += sizeof(type) + sizeOf(bare);
  return true;
}

Kyad::ErrorStatus KyDbDwgFilerImplement::write(Value kind, const void* value) {
  switch (kind) {
#define KY_WRITE(Name, Type)                                       \
  case Value::k##Name: {                                           \
    using Form = FiledAs<Value::k##Name, Type>;                    \
    put(Form::type, Form::bare(*static_cast<const Type*>(value))); \
    break;                                                         \
  }
    KY_FILER_VALUES(KY_WRITE)
#undef KY_WRITE
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDwgFilerImplement::read(Value kind, void* value) {
  // A missing colour is white, everything else zero or empty.
  if (kind == Value::kColor && !nextIs(kind)) {
    static_cast<KyCmColor*>(value)->setColorIndex(7);
    return Kyad::eOk;
  }
  switch (kind) {
#define KY_READ(Name, Type)                         \
  case Value::k##Name: {                            \
    using Form = FiledAs<Value::k##Name, Type>;     \
    Form::Bare bare{};                              \
    take(Form::type, bare);                         \
    Form::assign(*static_cast<Type*>(value), bare); \
    break;                                          \
  }
    KY_FILER_VALUES(KY_READ)
#undef KY_READ
  }
  return Kyad::eOk;
}

bool KyDbDwgFilerImplement::nextIs(Value kind) {
  return isType(next_, kFiledTypes[static_cast<size_t>(kind)]);
}

Kyad::ErrorStatus KyDbDwgFilerImplement::readTempObject(KyRxObject*& object) {
  object = nullptr;
  take(kObjectValue, object);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDwgFilerImplement::writeTempObject(KyRxObject* object) {
  put(kObjectValue, object);
  return Kyad::eOk;
}

// Extended data stands between two markers. For each application there is its name, and after that its
// values.
Kyad::ErrorStatus KyDbDwgFilerImplement::writeXdata(const QvExtendedData& data) {
  insert(kExtendedDataBegin, 0);
  for (const auto& [application, chain] : data) {
    put(kExtendedDataName, Filed<QvStringA>::bare(application));
    for (const resbuf* node = chain.get(); node; node = node->next) {
      if (qvIsCopied(node->type)) putNode(*node);
    }
  }
  insert(kExtendedDataEnd, 0);
  return Kyad::eOk;
}

Kyad::ErrorStatus KyDbDwgFilerImplement::readXdata(QvExtendedData& data) {
  data.clear();
  if (!isType(next_, kExtendedDataBegin)) return Kyad::eOk;
  next_ = after(next_);
  std::string_view name;
  while (take(kExtendedDataName, name)) {
    QvStringA application;
    Filed<QvStringA>::assign(application, name);
    KrxDbgRbList nodes;
    for (; next_ != end_ && !isType(next_, kExtendedDataName) && !isType(next_, kExtendedDataEnd);
         next_ = after(next_)) {
      nodes.addTail(qvCopyNode(nodeAt(next_)));
    }
    if (!nodes.isEmpty()) data.emplace(std::move(application), nodes.orphanData());
  }
  if (isType(next_, kExtendedDataEnd)) next_ = after(next_);
  return Kyad::eOk;
}

QvFiledValues KyDbDwgFilerImplement::releaseValues() {
  values_.bytes_.resize(end_);
  values_.bytes_.shrink_to_fit();
  QvFiledValues values = std::move(values_);
  setValues({});
  return values;
}

void KyDbDwgFilerImplement::setValues(QvFiledValues values) {
  values_ = std::move(values);
  end_ = values_.bytes_.size();
  next_ = scan_ = 0;
}

// Values as nodes.

resbuf KyDbDwgFilerImplement::nodeAt(size_t place) const {
  resbuf node{};
  load(&values_.bytes_[place], node.type);
  const std::string_view value = valueAt(place);
  auto* bytes = const_cast<char*>(value.data());
  switch (qvNodeValue(node.type)) {
    case QvNodeValue::kString:
      node.value.string = bytes;
      break;
    case QvNodeValue::kChunk:
      node.value.chunk = {static_cast<uint32_t>(value.size()), reinterpret_cast<uint8_t*>(bytes)};
      break;
    default:
      std::memcpy(&node.value, bytes, value.size());
  }
  return node;
}

void KyDbDwgFilerImplement::putNode(const resbuf& node) {
  const QvNodeValue value = qvNodeValue(node.type);
  switch (value) {
    case QvNodeValue::kString:
      put(node.type, Filed<QvStringA>::bare(node.value.string));
      break;
    case QvNodeValue::kChunk:
      put(node.type,
          std::string_view(reinterpret_cast<char*>(node.value.chunk.bytes), node.value.chunk.length));
      break;
    case QvNodeValue::kObject:
      writeTempObject(nullptr);  // the object is deleted with its chain
      break;
    default:
      std::memcpy(insert(node.type, sizeInNode(value)), &node.value, sizeInNode(value));
  }
}

resbuf* KyDbDwgFilerImplement::copyData() const {
  KrxDbgRbList nodes;
  for (size_t place = 0; place != end_; place = after(place)) nodes.addTail(qvCopyNode(nodeAt(place)));
  return nodes.orphanData();
}

const resbuf* KyDbDwgFilerImplement::GetData() { return shown_.emplace_front(copyData()).get(); }

resbuf* KyDbDwgFilerImplement::ReleaseData() {
  resbuf* chain = copyData();
  setValues({});
  return chain;
}

void KyDbDwgFilerImplement::SetData(resbuf*& chain) {
  setValues({});
  for (const resbuf* node = chain; node; node = node->next) putNode(*node);
  next_ = 0;
  Qv::kyutRelRb(std::exchange(chain, nullptr));
}

const resbuf* KyDbDwgFilerImplement::readResbuf() {
  if (next_ == end_) return nullptr;
  const resbuf node = nodeAt(next_);
  next_ = after(next_);
  return shown_.emplace_front(qvCopyNode(node)).get();
}

const resbuf* KyDbDwgFilerImplement::readResbuf(int type) {
  return isType(next_, static_cast<int16_t>(type)) ? readResbuf() : nullptr;
}

void KyDbDwgFilerImplement::writeResbuf(resbuf* node) {
  if (const QvResbufChain given{node}) putNode(*given);
}

// Positions, which count values.

int32_t KyDbDwgFilerImplement::countTo(size_t target) const {
  int32_t count = 0;
  for (size_t place = 0; place < target; place = after(place)) ++count;
  return count;
}

int32_t KyDbDwgFilerImplement::tell() const { return countTo(end_); }

Kyad::ErrorStatus KyDbDwgFilerImplement::seek(int32_t offset, int32_t whence) {
  int64_t target = 0;
  if (whence == 0) target = offset;
  if (whence == 1) target = int64_t{countTo(next_)} + offset;
  if (whence == 2) target = int64_t{tell()} + offset;
  next_ = 0;
  for (; target > 0 && next_ != end_; --target) next_ = after(next_);
  return Kyad::eOk;
}

// Ids, and replacing them.

uint8_t* KyDbDwgFilerImplement::nextId(size_t& place, int16_t firstType, int16_t lastType) {
  while (place != end_) {
    int16_t type;
    uint8_t* bytes = &values_.bytes_[place];
    load(bytes, type);
    place = after(place);
    if (lastType <= type && type <= firstType) return bytes + sizeof(type);
  }
  return nullptr;
}

bool KyDbDwgFilerImplement::getNextDeepCloneObject(KyDbObjectId& id) {
  const uint8_t* bytes = nextId(scan_);
  if (bytes) load(bytes, id);
  return bytes;
}

bool KyDbDwgFilerImplement::getNextOwnedObject(KyDbObjectId& id) {
  const uint8_t* bytes = nextId(scan_, kHardOwnerValue, kSoftOwnerValue);
  if (bytes) load(bytes, id);
  return bytes;
}

bool KyDbDwgFilerImplement::replaceId(const KyArray<KyDbObjectId>& ids) {
  if (ids.isEmpty()) return false;
  size_t place = 0;
  int32_t count = 0;
  while (uint8_t* bytes = nextId(place)) {
    if (count == ids.length()) return false;
    store(bytes, ids[count++]);
  }
  return count == ids.length();
}

template <class Translate>
bool KyDbDwgFilerImplement::translateIds(Translate translate) {
  bool changed = false;
  size_t place = 0;
  while (uint8_t* bytes = nextId(place)) {
    KyDbObjectId id;
    load(bytes, id);
    const KyDbObjectId copy = translate(id);
    changed |= copy != id;
    store(bytes, copy);
  }
  return changed;
}

bool KyDbDwgFilerImplement::replaceId(const KyDbCloneIdMapping& mapping) {
  return translateIds([&mapping](KyDbObjectId id) { return mapping.translated(id); });
}

bool KyDbDwgFilerImplement::replaceId(const KyDbIdMapping& mapping) {
  KyDbDatabase *source, *destination;
  mapping.origDb(source);
  mapping.destDb(destination);
  return translateIds([&](KyDbObjectId id) {
    KyDbIdPair pair;
    pair.setKey(id);
    if (mapping.compute(pair)) return pair.value();
    const bool staysBehind = source != destination && id.isValid() && id.peek()->database() == source;
    return staysBehind ? KyDbObjectId() : id;
  });
}
