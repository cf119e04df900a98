#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/allowance.h"
#include "foundation/drawing_text.h"
#include "foundation/file.h"
#include "geometry/basics/values.h"
#include "text/fonts/font_file.h"

// Where a glyph's definition stands in its file.
struct ShxIndexEntry {
  uint16_t code = 0, length = 0;
  uint32_t offset = 0;
};

class ShxBytes;

// A compiled shape font: a text font, a big font with the double-byte characters, or a library of shapes.
// Only its index is read at first; a glyph is decoded when it is asked for, and then kept.
class QvShxFile final : public QvFontFile {
 public:
  enum ShxFileFormat : uint32_t { kShapeFile, kUnicodeFile, kBigFile, kLinetypeFile };
  enum ShxFileVersion : uint32_t { kVersion10, kVersion11, kVersionUnicode, kVersionBig, kVersionLinetype };

  // One stroke of a glyph, and through `next` those drawn before it. An arc has its circle beside its points.
  struct stuShxPline {
    std::vector<KyGePoint2d> points;
    std::unique_ptr<stuShxPline> next;
    KyGePoint2d center;
    double radius = 1, startAngle = 0, endAngle = 1;
    bool isArc = false;

    ~stuShxPline();
  };
  using Strokes = std::unique_ptr<stuShxPline>;

  // A glyph in its decoded units, which are twice the font's. Width, left and top are those of its strokes.
  struct stuShxData {
    double advance = 0, height = 0, width = 0, left = 0, top = 0;
    Strokes strokes;
  };
  static constexpr double kDecodingScale = 2;
  static constexpr std::string_view kShapeHeader = "AutoCAD-86 shapes 1.";

  explicit QvShxFile(int32_t codePage = 0) : QvFontFile(codePage) {}

  bool Load(const std::string& path);
  // Keeps the file when it is a font.
  bool ReadFile(std::unique_ptr<QvFile> file, const std::string& path);
  // `loadByKey` reads the font with this `fontKey` from the font folders now, `loadWhenAsked` at the first
  // question. While no file can be opened, the next question tries again.
  bool loadByKey(const std::string& key);
  void loadWhenAsked(const std::string& key);
  // Forgets the file and its glyphs.
  void Reset();

  bool hasCharacter(uint16_t code) override { return code < ready().present_.size() && present_[code]; }
  bool hasGlyph(uint16_t code) override { return hasCharacter(code); }
  bool inCodeRanges(uint16_t code) override;
  uint32_t fontType() override { return ready().type_; }

  ShxFileFormat format() { return ready().format_; }
  ShxFileVersion version() { return ready().version_; }
  // How far capitals reach over the base line, and descenders under it, in the font's units.
  double above() { return ready().above_; }
  double below() { return ready().below_; }
  // The width of a space, in text heights.
  double spaceWidth() { return ready().spaceWidth_; }
  // The `fontKey` of its file; empty unless that was read.
  const std::string& fileName() { return ready().fileName_; }

  // Null for a code that the font lacks. Lives as long as the font's file.
  const stuShxData* glyph(uint16_t code) {
    return code < lowGlyphs_.size() && lowGlyphs_[code] ? lowGlyphs_[code] : findGlyph(code);
  }
  // Answers the strokes of a glyph and gives its sizes. A glyph may be found and have no strokes.
  const stuShxPline* GetCharData(uint16_t code, double& advance, double& height, double& width, bool& found,
                                 double* left = nullptr, const stuShxData** record = nullptr);
  // Some fonts have codes that move and scale all characters after them, for superscripts.
  KyGeMatrix2d GetCharMat(uint16_t code);
  double GetCharScale(uint16_t code);
  bool isPlacingCode(uint16_t code) { return !ready().placements_.empty() && placements_.contains(code); }
  // The code of a shape by its name, in any letter case; 0 and false without such a shape.
  bool GetCodeForShapeName(const QvStringA& name, uint16_t& code);

  // `DecodeChar` runs the program of a glyph, and `DecodeShape` a program that was read already. The strokes
  // are put in front of `strokes`. The pen starts at (*x, *y) with `continueFrom`, else at the origin, and
  // its end is written there whenever both are given. False for a glyph that the font lacks, that is too
  // long, or that leads to numbers that aren't finite.
  static bool DecodeChar(QvShxFile& font, uint16_t code, double* advance, bool continueFrom, double scale,
                         ShxFileFormat kind, Strokes& strokes, double* x, double* y);
  static bool DecodeShape(QvShxFile& font, std::string_view definition, const ShxIndexEntry& entry,
                          double* advance, bool continueFrom, double scale, ShxFileFormat kind,
                          Strokes& strokes, double* x, double* y);
  // The bytes of a glyph: its name and its program. Nothing when the font lacks it, or when it is too long.
  std::optional<std::string> definition(uint16_t code);

 private:
  struct Placement {
    KyGeMatrix2d matrix;
    double scale = 1;
  };

  QvShxFile& ready() {
    if (isWaiting_) loadByKey(waitingKey_);
    return *this;
  }
  const stuShxData* findGlyph(uint16_t code);
  std::optional<stuShxData> decode(uint16_t code);

  bool probeShapeFile(ShxBytes& bytes);
  bool probeUnicodeFile(ShxBytes& bytes);
  bool probeBigFile(ShxBytes& bytes);
  void readHeaderText(ShxBytes& bytes);
  void applyKnownSizes();
  void addPlacingCodes();
  bool readIndex(ShxBytes& bytes);
  bool ReadShapeIndex(ShxBytes& bytes);
  void readShapeNames(ShxBytes& bytes);
  bool readUnicodeIndex(ShxBytes& bytes);
  bool readBigIndex(ShxBytes& bytes);
  void addLinetypeShapes();

  bool isWaiting_ = false;
  std::string waitingKey_, fileName_;
  std::unique_ptr<QvFile> file_;
  uint32_t type_ = 0;
  ShxFileFormat format_ = kShapeFile;
  ShxFileVersion version_ = kVersion10;
  double above_ = 1, below_ = 1, spaceWidth_ = 0.5;
  std::optional<double> fixedAdvance_;

  std::vector<ShxIndexEntry> index_;  // by code
  std::vector<bool> present_;
  std::vector<std::pair<uint16_t, uint16_t>> leadRanges_;
  std::map<QvStringA, uint16_t> shapeNames_;
  std::map<uint16_t, Placement> placements_;

  std::unordered_map<uint16_t, std::optional<stuShxData>> glyphs_;
  std::array<const stuShxData*, 256> lowGlyphs_{};
  static constexpr QvAllowance kMostKeptPoints{16e6};
  QvAllowance keptPoints_ = kMostKeptPoints;
};
