/*
 * Shows simple tessellation data as lines in the current space of the working drawing, and gives
 * an entity such data made from points. Drawing goes from the entity's pieces to runs of three
 * indices, and from these to three lines each.
 */
#include "services/diagnostics.h"

#include "database/objects/tessellated_data.h"
#include "entities/curves/line.h"
#include "services/current_space.h"

namespace {

void drawTriangle(const QvSimpleTessellation& piece, const uint16_t* indices) {
  // One index beyond the corners drops the whole triangle, before any corner is read.
  if (*std::max_element(indices, indices + 3) >= piece.corners.size()) return;
  for (int k = 0; k < 3; ++k) {
    // The remainder closes the outline: the edges go 0-1, 1-2 and 2-0.
    const QvSimpleTessellation::Point &from = piece.corners[indices[k]],
                                      &to = piece.corners[indices[(k + 1) % 3]];
    KyDbTest::drawLine(piece.origin.x + from[0], piece.origin.y + from[1], piece.origin.x + to[0],
                       piece.origin.y + to[1]);
  }
}

}  // namespace

void KyDbTest::drawLine(double x1, double y1, double x2, double y2) {
  auto* line = new KyDbLine({x1, y1, 0}, {x2, y2, 0});
  if (KrxDbgUtils::addToCurrentSpaceAndClose(line) != Kyad::eOk) delete line;
}

void KyDbTest::drawKyDbEntityODDrawingEntity(KyDbEntity* entity) {
  const QvTessellatedData* data = entity ? entity->entityImp()->tessellatedData() : nullptr;
  const auto* pieces = data ? std::get_if<QvTessellatedData::SimplePieces>(&data->pieces) : nullptr;
  if (!pieces) return;
  for (const QvSimpleTessellation& piece : *pieces) {
    // The start moves by one index, so neighbouring triangles share two corners: five indices give
    // the starts 0, 1 and 2. Adding 2 to `i` avoids a subtraction that would wrap for an empty
    // list.
    for (size_t i = 0; i + 2 < piece.triangles.size(); ++i) drawTriangle(piece, &piece.triangles[i]);
  }
}

void KyDbTest::setKyDbEntityODDrawing(KyDbEntity* entity, const std::vector<KyGePoint3d>& points) {
  if (!entity) return;
  QvSimpleTessellation piece;
  piece.attributes = 255;
  // Indices have 16 bits, so points after the first 65535 are left out. Heights are dropped, as
  // corners are flat.
  for (size_t i = 0; i < std::min<size_t>(points.size(), UINT16_MAX); ++i) {
    piece.corners.push_back({static_cast<float>(points[i].x), static_cast<float>(points[i].y)});
    piece.triangles.push_back(static_cast<uint16_t>(i));
  }
  auto data = std::make_unique<QvTessellatedData>();
  data->pieces = QvTessellatedData::SimplePieces{std::move(piece)};
  entity->entityImp()->setTessellatedData(std::move(data));
}
