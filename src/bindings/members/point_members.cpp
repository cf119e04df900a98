#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "entities/curves/line.h"
#include "entities/figures/point.h"
#include "entities/figures/solid.h"

// "PointEntity" and "Solid"; "Ray" and "XLine", which have no members.
namespace js {
namespace {

constexpr AccessorRow pointAccessors[] = {
    property<&KyDbPoint::position, &KyDbPoint::setPosition>("position")};
constexpr Form pointForms[] = {
    form<[](KyGePoint3d position) { return std::make_unique<KyDbPoint>(position); }>()};

const Definition point{"PointEntity",
                       {.accessors = pointAccessors, .forms = pointForms, .engineClass = KyDbPoint::desc}};

// False for a corner that a solid doesn't have.
struct Corner {
  bool exists = false;
  KyGePoint3d point;
};
v8::Local<v8::Value> toJs(Script& script, const Corner& corner) {
  return corner.exists ? js::toJs(script, corner.point) : js::toJs(script, false);
}

// Of a corner's index only the low 16 bits count.
constexpr MethodRow solidMethods[] = {
    {"getPointAt", orUndefined<[](const KyDbSolid& self, int32_t index) {
       Corner corner;
       corner.exists = self.getPointAt(static_cast<uint16_t>(index), corner.point) == Kyad::eOk;
       return corner;
     }>},
    {"setPointAt", orUndefined<[](KyDbSolid& self, int32_t index, KyGePoint3d corner) {
       return self.setPointAt(static_cast<uint16_t>(index), corner);
     }>},
};
constexpr Form solidForms[] = {
    form<[](KyGePoint3d a, KyGePoint3d b, KyGePoint3d c) { return std::make_unique<KyDbSolid>(a, b, c); }>(),
};

const Definition solid{"Solid",
                       {.methods = solidMethods, .forms = solidForms, .engineClass = KyDbSolid::desc}};

// `new Ray()` and `new XLine()` hold a line. The lines of a drawing never come to scripts under these names,
// since the definition of "Line" is found first.
const Definition unbounded[] = {{"Ray", {.engineClass = KyDbLine::desc}},
                                {"XLine", {.engineClass = KyDbLine::desc}}};

}  // namespace
}  // namespace js
