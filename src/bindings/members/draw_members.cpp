
/*
 * Gives scripts a `Draw` object whose calls build entities and add them to the drawing, answering
 * with the new object's id. An entity is made in a `unique_ptr` and handed to `addTo` together
 * with the `Qv2dDraw`, which keeps the properties, dimension style and line width set by earlier
 * calls. Figures can instead be recorded point by point in `self.path` and converted afterwards by
 * one of the path calls. The current drawing isn't stored here but asked for on each call, and it
 * may be absent.
 */
#include "bindings/drawing_wrapper.h"
#include "bindings/entity_rows.h"
#include "bindings/enumerations.h"
#include "bindings/new_entities.h"
#include "database/tables/object_names.h"
#include "dimension/kinds/linear.h"
#include "entities/comparer.h"
#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/line.h"
#include "entities/figures/point.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "foundation/kernel_data.h"
#include "foundation/numbers.h"
#include "services/linetype_text.h"
#include "services/new_records.h"
#include "services/zoom.h"

// "Draw": one call for each entity, with properties that are set once.
namespace js {
namespace {

KyDbObjectId handleStringToObjectId(QvStringA handle) {
  // Anything shorter answers the null id without a lookup: "1F" is too short, "1F3" is looked up.
  // The null id is also the answer without a drawing.
  constexpr size_t kShortest = 3;
  const KyDbDatabase* drawing = Qv::kydbCurDwg();
  KyDbObjectId id;
  if (drawing && handle.length() >= kShortest) KrxDbgUtils::handleStrToObjId(drawing, handle, id);
  return id;
}

KyDbHandle objectIdToHandleString(KyDbObjectId id) { return KrxDbgUtils::objIdToHandle(id); }

struct QvJSObjectIdManager {
  static AsObject returnObjectById(KyDbObjectId id) { return {id}; }
  static AsObject returnObjectByHandle(QvStringA handle) { return {handleStringToObjectId(handle)}; }
};

// Stands behind four script names, so the current, sketch, `velkor` and background databases are
// all the current drawing.
constexpr auto database = function<Qv::kydbCurDwg>;

// Adds an entity that is made from the same arguments as by the constructor of its class.
template <class Entity, int Class>
void drawConstructed(const Call& call) {
  Script script(call.GetIsolate());
  KyDbObjectId id;
  guarded([&] {
    // `Class` must be the index of the script class that makes an `Entity`, since the cast isn't
    // checked. The forms of that class read the arguments, so `drawLine(0, 0, 3, 4)` takes the
    // four-number form of `Line`. The `unique_ptr` frees an entity that isn't added.
    std::unique_ptr<KyDbEntity> entity(
        call.Length() == 0 ? new Entity : static_cast<Entity*>(objectFromArgs(JsClass(Class), call, script)));
    // The arguments are read before this, so a conversion that threw is known here and nothing is
    // added. If the object can't be opened, the script gets the null id.
    const QvJSOpenObject<Qv2dDraw> self(nativeOfOurs(call.This()), Open::read);
    if (self && !script.threw) id = addTo(*self, std::move(entity));
  });
  if (!script.threw) setReturnValue(call, script, id);
}

KyDbObjectId drawBlockReference(const Qv2dDraw& self, KyGePoint3d position, QvStringA name, double scale,
                                SizeOrNone degrees) {
  const KyDbDatabase* drawing = Qv::kydbCurDwg();
  const KyDbObjectId block = findBlockTableRecordId(name, drawing);
  // The null test comes first, so `drawing` is used only once a block was found. The current space
  // is refused because it would then contain a reference to itself.
  if (block.isNull() || block == drawing->currentSpaceId()) return {};
  constexpr double kNoScale = 1e-10;
  // A scale of 0 becomes 1, since a block scaled to nothing wouldn't show. The angle comes in
  // degrees: 90 becomes about 1.5708.
  return addReference(self, position, block, isNearZero(scale, kNoScale) ? 1 : scale, radiansOf(degrees));
}

KyDbObjectId drawDimAligned(const Qv2dDraw& self, KyGePoint3d first, KyGePoint3d second, KyGePoint3d onLine) {
  return addTo(self,
               std::make_unique<KyDbAlignedDimension>(first, second, onLine, nullptr, self.dimStyleId()));
}

KyDbObjectId drawDimRotated(const Qv2dDraw& self, KyGePoint3d first, KyGePoint3d second, KyGePoint3d onLine,
                            SizeOrNone rotation) {
  // The script gives the rotation last, the constructor wants it first. It isn't converted from
  // degrees here, unlike the angle of `drawBlockReference`.
  return addTo(self, std::make_unique<KyDbRotatedDimension>(rotation, first, second, onLine, nullptr,
                                                            self.dimStyleId()));
}

KyDbObjectId drawEllipseArc(const Qv2dDraw& self, KyGePoint3d center, KyGeVector3d majorAxis, double ratio,
                            double startAngle, double endAngle) {
  // `majorAxis` is a vector, not an end point: center (10, 0, 0) and axis (5, 0, 0) put the end of
  // the axis at (15, 0, 0).
  return addTo(self, std::make_unique<KyDbEllipse>(center, KyGeVector3d::kZAxis, majorAxis, ratio, startAngle,
                                                   endAngle));
}

KyDbObjectId drawImage(const Qv2dDraw& self, KyGePoint3d origin, double width, double height,
                       SizeOrNone rotation, QvStringA file) {
  // The image refers to this definition, so it has to exist first. Width 4, height 2 and a quarter
  // turn give the sides (0, 4, 0) and (-2, 0, 0); both turn by the same angle and so stay
  // perpendicular.
  const KyDbObjectId definition = KrxDbgUtils::addImageDefine(file);
  if (definition.isNull()) return {};
  return addImage(self, origin, KyGeVector3d(width, 0, 0).rotateBy(rotation, KyGeVector3d::kZAxis),
                  KyGeVector3d(0, height, 0).rotateBy(rotation, KyGeVector3d::kZAxis), definition);
}

void attachInCurrentStyle(KyDbMText& text, AttachmentPoint attachment) {
  text.setAttachment(attachment);
  // The style comes from the drawing, not from `properties.textStyle`; without a drawing this step
  // is skipped.
  if (const KyDbDatabase* drawing = Qv::kydbCurDwg()) text.setTextStyle(drawing->textstyle());
}

// Adds an entity made from the recorded figure. Without a drawing the recording stays.
template <class Convert>
KyDbObjectId drawPath(Qv2dDraw& self, Convert convert) {
  if (!Qv::kydbCurDwg()) return {};
  // One point that is nowhere empties the whole recording, so `convert` still runs, but on an
  // empty path.
  if (!self.path.isSomewhere()) self.path.clear();
  return addTo(self, convert(self.path));
}

// A pattern's name and scale. Two arguments count both or not at all; of any other number only the first
// counts, if it is a text.
struct PatternChoice {
  QvStringA name;
  SizeOrNone scale = 1;
};
bool isSomewhere(const PatternChoice&) { return true; }
bool take(Args& args, PatternChoice& choice) {
  // Counted before the name is taken, which would change what is left. A name and 2 set both; with
  // a third argument the scale stays 1.
  const bool hasScale = args.left() == 2;
  if (!js::take(args, choice.name) || (hasScale && !js::take(args, choice.scale))) choice = {};
  // A value that can't be used isn't an error but leaves the defaults; an exception is what makes
  // this fail.
  return !args.threw;
}

KyDbObjectId drawPathToHatch(Qv2dDraw& self, PatternChoice pattern) {
  return drawPath(self, [&](QvDrawPathData& path) { return path.toHatch(pattern.name, pattern.scale); });
}

// Only an argument that stands alone counts.
struct Outermost {
  bool value = true;
};
bool isSomewhere(const Outermost&) { return true; }
// With no argument or with several, nothing is read and `value` stays true.
bool take(Args& args, Outermost& outermost) { return args.left() != 1 || js::take(args, outermost.value); }

// Anything is recorded: the entity is refused that has a point which is nowhere, rather than drawn without
// it.
struct Recorded {
  KyGePoint3d point;
};
// Answers true even for a point that is nowhere, so that it reaches the recording and `drawPath`
// can refuse the figure.
bool isSomewhere(const Recorded&) { return true; }
bool take(Args& args, Recorded& recorded) { return js::take(args, recorded.point); }

template <auto Add>
bool recordEx(Qv2dDraw& self, Recorded recorded, SizeOrNone startWidth, SizeOrNone endWidth,
              OrElse<AnyNumber> bulge) {
  (self.path.*Add)(recorded.point, startWidth, endWidth, bulge.value);
  return true;
}
template <auto Add>
bool record(Qv2dDraw& self, Recorded point) {
  return recordEx<Add>(self, point, QvDrawPathData::kNoWidth, QvDrawPathData::kNoWidth, {});
}

bool erase(KyDbObjectId id) {
  // An id that isn't an entity's is replaced by the null id, so nothing is opened and the answer
  // is false. True means that the entity could be opened; the result of `erase` isn't looked at.
  const KyDbObjectPointer<KyDbEntity> entity(peekAs<KyDbEntity>(id) ? id : KyDbObjectId(), KyDb::kForWrite);
  if (entity) entity->erase(true);
  return static_cast<bool>(entity);
}

KyDbObjectId insertBlock(QvPathArgument path, QvStringA name) {
  KyDbDatabase* drawing = Qv::kydbCurDwg();
  KyDbObjectId block = findBlockTableRecordId(name, drawing);
  // A block that takes no content is answered as found, without reading the file again.
  if (!drawing || !qvTakesContent(block) || path.empty()) return block;
  KyDbDatabase source;
  // `source` dies at the end of this function, so nothing in the drawing may point into it
  // afterwards. If the file can't be read, `block` is still what the lookup found.
  if (source.readFile(path) == Kyad::eOk) drawing->insert(block, name.c_str(), &source);
  return block;
}

std::optional<std::vector<double>> getDatabaseBound() {
  // A box from the origin to (10, 5, 0) is answered as 0, 0, 0, 10, 5, 0. Without a drawing, or
  // when no bounds are found, the result is empty.
  KyGePoint3d min, max;
  if (!Qv::kydbCurDwg() ||
      !Qv::GetKyDbDatabaseBound(Qv::kydbCurDwg(), min.x, min.y, min.z, max.x, max.y, max.z, {}, true))
    return {};
  return std::vector{min.x, min.y, min.z, max.x, max.y, max.z};
}

template <auto Field>
auto propertyOf(const Qv2dDraw& self) {
  return self.properties.*Field;
}
// The type of `value` is taken from the getter, so it follows the field when that changes. The
// method `setLayer` and the property `layer` both end here and write the same field.
template <auto Field>
bool setProperty(Qv2dDraw& self, decltype(propertyOf<Field>(self)) value) {
  self.properties.*Field = std::move(value);
  return true;
}
template <auto Field>
constexpr AccessorRow drawProperty(const char* name) {
  return property<propertyOf<Field>, setProperty<Field>>(name);
}

using Properties = QvDrawProperties;

constexpr auto answerOrigin = function<[] { return KyGePoint3d(); }>;

// Names bound to `nothing`, `always` or `answerOrigin` stay callable but draw nothing. The texts
// given to `classIndex` have to match the names in the `Definition` objects, such as "Line" in the
// curve tables. `setLineWeight` puts its number through `lineWeightOr`, a step that the property
// `lineWeight` doesn't have.
constexpr MethodRow drawMethods[] = {
    {"worldCoord2Doc", answerOrigin},
    {"docCoord2World", answerOrigin},
    {"worldLong2Doc", always<0>},
    {"doclong2World", always<0>},
    {"drawEntity", method<addCopy<Qv2dDraw>>},
    {"init2DData", nothing},
    {"erase", function<erase>},
    {"compareObject",
     function<[](KyDbObjectId a, KyDbObjectId b) -> int32_t { return compareEntitiesById(a, b); }, -1>},
    {"objectIdToObject", function<QvJSObjectIdManager::returnObjectById>},
    {"pathMoveTo", method<record<&QvDrawPathData::moveTo>>},
    {"pathLineTo", method<record<&QvDrawPathData::lineTo>>},
    {"pathMoveToEx", method<recordEx<&QvDrawPathData::moveTo>>},
    {"pathLineToEx", method<recordEx<&QvDrawPathData::lineTo>>},
    {"pathMakeClosed", method<[](Qv2dDraw& self) { self.path.makeClosed(); }>},
    {"pathMakeExclude",
     method<[](Qv2dDraw& self, Outermost outermost) { self.path.makeExclude(outermost.value); }>},
    {"setColor", method<[](Qv2dDraw& self, KyCmColor color) { self.properties.color = color; }>},
    {"addLinetype", function<Qv2dDraw::addLinetype>},
    {"addLinetypeEx", function<[](QvStringA name, QvStringA definition, QvStringA style) {
       Qv2dDraw::addLinetypeEx(name, definition, style);
       return true;
     }>},
    {"setLinetype", method<setProperty<&Properties::linetype>>},
    {"setLineWeight", method<[](Qv2dDraw& self, AnyNumber weight) {
       return setProperty<&Properties::lineWeight>(self, lineWeightOr(weight, {}));
     }>},
    {"addDimStyle", always<0>},
    {"addLayer", method<&Qv2dDraw::addLayer>},
    {"setLayer", method<setProperty<&Properties::layer>>},
    {"addTextStyle", function<Qv2dDraw::addTextStyle>},
    {"addTextStyle2", function<Qv2dDraw::addTextStyle2>},
    {"setTextStyle", method<setProperty<&Properties::textStyle>>},
    {"addPatternDefinition", method<[](Qv2dDraw& self, QvStringA name, QvStringA definition) {
       return self.path.addPatternDefinition(name, definition);
     }>},
    {"addCurrentSelect", nothing},
    {"clearCurrentSelect", nothing},
    {"drawLine", drawConstructed<KyDbLine, classIndex("Line")>},
    {"drawArc", drawConstructed<KyDbArc, classIndex("Arc")>},
    {"drawCircle", drawConstructed<KyDbCircle, classIndex("Circle")>},
    {"drawEllipse", drawConstructed<KyDbEllipse, classIndex("Ellipse")>},
    {"drawPoint", drawConstructed<KyDbPoint, classIndex("PointEntity")>},
    {"drawPolyline", addNew<Qv2dDraw, KyDbPolyline>},
    {"drawSpline", addNew<Qv2dDraw, KyDbSpline>},
    {"drawText", drawConstructed<KyDbText, classIndex("Text")>},
    {"drawPathToPolyline", method<[](Qv2dDraw& self) {
       return drawPath(self, [&](QvDrawPathData& path) { return path.toPolyline(self.lineWidth); });
     }>},
    {"drawPathToSpline",
     method<[](Qv2dDraw& self) { return drawPath(self, std::mem_fn(&QvDrawPathData::toSpline)); }>},
    {"drawPathToHatch2", nothing},
    {"drawPathToHatch", method<drawPathToHatch>},
    {"drawArc1", nothing},
    {"drawArc2", nothing},
    {"drawArc3", nothing},
    {"drawBlockReference", method<drawBlockReference>},
    {"drawCustomObject", nothing},
    {"drawDimAligned", method<drawDimAligned>},
    {"drawDimAngular", addAngular<Qv2dDraw>},
    {"drawDimDiametric", addDiametric<Qv2dDraw>},
    {"drawDimRadial", addRadial<Qv2dDraw>},
    {"drawDimRotated", method<drawDimRotated>},
    {"drawEllipseArc", method<drawEllipseArc>},
    {"drawHatchFromPoint", always<false>},
    {"drawImage", method<drawImage>},
    {"drawImage2", method<addSquareImage<Qv2dDraw>>},
    {"drawImageMark", always<0>},
    {"drawImageToBackground", always<false>},
    {"drawMText",
     addNew<Qv2dDraw, KyDbMText, &KyDbMText::setLocation, &KyDbMText::setContents, &KyDbMText::setTextHeight,
            setOrNone<&KyDbMText::setWidth>, setOrNone<&KyDbMText::setRotation>, attachInCurrentStyle>},
    {"makeSketchToCurrent", nothing},
    {"makeBackgroundToCurrent", nothing},
    {"getDatabaseBound", function<getDatabaseBound>},
    {"currentDatabase", database},
    {"sketchDatabase", database},
    {"velkorDatabase", database},
    {"backgroundDatabase", database},
    {"sendLayerData", nothing},
    {"sendSelectEntity", always<false>},
    {"handleToObjectId", function<handleStringToObjectId>},
    {"objectIdToHandle", function<objectIdToHandleString>},
    {"handleToObject", function<QvJSObjectIdManager::returnObjectByHandle>},
    {"getCurrentPath", function<[] { return getModuleDirectory(); }>},
    {"getConvertPath", function<[] { return std::string(); }>},
    {"InsertBlock", function<insertBlock>},
};

// `dimStyle` and `lineWidth` lie in the `Draw` object itself, outside `properties`. `lineWidth` is
// read when `drawPathToPolyline` runs, not while the path is recorded.
constexpr AccessorRow drawAccessors[] = {
    property<[](const Qv2dDraw& self) { return self.dimStyle; },
             [](Qv2dDraw& self, QvStringA name) { self.dimStyle = std::move(name); }>("dimStyle"),
    property<[](const Qv2dDraw& self) { return self.lineWidth; },
             [](Qv2dDraw& self, SizeOrNone width) { self.lineWidth = width; }>("lineWidth"),
    drawProperty<&Properties::linetype>("linetype"),
    drawProperty<&Properties::lineWeight>("lineWeight"),
    drawProperty<&Properties::layer>("layer"),
    drawProperty<&Properties::color>("drawColor"),
    drawProperty<&Properties::textStyle>("textStyle"),
};

// There are no constructor forms; `empty` supplies the native `Qv2dDraw` behind a new script
// object.
const Definition drawClass{
    "Draw", {.methods = drawMethods, .accessors = drawAccessors, .empty = makeNative<QvJSValue<Qv2dDraw>>}};

}  // namespace
}  // namespace js
