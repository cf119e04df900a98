/*
 * Starts and stops the drawing engine and checks what is there in between and in which order it
 * goes. Program and Listener write into one list of steps, which a test compares with the sequence
 * it expects. The engine is global and a test may leave it running, so the first test stops it
 * before its rounds begin.
 */
#include "files/facade/engine.h"

#include <gtest/gtest.h>

#include <typeinfo>

#include "database/layouts/layout.h"
#include "database/runtime/class_list.h"
#include "database/runtime/engine_switches.h"
#include "database/runtime/globals.h"
#include "entities/curves/line.h"
#include "files/modules/module_interfaces.h"
#include "foundation/kernel_data.h"
#include "foundation/seams.h"
#include "geometry/seams.h"
#include "services/current_space.h"
#include "services/undo/undo.h"
#include "services/zoom.h"
#include "view/document_manager.h"
#include "view/rendering/renderer_objects.h"

namespace {

using Steps = std::vector<std::string>;

// Handed over with new and deleted by the engine, which the step of its destructor shows. It only
// refers to steps, so the list must outlive it.
struct Program : IQvDraw {
  explicit Program(Steps& steps) : steps(steps) {}
  ~Program() override { steps.push_back("program goes"); }
  // What is returned here becomes the control's hostObject(), still to be found there when the
  // control goes.
  void* onControlCreated(QvOcxObject*) override { return &steps; }
  void onControlDestroyed(QvOcxObject* control) override {
    EXPECT_EQ(control->hostObject(), &steps);
    steps.push_back("control goes");
  }
  Steps& steps;
};

// Registered for as long as it lives. It has to be declared after the list it writes to, so that
// it is gone first.
struct Listener : KyApDocManagerReactor {
  explicit Listener(Steps& steps) : steps(steps) { KyApDocManager::kyDocManager()->addReactor(this); }
  ~Listener() override { KyApDocManager::kyDocManager()->removeReactor(this); }
  void documentCreated(KyApDocument*) override { steps.push_back("document comes"); }
  void documentToBeDestroyed(KyApDocument* document) override {
    // The database must still be whole at this moment, with a model space.
    EXPECT_NE(document->database()->modelSpace(), KyDbObjectId());
    steps.push_back("document goes");
  }
  Steps& steps;
};

TEST(Engine, StartsAndStopsAgainAndAgain) {
  uninitDrawEngine();
  for (int round = 0; round < 3; ++round) {
    Steps steps;
    const Listener listener(steps);
    const RendererObject started(RendererObject::kEngineStarted,
                                 [&](const QvDocBase*) { steps.push_back("started"); });
    const RendererObject stopping(RendererObject::kEngineStopping, [&](const QvDocBase*) {
      // The engine already counts as stopped here, although its documents and controls are still
      // to go.
      EXPECT_FALSE(engineRunning());
      steps.push_back("stopping");
    });
    ASSERT_FALSE(engineRunning());
    ASSERT_EQ(createDrawView(100, 100), nullptr);

    // Set while the engine is stopped, to see that starting puts it back to off.
    getArxData().enableUndo = true;
    initDrawEngine(new Program(steps));
    ASSERT_TRUE(engineRunning());
    EXPECT_FALSE(Qv::IsEnableUndo()) << "switches start anew";
    EXPECT_TRUE(getArxData().file);
    EXPECT_TRUE(Qv::ClassDictionaryAt("KyDbLine"));
    // Has to be on before the line is added, or UndoCmd would have nothing to take back.
    Qv::SetIsEnableUndo(true);

    QvOcxObject* control = createDrawView(1700, 1200);
    ASSERT_TRUE(control);
    EXPECT_EQ(getActiveOcxObject(), control);
    EXPECT_EQ(KrxDbgUtils::addToCurrentSpaceAndClose(new KyDbLine({0, 0, 0}, {10, 20, 0})), Kyad::eOk);
    // The drawing has bounds while the line is in it and none after the undo, which shows that the
    // line is really gone.
    EXPECT_TRUE(Qv::GetKyDbDatabaseBound(&control->database()));
    control->database().undoController()->UndoCmd();
    EXPECT_FALSE(Qv::GetKyDbDatabaseBound(&control->database()));

    uninitDrawEngine();
    // A second stop must add no steps to the list below.
    uninitDrawEngine();
    // The program goes last, since the controls still call it while they are going.
    EXPECT_EQ(steps, (Steps{"started", "document comes", "stopping", "document goes", "control goes",
                            "program goes"}));
    EXPECT_EQ(getActiveOcxObject(), nullptr);
    EXPECT_EQ(getArxData().file, nullptr);
    EXPECT_EQ(getKernelData().drawImplementation, nullptr);
  }
}

// A seam's default is of the seam's own class.
template <class Seam>
bool isIdle(const Seam& seam) {
  // typeid gives the class of the object behind the reference, so a seam filled by a derived class
  // yields false.
  return typeid(seam) == typeid(Seam);
}

TEST(Engine, RunsWithEverySeamFilledAndEveryNumberedClass) {
  initDrawEngine();
  const KyDbDatabase drawing;
  const CoreSeams& seams = coreSeams();
  EXPECT_FALSE(isIdle(*kernelSteps) || isIdle(*curveAlgorithms));
  EXPECT_FALSE(isIdle(*seams.display) || isIdle(*seams.working));
  EXPECT_FALSE(isIdle(*seams.geometry) || isIdle(*seams.files));
  EXPECT_FALSE(isIdle(drawing.GetInteriorData()->recorder()) || isIdle(drawing.GetInteriorData()->share()));
  const auto& viewport = *KyDbLayoutImp::GetViewprotComponent(drawing.currentLayoutId(), true);
  EXPECT_NE(typeid(viewport), typeid(QvUndisplayedViewport));

  int classes = 0;
  // Numbers may be unused: 85 of the 104 have a class and 19 give null. A class added in this
  // range changes the count.
  for (int16_t number = 1; number <= 104; ++number) classes += Qv::ClassDictionaryAt(number) != nullptr;
  EXPECT_EQ(classes, 85);
}

TEST(Engine, HasSeveralDocumentsOfWhichOneIsActive) {
  initDrawEngine();
  QvOcxObject* first = createDrawView(100, 100);
  QvOcxObject* second = createDrawView(200, 100);
  // The engine was started without a program, so nobody gave the control a host object.
  EXPECT_EQ(first->hostObject(), nullptr);
  EXPECT_EQ(getActiveOcxObject(), second);
  EXPECT_TRUE(removeDrawView(second));
  EXPECT_FALSE(removeDrawView(second));
  // Removing the active control doesn't make the other one active. Reading and saving fail until
  // SetActiveDoc names a document.
  EXPECT_EQ(getActiveOcxObject(), nullptr);
  EXPECT_FALSE(QvDraw::ReadFile("a.qvweb"));
  EXPECT_FALSE(saveDrawingFile("a.qvweb"));
  Qv::SetActiveDoc(&first->document());
  EXPECT_EQ(getActiveOcxObject(), first);

  Steps steps;
  initDrawEngine(new Program(steps));
  EXPECT_EQ(getActiveOcxObject(), first) << "only the program's part is replaced";
  // Starting without a program drops the one set before. The controls stay, so no "control goes"
  // is in the list.
  initDrawEngine();
  EXPECT_EQ(steps, Steps{"program goes"});
  uninitDrawEngine();
}

}  // namespace
