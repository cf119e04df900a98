/*
 * Draws entities through a block reference and compares the picture with two others: the pieces
 * left after the reference is exploded, and the same entities merged into an empty drawing by the
 * matrix of the reference. Drawn turns a display into plain lines and triangles and tells how two
 * of them differ. Placement describes how a reference is set, possibly with another one nested in
 * it, and the fixture's check() runs an entity through the placements. The tests after that give
 * it the kinds of entities one by one, and the last ones cover colours, dimension texts, proxies
 * and clips by themselves.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <set>

#include "database/objects/tessellated_data.h"
#include "dimension/kinds/linear.h"
#include "dimension/kinds/radial.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/ray.h"
#include "entities/curves/spline.h"
#include "entities/curves/xline.h"
#include "entities/hatches/hatch.h"
#include "entities/texts/mtext.h"
#include "files/mixed_drawing.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"
#include "text/test_fonts.h"

// What is taken out of a reference, or merged by the same matrix, is drawn where the reference showed it.
namespace {

// All that a display draws, as lines and triangles.
struct Drawn {
  using Line = std::array<KyGePoint2d, 2>;
  using Triangle = std::array<KyGePoint2d, 3>;
  std::vector<Line> lines;
  std::vector<Triangle> triangles;
  double area = 0;

  // Copies all it needs out of the display, so the drawing may be changed afterwards and the
  // pictures still be compared.
  Drawn(QvDisplayHandle& display, const QvRect& window) {
    for (const ShownUnit& unit : shownUnits(display)) {
      for (const ShownPart& part : unit.parts) add(display.viewData, part, window);
      for (const Triangle& triangle : unit.triangles()) triangles.push_back(triangle);
      area += unit.filledArea();
    }
  }

  // Empty when all of this lies near the other's, and the other way round.
  std::string differenceFrom(const Drawn& other, double near) const {
    // Two empty pictures would agree on everything, so a picture with nothing in it counts as a
    // failure.
    if (lines.empty() && triangles.empty()) return "nothing is drawn";
    // The first round finds what this one has too much, the second what it lacks.
    for (const auto& [one, another] : {std::pair(this, &other), {&other, this}}) {
      for (const Line& line : one->lines) {
        // Points are compared and not whole lines, so the same stroke may be cut into other pieces
        // in the other picture.
        for (const double part : {0.0, 0.4, 1.0}) {
          const KyGePoint2d point = line[0] + (line[1] - line[0]) * part;
          const double distance = another->distanceTo(point);
          // Written as a negation so that a distance that is not a number fails too.
          if (!(distance < near))
            return (one == this ? "too much at " : "too little at ") + testing::PrintToString(point.x) + ' ' +
                   testing::PrintToString(point.y) + ", off by " + testing::PrintToString(distance);
        }
      }
      for (const Triangle& t : one->triangles) {
        // A triangle passes when its middle is filled in the other picture, however that one is
        // divided into triangles. The areas below catch what the middles miss.
        const KyGePoint2d middle((t[0].x + t[1].x + t[2].x) / 3, (t[0].y + t[1].y + t[2].y) / 3);
        if (!another->fills(middle, near)) return "not filled alike";
      }
    }
    // The tolerance grows with the area: for an area of 10 it is 0.02 * 11 = 0.22.
    return std::abs(area - other.area) <= near * (1 + area) ? "" : "not filled alike: another area";
  }

 private:
  void add(const QvViewData& view, const ShownPart& part, const QvRect& window) {
    // The constructor takes the triangles from the unit as a whole.
    if (part.kind == ShownPart::kTriangles) return;
    std::vector<KyGePoint2d> run = part.vertices;
    if (part.kind == ShownPart::kEndless) {
      const KyGeMatrix2d toDrawing = view.getSmallCoordinatesToDoc().convertToLocalXYPlane();
      // Rays and construction lines have no end to compare, so they are cut to the window, and
      // both pictures must use the same one. One that misses the window adds nothing.
      run.resize(2);
      if (!static_cast<const QvVBOV3F_XLINE*>(part.container)->cutTo(window, &toDrawing, run[0], run[1]))
        return;
    } else if (const auto* arc = dynamic_cast<const QvVBOV3F_ARC*>(part.container)) {
      // An arc is compared by chords made from its own data, not by the vertices of the part. They
      // have to go through SToD to get into the coordinates of the drawing.
      run.clear();
      appendChords(arc->arc(), 2, QvChords::kPlain, run);
      for (KyGePoint2d& point : run) point = view.SToD(point).convertXYPlanar2d();
    } else if (part.kind == ShownPart::kSegments) {
      // The indices come in pairs, each a separate line.
      for (size_t i = 0; i + 1 < part.indices.size(); i += 2)
        lines.push_back({run[part.indices[i]], run[part.indices[i + 1]]});
      return;
    } else if (part.kind == ShownPart::kPoints) {
      // A point becomes a line of no length, which distanceTo can handle.
      for (const KyGePoint2d& point : run) lines.push_back({point, point});
      return;
    } else {
      run.push_back(run.front());  // an image
    }
    for (size_t i = 1; i < run.size(); ++i) lines.push_back({run[i - 1], run[i]});
  }

  double distanceTo(const KyGePoint2d& point) const {
    double nearest = HUGE_VAL;
    for (const auto& [start, end] : lines) {
      const KyGeVector2d along = end - start;
      // A line of no length would divide by zero, so its start is taken as the nearest point.
      const double length = along.lengthSqrd(),
                   part = length > 0 ? (point - start).dotProduct(along) / length : 0;
      nearest = std::min(nearest, point.distanceTo(start + along * std::clamp(part, 0.0, 1.0)));
    }
    return nearest;
  }

  bool fills(const KyGePoint2d& point, double near) const {
    return std::ranges::any_of(triangles, [&](const Triangle& t) {
      // Mirrored triangles run clockwise. The sign makes the inside positive for both directions.
      const double turn = (t[1] - t[0]).crossProduct(t[2] - t[0]) < 0 ? -1 : 1;
      for (int i = 0; i < 3; ++i) {
        const KyGeVector2d side = t[(i + 1) % 3] - t[i];
        // The cross product is the distance from the side times the length of the side, so the
        // tolerance is multiplied by that length too.
        if (turn * side.crossProduct(point - t[i]) < -near * side.length()) return false;
      }
      return true;
    });
  }
};

// How a block reference is set: its position, scale, rotation and the direction it faces, given by
// up. With inner set, the block is first placed by that one inside another block. The pointer
// isn't owned, so what it points to has to live as long.
struct Placement {
  const char* name;
  KyGePoint2d position;
  KyGeScale3d factors;
  double rotation = 0;
  double up = 1;
  const Placement* inner = nullptr;

  // Asks a real block reference for its transform, so the merged drawing is moved by the same
  // matrix that the reference uses. In the product the inner matrix works first and the outer one
  // after it.
  KyGeMatrix3d matrix() const {
    KyDbBlockReference reference(position, {});
    apply(reference);
    const KyGeMatrix3d own = reference.blockTransform(false);
    return inner ? kgeMatrixProduct3d(own, inner->matrix()) : own;
  }
  // Sets all but the position, which the reference is given when it is made.
  void apply(KyDbBlockReference& reference) const {
    reference.setScaleFactors(factors);
    reference.setRotation(rotation);
    reference.setNormal({0, 0, up});
  }
  // Signs don't matter here: 0.5 and -0.5 are even, 2 and 1 aren't. A nested placement is even
  // only if both are.
  bool isEven() const { return std::abs(factors.sx) == std::abs(factors.sy) && (!inner || inner->isEven()); }
};

// These two stand apart because the nested placements below point to them.
const Placement kTurned{"turned", {20, 5}, {1, 1, 1}, 0.7}, kMirrored{"mirrored in x", {30, -20}, {-1, 1, 1}};
const Placement kPlacements[] = {
    {"moved", {30, -20}, {}},
    kTurned,
    {"scaled", {30, 10}, {2.5, 2.5, 2.5}},
    kMirrored,
    {"mirrored in y, turned, halved", {5, 9}, {0.5, -0.5, 1}, 2.2},
    {"from below", {30, -20}, {1, 1, 1}, 0.4, -1},
    {"nested", {-10, 3}, {2, -2, 1}, 1.9, 1, &kTurned},
    {"nested mirrored", {-10, 3}, {2, -2, 1}, 1.2, 1, &kMirrored},
    {"far off", {5e5, 5e6}, {1.5, 1.5, 1}, 0.3},
    {"stretched", {3, 4}, {2, 1, 1}},
    {"stretched, mirrored and turned", {3, 4}, {-1, 2.5, 1}, 0.8},
};

class Placing : public testing::Test, protected TestFonts {
 protected:
  static void SetUpTestSuite() { installEntityGeometry(); }

  using Add = std::function<void(ShownDrawing&, KyDbObjectId block, double up)>;

  // Wraps a maker of entities that need nothing from their drawing. It is called anew for each
  // drawing, since an entity can belong to one only.
  template <class Make>
  static Add made(Make make) {
    return [make](ShownDrawing& shown, KyDbObjectId block, double up) {
      KyDbEntity* entity = make();
      entity->setNormal({0, 0, up});
      shown.add(entity, block);
    };
  }
  // Adds an entity to the drawing but to no block, so that it shows only through another entity
  // that lists it.
  template <class Make>
  static KyDbObjectId loose(KyDbDatabase& drawing, Make make) {
    KyDbEntity* entity = make();
    drawing.addKyDbObject(entity);
    entity->close();
    return entity->objectId();
  }

  // The window reaches 90 to each side of the placement. All pictures of one placement therefore
  // have the same view, and endless lines are cut at the same places.
  static Drawn drawn(ShownDrawing& shown, const Placement& placement) {
    const KyGePoint2d at = placement.position;
    const QvRect window{at.x - 90, at.y - 90, at.x + 90, at.y + 90};
    bool changed = false;
    shown.display().viewData.ZoomW(window.min(), window.max(), changed);
    Qv::Regen(shown.document.KyApDoc());
    return {shown.display(), window};
  }

  // For a nested placement the inner reference is put into a block of its own, and the outer one
  // then shows that block. Returns the outer reference.
  static KyDbObjectId show(ShownDrawing& shown, const Placement& placement, KyDbObjectId block,
                           KyDbObjectId in = {}) {
    if (placement.inner) {
      const KyDbObjectId between = shown.addBlock("between");
      show(shown, *placement.inner, block, between);
      block = between;
    }
    const KyDbObjectId id = shown.addReference(block, placement.position, in);
    placement.apply(*shown.edit<KyDbBlockReference>(id));
    return id;
  }

  // Goes on until no reference is left, so nested placements come down to plain entities. The
  // reference is erased once its pieces exist, or both would be drawn.
  static void explodeAll(ShownDrawing& shown, KyDbObjectId reference) {
    KyArray<KyDbObjectId> pieces;
    EXPECT_EQ(shown.edit<KyDbBlockReference>(reference)->addExplode(pieces), Kyad::eOk);
    shown.edit(reference)->erase();
    for (const KyDbObjectId piece : pieces) {
      if (peekAs<KyDbBlockReference>(piece)) explodeAll(shown, piece);
    }
  }

  // Some kinds can't be stretched, some keep too few digits to be exact far off, and some stay readable when
  // they are mirrored.
  enum Where { kAnywhere, kWhereEven, kWhereNear, kWhereReadable };
  // Runs one kind of entity through the placements, facing up and facing down, and leaves out
  // those that where rules out. The entity is made twice for each: in a block for the reference,
  // and directly in a drawing that is merged.
  static void check(const char* name, const Add& add, Where where = kAnywhere) {
    constexpr double near = 0.02;
    for (const double up : {1.0, -1.0}) {
      for (const Placement& placement : kPlacements) {
        if (where == kWhereEven && !placement.isEven()) continue;
        // Leaves out just the placement that is far off.
        if (where == kWhereNear && placement.position.x > 1e5) continue;
        // Asks for even scaling as well. The matrix tells about mirroring because two mirrored
        // levels cancel each other out.
        if (where == kWhereReadable && (!placement.isEven() || kgeMirrorsPlane(placement.matrix()))) continue;
        SCOPED_TRACE(std::string(name) + (up < 0 ? " facing down, " : ", ") + placement.name);
        ShownDrawing shown;
        const KyDbObjectId block = shown.addBlock("block");
        add(shown, block, up);
        const KyDbObjectId reference = show(shown, placement, block);
        // This has to be drawn first, since exploding changes the same drawing.
        const Drawn whole = drawn(shown, placement);
        explodeAll(shown, reference);
        EXPECT_EQ(drawn(shown, placement).differenceFrom(whole, near), "") << "pieces";

        // Here the entity lies in its drawing without any block or reference, and the matrix alone
        // has to bring it to the right place.
        ShownDrawing source, merged;
        add(source, {}, up);
        const KyGeMatrix3d matrix = placement.matrix();
        ASSERT_EQ(merged.drawing.Marge(&source.drawing, &matrix, nullptr), Kyad::eOk);
        EXPECT_EQ(drawn(merged, placement).differenceFrom(whole, near), "") << "merged";
      }
    }
  }
};

TEST_F(Placing, Curves) {
  check("line", made([] { return new KyDbLine({1, 2, 0}, {5, 3, 0}); }));
  // Stretched circles and arcs would become ellipses, so these two are only scaled evenly. Lines,
  // ellipses and splines keep their kind.
  check("circle", made([] { return new KyDbCircle({4, 1}, 3); }), kWhereEven);
  check("arc", made([] { return new KyDbArc(KyGePoint3d{4, 1, 0}, 3, 0.3, 2); }), kWhereEven);
  check("ellipse", made([] {
          return new KyDbEllipse({4, 1, 0}, KyGeVector3d::kZAxis, {3, 1, 0}, 0.4, 0.3, 4);
        }));
  check("spline", made([] {
          QvPointArray points;
          for (const KyGePoint3d& point : {KyGePoint3d{0, 0, 0}, {1, 5, 0}, {2, 0, 0}, {3, 5, 0}, {6, 0, 0}})
            points.append(point);
          auto* spline = new KyDbSpline;
          spline->setFitData(points, 3, 0, {}, {}, false, false);
          return spline;
        }));
  check("ray", made([] {
          auto* ray = new KyDbRay;
          ray->setBasePoint({1, 1, 0});
          ray->setUnitDir({0.8, -0.6, 0});
          return ray;
        }));
  check("construction line", made([] {
          auto* line = new KyDbXline;
          line->setBasePoint({1, 1, 0});
          line->setUnitDir({0.6, 0.8, 0});
          return line;
        }));
}

TEST_F(Placing, Polylines) {
  // The bulged ones have arcs, which is why they are kept from stretching below.
  for (const auto& [name, bulge, width] : {std::tuple("polyline", 0.0, 0.0),
                                           {"bulged polyline", 0.6, 0.0},
                                           {"wide polyline", 0.0, 0.5},
                                           {"wide bulged polyline", 0.4, 0.5}}) {
    check(name, made([bulge = bulge, width = width] {
            auto* polyline = ShownDrawing::newPolyline({{0, 0}, {6, 0}, {6, 4}, {1, 7}}, width, bulge);
            polyline->setClosed(true);
            return polyline;
          }),
          bulge != 0 ? kWhereEven : kAnywhere);
  }
}

TEST_F(Placing, Figures) {
  check("point", made([] { return new KyDbPoint({2, 3, 0}); }));
  // The outline of a solid runs through its corners in the order 1, 2, 4, 3: here (0, 0), (4, 0),
  // (5, 4) and (1, 3).
  check("solid", made([] { return new KyDbSolid({0, 0, 0}, {4, 0, 0}, {1, 3, 0}, {5, 4, 0}); }));
  check("trace", made([] { return new KyDbTrace({0, 0, 0}, {4, 0, 0}, {1, 3, 0}, {5, 4, 0}); }));
  check("region", made([] {
          auto* region = new KyDbQvRegion;
          region->addContour({{0, 0, 0}, {4, 0, 0}, {1, 3, 0}});
          return region;
        }));
  check("wipeout", made([] {
          auto* wipeout = new KyDbWipeout;
          wipeout->setVertices({{0, 0, 0}, {4, 0, 0}, {1, 3, 0}});
          return wipeout;
        }));
  // An image needs a definition in the dictionary of its own drawing, so it can't come from
  // made(), which doesn't know the drawing.
  check("image", [](ShownDrawing& shown, KyDbObjectId block, double up) {
    auto* image = new KyDbRasterImage;
    image->setOrientation({1, 1, 0}, {8, 1, 0}, {-0.5, 4, 0});
    image->setImageDefId(setAt(qvImageDictionary(shown.drawing, true), "a", new KyDbRasterImageDef));
    image->setNormal({0, 0, up});
    shown.add(image, block);
  });
}

TEST_F(Placing, Hatches) {
  const auto hatch = [](bool isSolid) {
    auto* made = new KyDbHatch;
    made->setPattern(KyDbHatch::kPreDefined, isSolid ? "SOLID" : "lines");
    if (!isSolid) made->addPatternDefinition(0.3, 0.1, 0.2, -0.3, 0.9, {1.5, -0.5});
    return made;
  };
  for (const bool isSolid : {true, false}) {
    // The maker refers to variables of the loop. That works because check() is done with it before
    // it returns.
    check(isSolid ? "solid hatch" : "hatch", made([&] {
            KyDbHatch* made = hatch(isSolid);
            made->appendLoop(QvCodeHatch::kLoopExternal, {{0, 0}, {6, 0}, {5, 5}}, {0, 0.5, 0});
            return made;
          }),
          isSolid ? kAnywhere : kWhereNear);
    check(isSolid ? "solid hatch with edges" : "hatch with edges", made([&] {
            KyDbHatch* made = hatch(isSolid);
            // The line runs from (0, 0) to (6, 0) and the half circle around (3, 0) back again, so
            // the two edges close the loop.
            made->appendLoop(
                QvCodeHatch::kLoopExternal,
                {new KyGeLineSeg2d({0, 0}, {6, 0}), new KyGeCircArc2d({3, 0}, 3, 0, kgeTurn / 2)},
                {KyDbHatchEdge::kLine, KyDbHatchEdge::kCircularArc});
            return made;
          }),
          isSolid ? kAnywhere : kWhereNear);
  }
}

TEST_F(Placing, Texts) {
  const struct {
    const char* name;
    int horizontal, vertical;
    bool isBackward, isUpsideDown;
    double rotation;
  } rows[] = {{"text", 0, 0, false, false, 0},
              {"turned text", 0, 0, false, false, 0.5},
              {"new text", 0, 1, false, false, 0},
              {"centred text", 1, 2, false, false, 0},
              {"right text, backward", 2, 3, true, false, 0.3},
              {"fit text, upside down", 5, 0, false, true, 0}};
  for (const auto& row : rows) {
    check(row.name, made([&row] {
            auto* text = new KyDbText({1, 1, 0}, "LABEL", {}, 2);
            text->setHorizontalMode(static_cast<KyDb::TextHorzMode>(row.horizontal));
            text->setVerticalMode(static_cast<KyDb::TextVertMode>(row.vertical));
            // Fit text is spread between its position and this point, (1, 1) and (7, 2). For
            // centred and right text the point is where it is aligned.
            text->setAlignmentPoint({7, 2, 0});
            text->setRotation(row.rotation);
            text->mirrorInX(row.isBackward);
            text->mirrorInY(row.isUpsideDown);
            return text;
          }),
          kWhereEven);
  }
  // The codes change the height, start a new paragraph, indent by 6 and stack a fraction, so that
  // pieces with different heights and positions are compared.
  for (const char* contents : {"one", "{\\H2;HELLO}\\Ptwo", "\\pl6;in", "a\\S1/2;b"}) {
    check(contents, made([contents] {
            auto* text = new KyDbMText;
            text->setLocation({1, 1, 0});
            text->setContents(contents);
            text->setTextHeight(1);
            text->setWidth(20);
            return text;
          }),
          kWhereReadable);
  }
}

// Only scaled evenly, because a stretched dimension measures anew and then shows another number. A
// test below covers that.
TEST_F(Placing, Dimensions) {
  check("aligned dimension", made([] {
          return new KyDbAlignedDimension({0, 0, 0}, {9, 3, 0}, {4, 5, 0});
        }),
        kWhereEven);
  check("rotated dimension", made([] {
          return new KyDbRotatedDimension(0.2, {0, 0, 0}, {9, 3, 0}, {4, 9, 0});
        }),
        kWhereEven);
  check("radial dimension", made([] {
          return new KyDbRadialDimension({0, 0, 0}, {9, 3, 0}, 1);
        }),
        kWhereEven);
}

TEST_F(Placing, WhatIsShownByOthers) {
  const auto bow = [] { return ShownDrawing::newPolyline({{0, 0}, {6, 0}}, 0.5, 0.5); };
  // The proxy draws what its list names: a loose polyline and a loose reference to a third block.
  // Exploding must reach both. The direction isn't used here, so the runs facing down draw the
  // same as those facing up.
  check(
      "proxy",
      [&](ShownDrawing& shown, KyDbObjectId block, double) {
        const KyDbObjectId inner = shown.addBlock("inner");
        shown.addLine({1, 1}, {2, 5}, inner);
        const KyDbObjectId reference = loose(shown.drawing, [&] {
          return new KyDbBlockReference({2, 2, 0}, inner);
        });
        shown.edit(shown.add(new KyDbProxyEntity, block))
            ->SetInnerListId({loose(shown.drawing, bow), reference});
      },
      kWhereEven);
  // This one has no list, only a finished triangle and a line, so its picture itself has to be
  // moved.
  check("proxy with nothing but drawing data", made([] {
          auto* proxy = new KyDbProxyEntity;
          proxy->internalSetOpenGLData(new QvTessellatedData::Pieces{
              {{{0, 0, 0}, {4, 0, 0}, {4, 1, 0}}, {0, 1, 2}, {{0, 3, 0}, {5, 4, 0}}}});
          return proxy;
        }));
  check(
      "custom entity",
      [&](ShownDrawing& shown, KyDbObjectId block, double) {
        shown.edit(shown.add(new KyDbCustomEntity, block))->SetInnerListId({loose(shown.drawing, bow)});
      },
      kWhereEven);
  check(
      "multiline",
      [&](ShownDrawing& shown, KyDbObjectId block, double) {
        // The multiline is in the drawing before its proxy is created, and the proxy then gets the
        // polyline to show.
        const KyDbObjectId line = shown.add(new KyDbMline, block);
        const KyDbObjectId proxy = shown.edit<KyDbMline>(line)->getKyDbMlineImp()->CreateProxyEntity();
        shown.edit(proxy)->SetInnerListId({loose(shown.drawing, bow)});
      },
      kWhereEven);
}

TEST_F(Placing, ReferencesWithAttributes) {
  check(
      "reference",
      [](ShownDrawing& shown, KyDbObjectId block, double up) {
        const KyDbObjectId inner = shown.addBlock("inner");
        shown.addLine({1, 1}, {2, 5}, inner);
        const KyDbObjectId id = shown.addReference(inner, {2, 3}, block);
        const auto reference = shown.edit<KyDbBlockReference>(id);
        // The inner reference is mirrored and stretched itself, which its line can bear.
        // kWhereEven concerns the outer placement only.
        reference->setScaleFactors({1, -2, 1});
        reference->setNormal({0, 0, up});
        const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute({1, 1, 0}, "7", "NO"));
        // Made visible explicitly, so that the attribute belongs to the picture that is compared.
        attribute->setInvisible(false);
        reference->appendAttribute(attribute.object());
      },
      kWhereEven);
}

// Colour 0 means that an entity takes the colour of the reference that shows it, here 1, red.
// Pieces without a reference need that colour as their own.
TEST_F(Placing, PiecesShowTheColourOfTheReferenceWhereTheyHaveNone) {
  ShownDrawing shown;
  const KyDbObjectId block = shown.addBlock("block"), reference = shown.addReference(block);
  shown.edit(reference)->setColorIndex(1);
  const auto newLine = [] {
    auto* line = new KyDbLine({0, 0, 0}, {5, 3, 0});
    line->setColorIndex(0);
    return line;
  };
  shown.add(newLine(), block);
  auto* text = new KyDbMText;
  // The green part has its own colour inside the text and must keep it.
  text->setContents("own {\\C3;green}");
  text->setColorIndex(0);
  shown.add(text, block);
  shown.edit(shown.add(new KyDbProxyEntity, block))->SetInnerListId({loose(shown.drawing, newLine)});
  const KyDbObjectPointerBase<KyDbAttribute> attribute(new KyDbAttribute({1, 1, 0}, "7", "NO"));
  attribute->setInvisible(false);
  attribute->setColorIndex(0);
  shown.edit<KyDbBlockReference>(reference)->appendAttribute(attribute.object());

  const auto colors = [&shown] {
    // A multiset also counts how often each colour occurs, so a unit that is lost or doubled shows
    // up as well.
    std::multiset<uint32_t> all;
    for (const ShownUnit& unit : shownUnits(shown.display())) all.insert(unit.rgb());
    return all;
  };
  const std::multiset<uint32_t> before = colors();
  // Makes sure that the reference passes its red on to begin with. Otherwise the comparison after
  // exploding would prove little.
  EXPECT_EQ(before.count(0xFF0000) + before.count(0x00FF00), before.size());
  explodeAll(shown, reference);
  EXPECT_EQ(colors(), before);
}

// The dimension measures 9 at first and 10 after the change. Scaled evenly by 2 its piece still
// reads 10, as in the block, but stretched by 2 in x alone it reads 20.
TEST_F(Placing, ADimensionReadsAsInItsBlockUnlessItIsStretched) {
  const struct {
    KyGeScale3d factors;
    bool looksFirst;
    const char* number;
  } rows[] = {
      {{2, 2, 2}, false, "10"}, {{2, 2, 2}, true, "10"}, {{2, 1, 1}, false, "20"}, {{2, 1, 1}, true, "20"}};
  for (const auto& row : rows) {
    ShownDrawing shown;
    const KyDbObjectId block = shown.addBlock("block"),
                       dimension =
                           shown.add(new KyDbAlignedDimension({0, 0, 0}, {9, 0, 0}, {4, 5, 0}), block),
                       reference = shown.addReference(block);
    shown.edit<KyDbBlockReference>(reference)->setScaleFactors(row.factors);
    // A look before the change and one after it leave a picture made from the 9 behind. The rows
    // without them go straight from the change to exploding.
    if (row.looksFirst) shown.display();
    shown.edit<KyDbAlignedDimension>(dimension)->setXLine2Point({10, 0, 0});
    if (row.looksFirst) shown.display();
    KyArray<KyDbObjectId> pieces;
    shown.edit<KyDbBlockReference>(reference)->addExplode(pieces);
    shown.display();
    std::string text;
    // The text is read from the block that holds the picture of the dimension, after the display
    // has been asked for once more.
    for (const KyDbEntity* each : entitiesOf(shown.drawing, peekAs<KyDbDimension>(pieces[0])->dimBlockId())) {
      if (const auto* part = KyDbMText::cast(each)) text = part->contents();
    }
    EXPECT_NE(text.find(row.number), std::string::npos) << text;
  }
}

// Ten turns of one radian about the start must end where a single turn of ten does. With
// coordinates of 5e6, small errors in each step would otherwise add up to more than the 1e-4
// allowed.
TEST_F(Placing, TheTurnedPictureOfADimensionStaysAtItsPointsFarOff) {
  ShownDrawing shown;
  const KyGePoint3d start(5e5, 5e6, 0), end(5e5 + 9, 5e6 + 2, 0);
  const KyDbObjectId id = shown.add(new KyDbAlignedDimension(start, end, end));
  shown.display();
  for (int turn = 0; turn < 10; ++turn)
    shown.edit(id)->transformBy(KyGeMatrix3d::rotation(1, KyGeVector3d::kZAxis, start));
  const KyGePoint3d turned = KyGeMatrix3d::rotation(10, KyGeVector3d::kZAxis, start) * end;
  EXPECT_LT((peekAs<KyDbDimension>(id)->blockTransform() * end).distanceTo(turned), 1e-4);
}

// The proxy has neither a list nor triangles, only a line at y = 3. Mirrored at the x axis it has
// to be found at y = -3.
TEST_F(Placing, AProxyKeepsTheOnlyPictureItHas) {
  ShownDrawing shown;
  auto* proxy = new KyDbProxyEntity;
  proxy->internalSetOpenGLData(new QvTessellatedData::Pieces{{{}, {}, {{0, 3, 0}, {5, 3, 0}}}});
  const KyDbObjectId id = shown.add(proxy);
  shown.edit(id)->setColorIndex(1);
  EXPECT_EQ(shown.at({4, 3}), Ids{id});
  shown.edit(id)->Mirror({0, 0, 0}, {1, 0, 0});
  EXPECT_EQ(shown.at({4, -3}), Ids{id});
}

// The half turn puts the lines at x = -1, -20 and -50, pointing down. Bit 1 of the counter clips
// the nested reference and bit 2 the outer one. In each case only the first line may be seen after
// exploding.
TEST_F(Placing, WhatAClipHidStaysHidden) {
  // The narrow clip is a rectangle given by two opposite corners and leaves only the line at 1.
  // The wide one is a polygon that also lets the line at 20 through where it is tested: at x = 20
  // it reaches up to 4.67, above the 3 of the test point.
  const KyArray<KyGePoint2d> wide{{0, 0}, {30, 0}, {30, 10}, {15, 2}, {0, 10}}, narrow{{10, 10}, {-10, -10}};
  for (int clipped = 1; clipped < 4; ++clipped) {
    ShownDrawing shown;
    const KyDbObjectId inner = shown.addBlock("inner"), outer = shown.addBlock("outer");
    for (const double x : {1.0, 20.0, 50.0}) shown.addLine({x, 0}, {x, 5}, inner);
    const KyDbObjectId nested = shown.addReference(inner, {}, outer), reference = shown.addReference(outer);
    shown.edit<KyDbBlockReference>(nested)->setRotation(kgeTurn / 2);
    // With both clipped, the nested one hides the line at 50 and only the outer one the line at
    // 20. So the piece has to keep its own clip and take over that of the exploded reference.
    if (clipped & 1) shown.clip(nested, clipped == 3 ? wide : narrow);
    if (clipped & 2) shown.clip(reference, narrow);
    KyArray<KyDbObjectId> pieces;
    const KyDbObjectId space = shown.drawing.modelSpace();
    // Takes apart the outer reference only, so the first piece is still a reference to the inner
    // block.
    ASSERT_EQ(peekAs<KyDbBlockReference>(reference)->explodeInto(space, true, pieces), Kyad::eOk);
    shown.edit(reference)->erase();
    EXPECT_EQ(shown.at({-1, -3}), Ids{pieces[0]}) << clipped;
    EXPECT_EQ(shown.at({-20, -3}), Ids{}) << clipped;
    EXPECT_EQ(shown.at({-50, -3}), Ids{}) << clipped;
  }
}

}  // namespace
