/*
 * Checks how a camera reads a viewport table record: whether the view is 3D, which way is up and
 * which world point lies in the middle. Rows of a table become records through recordOf, and the
 * camera's answers are compared within 1e-9. A second test loads one camera twice and looks at its
 * eye.
 */
#include "view/viewport_record_camera.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using Camera = Qv3d::KyDbViewportRecordCamera;
using std::numbers::pi;

struct View {
  KyGeVector3d direction = KyGeVector3d::kZAxis;
  double twist = 0;
  KyGePoint3d target;
  KyGePoint2d center;
};

// In no drawing, so nobody opens it.
std::unique_ptr<KyDbViewportTableRecord> recordOf(const View& view) {
  auto record = std::make_unique<KyDbViewportTableRecord>();
  record->setViewDirection(view.direction);
  record->setViewTwist(view.twist);
  record->setTarget(view.target);
  record->setCenterPoint(view.center);
  return record;
}

void expectNear(const KyGeVector3d& a, const KyGeVector3d& b) {
  EXPECT_TRUE(a.isEqualTo(b, KyGeTol(1e-9))) << a.x << ", " << a.y << ", " << a.z;
}

TEST(ViewportRecordCamera, SeesWhatTheRecordDescribes) {
  const KyGeVector3d z = KyGeVector3d::kZAxis;
  // In the second row a quarter turn sends the centre (10, 5) to (-5, 10), so the middle is (100 -
  // 5, 100 + 10) = (95, 110). A NaN direction counts as 3D and has Y up.
  const struct {
    View view;
    bool is3d;
    KyGeVector3d up;
    KyGePoint3d middle;
  } cases[] = {
      {{z, 0, {100, 100, 0}, {10, 5}}, false, {0, 1, 0}, {110, 105, 0}},
      {{z, pi / 2, {100, 100, 0}, {10, 5}}, false, {-1, 0, 0}, {95, 110, 0}},
      {{{}, 0, {1, 2, 3}, {}}, true, {0, 1, 0}, {1, 2, 3}},
      {{{std::nan(""), 0, 1}, 0, {}, {}}, true, {0, 1, 0}, {}},
      {{{0, -2, 0}, 0, {0, 0, 0}, {3, 4}}, true, {0, 0, 1}, {3, 0, 4}},
  };
  for (const auto& c : cases) {
    const auto record = recordOf(c.view);
    EXPECT_EQ(Camera::is3DViewport(record.get()), c.is3d);
    expectNear(Camera::upVector(record.get()), c.up);
    expectNear(Camera::getTarget(record.get()).asVector(), c.middle.asVector());
    const KyGePoint2d center = Camera::calcCenterPoint(record.get(), c.middle);
    EXPECT_NEAR(center.x, c.view.center.x, 1e-9);
    EXPECT_NEAR(center.y, c.view.center.y, 1e-9);
  }
}

TEST(ViewportRecordCamera, TheEyeStaysApartFromTheTarget) {
  Camera camera;
  // The record is freed at the end of this statement, so the checks below rely on what the camera
  // holds itself.
  camera.setView(recordOf({KyGeVector3d::kZAxis, 0, {1, 2, 3}, {}}).get());
  expectNear(camera.position.asVector(), {1, 2, 4});
  expectNear(camera.getXVector(), KyGeVector3d::kXAxis);
  expectNear((camera.viewToWorldMatrix() * KyGePoint3d(5, 6, 7)).asVector(), {6, 8, 10});

  // So far out the eye must stand 1e5 from its target, not the direction's own length of 1.
  camera.setView(recordOf({KyGeVector3d::kZAxis, 0, {0, 0, 1e12}, {}}).get());
  EXPECT_DOUBLE_EQ(camera.getEyeVector().z, 1e5);
}

}  // namespace
