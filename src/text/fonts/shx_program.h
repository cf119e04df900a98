#pragma once

#include <vector>

#include "text/fonts/shx_font.h"

// The strokes of glyphs: how the interpreter of glyph programs makes them, and how they are measured.

QvShxFile::Strokes newEmptyPline();
void freePlineList(QvShxFile::Strokes list);

// Appends points of an arc from `lower` to `higher`, in radians, in steps of at most five degrees. Without a
// radius that is the center alone.
void sampleArcPoints(const KyGePoint2d& center, double radius, double lower, double higher,
                     std::vector<KyGePoint2d>& points);
// Puts an arc in front of the list, unless it has fewer than two points.
void makeArcPline(std::vector<KyGePoint2d> points, QvShxFile::Strokes& list, const KyGePoint2d& center,
                  double radius, double lower, double higher);
// Where on its circle the arc over the chord (dx, dy) begins, in degrees.
double bulgeStartAngle(double dx, double dy, double includedAngle, int bulge);

// The box around all strokes of a list. False without a point; a null list leaves the outputs alone.
bool getPlinesExtents(const QvShxFile::stuShxPline* list, double& minX, double& maxX, double& minY,
                      double& maxY);
// Sets the glyph's width, left and top.
void measureStrokes(QvShxFile::stuShxData& glyph);
