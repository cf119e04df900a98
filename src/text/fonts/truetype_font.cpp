/*
 * Opens scalable fonts through FreeType and turns their glyphs into polygons and sizes, scaled so
 * that a capital A is about 1000 units high. Opening a font settles the character map, the code
 * offset and the scale, in that order, and all glyph work depends on them. A glyph is loaded into
 * the face's one slot, read from there and cached by its code. A font may hold just its key at
 * first; `ready` then reads the file when something is asked of it. The manager keeps fonts by key
 * and answers with one default font for names that fail to load.
 */
#include "text/fonts/truetype_font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_FONT_FORMATS_H
#include FT_OUTLINE_H
#include FT_STROKER_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "foundation/file.h"
#include "foundation/kernel_data.h"
#include "foundation/text.h"
#include "text/fonts/characters.h"
#include "text/fonts/font_folder.h"
#include "text/layout/text_call.h"

namespace QvTTF {

namespace {

constexpr FT_Int32 kUnscaled = FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP;
constexpr uint16_t kReferenceLetter = 'A', kSymbolOffset = 0xF000;
// Sizes that any face must take. They change no glyph, since outlines are loaded unscaled.
constexpr int kTestSize = 4096, kTestResolution = 72, kTestPixels = 1024;
constexpr double kReferenceSize = 1000;

// Reads from the font's file. With a count of 0 it only says whether the place lies beyond the end.
unsigned long readStream(FT_Stream stream, unsigned long offset, unsigned char* buffer, unsigned long count) {
  auto& file = *static_cast<QvFile*>(stream->descriptor.pointer);
  const auto place = static_cast<int64_t>(offset);
  // For a count of 0 FreeType takes any result but 0 as a failed seek.
  if (count == 0) return offset > stream->size;
  return file.Seek(place, QvFile::start) == place ? file.Read(buffer, count) : 0;
}

// The first Unicode map that has letters, else any that has something.
void chooseCharmap(FT_Face face) {
  const std::span<FT_CharMap> maps(face->charmaps, face->num_charmaps);
  FT_CharMap firstUnicode = nullptr;
  for (FT_CharMap map : maps) {
    if (map->encoding != FT_ENCODING_UNICODE || FT_Set_Charmap(face, map) != 0) continue;
    // The map just set stays selected on return.
    if (FT_Get_Char_Index(face, 'e') != 0) return;
    if (!firstUnicode) firstUnicode = map;
  }
  if (maps.empty()) return;
  // The loop leaves the last map it tried selected, so the choice has to be set again.
  FT_Set_Charmap(face, firstUnicode ? firstUnicode : maps[0]);
  FT_UInt glyph = 0;
  // Codes have 16 bits here, so a map whose first character lies above that is as good as empty.
  const bool isEmpty = FT_Get_First_Char(face, &glyph) > UINT16_MAX || glyph == 0;
  if (!firstUnicode && isEmpty && maps.size() > 1) FT_Set_Charmap(face, maps[1]);
}

KyGePoint2d bezierPoint(std::vector<KyGePoint2d> points, double t) {
  // De Casteljau's scheme: each round replaces neighbours by a point between them, until one is
  // left. For x = 0, 10, 20 and t = 0.5 the rounds give 5, 15 and then 10. At least one point is
  // needed.
  for (size_t count = points.size(); count-- > 1;) {
    for (size_t i = 0; i < count; ++i) points[i] += (points[i + 1] - points[i]) * t;
  }
  return points.front();
}

// Adds a contour as a chain of points, with each curve in four pieces.
void addContour(std::span<const FT_Vector> given, std::span<const char> tags, double scale,
                QvPolygon& polygon) {
  constexpr double kShift = 10;  // to the right, in the font's units
  constexpr int kSteps = 4;
  // FreeType marks the control point of a quadratic curve with 0 in the two low bits. The index
  // wraps because the walk starts at `start`.
  const auto isCorner = [&](size_t i) { return (tags[i % tags.size()] & 3) != 0; };
  // A contour may begin with a control point, but a curve can only be built from a corner, so the
  // walk starts at the first one.
  size_t start = 0;
  while (start + 1 < given.size() && !isCorner(start)) ++start;
  std::vector<KyGePoint2d> points;
  // The last round takes the first point again, which closes the contour.
  for (size_t i = 0; i <= given.size(); ++i) {
    const FT_Vector& point = given[(start + i) % given.size()];
    points.emplace_back(static_cast<double>(point.x), static_cast<double>(point.y));
  }
  if (points.end()[-2].x == points.back().x && points.end()[-2].y == points.back().y) points.pop_back();

  const int before = polygon.points.length();
  const auto add = [&](const KyGePoint2d& p) {
    polygon.points.append({(p.x + kShift) * scale, p.y * scale, 0});
  };
  for (size_t i = 0; i < points.size();) {
    // A piece runs from one corner to the next. For corner A, control b, corners C and D and the
    // closing A, the first piece is the curve A, b, C with five points. Then C, D and A are added
    // singly, which makes eight points, with C twice.
    size_t end = i + 1;
    while (end + 1 < points.size() && isCorner(start + i) && !isCorner(start + end)) ++end;
    if (end == i + 1) {
      add(points[i]);
    } else {
      const std::vector<KyGePoint2d> curve(&points[i], &points[end] + 1);
      for (int step = 0; step <= kSteps; ++step) add(bezierPoint(curve, static_cast<double>(step) / kSteps));
    }
    i = end;
  }
  polygon.counts.append(polygon.points.length() - before);
}

// Reads the contours of the glyph that the face has loaded. They take the way through a stroker without a
// width, which gives every curve back in pieces of one control point.
bool readContours(FT_Library library, FT_Face face, double scale, QvPolygon& polygon) {
  FT_Stroker stroker;
  if (FT_Stroker_New(library, &stroker) != 0) return false;
  FT_Glyph glyph = nullptr;
  FT_UInt points = 0, contours = 0;
  FT_Outline outline{};
  const bool isRead = FT_Get_Glyph(face->glyph, &glyph) == 0 && FT_Glyph_Stroke(&glyph, stroker, true) == 0 &&
                      FT_Stroker_GetBorderCounts(stroker, FT_STROKER_BORDER_RIGHT, &points, &contours) == 0 &&
                      FT_Outline_New(library, points, static_cast<FT_Int>(contours), &outline) == 0;
  if (isRead) {
    // `FT_Outline_New` sets both counts to the full size, and the export appends behind them, so
    // they must start from 0.
    outline.n_points = outline.n_contours = 0;
    FT_Stroker_ExportBorder(stroker, FT_STROKER_BORDER_RIGHT, &outline);
    size_t first = 0;
    for (const auto last : std::span(outline.contours, outline.n_contours)) {
      const size_t count = last + 1 - first;
      const auto* tags = reinterpret_cast<const char*>(outline.tags);
      // Fewer than three points enclose no area. `first` still moves on, to keep later contours in
      // place.
      if (count >= 3) addContour({outline.points + first, count}, {tags + first, count}, scale, polygon);
      first += count;
    }
    FT_Outline_Done(library, &outline);
  }
  // `FT_Glyph_Stroke` has replaced the glyph by the stroked one or, on failure, left the old one.
  // Either way one release is due here, and null is allowed.
  FT_Done_Glyph(glyph);
  FT_Stroker_Done(stroker);
  return isRead;
}

}  // namespace

struct QvTrueTypeFont::FreeType {
  QvFile file;
  FT_StreamRec stream{};
  FT_Library library = nullptr;
  FT_Face face = nullptr;

  // Also frees the face. This body runs before the members are destroyed, so `file` and `stream`
  // still exist while FreeType closes the face.
  ~FreeType() { FT_Done_FreeType(library); }

  bool openFace() {
    // FreeType keeps the addresses of `stream` and `file`, so this object must not move while the
    // face is open.
    stream.descriptor.pointer = &file;
    stream.size = static_cast<unsigned long>(file.GetLength());
    stream.read = readStream;
    FT_Open_Args source{};
    source.flags = FT_OPEN_STREAM;
    source.stream = &stream;
    return FT_Init_FreeType(&library) == 0 && FT_Open_Face(library, &source, 0, &face) == 0 &&
           FT_IS_SCALABLE(face) &&
           FT_Set_Char_Size(face, 0, kTestSize, kTestResolution, kTestResolution) == 0 &&
           FT_Set_Pixel_Sizes(face, 0, kTestPixels) == 0;
  }
};

QvTrueTypeFont::QvTrueTypeFont() : QvFontFile(0) {}
QvTrueTypeFont::~QvTrueTypeFont() = default;

void QvTrueTypeFont::loadWhenAsked(const std::string& key) {
  waitingKey_ = key;
  isWaiting_ = true;
}

QvTrueTypeFont& QvTrueTypeFont::ready() {
  // `loadByKey` also succeeds when it merely goes on waiting, so callers must still check
  // `freeType_`. After a real failure the font no longer waits and isn't tried again here.
  if (isWaiting_ && !loadByKey(waitingKey_)) QvT::BugEx("error:load %s font failed", waitingKey_.c_str());
  return *this;
}

bool QvTrueTypeFont::loadByKey(const std::string& key) {
  waitingKey_ = key;
  const bool isLoaded = loadFontFile(key, [this](const std::string& path) { return LoadFile(path) == kOk; });
  // While the platform can't open files, a failure only postpones the load and counts as success.
  isWaiting_ = !isLoaded && !platform::canOpenFiles();
  return isLoaded || isWaiting_;
}

int QvTrueTypeFont::LoadFile(const std::string& path) {
  // Must come first: `readMetrics` calls `hasCharacter`, which goes through `ready` and would
  // start another load if the font still waited.
  isWaiting_ = false;
  referenceHeight_ = codeOffset_ = 0;
  glyphs_.clear();
  sizes_.clear();
  // These point into `sizes_`, so they have to go along with it.
  lowSizes_ = {};
  freeType_ = std::make_unique<FreeType>();
  const bool isOpen = freeType_->file.Open(path.c_str(), QvFile::read);
  if (isOpen) path_ = path;
  if (isOpen && freeType_->openFace() && readMetrics()) return kOk;
  freeType_.reset();
  return isOpen ? kUnusable : kNotFound;
}

bool QvTrueTypeFont::readMetrics() {
  FT_Face face = freeType_->face;
  chooseCharmap(face);
  const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
  const char* format = FT_Get_Font_Format(face);
  if (!table || !format || !*format) return false;
  hasTrueTypeOutlines_ = std::string_view(format) == "TrueType";

  // Symbol fonts keep their letters from U+F000 on, so 'A' is found at 0xF041. From here on the
  // offset is added to every code looked up.
  if (!hasCharacter(kReferenceLetter) && hasCharacter(kReferenceLetter + kSymbolOffset))
    codeOffset_ = kSymbolOffset;
  const double cell = table->usWinAscent + table->usWinDescent;
  double reference = cell;
  if (hasCharacter(kReferenceLetter)) {
    reference =
        loadGlyph(kReferenceLetter) ? static_cast<double>(face->glyph->metrics.horiBearingY) : kReferenceSize;
    // FreeType's descender is usually negative, so this sum is less than the ascender.
    if (reference == 0) reference = face->ascender + face->descender;
  }
  if (reference <= 0 || cell <= 0) return false;
  // Truncation makes the scaled cell height a whole number. With a cell of 2300 and an A of 1400,
  // 1642.86 becomes 1642 and the scale 0.7139, so the A is about 999.5 high. Without an A the cell
  // itself becomes 1000.
  scale_ = std::trunc(cell / reference * kReferenceSize) / cell;
  if (scale_ == 0) return false;

  // FreeType gives the middle of the underline, so half the thickness is added to reach its upper
  // edge.
  metrics_ = {.descent = -table->usWinDescent * scale_,
              .averageWidth = table->xAvgCharWidth * scale_,
              .ascent = table->usWinAscent * scale_,
              .cellHeight = cell * scale_,
              .internalLeading = (cell - face->units_per_EM) * scale_,
              .underlinePosition = (face->underline_thickness / 2 + face->underline_position) * scale_,
              .underlineThickness = face->underline_thickness * scale_,
              .ascender = face->ascender * scale_,
              .capHeight = table->sCapHeight * scale_,
              .emSize = face->units_per_EM * scale_,
              .cellToReference = cell / reference};
  const GlyphSize* letter = hasCharacter(kReferenceLetter) ? glyphSize(kReferenceLetter) : nullptr;
  // Never 0 after a successful load; `LoadDefaultFont` relies on that to tell whether there is a
  // font.
  referenceHeight_ = letter && letter->max.y != 0 ? std::abs(letter->max.y) : kReferenceSize;
  return true;
}

bool QvTrueTypeFont::hasCharacter(uint16_t code) {
  return ready().freeType_ &&
         FT_Get_Char_Index(freeType_->face, static_cast<uint16_t>(code + codeOffset_)) != 0;
}

bool QvTrueTypeFont::loadGlyph(uint16_t code) {
  FT_Face face = freeType_->face;
  FT_UInt index = FT_Get_Char_Index(face, static_cast<uint16_t>(code + codeOffset_));
  // Index 0 is the font's glyph for missing characters. A tab or no-break space takes the space
  // instead, though `hasCharacter` still answers false for it.
  if (index == 0 && (code == kNoBreakSpace || code == '\t')) index = FT_Get_Char_Index(face, ' ');
  return FT_Load_Glyph(face, index, kUnscaled) == 0 && face->glyph->format == FT_GLYPH_FORMAT_OUTLINE;
}

QvTrueTypeFont::GlyphSize QvTrueTypeFont::sizeOfLoaded() const {
  const FT_GlyphSlotRec& glyph = *freeType_->face->glyph;
  const auto scaled = [this](FT_Pos x, FT_Pos y) {
    return KyGePoint2d(static_cast<double>(x), static_cast<double>(y)) * scale_;
  };
  const KyGePoint2d advance = scaled(glyph.advance.x, glyph.advance.y);
  // A glyph without contours, such as a space, gets a box from the origin to its advance.
  if (glyph.outline.n_contours == 0) return {advance.asVector(), {}, advance};
  const FT_Glyph_Metrics& m = glyph.metrics;
  // The vertical bearing is the top edge: with a bearing of 1400 and a height of 1420 the box
  // begins at -20, before scaling.
  return {advance.asVector(), scaled(m.horiBearingX, m.horiBearingY - m.height),
          scaled(m.horiBearingX + m.width, m.horiBearingY)};
}

const QvTrueTypeFont::GlyphSize* QvTrueTypeFont::findSize(uint16_t code) {
  if (!ready().freeType_) return nullptr;
  auto found = sizes_.find(code);
  if (found == sizes_.end()) {
    if (!loadGlyph(code)) return nullptr;
    // Copied now, because `GetGlyphData` may load the glyph into the slot again.
    GlyphSize size = sizeOfLoaded();
    // Other outlines than TrueType's take their box from their contours.
    if (GlyphData data; !hasTrueTypeOutlines_ && GetGlyphData(code, data) == kOk) {
      data.box->getMinMaxPoints(size.min, size.max);
    }
    found = sizes_.emplace(code, size).first;
  }
  if (code < lowSizes_.size()) lowSizes_[code] = &found->second;
  return &found->second;
}

int QvTrueTypeFont::BuildGlyph(uint16_t code, KyGeVector2d& advance, KyGeBoundBlock2d& box) {
  if (!ready().freeType_) return kNoFace;
  if (!glyphs_.contains(code)) {
    QvGlyphEntry entry;
    if (!loadGlyph(code) || !readContours(freeType_->library, freeType_->face, scale_, entry.contours)) {
      return kNoOutline;
    }
    // `readContours` works on a copy of the glyph, so the slot still holds its metrics.
    const GlyphSize size = sizeOfLoaded();
    entry.advance = size.advance;
    entry.box.set(size.min, size.max);
    fillGlyph(entry, hasTrueTypeOutlines_);
    glyphs_.emplace(code, std::move(entry));
  }
  advance = glyphs_[code].advance;
  box = glyphs_[code].box;
  return kOk;
}

int QvTrueTypeFont::GetGlyphData(uint16_t code, GlyphData& out) {
  KyGeVector2d advance;
  KyGeBoundBlock2d box;
  if (const int status = BuildGlyph(code, advance, box); status != kOk)
    return status == kNoFace ? kNoFace : kNotFound;
  const QvGlyphEntry& entry = glyphs_[code];
  // The pointers lead into the cached entry and are void once `LoadFile` empties the cache.
  out = {&entry.faces, &entry.contours.points, &entry.box, &entry.advance};
  return kOk;
}

QvTrueTypeFontManage::~QvTrueTypeFontManage() {
  if (QvMText::IQvTextCall* call = QvMText::IQvTextCall::getCall()) call->forgetFonts();
}

void QvTrueTypeFontManage::chooseDefaultFont() {
  const std::string key = fontKey(utf8ToAnsi(getKernelData().defaultTrueTypeFile));
  default_.loadWhenAsked(key);
  // The empty entry makes `GetFont` answer with `default_` for the default's own name, without
  // loading the file a second time.
  fonts_.emplace(key, nullptr);
}

int QvTrueTypeFontManage::LoadDefaultFont() {
  chooseDefaultFont();
  return default_.referenceHeight() > 0;
}

QvTrueTypeFont* QvTrueTypeFontManage::GetFont(const QvStringA& name) {
  const auto [place, isNew] = fonts_.try_emplace(fontKey(name));
  if (isNew) {
    auto font = std::make_unique<QvTrueTypeFont>();
    // On failure the empty entry stays, so a bad name is tried and reported just once. A font that
    // still waits for its file counts as loaded and is kept.
    if (font->loadByKey(place->first)) {
      place->second = std::move(font);
    } else {
      QvT::BugEx("qv:load \"%s\" font failed,use default font replace", ansiToUtf8(name).c_str());
    }
  }
  return place->second ? place->second.get() : &default_;
}

QvTrueTypeFontManage& trueTypeFonts() {
  QvTrueTypeFontManage*& fonts = getKernelData().trueTypeFonts;
  if (!fonts) (fonts = new QvTrueTypeFontManage)->chooseDefaultFont();
  return *fonts;
}

// The pointer is cleared before the fonts are destroyed, so a later request makes a new manager.
void releaseTrueTypeFonts() { delete std::exchange(getKernelData().trueTypeFonts, nullptr); }

}  // namespace QvTTF
