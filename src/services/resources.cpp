/*
 * Gathers what a drawing refers to from its text styles, its blocks and its dictionary of image
 * definitions, and hands out or writes the pictures it carries. The functions for names collect in
 * a set of their own and append that to the caller's vector. So the order and the lack of doubles
 * hold for what one call adds, not for what the vector had before. The functions for pictures
 * share `eachPicture()`, which passes over definitions that have none.
 */
#include "services/resources.h"

#include <set>
#include <string>

#include "database/objects/dictionary.h"
#include "database/objects/image_definition.h"
#include "database/objects/writable.h"
#include "database/tables/block_record.h"
#include "database/tables/live_records.h"
#include "database/tables/text_style_record.h"
#include "foundation/base64.h"
#include "foundation/file_type.h"
#include "foundation/log.h"
#include "platform/files.h"
#include "text/fonts/font_folder.h"

namespace {

using Names = std::set<QvStringA>;

// An empty name is dropped before `kind` is put in front. Otherwise a style without a big font
// would add a bare "{big}".
void add(Names& names, const char* kind, const QvStringA& name) {
  if (!name.empty()) names.insert(kind + name);
}

// All image definitions of the drawing, in the order of their keys.
std::vector<KyDbObjectId> imageDefinitions(const KyDbDatabase* database) {
  std::vector<KyDbObjectId> ids;
  // Passing false keeps a mere question from adding a dictionary to the drawing. Without one the
  // list is empty, as it is for a null drawing, so callers needn't test for null.
  const auto* dictionary = database ? peekAs<KyDbDictionary>(qvImageDictionary(*database, false)) : nullptr;
  if (!dictionary) return ids;
  for (KyDbDictionaryIterator entry(*dictionary); !entry.done(); entry.next())
    ids.push_back(entry.objectId());
  return ids;
}

template <class Use>
void eachPicture(const std::vector<KyDbObjectId>& definitions, Use use) {
  for (const KyDbObjectId id : definitions) {
    // The ids may come straight from a caller of `GetTheImageBase64Used()`, so each is checked
    // again here for being a live image definition.
    const auto* definition = peekLive<KyDbRasterImageDef>(id);
    QvStringA picture;
    if (definition && definition->getBase64String(picture))
      use(qvNamedFile(definition->sourceFileName()), picture);
  }
}

// The name of a shape font by its path; empty for fonts of other kinds.
QvStringA shapeFont(const QvStringA& path) {
  const std::string key = fontKey(path);
  return isShapeFontKey(key) ? utf8ToAnsi(key) : QvStringA();
}

}  // namespace

void Qv::GetTheFontUsed(const KyDbDatabase* database, std::vector<QvStringA>& names) {
  if (!database) return;
  Names found;
  for (const auto& style : QvLiveRecords<KyDbTextStyleTableRecord>(database->textStyleTableId())) {
    const KyDbTextStyleTableRecordImp& fonts = *style.getTextStyleTableRecordImp();
    add(found, "", shapeFont(fonts.fileName));
    add(found, "{big}", shapeFont(fonts.bigFontFileName));
    add(found, "{font}", fonts.typeface);
  }
  names.insert(names.end(), found.begin(), found.end());
}

void Qv::GetTheFromExternalReferenceUsed(const KyDbDatabase* database, std::vector<QvStringA>& names) {
  if (!database) return;
  Names found;
  for (const auto& block : QvLiveRecords<KyDbBlockTableRecord>(database->blockTableId())) {
    if (block.isFromExternalReference())
      add(found, "", utf8ToAnsi(qvNamedFile(block.blockImp()->pathName())));
  }
  names.insert(names.end(), found.begin(), found.end());
}

void Qv::GetTheImageUsed(const KyDbDatabase* database, std::vector<QvStringA>& names, bool skipCarried) {
  Names found;
  for (const KyDbObjectId id : imageDefinitions(database)) {
    const auto* definition = peekAs<KyDbRasterImageDef>(id);
    // A definition is left out only when both hold: the caller asked for it and the picture is
    // carried.
    if (definition && !(skipCarried && definition->carriesPicture()))
      found.insert(definition->sourceFileName());
  }
  names.insert(names.end(), found.begin(), found.end());
}

void Qv::GetTheImageBase64Used(const KyDbDatabase* database, std::vector<QvStringA>& pictures) {
  GetTheImageBase64Used(imageDefinitions(database), pictures);
}

void Qv::GetTheImageBase64Used(const std::vector<KyDbObjectId>& definitions,
                               std::vector<QvStringA>& pictures) {
  eachPicture(definitions, [&pictures](const std::string& name, const QvStringA& picture) {
    pictures.push_back(utf8ToAnsi(name) + picture);
  });
}

void Qv::WriteTheImageBase64ToFile(const KyDbDatabase* database, const std::string& folder,
                                   bool keepExisting) {
  eachPicture(imageDefinitions(database), [&](const std::string& name, const QvStringA& picture) {
    // The folder "out" and the name "a.png" give "out/a.png". With an empty folder the name stands
    // alone, since "/a.png" would lead to the root.
    const std::string path = folder.empty() ? name : folder + "/" + name;
    const platform::PathKind kind = platform::pathKind(path);
    // This leaves only the lambda, so the next picture still gets its turn.
    if (keepExisting && kind == platform::PathKind::file) return;
    const bool isPlain = kind == platform::PathKind::file || kind == platform::PathKind::missing;
    // Writing comes last in the condition, so it is tried only when the name and the place have
    // passed. A refusal and a failed write end in the same log line, and the loop goes on. An
    // empty name is refused because the path would then be that of the folder.
    if (name.empty() || !isPlain || platform::isLink(path) || !writeDataUrlPngFile(picture.bytes(), path)) {
      writeLog("The picture \"" + path + "\" of a drawing can't be written", kLogError);
    }
  });
}
