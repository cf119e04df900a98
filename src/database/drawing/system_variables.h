#pragma once

#include <cstdint>
#include <map>
#include <type_traits>
#include <utility>
#include <vector>

#include "database/ids/object_id.h"
#include "database/runtime/status.h"
#include "database/values/color.h"
#include "database/values/filer.h"
#include "database/values/result_buffer.h"
#include "database/values/variable_value.h"
#include "foundation/scoped.h"
#include "geometry/basics/values.h"

class KyDbDatabase;

// The named variables of a new drawing: X(name, first value). A variable keeps the type of its first value.
#define KY_SYSTEM_VARIABLES(X)                 \
  X(AUTOSNAP, 0)                               \
  X(CTAB, "Model")                             \
  X(DIMADEC, 0)                                \
  X(DIMALT, 0)                                 \
  X(DIMALTD, 2)                                \
  X(DIMALTF, 25.4)                             \
  X(DIMALTRND, 0.0)                            \
  X(DIMALTTD, 2)                               \
  X(DIMALTTZ, 0)                               \
  X(DIMALTU, 2)                                \
  X(DIMALTZ, 0)                                \
  X(DIMAPOST, "")                              \
  X(DIMARCSYM, 0)                              \
  X(DIMASO, 1)                                 \
  X(DIMASSOC, 2)                               \
  X(DIMASZ, 0.18)                              \
  X(DIMATFIT, 3)                               \
  X(DIMAUNIT, 0)                               \
  X(DIMAZIN, 0)                                \
  X(DIMBLK, KyDbObjectId())                    \
  X(DIMBLK1, KyDbObjectId())                   \
  X(DIMBLK2, KyDbObjectId())                   \
  X(DIMCEN, 0.09)                              \
  X(DIMCLRD, 0)                                \
  X(DIMCLRE, 0)                                \
  X(DIMCLRT, 0)                                \
  X(DIMDEC, 2)                                 \
  X(DIMDLE, 0.0)                               \
  X(DIMDLI, 0.38)                              \
  X(DIMDSEP, int32_t{','})                     \
  X(DIMEXE, 0.18)                              \
  X(DIMEXO, 0.0625)                            \
  X(DIMFRAC, 0)                                \
  X(DIMFXL, 1)                                 \
  X(DIMFXLON, 0)                               \
  X(DIMGAP, 0.05)                              \
  X(DIMJOGANG, 0.7853981625)                   \
  X(DIMJUST, 0)                                \
  X(DIMLDRBLK, KyDbObjectId())                 \
  X(DIMLFAC, 1.0)                              \
  X(DIMLIM, 0)                                 \
  X(DIMLTEX1, KyDbObjectId())                  \
  X(DIMLTEX2, KyDbObjectId())                  \
  X(DIMLTYPE, KyDbObjectId())                  \
  X(DIMLUNIT, 2)                               \
  X(DIMLWD, 0)                                 \
  X(DIMLWE, 0)                                 \
  X(DIMPOST, "m")                              \
  X(DIMRND, 0.0)                               \
  X(DIMSAH, 0)                                 \
  X(DIMSCALE, 1.0)                             \
  X(DIMSD1, 0)                                 \
  X(DIMSD2, 0)                                 \
  X(DIMSE1, 0)                                 \
  X(DIMSE2, 0)                                 \
  X(DIMSHO, 1)                                 \
  X(DIMSOXD, 0)                                \
  X(DIMSTYLE, KyDbObjectId())                  \
  X(DIMTAD, 1)                                 \
  X(DIMTDEC, 3)                                \
  X(DIMTFAC, 1.0)                              \
  X(DIMTFILL, 1)                               \
  X(DIMTFILLCLR, 0)                            \
  X(DIMTIH, 0)                                 \
  X(DIMTIX, 0)                                 \
  X(DIMTM, 0.0)                                \
  X(DIMTMOVE, 0)                               \
  X(DIMTOFL, 1)                                \
  X(DIMTOH, 1)                                 \
  X(DIMTOL, 0)                                 \
  X(DIMTOLJ, 1)                                \
  X(DIMTP, 0.0)                                \
  X(DIMTSZ, 0.0)                               \
  X(DIMTVP, 0.0)                               \
  X(DIMTXSTY, KyDbObjectId())                  \
  X(DIMTXT, 0.1)                               \
  X(DIMTZIN, 0)                                \
  X(DIMUPT, 0)                                 \
  X(DIMZIN, 0)                                 \
  X(DWGCODEPAGE, CodePage::kSimplifiedChinese) \
  X(DYNINPUT, 1)                               \
  X(DYNTRACE, 1)                               \
  X(FILLMODE, 1)                               \
  X(GETPOINTESTATUS, 0)                        \
  X(INSUNITS, 0)                               \
  X(LASTMOVEPOINT, KyGePoint3d())              \
  X(LASTPOINT, KyGePoint3d())                  \
  X(LWDISPLAY, 0)                              \
  X(LWSCALE, 0.1)                              \
  X(ORTHOMODE, 0)                              \
  X(PDMODE, 0)                                 \
  X(PDSIZE, 0.0)                               \
  X(POLARANG, 0.7853981625)                    \
  X(POLARMODE, 0)                              \
  X(UCS00, 1.0)                                \
  X(UCS01, 0.0)                                \
  X(UCS02, 0.0)                                \
  X(UCS03, 0.0)                                \
  X(UCS10, 0.0)                                \
  X(UCS11, 1.0)                                \
  X(UCS12, 0.0)                                \
  X(UCS13, 0.0)                                \
  X(UCS20, 0.0)                                \
  X(UCS21, 0.0)                                \
  X(UCS22, 1.0)                                \
  X(UCS23, 0.0)                                \
  X(UCS30, 0.0)                                \
  X(UCS31, 0.0)                                \
  X(UCS32, 0.0)                                \
  X(UCS33, 1.0)                                \
  X(USERI1, 0)                                 \
  X(USERI2, 0)                                 \
  X(USERI3, 0)                                 \
  X(USERI4, 0)                                 \
  X(USERI5, 0)                                 \
  X(USERR1, 0.0)                               \
  X(USERR2, 0.0)                               \
  X(USERR3, 0.0)                               \
  X(USERR4, 0.0)                               \
  X(USERR5, 0.0)                               \
  X(USERS1, "")                                \
  X(USERS2, "")                                \
  X(USERS3, "")                                \
  X(USERS4, "")                                \
  X(USERS5, "")                                \
  X(WIPEOUTFRAME, 0)                           \
  X(XCLIPFRAME, 0)

// The variables of a drawing: what it remembers of how one works in it. The current layer, colour, linetype
// and the like are fields with getters and setters of their own; all others are named values. The drawing's
// reactors hear before and after each change, and undo can bring the old value back.
class QvDabebaseSystemVariable {
 public:
#define KY_VARIABLE_NAME(name, first) static constexpr const char* k##name = #name;
  KY_SYSTEM_VARIABLES(KY_VARIABLE_NAME)
#undef KY_VARIABLE_NAME
  // Names of variables that are no named values here. `Qv::kyedGetVar` finds these by their names too.
  static constexpr const char* kCECOLOR = "CECOLOR";
  static constexpr const char* kCELTSCALE = "CELTSCALE";
  static constexpr const char* kCELTYPE = "CELTYPE";
  static constexpr const char* kCELWEIGHT = "CELWEIGHT";
  static constexpr const char* kCLAYER = "CLAYER";
  static constexpr const char* kCLAYOUTNAME = "CLAYOUTNAME";
  static constexpr const char* kGRIDMODE = "GRIDMODE";
  static constexpr const char* kGRIDUNIT = "GRIDUNIT";
  static constexpr const char* kINSBASE = "INSBASE";
  static constexpr const char* kLTSCALE = "LTSCALE";
  static constexpr const char* kOSMODE = "OSMODE";
  static constexpr const char* kSNAPMODE = "SNAPMODE";
  static constexpr const char* kSNAPUNIT = "SNAPUNIT";
  static constexpr const char* kTEXTSTYLE = "TEXTSTYLE";
  // The name that reactors hear when `setUcsMatrix` changes the user's coordinate system.
  static constexpr const char* kUCS = "UCSTOWCS";

  explicit QvDabebaseSystemVariable(KyDbDatabase& database);
  QvDabebaseSystemVariable(const QvDabebaseSystemVariable&) = delete;
  QvDabebaseSystemVariable& operator=(const QvDabebaseSystemVariable&) = delete;

  // Named values. Names are in capitals, and letter case counts.

  // The node that holds the value, which stays the drawing's. Null when there is no such variable.
  const resbuf* GetSysVar(const QvStringA& name) const;
  // False, with `value` untouched, when there is no such variable or it holds another type of value. This
  // getter and the setters also know GRIDMODE, SNAPMODE, GRIDUNIT and SNAPUNIT, which the current viewport
  // keeps.
  template <class T>
  bool GetSysVar(const QvStringA& name, T& value) const {
    resbuf aid{};
    const resbuf* node = getDrawingAid(name, aid) ? &aid : GetSysVar(name);
    return node && qvReadVariable(*node, value);
  }
  // Null when there is no such variable or it holds no text.
  const char* GetStringSysVar(const QvStringA& name) const;
  // False when there is no such variable or it holds another type of value. Reactors hear of an attempt with
  // the wrong type too, but not when the value stays the same. With `fire` off they hear nothing, and undo
  // keeps no old value.
  bool SetSysVar(const QvStringA& name, const resbuf& value, bool fire = true);
  bool SetSysVar(const QvStringA& name, const resbuf* value, bool fire = true) {
    return value && SetSysVar(name, *value, fire);
  }
  template <class T>
  requires(!std::is_same_v<T, resbuf*>) bool SetSysVar(const QvStringA& name, const T& value,
                                                       bool fire = true) {
    return SetSysVar(name, qvVariableNode(value), fire);
  }
  int32_t GetCodePage() const;
  // Appends the names of the fields and of all named values.
  void GetAllSysVarName(std::vector<QvStringA>& names) const;

  // The fields. Setters tell the reactors even when the value stays the same; only those of linetype, colour
  // and snap mode don't.
  KyDbObjectId GetCurLayerId() const { return layer_; }
  void SetCurLayerId(KyDbObjectId layer) { change(kCLAYER, layer_, layer); }
  KyDbObjectId GetCurLineTypeId() const { return linetype_; }
  void SetCurLineTypeId(KyDbObjectId linetype) {
    if (linetype != linetype_) change(kCELTYPE, linetype_, linetype);
  }
  KyDbObjectId GetCurTextStyleId() const { return textStyle_; }
  void SetCurTextStyleId(KyDbObjectId style) { change(kTEXTSTYLE, textStyle_, style); }
  KyCmColor GetCurColor() const { return color_; }
  void SetCurColor(const KyCmColor& color);
  KyDb::LineWeight GetLineWeight() const { return lineWeight_; }
  void SetLineWeight(KyDb::LineWeight weight) { change(kCELWEIGHT, lineWeight_, weight); }
  double GetLTSCALE() const { return linetypeScale_; }
  void SetLTSCALE(double scale) { change(kLTSCALE, linetypeScale_, scale); }
  double celtscale() const { return entityLinetypeScale_; }
  void setCeltscale(double scale) { change(kCELTSCALE, entityLinetypeScale_, scale); }
  int32_t GetOSmode() const { return snapMode_; }
  void SetOSmode(int32_t mode) {
    if (mode != snapMode_) change(kOSMODE, snapMode_, mode);
  }

  // Fields of whose changes nobody is told, and which undo leaves alone.
  KyGePoint3d GetINSBASE() const { return insertionBase_; }
  void SetINSBASE(const KyGePoint3d& point) { insertionBase_ = point; }
  KyDbObjectId GetZeroLayerId() const { return zeroLayer_; }
  void SetZeroLayerId(KyDbObjectId layer) { zeroLayer_ = layer; }
  KyDbObjectId GetCurLayoutId() const { return layout_; }
  void SetCurLayoutId(KyDbObjectId layout) { layout_ = layout; }
  // The viewport record of the current layout. When it has none yet, one is made if `create` is set.
  KyDbObjectId GetCurViewportId(bool create) const;

  // The user's coordinate system. The named values UCS00 to UCS33 hold the same matrix. After a change of
  // UCS00 the matrix follows by itself; whoever sets only others of these calls `synchUcsMatrix`.
  const KyGeMatrix3d* getUcsMatrix();
  void setUcsMatrix(const KyGeMatrix3d& matrix);
  void synchUcsMatrix();

  // Stores a value in a field, tells the reactors, and lets undo keep the old value.
  template <class T>
  void change(const char* name, T& place, std::type_identity_t<T> value) {
    FireHeaderSysVarWillChange(name, true);
    place = std::move(value);
    FireHeaderSysVarChanged(name, true);
  }
  // To be called before and after every change of a variable. With `recordUndo` undo keeps the value as it is
  // now.
  bool FireHeaderSysVarWillChange(const char* name, bool recordUndo);
  bool FireHeaderSysVarChanged(const char* name, bool succeeded);

  // Drawing files hold the fields first, and after them the named values as a chain.
  void fields(QvFields& fields);
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const { return QvFields::write(*filer, *this); }
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) { return QvFields::read(*filer, *this); }
  // All named values as a chain, in which each name stands before its value. The caller releases it.
  resbuf* GetInnerExData() const;
  // Takes the values of such a chain over. A name that is new here becomes a variable. Nobody is told.
  void SetInnerExData(const resbuf* chain);

 private:
  friend class QvDabebaseSystemVariableNoFireEvent;
  friend class QvDabebaseSystemVariableAutoCreateSysVar;

  // GRIDMODE, SNAPMODE, GRIDUNIT and SNAPUNIT, which the current viewport keeps. False for any other name,
  // and without a viewport.
  bool getDrawingAid(const QvStringA& name, resbuf& value) const;
  bool setDrawingAid(const QvStringA& name, const resbuf& value, bool fire);

  KyDbDatabase& database_;
  std::map<QvStringA, QvResbufChain> values_;
  KyDbObjectId layer_, linetype_, textStyle_, zeroLayer_, layout_;
  KyGePoint3d insertionBase_;
  KyGeMatrix3d ucs_;
  double linetypeScale_ = 1, entityLinetypeScale_ = 1;
  int32_t snapMode_;
  KyDb::LineWeight lineWeight_{};
  KyCmColor color_;
  bool firesEvents_ = true, createsVariables_ = false, ucsIsStale_ = false;
};

// While it lives, the drawing's reactors hear of no change of a variable. Undo still keeps old values.
class QvDabebaseSystemVariableNoFireEvent {
 public:
  explicit QvDabebaseSystemVariableNoFireEvent(QvDabebaseSystemVariable& variables)
      : firesEvents_(variables.firesEvents_, false) {}

 private:
  Scoped<bool> firesEvents_;
};

// While it lives, setting a variable that doesn't exist makes a new one.
class QvDabebaseSystemVariableAutoCreateSysVar {
 public:
  explicit QvDabebaseSystemVariableAutoCreateSysVar(QvDabebaseSystemVariable& variables)
      : createsVariables_(variables.createsVariables_, true) {}

 private:
  Scoped<bool> createsVariables_;
};
