/*
 * Finds out which SHX layout a font file has, builds a sorted index of its glyphs, and decodes a
 * glyph when it is first asked for. A load goes through the probes, the header text, the sizes
 * known for the file's name and the index; the file stays open for later requests if a layout was
 * recognised and the index has entries. A request looks among the glyphs kept so far, then checks
 * the code and decodes it, and the outcome is kept even when decoding fails. Index, glyphs and the
 * quick table belong to one file, so Reset() empties them together.
 */
#include "text/fonts/shx_font.h"

#include <algorithm>

#include "foundation/log.h"
#include "text/fonts/font_folder.h"
#include "text/fonts/shx_program.h"
#include "text/fonts/shx_registry.h"

// Reads the numbers of a file through a window. After its end there are zeros, and `isGood` says so until
// the next `seek`.
class ShxBytes {
 public:
  explicit ShxBytes(QvFile& file) : file_(file), size_(file.GetLength()) {}

  bool isGood() const { return isGood_; }
  int64_t position() const { return position_; }
  // The position isn't checked against the size here or in skip(). A place past the end shows in
  // isGood() once a byte is read there.
  void seek(int64_t position) { position_ = position, isGood_ = true; }
  void skip(int64_t count) { position_ += count; }

  uint8_t u8() {
    if (!isInWindow() && !moveWindow()) {
      // The position stays where it is, so the reads that follow fail too, and a caller can test
      // isGood() once after a whole series.
      isGood_ = false;
      return 0;
    }
    return static_cast<uint8_t>(window_[position_++ - windowStart_]);
  }
  uint16_t u16() {
    // The low byte needs a statement of its own, as the operands of | may be evaluated in either
    // order. The bytes 0x2C 0x01 give 0x2C | 0x01 << 8 = 300.
    const uint8_t low = u8();
    return static_cast<uint16_t>(low | u8() << 8);
  }
  uint32_t u32() {
    const uint32_t low = u16();
    return low | uint32_t{u16()} << 16;
  }
  // Stops at the end of the file as well, because u8() gives 0 there.
  void skipName() {
    while (u8() != 0) continue;
  }
  // So many bytes from there on, or fewer at the end of the file.
  std::string read(int64_t start, int64_t count) {
    // A start past the end gives an empty string. `count` must not be negative, as std::clamp
    // needs its bounds in order.
    std::string bytes(std::clamp<int64_t>(size_ - start, 0, count), '\0');
    if (bytes.empty() || file_.Seek(start, QvFile::start) != start) return {};
    bytes.resize(file_.Read(bytes.data(), bytes.size()));
    return bytes;
  }

 private:
  bool isInWindow() const {
    return position_ >= windowStart_ && position_ - windowStart_ < std::ssize(window_);
  }
  bool moveWindow() {
    constexpr int64_t kWindow = 8192;
    // When nothing can be read the window is left empty, so isInWindow() is false for any
    // position.
    window_ = read(windowStart_ = position_, kWindow);
    return !window_.empty();
  }

  QvFile& file_;
  const int64_t size_;
  std::string window_;
  int64_t windowStart_ = 0, position_ = 0;
  bool isGood_ = true;
};

namespace {

// Font files begin with a line of text, which ends in kHeaderEnd. The rest is binary, and stands at fixed
// places:
//
//     shape file     count, then for each glyph its code and its length, then the glyphs in the same order
//     Unicode file   count, the description of the font, then each glyph after its code and its length
//     big font       count, the ranges of first bytes, then for each glyph its code, its length and its place
//
// In the first and the last the description is the first glyph. A glyph is a name, which ends in 0, and a
// program (see shx_program.cpp). Codes and lengths have 16 bits.
constexpr char kHeaderEnd = 0x1A;
constexpr int64_t kShapeCount = 28, kShapeIndex = 30, kUnicodeCount = 25, kUnicodeDescription = 31,
                  kBigCount = 27, kBigRanges = 31;
constexpr uint16_t kLongestDefinition = 4095;

// Some fonts have a pair of codes for superscripts and subscripts: `begin` scales and lifts what follows, and
// `end` takes that back.
struct PlacingCodes {
  const char* font;
  uint16_t begin, end;
  // A height y becomes scale * y + lift, so the lift itself isn't scaled: with 0.4 and 30, a point
  // at 10 goes to 34.
  double lift, scale;
  // If false, GetCharScale() answers 1 for both codes, though the matrix still scales the strokes.
  bool scalesAdvances;
};
constexpr PlacingCodes kPlacingCodes[] = {
    {"txt.shx", 140, 141, 30, 0.4, true},        {"tssdeng.shx", 140, 141, 30, 0.4, true},
    {"gs_txt.shx", 140, 141, 30, 0.4, true},     {"xzt.shx", 140, 141, 30, 0.4, true},
    {"ltfont_e.shx", 130, 131, 24, 0.4, false},  {"ltfont_e.shx", 132, 133, 6, 0.5, false},
    {"yjkeng.shx", 142, 143, 6, 0.5, false},     {"romant1_s.shx", 123, 125, 38.4, 0.4, false},
    {"romant1_s.shx", 91, 93, 1.2, 0.5, false},  {"sd_num_new.shx", 123, 125, 38.4, 0.4, false},
    {"sd_num_new.shx", 91, 93, 1.2, 0.5, false},
};

// The first word found decides, so the order of the table matters: "unifont 1.0" also contains
// "1.0", and "shapes 1.1" contains "1.1". The bare numbers must stay last. A header without any of
// the words gives 0, which doesn't stop the load.
uint32_t typeOfHeader(std::string_view header) {
  static constexpr std::pair<std::string_view, uint32_t> kWords[] = {
      {"bigfont", QvFontFile::kBigFont},
      {"unifont 1.0", QvFontFile::kUnicodeFont},
      {"shapes 1.1", QvFontFile::kShapes11 | QvFontFile::kNamedShapes11},
      {"1.0", QvFontFile::kShapes10},
      {"1.1", QvFontFile::kShapes11}};
  for (const auto& [word, type] : kWords) {
    if (header.find(word) != std::string_view::npos) return type;
  }
  return 0;
}

// The heights of the font's letters, and how it may be written.
struct Description {
  // Expects the reader at the start of the description glyph. Whether there were enough bytes is
  // for the caller to test with isGood().
  explicit Description(ShxBytes& bytes) {
    bytes.skipName();
    first = bytes.u8(), second = bytes.u8(), modes = bytes.u8();
  }
  // Shape files and big fonts are accepted with the two heights in either order, hence the larger
  // and the smaller. The Unicode probe insists on the order instead.
  uint8_t above() const { return std::max(first, second); }
  uint8_t below() const { return std::min(first, second); }

  uint8_t first, second, modes;
};

size_t countPoints(const QvShxFile::stuShxPline* strokes) {
  size_t count = 0;
  for (; strokes; strokes = strokes->next.get()) count += strokes->points.size();
  return count;
}

}  // namespace

bool QvShxFile::Load(const std::string& path) {
  isWaiting_ = false;
  Reset();
  // Reset() leaves the names alone, so they are cleared here.
  shapeNames_.clear();
  auto file = std::make_unique<QvFile>();
  return file->Open(path.c_str(), QvFile::read) && ReadFile(std::move(file), path);
}

bool QvShxFile::loadByKey(const std::string& key) {
  waitingKey_ = key;
  const bool isLoaded = loadFontFile(key, [this](const std::string& path) { return Load(path); });
  // Set after the attempt, because Load() clears it. Where the platform can't open files, a failed
  // load counts as waiting, so true from this method doesn't mean that glyphs are there yet.
  isWaiting_ = !isLoaded && !platform::canOpenFiles();
  return isLoaded || isWaiting_;
}

void QvShxFile::loadWhenAsked(const std::string& key) {
  waitingKey_ = key;
  isWaiting_ = true;
}

void QvShxFile::Reset() {
  file_.reset();
  index_.clear();
  present_.clear();
  glyphs_.clear();
  // This table holds pointers into glyphs_, so it must not outlive what was just cleared.
  lowGlyphs_ = {};
  keptPoints_ = kMostKeptPoints;
}

bool QvShxFile::ReadFile(std::unique_ptr<QvFile> file, const std::string& path) {
  ShxBytes bytes(*file);
  const std::string key = fontKey(utf8ToAnsi(path));
  if (key == "ltypeshp.shx") {
    format_ = kLinetypeFile, version_ = kVersionLinetype;
    // Stands in for what a probe would set, since the probes are passed over for this file.
    above_ = 50, below_ = 0;  // no description is read either
  } else if (!probeShapeFile(bytes) && !probeUnicodeFile(bytes) && !probeBigFile(bytes)) {
    return false;
  }
  // The order matters from here on: the known sizes are looked up by this name and replace the
  // height from the probe, and the index depends on the format the probe chose.
  fileName_ = key;
  readHeaderText(bytes);
  applyKnownSizes();
  if (!readIndex(bytes)) {
    Reset();
    return false;
  }
  addPlacingCodes();
  // Handed over last, so a failed load leaves no open file behind. `bytes` refers to the file
  // object itself, which the move doesn't relocate.
  file_ = std::move(file);
  return true;
}

bool QvShxFile::probeShapeFile(ShxBytes& bytes) {
  const std::string header = bytes.read(0, kShapeHeader.size() + 1);
  if (!header.starts_with(kShapeHeader) || (header.back() != '0' && header.back() != '1')) return false;
  bytes.seek(kShapeCount);
  const uint16_t count = bytes.u16();
  // Passes over the index, 4 bytes for each glyph, to the first glyph. With 3 glyphs that is 30 +
  // 4 * 3 = 42.
  bytes.skip(4 * count);
  const Description font(bytes);
  if (!bytes.isGood() || count == 0 || font.above() == 0) return false;
  format_ = kShapeFile, version_ = header.back() == '0' ? kVersion10 : kVersion11;
  above_ = font.above(), below_ = font.below();
  return true;
}

bool QvShxFile::probeUnicodeFile(ShxBytes& bytes) {
  bytes.seek(kUnicodeCount);
  const uint32_t count = bytes.u32();
  // Codes have 16 bits, so a larger count can't be that of a Unicode font.
  if (count == 0 || count > UINT16_MAX) return false;
  bytes.seek(kUnicodeDescription);
  const Description font(bytes);
  if (!bytes.isGood() || font.modes > 2 || font.first < font.second || font.first == 0) return false;
  format_ = kUnicodeFile, version_ = kVersionUnicode;
  above_ = font.first, below_ = font.second;
  return true;
}

bool QvShxFile::probeBigFile(ShxBytes& bytes) {
  constexpr uint16_t kMostRanges = 20;
  bytes.seek(kBigCount + 2);
  const uint16_t ranges = bytes.u16();
  // Leads to the first index entry, which must have code 0 and the place of the description. With
  // one range it begins at 31 + 4 = 35, and its offset is at 39.
  bytes.skip(4 * ranges);
  const uint16_t code = bytes.u16();
  bytes.skip(2);
  const uint32_t offset = bytes.u32();
  if (!bytes.isGood() || ranges == 0 || ranges > kMostRanges || code != 0 || offset == 0) return false;
  bytes.seek(offset);
  const Description font(bytes);
  if (!bytes.isGood() || font.above() == 0) return false;
  format_ = kBigFile, version_ = kVersionBig;
  above_ = font.above(), below_ = font.below();
  return true;
}

void QvShxFile::readHeaderText(ShxBytes& bytes) {
  constexpr size_t kShortest = 23, kLongest = 40;
  const std::string start = bytes.read(0, kLongest + 1);
  // The search starts at the 23rd byte. Without an end mark `last` becomes 40, and the first 40
  // bytes are taken as the text.
  const size_t last = std::min(start.find(kHeaderEnd, kShortest - 1), kLongest);
  type_ = typeOfHeader(std::string_view(start).substr(0, std::min(last + 1, kLongest)));
  leadRanges_.clear();
  if (!(type_ & kBigFont)) return;
  // Goes to the number of ranges. With the end mark at 24 this is 29, the same place that
  // probeBigFile() reads it from.
  bytes.seek(static_cast<int64_t>(last) + 1 + 4);
  for (int count = bytes.u16(); count > 0; --count) {
    const uint16_t first = bytes.u16(), end = bytes.u16();
    // The ranges read until then are kept, and the load goes on.
    if (!bytes.isGood()) return;
    leadRanges_.emplace_back(first, end);
  }
}

void QvShxFile::applyKnownSizes() {
  const QvStringA name = utf8ToAnsi(fileName_);
  double size;
  if (QvShxFilesManage::GetShxFileHeight(name, size)) above_ = size;
  // Emptied for a font without a known width, so that the value of an earlier file doesn't stay.
  fixedAdvance_ = QvShxFilesManage::GetShxFileWidth(name, size) ? std::optional(size) : std::nullopt;
  QvShxFilesManage::GetShxFileSpaceWidth(name, spaceWidth_);
}

void QvShxFile::addPlacingCodes() {
  constexpr double kNearlyNothing = 0.00001, kHeight = 12;
  for (const PlacingCodes& codes : kPlacingCodes) {
    // No early exit after a match, as a font can have several pairs.
    if (fileName_ != codes.font) continue;
    const KyGeMatrix2d matrix(codes.scale, 0, 0, 0, codes.scale, codes.lift);
    const double scale = codes.scalesAdvances ? codes.scale : 1;
    placements_[codes.begin] = {matrix, scale};
    // Undoes the begin code exactly: a scale of 0.4 is followed by 1 / 0.4 = 2.5.
    placements_[codes.end] = {matrix.inverse(), 1 / scale};
    for (const uint16_t code : {codes.begin, codes.end}) {
      // Put straight among the decoded glyphs, where findGlyph() looks first. The codes thus draw
      // nothing and take next to no room, even if the file has glyphs of its own for them.
      glyphs_[code] = stuShxData{kNearlyNothing, kHeight, kNearlyNothing, 0, 0, newEmptyPline()};
    }
  }
}

bool QvShxFile::readIndex(ShxBytes& bytes) {
  index_.clear();
  if (format_ == kLinetypeFile) addLinetypeShapes();
  if (format_ == kShapeFile && !ReadShapeIndex(bytes)) return false;
  if (format_ == kUnicodeFile && !readUnicodeIndex(bytes)) return false;
  if (format_ == kBigFile && !readBigIndex(bytes)) return false;

  // A code keeps its first entry.
  present_.assign(size_t{UINT16_MAX} + 1, false);
  // The table has a place for each 16-bit code, so no code needs a range check. Here it marks the
  // codes already seen.
  std::erase_if(index_, [this](const ShxIndexEntry& entry) {
    const bool isKnown = present_[entry.code];
    present_[entry.code] = true;
    return isKnown;
  });
  const auto byCode = [](const ShxIndexEntry& a, const ShxIndexEntry& b) { return a.code < b.code; };
  // definition() searches by halves and needs this order. Names and offsets were worked out
  // before, while the entries still stood as in the file.
  if (!std::is_sorted(index_.begin(), index_.end(), byCode)) std::sort(index_.begin(), index_.end(), byCode);
  return !index_.empty();
}

bool QvShxFile::ReadShapeIndex(ShxBytes& bytes) {
  bytes.seek(kShapeCount);
  const uint16_t count = bytes.u16();
  // The index holds no offsets, so they are summed from the lengths. With 3 glyphs of 5, 10 and 20
  // bytes they are 42, 47 and 57.
  uint32_t offset = kShapeIndex + 4 * count;
  for (int i = 0; i < count; ++i) {
    const uint16_t code = bytes.u16(), length = bytes.u16();
    const bool isDescription = i == 0 && code == 0;
    // The first glyph isn't a description then, so the bytes that the probe took for heights mean
    // something else.
    if (i == 0 && !isDescription) above_ = 1;
    if (!isDescription) index_.push_back({code, length, offset});
    // The description's length counts too, though it gets no entry.
    offset += length;
  }
  if (!bytes.isGood()) return false;
  constexpr uint16_t kMostNamedShapes = 300;
  if (count <= kMostNamedShapes) readShapeNames(bytes);
  return true;
}

// Goes by the index while that is still in the order of the file.
void QvShxFile::readShapeNames(ShxBytes& bytes) {
  constexpr size_t kLongestName = 252;
  // As a signed number, a length of 32,768 or more is negative and so counts as odd too. One such
  // entry is enough for the font to get no names at all.
  const auto isOdd = [](const ShxIndexEntry& entry) { return static_cast<int16_t>(entry.length) < 2; };
  if (std::any_of(index_.begin(), index_.end(), isOdd)) return;
  for (const ShxIndexEntry& entry : index_) {
    if (entry.code == 0) continue;
    QvStringA name;
    bytes.seek(entry.offset);
    while (name.length() < entry.length) {
      const uint8_t letter = bytes.u8();
      // Gives up on the remaining names but keeps those found so far; the font still loads.
      if (!bytes.isGood() || letter == 0xFF || (letter != 0 && name.length() == kLongestName)) return;
      if (letter == 0) break;
      name.bytes() += static_cast<char>(letter);
    }
    shapeNames_.emplace(foldDrawingText(name), entry.code);
  }
}

bool QvShxFile::readUnicodeIndex(ShxBytes& bytes) {
  bytes.seek(kUnicodeCount);
  const uint32_t count = bytes.u32();
  // The length before the description is read first, and the skip then starts behind it.
  bytes.skip(bytes.u16());
  // Starts at 1 because the count includes the description.
  for (uint32_t i = 1; i < count && bytes.isGood(); ++i) {
    const uint16_t code = bytes.u16(), length = bytes.u16();
    index_.push_back({code, length, static_cast<uint32_t>(bytes.position())});
    bytes.skip(length);
  }
  return bytes.isGood();
}

bool QvShxFile::readBigIndex(ShxBytes& bytes) {
  constexpr int64_t kEntry = 8;
  bytes.seek(kBigCount);
  const uint16_t count = bytes.u16(), ranges = bytes.u16();
  // Also keeps `count - 1` below from going negative.
  if (!bytes.isGood() || count == 0) return false;
  // The first entry is the font's description.
  const std::string entries = bytes.read(kBigRanges + 4 * ranges + kEntry, kEntry * (count - 1));
  // The casts to uint8_t are needed where char is signed: a byte of 0x80 or more would otherwise
  // spread its sign over the high bits.
  const auto u16 = [&entries](size_t at) {
    return static_cast<uint16_t>(static_cast<uint8_t>(entries[at]) | static_cast<uint8_t>(entries[at + 1])
                                                                         << 8);
  };
  index_.reserve(entries.size() / kEntry);
  // Takes whole entries, so a file that ends within one loses just that one and those after it.
  for (size_t at = 0; at + kEntry <= entries.size(); at += kEntry) {
    const ShxIndexEntry entry{u16(at), u16(at + 2), u16(at + 4) | uint32_t{u16(at + 6)} << 16};
    if (entry.offset > 0 && entry.length <= kLongestDefinition + 1) index_.push_back(entry);
  }
  return true;
}

void QvShxFile::addLinetypeShapes() {
  // Code, length and place of each shape: the index of this file isn't read.
  static constexpr std::pair<const char*, ShxIndexEntry> kShapes[] = {
      {"TRACK1", {130, 6, 60}}, {"ZIG", {131, 3, 70}}, {"BOX", {132, 6, 77}},
      {"CIRC1", {133, 4, 89}},  {"BAT", {134, 6, 97}}, {"AMZIGZAG", {135, 14, 112}}};
  for (const auto& [name, entry] : kShapes) {
    index_.push_back(entry);
    // Stored as spelled here, while GetCodeForShapeName() folds the name it looks for. A new name
    // must therefore be written in its folded form.
    shapeNames_.emplace(name, entry.code);
  }
}

// Both ends belong to a range. Ranges are read for big fonts alone, so other fonts answer false.
bool QvShxFile::inCodeRanges(uint16_t code) {
  return std::any_of(ready().leadRanges_.cbegin(), ready().leadRanges_.cend(),
                     [code](const auto& range) { return range.first <= code && code <= range.second; });
}

std::optional<std::string> QvShxFile::definition(uint16_t code) {
  if (!hasCharacter(code)) return std::nullopt;
  // The result is used without a test for the end, which relies on the check above: the code must
  // have an entry.
  const ShxIndexEntry& entry = *std::partition_point(
      index_.begin(), index_.end(), [code](const ShxIndexEntry& each) { return each.code < code; });
  if (entry.length > kLongestDefinition || file_->Seek(entry.offset, QvFile::start) != entry.offset) {
    return std::nullopt;
  }
  std::string bytes(entry.length, '\0');
  if (file_->Read(bytes.data(), bytes.size()) != bytes.size()) return std::nullopt;
  return bytes;
}

const QvShxFile::stuShxData* QvShxFile::findGlyph(uint16_t code) {
  auto found = ready().glyphs_.find(code);
  if (found == glyphs_.end()) {
    if (!hasCharacter(code)) return nullptr;
    // A failed decoding is stored as an empty value, so it isn't tried again at each request.
    found = glyphs_.emplace(code, decode(code)).first;
  }
  const stuShxData* data = found->second ? &*found->second : nullptr;
  if (code < lowGlyphs_.size()) lowGlyphs_[code] = data;
  return data;
}

std::optional<QvShxFile::stuShxData> QvShxFile::decode(uint16_t code) {
  stuShxData data;
  if (!DecodeChar(*this, code, &data.advance, false, kDecodingScale, format_, data.strokes, nullptr,
                  nullptr)) {
    return std::nullopt;
  }
  // Must come before the advance is set, since linetype shapes advance by their measured width.
  measureStrokes(data);
  data.height = kDecodingScale * above_;
  data.advance = format_ == kLinetypeFile ? data.width : fixedAdvance_.value_or(data.advance);

  // Noted before spending, so that the log gets one message when the allowance runs out and not
  // one for each later glyph.
  const bool wasFull = keptPoints_.isSpent();
  if (keptPoints_.spend(countPoints(data.strokes.get()))) return data;
  if (!wasFull) Qv::writeLog("The font " + fileName_ + " has too many strokes to keep all", Qv::kLogError);
  // The glyph keeps its measures but has no strokes to draw.
  data.strokes.reset();
  return data;
}

const QvShxFile::stuShxPline* QvShxFile::GetCharData(uint16_t code, double& advance, double& height,
                                                     double& width, bool& found, double* left,
                                                     const stuShxData** record) {
  const stuShxData* data = glyph(code);
  // Callers must go by `found`, not by the returned pointer, which is also null for a glyph whose
  // strokes weren't kept. Without a glyph the other outputs stay untouched. The strokes belong to
  // the font and go with Reset().
  found = data != nullptr;
  if (!data) return nullptr;
  advance = data->advance, height = data->height, width = data->width;
  if (left) *left = data->left;
  if (record) *record = data;
  return data->strokes.get();
}

KyGeMatrix2d QvShxFile::GetCharMat(uint16_t code) {
  return isPlacingCode(code) ? placements_[code].matrix : KyGeMatrix2d();
}

// For txt.shx code 140 gives 0.4 and 141 gives 2.5, while 130 in ltfont_e.shx gives 1.
double QvShxFile::GetCharScale(uint16_t code) { return isPlacingCode(code) ? placements_[code].scale : 1; }

bool QvShxFile::GetCodeForShapeName(const QvStringA& name, uint16_t& code) {
  const auto found = ready().shapeNames_.find(foldDrawingText(name));
  // 0 can't be mistaken for a shape, as no name is stored with that code.
  code = found != shapeNames_.end() ? found->second : 0;
  return found != shapeNames_.end();
}
