/*
 * Breaks a hatch up into plain entities. `Tessellation` samples the loops that count into closed
 * rings, pieces of boundary and a common box; from these come either a polyline for each ring or
 * lines cut to the boundary. All of that happens in the hatch's plane, and points are moved into
 * the drawing just as an entity is made. One sampler and one set of limits bound the work, and the
 * log tells when either ran out.
 */
#include "display/builders/unit_options.h"
#include "entities/curves/line.h"
#include "entities/hatches/hatch_rings.h"
#include "entities/polylines/polyline.h"
#include "foundation/kernel_data.h"
#include "hatch/exploded_pattern.h"
#include "view/document.h"
#include "view/regeneration.h"

using namespace QvCodeHatch;

namespace {

constexpr double kNoGap = 1e-10, kNoExtent = 1e-6;

// The loops of a hatch as points.
class Tessellation {
 public:
  Tessellation(const KyDbHatchImp& hatch, HatchSampler& sampler) : sampler_(sampler) {
    // The types run parallel to `hatch.loops`, so index i means the same loop in both.
    const std::vector<uint32_t> types = KyDbHatchCalc::loopTypesOf(hatch);
    for (size_t i = 0; i < types.size(); ++i) {
      const KyDbHatchLoopRecord& loop = hatch.loops[i];
      if (hatch.counts(loop, types[i]) && !(loop.has(kLoopExternal) && loop.has(kLoopTextIsland)))
        add(loop, types[i]);
    }
    const auto firstPlain =
        std::find_if(loops.begin(), loops.end(), [](const auto& loop) { return !loop.leads; });
    // Brings the first loop that doesn't lead to the front and keeps the order of the others:
    // lead, lead, plain, plain becomes plain, lead, lead, plain with the third one first.
    if (firstPlain != loops.end()) std::rotate(loops.begin(), firstPlain, firstPlain + 1);
  }

  std::vector<KyDbHatchTessLoop> loops;
  std::vector<HatchPolyline> pieces, textBoxes;
  KgeBox2d box;

 private:
  void add(const KyDbHatchLoopRecord& loop, uint32_t type) {
    std::vector<HatchPolyline> edges;
    const bool isPolyline = loop.dataType == KyDbHatchLoopRecord::kPolylineForm;
    HatchPolyline ring = isPolyline ? ringOfPolyline(loop) : ringOfEdges(loop, edges);
    // Done before the tests below, so the box also takes in the points of a ring that is then
    // dropped.
    for (const KyGePoint2d& point : ring) box.add(point);
    if (ring.size() < 3 || sampler_.isSpent()) return;
    if (isPolyline && (box.max.x - box.min.x <= kNoExtent || box.max.y - box.min.y <= kNoExtent)) return;
    // Makes the ring end exactly on its first point. Four corners of a square become five points;
    // a ring that already ends within `kNoGap` of its start keeps its count and has its last point
    // overwritten.
    if (ring.back().distanceTo(ring.front()) > kNoGap) ring.emplace_back();
    ring.back() = ring.front();

    // The ring is copied here because `loops` takes the original at the end.
    if (type & kLoopTextBox) {
      textBoxes.push_back(ring);
    } else if (isPolyline) {
      pieces.push_back(ring);
    } else {
      addJoined(edges);
    }
    // The computed type chooses which of the loop's own flags makes it lead.
    loops.push_back({std::move(ring), loop.has(type & kLoopExternal ? kLoopTextBox : kLoopOutermost)});
  }

  HatchPolyline ringOfPolyline(const KyDbHatchLoopRecord& loop) {
    HatchPolyline ring;
    sampler_.sample(loop, [&](HatchSampler::Run run, bool) {
      // Drops a run's first point where it repeats the last one: runs A-B and B-C give A, B, C.
      ring.insert(ring.end(), run.begin() + (!ring.empty() && ring.back() == run[0]), run.end());
    });
    return ring;
  }

  // Empty when an edge is of an unknown type.
  HatchPolyline ringOfEdges(const KyDbHatchLoopRecord& loop, std::vector<HatchPolyline>& edges) {
    if (!std::all_of(loop.edges.begin(), loop.edges.end(), std::mem_fn(&KyDbHatchEdge::isKnown))) return {};
    HatchPolyline ring;
    bool endsWithLine = false;
    sampler_.sample(loop, [&](HatchSampler::Run run, bool isCurve) {
      edges.emplace_back(run.begin(), run.end());
      // A line adds just its start, as its end is expected to come as the start of the next edge;
      // a curve adds all its points. Line A-B, curve B-C and line C-A give A, B to C, C, and the A
      // pushed after the loop.
      ring.insert(ring.end(), run.begin(), isCurve ? run.end() : run.begin() + 1);
      box.add(run.back());
      endsWithLine = !isCurve;
    });
    if (endsWithLine) ring.push_back(edges.back().back());
    return ring;
  }

  // The ends of curves are computed, and a pattern line would slip through the least gap between two of them.
  void addJoined(std::vector<HatchPolyline>& edges) {
    for (size_t i = 0; i < edges.size(); ++i) {
      // The remainder ties the last edge to the first. Gaps wider than the tolerance stay open.
      const KyGePoint2d& next = edges[(i + 1) % edges.size()].front();
      if (edges[i].back().isEqualTo(next, KyGeContext::gLowTol)) edges[i].back() = next;
    }
    std::move(edges.begin(), edges.end(), std::back_inserter(pieces));
  }

  HatchSampler& sampler_;
};

void explodeFill(const Tessellation& boundary, const KyGeMatrix2d& toWorld, QvNewEntities& entities) {
  for (const KyDbHatchTessLoop& loop : boundary.loops) {
    auto* polyline = new KyDbPolyline;
    for (const KyGePoint2d& point : loop.points) polyline->addVertexAt(toWorld * point);
    polyline->setClosed(true);
    entities.append(polyline);
  }
}

void explodePattern(const KyDbHatchImp& hatch, const Tessellation& boundary, const KyGeMatrix2d& toWorld,
                    QvNewEntities& entities, HatchExplodeLimits& limits) {
  std::vector<HatchLineSeg2d> segments;
  const KgeBox2d& box = boundary.box;
  generateHatchPatternLines(boundary.loops, boundary.pieces, boundary.textBoxes, box.min.x, box.min.y,
                            box.max.x, box.max.y, hatch.patternLines, segments, nullptr, false, 0, &limits);
  entities.setPhysicalLength(static_cast<int32_t>(segments.size()));
  for (const auto& [start, end] : segments) {
    entities.append(new KyDbLine((toWorld * KyGePoint2d(start.x, start.y)).Point3d(),
                                 (toWorld * KyGePoint2d(end.x, end.y)).Point3d()));
  }
}

}  // namespace

Kyad::ErrorStatus KyDbHatch::explode(QvNewEntities& entities) const {
  // Ready-made drawing data comes first. If it yields entities, the test below ends the work.
  if (!isSolid()) explodeForODDrawingEntity(entities, nullptr, false, true);
  const KyDbHatchImp& hatch = data();
  QvDocArx* document = Qv::ActiveArxDoc();
  QvDisplayHandle* display = document ? displayToZoom(*document) : nullptr;
  if (!entities.isEmpty() || !display) return Kyad::eOk;
  // A material object passes only if its pattern is solid, unlike in `drawHatch`, which fills any.
  if (!hatch.isFilled() && (hatch.objectType == kMaterialObject || hatch.patternLines.empty()))
    return Kyad::eOk;

  const GraphUnitOpt view(*display, false);
  HatchSampler sampler(view);
  const Tessellation boundary(hatch, sampler);
  const KyGeMatrix2d toWorld = hatch.tilt().convertToLocalXYPlane();
  HatchExplodeLimits limits;
  if (hatch.isFilled()) {
    // When the sampler has run out, the rings that were finished are still given. A pattern isn't
    // attempted then, since lines cut to an incomplete boundary would run through the places of
    // the lost loops.
    explodeFill(boundary, toWorld, entities);
  } else if (!sampler.isSpent()) {
    explodePattern(hatch, boundary, toWorld, entities, limits);
  }
  if (sampler.isSpent() || limits.budget.isSpent() || limits.isCutShort)
    hatch.report("too dense to be exploded whole");
  return Kyad::eOk;
}
