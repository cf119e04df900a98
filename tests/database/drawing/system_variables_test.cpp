/*
 * Checks the drawing's system variables: setting and reading them, the notifications they cause,
 * their transfer as a resbuf chain, their use by a dimension style, and undo. Most tests run on a
 * NotedDrawing, which logs what reactors hear and keeps the snapshots handed to undo. Variables
 * are reached either directly through the database's variable set or by way of KrxDbgUtils, which
 * also ignores letter case and resolves names such as a layer's to ids.
 */
#include "database/drawing/system_variables.h"

#include <gtest/gtest.h>

#include <string>

#include "database/drawing/sys_var_undo.h"
#include "database/drawing/variable_access.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "foundation/scoped.h"

namespace {

using Variables = QvDabebaseSystemVariable;

// A drawing that notes what its reactors hear and what it gives to undo.
struct NotedDrawing : KyDbDatabaseReactor {
  // Keeps the snapshots in the order of the edits, so the newest is at the back.
  struct Recorder : ChangeRecorder {
    void edited(KyDbObjectId, QvFiledValues&& snapshot) override { kept.push_back(std::move(snapshot)); }
    std::vector<QvFiledValues> kept;
  };

  NotedDrawing() { database.addReactor(this); }
  ~NotedDrawing() override { database.removeReactor(this); }
  void headerSysVarWillChange(const char* name) override { (heard += name) += "? "; }
  void headerSysVarChanged(const char* name, bool succeeded) override {
    (heard += name) += succeeded ? "! " : " refused ";
  }
  std::string takeHeard() { return std::exchange(heard, {}); }

  // Undoes or redoes everything that was kept, the last first, and answers what brings it back.
  std::vector<QvFiledValues> exchange(std::vector<QvFiledValues> kept) {
    // The result comes out in reverse order, so passing it back in replays the steps the right way
    // round. If DIMTXT went 0.1, 5, 6, the kept values are 0.1 and 5; undoing returns 6 and 5, and
    // the next call applies 5 and then 6.
    std::vector<QvFiledValues> back;
    for (; !kept.empty(); kept.pop_back()) {
      back.push_back(KyDbSysVarUndoObject::exchangeValue(database, std::move(kept.back())));
    }
    return back;
  }

  Recorder* recorder = nullptr;
  // Members are built in the order they are declared. The hook has to stand before the database so
  // that it catches a recorder made during construction, and the recorder pointer before both, or
  // its null initializer would wipe out what the hook stored.
  Scoped<decltype(CoreSeams::makeRecorder)> recorders{coreSeams().makeRecorder, [this](KyDbDatabase&, bool) {
                                                        auto made = std::make_unique<Recorder>();
                                                        recorder = made.get();
                                                        return made;
                                                      }};
  KyDbDatabase database;
  Variables& variables = *database.GetInteriorData()->SysVar();
  std::string heard;
};

template <class T>
T valueOf(NotedDrawing& drawing, const char* name) {
  // A failed read is reported with the variable's name, and the test goes on with this zero value.
  T value{};
  EXPECT_EQ(KrxDbgUtils::getSysVar(name, value, &drawing.database), Kyad::eOk) << name;
  return value;
}

TEST(SystemVariables, ReactorsHearOfEachAttemptThatIsNoRepetition) {
  NotedDrawing drawing;
  Variables& variables = drawing.variables;
  // DIMTXT is 0.1 already, so the call succeeds without telling anyone.
  EXPECT_TRUE(variables.SetSysVar("DIMTXT", 0.1));
  EXPECT_EQ(drawing.takeHeard(), "");
  EXPECT_TRUE(variables.SetSysVar("DIMTXT", 0.2));
  // Text does not fit a real variable. Reactors hear of the attempt and its refusal, and the value
  // stays 0.2.
  EXPECT_FALSE(variables.SetSysVar("DIMTXT", "0.3"));
  EXPECT_EQ(drawing.takeHeard(), "DIMTXT? DIMTXT! DIMTXT? DIMTXT refused ");
  EXPECT_EQ(valueOf<double>(drawing, "dimtxt"), 0.2);
  // The third argument keeps reactors out of it. The next call fails silently because SetSysVar()
  // wants the exact upper-case name.
  EXPECT_TRUE(variables.SetSysVar("DIMTXT", 0.3, false));
  EXPECT_FALSE(variables.SetSysVar("dimtxt", 0.4));
  EXPECT_EQ(drawing.takeHeard(), "");

  variables.SetCurLayerId(variables.GetCurLayerId());
  variables.SetCurLineTypeId(variables.GetCurLineTypeId());
  variables.SetOSmode(variables.GetOSmode());
  KyCmColor byLayer = variables.GetCurColor();
  // The colour still counts as by-layer, so the changed red part makes no difference and the call
  // is taken as a repetition.
  byLayer.setRed(1);
  variables.SetCurColor(byLayer);
  EXPECT_EQ(drawing.takeHeard(), "CLAYER? CLAYER! ");
}

TEST(SystemVariables, TheUcsFollowsItsFirstVariable) {
  NotedDrawing drawing;
  Variables& variables = drawing.variables;
  variables.setUcsMatrix(KyGeMatrix3d::translation({5, 6, 0}));
  EXPECT_EQ(drawing.takeHeard(), "UCSTOWCS? UCSTOWCS! ");
  EXPECT_EQ(valueOf<double>(drawing, "UCS13"), 6);
  // Writing UCS13 alone changes the stored element but not the matrix, which keeps 6. The 7 takes
  // effect when UCS00 is written.
  variables.SetSysVar("UCS13", 7.0);
  EXPECT_EQ((*variables.getUcsMatrix())[1][3], 6);
  variables.SetSysVar("UCS00", -1.0);
  EXPECT_EQ((*variables.getUcsMatrix())[1][3], 7);
}

TEST(SystemVariables, AFileBringsNewVariablesAndAChainCutShortWhatItHolds) {
  NotedDrawing source, target, cut;
  {
    // Lets SetSysVar() add a variable that the set does not know. Without this guard such a name
    // is refused, as LUPREC is below.
    const QvDabebaseSystemVariableAutoCreateSysVar creating(source.variables);
    EXPECT_TRUE(source.variables.SetSysVar("LUNITS", 4));
  }
  source.variables.SetSysVar("UCS13", 7.0);
  // The chain now carries a null dimension style, yet the target must still end up with a real
  // style record.
  source.variables.SetSysVar("DIMSTYLE", KyDbObjectId());
  const QvResbufChain chain(source.variables.GetInnerExData());
  target.variables.SetInnerExData(chain.get());
  EXPECT_EQ(valueOf<int32_t>(target, "LUNITS"), 4);
  EXPECT_EQ((*target.variables.getUcsMatrix())[1][3], 7);
  EXPECT_TRUE(peekAs<KyDbDimStyleTableRecord>(valueOf<KyDbObjectId>(target, "DIMSTYLE")));
  EXPECT_FALSE(target.variables.SetSysVar("LUPREC", 4));

  // Names and values alternate, and the chain stops right after the name DIMASZ. The complete pair
  // is taken over, and DIMASZ keeps its default of 0.18.
  const QvResbufChain odd(Qv::kyutBuildList(1000, "DIMTXT", 1040, 3.5, 1000, "DIMASZ", 0));
  cut.variables.SetInnerExData(odd.get());
  EXPECT_EQ(valueOf<double>(cut, "DIMTXT"), 3.5);
  EXPECT_EQ(valueOf<double>(cut, "DIMASZ"), 0.18);
}

TEST(SystemVariables, AStyleTakesOverTheDrawingsDimensionVariables) {
  NotedDrawing drawing;
  KyDbDimStyleTableRecord style;
  style.setDimpost("<>");
  style.setDimfit(5);
  // Colour index 256 means by-layer, while the untouched DIMCLRE arrives as by-block. DIMALT 2
  // shows that a number other than 1 also reads as true.
  drawing.variables.SetSysVar("DIMCLRD", 256);
  drawing.variables.SetSysVar("DIMALT", 2);
  style.ReadSysVar(&drawing.database);
  EXPECT_EQ(style.dimgap(), 0.05);
  EXPECT_EQ(style.dimdec(), 2);
  EXPECT_TRUE(style.dimclrd().isByLayer());
  EXPECT_TRUE(style.dimclre().isByBlock());
  EXPECT_TRUE(style.dimalt());
  // The suffix set on the style survives, whereas its DIMFIT of 5 is replaced by 3.
  EXPECT_STREQ(style.dimpost(), "<>");
  EXPECT_EQ(style.dimfit(), 3);
  EXPECT_EQ(style.dimfxl(), 1);  // the drawing's is a whole number
}

TEST(VariableAccess, FindsEveryVariableInAnyLetterCase) {
  NotedDrawing drawing;
  for (const char* name : {"celtscale", "LtScale", "pdsize"}) {
    EXPECT_EQ(KrxDbgUtils::setSysVar(name, 2.5, &drawing.database), Kyad::eOk);
    EXPECT_EQ(valueOf<double>(drawing, name), 2.5);
  }
  for (const auto& [name, value] :
       {std::pair("osmode", 1), {"celweight", 25}, {"GridMode", 1}, {"snapmode", 1}, {"useri1", 1}}) {
    EXPECT_EQ(KrxDbgUtils::setSysVar(name, value, &drawing.database), Kyad::eOk);
    EXPECT_EQ(valueOf<int32_t>(drawing, name), value) << name;
  }
  for (const char* name : {"insbase", "lastpoint", "snapunit", "gridunit"}) {
    EXPECT_EQ(KrxDbgUtils::setSysVar(name, KyGePoint3d(3, 4, 0), &drawing.database), Kyad::eOk);
    EXPECT_EQ(valueOf<KyGePoint3d>(drawing, name), KyGePoint3d(3, 4, 0)) << name;
  }
  // The first four name things that a new drawing already contains, so they can be resolved. The
  // last holds bytes outside ASCII, which must come back unchanged.
  const struct {
    const char *name, *value;
  } texts[] = {
      {"clayer", "0"},          {"celtype", "Continuous"}, {"textstyle", "Standard"},
      {"clayoutname", "Model"}, {"users1", "\xD6\xD0"},
  };
  for (const auto& row : texts) {
    EXPECT_EQ(KrxDbgUtils::setSysVar(row.name, row.value, &drawing.database), Kyad::eOk) << row.name;
    EXPECT_EQ(valueOf<QvStringA>(drawing, row.name), row.value);
  }
}

TEST(VariableAccess, RefusesWhatDoesntFit) {
  NotedDrawing drawing;
  KyDbDatabase* database = &drawing.database;
  // Mixes names that resolve to nothing, numeric variables given text, and an unknown variable;
  // each gives the same error.
  for (const char* name :
       {"clayer", "celtype", "textstyle", "clayoutname", "dimtxt", "gridmode", "nothing"}) {
    EXPECT_EQ(KrxDbgUtils::setSysVar(name, "no such thing", database), Kyad::eInvalidInput) << name;
  }
  EXPECT_EQ(valueOf<QvStringA>(drawing, "clayer"), "0");
  // A failed read must leave the caller's text alone.
  QvStringA text = "as before";
  for (const char* name : {"dimtxt", "osmode", "nothing"}) {
    EXPECT_EQ(KrxDbgUtils::getSysVar(name, text, database), Kyad::eInvalidInput) << name;
  }
  EXPECT_EQ(text, "as before");
  EXPECT_EQ(KrxDbgUtils::getSysVar("users1", text, nullptr), Kyad::eInvalidInput);  // no working drawing

  resbuf index = qvVariableNode(1);
  // A colour can be set by index as a short, but it reads back as one packed integer.
  index.type = kShortValue;
  EXPECT_EQ(Qv::kyedSetVar("cecolor", &index, database), RTNORM);
  EXPECT_EQ(valueOf<int32_t>(drawing, "cecolor"), 0x03FF0000);
}

TEST(VariableUndo, BringsBackEachVariableOfOneCommandAndAgain) {
  NotedDrawing drawing;
  KyDbDatabase* database = &drawing.database;
  KyDbObjectId walls;
  {
    KyDbSymbolTablePointer<KyDbLayerTable> layers(database, KyDb::kForWrite);
    KyDbObjectPointerBase<KyDbLayerTableRecord> layer(new KyDbLayerTableRecord);
    layer->setName("walls");
    layers->add(walls, layer.object());
  }
  // Recording starts after the layer has been added, so undo covers the variables alone and
  // "walls" still exists when redo needs it.
  drawing.recorder->setRecording(true);
  KrxDbgUtils::setSysVar("dimtxt", 5.0, database);
  // Two edits of one variable check the order: undo must end at 0.1, not 5, and redo at 6.
  KrxDbgUtils::setSysVar("dimtxt", 6.0, database);
  KrxDbgUtils::setSysVar("clayer", "walls", database);
  KrxDbgUtils::setSysVar("gridmode", 1, database);
  KrxDbgUtils::setSysVar("lastpoint", KyGePoint3d(1, 2, 3), database);
  drawing.variables.setUcsMatrix(KyGeMatrix3d::translation({5, 0, 0}));
  drawing.recorder->setRecording(false);

  const auto expect = [&](double height, const char* layer, int32_t grid, double ucsOrigin) {
    EXPECT_EQ(valueOf<double>(drawing, "dimtxt"), height);
    EXPECT_EQ(valueOf<QvStringA>(drawing, "clayer"), layer);
    EXPECT_EQ(valueOf<int32_t>(drawing, "gridmode"), grid);
    EXPECT_EQ((*drawing.variables.getUcsMatrix())[0][3], ucsOrigin);
    // LASTPOINT takes no part in undo and keeps its value throughout.
    EXPECT_EQ(valueOf<KyGePoint3d>(drawing, "lastpoint"), KyGePoint3d(1, 2, 3));
  };
  std::vector<QvFiledValues> redo = drawing.exchange(std::move(drawing.recorder->kept));
  expect(0.1, "0", 0, 0);
  std::vector<QvFiledValues> undo = drawing.exchange(std::move(redo));
  expect(6, "walls", 1, 5);
  drawing.exchange(std::move(undo));
  expect(0.1, "0", 0, 0);
}

}  // namespace

TEST(VariableSet, KnowsTheAidsOfTheCurrentViewport) {
  KyDbDatabase database;
  QvDabebaseSystemVariable& variables = *database.GetInteriorData()->SysVar();
  EXPECT_TRUE(variables.SetSysVar("SNAPMODE", 1));
  // A 2D point is accepted and reads back as a 3D point with z 0.
  EXPECT_TRUE(variables.SetSysVar("GRIDUNIT", KyGePoint2d(2, 3)));
  int32_t mode = 0;
  KyGePoint3d unit;
  EXPECT_TRUE(variables.GetSysVar("SNAPMODE", mode) && variables.GetSysVar("GRIDUNIT", unit));
  EXPECT_EQ(mode, 1);
  EXPECT_EQ(unit, KyGePoint3d(2, 3, 0));
}
