#pragma once

#include "display/world/world_draw.h"

class KyApDocument;
class QvDocArx;
class QvDrawTextureManager;
struct QvDisplayHandle;

// When the display of a layout is drawn. `Regen` doesn't draw: it renews what can be seen from outside, the
// coordinates and the draw orders, and leaves the display stale. `upToDateDisplay` draws it, for whoever asks
// the display something. Only with a colour callback `Regen` draws at once.

// Without a document the active one is meant, and without a layout its current one.
namespace Qv {

// With `recalc` the logic coordinates are laid around what is seen, see `QvViewData::ReCalcData`.
void Regen(KyApDocument* document = nullptr, double factor = 0, KyDbObjectId layout = {}, bool recalc = true,
           KyGiSubEntityTraits::ColorCallback colorCallback = nullptr, bool withBackgrounds = true);
// Regenerates with settings that `Regen` takes from layout and document. `blackWhite` makes no difference.
void BulidSpaceData(KyDbObjectId layout, double factor, bool recalc, double viewScale,
                    QvDrawTextureManager* textures, int32_t drawOrderMode,
                    KyGiSubEntityTraits::ColorCallback colorCallback, bool blackWhite, bool withBackgrounds);
// Lays the logic coordinates around what is seen, and moves the boxes of the units with them. Nothing is
// drawn anew.
void RegenSearchSapce(KyApDocument* document = nullptr, double factor = 0);

}  // namespace Qv

// The display of the current layout, drawn as if it had just been regenerated. Every question to a display
// begins with this. The display is made when there is none; nothing else changes. Null without a layout.
// While entities are being drawn the display is given as it is.
QvDisplayHandle* upToDateDisplay(QvDocArx& document);
// The display of the current layout, stale or not, for a caller that only wants its view or changes that. It
// is made when there is none.
QvDisplayHandle* displayToZoom(QvDocArx& document);
// Whether `upToDateDisplay` would have nothing to do.
bool isDisplayUpToDate(QvDocArx& document);
// The display of model space, brought up to date as by `upToDateDisplay`, whichever layout is current.
QvDisplayHandle* upToDateModelDisplay(QvDocArx& document);
