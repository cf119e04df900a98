/*
 * Keeps the state of a multiline text: its fields, the layout fragments made from them, and the
 * mark that tells whether those fragments are still fresh. The setters shown here write one field
 * and mark the fragments stale, and the layout itself waits until something needs it. Fragments
 * also count as stale once the revision of the style differs from the one recorded with them.
 * Filing runs through one list of fields for both reading and writing, between the entity's own
 * data and the drawing data that follows it. Fragments travel along with some kinds of filer only,
 * and only while fresh.
 */
#include "entities/texts/mtext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "database/objects/id_mapping.h"
#include "database/runtime/globals.h"
#include "database/tables/text_style_record.h"
#include "entities/texts/text.h"
#include "entities/texts/text_mirror.h"

using Kyad::ErrorStatus;

namespace {

constexpr int32_t kFirstVersionWithDrawingData = 3;
// What a record holds.
constexpr size_t kMostFragments = std::numeric_limits<int16_t>::max(), kLongestText = 32766;

// A text read through any other kind of filer stays stale, because its fields are marked so before
// this is asked.
bool carriesFragments(KyDb::FilerType type) {
  return type == KyDb::kFileFiler || type == KyDb::kCopyFiler || type == KyDb::kReferencesFiler ||
         type == KyDb::kWholeCopyFiler || type == KyDb::kShareFiler;
}

// One string that is too long is enough to keep all fragments of the text out of the record.
bool fitsRecord(const KyDbMTextFragment& fragment) {
  return std::max({fragment.text.length(), fragment.fontFileName.length(), fragment.bigFontFileName.length(),
                   fragment.typeface.length()}) <= kLongestText;
}

// The filer takes a double where the member is a float. On writing, the value comes back
// unchanged; on reading, it is rounded to single precision.
void fileWidened(QvFields& f, float& value) {
  double wide = value;
  f.Double(wide);
  value = static_cast<float>(wide);
}

void fileWidened(QvFields& f, KyGeVector3dFloat& vector) {
  KyGeVector3d wide = vector;
  f.Vector3d(wide);
  vector = wide;
}

// Files one bit of the flags as a value of its own.
template <class T>
void fileFlag(QvFields& f, void (QvFields::*field)(T&), uint8_t& flags, uint8_t flag) {
  // Works in both directions: on writing, the bit is set back to what it was, on reading, it takes
  // the filed value and the other bits stay.
  T isSet = (flags & flag) != 0;
  (f.*field)(isSet);
  flags = static_cast<uint8_t>(isSet ? flags | flag : flags & ~flag);
}

}  // namespace

// The order of the calls is the layout of the record, for reading and writing alike, so a call
// can't be moved or dropped without shifting all that follows. The unused values only hold their
// places; what is read into them is dropped.
void KyDbMTextFragment::fields(QvFields& f) {
  KyGeVector3d unusedVector;
  KyGePoint3d unusedPoint;
  double unusedFactor = 1;
  f.Point3d(position);
  f.Vector3d(unusedVector);
  fileWidened(f, direction);
  for (QvStringA* name : {&text, &fontFileName, &bigFontFileName}) f.StringVar(*name);
  f.Point3d(unusedPoint);
  for (float* value : {&height, &widthFactor, &obliquingAngle}) fileWidened(f, *value);
  f.Double(unusedFactor);
  f.Color(color);

  // In a file the flags share one byte at the end of the record. Other filers get each flag as a
  // value of its own: four here, bold and italic after the typeface.
  const bool isFile = f.filer().filerType() == KyDb::kFileFiler;
  if (!isFile) {
    for (const Flag flag : {kKept1, kKept2, kUnderlined, kOverlined})
      fileFlag(f, &QvFields::Int8, flags, flag);
  }
  // The record has exactly four points, even for a fragment without lines, so missing ones are
  // filled up and further ones are cut.
  std::array<KyGePoint3d, 4> points;
  std::copy_n(linePoints.begin(), std::min(linePoints.size(), points.size()), points.begin());
  for (KyGePoint3d& point : points) f.Point3d(point);
  f.StringVar(typeface);
  if (isFile) {
    // The four format bits move up by two and the two kept bits go to the bottom. Underlined with
    // kKept2 is 1 + 32 = 33 and is filed as 4 | 2 = 6; reading turns 6 back into 1 | 32 = 33.
    auto filed = static_cast<uint8_t>((flags & 15) << 2 | (flags >> 4 & 3));
    f.As<&QvFields::Int8>(filed);
    flags = static_cast<uint8_t>((filed >> 2 & 15) | (filed & 3) << 4);
  } else {
    for (const Flag flag : {kBold, kItalic}) fileFlag(f, &QvFields::Bool, flags, flag);
  }
  // This has to wait until the flags are read. Without an underline or overline the four points
  // mean nothing, and the vector stays empty.
  if (f.reading() && (is(kUnderlined) || is(kOverlined))) linePoints.assign(points.begin(), points.end());
}

KyDbMText::KyDbMText() : KyDbEntity(std::make_unique<KyDbMTextImp>()) {}

// A direct write sends no notification.
template <class T, class Value>
ErrorStatus KyDbMText::change(T KyDbMTextImp::*field, const Value& value) {
  // The cast narrows doubles to the float members and enumerators to single bytes. The text
  // becomes stale even when the new value equals the old one.
  assertWriteEnabled();
  getKyDbMTextImp()->*field = static_cast<T>(value);
  getKyDbMTextImp()->SetIsUpTextFragment(true);
  return Kyad::eOk;
}

const char* KyDbMText::contents() const { return getKyDbMTextImp()->contents.c_str(); }
KyGePoint3d KyDbMText::location() const { return getKyDbMTextImp()->location; }
KyGeVector3d KyDbMText::direction() const { return {std::cos(rotation()), std::sin(rotation()), 0}; }
double KyDbMText::rotation() const { return getKyDbMTextImp()->rotation; }
double KyDbMText::width() const { return getKyDbMTextImp()->width; }
double KyDbMText::textHeight() const { return getKyDbMTextImp()->textHeight; }
double KyDbMText::lineSpacingFactor() const { return getKyDbMTextImp()->lineSpacingFactor; }

KyDbMText::AttachmentPoint KyDbMText::attachment() const {
  return static_cast<AttachmentPoint>(getKyDbMTextImp()->attachment);
}

KyDbMText::FlowDirection KyDbMText::flowDirection() const {
  return static_cast<FlowDirection>(getKyDbMTextImp()->flowDirection);
}

KyDb::LineSpacingStyle KyDbMText::lineSpacingStyle() const {
  return static_cast<KyDb::LineSpacingStyle>(getKyDbMTextImp()->lineSpacingStyle);
}

int KyDbMText::setContents(const QvStringA& contents) {
  change(&KyDbMTextImp::contents, contents.c_str());
  return 1;
}

ErrorStatus KyDbMText::setLocation(const KyGePoint3d& point) {
  return change(&KyDbMTextImp::location, point);
}
ErrorStatus KyDbMText::setRotation(double angle) { return change(&KyDbMTextImp::rotation, angle); }
ErrorStatus KyDbMText::setWidth(double width) { return change(&KyDbMTextImp::width, width); }
ErrorStatus KyDbMText::setTextHeight(double height) { return change(&KyDbMTextImp::textHeight, height); }

ErrorStatus KyDbMText::setDirection(const KyGeVector3d& direction) {
  return change(&KyDbMTextImp::direction, direction);
}

ErrorStatus KyDbMText::setLineSpacingFactor(double factor) {
  return change(&KyDbMTextImp::lineSpacingFactor, factor);
}

ErrorStatus KyDbMText::setAttachment(AttachmentPoint attachment) {
  return change(&KyDbMTextImp::attachment, attachment);
}

ErrorStatus KyDbMText::setFlowDirection(FlowDirection flow) {
  return change(&KyDbMTextImp::flowDirection, flow);
}

ErrorStatus KyDbMText::setLineSpacingStyle(KyDb::LineSpacingStyle style) {
  return change(&KyDbMTextImp::lineSpacingStyle, style);
}

// Two equal points give no mirror line. A planar text whose normal points down is mirrored by a
// matrix through transformBy; the others go through mirrorMTextImp.
ErrorStatus KyDbMText::Mirror(const KyGePoint3d& first, const KyGePoint3d& second) {
  assertWriteEnabled();
  if (first == second) return Kyad::eInvalidInput;
  if (is2d() && normal().z < 0) return transformBy(KyGeMatrix3d::mirroring(first, second));
  mirrorMTextImp(first, second, this);
  return Kyad::eOk;
}

ErrorStatus KyDbMText::getGripPoints(QvPointArray& points, QvIntegerArray&, QvIntegerArray&) const {
  points.append(location());
  return Kyad::eOk;
}

// The location is the only grip, so only index 0 in first place moves the text. Other input
// changes nothing and still succeeds, but needs write access too.
ErrorStatus KyDbMText::moveGripPointsAt(const QvIntegerArray& indices, const KyGeVector3d& offset) {
  if (!indices.isEmpty() && indices[0] == 0) return transformBy(KyGeMatrix3d::translation(offset));
  assertWriteEnabled();
  return Kyad::eOk;
}

ErrorStatus KyDbMText::getOsnapPoints(int32_t, int64_t, const KyGePoint3d&, const KyGePoint3d&,
                                      const KyGeMatrix3d&, QvPointArray&, QvIntegerArray&) const {
  return Kyad::eOk;
}

// Each part is read only when the one before it succeeded, as a failed read leaves the filer at an
// unknown place.
ErrorStatus KyDbMText::dwgInFields(KyDbDwgFiler* filer) {
  ErrorStatus status = KyDbEntity::dwgInFields(filer);
  if (status == Kyad::eOk) status = getKyDbMTextImp()->dwgInFields(filer);
  return status != Kyad::eOk ? status : dwgInFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData);
}

ErrorStatus KyDbMText::dwgOutFields(KyDbDwgFiler* filer) const {
  KyDbMTextImp& data = *getKyDbMTextImp();
  // This must come before the fields are written, since stale fragments are left out of the
  // record. It changes the layout although the method is const.
  if (filer->filerType() == KyDb::kFileFiler && data.isUpTextFragment()) data.RecomputeMText(this, 0, false);
  // A copy outside the drawing has no layout of its own.
  if (filer->filerType() == KyDb::kCopyFiler) data.layOutIfStale();
  ErrorStatus status = KyDbEntity::dwgOutFields(filer);
  if (status == Kyad::eOk) status = data.dwgOutFields(filer);
  return status != Kyad::eOk ? status : dwgOutFieldsForExDrawingEntity(filer, kFirstVersionWithDrawingData);
}

// Every failure of the base class, and a missing clone, is reported as eInvalidInput.
ErrorStatus KyDbMText::deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const {
  if (KyDbEntity::deepClone(clone, mapping) != Kyad::eOk || !clone) return Kyad::eInvalidInput;
  // Being added to its block has made the copy stale.
  if (const KyDbMText* copy = cast(clone)) {
    // The copy counts as fresh when it brought fragments along, which saves a layout, and stays
    // stale when it has none.
    copy->getKyDbMTextImp()->SetIsUpTextFragment(copy->getKyDbMTextImp()->isEmptyTextFragment());
  }
  return Kyad::eOk;
}

// In another drawing a style of the same name may have other fonts.
void KyDbMText::finishCopy(const KyDbEntity&, const KyDbCloneIdMapping* mapping) {
  // A new layout is asked for only when both styles are found and their letters differ; otherwise
  // the copied fragments stay in use.
  if (!mapping) return;
  const auto *style = textStyleOf(textStyle()), *present = textStyleOf(mapping->translated(textStyle()));
  if (style && present && !style->givesSameLettersAs(*present)) getKyDbMTextImp()->SetIsUpTextFragment(true);
}

void KyDbMText::objectClose(const KyDbObject* object) {
  KyDbMTextImp& data = *getKyDbMTextImp();
  // Whatever marked the text stale while the file was being read, fragments that it has are
  // accepted again here, with the style's present revision.
  if (getArxData().readingFile && isWriteEnabled()) data.SetIsUpTextFragment(data.isEmptyTextFragment());
  KyDbEntity::objectClose(object);
}

void KyDbMText::modified(const KyDbObject*) { getKyDbMTextImp()->SetIsUpTextFragment(true); }

// An estimate: the strings and line points that fragments hold outside their own structure are not
// counted.
size_t KyDbMText::heldMemory() const {
  const KyDbMTextImp& data = *getKyDbMTextImp();
  return data.contents.length() + data.fragments.size() * sizeof(KyDbMTextFragment);
}

// Files give fragments before the style that they were made with.
ErrorStatus KyDbMTextImp::setTextStyle(KyDbObjectId id) {
  // Recording the revision of the new style keeps isUpTextFragment from seeing a change, so
  // fragments that were read earlier remain usable. The flag itself is left alone.
  style = id;
  styleRevision_ = styleRevision();
  return Kyad::eOk;
}

void KyDbMTextImp::seUpTextFragment(bool isStale) {
  set(kUpdateFragments, isStale);
  // The revision is recorded along with either mark. If fragments were made at revision 4 and the
  // style goes on to 5, they count as stale with the flag off, until a new layout records 5.
  styleRevision_ = styleRevision();
}

uint32_t KyDbMTextImp::styleRevision() const {
  const KyDbTextStyleTableRecordImp* record = textStyleOf(style);
  return record ? record->revision : 0;
}

ErrorStatus KyDbMTextImp::fields(QvFields f) {
  f.Point3d(location);
  fileWidened(f, direction);
  for (float* value : {&rotation, &width, &textHeight}) fileWidened(f, *value);
  f.As<&QvFields::Int8>(attachment);
  f.As<&QvFields::Int8>(flowDirection);
  f.StringVar(contents);
  fileWidened(f, lineSpacingFactor);
  f.As<&QvFields::Int8>(lineSpacingStyle);
  // Stale is the starting point of every read; only fragmentFields can lift it, once fragments
  // have arrived whole.
  if (f.reading()) SetIsUpTextFragment(true);
  if (carriesFragments(f.filer().filerType())) fragmentFields(f);
  return f.status();
}

// Fragments that are stale or don't fit are left out: whoever reads the text lays it out again.
void KyDbMTextImp::fragmentFields(QvFields& f) {
  const bool areFiled = !isUpTextFragment() && fragments.size() <= kMostFragments &&
                        std::all_of(fragments.begin(), fragments.end(), fitsRecord);
  // The limits checked above keep this cast in range: 40000 fragments would become -25536, but are
  // filed as 0. On reading, the filed count replaces this value, and a negative one yields no
  // fragments.
  auto count = static_cast<int16_t>(areFiled ? fragments.size() : 0);
  f.Int16(count);
  if (f.reading()) fragments.clear();
  // They are made one by one, so that a false count takes no more memory than the file has bytes for.
  for (int i = 0; i < count && f.status() == Kyad::eOk; ++i) {
    (f.reading() ? fragments.emplace_back() : fragments[i]).fields(f);
  }
  // A read that breaks off may leave some fragments behind, but the text is then stale and they
  // get replaced by the next layout.
  if (f.reading()) SetIsUpTextFragment(fragments.empty() || f.status() != Kyad::eOk);
}

// Copies everything but the colour codes: "\C1;Red\c255;x" becomes "Redx" and the answer is true.
bool KyDbMTextImp::ModifyMtextColor(const QvStringA& in, QvStringA& out) {
  if (in.empty()) return false;
  const std::string_view bytes = in.bytes();
  std::string kept;
  bool hasRemoved = false;
  for (size_t at = 0; at < bytes.size();) {
    if (!bytes.substr(at).starts_with("\\C") && !bytes.substr(at).starts_with("\\c")) {
      // Going on by whole characters keeps bytes inside one from being tested as the start of a
      // code.
      const size_t length = drawingCharacterLength(bytes, at);
      kept += bytes.substr(at, length);
      at += length;
      continue;
    }
    if (at + 2 == bytes.size()) break;
    // The value ends at the first character that can't belong to a number, so "\C12x" leaves "x".
    // The semicolon goes too when there is one; the minimum covers a value that runs to the end.
    at = std::min(bytes.find_first_not_of("0123456789+-.", at + 2), bytes.size());
    if (bytes.substr(at).starts_with(';')) ++at;
    hasRemoved = true;
  }
  // Written only after the scan, so `in` and `out` may be the same string.
  out.bytes() = std::move(kept);
  return hasRemoved;
}
