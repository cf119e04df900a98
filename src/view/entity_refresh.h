#pragma once

#include "database/ids/object_id.h"

class KyDbObject;
class QvDocArx;
struct QvDisplayHandle;

// How drawn displays follow their drawing. When an entity changes, it loses its graph units and waits in a
// queue of its drawing, until someone asks the display and `drawWaitingEntities` draws it anew. When anything
// else changes, the same happens to the entities that were drawn by it: the references of a block, or what
// has a certain layer or style. Where that can't be said, the display becomes stale: it is emptied, and all
// of it is drawn anew when someone asks.
//
// An entity belongs to the display that shows its owner, whether that layout is current or not. A sheet whose
// viewports show the model has read everything.

// Draws the entities that wait, each into the display that shows its owner.
void drawWaitingEntities(QvDocArx& document);

// Empties a display, which is then drawn anew when someone asks it.
void makeStale(QvDisplayHandle& display);
// Whether a display leaves marked blocks to the view's own displays of them.
bool drawsInstances(const QvDisplayHandle& display);
// Null when no display of the document has drawn that block.
QvDisplayHandle* drawnDisplayOf(QvDocArx& document, KyDbObjectId space);

// What `DrawingWindow::written` and `DrawingWindow::deleting` do.
void followWrite(QvDocArx& document, KyDbObject& object, bool withEvents);
void followDeletion(QvDocArx& document, KyDbObject& object);

// Gives entities what they ask of the display.
void installEntityDisplay();
