#pragma once

#include <functional>
#include <string>

#include "foundation/drawing_text.h"

// From the name of a font to its file. Names come from drawings, so none may lead out of the font folders.

// What a font is known by: its name without any folder, in lower case, as UTF-8.
std::string fontKey(const QvStringA& name);

// Whether a key is that of a shape font: it ends in ".shx", or has no extension.
bool isShapeFontKey(const std::string& key);

// The path of the font with that key: in the font folder of the module directory, else in that beside the
// engine library. Empty when neither has it.
std::string findFontFile(const std::string& key);

// Hands the font's file to `load`. False when there is none, or when it can't be used; only that is logged.
bool loadFontFile(const std::string& key, const std::function<bool(const std::string& path)>& load);
