#pragma once

#include <string>
#include <vector>

#include "database/objects/tessellated_data.h"
#include "display/world/world_draw.h"
#include "entities/hatches/hatch_loop.h"
#include "foundation/constants.h"
#include "hatch/pattern_line.h"

class KyDbHatchImp;

// An area within loops, filled solid or with a pattern of lines. Loops and pattern lie in the plane of its
// normal. Settings are kept in single precision and are not checked; angles are in radians.
//
// To be drawn, the loops become rings of points (`KyDbHatchCalc::ringsOf`). An evaluator of `hatch/` makes
// triangles or dashes of these, which become one graph unit. A hatch that brought ready-made drawing data
// shows that instead. One that proves too dense is left out, and named in the log.
class KyDbHatch : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(KyDbHatch)
  KyDbHatch();

  enum HatchPatternType : int32_t { kUserDefined = 0, kPreDefined = 1, kCustomDefined = 2 };
  enum HatchStyle : int32_t { kNormal = 0, kOuter = 1, kIgnore = 2 };
  enum HatchObjectType : int32_t { kHatchObject = 0, kGradientObject = 1, kMaterialObject = 2 };
  enum GradientPatternType : int32_t { kPreDefinedGradient = 0, kUserDefinedGradient = 1 };

  // Loops. Their types are the low eight bits of `QvCodeHatch::LoopFlag`; the polyline bit follows the form.
  // eNotApplicable where there is no such loop, or it has the other form.
  int numLoops() const;
  // They give 0 and `KyDbHatchLoopRecord::kNoLoop` where there is no such loop.
  int32_t loopTypeAt(int index) const;
  int32_t loopDataTypeAt(int index) const;
  // The types are those of `KyDbHatchEdge`. The hatch takes the curves over, and copies those that a loop
  // owns already. eInvalidInput, and the curves still the caller's, without an edge or where one doesn't fit
  // its type.
  Kyad::ErrorStatus appendLoop(int32_t loopType, const KyArray<KyGeCurve2d*>& edges,
                               const KyArray<int>& edgeTypes);
  Kyad::ErrorStatus setLoopAt(int index, int32_t loopType, const KyArray<KyGeCurve2d*>& edges,
                              const KyArray<int>& edgeTypes);
  // The curves stay the hatch's.
  Kyad::ErrorStatus getLoopAt(int index, int32_t& loopType, KyArray<KyGeCurve2d*>& edges,
                              KyArray<int>& edgeTypes) const;
  // Missing bulges are 0. eInvalidInput without a vertex.
  Kyad::ErrorStatus appendLoop(int32_t loopType, const KyArray<KyGePoint2d>& vertices,
                               const KyArray<double>& bulges);
  Kyad::ErrorStatus setLoopAt(int index, int32_t loopType, const KyArray<KyGePoint2d>& vertices,
                              const KyArray<double>& bulges);
  Kyad::ErrorStatus getLoopAt(int index, int32_t& loopType, KyArray<KyGePoint2d>& vertices,
                              KyArray<double>& bulges) const;
  Kyad::ErrorStatus removeLoopAt(int index);
  Kyad::ErrorStatus removeAllLoop();

  // The name only labels the pattern, but any that begins with "solid" makes a solid fill.
  Kyad::ErrorStatus setPattern(HatchPatternType type, const char* name);
  HatchPatternType patternType() const;
  const char* patternName() const;
  bool isSolid() const;
  // Angle and scale wait for `computePatternDefinition`.
  double patternAngle() const;
  Kyad::ErrorStatus setPatternAngle(double angle);
  double patternScale() const;
  Kyad::ErrorStatus setPatternScale(double scale);
  double patternSpace() const;
  Kyad::ErrorStatus setPatternSpace(double space);
  bool patternDouble() const;
  Kyad::ErrorStatus setPatternDouble(bool isDouble);
  HatchStyle hatchStyle() const;
  Kyad::ErrorStatus setHatchStyle(HatchStyle style);
  HatchObjectType hatchObjectType() const;
  Kyad::ErrorStatus setHatchObjectType(HatchObjectType type);
  bool isHatch() const { return hatchObjectType() == kHatchObject; }
  bool isGradient() const { return hatchObjectType() == kGradientObject; }

  // Families of lines, see `QvCodeHatch::HatchPatternLine`. eInvalidInput, and nothing added, for more than
  // 127 dashes and for a family after the 32,767th.
  int numPatternDefinitions() const;
  Kyad::ErrorStatus addPatternDefinition(double angle, double baseX, double baseY, double offsetX,
                                         double offsetY, const KyArray<double>& dashes);
  // Appends the dashes. eInvalidInput where there is no such family.
  Kyad::ErrorStatus getPatternDefinitionAt(int index, double& angle, double& baseX, double& baseY,
                                           double& offsetX, double& offsetY, KyArray<double>& dashes) const;
  Kyad::ErrorStatus clearPatternDefinition();
  // Applies the pattern's angle and scale to the families and makes them 0 and 1.
  Kyad::ErrorStatus computePatternDefinition();
  void ScalePattern(double factor);

  // A gradient is kept for other programs and drawn as a solid fill. Only the object type makes a hatch one.
  Kyad::ErrorStatus setGradient(GradientPatternType type, const char* name);
  GradientPatternType gradientType() const;
  const char* gradientName() const;
  double gradientAngle() const;
  Kyad::ErrorStatus setGradientAngle(double angle);
  double gradientShift() const;
  Kyad::ErrorStatus setGradientShift(double shift);
  double getShadeTintValue() const;
  Kyad::ErrorStatus setShadeTintValue(double value);
  bool getGradientOneColorMode() const;
  Kyad::ErrorStatus setGradientOneColorMode(bool isOneColor);
  Kyad::ErrorStatus getGradientColors(KyArray<KyCmColor>& colors, KyArray<double>& values) const;
  // eInvalidInput, and nothing changed, for more than 127 colours or values.
  Kyad::ErrorStatus setGradientColors(const KyArray<KyCmColor>& colors, const KyArray<double>& values);
  Kyad::ErrorStatus getGradientColors(unsigned int&, KyCmColor*&, double*&) const {
    return Kyad::eInvalidInput;
  }
  Kyad::ErrorStatus setGradientColors(unsigned int, const KyCmColor*, const double*) {
    return Kyad::eInvalidInput;
  }
  Kyad::ErrorStatus evaluateGradientColorAt(double, KyCmColor&) const { return Kyad::eInvalidInput; }

  double pixelSize() const;
  void setPixelSize(double size);
  const char* materialFile() const;
  void setMaterialFile(const char* file);
  // The height of the hatch's plane along the normal.
  double elevation() const;
  Kyad::ErrorStatus setElevation(double elevation);
  // The matrix from the hatch's plane to the drawing.
  KyGeMatrix3d getEcs2Wcs(bool& isIdentity) const;

  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;
  bool worldDraw(KyGiWorldDraw* draw) override;
  // One grip, in the middle of the box.
  Kyad::ErrorStatus getGripPoints(QvPointArray& points, QvIntegerArray& osnapModes,
                                  QvIntegerArray& geomIds) const override;
  Kyad::ErrorStatus moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) override;
  // eUnsupported when the loops span no area.
  Kyad::ErrorStatus getGeomExtents(KyDbExtents& extents, bool useCache = true) const override;
  // Moves the hatch within its plane: normal and elevation stay.
  Kyad::ErrorStatus transformBy(const KyGeMatrix3d& transform) override;
  // A fill gives a polyline for each loop, a pattern a line for each dash, all with default properties. It
  // takes an active document, and does nothing to an array that isn't empty.
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override;
  void modified(const KyDbObject*) override;
  size_t heldMemory() const override;

  KyDbHatchImp* getKyDbHatchImp() const;

 private:
  const KyDbHatchImp& data() const { return *getKyDbHatchImp(); }
  // The data to change, after the write check.
  KyDbHatchImp& change();
  template <class Field, class Value>
  Kyad::ErrorStatus change(Field KyDbHatchImp::*field, Value value);
  Kyad::ErrorStatus fields(KyDbDwgFiler& filer, QvFields::Direction direction) const;
};

class KyDbHatchImp : public KyDbEntityImpODDrawing, public KyDbEntityImpExtentsCache, public QvDrawnHatch {
 public:
  // What files have room for. The setters refuse more.
  static constexpr size_t kMostPatternLines = 32767, kMostDashes = 127, kMostColors = 127;

  std::vector<KyDbHatchLoopRecord> loops;
  std::vector<KyDbHatchPatternLine> patternLines;
  std::vector<KyCmColor> gradientColors;
  std::vector<float> gradientValues;
  float patternAngle = 0, patternScale = 1, patternSpace = 1;
  float shadeTintValue = 0, gradientShift = 0, gradientAngle = 0;
  float pixelSize = 2, elevation = 0;
  QvStringVariable patternName = kSolidPatternName, gradientName, materialFile;
  uint8_t patternType = KyDbHatch::kPreDefined, hatchStyle = KyDbHatch::kNormal;
  uint8_t objectType = KyDbHatch::kHatchObject, gradientType = KyDbHatch::kPreDefinedGradient;
  bool isPatternDouble = false, isOneColor = false;

  // Null where there is no such loop.
  const KyDbHatchLoopRecord* loopAt(int index) const;
  bool isSolid() const;
  bool isFilled() const { return objectType == KyDbHatch::kGradientObject || isSolid(); }
  // Whether extents and `explode` take notice of a loop that counts as this type.
  bool counts(const KyDbHatchLoopRecord& loop, uint32_t type) const;
  // The box of the loops that count, in the hatch's plane.
  Kyad::ErrorStatus getBoxOfLoops(KyDbExtents& box) const;
  // The matrix of `getEcs2Wcs`, but the identity for a plane that only lies higher.
  KyGeMatrix3d tilt() const;
  // Writes a line into the log that names this hatch.
  void report(const std::string& what) const;

  // Adds one unit at most, and always answers false.
  bool drawHatch(GraphUnitOpt* options, const KyGeMatrix3d* ecs) override;
};
