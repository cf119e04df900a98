/*
 * Files, simplifies, transforms and measures the ready-made drawing data of an entity. Reading and
 * writing both run through `fileData`, so one sequence of calls on `QvFields` sets the layout for
 * both directions. The layout has a list for each form, while the data in memory holds one form at
 * a time: `write` passes an empty list for the form it lacks, and `read` chooses the form by which
 * list came back filled. Simplifying can't be undone, since z and `moreAttributes` have no place
 * in the simple form.
 */
#include "database/objects/tessellated_data.h"

#include <algorithm>
#include <limits>
#include <span>

#include "foundation/log.h"

namespace {

constexpr KyDb::KyDbQvEntityFileVersion kFirstVersionWithAttributes = 5, kFirstVersionWithSimplePieces = 6;

// Files the number of items and answers those that are to be filed, since files have only 16 bits for the
// number.
template <class Item>
std::span<Item> filedPart(QvFields& f, std::vector<Item>& items) {
  // The size is limited before the cast, which would wrap otherwise: 70,000 items are filed as
  // 65,535 and not as 4,464.
  constexpr size_t kMost = std::numeric_limits<uint16_t>::max();
  if (items.size() > kMost) Qv::writeLog("An entity's drawing data is too large and was cut", Qv::kLogError);
  auto count = static_cast<uint16_t>(std::min(items.size(), kMost));
  f.UInt16(count);
  // Only a reader's vector takes on the filed size. A writer's vector keeps all its items, and
  // just the returned span is cut.
  if (f.reading()) items.resize(count);
  return std::span(items).first(count);
}

template <class Piece, class FilePoint>
void fileFigure(QvFields& f, Piece& piece, FilePoint filePoint) {
  // All three counts stand before the first point, so they are filed in this order before any of
  // the loops runs.
  const auto corners = filedPart(f, piece.corners);
  const auto triangles = filedPart(f, piece.triangles);
  const auto linePoints = filedPart(f, piece.linePoints);
  for (auto& point : corners) filePoint(point);
  for (uint16_t& corner : triangles) f.UInt16(corner);
  for (auto& point : linePoints) filePoint(point);

  // Indices start at 0, so with 3 corners an index of 3 is already missing. One such index costs
  // the piece all its triangles, while its corners and line points stay.
  const auto isMissing = [&](uint16_t corner) { return corner >= corners.size(); };
  if (f.reading() && std::any_of(triangles.begin(), triangles.end(), isMissing)) piece.triangles.clear();
}

void fileData(QvFields& f, QvTessellatedData::Pieces& full, QvTessellatedData::SimplePieces& simple) {
  const KyDb::KyDbQvEntityFileVersion version = f.filer().getEntityFileVersion();
  const auto pieces = filedPart(f, full);
  for (QvTessellation& piece : pieces) {
    fileFigure(f, piece, [&f](KyGePoint3d& point) {
      f.Double(point.x);
      f.Double(point.y);
      f.Double(point.z);
    });
  }
  if (version < kFirstVersionWithAttributes) return;
  // The attributes stand behind the figures of all pieces, so this loop can't be joined with the
  // one above without changing the layout.
  for (QvTessellation& piece : pieces) {
    f.UInt32(piece.attributes);
    f.UInt32(piece.moreAttributes);
  }
  if (version < kFirstVersionWithSimplePieces) return;
  for (QvSimpleTessellation& piece : filedPart(f, simple)) {
    fileFigure(f, piece, [&f](QvSimpleTessellation::Point& point) {
      f.Float(point[0]);
      f.Float(point[1]);
    });
    f.UInt32(piece.attributes);
    f.Double(piece.origin.x);
    f.Double(piece.origin.y);
  }
}

void eachPoint(auto& piece, const auto& use) {
  std::ranges::for_each(piece.corners, use);
  std::ranges::for_each(piece.linePoints, use);
}

bool hasNoPoints(const auto& piece) { return piece.corners.empty() && piece.linePoints.empty(); }

QvSimpleTessellation simplified(const QvTessellation& piece) {
  QvSimpleTessellation result;
  result.attributes = piece.attributes;
  result.triangles = piece.triangles;
  // `origin` refers to the result's own member and ends as the least x and the least y, which need
  // not belong to the same point. Corners (1000000.25, 5) and (1000003.5, 3) give the origin
  // (1000000.25, 3) and the distances (0, 2) and (3.25, 0), small numbers that suit a float.
  // Without any point it would stay at the largest double, so `simplify` must not pass such a
  // piece.
  KyGePoint2d& origin =
      result.origin = {std::numeric_limits<double>::max(), std::numeric_limits<double>::max()};
  for (const auto* points : {&piece.corners, &piece.linePoints}) {
    for (const KyGePoint3d& point : *points) {
      origin = {std::min(origin.x, point.x), std::min(origin.y, point.y)};
    }
  }
  const auto relative = [&origin](const KyGePoint3d& point) {
    return QvSimpleTessellation::Point{static_cast<float>(point.x - origin.x),
                                       static_cast<float>(point.y - origin.y)};
  };
  std::transform(piece.corners.begin(), piece.corners.end(), std::back_inserter(result.corners), relative);
  std::transform(piece.linePoints.begin(), piece.linePoints.end(), std::back_inserter(result.linePoints),
                 relative);
  return result;
}

}  // namespace

bool QvTessellatedData::isEmpty() const {
  return std::visit([](const auto& pieces) { return pieces.empty(); }, pieces);
}

void QvTessellatedData::simplify() {
  const Pieces* full = std::get_if<Pieces>(&pieces);
  if (!full) return;
  SimplePieces simple;
  for (const QvTessellation& piece : *full) {
    if (!hasNoPoints(piece)) simple.push_back(simplified(piece));
  }
  // This has to come last: `full` points into `pieces`, and the assignment destroys what it points
  // to.
  pieces = std::move(simple);
}

void QvTessellatedData::transformBy(const KyGeMatrix3d& transform) {
  if (Pieces* full = std::get_if<Pieces>(&pieces)) {
    for (QvTessellation& piece : *full)
      eachPoint(piece, [&](KyGePoint3d& point) { point.transformBy(transform); });
    return;
  }
  const KyGeMatrix2d inPlane = transform.convertToLocalXYPlane();
  for (QvSimpleTessellation& piece : std::get<SimplePieces>(pieces)) {
    // The origin moves as a point, but the distances below turn and stretch as vectors, or a shift
    // would count twice. A quarter turn makes (-2, 3) of the distance (3, 2), so distances may be
    // negative afterwards.
    piece.origin.transformBy(inPlane);
    eachPoint(piece, [&](QvSimpleTessellation::Point& point) {
      const KyGeVector2d moved = inPlane * KyGeVector2d(point[0], point[1]);
      point = {static_cast<float>(moved.x), static_cast<float>(moved.y)};
    });
  }
}

std::unique_ptr<QvTessellatedData> QvTessellatedData::read(KyDbDwgFiler& filer) {
  Pieces full;
  SimplePieces simple;
  QvFields f(filer, QvFields::kRead);
  fileData(f, full, simple);
  if (full.empty() && simple.empty()) return nullptr;

  auto data = std::make_unique<QvTessellatedData>();
  if (simple.empty()) {
    data->pieces = std::move(full);
  } else {
    std::erase_if(simple, [](const auto& piece) { return hasNoPoints(piece) && piece.triangles.empty(); });
    data->pieces = std::move(simple);
  }
  return data;
}

Kyad::ErrorStatus QvTessellatedData::write(KyDbDwgFiler& filer, QvTessellatedData* data) {
  Pieces noPieces;
  SimplePieces noSimplePieces;
  // At most one of the two pointers is set, as the variant holds one form. Without data both are
  // null, and two empty lists are filed.
  Pieces* full = data ? std::get_if<Pieces>(&data->pieces) : nullptr;
  SimplePieces* simple = data ? std::get_if<SimplePieces>(&data->pieces) : nullptr;
  // Simple data without pieces is different from no data, so it is written as one piece without points.
  if (simple && simple->empty()) {
    noSimplePieces.resize(1);
    simple = nullptr;
  }
  QvFields f(filer, QvFields::kWrite);
  fileData(f, full ? *full : noPieces, simple ? *simple : noSimplePieces);
  return f.status();
}

static KyGePoint2d placeOf(const QvTessellation&, const KyGePoint3d& point) {
  return point.convertXYPlanar2d();
}
// Adds the origin back, so that `box` gets places in the same coordinates from both forms.
static KyGePoint2d placeOf(const QvSimpleTessellation& piece, const QvSimpleTessellation::Point& point) {
  return piece.origin + KyGeVector2d(point[0], point[1]);
}

KgeBox2d QvTessellatedData::box(const KyGeMatrix2d& toPlane) const {
  KgeBox2d box;
  const auto addPiece = [&](const auto& piece) {
    for (const auto* points : {&piece.corners, &piece.linePoints}) {
      for (const auto& point : *points) box.add(toPlane * placeOf(piece, point));
    }
  };
  std::visit([&](const auto& pieces) { std::for_each(pieces.begin(), pieces.end(), addPiece); }, pieces);
  return box;
}
