#pragma once

#include <array>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>

namespace js {

// What a class takes over from its base before its own members. "everything" brings "objtype" too.
enum class Inherits { everything, methods, nothing };

struct ClassRow {
  const char* name;
  std::string_view base = {};
  Inherits inherits = Inherits::everything;
  bool exported = true;
};

// Every class that scripts see, in the order in which they see them, after the bases that they never see.
// A class gets its members in the file of its family, through `Definition` (class_table.h).
inline constexpr ClassRow classRows[] = {
    {"QvJSCurve", "QvEntity", Inherits::everything, false},
    {"QvJSDimension", "QvEntity", Inherits::everything, false},
    {"QvJSSymbolTable", "QvObject", Inherits::everything, false},
    {"QvJSSymbolTableRecord", "QvObject", Inherits::everything, false},

    {"QvObject"},
    {"QvEntity", "QvObject"},
    {"Arc", "QvJSCurve"},
    {"Line", "QvJSCurve"},
    {"Spline", "QvJSCurve"},
    {"Polyline", "QvJSCurve"},
    {"Circle", "QvJSCurve"},
    {"Text", "QvEntity"},
    {"MText", "QvEntity"},
    {"PointEntity", "QvEntity"},
    {"Ellipse", "QvJSCurve"},
    {"XLine", "QvJSCurve", Inherits::nothing},
    {"Solid", "QvEntity"},
    {"Ray", "QvEntity", Inherits::nothing},
    {"RasterImageDef", "QvObject"},
    {"RasterImage", "QvEntity"},
    {"Hatch", "QvEntity"},
    {"AlignedDimension", "QvJSDimension"},
    {"RotatedDimension", "QvJSDimension"},
    {"ThreePtAngularDimension", "QvJSDimension"},
    {"TwoLineAngularDimension", "QvJSDimension"},
    {"DiametricDimension", "QvJSDimension"},
    {"OrdinateDimension", "QvJSDimension"},
    {"RadialDimension", "QvJSDimension"},
    {"ArcDimension", "QvJSDimension"},
    {"RadiaDimensionLarge", "QvJSDimension"},
    {"Vector"},
    {"Point"},
    {"Matrix"},
    {"Resbuf"},
    {"Select"},
    {"Database"},
    {"BackstageConvert"},
    {"BlockTable", "QvJSSymbolTable"},
    {"BlockTableIter", "", Inherits::nothing},
    {"BlockTableRecord", "QvJSSymbolTableRecord"},
    {"BlockTableRecordIter", "", Inherits::nothing},
    {"BlockReference", "QvEntity"},
    {"Attribute", "Text"},
    {"AttributeDefinition", "Text"},
    {"DimStyleTable", "QvJSSymbolTable"},
    {"DimStyleTableIter", "", Inherits::nothing},
    {"DimStyleTableRecord", "QvJSSymbolTableRecord"},
    {"LayerTable", "QvJSSymbolTable"},
    {"LayerTableIter", "", Inherits::nothing},
    {"LayerTableRecord", "QvJSSymbolTableRecord"},
    {"LinetypeTable", "QvJSSymbolTable"},
    {"LineTypeTableIter", "", Inherits::nothing},
    {"LinetypeTableRecord", "QvJSSymbolTableRecord"},
    {"TextStyleTable", "QvJSSymbolTable"},
    {"TextStyleTableIter", "", Inherits::nothing},
    {"TextStyleTableRecord", "QvJSSymbolTableRecord", Inherits::methods},
    {"Draw", "", Inherits::nothing},
};
inline constexpr int classCount = std::size(classRows);

// The place of a name in the table; -1 for none.
constexpr int classIndex(std::string_view name) {
  for (int index = 0; index < classCount; ++index) {
    if (classRows[index].name == name) return index;
  }
  return -1;
}

inline constexpr auto baseIndices = [] {
  std::array<int8_t, classCount> indices;
  for (int index = 0; index < classCount; ++index) indices[index] = classIndex(classRows[index].base);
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
  constexpr const ClassRow& row() const { return classRows[index_]; }
  constexpr std::optional<JsClass> base() const {
    return baseIndices[index_] < 0 ? std::nullopt : std::optional(JsClass(baseIndices[index_]));
  }
  // Whether it is that class or descends from it.
  constexpr bool IsKindOf(JsClass ancestor) const {
    int index = index_;
    while (index >= 0 && index != ancestor.index_) index = baseIndices[index];
    return index >= 0;
  }

 private:
  int index_;
};

}  // namespace js
