#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "text/fonts/shx_font.h"

// A font as the registry hands it out: valid until `Clear`. Null stands for none or, where an operation takes
// a pair of fonts, for the default one.
using QvShxFontId = QvShxFile*;

// The shape fonts of the process, by their `fontKey`. Each is read once.
class QvShxFilesManage {
 public:
  using Glyph = QvShxFile::stuShxData;
  using Stroke = QvShxFile::stuShxPline;

  static constexpr const char* kDefTxtShx = "txt.shx";
  static constexpr const char* kDefBigTxtShx = "hztxt.shx";

  QvShxFilesManage();
  virtual ~QvShxFilesManage();

  // Begins anew with the two default fonts, whose files are read when they are first needed.
  bool Init();
  void Clear();

  // Null only for an empty name. For a file that can't be read the default font stands in with `substitute`,
  // else a font without glyphs. The caller frees `*replaceMessage`.
  QvShxFontId LoadShxFile(const char* name, bool isBig, bool substitute, char** replaceMessage = nullptr,
                          void (*progress)(int) = nullptr);
  // Loads nothing. A name that isn't known gives the default font with `useDefault`, else null.
  QvShxFontId GetIdForShxFileName(const QvStringA& name, bool* isAlias, bool isBig, bool useDefault);
  // The font that a style names. One that isn't known is loaded first, unless the name has the extension of
  // another kind of file; the default font stands in for one that can't be read. A name that leads to no font
  // even so gives the default font with `useDefault`, else null.
  QvShxFontId findOrLoad(const QvStringA& name, bool isBig, bool useDefault, bool* isAlias = nullptr);
  // The font and the big font that a style names. Without a name for it, there is no big font.
  std::pair<QvShxFontId, QvShxFontId> fontsOfStyle(const QvStringA& name, const QvStringA& bigName) {
    return {findOrLoad(name, false, true), findOrLoad(bigName, true, !bigName.empty())};
  }
  // Takes the font over, unless the name is known. Null makes the name stand for the default font.
  void AddShxFile(const QvStringA& name, std::unique_ptr<QvShxFile> font, bool isBig);
  // The names that a default font stands in for.
  void GetLoadFailedShxFile(std::vector<QvStringA>& names) const;
  // The name of a font's file, with ".shx" where the given name has no extension.
  static QvStringA ProcShxFileName(const char* name);

  static const char* GetDefTxtShx();
  static const char* GetDefBigTxtShx();
  // Chooses a default font. Without `load` only its name changes, for the next `Init`.
  bool SetDefaultText(const QvStringA& name, bool load);
  bool SetDefaultBigText(const QvStringA& name, bool load);
  QvShxFile& defaultText() const { return *defaultText_; }
  QvShxFile& defaultBigText() const { return *defaultBig_; }
  // The font "simplex.shx".
  QvShxFontId GetDefSamplexTxtShx();
  bool isDefSamplexTxtShx(QvShxFontId font) const { return font && font == sample_; }

  static QvStringA GetShxFileName(QvShxFontId font);
  static bool GetShxFileFormat(QvShxFontId font, QvShxFile::ShxFileFormat& format);
  void GetShxFileParam(QvShxFontId font, double& above, double& below, double& spaceWidth) const;
  // The code of a shape by its name, and whether there is a shape of that code.
  static bool GetQwmFormSymbolName(QvShxFontId font, const QvStringA& name, uint16_t& code);
  static bool isHaveQwm(QvShxFontId font, uint16_t code) { return font && font->hasGlyph(code); }

  // What is known of certain fonts without reading their files. Names are in lower case. Height and width
  // answer 0 for other fonts.
  static int GetShxFileHeight(const QvStringA& name, double& above);
  static int GetShxFileWidth(const QvStringA& name, double& advance);
  static int GetShxFileSpaceWidth(const QvStringA& name, double& spaceWidth);
  static int CodePageFormShxFileName(const QvStringA& name);

  // These find and load nothing: fonts come from the font folders alone.
  static void FindShxFile(const QvStringA&, std::vector<QvStringA>&) {}
  void NetworkLoadShxFile(const char*, bool, const std::function<void(bool)>& done) { done(false); }
  bool isAlreadyNetworkLoaded(const char* name) const { return ProcShxFileName(name).empty(); }

  // Characters of drawing text, and their glyphs.

  enum CharType : int32_t { kDoubleByte, kUnderline, kOverline, kOrdinary };
  enum SpecialCode : int { kEndOfText = -1, kOverlineToggle = -2, kUnderlineToggle = -3 };
  static constexpr uint16_t kDrawingWideSpace = 0xA1A1;  // U+3000 in the code page of drawing text

  // The code of the first character of a drawing text, be it a "%%" code, an escape or itself. With `convert`
  // double-byte characters give their Unicode.
  static int GetCharCode(const char* text, QvShxFile::ShxFileVersion version, int& bytesUsed,
                         bool& isDoubleByte, bool convert);
  // The code of the first character of a Unicode text, for a Unicode font.
  static int GetCharCode(std::u16string_view text, int& unitsUsed);
  // Replaces a few escapes by what shape fonts have for them.
  static QvStringA ProcUnicode(const QvStringA& text, int = 0);

  // What is drawn for a code: a question mark when the font lacks it, and half a height of room for a glyph
  // without strokes.
  const Glyph& glyphOrStandIn(QvShxFile& font, uint16_t code) {
    const Glyph* glyph = font.glyph(code);
    return glyph && glyph->strokes && code != kDrawingWideSpace ? *glyph : standIn(glyph, code);
  }
  bool GetData(QvShxFile* font, uint16_t code, double& advance, double& height, const Stroke*& strokes,
               double& width, bool useMissing, double* left = nullptr, const Glyph** record = nullptr);
  // Finds the glyph for a code in a pair of fonts, of which the big one is asked first.
  bool GetData(QvShxFontId font, QvShxFontId bigFont, uint16_t code, double& advance, double& height,
               CharType& type, const Stroke*& strokes, double& width, bool useMissing);
  // Finds the glyph for the first character of a text; false at the end of the text.
  bool GetData(QvShxFontId font, QvShxFontId bigFont, const char* text, double& advance, double& height,
               int& bytesUsed, CharType& type, const Stroke*& strokes, double& width, int* code = nullptr,
               uint16_t = 0);
  KyGeMatrix2d GetMat(QvShxFontId font, QvShxFontId bigFont, uint16_t code);
  double GetScale(QvShxFontId font, QvShxFontId bigFont, uint16_t code);

  // The tight width leaves out the gap after the last letter.
  double ComputeShxTextWidth(const char* text, QvShxFontId font, QvShxFontId bigFont, double height,
                             double widthFactor, bool tight);
  bool ComputeShxTextWidthEx(const char* text, QvShxFontId font, QvShxFontId bigFont, double height,
                             double widthFactor, double& width, double& tightWidth);

 private:
  struct Entry {
    QvShxFile* font;
    std::unique_ptr<QvShxFile> owned;  // null where a default font stands in
  };
  // What a pair of fonts gives for one character.
  struct Letter {
    double advance, height, width;
    const Stroke* strokes;
  };

  QvShxFile& fontOr(QvShxFontId font, bool isBig) const {
    return font ? *font : isBig ? *defaultBig_ : *defaultText_;
  }
  bool setDefault(const QvStringA& name, bool load, QvStringA& defaultName, QvShxFile*& defaultFont);
  QvShxFile* loadDefault(const char* name, bool isBig);
  const Glyph& standIn(const Glyph* found, uint16_t code) const;
  const Glyph* findInPair(QvShxFontId font, QvShxFontId bigFont, uint16_t code, bool isDoubleByte);
  Letter letterOf(const Glyph* found, QvShxFontId bigFont, uint16_t code, bool isDoubleByte) const;

  std::map<std::string, Entry> fonts_;
  QvShxFile empty_;
  QvShxFile *defaultText_ = &empty_, *defaultBig_ = &empty_, *sample_ = nullptr;
  Glyph questionMark_;
};

namespace Qv {

// The one registry. It is made, with the configured default fonts, when the engine starts or somebody asks.
QvShxFilesManage& ShxFilesManager();

}  // namespace Qv

void releaseShapeFonts();
