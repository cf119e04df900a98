#pragma once

#include "geometry/basics/values.h"

class KyDbMText;
class KyDbText;

// Both put a text, which is open for write, where its image in the line through two points lies, but so that
// it still reads from left to right. Without a line it stays.
void mirrorTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbText* text);
void mirrorMTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbMText* text);
