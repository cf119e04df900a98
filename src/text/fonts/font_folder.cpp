/*
 * Leads from a font name to a loaded file. `fontKey` strips folders and case, `findFontFile` tries
 * the key in two places, and `loadFontFile` hands the path to the caller's loader.
 */
#include "text/fonts/font_folder.h"

#include "foundation/file_type.h"
#include "foundation/kernel_data.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/files.h"
#include "platform/folder_listing.h"
#include "platform/paths.h"

std::string fontKey(const QvStringA& name) {
  std::string key = qvNamedFile(name);
  return QvT::toLower(key);
}

bool isShapeFontKey(const std::string& key) {
  // The suffix is compared exactly, so the key must be in lower case already: "txt" and "txt.shx"
  // pass, "arial.ttf" doesn't.
  return !key.empty() && (key.find('.') == std::string::npos || key.ends_with(".shx"));
}

std::string findFontFile(const std::string& key) {
  static const std::string engineFolder = platform::engineFolder();
  for (std::string folder : {getModuleDirectory(), engineFolder}) {
    if (!folder.empty() && !folder.ends_with('/')) folder += '/';
    std::string path = platform::findFileInAnyCase(folder + getKernelData().fontFolder + '/', key);
    if (!path.empty()) return path;
  }
  return {};
}

bool loadFontFile(const std::string& key, const std::function<bool(const std::string& path)>& load) {
  const std::string path = findFontFile(key);
  if (path.empty()) return false;
  if (load(path)) return true;
  // Where no files can be opened at all, the failure says nothing about this font.
  if (platform::canOpenFiles()) Qv::writeLog("The font file " + path + " can't be used", Qv::kLogError);
  return false;
}
