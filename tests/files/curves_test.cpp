/*
 * Checks that curves keep their exact shape through saving and reading, cloning, and undo. An
 * entity becomes a text and a drawing a multiset of such texts, so two drawings compare equal
 * whatever the order of their entities. The texts taken before the first step are what the
 * reopened and the undone drawing are held against.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "curve_drawing.h"
#include "database/drawing/guards.h"
#include "files/single/drawing_reader.h"
#include "files/single/drawing_writer.h"
#include "foundation/scoped.h"
#include "platform/temporary_folder.h"
#include "services/undo/undo.h"

namespace {

// To the last bit: its grips, points along it, and what else a polyline holds.
std::string describe(const KyDbEntity* entity) {
  std::ostringstream out;
  // Hexadecimal floats show the exact value, so no rounding in the text can hide a small
  // difference.
  out << std::hexfloat << entity->isA()->name();
  QvPointArray points;
  KyArray<double> params;
  entity->gripPoints(points);
  EXPECT_EQ(KyDbCurve::cast(entity)->getSamplePoints(0.01, points, params), Kyad::eOk);
  for (const KyGePoint3d& point : points) out << ' ' << point.x << ' ' << point.y;
  if (const KyDbPolyline* polyline = KyDbPolyline::cast(entity)) {
    out << ' ' << polyline->getType();
    for (const QvPolylineVertex& v : polyline->getKyDbPolylineImp()->vertices())
      out << ' ' << v.point.z << ' ' << v.startWidth << ' ' << v.endWidth;
  }
  return out.str();
}

std::multiset<std::string> describe(const KyDbDatabase& drawing) {
  std::multiset<std::string> all;
  for (const KyDbEntity* entity : entitiesOf(drawing)) all.insert(describe(entity));
  return all;
}

TEST(Curves, ComeBackFromAFileACloneAndAnUndo) {
  installUndo();
  const Scoped withUndo(getArxData().enableUndo, true);
  const CSetEnableRecordUndo recorded;
  KyDbDatabase drawing, reopened;
  // The adding gets a command of its own, so the one undo below takes back the scaling but leaves
  // the curves.
  drawing.undoController()->InCmdFlag("add", 0);
  addCurves(drawing);
  const auto before = describe(drawing);

  const TemporaryFolder folder;
  ASSERT_EQ(QvFileOpt::saveAs(&drawing, folder / "curves.qvweb", nullptr, {}), Kyad::eOk);
  ASSERT_EQ(QvFileOpt::readFile(folder / "curves.qvweb", &reopened), Kyad::eOk);
  EXPECT_EQ(describe(reopened), before);

  drawing.undoController()->InCmdFlag("change", 0);
  for (const KyDbEntity* entity : entitiesOf(drawing)) {
    const std::unique_ptr<KyRxObject> copy(entity->clone());
    EXPECT_EQ(describe(KyDbEntity::cast(copy.get())), describe(entity));
    // Unequal factors with one negative both distort and mirror. The temporary pointer lets go of
    // the entity at the end of the statement.
    KyDbObjectPointer<KyDbEntity>(entity->objectId(), KyDb::kForWrite)
        ->transformBy(KyGeMatrix3d::scaling(2, -3, 1));
  }
  // Without this, the undo check would pass even if the scaling had done nothing.
  for (const std::string& changed : describe(drawing)) EXPECT_FALSE(before.contains(changed));
  drawing.undoController()->UndoCmd();
  EXPECT_EQ(describe(drawing), before);
}

}  // namespace
