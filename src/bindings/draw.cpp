/*
 * Turns what a script's draw object holds into records and entities of the current drawing. The
 * functions that add records share findOrAdd, which prefers a live record, then an erased one, and
 * calls a small maker when neither exists. Entities go through finish, which applies the
 * properties and then puts them in the current space. The current drawing is fetched anew for each
 * call, so no pointer to it is kept between calls.
 */
#include "bindings/draw.h"

#include "database/drawing/database.h"
#include "database/tables/layer_record.h"
#include "database/tables/object_names.h"
#include "database/tables/text_style_record.h"
#include "services/current_space.h"
#include "services/linetype_text.h"

namespace js {
namespace {

// The id of the live record with this name. Null when there is none, and without a drawing.
template <KyDbObjectId (KyDbDatabase::*Table)() const>
KyDbObjectId named(const QvStringA& name, const KyDbDatabase* drawing = Qv::kydbCurDwg()) {
  // An empty name stops here, so a property that was never set gives a null id, just like a name
  // that is unknown.
  if (!drawing || name.empty()) return {};
  return KrxDbgUtils::getSymbolTableRecordId((drawing->*Table)(), name);
}

// `make` answers a new record, or null.
template <class Record, class Make>
KyDbObjectId findOrAdd(const QvStringA& name, Make make) {
  KyDbDatabase* drawing = Qv::kydbCurDwg();
  if (!drawing || name.empty()) return {};
  // Live records are tried first, so that an erased namesake is not revived beside a live one.
  if (const KyDbSymbolTableRecordPointer<Record> live(name.c_str(), drawing); live) return live->objectId();
  if (const KyDbSymbolTableRecordPointer<Record> erased(name.c_str(), drawing, KyDb::kForWrite, true);
      erased) {
    erased->erase(false);
    return erased->objectId();
  }
  const KyDbObjectPointerBase<Record> record(make());
  if (!record) return {};
  record->setName(name);
  const KyDbSymbolTablePointer<typename Record::Table> table(drawing, KyDb::kForWrite);
  if (table) table->add(record.object());
  return record->objectId();
}

template <class SetFont>
KyDbObjectId addStyle(const QvStringA& name, double widthFactor, SetFont setFont) {
  constexpr double kLeastWidthFactor = 0.1;
  return findOrAdd<KyDbTextStyleTableRecord>(name, [&] {
    auto* style = new KyDbTextStyleTableRecord;
    setFont(*style);
    // A factor below 0.1, infinite or not a number becomes 1: 0.05 and NaN give 1, while 0.1 and
    // 2.5 stay. NaN already fails the comparison; infinity passes it and needs the second test.
    style->setXScale(widthFactor >= kLeastWidthFactor && std::isfinite(widthFactor) ? widthFactor : 1);
    return style;
  });
}

}  // namespace

KyDbObjectId Qv2dDraw::addLayer(const QvStringA& name) const {
  return findOrAdd<KyDbLayerTableRecord>(name, [this] {
    auto* layer = new KyDbLayerTableRecord;
    const KyDbObjectId linetype = named<&KyDbDatabase::linetypeTableId>(properties.linetype);
    if (!linetype.isNull()) layer->setLinetypeObjectId(linetype);
    const KyCmColor& color = properties.color;
    // ByLayer means the colour of the layer, so a layer needs one of its own. ByLayer and ByBlock
    // therefore give way to the default, index 7.
    layer->setColor(color.isByLayer() || color.isByBlock() ? QvDrawProperties().color : color);
    return layer;
  });
}

KyDbObjectId Qv2dDraw::addLinetype(const QvStringA& name, const QvStringA& dashes) {
  return findOrAdd<KyDbLinetypeTableRecord>(name,
                                            [&] { return createLinetypeFromDashList(name, dashes, 1); });
}

KyDbObjectId Qv2dDraw::addLinetypeEx(const QvStringA& name, const QvStringA& definition,
                                     const QvStringA& style) {
  return findOrAdd<KyDbLinetypeTableRecord>(
      name, [&] { return createLinetypeFromDefinition(name, definition, style, Qv::kydbCurDwg()); });
}

KyDbObjectId Qv2dDraw::addTextStyle(const QvStringA& name, const QvStringA& font, const QvStringA& bigFont,
                                    double widthFactor) {
  // Refused before the lookup, so a missing font name gives a null id even where a style with this
  // name exists.
  if (font.empty() || bigFont.empty()) return {};
  return addStyle(name, widthFactor, [&](KyDbTextStyleTableRecord& style) {
    style.setFileName(font);
    style.setBigFontFileName(bigFont);
  });
}

KyDbObjectId Qv2dDraw::addTextStyle2(const QvStringA& name, const QvStringA& typeface, double widthFactor) {
  constexpr int32_t kCharset = 1, kPitchAndFamily = 32;
  if (typeface.empty()) return {};
  return addStyle(name, widthFactor, [&](KyDbTextStyleTableRecord& style) {
    style.setFont(typeface, false, false, kCharset, kPitchAndFamily);
  });
}

KyDbObjectId Qv2dDraw::dimStyleId() const {
  // An empty dimStyle goes the same way as an unknown one: both give null here and fall back to
  // the drawing's current style.
  const KyDbObjectId style = named<&KyDbDatabase::dimStyleTableId>(dimStyle);
  return style.isNull() && Qv::kydbCurDwg() ? Qv::kydbCurDwg()->dimstyle() : style;
}

void Qv2dDraw::applyDrawProperties(KyDbEntity& entity, bool withWeight) const {
  const KyDbDatabase* drawing = Qv::kydbCurDwg();
  const KyDbObjectId linetype = named<&KyDbDatabase::linetypeTableId>(properties.linetype, drawing),
                     layer = named<&KyDbDatabase::layerTableId>(properties.layer, drawing),
                     textStyle = named<&KyDbDatabase::textStyleTableId>(properties.textStyle, drawing);
  // Colour is a value, not a name to look up, so it replaces the entity's own unconditionally,
  // unlike the three ids below.
  entity.setColor(properties.color);
  if (!linetype.isNull()) entity.setLinetype(linetype);
  if (!layer.isNull()) entity.setLayer(layer);
  if (!textStyle.isNull()) entity.setTextStyle(textStyle);
  if (!withWeight) return;
  entity.setLineWeight(properties.lineWeight);
  entity.setLinetypeScale(properties.linetypeScale);
}

KyDbObjectPointerBase<KyDbEntity> Qv2dDraw::finish(std::unique_ptr<KyDbEntity> entity,
                                                   bool withWeight) const {
  KyDbObjectPointerBase<KyDbEntity> held(entity.release());
  // A null entity comes back as an empty pointer, so the null answer of a conversion such as
  // toSpline can be passed straight in.
  if (!held) return held;
  applyDrawProperties(*held, withWeight);
  if (KrxDbgUtils::addToCurrentSpace(held.object()) != Kyad::eOk) held.reset();
  return held;
}

}  // namespace js
