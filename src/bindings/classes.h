#pragma once

#include <array>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>

namespace js {

// What a class takes over from its base before its own members. "everything" brings "objtype" too.
enum class Inherits { everything, methods, nothing };

struct JsClassRecord {
  std::string_view nativeName;
  const char* name;  // in scripts; null for a mere base
  std::string_view base = {};
  Inherits inherits = Inherits::everything;
};

// Every class that scripts see, in the order in which they see them, after the bases that they never see.
// A class gets its members in the file of its family, through `Definition` (class_table.h).
inline constexpr JsClassRecord classRecords[] = {
    {"QvJSCurve", nullptr, "QvJSEntity"},
    {"QvJSDimension", nullptr, "QvJSEntity"},
    {"QvJSSymbolTable", nullptr, "QvJSObject"},
    {"QvJSSymbolTableRecord", nullptr, "QvJSObject"},

    {"QvJSObject", "QvObject"},
    {"QvJSEntity", "QvEntity", "QvJSObject"},
    {"QvJSArc", "Arc", "QvJSCurve"},
    {"QvJSLine", "Line", "QvJSCurve"},
    {"QvJSSpline", "Spline", "QvJSCurve"},
    {"QvJSPolyline", "Polyline", "QvJSCurve"},
    {"QvJSCircle", "Circle", "QvJSCurve"},
    {"QvJSText", "Text", "QvJSEntity"},
    {"QvJSMText", "MText", "QvJSEntity"},
    {"QvJSPointEntity", "PointEntity", "QvJSEntity"},
    {"QvJSEllipse", "Ellipse", "QvJSCurve"},
    {"QvJSXLine", "XLine", "QvJSCurve", Inherits::nothing},
    {"QvJSSolid", "Solid", "QvJSEntity"},
    {"QvJSRay", "Ray", "QvJSEntity", Inherits::nothing},
    {"QvJSRasterImageDef", "RasterImageDef", "QvJSObject"},
    {"QvJSRasterImage", "RasterImage", "QvJSEntity"},
    {"QvJSHatch", "Hatch", "QvJSEntity"},
    {"QvJSAlignedDimension", "AlignedDimension", "QvJSDimension"},
    {"QvJSRotatedDimension", "RotatedDimension", "QvJSDimension"},
    {"QvJS3PointAngularDimension", "ThreePtAngularDimension", "QvJSDimension"},
    {"QvJS2LineAngularDimension", "TwoLineAngularDimension", "QvJSDimension"},
    {"QvJSDiametricDimension", "DiametricDimension", "QvJSDimension"},
    {"QvJSOrdinateDimension", "OrdinateDimension", "QvJSDimension"},
    {"QvJSRadialDimension", "RadialDimension", "QvJSDimension"},
    {"QvJSArcDimension", "ArcDimension", "QvJSDimension"},
    {"QvJSRadiaDimensionLarge", "RadiaDimensionLarge", "QvJSDimension"},
    {"QvJSVector", "Vector"},
    {"QvJSPoint", "Point"},
    {"QvJSMatrix", "Matrix"},
    {"QvJSResbuf", "Resbuf"},
    {"QvJSSelSet", "Select"},
    {"QvJSDatabase", "Database"},
    {"QvBackstageConvert", "BackstageConvert"},
    {"QvJSBlockTable", "BlockTable", "QvJSSymbolTable"},
    {"QvJSBlockTableIter", "BlockTableIter", "", Inherits::nothing},
    {"QvJSBlockTableRecord", "BlockTableRecord", "QvJSSymbolTableRecord"},
    {"QvJSBlockTableRecordIter", "BlockTableRecordIter", "", Inherits::nothing},
    {"QvJSBlockReference", "BlockReference", "QvJSEntity"},
    {"QvJSAttribute", "Attribute", "QvJSText"},
    {"QvJSAttributeDefinition", "AttributeDefinition", "QvJSText"},
    {"QvJSDimStyleTable", "DimStyleTable", "QvJSSymbolTable"},
    {"QvJSDimStyleTableIter", "DimStyleTableIter", "", Inherits::nothing},
    {"QvJSDimStyleTableRecord", "DimStyleTableRecord", "QvJSSymbolTableRecord"},
    {"QvJSLayerTable", "LayerTable", "QvJSSymbolTable"},
    {"QvJSLayerTableIter", "LayerTableIter", "", Inherits::nothing},
    {"QvJSLayerTableRecord", "LayerTableRecord", "QvJSSymbolTableRecord"},
    {"QvJSLineTypeTable", "LinetypeTable", "QvJSSymbolTable"},
    {"QvJSLineTypeTableIter", "LineTypeTableIter", "", Inherits::nothing},
    {"QvJSLineTypeTableRecord", "LinetypeTableRecord", "QvJSSymbolTableRecord"},
    {"QvJSTextStyleTable", "TextStyleTable", "QvJSSymbolTable"},
    {"QvJSTextStyleTableIter", "TextStyleTableIter", "", Inherits::nothing},
    {"QvJSTextStyleTableRecord", "TextStyleTableRecord", "QvJSSymbolTableRecord", Inherits::methods},
    {"Qv2dDraw", "Draw", "", Inherits::nothing},
};
inline constexpr int classCount = std::size(classRecords);

// The place of a class in the table, by either of its names; -1 for none.
constexpr int classIndex(std::string_view name) {
  for (int index = 0; index < classCount; ++index) {
    const JsClassRecord& record = classRecords[index];
    if (record.nativeName == name || (record.name && record.name == name)) return index;
  }
  return -1;
}

inline constexpr auto baseIndices = [] {
  std::array<int8_t, classCount> indices;
  for (int index = 0; index < classCount; ++index) indices[index] = classIndex(classRecords[index].base);
  return indices;
}();

// One row of the table, named where it is used: `object->IsKindOf("QvEntity")`. A name that the table lacks
// doesn't compile.
class JsClass {
 public:
  consteval JsClass(const char* name) : index_(classIndex(name)) {
    if (index_ < 0) throw "no such class";
  }
  constexpr explicit JsClass(int index) : index_(index) {}

  constexpr int index() const { return index_; }
  constexpr const JsClassRecord& record() const { return classRecords[index_]; }
  constexpr std::optional<JsClass> base() const {
    return baseIndices[index_] < 0 ? std::nullopt : std::optional(JsClass(baseIndices[index_]));
  }
  // Whether it is the class `ancestor`, or descends from it.
  constexpr bool IsKindOf(JsClass ancestor) const {
    int index = index_;
    while (index >= 0 && index != ancestor.index_) index = baseIndices[index];
    return index >= 0;
  }

 private:
  int index_;
};

}  // namespace js
