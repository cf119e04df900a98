#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "text/layout/wide_string.h"

// All that the layout engine knows of fonts. The application installs one `IQvTextCall` before any text is
// laid out.
namespace QvMText {

class QvTextStyle;

// A font of either kind, as the layout engine knows it.
class IQvFontObject {
 public:
  virtual ~IQvFontObject() = default;
  virtual bool hasCharacter(uint16_t) { return true; }
  virtual double getHeight() const { return 1; }
  virtual double getAbove() const { return 1; }
  virtual double getBelow() const { return 0; }
  // Means something to the application alone.
  virtual void* getFontHandle() const = 0;
};
class IQvFontFile : public IQvFontObject {};
class IQvTtfFontFile : public IQvFontObject {};

class IQvTextCall {
 public:
  // Not owned; null takes it away.
  static void Init(IQvTextCall* call) { s_pQvTextCall = call; }
  static IQvTextCall* getCall() { return s_pQvTextCall; }
  static IQvTextCall* s_pQvTextCall;

  virtual ~IQvTextCall() = default;
  // The advance of a run of text, and its box as seen from where its base line starts. By itself it takes
  // every unit for 0.6 heights wide.
  virtual double stubGlyphAdvance(const QvTextStyle& style, const char16_t* text, int length, double& minX,
                                  double& minY, double& maxX, double& maxY);
  // The gap after the last letter of a run, which is part of its advance.
  virtual double gapAfter(const QvTextStyle&, std::u16string_view) { return 0; }
  // Makes the object of a font, which the implementing class goes on owning. Null when there is no such font.
  virtual IQvFontFile* createFontFile(const QvString& name, bool bigText) = 0;
  virtual IQvTtfFontFile* createTtfFontFile(const QvString& name) = 0;
  // Called before the fonts behind the objects are deleted.
  virtual void forgetFonts();

  // The object of a font, which is made once for each spelling of the name. Null for an empty name.
  IQvFontFile* getFont(const QvString& name, bool bigText);
  IQvTtfFontFile* getTtfFont(const QvString& name);

 private:
  std::map<std::u16string, IQvFontFile*, std::less<>> shapeFonts_;
  std::map<std::u16string, IQvTtfFontFile*, std::less<>> trueTypeFonts_;
};

}  // namespace QvMText
