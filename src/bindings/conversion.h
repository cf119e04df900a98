#pragma once

#include <algorithm>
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
#include "geometry/values.h"

// Values on their way between scripts and the engine, in three sets of overloads: `take` reads arguments,
// `fromJs` one value that stands alone (an assigned one, say), `toJs` makes the answer. A type of its own
// gets its overloads beside it, in this namespace; the rows of class_table.h find them by themselves.
namespace js {

using QvJSPoint = QvJSValue<KyGePoint3d>;
using QvJSVector = QvJSValue<KyGeVector3d>;
using QvJSMatrix = QvJSValue<KyGeMatrix3d>;

using Call = v8::FunctionCallbackInfo<v8::Value>;

// Ends the drawings that only collected objects owned. A collection may come while a member works on such a
// drawing, so it waits until the next call begins.
void endAbandonedDrawings();

// The script that called us: one of these begins each call. Reading its values can run any code of its own,
// which may throw: everything stops then, and the exception goes on to the script.
struct Script {
  explicit Script(v8::Isolate* isolate) : isolate(isolate) { endAbandonedDrawings(); }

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
  // The one so many places on; undefined after the last.
  v8::Local<v8::Value> operator[](int ahead) const { return call_[next_ + ahead]; }
  void skip(int count) { next_ += count; }

 private:
  const Call& call_;
  int next_ = 0;
};

// A false answer means that the value is of another kind; what was read until then is worth nothing.
bool fromJs(Script& script, v8::Local<v8::Value> value, double& number);
// These three cut a number off towards zero.
bool fromJs(Script& script, v8::Local<v8::Value> value, int32_t& number);
bool fromJs(Script& script, v8::Local<v8::Value> value, uint32_t& number);
bool fromJs(Script& script, v8::Local<v8::Value> value, int64_t& number);
// Undefined counts as false.
bool fromJs(Script& script, v8::Local<v8::Value> value, bool& flag);
// Texts end at their first zero character.
bool fromJs(Script& script, v8::Local<v8::Value> value, QvStringA& text);
bool fromJs(Script& script, v8::Local<v8::Value> value, std::string& utf8);
// A text that holds its zero characters too, in UTF-8.
struct WholeText {
  std::string utf8;
};
bool fromJs(Script& script, v8::Local<v8::Value> value, WholeText& text);
// "#RRGGBB", "R,G,B" or "R,G,B,alpha", an array of these numbers, or an index as text, number or array.
bool fromJs(Script& script, v8::Local<v8::Value> value, KyCmColor& color);
// An array of two numbers or more, or an object of the class. A vector may also be an array of one, which
// stands for all three coordinates.
bool fromJs(Script& script, v8::Local<v8::Value> value, KyGePoint3d& point);
bool fromJs(Script& script, v8::Local<v8::Value> value, KyGeVector3d& vector);
// An array of colours; black stands for an element that is none.
bool fromJs(Script& script, v8::Local<v8::Value> value, std::vector<KyCmColor>& colors);
// An array of numbers, two for each point. The list ends at the first element that is no number.
bool fromJs(Script& script, v8::Local<v8::Value> value, std::vector<KyGePoint3d>& points);

// An object of exactly this class.
template <class Value>
bool fromJs(Script&, v8::Local<v8::Value> value, const QvJSValue<Value>*& native) {
  native = nativeAs<QvJSValue<Value>>(nativeOf(value));
  return native;
}

template <class Value>
bool take(Args& args, Value& value) {
  if (args.left() <= 0 || !fromJs(args, args[0], value)) return false;
  args.skip(1);
  return true;
}
// True or false and nothing else.
bool take(Args& args, bool& flag);
// One value as above, or two or three numbers; two where the type has two coordinates.
bool take(Args& args, KyGePoint3d& point);
bool take(Args& args, KyGePoint2d& point);
bool take(Args& args, KyGeVector3d& vector);
// A text or an array, or one, three or four numbers.
bool take(Args& args, KyCmColor& color);
// The numbers of an array, or one or more numbers in a row.
bool take(Args& args, std::vector<double>& numbers);

// An argument that may be missing.
template <class Value>
bool take(Args& args, std::optional<Value>& value) {
  return args.left() <= 0 || take(args, value.emplace());
}

// One argument, read as an assigned value: bare numbers make no point or vector.
template <class Value>
struct Single {
  Value value;
};
template <class Value>
bool take(Args& args, Single<Value>& single) {
  return take<Value>(args, single.value);
}

// An argument of any type: one of another type than this counts as nothing.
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

// Stands after the last argument where no more may follow.
struct NoMore {};
inline bool take(Args& args, NoMore&) { return args.left() <= 0; }

// Makes an object of the class without running its constructor. Empty when the script is being stopped.
v8::Local<v8::Value> newObject(Script& script, JsClass jsClass, std::unique_ptr<QvJSObjectBase> native);

// The answer of what answers nothing.
inline v8::Local<v8::Value> toJs(Script& script, std::monostate) { return v8::Undefined(script.isolate); }
v8::Local<v8::Value> toJs(Script& script, double number);
v8::Local<v8::Value> toJs(Script& script, int32_t number);
v8::Local<v8::Value> toJs(Script& script, uint32_t number);
// For `bool` alone: a pointer that slipped in here would count as true.
v8::Local<v8::Value> toJs(Script& script, std::same_as<bool> auto flag) {
  return v8::Boolean::New(script.isolate, flag);
}
v8::Local<v8::Value> toJs(Script& script, const QvStringA& text);
v8::Local<v8::Value> toJs(Script& script, const std::string& utf8);
// "R,G,B".
v8::Local<v8::Value> toJs(Script& script, const KyCmColor& color);
v8::Local<v8::Value> toJs(Script& script, const KyGePoint3d& point);
v8::Local<v8::Value> toJs(Script& script, const KyGeScale3d& scale);
v8::Local<v8::Value> toJs(Script& script, const KyGeVector3d& vector);
v8::Local<v8::Value> toJs(Script& script, const KyGeMatrix3d& matrix);

// Undefined for none.
template <class Value>
v8::Local<v8::Value> toJs(Script& script, const std::optional<Value>& value) {
  if (!value) return v8::Undefined(script.isolate);
  return toJs(script, *value);
}

// An array. Objects that have an owner are handed over.
template <class Value>
v8::Local<v8::Value> toJs(Script& script, std::vector<Value> values) {
  std::vector<v8::Local<v8::Value>> elements;
  elements.reserve(values.size());
  for (auto& value : values) elements.push_back(toJs(script, std::move(value)));
  if (script.threw) return {};
  return v8::Array::New(script.isolate, elements.data(), elements.size());
}

// An array too.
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
