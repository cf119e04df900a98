#include "bindings/value_list.h"

namespace js {
namespace {

// Answers true, so that scripts see that all arguments were right.
template <auto Add, class Value>
constexpr auto add = method<[](QvResbuf& self, Value value, std::optional<int32_t> code) {
  (self.*Add)(value, code.value_or(QvResbuf::kNoCode));
  return true;
}>;

// The value at an index; zero, empty or null when it is of another type.
template <auto At>
constexpr auto at = method<[](const QvResbuf& self, int32_t index) { return (self.*At)(index, nullptr); }>;

// A point alone may go without a code, bare numbers may not.
struct PointItem {
  KyGePoint3d point;
  int32_t code = QvResbuf::kNoCode;
};
bool take(Args& args, PointItem& item) {
  const bool isAlone = args.left() == 1;
  return take(args, item.point) && (isAlone || take(args, item.code));
}

// False, and nothing is added, if the code is one of 16 bits and can't hold the number.
bool addLong(QvResbuf& self, KeptBits value, std::optional<int32_t> code) {
  self.AddLong(value, code.value_or(QvResbuf::kNoCode));
  const int32_t last = self.GetCount() - 1;
  const bool fits = value == static_cast<int16_t>(value) || value == static_cast<uint16_t>(value);
  const bool isCut = !fits && self.AtLong(last) == static_cast<int16_t>(value);
  if (isCut) self.Remove(last);
  return !isCut;
}

constexpr MethodRow listMethods[] = {
    {"addAppName", method<[](QvResbuf& self, QvStringA name) {
       self.AddString(name.c_str(), kApplicationCode);
       return true;
     }>},
    {"atDouble", at<&QvResbuf::AtDouble>},
    {"addDouble", add<&QvResbuf::AddDouble, double>},
    {"atLong", at<&QvResbuf::AtLong>},
    {"addLong", method<addLong>},
    {"atObjectId", at<&QvResbuf::AtObjectId>},
    {"addObjectId", method<[](QvResbuf& self, KyDbObjectId id) {
       self.AddObjectId(id);
       return true;
     }>},
    {"addObjectIdEx", method<[](QvResbuf& self, KyDbObjectId id, int32_t code) {
       self.AddObjectId(id, code);
       return true;
     }>},
    {"atString", at<&QvResbuf::AtString>},
    {"addString", method<[](QvResbuf& self, QvStringA text, std::optional<int32_t> code) {
       self.AddString(text.c_str(), code.value_or(QvResbuf::kNoCode));
       return true;
     }>},
    {"atPoint", at<&QvResbuf::AtPoint>},
    {"addPoint", method<[](QvResbuf& self, PointItem item) {
       self.AddPoint(item.point, item.code);
       return true;
     }>},
    {"itemDataType", method<&QvResbuf::ItemDataType, kBufferError>},
    {"printData", nothing},
    {"remove", method<[](QvResbuf& self, int32_t index) {
       self.Remove(index);
       return true;
     }>},
    {"removeAll", method<[](QvResbuf& self) {
       self.RemoveAll();
       return true;
     }>},
};
constexpr AccessorRow listAccessors[] = {readOnly<&QvResbuf::GetCount>("count")};

const Definition list{"Resbuf",
                      {.methods = listMethods, .accessors = listAccessors, .empty = makeNative<QvJSResbuf>}};

}  // namespace

v8::Local<v8::Value> toJs(Script& script, QvResbufChain chain) {
  auto native = std::make_unique<QvJSResbuf>();
  resbuf* values = chain.release();
  native->value.Init(values);
  return newObject(script, "Resbuf", std::move(native));
}

}  // namespace js
