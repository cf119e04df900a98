#pragma once

#include <cstdint>

#include "geometry/basics/values.h"

class KyDbMText;
class KyDbText;

// Of a multiline text: the same on the other side.
int32_t attachmentAcross(int32_t attachment);

// Both put a text, which is open for write, where its image in the line through two points lies, but so that
// it still reads from left to right. Without a line it stays.
void mirrorTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbText* text);
void mirrorMTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbMText* text);
