#pragma once

// Gives lower rooms the geometry that only entities have. After this call `intersectWith` finds the common
// points of lines, arcs, circles and polylines, ready-made drawing data explodes into lines, and splines can
// be fitted.
void installEntityGeometry();
