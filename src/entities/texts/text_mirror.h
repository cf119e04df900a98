#pragma once

#include <cstdint>

#include "geometry/basics/values.h"

class KyDbMText;
class KyDbText;

// The attachment of a multiline text after it was mirrored: left becomes right, and right left.
int32_t attachmentAcross(int32_t attachment);

// Mirror a text, which must be open for write, in the line through two points. It comes to where its image
// lies, but still reads from left to right. When the two points are the same it stays.
void mirrorTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbText* text);
void mirrorMTextImp(const KyGePoint3d& first, const KyGePoint3d& second, KyDbMText* text);
