#include "text/layout/text_call.h"

#include "text/layout/text_style.h"

namespace QvMText {

namespace {

template <class Cache, class Create>
typename Cache::mapped_type cached(Cache& cache, const QvString& name, Create create) {
  if (name.isEmpty()) return nullptr;
  if (const auto found = cache.find(name.view()); found != cache.end()) return found->second;
  const auto font = create();
  if (font) cache.emplace(name.view(), font);
  return font;
}

}  // namespace

IQvTextCall* IQvTextCall::s_pQvTextCall = nullptr;

double IQvTextCall::stubGlyphAdvance(const QvTextStyle& style, const char16_t*, int length, double& minX,
                                     double& minY, double& maxX, double& maxY) {
  minX = minY = 0;
  maxX = 0.6 * style.xScale() * style.textSize() * length;
  maxY = style.textSize();
  return length < 1 ? 0 : maxX;
}

void IQvTextCall::forgetFonts() {
  shapeFonts_.clear();
  trueTypeFonts_.clear();
}

IQvFontFile* IQvTextCall::getFont(const QvString& name, bool bigText) {
  return cached(shapeFonts_, name, [&] { return createFontFile(name, bigText); });
}

IQvTtfFontFile* IQvTextCall::getTtfFont(const QvString& name) {
  return cached(trueTypeFonts_, name, [&] { return createTtfFontFile(name); });
}

}  // namespace QvMText
