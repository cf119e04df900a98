#pragma once

#include <deque>

#include "display/lettering/text_measuring.h"
#include "text/layout/text_style.h"

// The layout engine for multiline text knows no fonts. It asks for them, and for the size of runs of text,
// through its text call. This is the one that answers from the managers of shape fonts and TrueType fonts.

// A font, or none, in the shape that the layout engine wants. The font belongs to its manager.
template <class Interface, class Font>
class QvMTextFont : public Interface {
 public:
  explicit QvMTextFont(Font* font) : font_(font) {}
  void* getFontHandle() const override { return font_; }

 protected:
  Font* font_;
};

class QvMTextFontFile final : public QvMTextFont<QvMText::IQvFontFile, QvShxFile> {
 public:
  using QvMTextFont::QvMTextFont;
  bool hasCharacter(uint16_t code) override { return !font_ || font_->hasCharacter(code); }
};
using QvMTextTtfFontFile = QvMTextFont<QvMText::IQvTtfFontFile, QvTTF::QvTrueTypeFont>;

// Gives an object for every font name: a default font stands in for a missing one.
class QvTextCall final : public QvMText::IQvTextCall {
 public:
  double stubGlyphAdvance(const QvMText::QvTextStyle& style, const char16_t* text, int length, double& minX,
                          double& minY, double& maxX, double& maxY) override;
  double gapAfter(const QvMText::QvTextStyle& style, std::u16string_view run) override;
  QvMText::IQvFontFile* createFontFile(const QvMText::QvString& name, bool bigText) override;
  QvMText::IQvTtfFontFile* createTtfFontFile(const QvMText::QvString& name) override;
  void forgetFonts() override;

 private:
  std::deque<QvMTextFontFile> shapeFonts_;
  std::deque<QvMTextTtfFontFile> trueTypeFonts_;
};

class KyDbInner {
 public:
  // A font's name counts only where the font itself is null.
  struct TextStyle {
    double height = 1, widthFactor = 1, obliquingAngle = 0;
    int32_t codePage = 0;
    QvStringA fontName = {}, bigFontName = {}, ttfName = {};
    QvTTF::QvTrueTypeFont* ttfFont = nullptr;
    QvShxFontId fontId = nullptr, bigFontId = nullptr;
  };

  // The box of a run of text, counted from the start of its base line. They always answer true.
  static bool computeShxTextWidth(std::u16string_view text, const TextStyle* style, bool trimToLastGlyph,
                                  QvExtents& box);
  static bool computeTureTypeTextWidth(std::u16string_view text, const TextStyle* style, QvExtents& box);
};

// Find a font by its name, or the default one in its place. False when there is neither.
bool textCallLoadShxFont(QvShxFontId& font, const char* name, bool isBig);
bool textCallGetTrueTypeFont(QvTTF::QvTrueTypeFont*& font, const char* name);

// Gives the layout engine its text call, unless it has one.
void installTextCall();
void releaseTextCall();
