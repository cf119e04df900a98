#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <variant>
#include <vector>

#include "database/objects/entity.h"
#include "geometry/basics/values.h"

// Ready-made drawing data: what an entity looks like, as the program that made the drawing has computed it.
// An entity with such data is drawn and exploded by it, and not by its own geometry.

// One piece of the data: triangles, given by three indices of corners each, and line segments, given by two
// points each. The display knows what the attributes mean.
struct QvTessellation {
  std::vector<KyGePoint3d> corners;
  std::vector<uint16_t> triangles;
  std::vector<KyGePoint3d> linePoints;
  uint32_t attributes = 0, moreAttributes = 0;
};

// A piece in its simple form, which is flat and takes less memory. Corners and points are given by their
// distances from `origin`.
struct QvSimpleTessellation {
  using Point = std::array<float, 2>;

  KyGePoint2d origin;
  std::vector<Point> corners;
  std::vector<uint16_t> triangles;
  std::vector<Point> linePoints;
  uint32_t attributes = 0;
};

// The names by which outside modules know the two forms.
namespace ODDRAWING {
using stuODDrawingEntityGLExchangeData = QvTessellation;
using stuODDrawingEntityGLExchangeSimplifyData2d = QvSimpleTessellation;
}  // namespace ODDRAWING

// All pieces of one entity, either in the full form or in the simple one.
struct QvTessellatedData {
  using Pieces = std::vector<QvTessellation>;
  using SimplePieces = std::vector<QvSimpleTessellation>;

  std::variant<Pieces, SimplePieces> pieces;

  bool isEmpty() const;
  // Turns the full form into the simple one. Pieces without any point are left out.
  void simplify();
  void transformBy(const KyGeMatrix3d& transform);

  // `read` answers null when the filer has no data, and `write` takes null for none. Files hold up to 65,535
  // pieces, and in each as many corners, triangles and line points. What goes beyond that is left out, and
  // the log says so.
  static std::unique_ptr<QvTessellatedData> read(KyDbDwgFiler& filer);
  static Kyad::ErrorStatus write(KyDbDwgFiler& filer, QvTessellatedData* data);

  // The box around all corners and points, in the plane that the matrix leads to.
  KgeBox2d box(const KyGeMatrix2d& toPlane) const;
};

// The `Imp` of entities that can carry ready-made drawing data.
class KyDbEntityImpODDrawing : public KyDbEntityImp {
 public:
  using KyDbEntityImp::KyDbEntityImp;

  QvTessellatedData* tessellatedData() const override { return data_.get(); }
  void setTessellatedData(std::unique_ptr<QvTessellatedData> data) override { data_ = std::move(data); }

 private:
  std::unique_ptr<QvTessellatedData> data_;
};
