#include "text/fonts/shx_registry.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "foundation/code_page.h"
#include "foundation/kernel_data.h"
#include "foundation/text.h"
#include "text/fonts/font_folder.h"
#include "text/fonts/shx_program.h"
#include "text/layout/text_call.h"

namespace {

// What the engine knows of a font without reading its file: 0 for nothing. `above` is in the font's units,
// `advance` in those of decoded glyphs, and `spaceWidth` in text heights.
struct KnownFont {
  const char* name;
  int32_t codePage = 0;
  double above = 0, advance = 0, spaceWidth = 0;
};
constexpr KnownFont kKnownFonts[] = {
    {"gbcbig.shx", CodePage::kSimplifiedChinese, 92, 134, 0.95},
    {"gbcbig0.shx", 0, 96.5, 128.5, 0.9},
    {"ubrovan.shx", 0, 9, 19.962, 0.4},
    {"wlc-c.shx", 0, 96, 130},
    {"gbhzfs.shx", 0, 0, 95},
    {"txt.shx", 0, 0, 0, 1},
    {"hztxt.shx", CodePage::kSimplifiedChinese, 0, 0, 0.5},
    {"@extfont2.shx", CodePage::kJapanese},
    {"bigfont.shx", CodePage::kJapanese},
    {"extfont.shx", CodePage::kJapanese},
    {"extfont2.shx", CodePage::kJapanese},
    {"chineset.shx", CodePage::kTraditionalChinese},
    {"whgdtxt.shx", CodePage::kKorean},
    {"whgtxt.shx", CodePage::kKorean},
    {"whtgtxt.shx", CodePage::kKorean},
    {"whtmtxt.shx", CodePage::kKorean},
};

KnownFont knownFont(const QvStringA& name) {
  for (const KnownFont& font : kKnownFonts) {
    if (name.bytes() == font.name) return font;
  }
  return {""};
}

// The result says whether the table knew the value, and `value` is set either way. For "hztxt.shx"
// the table has no height, so `GetShxFileHeight` answers 0 with `above` at 1.
bool tell(double known, double otherwise, double& value) {
  value = known != 0 ? known : otherwise;
  return known != 0;
}

// The program of the question mark that stands in for characters that a font lacks.
constexpr char kQuestionMark[] =
    "\x00\x02\x0E\x03\x02\x0E\x08\xFD\xF4\x0E\x04\x02\x54\x01\x12\x10\x1E\x1C\x1A\x1C\x02\x1C\x01\x1C\x02\x30"
    "\x0E\x03\x02\x0E\x08\xF9\xFA\x0E\x04\x02";

auto& defaultTextName = *new QvStringA(QvShxFilesManage::kDefTxtShx);
auto& defaultBigName = *new QvStringA(QvShxFilesManage::kDefBigTxtShx);

// Adding the extension before the key is made lets "txt" and "txt.shx" lead to one entry.
std::string keyOf(const char* name) { return fontKey(QvShxFilesManage::ProcShxFileName(name)); }

}  // namespace

QvShxFilesManage::QvShxFilesManage() {
  constexpr double kHeight = 12;
  // `sizeof` counts the closing zero byte of the literal, so that byte belongs to the program
  // passed here.
  QvShxFile::DecodeShape(empty_, {kQuestionMark, sizeof kQuestionMark}, {'?', sizeof kQuestionMark, 0},
                         &questionMark_.advance, false, QvShxFile::kDecodingScale, QvShxFile::kShapeFile,
                         questionMark_.strokes, nullptr, nullptr);
  measureStrokes(questionMark_);
  questionMark_.height = kHeight;
}

QvShxFilesManage::~QvShxFilesManage() { Clear(); }

bool QvShxFilesManage::Init() {
  Clear();
  defaultText_ = loadDefault(GetDefTxtShx(), false);
  defaultBig_ = loadDefault(GetDefBigTxtShx(), true);
  return true;
}

QvShxFile* QvShxFilesManage::loadDefault(const char* name, bool isBig) {
  // Without a substitute, null comes back only for an empty name. A file that can't be read
  // doesn't lead to the message below.
  if (QvShxFile* font = LoadShxFile(name, isBig, false, nullptr, [](int) { countFontLoad(); })) return font;
  QvT::BugEx("加载%s字型文件失败!", ansiToUtf8(name).c_str());
  return &empty_;
}

void QvShxFilesManage::Clear() {
  // The text code is told while the fonts still exist. The defaults and the sample may point into
  // `fonts_`, so they are reset before its fonts are destroyed.
  if (QvMText::IQvTextCall* call = QvMText::IQvTextCall::getCall()) call->forgetFonts();
  defaultText_ = defaultBig_ = &empty_;
  sample_ = nullptr;
  fonts_.clear();
}

QvStringA QvShxFilesManage::ProcShxFileName(const char* name) {
  QvStringA whole(name);
  const std::string& bytes = whole.bytes();
  // Only a dot after the last slash, with something behind it, begins an extension: "a.b/txt"
  // becomes "a.b/txt.shx", while "txt.shp" stays.
  const size_t last = bytes.find_last_of("./");
  const bool hasExtension = last != std::string::npos && bytes[last] == '.' && last + 1 < bytes.size();
  return whole.empty() || hasExtension ? whole : whole + ".shx";
}

QvShxFontId QvShxFilesManage::LoadShxFile(const char* name, bool isBig, bool substitute,
                                          char** replaceMessage, void (*progress)(int)) {
  constexpr int kNoName = -2, kLoaded = 0;
  if (!name || !*name) {
    if (progress) progress(kNoName);
    return nullptr;
  }
  if (replaceMessage) *replaceMessage = nullptr;
  const std::string key = keyOf(name);
  // A known name is answered from its entry, whatever `substitute` and `isBig` say now; the first
  // load decided.
  if (!fonts_.contains(key)) {
    auto font = std::make_unique<QvShxFile>(CodePageFormShxFileName(utf8ToAnsi(key)));
    // Without a substitute the font is kept even if its file can't be read, so reading can wait.
    if (!substitute) {
      font->loadWhenAsked(key);
    } else if (!font->loadByKey(key)) {
      font.reset();
      const std::string message =
          "\n replace [" + key + "] with [" + ansiToUtf8(isBig ? defaultBigName : defaultTextName) + "]";
      QvT::Bug(message.c_str());
      if (replaceMessage) *replaceMessage = strdup(utf8ToAnsi(message).c_str());
    }
    fonts_.emplace(key, Entry{&fontOr(font.get(), isBig), std::move(font)});
  }
  if (progress) progress(kLoaded);
  return fonts_.at(key).font;
}

void QvShxFilesManage::AddShxFile(const QvStringA& name, std::unique_ptr<QvShxFile> font, bool isBig) {
  // For a known name the temporary entry is dropped, and the font passed in is destroyed with it.
  fonts_.emplace(fontKey(name), Entry{&fontOr(font.get(), isBig), std::move(font)});
}

QvShxFontId QvShxFilesManage::GetIdForShxFileName(const QvStringA& name, bool* isAlias, bool isBig,
                                                  bool useDefault) {
  const auto found = name.empty() ? fonts_.end() : fonts_.find(keyOf(name.c_str()));
  // `isAlias` isn't written on this path, so it keeps the caller's value.
  if (found == fonts_.end()) return useDefault ? &fontOr(nullptr, isBig) : nullptr;
  if (isAlias) *isAlias = !found->second.owned;
  return found->second.font;
}

QvShxFontId QvShxFilesManage::findOrLoad(const QvStringA& name, bool isBig, bool useDefault, bool* isAlias) {
  if (QvShxFile* known = GetIdForShxFileName(name, isAlias, isBig, false)) return known;
  if (keyOf(name.c_str()).ends_with(".shx")) LoadShxFile(name.c_str(), isBig, true);
  return GetIdForShxFileName(name, isAlias, isBig, useDefault);
}

void QvShxFilesManage::GetLoadFailedShxFile(std::vector<QvStringA>& names) const {
  for (const auto& [key, entry] : fonts_) {
    if (!entry.owned) names.push_back(utf8ToAnsi(key));
  }
}

const char* QvShxFilesManage::GetDefTxtShx() { return defaultTextName.c_str(); }
const char* QvShxFilesManage::GetDefBigTxtShx() { return defaultBigName.c_str(); }

bool QvShxFilesManage::setDefault(const QvStringA& name, bool load, QvStringA& defaultName,
                                  QvShxFile*& defaultFont) {
  QvShxFile* font = load ? LoadShxFile(name.c_str(), false, false) : defaultFont;
  if (!font) return false;
  defaultName = name;
  defaultFont = font;
  return true;
}

bool QvShxFilesManage::SetDefaultText(const QvStringA& name, bool load) {
  if (setDefault(name, load, defaultTextName, defaultText_)) return true;
  QvT::Bug("SetDefaultText failed");
  return false;
}

bool QvShxFilesManage::SetDefaultBigText(const QvStringA& name, bool load) {
  return setDefault(name, load, defaultBigName, defaultBig_);
}

QvShxFontId QvShxFilesManage::GetDefSamplexTxtShx() {
  // Kept until `Clear`. Before the first call `isDefSamplexTxtShx` is false for every font.
  if (!sample_) sample_ = LoadShxFile("simplex.shx", false, false);
  return sample_;
}

QvStringA QvShxFilesManage::GetShxFileName(QvShxFontId font) {
  return font ? utf8ToAnsi(font->fileName()) : QvStringA();
}

bool QvShxFilesManage::GetShxFileFormat(QvShxFontId font, QvShxFile::ShxFileFormat& format) {
  format = font ? font->format() : QvShxFile::kShapeFile;
  return font != nullptr;
}

void QvShxFilesManage::GetShxFileParam(QvShxFontId id, double& above, double& below,
                                       double& spaceWidth) const {
  QvShxFile& font = fontOr(id, false);
  above = font.above(), below = font.below(), spaceWidth = font.spaceWidth();
}

bool QvShxFilesManage::GetQwmFormSymbolName(QvShxFontId font, const QvStringA& name, uint16_t& code) {
  return font && font->GetCodeForShapeName(name, code);
}

int QvShxFilesManage::GetShxFileHeight(const QvStringA& name, double& above) {
  return tell(knownFont(name).above, 1, above);
}

int QvShxFilesManage::GetShxFileWidth(const QvStringA& name, double& advance) {
  return tell(knownFont(name).advance, 1, advance);
}

int QvShxFilesManage::GetShxFileSpaceWidth(const QvStringA& name, double& spaceWidth) {
  // The result of `tell` is dropped, since 0.5 serves as an answer for other fonts too.
  tell(knownFont(name).spaceWidth, 0.5, spaceWidth);
  return 1;
}

int QvShxFilesManage::CodePageFormShxFileName(const QvStringA& name) { return knownFont(name).codePage; }

QvShxFilesManage& Qv::ShxFilesManager() {
  KernelData& kernel = getKernelData();
  if (kernel.shxFonts) return *kernel.shxFonts;
  const auto configured = [](const std::string& name, const char* otherwise) {
    return name.empty() ? QvStringA(otherwise) : utf8ToAnsi(name);
  };
  // Stored before the set-up, so that a nested request gets this registry instead of making a
  // second one. `Init` comes last because it loads fonts under the names set here.
  QvShxFilesManage& fonts = *(kernel.shxFonts = new QvShxFilesManage);
  fonts.SetDefaultText(configured(kernel.defaultShxFile, QvShxFilesManage::kDefTxtShx), false);
  fonts.SetDefaultBigText(configured(kernel.defaultBigShxFile, QvShxFilesManage::kDefBigTxtShx), false);
  fonts.Init();
  return fonts;
}

// The pointer is already null while the registry is destroyed. Without a registry this does
// nothing.
void releaseShapeFonts() { delete std::exchange(getKernelData().shxFonts, nullptr); }
