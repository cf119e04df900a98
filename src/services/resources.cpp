#include "services/resources.h"

#include <set>
#include <string>

#include "database/tables/block_record.h"
#include "database/tables/text_style_record.h"
#include "foundation/file_type.h"
#include "foundation/text.h"

namespace {

using Names = std::set<QvStringA>;

template <class Record, class Use>
void eachRecord(KyDbObjectId table, Use use) {
  for (const auto& [name, id] : peekAs<KyDbSymbolTable>(table)->getbSymbolTableImp()->entries()) {
    const Record* record = id.isObjectEraseSataus() ? nullptr : peekAs<Record>(id);
    if (record) use(*record);
  }
}

void add(Names& names, const char* kind, const QvStringA& name) {
  if (!name.empty()) names.insert(kind + name);
}

std::string fileName(const QvStringA& path) { return QvT::getFileNameFromPath(ansiToUtf8(path), true); }

// Empty for fonts of other kinds.
QvStringA shapeFont(const QvStringA& path) {
  std::string name = fileName(path);
  const size_t dot = QvT::toLower(name).rfind('.');
  return dot == std::string::npos || name.substr(dot) == ".shx" ? utf8ToAnsi(name) : QvStringA();
}

}  // namespace

void Qv::GetTheFontUsed(const KyDbDatabase* database, std::vector<QvStringA>& names) {
  if (!database) return;
  Names found;
  eachRecord<KyDbTextStyleTableRecord>(
      database->textStyleTableId(), [&found](const KyDbTextStyleTableRecord& style) {
        const KyDbTextStyleTableRecordImp& fonts = *style.getTextStyleTableRecordImp();
        add(found, "", shapeFont(fonts.fileName));
        add(found, "{big}", shapeFont(fonts.bigFontFileName));
        add(found, "{font}", fonts.typeface);
      });
  names.insert(names.end(), found.begin(), found.end());
}

void Qv::GetTheFromExternalReferenceUsed(const KyDbDatabase* database, std::vector<QvStringA>& names) {
  if (!database) return;
  Names found;
  eachRecord<KyDbBlockTableRecord>(database->blockTableId(), [&found](const KyDbBlockTableRecord& block) {
    if (block.isFromExternalReference()) add(found, "", utf8ToAnsi(fileName(block.blockImp()->pathName())));
  });
  names.insert(names.end(), found.begin(), found.end());
}
