/*
 * Works out boxes, spent budgets and triangle data for the hatch evaluators. Triangles are
 * collected in `HatchShellData`, which keeps a visibility for each edge. `buildGLData` and
 * `moveToGLData` drop that and leave the bare indices for a renderer, the one keeping the shell
 * whole and the other emptying its vertices.
 */
#include "hatch/types.h"

namespace QvCodeHatch {
namespace {

void copyIndices(const std::vector<int32_t>& faces, std::vector<uint32_t>& indices) {
  indices.resize(faces.size() / 4 * 3);
  // Entry 4 * triangle is the leading 3 and is skipped: triangle 1 takes faces 5 to 7 into indices
  // 3 to 5. A negative index turns into a huge one, which `HatchGLData::isValid` rejects.
  for (size_t triangle = 0; triangle < faces.size() / 4; ++triangle) {
    for (size_t k = 0; k < 3; ++k) indices[3 * triangle + k] = faces[4 * triangle + 1 + k];
  }
}

}  // namespace

HatchExtents2d extentsOfStartPoints(const std::vector<HatchLineSeg2d>& segments) {
  HatchExtents2d extents;
  for (const HatchLineSeg2d& segment : segments) extents.add(segment.start);
  return extents;
}

const HatchTol& HatchTol::gTol() {
  static constexpr HatchTol tolerance;
  return tolerance;
}

double HatchBudget::stepsSpentOf(const HatchBudget& start) const {
  // An overdrawn allowance counts as empty, so no more is reported than `start` had left. 10
  // pieces, 2 crossings and 800 visits make 20 + 64 + 100 = 184 steps.
  const auto spent = [&](QvAllowance HatchBudget::*kind) {
    return (start.*kind).left - std::max(0.0, (this->*kind).left);
  };
  // Each kind counts as the steps that take about as long.
  return spent(&HatchBudget::steps) + 2 * spent(&HatchBudget::pieces) + 32 * spent(&HatchBudget::crossings) +
         spent(&HatchBudget::visits) / 8;
}

// One object for the whole process: what is spent or changed through the reference stays so for
// later callers.
HatchBudget& HatchBudget::standard() {
  static constinit HatchBudget budget;
  return budget;
}

bool HatchGLData::isValid() const {
  return indices.size() % 3 == 0 &&
         std::all_of(indices.begin(), indices.end(), [&](uint32_t index) { return index < vertices.size(); });
}

void HatchGLData::clear() {
  vertices.clear();
  indices.clear();
}

void HatchShellData::getTriangle(size_t triangle, int& a, int& b, int& c) const {
  a = faces[4 * triangle + 1];
  b = faces[4 * triangle + 2];
  c = faces[4 * triangle + 3];
}

void HatchShellData::getTrianglePoints(size_t triangle, HatchPoint3d& p0, HatchPoint3d& p1,
                                       HatchPoint3d& p2) const {
  int a, b, c;
  getTriangle(triangle, a, b, c);
  p0 = vertices[a];
  p1 = vertices[b];
  p2 = vertices[c];
}

void HatchShellData::clear() {
  vertices.clear();
  faces.clear();
  edgeVisibility.clear();
}

void HatchShellData::reserve(size_t vertexCount, size_t triangleCount) {
  vertices.reserve(vertexCount);
  faces.reserve(4 * triangleCount);
  edgeVisibility.reserve(3 * triangleCount);
}

void HatchShellData::shrinkToFit() {
  vertices.shrink_to_fit();
  faces.shrink_to_fit();
  edgeVisibility.shrink_to_fit();
}

HatchExtents2d HatchShellData::getExtents2d() const {
  HatchExtents2d extents;
  for (const HatchPoint3d& vertex : vertices) extents.add({vertex.x, vertex.y});
  return extents;
}

void HatchShellData::buildGLData(HatchGLData& gl) const {
  gl.vertices = vertices;
  copyIndices(faces, gl.indices);
}

// The faces stay behind and point to vertices that are gone, so call `clear` before filling the
// shell again.
void HatchShellData::moveToGLData(HatchGLData& gl) {
  gl.vertices = std::move(vertices);
  copyIndices(faces, gl.indices);
}

}  // namespace QvCodeHatch
