#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>

#include "foundation/drawing_text.h"
#include "geometry/basics/bound_block.h"
#include "text/fonts/font_file.h"
#include "text/fonts/glyph_fill.h"

namespace QvTTF {

// A TrueType or OpenType font, or the first of a collection. Its lengths are scaled so that a capital letter
// is about 1000 high; callers scale them by the text height over `referenceHeight`.
class QvTrueTypeFont final : public QvFontFile {
 public:
  enum Status : int { kOk = 0, kNotFound = 1, kUnusable = 3, kNoOutline = 4, kNoFace = 5 };

  struct Metrics {
    double descent = 0, averageWidth = 0, ascent = 0, cellHeight = 0, internalLeading = 0;
    double underlinePosition = 0, underlineThickness = 0, ascender = 0, capHeight = 0, emSize = 0;
    double cellToReference = 0;
  };
  // All that measuring needs of a glyph.
  struct GlyphSize {
    KyGeVector2d advance;
    KyGePoint2d min, max;
  };
  // What a glyph is drawn with. Valid as long as the font.
  struct GlyphData {
    const std::vector<int32_t>* faces;  // for each triangle a 3 and three indices of points
    const KyArray<KyGePoint3d>* points;
    const KyGeBoundBlock2d* box;
    const KyGeVector2d* advance;
  };

  QvTrueTypeFont();
  ~QvTrueTypeFont();

  int LoadFile(const std::string& path);
  // `loadByKey` reads the font with this `fontKey` from the font folders now, `loadWhenAsked` at the first
  // question. While no file can be opened, the next question tries again.
  bool loadByKey(const std::string& key);
  void loadWhenAsked(const std::string& key);

  bool hasCharacter(uint16_t code) override;
  bool hasGlyph(uint16_t code) override { return hasCharacter(code); }
  bool inCodeRanges(uint16_t) override { return false; }
  uint32_t fontType() override { return kTrueType; }

  // 0 unless the font is loaded.
  double referenceHeight() { return ready().referenceHeight_; }
  const Metrics& metrics() { return ready().metrics_; }
  const std::string& path() { return ready().path_; }

  // A code that the font lacks gets its sign for missing characters. Null when there is no glyph even so.
  const GlyphSize* glyphSize(uint16_t code) {
    return code < lowSizes_.size() && lowSizes_[code] ? lowSizes_[code] : findSize(code);
  }
  int GetGlyphData(uint16_t code, GlyphData& out);
  // Takes the outline from the font, fills it with triangles and keeps both.
  int BuildGlyph(uint16_t code, KyGeVector2d& advance, KyGeBoundBlock2d& box);

 private:
  struct FreeType;

  QvTrueTypeFont& ready();
  bool readMetrics();
  bool loadGlyph(uint16_t code);
  const GlyphSize* findSize(uint16_t code);
  GlyphSize sizeOfLoaded() const;

  std::unique_ptr<FreeType> freeType_;  // null unless the font is loaded
  std::string waitingKey_, path_;
  bool isWaiting_ = false, hasTrueTypeOutlines_ = true;
  double scale_ = 1, referenceHeight_ = 0;
  uint16_t codeOffset_ = 0;  // fonts of symbols have their letters from 0xF000 on
  Metrics metrics_;
  std::unordered_map<uint16_t, QvGlyphEntry> glyphs_;
  std::unordered_map<uint16_t, GlyphSize> sizes_;
  std::array<const GlyphSize*, 256> lowSizes_{};
};

// The TrueType fonts of the process, by their `fontKey`.
class QvTrueTypeFontManage {
 public:
  ~QvTrueTypeFontManage();

  // Makes the configured font the default one. Its file is read when it is first needed.
  void chooseDefaultFont();
  // Makes the configured font the default one, and reads its file now. Answers 1 when that is a font, else 0.
  int LoadDefaultFont();
  // The name is that of a file. The default font stands in for one that can't be loaded, even if it can't be
  // loaded itself.
  QvTrueTypeFont* GetFont(const QvStringA& name);

 private:
  QvTrueTypeFont default_;
  std::map<std::string, std::unique_ptr<QvTrueTypeFont>> fonts_;  // null where the default font stands in
};

// The one manager. It is made when the engine starts or somebody asks.
QvTrueTypeFontManage& trueTypeFonts();
void releaseTrueTypeFonts();

}  // namespace QvTTF
