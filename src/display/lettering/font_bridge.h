#pragma once

#include <deque>

#include "display/lettering/text_measuring.h"
#include "text/layout/text_style.h"

// What the layout engine gets of the two font managers.

// A font of a manager, which keeps it; perhaps none.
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

// It makes an object for every name: a default font stands in for a missing one.
class QvTextCall final : public QvMText::IQvTextCall {
 public:
  double stubGlyphAdvance(const QvMText::QvTextStyle& style, const char16_t* text, int length, double& minX,
                          double& minY, double& maxX, double& maxY) override;
  QvMText::IQvFontFile* createFontFile(const QvMText::QvString& name, bool bigText) override;
  QvMText::IQvTtfFontFile* createTtfFontFile(const QvMText::QvString& name) override;
  void forgetFonts() override;

 private:
  std::deque<QvMTextFontFile> shapeFonts_;
  std::deque<QvMTextTtfFontFile> trueTypeFonts_;
};

class KyDbInner {
 public:
  // Each name counts only without its font.
  struct TextStyle {
    double height = 1, widthFactor = 1, obliquingAngle = 0;
    int32_t codePage = 0;
    QvStringA fontName = {}, bigFontName = {}, ttfName = {};
    QvTTF::QvTrueTypeFont* ttfFont = nullptr;
    QvShxFontId fontId = nullptr, bigFontId = nullptr;
  };

  // The box of a run of text, from where its base line starts. Always true.
  static bool computeShxTextWidth(std::u16string_view text, const TextStyle* style, bool trimToLastGlyph,
                                  QvExtents& box);
  static bool computeTureTypeTextWidth(std::u16string_view text, const TextStyle* style, QvExtents& box);
};

// Both answer whether there is a font, be it a default one.
bool textCallLoadShxFont(QvShxFontId& font, const char* name, bool isBig);
bool textCallGetTrueTypeFont(QvTTF::QvTrueTypeFont*& font, const char* name);

// Does nothing while the layout engine has a text call.
void installTextCall();
void releaseTextCall();
