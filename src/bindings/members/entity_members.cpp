/*
 * Gives scripts the members that drawable objects share under the name "QvEntity": exploding,
 * intersecting, extended data, and properties such as colour, layer and linetype. Exploding is the
 * only operation here that adds to the drawing; it puts the pieces in the current space and then
 * has them ordered in place of the entity they came from. Extended data is read and written by
 * templates that fix the type and code of a value for each row. Property setters mostly go through
 * a helper that also passes the change on to parts of the entity.
 */
#include <functional>

#include "bindings/entity_rows.h"
#include "bindings/extents.h"
#include "bindings/value_list.h"
#include "database/objects/entity.h"
#include "database/runtime/globals.h"
#include "database/tables/block_record.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/text_style_record.h"
#include "entities/blocks/block_reference.h"
#include "foundation/scoped.h"
#include "services/current_space.h"

// "QvEntity": what everything has that can be drawn.
namespace js {
namespace {

// The pieces join the current space. One that it refuses is deleted and counts as a null id.
std::vector<KyDbObjectId> explode(const KyDbEntity& self) {
  std::vector<KyDbObjectId> ids;
  KyDbDatabase* drawing = self.database();
  // Without a drawing there is no current space to receive the pieces, so nothing is exploded and
  // the list is empty.
  if (!drawing) return ids;
  // A block reference puts its pieces into the given space itself and reports their ids. The
  // settings and the draw order handled below therefore don't concern this branch.
  if (const auto* reference = KyDbBlockReference::cast(&self)) {
    KyArray<KyDbObjectId> made;
    reference->explodeInto(drawing->currentSpaceId(), true, made);
    return {made.begin(), made.end()};
  }
  QvNewEntities pieces;
  self.explode(pieces);
  // Pieces of a proxy are copies that have all their settings. Others take what they lack from the drawing.
  const Scoped takeSettings(getArxData().defaultsOnAdd, !self.isKindOf("KyDbProxyEntity"));
  const auto* space = peekAs<KyDbBlockTableRecord>(drawing->currentSpaceId());
  // Read before any piece is added, so the number describes the space as it was without them. It
  // is 0 if the space can't be had.
  KyDbBlockTableRecordImp::Arrivals arrivals{space ? space->blockImp()->highestNumber() : 0, {}};
  for (void* piece : pieces) {
    const KyDbObjectPointerBase<KyDbEntity> entity(static_cast<KyDbEntity*>(piece));
    // A null piece leaves no trace in the list, while a refused one leaves a null id. The list can
    // thus be shorter than the array of pieces.
    if (!entity) continue;
    // Taken while the piece still has the number it got from exploding, before it joins the space.
    // The id, in contrast, can only be read after adding, so the pair is put together in two
    // steps.
    const double number = entity->entityImp()->DrawOrderDouble();
    KrxDbgUtils::addToCurrentSpace(entity.object(), drawing);
    ids.push_back(entity->objectId());
    arrivals.entities.emplace_back(number, entity->objectId());
  }
  // Runs once all pieces are in the space, since it needs their ids. It takes over the arrivals,
  // but the answer is a separate list and keeps the order in which the pieces came.
  if (space) space->blockImp()->putInPlaceOf(self, std::move(arrivals));
  return ids;
}

std::vector<KyGePoint3d> intersectWith(const KyDbEntity& self, QvJSObject* other, int32_t mode) {
  QvPointArray points;
  const QvJSOpenObject<KyDbEntity> entity(other, Open::read);
  // If the other object can't be opened as an entity, the answer is an empty list, just as when no
  // points are found.
  if (entity) self.intersectWith(&*entity, static_cast<KyDb::Intersect>(mode), points);
  return {points.begin(), points.end()};
}

std::vector<int32_t> components(const KyDbEntity& self) {
  const KyCmColor color = self.color();
  return {color.red(), color.green(), color.blue()};
}
// For a colour that can't be read.
struct White {
  // A vector can't be a template argument, but an empty struct can. It stands in the method row
  // and turns into the vector when the answer is needed.
  operator std::vector<int32_t>() const { return {255, 255, 255}; }
};

// The place of a value among those of its type. It counts only as the very last argument.
struct Place {
  int32_t index = 0;
};
// Anything but exactly one argument left keeps index 0 and still succeeds. After the application
// and the value, a remaining 2 gives place 2, whereas a remaining 2 and 5 give place 0.
bool take(Args& args, Place& place) { return args.left() != 1 || take(args, place.index); }
bool isSomewhere(const Place&) { return true; }

// Code is fixed by the row, so scripts never pass it: 1000 goes with texts, 1040 with doubles and
// 1071 with 32-bit integers. A setter and its getter must agree on both code and type, or the
// getter would look for something other than what was set.
template <class Value, int16_t Code, class Given = Value>
constexpr auto setValue = method<[](KyDbEntity& self, QvStringA application, Given value, Place place) {
  return self.SetxData<Value>(application.c_str(), value, Code, place.index);
}>;
template <class Value, int16_t Code>
constexpr auto getValue = method<[](const KyDbEntity& self, QvStringA application, Place place) {
  // The result of GetxData isn't looked at, so a value that it doesn't fill in reads as 0 for
  // numbers.
  Value value{};
  self.GetxData(application.c_str(), value, Code, place.index);
  return value;
}>;

constexpr MethodRow entityMethods[] = {
    {"xdata", method<[](const KyDbEntity& self, std::optional<QvStringA> application, NoMore) {
       // Without a name xData gets a null pointer and not an empty text, which keeps the two cases
       // apart.
       return QvResbufChain(self.xData(application ? application->c_str() : nullptr));
     }>},
    {"setXdata", nothing},
    {"highlight", nothing},
    {"unHighlight", nothing},
    {"transformBy", nothing},
    {"explode", method<explode>},
    {"intersectWith", method<intersectWith>},
    {"getGeomExtents", method<[](const KyDbEntity& self) { return cornersOf(self, false); }>},
    {"getColorRGB", method<components, White{}>},
    {"setxDataString", setValue<QvStringA, 1000>},
    {"getxDataString", getValue<QvStringA, 1000>},
    {"setxDataDouble", setValue<double, 1040, AnyNumber>},
    {"getxDataDouble", getValue<double, 1040>},
    {"setxDataLong", setValue<int32_t, 1071, KeptBits>},
    {"getxDataLong", getValue<int32_t, 1071>},
};

// Setters of entities reach what is part of them, too.
template <class Value, Kyad::ErrorStatus (KyDbEntity::*Set)(Value, bool)>
void assign(KyDbEntity& self, std::remove_cvref_t<Value> value) {
  (self.*Set)(value, true);
}

// setLayer and setLinetype each exist for a name and for an id. The type given to assign picks the
// overload with the id, while the lambdas pass a C string and so pick the one with the name.
constexpr AccessorRow entityAccessors[] = {
    property<&KyDbEntity::color, assign<const KyCmColor&, &KyDbEntity::setColor>>("color"),
    property<&KyDbEntity::colorIndex,
             [](KyDbEntity& self, KeptInt index) {
               // Only the low 16 bits get through: 65537 arrives as 1.
               self.setColorIndex(static_cast<uint16_t>(index.number));
             }>("colorIndex"),
    property<[](const KyDbEntity& self) { return QvStringA(self.layer()); },
             [](KyDbEntity& self, QvStringA name) { self.setLayer(name.c_str()); }>("layer"),
    property<&KyDbEntity::layerId, refer<KyDbLayerTableRecord, assign<KyDbObjectId, &KyDbEntity::setLayer>>>(
        "layerId"),
    property<&KyDbEntity::linetypeEx,
             [](KyDbEntity& self, QvStringA name) { self.setLinetype(name.c_str()); }>("linetype"),
    property<&KyDbEntity::linetypeId,
             refer<KyDbLinetypeTableRecord, assign<KyDbObjectId, &KyDbEntity::setLinetype>>>("linetypeId"),
    // Unlike that of a layer it may be any number.
    property<&KyDbEntity::lineWeight,
             [](KyDbEntity& self, KeptInt weight) {
               self.setLineWeight(static_cast<KyDb::LineWeight>(weight.number));
             }>("lineWeight"),
    property<&KyDbEntity::linetypeScale, assign<double, &KyDbEntity::setLinetypeScale>>("linetypeScale"),
    property<[](const KyDbEntity& self) { return self.visibility() == KyDb::kVisible; },
             [](KyDbEntity& self, bool isVisible) {
               self.setVisibility(isVisible ? KyDb::kVisible : KyDb::kInvisible);
             }>("visible"),
    property<&KyDbEntity::textStyle, refer<KyDbTextStyleTableRecord, &KyDbEntity::setTextStyle>>(
        "textStyleId"),
};

const Definition entity{"QvEntity", {.methods = entityMethods, .accessors = entityAccessors}};

}  // namespace
}  // namespace js
