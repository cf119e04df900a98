#pragma once

#include <cstdint>

#include "database/ids/object_id.h"
#include "database/runtime/status.h"
#include "database/values/color.h"
#include "database/values/filer.h"
#include "foundation/drawing_text.h"

class QvDabebaseSystemVariable;

// The variables that say how dimensions look. A dimension style holds all of them. The drawing has values of
// its own, in system variables of the same names, and a dimension may override any.
//
// VARIABLE(name, group code, type, value in a new style, whether `ReadSysVar` takes it from the drawing):
// "asz" stands for DIMASZ, `dimasz` and `setDimasz`.
//
// BLOCK_NAME(name): the name of an arrowhead block, for a style that was given a name instead of an id.
//
// The order is that in drawing files. Numbers with an "f" are meant as they are in single precision. DIMFIT
// and DIMUNIT are the older forms of DIMATFIT and DIMLUNIT.
#define KY_DIMENSION_VARIABLES(VARIABLE, BLOCK_NAME) \
  VARIABLE(adec, 179, int32_t, 0, true)              \
  VARIABLE(alt, 170, bool, false, true)              \
  VARIABLE(altd, 171, int32_t, 2, true)              \
  VARIABLE(altf, 143, double, 25.4f, true)           \
  VARIABLE(altrnd, 148, double, 0, true)             \
  VARIABLE(alttd, 274, int32_t, 2, true)             \
  VARIABLE(alttz, 286, int32_t, 0, true)             \
  VARIABLE(altu, 273, int32_t, 2, true)              \
  VARIABLE(altz, 285, int32_t, 0, true)              \
  VARIABLE(apost, 4, QvStringA, {}, false)           \
  VARIABLE(asz, 41, double, 0.18f, true)             \
  VARIABLE(atfit, 289, int32_t, 3, true)             \
  VARIABLE(aunit, 275, int32_t, 0, true)             \
  VARIABLE(azin, 79, int32_t, 0, true)               \
  VARIABLE(blk, 342, KyDbObjectId, {}, false)        \
  VARIABLE(blk1, 343, KyDbObjectId, {}, false)       \
  VARIABLE(blk2, 344, KyDbObjectId, {}, false)       \
  VARIABLE(cen, 141, double, 0.09f, true)            \
  VARIABLE(clrd, 176, KyCmColor, {}, true)           \
  VARIABLE(clre, 177, KyCmColor, {}, true)           \
  VARIABLE(clrt, 178, KyCmColor, {}, true)           \
  VARIABLE(dec, 271, int32_t, 4, true)               \
  VARIABLE(dle, 46, double, 0, true)                 \
  VARIABLE(dli, 43, double, 0.38f, true)             \
  VARIABLE(dsep, 278, char, ',', true)               \
  VARIABLE(exe, 44, double, 0.18f, true)             \
  VARIABLE(exo, 42, double, 0.0625, true)            \
  VARIABLE(frac, 276, int32_t, 0, true)              \
  VARIABLE(gap, 147, double, 0.09f, true)            \
  VARIABLE(just, 280, int32_t, 0, true)              \
  VARIABLE(ldrblk, 341, KyDbObjectId, {}, false)     \
  VARIABLE(lfac, 144, double, 1, true)               \
  VARIABLE(lim, 72, bool, false, true)               \
  VARIABLE(lunit, 277, int32_t, 2, true)             \
  VARIABLE(lwd, 371, KyDb::LineWeight, {}, true)     \
  VARIABLE(lwe, 372, KyDb::LineWeight, {}, true)     \
  VARIABLE(post, 3, QvStringA, {}, false)            \
  VARIABLE(rnd, 45, double, 0, true)                 \
  VARIABLE(sah, 173, bool, false, true)              \
  VARIABLE(scale, 40, double, 1, true)               \
  VARIABLE(sd1, 281, bool, false, true)              \
  VARIABLE(sd2, 282, bool, false, true)              \
  VARIABLE(se1, 75, bool, false, true)               \
  VARIABLE(se2, 76, bool, false, true)               \
  VARIABLE(soxd, 175, bool, false, true)             \
  VARIABLE(tad, 77, int32_t, 1, true)                \
  VARIABLE(tdec, 272, int32_t, 4, true)              \
  VARIABLE(tfac, 146, double, 1, true)               \
  VARIABLE(tih, 73, bool, false, true)               \
  VARIABLE(tix, 174, bool, false, true)              \
  VARIABLE(tm, 48, double, 0, true)                  \
  VARIABLE(tmove, 279, int32_t, 0, true)             \
  VARIABLE(tofl, 172, bool, true, true)              \
  VARIABLE(toh, 74, bool, true, true)                \
  VARIABLE(tol, 71, bool, false, true)               \
  VARIABLE(tolj, 283, int32_t, 1, true)              \
  VARIABLE(tp, 47, double, 0, true)                  \
  VARIABLE(tsz, 142, double, 0, true)                \
  VARIABLE(tvp, 145, double, 0, true)                \
  VARIABLE(txsty, 340, KyDbObjectId, {}, true)       \
  VARIABLE(txt, 140, double, 0.18f, true)            \
  VARIABLE(tzin, 284, int32_t, 0, true)              \
  VARIABLE(upt, 288, bool, false, true)              \
  VARIABLE(zin, 78, int32_t, 0, true)                \
  VARIABLE(fit, 287, int32_t, 3, false)              \
  VARIABLE(unit, 270, int32_t, 2, false)             \
  VARIABLE(fxlon, 290, bool, false, true)            \
  VARIABLE(fxl, 49, double, 1, true)                 \
  VARIABLE(ltype, 345, KyDbObjectId, {}, true)       \
  VARIABLE(ltex1, 346, KyDbObjectId, {}, true)       \
  VARIABLE(ltex2, 347, KyDbObjectId, {}, true)       \
  BLOCK_NAME(blk)                                    \
  BLOCK_NAME(blk1)                                   \
  BLOCK_NAME(blk2)                                   \
  BLOCK_NAME(ldrblk)                                 \
  VARIABLE(arcsym, 90, int32_t, 0, true)

// Empty rows, for those who want only one sort of rows from the table above.
#define KY_NO_VARIABLE(name, code, Type, initial, fromDrawing)
#define KY_NO_BLOCK_NAME(name)

// A value as getters answer it. A text is answered by its address, which is valid until the text changes.
template <class T>
T qvLent(const T& value) {
  return value;
}
inline const char* qvLent(const QvStringA& text) { return text.c_str(); }

// The values of all dimension variables: `dimasz` and so on, and `dimblkName` and so on for the names of
// blocks. They begin with the values of a new style. Nothing here checks whether the style may be written.
struct QvDimensionVariables {
#define KY_VARIABLE(name, code, Type, initial, fromDrawing) Type dim##name = initial;
#define KY_BLOCK_NAME(name) QvStringA dim##name##Name;
  KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_BLOCK_NAME)
#undef KY_VARIABLE
#undef KY_BLOCK_NAME

  // Variables by their group codes. Whole numbers, flags, colours (as indexes), lineweights and the decimal
  // separator all count as ints. For the code of a variable of another type the getters answer 0, a null id
  // or an empty text, and the setters do nothing.
  double GetDimVarDouble(int code) const;
  int32_t GetDimVarInt(int code) const;
  KyDbObjectId GetDimVarObjectId(int code) const;
  QvStringA GetDimVarString(int code) const;
  void SetDimVarDouble(int code, double value);
  // Only 1 turns a flag on; any other value turns it off. A number that 16 bits don't hold changes nothing,
  // since undo, copies and files keep no more.
  void SetDimVarInt(int code, int32_t value);
  void SetDimVarObjectId(int code, KyDbObjectId value);
  void SetDimVarString(int code, const QvStringA& value);

  // Takes the drawing's values of the same variables. Texts and arrowheads stay as they are.
  void ReadSysVar(const QvDabebaseSystemVariable& variables);

  // Files all variables in the order of the table.
  void fields(QvFields& fields);
};
