/*
 * Puts each kind of entity in a block, places the block in several ways and looks at it through
 * tiny squares set on its outermost drawn points. There a viewport must show something, and a clip
 * boundary must leave something to show and one piece to explode. If the box kept for an entity
 * were smaller than what it draws, it would be skipped at such a point. A boundary moved far away
 * must then leave no piece, so keeping everything does not pass either.
 */
#include <functional>
#include <numbers>

#include "database/drawing/variable_access.h"
#include "database/objects/image_definition.h"
#include "dimension/kinds/linear.h"
#include "entities/curves/arc.h"
#include "entities/curves/ellipse.h"
#include "entities/curves/intersection.h"
#include "entities/curves/spline.h"
#include "entities/curves/xline.h"
#include "entities/extensions/custom_entity.h"
#include "entities/extensions/proxy_entity.h"
#include "entities/figures/point.h"
#include "entities/hatches/hatch.h"
#include "entities/pictures/raster_image.h"
#include "entities/texts/attribute.h"
#include "entities/texts/mtext.h"
#include "files/drawings.h"
#include "support/sheets.h"
#include "support/shown_drawing.h"
#include "support/shown_units.h"

// What lies in view is shown and becomes a piece, however little of it reaches there.

namespace {

KyDbSpline* newSpline(const KyArray<KyGePoint3d>& through) {
  auto* spline = new KyDbSpline;
  spline->setFitData(through, 3, 0, {}, {});
  return spline;
}

class WholeBox : public testing::Test, protected ShownDrawing {
 protected:
  using Fill = std::function<void(KyDbObjectId block)>;

  static KyDbText* newText(KyDb::TextHorzMode horizontal, KyDb::TextVertMode vertical, double rotation) {
    auto* text = new KyDbText({2, 1, 0}, "A TEXT THAT GOES ON AND ON", {}, 3, rotation);
    text->setHorizontalMode(horizontal);
    text->setVerticalMode(vertical);
    text->setAlignmentPoint({2, 1, 0});
    return text;
  }
  static KyDbMText* newMText(const char* contents, double rotation = 0) {
    auto* text = new KyDbMText;
    text->setLocation({45, 35, 0});
    text->setTextHeight(6);
    text->setWidth(60);
    text->setRotation(rotation);
    text->setContents(contents);
    return text;
  }
  // The reversed normal turns the entity's own plane over, so it is drawn mirrored and its box
  // must be worked out from there.
  void addFromBelow(KyDbEntity* entity, KyDbObjectId block) {
    entity->setNormal({0, 0, -1});
    add(entity, block);
  }
  // The owned entity enters the drawing but is added to no block, so it can be seen through its
  // owner alone. Its id exists once it is in the drawing, which is why that comes first.
  template <class Owner>
  void addOwner(KyDbObjectId block, KyDbEntity* owned) {
    drawing.addKyDbObject(owned);
    owned->close();
    edit(add(new Owner, block))->SetInnerListId({owned->objectId()});
  }
  // As files leave it when its block was erased.
  void addReferenceWithAttribute(KyDbObjectId block) {
    // The reference names no block, so whatever it draws comes from the attribute. That is set
    // visible and put on layer zero for the purpose.
    const KyDbObjectId reference = addReference({}, {3, 3}, block);
    const KyDbObjectPointerBase<KyDbAttribute> attribute(
        new KyDbAttribute({30, 5, 0}, "THE VALUE OF AN ATTRIBUTE", "TAG", drawing.textstyle()));
    attribute->setInvisible(false);
    attribute->setLayer(drawing.zeroLayerId());
    edit<KyDbBlockReference>(reference)->appendAttribute(attribute.object());
  }

  // Fills run when the test calls them, not when this list is built. Each adds one thing to the
  // block it is given, on which the count of a single piece rests.
  const std::vector<std::pair<const char*, Fill>> kinds{
      {"line",
       [this](KyDbObjectId block) {
         addLine({1, 2}, {30, 9}, block);
       }},
      {"arc", [this](KyDbObjectId block) { add(new KyDbArc(KyGePoint2d(3, 4), 9, 5, 2), block); }},
      {"ellipse",
       [this](KyDbObjectId block) {
         add(new KyDbEllipse({5, 5, 0}, KyGeVector3d::kZAxis, {8, 3, 0}, 0.3, 1, 5), block);
       }},
      {"bow",
       [this](KyDbObjectId block) {
         add(newPolyline({{0, 0}, {9, 1}, {4, 6}}, 0, 1.5), block);
       }},
      {"wide corner",
       [this](KyDbObjectId block) {
         // The sides meet at (90, 8) at only about 13 degrees, so the outline of so wide a line
         // can lie well away from its vertices.
         add(newPolyline({{0, 0}, {90, 8}, {0, 20}}, 6), block);
       }},
      {"wide bow",
       [this](KyDbObjectId block) {
         add(newPolyline({{0, 0}, {30, 8}}, 6, -0.7), block);
       }},
      {"spline",
       [this](KyDbObjectId block) {
         // A smooth curve swings past the points it passes through, the more so with a last step
         // of 6 or so after short ones; a box around these points would be too small.
         add(newSpline({{0, 0, 0}, {1, 5, 0}, {2, 0, 0}, {3, 5, 0}, {4, 0, 0}, {9, 5, 0}}), block);
       }},
      {"hatch",
       [this](KyDbObjectId block) {
         auto* hatch = new KyDbHatch;
         auto* edge = new KyGeNurbCurve2d;
         edge->setFitData({{0, 0}, {1, 9}, {2, 1}, {12, -5}, {0, 0}}, {}, {}, KyGeTol(), false, true);
         hatch->appendLoop(1, {edge}, {4});
         hatch->setPattern(KyDbHatch::kPreDefined, "SOLID");
         add(hatch, block);
       }},
      {"text",
       [this](KyDbObjectId block) { add(newText(KyDb::kTextLeft, KyDb::kTextBaseline, 0.3), block); }},
      {"centred text",
       [this](KyDbObjectId block) { add(newText(KyDb::kTextCenter, KyDb::kTextTop, 0), block); }},
      {"paragraph",
       [this](KyDbObjectId block) { add(newMText("A PARAGRAPH OF SOME WORDS WHICH TAKES LINES"), block); }},
      {"underlined", [this](KyDbObjectId block) { add(newMText("\\LWITH A LINE BELOW\\l", 0.5), block); }},
      {"text from below",
       [this](KyDbObjectId block) {
         addFromBelow(newText(KyDb::kTextLeft, KyDb::kTextBaseline, 0.3), block);
       }},
      {"paragraph from below", [this](KyDbObjectId block) { addFromBelow(newMText("SOME WORDS"), block); }},
      {"bow from below",
       [this](KyDbObjectId block) {
         addFromBelow(newPolyline({{0, 0}, {30, 8}}, 6, -0.7), block);
       }},
      {"point",
       [this](KyDbObjectId block) {
         add(new KyDbPoint({3, 3, 0}), block);
       }},
      {"image",
       [this](KyDbObjectId block) {
         // Images share one dictionary in the drawing, so each gets its own key: i1, i2 and so on.
         const KyDbObjectId file = setAt(qvImageDictionary(drawing, true),
                                         QvStringA::format("i%d", ++names_).c_str(), new KyDbRasterImageDef);
         const KyDbObjectId image = add(new KyDbRasterImage, block);
         edit<KyDbRasterImage>(image)->setImageDefId(file);
         edit<KyDbRasterImage>(image)->setOrientation({1, 1, 0}, {20, 5, 0}, {-5, 20, 0});
       }},
      {"dimension",
       [this](KyDbObjectId block) {
         add(new KyDbAlignedDimension({0, 0, 0}, {40, 5, 0}, {20, 20, 0}, nullptr, {}), block);
       }},
      {"custom",
       [this](KyDbObjectId block) {
         addOwner<KyDbCustomEntity>(block,
                                    new KyDbText({2, 1, 0}, "SHOWN BY OTHERS", drawing.textstyle(), 3));
       }},
      {"proxy",
       [this](KyDbObjectId block) {
         addOwner<KyDbProxyEntity>(block, newPolyline({{0, 0}, {30, 8}}, 6, -0.7));
       }},
      {"attribute", [this](KyDbObjectId block) { addReferenceWithAttribute(block); }},
  };
  // Covers a plain placement, a mirrored one, an even scale with a turn, and two uneven scales
  // with a turn, one of them mirrored as well.
  const std::vector<std::pair<KyGeScale3d, double>> placements{
      {{1, 1, 1}, 0}, {{-1, 1, 1}, 0}, {{2, 2, 2}, 0.7}, {{1, -3, 1}, 2}, {{0.5, 1.5, 1}, -1}};
  int names_ = 0;
};

// The pieces belong to the caller, so each is deleted. The array keeps its length, which is still
// the count afterwards.
int countPieces(const KyDbEntity& reference) {
  QvNewEntities pieces;
  reference.explode(pieces);
  for (void* piece : pieces) delete static_cast<KyDbEntity*>(piece);
  return pieces.length();
}

TEST_F(WholeBox, WhatReachesIntoViewIsShownAndExplodes) {
  installEntityGeometry();
  // With these two settings a point is drawn as a cross 5 units in size, so it too has an outline
  // beyond its position.
  KrxDbgUtils::setSysVar("PDMODE", 2, &drawing);
  KrxDbgUtils::setSysVar("PDSIZE", 5.0, &drawing);
  const Sheet sheet = addSheet(drawing, "A");
  const KyDbObjectId viewport = add(newViewport({0, 0}, 10, {0, 0}, 1), sheet.block);
  for (const auto& [kind, fill] : kinds) {
    const KyDbObjectId block = addBlock(kind);
    fill(block);
    for (const auto& [scale, turn] : placements) {
      SCOPED_TRACE(testing::Message()
                   << kind << " by " << scale.sx << ", " << scale.sy << ", turned by " << turn);
      const KyDbObjectId reference = addReference(block, {100, -50});
      edit<KyDbBlockReference>(reference)->setScaleFactors(scale);
      edit<KyDbBlockReference>(reference)->setRotation(turn);
      std::vector<KyGePoint2d> drawn;
      for (const ShownUnit& unit : shownUnits(display())) {
        for (const KyGePoint2d& point : unit.vertices()) drawn.push_back(point);
      }
      // Stops here if nothing is drawn, because the search for the lowest point below dereferences
      // its result and needs at least one.
      ASSERT_FALSE(drawn.empty());
      const QvRect around = QvRect::around(drawn);
      // For a drawing 100 across, the square has sides of 2 and reaches 1 to each side of the
      // point.
      const double size = around.min().distanceTo(around.max()), side = size / 50;
      const KyGeMatrix2d intoBlock =
          peekAs<KyDbBlockReference>(reference)->blockTransform(false).convertToLocalXYPlane().inverse();

      // Finds the drawn point that lies furthest against the given direction: for (1, 0) the
      // leftmost one. The rest of the drawing lies on the side the direction points to, so roughly
      // half the square is empty.
      const auto lowest = [&drawn](const KyGeVector2d& towards) {
        return *std::min_element(drawn.begin(), drawn.end(), [&](const KyGePoint2d& a, const KyGePoint2d& b) {
          return a.asVector().dotProduct(towards) < b.asVector().dotProduct(towards);
        });
      };
      for (const KyGeVector2d& towards : {KyGeVector2d(1, 0), {0, 1}, {-1, 0}, {0, -1}}) {
        const KyGePoint2d far = lowest(towards);
        SCOPED_TRACE(testing::Message() << "at " << far.x << ", " << far.y);
        edit<KyDbViewport>(viewport)->setViewTarget(far.Point3d());
        edit<KyDbViewport>(viewport)->setViewHeight(side);
        variables().SetCurLayoutId(sheet.layout);
        EXPECT_FALSE(shownUnits(display()).empty()) << "through a viewport";
        // Back to the model, since the clipped check and the points gathered for the next
        // placement read the current display.
        variables().SetCurLayoutId(drawing.modelSpaceLayoutId());

        KyArray<KyGePoint2d> boundary;
        // The boundary is given in the block's own coordinates, so the square round the point is
        // taken through the inverse placement. The corners go round in order to form a plain
        // outline.
        for (const KyGeVector2d& corner : {KyGeVector2d(1, 1), {-1, 1}, {-1, -1}, {1, -1}})
          boundary.append(intoBlock * (far + corner * (side / 2)));
        const KyDbObjectId filter = clip(reference, boundary);
        EXPECT_FALSE(shownUnits(display()).empty()) << "clipped";
        EXPECT_EQ(countPieces(*peekAs<KyDbEntity>(reference)), 1);

        // Moves the square outwards by three times the size, away from everything drawn. The
        // direction is turned into the block as a vector, so the insertion point does not shift
        // it.
        for (KyGePoint2d& corner : boundary) corner -= intoBlock * towards * (3 * size);
        clip(reference, boundary);
        EXPECT_EQ(countPieces(*peekAs<KyDbEntity>(reference)), 0) << "far away";
        // Ends the clipping, so the next direction starts with the whole reference.
        edit<KyDbObject>(filter)->erase();
      }
      // One reference at a time stands in the model; otherwise its points would mix with those of
      // the next placement.
      edit(reference)->erase();
    }
  }
}

}  // namespace
