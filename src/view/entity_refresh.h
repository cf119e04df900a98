#pragma once

#include "database/ids/object_id.h"

class KyDbObject;
class QvDocArx;
struct QvDisplayHandle;

// How drawn displays follow their drawing. An entity belongs to the display that shows its owner, whether
// that layout is current or not: it loses its units when it changes, and waits to be drawn again. Any other
// change of what a display has read makes all of it stale. A sheet whose viewports show the model has read
// everything.

// Draws the entities that wait, each into the display that shows its owner.
void drawWaitingEntities(QvDocArx& document);

// Empties it.
void makeStale(QvDisplayHandle& display);
// Whether it leaves blocks to the view's own displays of them.
bool drawsInstances(const QvDisplayHandle& display);
// Null when no display of the document has drawn that block.
QvDisplayHandle* drawnDisplayOf(QvDocArx& document, KyDbObjectId space);

// See `DrawingWindow`.
void followWrite(QvDocArx& document, KyDbObject& object, bool withEvents);
void followDeletion(QvDocArx& document, KyDbObject& object);

// Gives entities what they ask of the display.
void installEntityDisplay();
