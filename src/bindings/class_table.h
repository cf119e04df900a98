#pragma once

#include <cmath>
#include <concepts>
#include <functional>
#include <span>
#include <tuple>
#include <type_traits>
#include <variant>

#include "bindings/conversion.h"
#include "database/runtime/status.h"
#include "foundation/log.h"

class KyDbObject;
class KyRxClass;

// How classes get their members. A member is one row: a name and a lambda, or a member function of the
// engine. Its types say what is read from the script, how the object is opened and what goes back:
//
//   constexpr MethodRow solidMethods[] = {
//       {"getPointAt", method<[](const KyDbSolid& solid, int index) { ... }>},
//       {"highlight", nothing},
//   };
//   constexpr AccessorRow lineAccessors[] = {
//       property<&KyDbLine::startPoint, &KyDbLine::setStartPoint>("startPoint"),
//   };
//   const Definition line{"Line", {.accessors = lineAccessors}};
//
// What else sets a member apart is a further argument of its row: the answer when the work could not be done,
// and how the object is opened.
//
// When a script calls a method,
//   1. its arguments are read, by the types of the row's parameters (conversion.h);
//   2. the object is opened, for as long as the work takes;
//   3. the work runs, and its result goes back to the script.
// The order matters: reading an argument may run any script, so nothing of a drawing is held meanwhile. Where
// a step fails, the script gets the row's other answer. No C++ exception gets through to it.
namespace js {

// How a member opens its object. Usually the first parameter says it: `const X&` reads, `X&` writes.
enum class Open { read, write, readErased, writeErased };

// The object that a member works on, for the length of one call; false when there is none. This form serves
// the classes whose objects hold their value themselves; those of drawings have theirs in object_wrapper.h.
template <class Object>
class QvJSOpenObject {
  static_assert(!std::is_polymorphic_v<Object>, "include bindings/object_wrapper.h");

 public:
  QvJSOpenObject(QvJSObjectBase* native, Open) : native_(nativeAs<QvJSValue<Object>>(native)) {}
  explicit operator bool() const { return native_; }
  Object& operator*() const { return native_->value; }

 private:
  QvJSValue<Object>* native_;
};

// What a member answers when its work could not be done: usually the zero value of its result. Any constant
// that converts to the result will do.
struct Zero {
  template <class Result>
  constexpr operator Result() const {
    return Result{};
  }
};
struct Undefined {};

// What stands for an argument until all are read: reading the next one may run any script, which may end the
// drawing that the argument belongs to.
template <class Argument>
struct Kept {
  using Type = Argument;
};

// What the types of a row's work say: `Plain` for work without an object, `Signature` for work whose first
// parameter is the object.
template <class Function>
struct Plain;
template <class R, class... A>
struct Plain<R (*)(A...)> {
  using Result = std::conditional_t<std::is_void_v<R>, std::monostate, std::remove_cvref_t<R>>;
  using Arguments = std::tuple<typename Kept<std::remove_cvref_t<A>>::Type...>;
};

template <class Work>
struct Signature : Signature<decltype(+std::declval<Work>())> {};
template <class R, class X, class... A>
struct Signature<R (*)(X, A...)> : Plain<R (*)(A...)> {
  using Object = std::remove_cvref_t<X>;
  static constexpr Open open = std::is_const_v<std::remove_reference_t<X>> ? Open::read : Open::write;
};
template <class R, class X, class... A>
struct Signature<R (X::*)(A...)> : Signature<R (*)(X&, A...)> {};
template <class R, class X, class... A>
struct Signature<R (X::*)(A...) const> : Signature<R (*)(const X&, A...)> {};

template <auto Work>
using SignatureOf = Signature<std::remove_const_t<decltype(Work)>>;

// No C++ exception reaches V8: it means a fault of ours and becomes a line in the log.
template <class Work>
void guarded(const Work& work) {
  try {
    work();
  } catch (...) {
    Qv::writeCaughtException("A call from JavaScript failed");
  }
}

// A number that is kept as it is, also when it is NaN or infinite.
struct AnyNumber {
  double number = 0;
  operator double() const { return number; }
};
inline bool take(Args& args, AnyNumber& any) { return take(args, any.number); }

// Whether an argument may become part of a drawing. With a coordinate, size or angle that is no number, or
// infinite, a thing is nowhere, and nobody would see it. Each type has to say so: the compiler names one that
// doesn't.
template <class Argument, class... Others>
concept OneOf = (std::same_as<Argument, Others> || ...);
template <class Argument>
requires std::is_integral_v<Argument> || std::is_enum_v<Argument> ||
    OneOf<Argument, KeptInt, KeptBits, SizeOrNone, AnyNumber, KyCmColor, QvStringA, QvPathArgument>
bool isSomewhere(const Argument&) { return true; }
bool isSomewhere(std::same_as<double> auto number) { return std::isfinite(number); }
inline bool isSomewhere(const KyGePoint3d& point) {
  return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}
inline bool isSomewhere(const KyGePoint2d& point) { return isSomewhere(KyGePoint3d(point.x, point.y, 0)); }
inline bool isSomewhere(const KyGeVector3d& vector) { return isSomewhere(vector.asPoint()); }
inline bool isSomewhere(const KyGeMatrix3d& matrix) {
  return std::all_of(matrix[0], matrix[4], [](double entry) { return std::isfinite(entry); });
}
template <class Value>
bool isSomewhere(const QvJSValue<Value>* native) {
  return isSomewhere(native->value);
}
template <class Argument>
bool isSomewhere(const std::optional<Argument>& argument) {
  return !argument || isSomewhere(*argument);
}
template <class Value, int instead>
bool isSomewhere(const OrElse<Value, instead>& argument) {
  return isSomewhere(argument.value);
}
template <class Element>
bool isSomewhere(const std::vector<Element>& elements) {
  return std::ranges::all_of(elements, [](const Element& element) { return isSomewhere(element); });
}
template <class... Arguments>
bool isSomewhere(const std::tuple<Arguments...>& arguments) {
  return std::apply([](const auto&... argument) { return (isSomewhere(argument) && ...); }, arguments);
}

// Whether what a member takes becomes part of a drawing: in those that change an object of one, and
// in all of a class for which this is set.
template <class Object>
inline constexpr bool alwaysDraws = false;
template <class Object, Open how>
inline constexpr bool keepsArguments = alwaysDraws<Object> ||
                                       (std::derived_from<Object, KyDbObject> &&
                                        (how == Open::write || how == Open::writeErased));

// A setter of a size or angle without which the object is still seen.
template <auto Set>
void setOrNone(typename SignatureOf<Set>::Object& self, SizeOrNone size) {
  std::invoke(Set, self, size);
}

// Calls `Work` with the object that it works on, if there is one, and the arguments.
template <auto Work, class Result, class Arguments, class... Object>
Result perform(Arguments& arguments, Object&... object) {
  return std::apply(
      [&](auto&... argument) -> Result {
        if constexpr (std::is_same_v<Result, std::monostate>) {
          std::invoke(Work, object..., std::move(argument)...);
          return {};
        } else {
          return std::invoke(Work, object..., std::move(argument)...);
        }
      },
      arguments);
}

template <class Arguments>
bool parseArgs(Args& args, Arguments& arguments) {
  return std::apply([&](auto&... argument) { return (take(args, argument) && ...); }, arguments);
}

template <class Info, class Result>
void setReturnValue(const Info& info, Script& script, Result result) {
  info.GetReturnValue().Set(toJs(script, std::move(result)));
}

// Answers the script with what `work` gives, or with `Otherwise` when that is nothing.
template <class Result, auto Otherwise, class Info, class Work>
void answer(const Info& info, Script& script, const Work& work) {
  bool isAnswered = false;
  guarded([&] {
    std::optional<Result> result = work();
    if (!result || script.threw) return;
    setReturnValue(info, script, std::move(*result));
    isAnswered = true;
  });
  if constexpr (!std::is_same_v<std::remove_const_t<decltype(Otherwise)>, Undefined>) {
    if (!isAnswered && !script.threw)
      guarded([&] { setReturnValue(info, script, static_cast<Result>(Otherwise)); });
  }
}

// The answer of a method that takes no such arguments: a status says so.
template <class Result>
std::optional<Result> refusal() {
  if constexpr (std::is_same_v<Result, Kyad::ErrorStatus>) return Kyad::eInvalidInput;
  return {};
}

// One method of a class, as V8 calls it.
template <auto Work, auto Otherwise = Zero{}, Open How = SignatureOf<Work>::open>
void method(const Call& call) {
  using S = SignatureOf<Work>;
  using Result = typename S::Result;
  Args args(call);
  answer<Result, Otherwise>(call, args, [&]() -> std::optional<Result> {
    typename S::Arguments arguments{};
    if (!parseArgs(args, arguments)) return {};
    if constexpr (keepsArguments<typename S::Object, How>) {
      if (!isSomewhere(arguments)) return refusal<Result>();
    }
    // Only now: reading the arguments may have run any script. V8 lets no other receiver through than objects
    // of the method's own class.
    const QvJSOpenObject<typename S::Object> object(nativeOfOurs(call.This()), How);
    if (!object) return {};
    return perform<Work, Result>(arguments, *object);
  });
}

// A method that answers undefined when its work could not be done.
template <auto Work>
constexpr auto orUndefined = method<Work, Undefined{}>;

// A method without an object.
template <auto Work, auto Otherwise = Zero{}>
void function(const Call& call) {
  using S = Plain<decltype(+Work)>;
  using Result = typename S::Result;
  Args args(call);
  answer<Result, Otherwise>(call, args, [&]() -> std::optional<Result> {
    typename S::Arguments arguments{};
    if (!parseArgs(args, arguments)) return {};
    return perform<Work, Result>(arguments);
  });
}

// For methods that scripts may call and that do nothing.
inline void nothing(const Call&) {}
// For methods that do nothing and always have the same answer.
template <auto Answer>
void always(const Call& call) {
  call.GetReturnValue().Set(Answer);
}

template <auto Get, auto Otherwise, Open How>
void getter(v8::Local<v8::Name>, const v8::PropertyCallbackInfo<v8::Value>& info) {
  using S = SignatureOf<Get>;
  using Result = typename S::Result;
  Script script(info.GetIsolate());
  answer<Result, Otherwise>(info, script, [&]() -> std::optional<Result> {
    const QvJSOpenObject<typename S::Object> object(nativeOf(askedObject(info)), How);
    if (!object) return {};
    return std::invoke(Get, *object);
  });
}

template <auto Set, Open How>
void setter(v8::Local<v8::Name>, v8::Local<v8::Value> assigned, const v8::PropertyCallbackInfo<void>& info) {
  using S = SignatureOf<Set>;
  static_assert(std::tuple_size_v<typename S::Arguments> == 1, "only one value is assigned");
  Script script(info.GetIsolate());
  guarded([&] {
    typename S::Arguments value{};
    if (!fromJs(script, assigned, std::get<0>(value))) return;
    if constexpr (keepsArguments<typename S::Object, How>) {
      if (!isSomewhere(value)) return;
    }
    const QvJSOpenObject<typename S::Object> object(nativeOf(askedObject(info)), How);
    if (object) perform<Set, typename S::Result>(value, *object);
  });
}

// For accessors that can't be set: assigning changes nothing and is no error.
inline void ignored(v8::Local<v8::Name>, v8::Local<v8::Value>, const v8::PropertyCallbackInfo<void>&) {}

struct MethodRow {
  const char* name;
  v8::FunctionCallback call;
};

struct AccessorRow {
  const char* name;
  v8::AccessorNameGetterCallback get;
  v8::AccessorNameSetterCallback set = ignored;
};

template <auto Get, auto Otherwise = Zero{}, Open How = SignatureOf<Get>::open>
constexpr AccessorRow readOnly(const char* name) {
  return {name, getter<Get, Otherwise, How>};
}

template <auto Get, auto Set, auto Otherwise = Zero{}, Open Reading = SignatureOf<Get>::open,
          Open Writing = SignatureOf<Set>::open>
constexpr AccessorRow property(const char* name) {
  return {name, getter<Get, Otherwise, Reading>, setter<Set, Writing>};
}

// The native side of an object that begins with this value.
template <class Value>
std::unique_ptr<QvJSObjectBase> hold(Script&, Value value) {
  return std::make_unique<QvJSValue<Value>>(std::move(value));
}

// One way to construct an object from arguments: the work gives the value that it begins with. A form for an
// exact number of arguments keeps later ones from being tried with that number.
struct Form {
  static constexpr int kAnyCount = -1;

  std::unique_ptr<QvJSObjectBase> (*make)(Args& args);
  int count = kAnyCount;
  // Where the value is an object of drawings: makes that alone, without a native side. The caller owns it.
  KyDbObject* (*makeObject)(Args& args) = nullptr;
};

template <auto Work>
constexpr Form form(int count = Form::kAnyCount) {
  using S = Plain<decltype(+Work)>;
  using Value = typename S::Result;
  constexpr bool isOfDrawings = requires(Value object) { object.release(); };
  const auto make = [](Args& args) -> std::unique_ptr<QvJSObjectBase> {
    typename S::Arguments arguments{};
    if (!parseArgs(args, arguments)) return nullptr;
    // Such an object holds nothing, or it would be the default one, which can be added to a drawing.
    if (isOfDrawings && !isSomewhere(arguments)) return std::make_unique<QvJSObjectBase>();
    return hold(args, perform<Work, Value>(arguments));
  };
  if constexpr (isOfDrawings) {
    return {make, count, [](Args& args) -> KyDbObject* {
              typename S::Arguments arguments{};
              const bool fits = parseArgs(args, arguments) && isSomewhere(arguments);
              return fits ? perform<Work, Value>(arguments).release() : nullptr;
            }};
  } else {
    return {make, count};
  }
}

template <class Native>
std::unique_ptr<QvJSObjectBase> makeNative() {
  return std::make_unique<Native>();
}

struct ClassMembers {
  std::span<const MethodRow> methods = {};
  std::span<const AccessorRow> accessors = {};
  // Tried in this order. When none fits, or there are no arguments, `empty` makes the object.
  std::span<const Form> forms = {};
  // Taken over from the base when it is missing.
  std::unique_ptr<QvJSObjectBase> (*empty)() = nullptr;
  // The class of the engine whose objects reach scripts as this class, unless an earlier row of classes.h has
  // them already. An empty object makes one of them when it is first used.
  KyRxClass* (*engineClass)() = nullptr;
};

// Gives a class its members: a constant in the file of its family. A class with very many may have several.
class Definition {
 public:
  Definition(JsClass jsClass, const ClassMembers& members);

  const ClassMembers members;
  const Definition* const next;  // of the same class
};

// Null for a class that stands for no objects of drawings.
KyRxClass* engineClassOf(JsClass jsClass);

// The native side of an object constructed with these arguments; null when they fit no form.
std::unique_ptr<QvJSObjectBase> constructFromArgs(JsClass jsClass, const Call& call, Script& script);
// The object of drawings that these arguments make, without a native side; null when they fit no form, and
// when there are none. The caller owns it.
KyDbObject* objectFromArgs(JsClass jsClass, const Call& call, Script& script);

void exportClasses(v8::Local<v8::Object> exports);
void exportFunctions(v8::Local<v8::Object> exports, std::span<const MethodRow> functions);

}  // namespace js
