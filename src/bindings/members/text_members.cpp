/*
 * Gives scripts single-line texts, multiline texts, attributes and attribute definitions. The
 * greater part of the logic serves the single-line text, whose modes decide whether its position,
 * its alignment point or both count. Setters for points and modes therefore share a list in the
 * implementation object, toldPoints, which remembers what the script has said and in what order.
 * When a mode makes another point count, that point is taken from the list, or else from where the
 * text stood. The remaining rows pass values to the engine's getters and setters.
 */
#include "bindings/members/text_members.h"

#include "bindings/object_wrapper.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"

// Single-line and multiline texts, attributes and their definitions.
namespace js {
namespace {

// Both points start out equal, so the text stands at the given point whichever of them its modes
// make valid.
std::unique_ptr<KyDbText> newText(KyGePoint3d point, QvStringA string, double height) {
  auto text = std::make_unique<KyDbText>();
  setLettering(*text, point, string, height);
  return text;
}

constexpr Form textForms[] = {
    form<[](KyGePoint3d point, QvStringA string, double height, SizeOrNone degrees, int32_t horizontal,
            int32_t vertical, OrElse<SizeOrNone, 1> widthFactor) {
      // The points are in place before the modes are set. The angle comes in degrees and is
      // converted on the way, so 90 is stored as about 1.5708, whereas the rotation accessor hands
      // its value to the engine unconverted.
      auto text = newText(point, string, height);
      setTurnAndModes(*text, degrees, static_cast<KyDb::TextHorzMode>(horizontal),
                      static_cast<KyDb::TextVertMode>(vertical));
      text->setWidthFactor(widthFactor.value);
      return text;
    }>(),
    form<newText>(),
};

// For a fitted text both this and alignmentPointCounts can be true, since it runs between two
// points.
bool positionCounts(const KyDbTextImp& text) { return text.standsAtPosition() || text.isFitted(); }
bool alignmentPointCounts(const KyDbTextImp& text) { return !text.standsAtPosition(); }
// Where it stands, also for a text that has no alignment point, so that scripts can copy or move that.
KyGePoint3d anchorOf(const KyDbText& text) {
  return alignmentPointCounts(*text.getKyDbTextImp()) ? text.alignmentPoint() : text.position();
}

// Scripts set the points and modes of a text one after the other, in any order, and a text in a drawing is
// realigned after each. So both points are kept as they were told.
using Told = KyDbTextImp::Told;

// Answers the points that still hold when this is told: not those after which it was told already.
std::forward_list<KyDbTextImp::ToldPoint>& pointsAt(Told what, KyDbTextImp& text) {
  // Erasing must come before the marking below, which would otherwise make every entry look
  // outdated. Say the position is told, then the horizontal mode: the entry carries both marks. A
  // vertical mode adds a third mark and the entry stays, but a second horizontal mode removes it,
  // as a new round of settings has begun.
  std::erase_if(text.toldPoints, [what](const auto& told) { return (told.toldSince & what) != 0; });
  for (KyDbTextImp::ToldPoint& told : text.toldPoints) told.toldSince |= what;
  return text.toldPoints;
}

template <Told what, auto Set>
void setPoint(KyDbText& self, KyGePoint3d point) {
  // An entry is marked with its own name from the start, so telling the same point again drops the
  // old one. What is left can only be the other point, and looking at the front is enough.
  auto& others = pointsAt(what, *self.getKyDbTextImp());
  // One place for both: from now on either of them may move the text.
  const bool movesBoth = !others.empty() && others.front().point == point;
  // With an empty list a later change of mode falls back on the anchor, that is, on where the text
  // stands by then.
  movesBoth ? others.clear() : others.push_front({what, what, point});
  (self.*Set)(point);
}

// The text stays where it stands, unless another point counts from now on that was told.
template <Told what, auto Set, class Mode>
void setMode(KyDbText& self, Mode mode) {
  KyDbTextImp& text = *self.getKyDbTextImp();
  // Has to be read before the mode is set, because the mode changes which points count and where
  // the anchor is.
  const bool hadPosition = positionCounts(text), hadAlignmentPoint = alignmentPointCounts(text);
  const KyGePoint3d anchor = anchorOf(self);
  // Besides giving the list, this marks the mode as told, so it must run even when no point is
  // needed afterwards.
  const auto& points = pointsAt(what, text);
  // Prefers the point that the script told. Take a text standing at its position (0, 0) whose
  // alignment point was told as (5, 5): once a mode makes the alignment point count, the text goes
  // to (5, 5). Had nothing been told, it would stay at (0, 0).
  const auto placeFor = [&](Told name) {
    const auto told = std::ranges::find(points, name, &KyDbTextImp::ToldPoint::what);
    return told == points.end() ? anchor : told->point;
  };
  (self.*Set)(mode);
  // Only a point that begins to count is written. One that counted before keeps its value, so a
  // mode that changes nothing here doesn't move the text.
  if (!hadPosition && positionCounts(text)) self.setPosition(placeFor(Told::kPosition));
  if (!hadAlignmentPoint && alignmentPointCounts(text))
    self.setAlignmentPoint(placeFor(Told::kAlignmentPoint));
}

constexpr MethodRow textMethods[] = {{"toCurves", nothing}};
// The alignment point is read through anchorOf but written as itself, so on a text that stands at
// its position a script may read back another point than it has just set.
constexpr AccessorRow textAccessors[] = {
    property<anchorOf, setPoint<Told::kAlignmentPoint, &KyDbText::setAlignmentPoint>>("alignmentPoint"),
    property<&KyDbText::position, setPoint<Told::kPosition, &KyDbText::setPosition>>("position"),
    property<&KyDbText::oblique, setOrNone<&KyDbText::setOblique>>("oblique"),
    property<&KyDbText::rotation, setOrNone<&KyDbText::setRotation>>("rotation"),
    property<&KyDbText::height, &KyDbText::setHeight>("height"),
    property<&KyDbText::widthFactor, &KyDbText::setWidthFactor>("widthFactor"),
    property<[](const KyDbText& self) -> QvStringA { return self.textStringConst(); },
             &KyDbText::setTextString>("textString"),
    property<[](const KyDbText& self) -> int32_t { return self.horizontalMode(); },
             setMode<Told::kHorizontalMode, &KyDbText::setHorizontalMode, TextHorizontalMode>, 1>(
        "horizontalMode"),
    property<[](const KyDbText& self) -> int32_t { return self.verticalMode(); },
             setMode<Told::kVerticalMode, &KyDbText::setVerticalMode, TextVerticalMode>, Undefined{}>(
        "verticalMode"),
};
const Definition text{
    "Text",
    {.methods = textMethods, .accessors = textAccessors, .forms = textForms, .engineClass = KyDbText::desc}};

constexpr MethodRow mtextMethods[] = {
    {"toCurves", nothing},
    {"getAllText", method<[](const KyDbMText& self) {
       // The engine fills a list that it is given, so the lambda turns that into an answer.
       std::vector<QvStringA> texts;
       self.getAllText(texts);
       return texts;
     }>},
};
constexpr AccessorRow mtextAccessors[] = {
    property<[](const KyDbMText& self) -> int32_t { return self.attachment(); },
             [](KyDbMText& self, AttachmentPoint point) { self.setAttachment(point); }, 2>("attachment"),
    property<[](const KyDbMText& self) -> QvStringA { return self.contents(); }, &KyDbMText::setContents>(
        "contents"),
    property<&KyDbMText::direction, &KyDbMText::setDirection>("direction"),
    property<&KyDbMText::location, &KyDbMText::setLocation>("location"),
    property<&KyDbMText::rotation, setOrNone<&KyDbMText::setRotation>>("rotation"),
    property<&KyDbMText::textHeight, &KyDbMText::setTextHeight>("textHeight"),
    property<&KyDbMText::width, setOrNone<&KyDbMText::setWidth>>("width"),
};
const Definition mtext{
    "MText", {.methods = mtextMethods, .accessors = mtextAccessors, .engineClass = KyDbMText::desc}};

// Rows for members that the two tagged texts inherit, each opened as its own class.
template <class Text, auto Get, auto Set>
constexpr AccessorRow words(const char* name) {
  // The engine's setters for these words take plain character pointers; the string stays alive in
  // `value` during the call.
  return property<[](const Text& self) -> QvStringA { return (self.*Get)(); },
                  [](Text& self, QvStringA value) { (self.*Set)(value.c_str()); }>(name);
}
// A named function, so that writable and read-only rows can share the same getter.
template <class Text, auto Get>
bool flagOf(const Text& self) {
  return (self.*Get)();
}
template <class Text, auto Get, auto Set>
constexpr AccessorRow flag(const char* name) {
  return property<flagOf<Text, Get>, [](Text& self, bool on) { (self.*Set)(on); }>(name);
}

using Attribute = KyDbAttribute;
constexpr Form attributeForms[] = {
    form<[](KyGePoint3d position, QvStringA string, QvStringA tag) {
      return std::make_unique<Attribute>(position, string.c_str(), tag.c_str());
    }>(),
};
// An attribute's constant, verifiable and preset flags can only be read here. In an attribute
// definition the same three can be set.
constexpr AccessorRow attributeAccessors[] = {
    words<Attribute, &Attribute::tagConst, &Attribute::setTag>("tag"),
    flag<Attribute, &Attribute::isInvisible, &Attribute::setInvisible>("isInvisible"),
    readOnly<flagOf<Attribute, &Attribute::isConstant>>("isConstant"),
    readOnly<flagOf<Attribute, &Attribute::isVerifiable>>("isVerifiable"),
    readOnly<flagOf<Attribute, &Attribute::isPreset>>("isPreset"),
};
const Definition attribute{
    "Attribute", {.accessors = attributeAccessors, .forms = attributeForms, .engineClass = Attribute::desc}};

using Defined = KyDbAttributeDefinition;
constexpr AccessorRow definitionAccessors[] = {
    words<Defined, &Defined::tagConst, &Defined::setTag>("tag"),
    words<Defined, &Defined::promptConst, &Defined::setPrompt>("prompt"),
    flag<Defined, &Defined::isInvisible, &Defined::setInvisible>("isInvisible"),
    flag<Defined, &Defined::isConstant, &Defined::setConstant>("isConstant"),
    flag<Defined, &Defined::isVerifiable, &Defined::setVerifiable>("isVerifiable"),
    flag<Defined, &Defined::isPreset, &Defined::setPreset>("isPreset"),
};
// Lists no constructor forms, unlike the definition for attributes.
const Definition definition{"AttributeDefinition",
                            {.accessors = definitionAccessors, .engineClass = Defined::desc}};

}  // namespace
}  // namespace js
