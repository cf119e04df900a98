/*
 * Checks what each curve entity sends to the drawing interface when asked to draw itself. Notes
 * plays both the draw context and its geometry, so a call made through geometry() lands in the
 * same object and becomes text. That text piles up until take() empties it, which is why the test
 * takes it once after each entity, before the next one draws.
 */
#include "display/world/world_draw.h"

#include <gtest/gtest.h>

#include <numbers>
#include <sstream>

#include "entities/curves/arc.h"
#include "entities/curves/circle.h"
#include "entities/curves/line.h"
#include "entities/curves/ray.h"
#include "entities/curves/xline.h"

namespace {

// Both operators must stand above Notes: its template finds them by ordinary lookup, as
// argument-dependent lookup doesn't search an unnamed namespace.
std::ostream& operator<<(std::ostream& out, const KyGePoint3d& p) {
  return out << '(' << p.x << ' ' << p.y << ' ' << p.z << ')';
}
std::ostream& operator<<(std::ostream& out, const KyGeVector3d& v) { return out << v.asPoint(); }

// Writes down what is drawn.
class Notes : public KyGiWorldDraw, public KyGiWorldGeometry {
 public:
  KyGiWorldGeometry& geometry() const override { return const_cast<Notes&>(*this); }

  bool line(const KyGePoint3d& start, const KyGePoint3d& end) override { return note("line", start, end); }
  bool xline(const KyGePoint3d& base, const KyGeVector3d& direction, bool isRay) override {
    return note("xline", base, direction, isRay);
  }
  bool circle(const KyGePoint3d& center, double radius, const KyGeVector3d& normal) override {
    return note("circle", center, radius, normal);
  }
  bool Arc(const KyGePoint3d& center, double radius, double start, double end) override {
    return note("arc", center, radius, start, end);
  }
  bool circularArc(const KyGePoint3d& center, double radius, const KyGeVector3d& normal,
                   const KyGeVector3d& start, double sweep) override {
    return note("circular arc", center, radius, normal, start, sweep);
  }

  std::string take() { return std::exchange(text_, {}); }

 private:
  template <class... Value>
  bool note(const char* what, const Value&... values) {
    std::ostringstream out;
    out << what;
    ((out << ' ' << values), ...);
    text_ += out.str();
    // The geometry always answers true, so the false expected for the flat circle comes from the
    // entity itself.
    return true;
  }

  std::string text_;
};

TEST(WorldDraw, EachEntityDrawsItself) {
  KyDbLine line({1, 2, 3}, {4, 5, 6});
  // The first arc passes its angles on as they are, though the end, 1, is below the start, 5. The
  // tilted one is drawn by a start vector and a sweep, 2 - 0 = 2.
  KyDbArc arc(KyGePoint2d(1, 2), 3, 5, 1), tilted(KyGePoint2d(1, 2), 3, 0, 2);
  tilted.setNormal(KyGeVector3d::kXAxis);
  KyDbCircle circle(KyGePoint2d(1, 2), 3), upright({1, 2, 0}, KyGeVector3d::kXAxis, 3);
  KyDbRay ray;
  KyDbXline xline;
  const struct {
    KyDbEntity& entity;
    const char* drawing;
    bool answer;
  } cases[] = {
      {line, "line (1 2 3) (4 5 6)", true},
      {arc, "arc (1 2 0) 3 5 1", true},
      {tilted, "circular arc (1 2 0) 3 (1 0 0) (0 1 0) 2", true},
      {circle, "circle (1 2 0) 3 (0 0 1)", false},
      {upright, "", true},
      {ray, "xline (0 0 0) (0 0 0) 1", true},
      {xline, "xline (0 0 0) (1 0 0) 0", true},
  };
  Notes notes;
  for (const auto& c : cases) {
    EXPECT_EQ(c.entity.worldDraw(&notes), c.answer) << c.drawing;
    EXPECT_EQ(notes.take(), c.drawing);
  }
}

}  // namespace
