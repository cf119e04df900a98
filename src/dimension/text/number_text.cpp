#include "dimension/text/number_text.h"

#include <charconv>

#include "database/drawing/database.h"
#include "database/drawing/system_variables.h"

namespace QvDim {

std::string fixedText(double value, int decimals) {
  char digits[350];  // a sign, up to 309 digits, the point and up to 30 decimals
  return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, decimals).ptr};
}

void dropLeadingZero(std::string& number) {
  const size_t first = number.starts_with('-');
  if (number.compare(first, 2, "0.") == 0) number.erase(first, 1);
}

void dropTrailingZeros(std::string& number) {
  if (number.find('.') == std::string::npos) return;
  number.erase(number.find_last_not_of('0') + 1);
  if (number.back() == '.') number.pop_back();
  if (number.empty()) number = "0";
}

void useSeparator(std::string& text, char separator) {
  const size_t point = text.find('.');
  if (separator != 0 && point != std::string::npos) text[point] = separator;
}

int32_t drawingSetting(const KyDbDatabase* drawing, const char* name, int32_t otherwise) {
  if (drawing) drawing->GetInteriorData()->SysVar()->GetSysVar(name, otherwise);
  return otherwise;
}

}  // namespace QvDim
