#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/allowance.h"
#include "foundation/numbers.h"

// The values that the hatch evaluators take and give. Angles are in radians. A loop with a number that isn't
// usable takes no part in any evaluation.
namespace QvCodeHatch {

struct HatchPoint2d {
  double x = 0, y = 0;

  bool isUsable() const { return isUsableNumber(x) && isUsableNumber(y); }
  // Whether neither coordinate differs by more than the tolerance.
  bool isWithin(double tolerance, const HatchPoint2d& of) const {
    return std::abs(x - of.x) <= tolerance && std::abs(y - of.y) <= tolerance;
  }
};

struct HatchPoint3d {
  double x = 0, y = 0, z = 0;
};

struct HatchLineSeg2d {
  HatchPoint2d start, end;
};

// Starts empty, with its minimum above its maximum.
struct HatchExtents2d {
  double minX = 1e20, minY = 1e20, maxX = -1e20, maxY = -1e20;

  void add(const HatchPoint2d& point) {
    minX = std::min(minX, point.x);
    minY = std::min(minY, point.y);
    maxX = std::max(maxX, point.x);
    maxY = std::max(maxY, point.y);
  }
  bool isEmpty() const { return minX > maxX; }
  double width() const { return maxX - minX; }
  double height() const { return maxY - minY; }
  HatchPoint2d center() const { return {(minX + maxX) / 2, (minY + maxY) / 2}; }
};
// The box around the first points of all segments.
HatchExtents2d extentsOfStartPoints(const std::vector<HatchLineSeg2d>& segments);

// A family of parallel pattern lines. One of them passes through `base`; `offset` leads from each to the
// next.
struct HatchPatternLine {
  double angle = 0;
  HatchPoint2d base, offset;
  // Positive for a dash, negative for a gap, 0 for a dot; none for a continuous line.
  std::vector<double> dashes;
};

// What a loop is to its hatch. The entity stores the same bits.
enum LoopFlag : uint32_t {
  kLoopExternal = 1,
  kLoopPolyline = 2,
  kLoopDerived = 4,  // found around a point; means nothing to the evaluators
  kLoopTextBox = 8,
  kLoopOutermost = 16,
  kLoopNotClosed = 32,
  kLoopDuplicate = 64,
  kLoopTextIsland = 128,
  kLoopUnfilled = 256,  // left out of fills in the normal style
};

class HatchLoop {
 public:
  std::vector<HatchPoint2d> points;
  // The bulge of the span that starts at the point of the same index; missing ones count as 0.
  std::vector<double> bulges;
  uint32_t flags = 0;

  bool isExternal() const { return hasFlag(kLoopExternal); }
  bool isPolyline() const { return hasFlag(kLoopPolyline); }
  bool isTextBox() const { return hasFlag(kLoopTextBox); }
  bool isOutermost() const { return hasFlag(kLoopOutermost); }
  bool isNotClosed() const { return hasFlag(kLoopNotClosed); }
  bool isDuplicate() const { return hasFlag(kLoopDuplicate); }
  bool isTextIsland() const { return hasFlag(kLoopTextIsland); }
  void setExternal(bool on) { setFlag(kLoopExternal, on); }
  void setPolyline(bool on) { setFlag(kLoopPolyline, on); }
  void setTextBox(bool on) { setFlag(kLoopTextBox, on); }
  void setOutermost(bool on) { setFlag(kLoopOutermost, on); }
  void setNotClosed(bool on) { setFlag(kLoopNotClosed, on); }
  void setDuplicate(bool on) { setFlag(kLoopDuplicate, on); }
  void setTextIsland(bool on) { setFlag(kLoopTextIsland, on); }

  bool isValidForSolidFill() const {
    return !isNotClosed() && !isDuplicate() && !(isTextBox() && isTextIsland()) && points.size() >= 3;
  }

 private:
  bool hasFlag(uint32_t bits) const { return (flags & bits) != 0; }
  void setFlag(uint32_t bits, bool on) { flags = on ? flags | bits : flags & ~bits; }
};

// What counts as equal: `equalPoint` is a distance, `equalVector` the largest cross product that counts as
// none. The constructor takes them in the reverse order of `KyGeTol`'s.
class HatchTol {
 public:
  constexpr HatchTol() = default;
  constexpr HatchTol(double equalPoint, double equalVector)
      : equalPoint_(equalPoint), equalVector_(equalVector) {}
  static const HatchTol& gTol();
  // The tolerance for a boundary of this size.
  static HatchTol forExtents(const HatchExtents2d& extents, double tolerance = 1e-12) {
    return {std::max(1.0, extents.width() + extents.height()) * tolerance, tolerance / 3};
  }

  double equalPoint() const { return equalPoint_; }
  double equalVector() const { return equalVector_; }
  void setEqualPoint(double value) { equalPoint_ = value; }
  void setEqualVector(double value) { equalVector_ = value; }

 private:
  double equalPoint_ = 1e-10;
  double equalVector_ = 1e-12;
};

// Triangles as a renderer takes them: three indices each.
struct HatchGLData {
  std::vector<HatchPoint3d> vertices;
  std::vector<uint32_t> indices;

  // The arrays of the renderer; null when they are empty.
  const double* vertexData() const { return vertices.empty() ? nullptr : &vertices[0].x; }
  const uint32_t* indexData() const { return indices.empty() ? nullptr : indices.data(); }
  size_t vertexCount() const { return vertices.size(); }
  size_t indexCount() const { return indices.size(); }
  size_t triangleCount() const { return indices.size() / 3; }
  bool isValid() const;
  bool empty() const { return vertices.empty() || indices.empty(); }
  void clear();
};

// Triangles that know which of their edges lie on the boundary. No operation checks its indices.
struct HatchShellData {
  std::vector<HatchPoint3d> vertices;
  std::vector<int32_t> faces;            // for each triangle a 3 and its vertices
  std::vector<uint32_t> edgeVisibility;  // edge k of a triangle runs from its corner k to the next

  // The index of the new vertex.
  int addVertex(const HatchPoint3d& vertex) {
    vertices.push_back(vertex);
    return static_cast<int>(vertices.size() - 1);
  }
  int addVertex(double x, double y) { return addVertex({x, y, 0}); }
  void addTriangle(int a, int b, int c, bool visible0 = false, bool visible1 = false, bool visible2 = false) {
    for (const int entry : {3, a, b, c}) faces.push_back(entry);
    for (const bool visible : {visible0, visible1, visible2}) edgeVisibility.push_back(visible);
  }
  void getTriangle(size_t triangle, int& a, int& b, int& c) const;
  void getTrianglePoints(size_t triangle, HatchPoint3d& p0, HatchPoint3d& p1, HatchPoint3d& p2) const;
  bool getEdgeVisibility(size_t triangle, int edge) const { return edgeVisibility[3 * triangle + edge] != 0; }
  void setEdgeVisibility(size_t triangle, int edge, bool visible) {
    edgeVisibility[3 * triangle + edge] = visible;
  }

  size_t triangleCount() const { return faces.size() / 4; }
  size_t vertexCount() const { return vertices.size(); }
  bool isValid() const { return faces.size() % 4 == 0 && edgeVisibility.size() == 3 * triangleCount(); }
  bool empty() const { return vertices.empty() || faces.empty(); }
  void clear();
  void reserve(size_t vertexCount, size_t triangleCount);
  void shrinkToFit();
  HatchExtents2d getExtents2d() const;
  void buildGLData(HatchGLData& gl) const;
  // Hands the vertices over instead of copying them.
  void moveToGLData(HatchGLData& gl);
};

enum HatchResult : int32_t {
  kHatchSuccess = 0,
  kHatchTooFewSegments = 1,
  kHatchTooDense = 2,
  kHatchLimitExceeded = 4,
  kHatchStopped = 5,
};

enum IslandStyle : int32_t { kIslandNormal = 0, kIslandOuter = 1, kIslandIgnore = 2 };

// Kept by the fill evaluator for its callers; it changes no result.
enum HatchPolygonMode : int32_t { kPolygonDefault = 0 };

// Takes the dashes that the dashed evaluator makes.
class DashTaker {
 public:
  virtual ~DashTaker() = default;
  // Takes a dash, with its ends counted from the point of `setOrigin`. A dot starts where it ends. False
  // stops the evaluation.
  virtual bool takeDash(const HatchPoint2d& start, const HatchPoint2d& end) = 0;
  virtual void setDashedFamily(bool /*dashed*/) {}
  virtual void setCurveDeviation(double /*deviation*/) {}
  virtual void setOrigin(const HatchPoint2d& /*origin*/) {}
};

// The work that one evaluation of a hatch may do, over all its families. Estimates of the density can be
// fooled; this count can't.
struct HatchBudget {
  QvAllowance pieces{2e6};     // strokes, dashes and trapezoids
  QvAllowance steps{2e7};      // of what may show nothing: a turned edge, a line, a crossing, a gap
  QvAllowance crossings{1e6};  // of the boundary with itself
  QvAllowance visits{1e9};     // of edges in the sweep

  // What evaluations start with unless they are given another.
  static HatchBudget& standard();

  // How much was spent since the budget was as `start`, with all kinds of work weighed as steps.
  double stepsSpentOf(const HatchBudget& start) const;

  bool isSpent() const {
    return pieces.isSpent() || steps.isSpent() || crossings.isSpent() || visits.isSpent();
  }
};

}  // namespace QvCodeHatch
