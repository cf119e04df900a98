#include "platform/letters.h"

#include <locale.h>
#include <wctype.h>

namespace platform {

// By way of the capital, since some letters have two small forms, such as the Greek sigma.
char32_t inOneCase(char32_t character) {
  static const locale_t everyAlphabet = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  if (character < 0x80 || !everyAlphabet)
    return 'A' <= character && character <= 'Z' ? character - 'A' + 'a' : character;
  return towlower_l(towupper_l(character, everyAlphabet), everyAlphabet);
}

}  // namespace platform
