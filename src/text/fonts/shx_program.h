#pragma once

#include <vector>

#include "text/fonts/shx_font.h"

// What the interpreter of glyph programs builds its strokes with.

QvShxFile::Strokes newEmptyPline();
void freePlineList(QvShxFile::Strokes list);

// From `lower` to `higher`, in radians, in steps of at most five degrees; the center alone without a radius.
void sampleArcPoints(const KyGePoint2d& center, double radius, double lower, double higher,
                     std::vector<KyGePoint2d>& points);
// Puts an arc in front of the list, unless it has fewer than two points.
void makeArcPline(std::vector<KyGePoint2d> points, QvShxFile::Strokes& list, const KyGePoint2d& center,
                  double radius, double lower, double higher);
// In degrees: where on its circle the arc over the chord (dx, dy) begins.
double bulgeStartAngle(double dx, double dy, double includedAngle, int bulge);

// False without a point; a null list leaves the outputs alone.
bool getPlinesExtents(const QvShxFile::stuShxPline* list, double& minX, double& maxX, double& minY,
                      double& maxY);
// Sets the glyph's width, left and top.
void measureStrokes(QvShxFile::stuShxData& glyph);
