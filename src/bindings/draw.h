#pragma once

#include "bindings/class_table.h"
#include "bindings/draw_path.h"
#include "database/objects/object_pointer.h"

namespace js {

// Names are looked up each time that they are used; one that names nothing has no effect.
struct QvDrawProperties {
  QvDrawProperties() { color.setColorIndex(7); }

  QvStringA linetype, layer, textStyle;
  KyCmColor color;
  KyDb::LineWeight lineWeight{};
  double linetypeScale = 1;
};

// What a "Draw" holds. It works on whichever drawing is the current one; without one, ids are null.
struct Qv2dDraw {
  QvDrawProperties properties;
  QvDrawPathData path;
  QvStringA dimStyle;
  double lineWidth = 0;

  // The given record, or a new one. A record that has the name already stays as it is, and one that was
  // erased is revived.
  KyDbObjectId addLayer(const QvStringA& name) const;
  static KyDbObjectId addLinetype(const QvStringA& name, const QvStringA& dashes);
  static KyDbObjectId addLinetypeEx(const QvStringA& name, const QvStringA& definition,
                                    const QvStringA& style);
  static KyDbObjectId addTextStyle(const QvStringA& name, const QvStringA& font, const QvStringA& bigFont,
                                   double widthFactor);
  static KyDbObjectId addTextStyle2(const QvStringA& name, const QvStringA& typeface, double widthFactor);

  // The dimension style of that name, or else the drawing's current one.
  KyDbObjectId dimStyleId() const;
  // Gives the entity the properties; lineweight and linetype scale only with `withWeight`.
  void applyDrawProperties(KyDbEntity& entity, bool withWeight) const;
  // Gives the entity the properties and adds it to the current space. It stays open for as long as the
  // answer lives. One that is refused is deleted, and the answer is empty.
  KyDbObjectPointerBase<KyDbEntity> finish(std::unique_ptr<KyDbEntity> entity, bool withWeight = true) const;
};

template <>
inline constexpr bool alwaysDraws<Qv2dDraw> = true;

}  // namespace js
