#pragma once

#include "display/world/world_draw.h"

class KyApDocument;
class QvDocArx;
class QvDrawTextureManager;
struct QvDisplayHandle;

// Drawing waits until someone asks: regenerating renews what can be seen from outside, the coordinates and
// the draw orders, and leaves the display stale. Only with a colour callback it is drawn at once. Without a
// document the active one is meant, and without a layout its current one.
namespace Qv {

// With `recalc` the logic coordinates are laid around what is seen, see `QvViewData::ReCalcData`.
void Regen(KyApDocument* document = nullptr, double factor = 0, KyDbObjectId layout = {}, bool recalc = true,
           KyGiSubEntityTraits::ColorCallback colorCallback = nullptr, bool withBackgrounds = true);
// The same with all that `Regen` takes from layout and document.
void BulidSpaceData(KyDbObjectId layout, double factor, bool recalc, double viewScale,
                    QvDrawTextureManager* textures, int32_t drawOrderMode,
                    KyGiSubEntityTraits::ColorCallback colorCallback, bool blackWhite, bool withBackgrounds);
// Moves the logic coordinates alone, and the boxes of the units with them.
void RegenSearchSapce(KyApDocument* document = nullptr, double factor = 0);

}  // namespace Qv

// The display of the current layout, as if it had just been regenerated. It is made when there is none;
// nothing else changes. Null without a layout. While entities are being drawn it is given as it is.
QvDisplayHandle* upToDateDisplay(QvDocArx& document);
// The same display as it is, for whoever changes what part of the drawing it shows.
QvDisplayHandle* displayToZoom(QvDocArx& document);
// Whether the first of these has nothing to do.
bool isDisplayUpToDate(QvDocArx& document);
// The first of these for model space, whichever layout is current.
QvDisplayHandle* upToDateModelDisplay(QvDocArx& document);
