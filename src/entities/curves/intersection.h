#pragma once

// From then on `intersectWith` finds the common points of lines, arcs, circles and polylines, and ready-made
// drawing data explodes into lines. Splines can be fitted.
void installEntityGeometry();
