#include <cmath>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "database/tables/linetype_record.h"
#include "database/tables/live_records.h"
#include "database/tables/text_style_record.h"
#include "platform/numbers.h"
#include "text/fonts/shx_registry.h"

namespace {

constexpr size_t kLongestDefinition = 2048;
constexpr double kRadiansPerDegree = 0.017453292519943295;

// The number at a position of an item. It may be read without a copy of the item, because after that there
// is a comma or the end of the text.
double numberAt(std::string_view item, size_t position) {
  if (item.size() <= position) return 0;
  const double number = platform::parseDouble(item.data() + position);
  return std::isfinite(number) ? number : 0;
}

std::string_view trim(std::string_view item) {
  const size_t first = item.find_first_not_of(' ');
  if (first == item.npos) return {};
  return item.substr(first, item.find_last_not_of(' ') - first + 1);
}

// Whether the item ends with "]". The second byte of a Chinese character may look like one too.
bool endsGroup(std::string_view item) {
  size_t last = 0;
  for (size_t next = 0; next < item.size(); next += drawingCharacterLength(item, next)) last = next;
  return item.substr(last) == "]";
}

// The text style that names a file of shapes. It is made when there is none yet. Null when the file can't be
// loaded.
KyDbObjectId findOrCreateShapeFileStyle(const QvStringA& file, KyDbDatabase* database) {
  if (file.empty() || !database) return {};
  const KyDbObjectId tableId = database->textStyleTableId();
  if (!peekAs<KyDbTextStyleTable>(tableId)) return {};
  for (const KyDbTextStyleTableRecord& style : QvLiveRecords<KyDbTextStyleTableRecord>(tableId)) {
    if (style.isShapeFile() && equalDrawingNames(style.getTextStyleTableRecordImp()->fileName, file))
      return style.objectId();
  }

  if (!Qv::ShxFilesManager().LoadShxFile(file.c_str(), false, false)) return {};
  KyDbObjectPointer<KyDbTextStyleTableRecord> style(new KyDbTextStyleTableRecord);
  style->setIsShapeFile(true);
  style->setFileName(file);
  const KyDbObjectPointer<KyDbTextStyleTable> table(tableId, KyDb::kForWrite);
  if (table) table->add(style.object());
  return style->objectId();
}

// The number of a shape by its name; 0 when the file has none of that name.
int16_t shapeNumberIn(const QvStringA& file, const QvStringA& shape) {
  uint16_t code = 0;
  const QvShxFontId font = Qv::ShxFilesManager().LoadShxFile(file.c_str(), false, false);
  QvShxFilesManage::GetQwmFormSymbolName(font, shape, code);
  return static_cast<int16_t>(code);
}

// Makes dashes of the items between the commas, which it takes one by one. An item is the length of a dash or
// a part of a group in brackets. A group puts a text or a shape on the dash before it.
class DefinitionParser {
 public:
  explicit DefinitionParser(KyDbDatabase* database) : database_(database) {}

  const std::vector<QvLinetypeDash>& dashes() const { return dashes_; }

  // False when the text is no linetype.
  bool take(std::string_view item) {
    if (!isInGroup() && !item.starts_with('[')) {
      dashes_.emplace_back().length = numberAt(item, 0);
      return true;
    }
    const bool isLast = endsGroup(item);
    if (isLast) item.remove_suffix(1);
    if (!isInGroup()) {
      openGroup(item.substr(1));
    } else if (!hasName_) {
      takeName(QvStringA::fromBytes(item));
    } else if (!takeParameter(item)) {
      return false;
    }
    if (isLast) closeGroup();
    return true;
  }

 private:
  bool isInGroup() const { return group_.isDecorated(); }

  // Takes the first item of a group: `["text"` or `[shape`.
  void openGroup(std::string_view item) {
    hasName_ = false;
    group_.kind = item.starts_with('"') ? group_.kText : group_.kShape;
    if (group_.kind == group_.kText) item.remove_prefix(1);
    if (group_.kind == group_.kText && item.ends_with('"')) item.remove_suffix(1);
    group_.text = QvStringA::fromBytes(item);
  }

  // Takes the second item of a group: the style of the text, or the file of the shape.
  void takeName(const QvStringA& name) {
    hasName_ = true;
    if (group_.kind == group_.kShape) {
      group_.style = findOrCreateShapeFileStyle(name, database_);
      if (group_.style.isNull()) return;
      group_.shapeNumber = shapeNumberIn(name, group_.text);
    } else if (const auto* styles =
                   database_ ? peekAs<KyDbTextStyleTable>(database_->textStyleTableId()) : nullptr) {
      styles->getAt(name, group_.style);
    }
  }

  // Takes any further item of a group: a letter, "=" and a number.
  bool takeParameter(std::string_view item) {
    const double value = numberAt(item, 2);
    switch (item.empty() ? '\0' : item.front()) {
      case 'A':
      case 'a':
      case 'R':
      case 'r':
        group_.rotation = value * kRadiansPerDegree;
        return true;
      case 'S':
      case 's':
        group_.scale = value;
        return true;
      case 'X':
      case 'x':
        group_.offset.x = value;
        return true;
      case 'Y':
      case 'y':
        group_.offset.y = value;
        return true;
      default:
        return false;
    }
  }

  void closeGroup() {
    if (dashes_.empty()) dashes_.emplace_back();
    group_.length = dashes_.back().length;
    dashes_.back() = std::exchange(group_, {});
  }

  KyDbDatabase* database_;
  std::vector<QvLinetypeDash> dashes_;
  QvLinetypeDash group_;  // what the open group says; a plain dash outside of groups
  bool hasName_ = false;
};

KyDbLinetypeTableRecord* parseLinetypeDefinition(std::string_view definition, KyDbDatabase* database) {
  const std::string text(definition.substr(0, kLongestDefinition));
  DefinitionParser parser(database);
  for (size_t begin = 0; (begin = text.find_first_not_of(',', begin)) != text.npos;) {
    const size_t end = std::min(text.find(',', begin), text.size());
    if (!parser.take(trim(std::string_view(text).substr(begin, end - begin)))) return nullptr;
    begin = end;
  }
  if (parser.dashes().empty()) return nullptr;

  auto record = std::make_unique<KyDbLinetypeTableRecord>();
  record->setNumDashes(static_cast<int>(parser.dashes().size()));
  for (int i = 0; const QvLinetypeDash& dash : parser.dashes()) {
    record->setDashLengthAt(i, dash.length);
    if (dash.kind == dash.kText) record->setTextAt(i, dash.text);
    if (dash.kind == dash.kShape) record->setShapeNumberAt(i, static_cast<uint16_t>(dash.shapeNumber));
    record->setShapeStyleAt(i, dash.style);
    record->setShapeOffsetAt(i, dash.offset);
    record->setShapeScaleAt(i, dash.scale);
    record->setShapeRotationAt(i, dash.rotation);
    ++i;
  }
  return record.release();
}

}  // namespace

KyDbLinetypeTableRecord* Qv::CreateLinetypeRecord(const char* definition, KyDbDatabase* database) {
  return definition ? parseLinetypeDefinition(definition, database) : nullptr;
}
