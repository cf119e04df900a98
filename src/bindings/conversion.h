#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <tuple>
#include <variant>
#include <vector>

#include "bindings/wrapper.h"
#include "database/values/color.h"
#include "foundation/drawing_text.h"
#include "foundation/path_argument.h"
#include "geometry/basics/values.h"

class KyDbDatabase;

// Values on their way between scripts and the engine, in three sets of overloads:
//   fromJs   reads one value that stands alone, as when a property is assigned
//   take     reads the next argument of a call, or several where the type allows it: a point may come as an
//            object, as an array, or as two or three numbers
//   toJs     makes the answer for the script
// A type of its own gets its overloads beside it, in this namespace; the rows of class_table.h find them by
// themselves.
namespace js {

using QvJSPoint = QvJSValue<KyGePoint3d>;
using QvJSVector = QvJSValue<KyGeVector3d>;
using QvJSMatrix = QvJSValue<KyGeMatrix3d>;

struct Script;

// What any code may ask of two classes without knowing their members.
struct QvNodeLibCall {
  // A new "Database" each time, which only borrows the drawing; undefined for null.
  static v8::Local<v8::Value> returnDatabase(Script& script, KyDbDatabase* database);
  // Null for anything but a "Point".
  static QvJSPoint* getJsPoint(v8::Local<v8::Value> value) { return unwrapThis<QvJSPoint>(value); }
};

using Call = v8::FunctionCallbackInfo<v8::Value>;

// The script that called us: one of these begins each call. Reading its values can run any code of its own,
// which may throw: everything stops then, and the exception goes on to the script.
struct Script {
  explicit Script(v8::Isolate* isolate) : isolate(isolate) {}

  v8::Isolate* isolate;
  bool threw = false;

  v8::Local<v8::Context> context() const { return isolate->GetCurrentContext(); }

  // What V8 could read; false when the script threw.
  template <class Maybe, class Value>
  bool get(Maybe maybe, Value& value) {
    if (!maybe.To(&value)) threw = true;
    return !threw;
  }
};

// Hands on the elements of an array, up to `limit`, until `visit` answers false. False when the script threw,
// and for arrays so long that they can hold hardly anything: a script gets four thousand million elements for
// nothing.
template <class Visit>
bool visitElements(Script& script, v8::Local<v8::Array> array, uint32_t limit, Visit visit) {
  constexpr uint32_t kLongest = 1 << 25;
  const uint32_t count = std::min(limit, array->Length());
  if (count > kLongest) return false;
  for (uint32_t index = 0; index < count; ++index) {
    const v8::HandleScope elementScope(script.isolate);
    v8::Local<v8::Value> element;
    if (!array->Get(script.context(), index).ToLocal(&element)) script.threw = true;
    if (script.threw || !visit(element)) break;
  }
  return !script.threw;
}

// The arguments of one call, read from left to right.
class Args : public Script {
 public:
  explicit Args(const Call& call) : Script(call.GetIsolate()), call_(call) {}

  int left() const { return call_.Length() - next_; }
  // The argument so many places on; undefined after the last.
  v8::Local<v8::Value> operator[](int ahead) const { return call_[next_ + ahead]; }
  void skip(int count) { next_ += count; }

 private:
  const Call& call_;
  int next_ = 0;
};

// Each conversion has a name, and the overload by which rows find it.
#define JS_FROM(name, Type)                                                   \
  bool name(Script& script, v8::Local<v8::Value> value, Type& out);           \
  inline bool fromJs(Script& script, v8::Local<v8::Value> value, Type& out) { \
    return name(script, value, out);                                          \
  }
#define JS_TAKE(name, Type)         \
  bool name(Args& args, Type& out); \
  inline bool take(Args& args, Type& out) { return name(args, out); }
#define JS_TAKE_ONE(name, Type)                                          \
  inline bool name(Args& args, Type& out) { return takeOne(args, out); } \
  inline bool take(Args& args, Type& out) { return name(args, out); }
#define JS_TO(name, Type)                                \
  v8::Local<v8::Value> name(Script& script, Type value); \
  inline v8::Local<v8::Value> toJs(Script& script, Type value) { return name(script, value); }
#define JS_TO_ARRAY(name, Type)                                              \
  inline v8::Local<v8::Value> name(Script& script, std::vector<Type> list) { \
    return listToJsArray(script, list);                                      \
  }                                                                          \
  inline v8::Local<v8::Value> toJs(Script& script, std::vector<Type> list) { \
    return name(script, std::move(list));                                    \
  }

// A false answer means that the value is of another kind; what was read until then is worth nothing.
JS_FROM(jsToDouble, double)
// Whole numbers: what stands after the point is cut off.
JS_FROM(jsToInt, int32_t)
bool fromJs(Script& script, v8::Local<v8::Value> value, uint32_t& number);
bool fromJs(Script& script, v8::Local<v8::Value> value, int64_t& number);
// A whole number that is kept. One that 32 bits can't hold is refused, or it would be kept as another one.
struct KeptInt {
  constexpr KeptInt(int32_t number = 0) : number(number) {}
  operator int32_t() const { return number; }
  int32_t number;
};
bool fromJs(Script& script, v8::Local<v8::Value> value, KeptInt& kept);
// The same for 32 bits that may stand for anything: colours and checksums come without a sign.
struct KeptBits : KeptInt {};
bool fromJs(Script& script, v8::Local<v8::Value> value, KeptBits& kept);
// A size or angle without which a thing is still seen: 0 for one that is missing, no number, or infinite.
struct SizeOrNone {
  SizeOrNone(double given = 0) : size(std::isfinite(given) ? given : 0) {}
  operator double() const { return size; }
  double size;
};
bool fromJs(Script& script, v8::Local<v8::Value> value, SizeOrNone& kept);
// Undefined counts as false.
JS_FROM(jsToBool, bool)
// Texts end at their first zero character.
JS_FROM(jsToLocalString, QvStringA)
bool fromJs(Script& script, v8::Local<v8::Value> value, std::string& utf8);
// A path with a zero character in it is refused and logged: its beginning would name another file.
bool fromJs(Script& script, v8::Local<v8::Value> value, QvPathArgument& path);
// A text that holds its zero characters too, in UTF-8.
struct WholeText {
  std::string utf8;
};
bool fromJs(Script& script, v8::Local<v8::Value> value, WholeText& text);
// "#RRGGBB", "R,G,B" or "R,G,B,alpha", an array of these numbers, or an index as text, number or array.
JS_FROM(jsToColor, KyCmColor)
// An array of two numbers or more, or an object of the class. A vector may also be an array of one, which
// stands for all three coordinates. A third coordinate that is no number is 0.
JS_FROM(jsToPoint3d, KyGePoint3d)
JS_FROM(jsToVector3d, KyGeVector3d)
// An array of colours; black stands for an element that is none.
JS_FROM(jsArrayToColors, std::vector<KyCmColor>)
// An array of numbers, two for each point. The list ends at the first element that is no number.
JS_FROM(jsArrayToPoints, std::vector<KyGePoint3d>)

// An object of exactly this class.
template <class Value>
bool fromJs(Script&, v8::Local<v8::Value> value, const QvJSValue<Value>*& native) {
  native = unwrapThis<QvJSValue<Value>>(value);
  return native;
}

// Reads the next argument as a value that stands alone. So are the arguments of all types that have no `take`
// of their own.
template <class Value>
bool takeOne(Args& args, Value& value) {
  if (args.left() <= 0 || !fromJs(args, args[0], value)) return false;
  args.skip(1);
  return true;
}
template <class Value>
bool take(Args& args, Value& value) {
  return takeOne(args, value);
}
JS_TAKE_ONE(getArgInt, int32_t)
JS_TAKE_ONE(getArgUInt, uint32_t)
JS_TAKE_ONE(getArgInt64, int64_t)
JS_TAKE_ONE(getArgDouble, double)
JS_TAKE_ONE(getArgString, QvStringA)
JS_TAKE_ONE(getArgUtf8String, std::string)
JS_TAKE_ONE(getStringArg, QvPathArgument)
JS_TAKE_ONE(getArgJsVector, const QvJSVector*)
// True or false and nothing else.
JS_TAKE(getArgBool, bool)
// One value as `fromJs` reads it, or two or three numbers; only two where the type has two coordinates.
JS_TAKE(getArgPoint3d, KyGePoint3d)
JS_TAKE(getArgPoint2d, KyGePoint2d)
JS_TAKE(getArgVector3d, KyGeVector3d)
// A text or an array, or one, three or four numbers.
JS_TAKE(getArgColor, KyCmColor)
// The numbers of an array, or one or more numbers in a row.
JS_TAKE(getArgDoubles, std::vector<double>)

// An argument that may be missing.
template <class Value>
bool take(Args& args, std::optional<Value>& value) {
  return args.left() <= 0 || take(args, value.emplace());
}

// One argument that is read as `fromJs` reads a value: bare numbers make no point or vector.
template <class Value>
struct Single {
  Value value;
};
template <class Value>
bool take(Args& args, Single<Value>& single) {
  return takeOne(args, single.value);
}

// An argument that must be there, but may be of any type. One that can't be read leaves a fresh value.
template <class Value>
struct Lenient {
  Value value{};
};
template <class Value>
bool take(Args& args, Lenient<Value>& lenient) {
  if (args.left() <= 0) return false;
  if (take(args, lenient.value)) return true;
  lenient.value = Value{};
  args.skip(1);
  return !args.threw;
}

// An argument that must be there, but may be null or undefined: then `instead` counts.
template <class Value, int instead = 0>
struct OrElse {
  Value value{instead};
};
template <class Value, int instead>
bool take(Args& args, OrElse<Value, instead>& argument) {
  if (args.left() <= 0 || !args[0]->IsNullOrUndefined()) return take(args, argument.value);
  args.skip(1);
  return true;
}

// As the last parameter of a row: no more arguments may follow.
struct NoMore {};
inline bool take(Args& args, NoMore&) { return args.left() <= 0; }

// Makes an object of the class without running its constructor. Empty when the script is being stopped.
v8::Local<v8::Value> newObject(Script& script, JsClass jsClass, std::unique_ptr<QvJSObjectBase> native);

// Work without a result answers undefined.
inline v8::Local<v8::Value> toJs(Script& script, std::monostate) { return v8::Undefined(script.isolate); }
JS_TO(doubleToJs, double)
JS_TO(intToJs, int32_t)
v8::Local<v8::Value> toJs(Script& script, uint32_t number);
inline v8::Local<v8::Value> boolToJs(Script& script, bool flag) {
  return v8::Boolean::New(script.isolate, flag);
}
// For `bool` alone: a pointer that slipped in here would count as true.
v8::Local<v8::Value> toJs(Script& script, std::same_as<bool> auto flag) { return boolToJs(script, flag); }
JS_TO(stringAToJs, const QvStringA&)
JS_TO(utf8StringToJs, const std::string&)
// "R,G,B".
JS_TO(colorToJsString, const KyCmColor&)
JS_TO(pointToJs, const KyGePoint3d&)
JS_TO(scaleToJs, const KyGeScale3d&)
JS_TO(vectorToJs, const KyGeVector3d&)
JS_TO(matrixToJs, const KyGeMatrix3d&)

// A missing value is undefined.
template <class Value>
v8::Local<v8::Value> toJs(Script& script, const std::optional<Value>& value) {
  if (!value) return v8::Undefined(script.isolate);
  return toJs(script, *value);
}

// An array. Objects that have an owner are handed over.
template <class Value>
v8::Local<v8::Value> listToJsArray(Script& script, std::vector<Value>& values) {
  std::vector<v8::Local<v8::Value>> elements;
  elements.reserve(values.size());
  for (auto& value : values) elements.push_back(toJs(script, std::move(value)));
  if (script.threw) return {};
  return v8::Array::New(script.isolate, elements.data(), elements.size());
}
template <class Value>
v8::Local<v8::Value> toJs(Script& script, std::vector<Value> values) {
  return listToJsArray(script, values);
}
JS_TO_ARRAY(doublesToJsArray, double)
JS_TO_ARRAY(intsToJsArray, int32_t)
JS_TO_ARRAY(colorsToJsArray, KyCmColor)
JS_TO_ARRAY(pointsToJsArray, KyGePoint3d)

// Several results become one array.
template <class... Values>
v8::Local<v8::Value> toJs(Script& script, const std::tuple<Values...>& values) {
  return std::apply(
      [&](const auto&... value) -> v8::Local<v8::Value> {
        v8::Local<v8::Value> elements[] = {toJs(script, value)...};
        if (script.threw) return {};
        return v8::Array::New(script.isolate, elements, std::size(elements));
      },
      values);
}

}  // namespace js
