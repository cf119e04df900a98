/*
 * Exports small functions to Node that hand back what the bindings made of an argument, so a
 * script can compare it with what it passed in. Most rows come from templates that take the type
 * to be read, and the table gives each a name for scripts.
 */
#include <stdexcept>

#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"

// Functions that answer what the bindings read from their arguments, or undefined when that is refused.
namespace js {
namespace {

// The class relations are checked while compiling, so a change to them that breaks these pairs
// stops the build.
static_assert(JsClass("XLine").IsKindOf("QvJSCurve") && !JsClass("Ray").IsKindOf("QvJSCurve"));
static_assert(JsClass("Attribute").IsKindOf("QvObject") && !JsClass("Point").IsKindOf("QvObject"));

template <class Value>
constexpr auto argument = function<[](Value value) { return value; }, Undefined{}>;
// What follows an argument that may take several places.
template <class Value>
constexpr auto numberAfter = function<[](Value, double next) { return next; }, Undefined{}>;

// Read as an assigned value is.
template <class Value>
constexpr auto assigned = function<[](Single<Value> value) { return value.value; }, Undefined{}>;

// Lays a colour out as plain numbers, so a script can check the method and index beside the three
// components.
std::vector<int> bytesOf(const KyCmColor& color) {
  return {color.red(), color.green(), color.blue(), color.colorMethod(), color.getN()};
}

std::string statusName(int32_t status) { return errorStatusToJs(status); }

// The value after its way through an enumeration of the engine.
enum Enumeration : int {};
// The number is cast to the enumeration and then to int. Enumeration has a fixed underlying type,
// so it can hold any int, also one without a named value.
template <class Number>
constexpr auto enumeration =
    function<[](Number number) { return int{static_cast<Enumeration>(number)}; }, Undefined{}>;

// Rows without Undefined don't ask for that answer on refusal. A 64-bit integer is returned as a
// double, which is exact up to 2^53, and fail throws the given reason, so a script can see how a
// C++ exception reaches it.
constexpr MethodRow functions[] = {
    {"int32", argument<int32_t>},
    {"uint32", argument<uint32_t>},
    {"int64", function<[](int64_t number) { return static_cast<double>(number); }, Undefined{}>},
    {"bool", argument<bool>},
    {"assignedBool", assigned<bool>},
    {"drawingText", argument<QvStringA>},
    {"drawingTextLength", function<[](QvStringA text) { return static_cast<int>(text.length()); }>},
    {"utf8", argument<std::string>},
    {"numbers", argument<std::vector<double>>},
    {"point", argument<KyGePoint3d>},
    {"point2d", function<[](KyGePoint2d point) { return KyGePoint3d(point); }, Undefined{}>},
    {"vector", argument<KyGeVector3d>},
    {"scale", function<[](double x, double y, double z) { return KyGeScale3d(x, y, z); }>},
    {"color", function<[](KyCmColor color) { return bytesOf(color); }, Undefined{}>},
    {"assignedColor", function<[](Single<KyCmColor> color) { return bytesOf(color.value); }, Undefined{}>},
    {"colorText", argument<KyCmColor>},
    {"afterPoint", numberAfter<KyGePoint3d>},
    {"afterPoint2d", numberAfter<KyGePoint2d>},
    {"afterColor", numberAfter<KyCmColor>},
    {"colors", argument<std::vector<KyCmColor>>},
    {"points", argument<std::vector<KyGePoint3d>>},
    {"statusName", function<statusName>},
    {"attachmentPoint", enumeration<AttachmentPoint>},
    {"gradientType", enumeration<GradientType>},
    {"lineWeight", function<[](KyDb::LineWeight weight) { return int{weight}; }, Undefined{}>},
    {"fail", function<[](std::string reason) -> int { throw std::runtime_error(reason); }>},
};

void registerModule(v8::Local<v8::Object> exports, v8::Local<v8::Value>, void*) {
  exportClasses(exports);
  exportFunctions(exports, functions);
}

}  // namespace
}  // namespace js

NODE_MODULE(conversions, js::registerModule)
