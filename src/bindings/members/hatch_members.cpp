/*
 * Lets scripts inspect and change a hatch: its pattern, gradient, style and elevation, and the
 * loops it already has. Free functions translate between the engine's KyArray with its output
 * parameters and the vectors and tuples that go to scripts. Enumerations travel as names,
 * translated by the tables of names on the way out and by argument types such as HatchEnum on the
 * way in. Pattern and gradient are each set in the engine as a type together with a name, so the
 * accessors for one half read the other half back first.
 */
#include "bindings/arrays.h"
#include "bindings/enumerations.h"
#include "bindings/object_wrapper.h"
#include "entities/hatches/hatch.h"

// "Hatch". Scripts can read and remove its loops, but give it none.
namespace js {
namespace {

// Takes the six values in the order in which getPatternDefinitionAt returns them, so a definition
// that was read can be passed back unchanged. The dashes need converting, as the engine wants its
// own array type.
Kyad::ErrorStatus addPatternDefinition(KyDbHatch& self, double angle, double baseX, double baseY,
                                       double offsetX, double offsetY, std::vector<double> dashes) {
  return self.addPatternDefinition(angle, baseX, baseY, offsetX, offsetY, arrayOf(dashes));
}

auto getPatternDefinitionAt(const KyDbHatch& self, int32_t index) {
  // All start at 0 since the status of the call below isn't checked. Where it writes nothing, for
  // instance, the script gets five zeros and an empty list of dashes.
  double angle = 0, baseX = 0, baseY = 0, offsetX = 0, offsetY = 0;
  KyArray<double> dashes;
  self.getPatternDefinitionAt(index, angle, baseX, baseY, offsetX, offsetY, dashes);
  return std::tuple(angle, baseX, baseY, offsetX, offsetY, vectorOf<double>(dashes));
}

auto getLoopAt(const KyDbHatch& self, int32_t index) {
  int32_t loopType = 0;
  KyArray<KyGePoint2d> vertices;
  KyArray<double> bulges;
  self.getLoopAt(index, loopType, vertices, bulges);
  // The vertices of a loop are plane points, but scripts know only points with three coordinates,
  // so each is converted. Bulges stay a list of their own beside the vertices.
  return std::tuple(loopType, vectorOf<KyGePoint3d>(vertices), vectorOf<double>(bulges));
}

auto getGradientColors(const KyDbHatch& self) {
  KyArray<KyCmColor> colors;
  KyArray<double> values;
  self.getGradientColors(colors, values);
  // Colours and values come as two lists, in the order that setGradientColors expects them.
  return std::tuple(vectorOf<KyCmColor>(colors), vectorOf<double>(values));
}

Kyad::ErrorStatus setGradientColors(KyDbHatch& self, std::vector<KyCmColor> colors,
                                    std::vector<double> values) {
  return self.setGradientColors(arrayOf(colors), arrayOf(values));
}

// A number, or the z of a "Point".
struct Height {
  SizeOrNone value;
};
bool fromJs(Script& script, v8::Local<v8::Value> value, Height& height) {
  const QvJSPoint* point = nullptr;
  // The point is tried first, and only a value that isn't one is read as a number. A "Point" of
  // (1, 2, 5) and the plain number 5 both give the height 5.
  if (!fromJs(script, value, point)) return js::fromJs(script, value, height.value);
  // Only z is copied; the point itself remains the script's and is not kept.
  height.value = point->value.z;
  return true;
}
bool isSomewhere(const Height&) { return true; }

// What an accessor answers for a hatch that can't be opened.
template <const EnumNames& names, int value>
struct NameOf {
  // A string can't be a template argument, so the accessor row carries the table of names and the
  // number, and the name is looked up on conversion. With hatchStyleToJs and kNormal this gives
  // the name that scripts see for the normal style.
  operator std::string() const { return names(value); }
};

constexpr MethodRow hatchMethods[] = {
    {"addPatternDefinition", orUndefined<addPatternDefinition>},
    {"addPatternDefinitionEx", orUndefined<[](KyDbHatch&, QvStringA, double) {}>},
    {"appendLoop", nothing},
    {"clearPatternDefinition", orUndefined<&KyDbHatch::clearPatternDefinition>},
    {"evaluateHatch", orUndefined<[](const KyDbHatch&, bool) { return false; }>},
    {"getGradientColors", orUndefined<getGradientColors>},
    {"getLoopAt", orUndefined<getLoopAt>},
    {"getPatternDefinitionAt", orUndefined<getPatternDefinitionAt>},
    {"getPolylines", nothing},
    {"isGradient", orUndefined<&KyDbHatch::isGradient>},
    {"isHatch", orUndefined<&KyDbHatch::isHatch>},
    {"isSolid", orUndefined<&KyDbHatch::isSolid>},
    {"loadPatternDefinition", nothing},
    {"loopTypeAt", orUndefined<&KyDbHatch::loopTypeAt>},
    {"loopTypeIsPolyline", orUndefined<[](const KyDbHatch& self, int32_t index) {
       // Compares the whole value and doesn't test a single bit, so a type that has other bits set
       // beside kLoopPolyline answers false.
       return self.loopTypeAt(index) == QvCodeHatch::kLoopPolyline;
     }>},
    {"numPatternDefinitions", orUndefined<&KyDbHatch::numPatternDefinitions>},
    {"removeAllLoop", orUndefined<&KyDbHatch::removeAllLoop>},
    {"removeLoopAt", orUndefined<&KyDbHatch::removeLoopAt>},
    {"scalePattern", orUndefined<[](KyDbHatch& self, double factor) {
       // Nothing is reported back from the scaling, so the answer is true whatever the factor.
       self.ScalePattern(factor);
       return true;
     }>},
    {"setGradientColors", orUndefined<setGradientColors>},
    {"setLoopAt", nothing},
};

// Setting one half of a pattern or gradient keeps the other. Assigning "ANSI31" to "patternName"
// calls setPattern with the present type, and assigning "patternType" afterwards calls it with the
// new type and the name as it then stands. The switches "gradientOneColorMode" and "patternDouble"
// take numbers, where 0 is off and all else, even 0.5, is on; "patternDouble" also reads as a
// number. Names of enumerations have a default for a hatch that can't be opened, except
// "hatchObjectType", which is then undefined.
constexpr AccessorRow hatchAccessors[] = {
    property<&KyDbHatch::elevation, [](KyDbHatch& self, Height height) { self.setElevation(height.value); }>(
        "elevation"),
    property<&KyDbHatch::gradientAngle, setOrNone<&KyDbHatch::setGradientAngle>>("gradientAngle"),
    property<[](const KyDbHatch& self) { return QvStringA(self.gradientName()); },
             [](KyDbHatch& self, QvStringA name) { self.setGradient(self.gradientType(), name.c_str()); }>(
        "gradientName"),
    property<&KyDbHatch::getGradientOneColorMode,
             [](KyDbHatch& self, double on) { self.setGradientOneColorMode(on != 0); }>(
        "gradientOneColorMode"),
    property<[](const KyDbHatch& self) { return gradientTypeToJs(self.gradientType()); },
             [](KyDbHatch& self, GradientType type) { self.setGradient(type, self.gradientName()); },
             NameOf<gradientTypeToJs, KyDbHatch::kPreDefinedGradient>{}>("gradientType"),
    property<[](const KyDbHatch& self) { return hatchObjectTypeToJs(self.hatchObjectType()); },
             [](KyDbHatch& self, HatchEnum type) { self.setHatchObjectType(type); }, Undefined{}>(
        "hatchObjectType"),
    property<[](const KyDbHatch& self) { return hatchStyleToJs(self.hatchStyle()); },
             [](KyDbHatch& self, HatchEnum style) { self.setHatchStyle(style); },
             NameOf<hatchStyleToJs, KyDbHatch::kNormal>{}>("hatchStyle"),
    readOnly<&KyDbHatch::numLoops>("numLoops"),
    property<&KyDbHatch::patternAngle, setOrNone<&KyDbHatch::setPatternAngle>>("patternAngle"),
    property<[](const KyDbHatch& self) { return int32_t{self.patternDouble()}; },
             [](KyDbHatch& self, double on) { self.setPatternDouble(on != 0); }>("patternDouble"),
    property<[](const KyDbHatch& self) { return QvStringA(self.patternName()); },
             [](KyDbHatch& self, QvStringA name) { self.setPattern(self.patternType(), name.c_str()); }>(
        "patternName"),
    property<&KyDbHatch::patternScale, &KyDbHatch::setPatternScale>("patternScale"),
    property<&KyDbHatch::patternSpace, &KyDbHatch::setPatternSpace>("atternSpace"),  // as scripts know it
    property<[](const KyDbHatch& self) { return hatchPatternTypeToJs(self.patternType()); },
             [](KyDbHatch& self, HatchEnum type) { self.setPattern(type, self.patternName()); },
             NameOf<hatchPatternTypeToJs, KyDbHatch::kPreDefined>{}>("patternType"),
    property<&KyDbHatch::getShadeTintValue, &KyDbHatch::setShadeTintValue>("shadeTintValue"),
};

const Definition hatch{
    "Hatch", {.methods = hatchMethods, .accessors = hatchAccessors, .engineClass = KyDbHatch::desc}};

}  // namespace
}  // namespace js
