/*
 * Prepares hatch lines and hatch fills for their container builders and adds the results as
 * `kArea`, each with its box.
 */
#include "display/builders/unit_options.h"
#include "hatch/types.h"

void GraphUnitOpt::AddHatchLines(double minX, double minY, double maxX, double maxY,
                                 LinetypeSegments segments) {
  if (!isVisible()) return;
  // Segments are turned to run towards larger x: (5,0) to (2,3) becomes (2,3) to (5,0). Vertical
  // ones keep their direction.
  for (LinetypeSegment& segment : segments) {
    if (segment.start.x > segment.end.x) std::swap(segment.start, segment.end);
  }
  addContainers(buildHatchLineContainer({&segments, 1}, *this), QvGraphUnit::kArea, {minX, minY, maxX, maxY});
}

void GraphUnitOpt::AddHatchFill(std::span<const QvCodeHatch::HatchGLData* const> items,
                                const KyGeMatrix3d* matrix, const QvExtents& box) {
  if (!isVisible()) return;
  std::vector<QvFillMesh> meshes;
  for (const QvCodeHatch::HatchGLData* item : items) {
    // Each item keeps a mesh of its own, because its indices count from its own first vertex.
    QvFillMesh& mesh = meshes.emplace_back();
    mesh.points.reserve(item->vertices.size());
    for (const QvCodeHatch::HatchPoint3d& vertex : item->vertices)
      mesh.points.emplace_back(vertex.x, vertex.y);
    mesh.indices = item->indices;
  }
  const QvRect inPlane = QvRect::between(box.minPoint(), box.maxPoint());
  // The points go to the builder untransformed along with the matrix, but the box has to be mapped
  // here.
  addContainers(buildHatchFillContainer(meshes, matrix, *this), QvGraphUnit::kArea,
                matrix ? inPlane.mapped(matrix->convertToLocalXYPlane()) : inPlane);
}
