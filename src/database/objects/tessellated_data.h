#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <variant>
#include <vector>

#include "database/objects/entity.h"
#include "geometry/basics/values.h"

// Ready-made drawing data: what an entity looks like, as the program that made the drawing computed it. Such
// an entity is drawn and exploded by this data, not by its own geometry.

// Triangles over common corners, three indices each, and line segments, two points each. What the attributes
// say is the display's business.
struct QvTessellation {
  std::vector<KyGePoint3d> corners;
  std::vector<uint16_t> triangles;
  std::vector<KyGePoint3d> linePoints;
  uint32_t attributes = 0, moreAttributes = 0;
};

// The same in the plane and in less memory: points are distances from the origin.
struct QvSimpleTessellation {
  using Point = std::array<float, 2>;

  KyGePoint2d origin;
  std::vector<Point> corners;
  std::vector<uint16_t> triangles;
  std::vector<Point> linePoints;
  uint32_t attributes = 0;
};

// What the modules that bring such data call the two.
namespace ODDRAWING {
using stuODDrawingEntityGLExchangeData = QvTessellation;
using stuODDrawingEntityGLExchangeSimplifyData2d = QvSimpleTessellation;
}  // namespace ODDRAWING

struct QvTessellatedData {
  using Pieces = std::vector<QvTessellation>;
  using SimplePieces = std::vector<QvSimpleTessellation>;

  std::variant<Pieces, SimplePieces> pieces;

  bool isEmpty() const;
  // Leaves out pieces without any point.
  void simplify();
  void transformBy(const KyGeMatrix3d& transform);

  // Null when the filer has none, and for no data. Files hold 65,535 pieces and as many points of each kind;
  // what is beyond is left out and logged.
  static std::unique_ptr<QvTessellatedData> read(KyDbDwgFiler& filer);
  static Kyad::ErrorStatus write(KyDbDwgFiler& filer, QvTessellatedData* data);

  // Of all points, in the plane that the matrix leads to.
  KgeBox2d box(const KyGeMatrix2d& toPlane) const;
};

// The data of entities that can carry such drawing data.
class KyDbEntityImpODDrawing : public KyDbEntityImp {
 public:
  using KyDbEntityImp::KyDbEntityImp;

  QvTessellatedData* tessellatedData() const override { return data_.get(); }
  void setTessellatedData(std::unique_ptr<QvTessellatedData> data) override { data_ = std::move(data); }

 private:
  std::unique_ptr<QvTessellatedData> data_;
};
