/*
 * Keeps a drawing's variables in three places: a map of named values, plain fields, and, for grid
 * and snap, the record of the current viewport. A change that is announced goes in three steps: a
 * first event, the store, a second event. Undo takes the old value during the first, so that has
 * to come before the store. The user's coordinate system is held twice, as a matrix and as sixteen
 * named values, and a flag tells when the matrix must be read again from them. For filing, the map
 * becomes a chain of names and values, and is filled from one again.
 */
#include "database/drawing/system_variables.h"

#include <utility>

#include "database/drawing/sys_var_undo.h"
#include "database/layouts/layout.h"
#include "database/layouts/viewport_record.h"
#include "database/runtime/globals.h"
#include "database/tables/symbol_table.h"
#include "foundation/code_page.h"

namespace {

std::map<QvStringA, QvResbufChain> newVariables() {
  static const std::pair<const char*, resbuf> kInOrder[] = {
#define KY_VARIABLE(name, first) {#name, qvVariableNode(first)},
      KY_SYSTEM_VARIABLES(KY_VARIABLE)
#undef KY_VARIABLE
  };
  std::map<QvStringA, QvResbufChain> variables;
  for (const auto& [name, first] : kInOrder) {
    // The table is built once and shared, so each drawing gets nodes of its own. The hint saves
    // searching while the list is alphabetical; a name out of order would only cost time.
    variables.emplace_hint(variables.end(), name, qvCopyNode(first));
  }
  return variables;
}

template <class Use>
void eachUcsEntry(Use use) {
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) use(QvStringA::format("UCS%d%d", row, column), row, column);
  }
}

bool isDrawingAid(const QvStringA& name) {
  using Variables = QvDabebaseSystemVariable;
  // As a `string_view`, the name is compared with the constants by its characters and not by
  // address.
  const std::string_view text = name.bytes();
  return text == Variables::kGRIDMODE || text == Variables::kSNAPMODE || text == Variables::kGRIDUNIT ||
         text == Variables::kSNAPUNIT;
}

}  // namespace

QvDabebaseSystemVariable::QvDabebaseSystemVariable(KyDbDatabase& database)
    : database_(database), values_(newVariables()), snapMode_(getArxData().osmode) {
  color_.setColorIndex(7);
}

const resbuf* QvDabebaseSystemVariable::GetSysVar(const QvStringA& name) const {
  const auto found = values_.find(name);
  return found != values_.end() ? found->second.get() : nullptr;
}

const char* QvDabebaseSystemVariable::GetStringSysVar(const QvStringA& name) const {
  const resbuf* value = GetSysVar(name);
  return value && value->type == kTextValue ? value->value.string : nullptr;
}

// Calls `use` with the field of the current viewport that the name stands for. False for any other name, and
// without a viewport. The viewport's record isn't opened for a change: the display learns of it by the events
// of the variable.
template <class Use>
static bool withDrawingAid(const QvDabebaseSystemVariable& variables, const QvStringA& name, Use use) {
  using Variables = QvDabebaseSystemVariable;
  if (!isDrawingAid(name)) return false;
  // Asking with false keeps a mere look at a variable from making a viewport.
  const auto* record = peekAs<KyDbViewportTableRecord>(variables.GetCurViewportId(false));
  if (!record) return false;
  KyDbViewportTableRecordImp& viewport = *record->getViewportTableRecordImp();
  if (name == Variables::kGRIDMODE) return use(viewport.gridEnabled);
  if (name == Variables::kSNAPMODE) return use(viewport.snapEnabled);
  return use(name == Variables::kGRIDUNIT ? viewport.gridIncrements : viewport.snapIncrements);
}

bool QvDabebaseSystemVariable::getDrawingAid(const QvStringA& name, resbuf& value) const {
  return withDrawingAid(*this, name, [&value](const auto& aid) {
    value = qvVariableNode(aid);
    return true;
  });
}

bool QvDabebaseSystemVariable::setDrawingAid(const QvStringA& name, const resbuf& value, bool fire) {
  return withDrawingAid(*this, name, [&](auto& aid) {
    // Starts as a copy to get the field's type, and so that a value of the wrong type leaves the
    // field as it was.
    auto given = aid;
    if (!qvReadVariable(value, given)) return false;
    if (fire) change(name.c_str(), aid, given);
    // With `fire` off this is the only store; after `change` it repeats the same value.
    aid = given;
    return true;
  });
}

bool QvDabebaseSystemVariable::SetSysVar(const QvStringA& name, const resbuf& value, bool fire) {
  // Comes before the search, so these four names never get into the map, not even while new
  // variables may be made.
  if (isDrawingAid(name)) return setDrawingAid(name, value, fire);
  const auto found = values_.find(name);
  if (found == values_.end()) {
    if (!createsVariables_) return false;
    resbuf* variable = Qv::DuplicateResBufNode(&value);
    if (variable) values_.emplace(name, variable);
    return variable;
  }
  resbuf& variable = *found->second;
  // A copy of the node, since its type may be altered below and the caller's must not be.
  resbuf source = value;
  // Points have two type codes with the same value, and the variable keeps its own.
  if (qvNodeValue(value.type) == QvNodeValue::kPoint && qvNodeValue(variable.type) == QvNodeValue::kPoint) {
    source.type = variable.type;
  }
  if (Qv::IsEqualResBufNode(&variable, &source)) return true;
  if (fire) FireHeaderSysVarWillChange(name.c_str(), true);
  // When the type doesn't fit, the second event still follows, with false, so that whoever heard
  // the first learns how it ended.
  const bool fits = Qv::CopyResBufNode(&source, &variable);
  if (fire) FireHeaderSysVarChanged(name.c_str(), fits);
  // Only marks the matrix. Whoever sets UCS00 and then the other fifteen gets them all at the next
  // `getUcsMatrix`.
  if (name == kUCS00) ucsIsStale_ = true;
  // PDMODE and PDSIZE decide how large points are drawn, and so how large the boxes of blocks are.
  if (name == kPDMODE || name == kPDSIZE)
    database_.GetInteriorData()->noteEdit(database_.GetInteriorData()->sysVarUndoObjectId());
  return fits;
}

int32_t QvDabebaseSystemVariable::GetCodePage() const {
  // Stays the answer when the variable is missing or holds no number, because `GetSysVar` then
  // leaves it untouched.
  int32_t codePage = CodePage::kSimplifiedChinese;
  GetSysVar(kDWGCODEPAGE, codePage);
  return codePage;
}

void QvDabebaseSystemVariable::GetAllSysVarName(std::vector<QvStringA>& names) const {
  names.insert(names.end(), {kCELTSCALE, kCELTYPE, kTEXTSTYLE, kCLAYOUTNAME, kCLAYER, kOSMODE, kCECOLOR,
                             "PICKBOX", kCELWEIGHT, kLTSCALE, kINSBASE});
  for (const auto& [name, value] : values_) names.push_back(name);
}

void QvDabebaseSystemVariable::SetCurColor(const KyCmColor& color) {
  // Two colours by layer count as the same even where `!=` tells them apart, and so do two by
  // block.
  const bool bothByLayer = color.isByLayer() && color_.isByLayer();
  const bool bothByBlock = color.isByBlock() && color_.isByBlock();
  if (color != color_ && !bothByLayer && !bothByBlock) change(kCECOLOR, color_, color);
}

KyDbObjectId QvDabebaseSystemVariable::GetCurViewportId(bool create) const {
  return KyDbLayoutImp::GetActiveViewportId(layout_, create);
}

const KyGeMatrix3d* QvDabebaseSystemVariable::getUcsMatrix() {
  if (ucsIsStale_) synchUcsMatrix();
  return &ucs_;
}

void QvDabebaseSystemVariable::setUcsMatrix(const KyGeMatrix3d& matrix) {
  // Undo keeps nothing under this name. It gets the old values from the entries set below, and
  // just from those that differ: if only row 0, column 3 goes from 0 to 5, it keeps UCS03 alone.
  FireHeaderSysVarWillChange(kUCS, false);
  ucs_ = matrix;
  FireHeaderSysVarChanged(kUCS, true);

  const QvDabebaseSystemVariableNoFireEvent quiet(*this);
  eachUcsEntry([this](const QvStringA& name, int row, int column) { SetSysVar(name, ucs_[row][column]); });
  // Setting UCS00 may have marked the matrix as stale, though here the entries came from it.
  ucsIsStale_ = false;
}

void QvDabebaseSystemVariable::synchUcsMatrix() {
  eachUcsEntry([this](const QvStringA& name, int row, int column) { GetSysVar(name, ucs_[row][column]); });
  ucsIsStale_ = false;
}

bool QvDabebaseSystemVariable::FireHeaderSysVarWillChange(const char* name, bool recordUndo) {
  // Stands before the test of `firesEvents_`, so undo works while the reactors are kept quiet.
  if (recordUndo) KyDbSysVarUndoObject::keepValue(database_, name);
  return !firesEvents_ || database_.GetInteriorData()->FireHeaderSysVarWillChange(name);
}

// When another dimension or text style becomes current, dimensions without a style of their own look
// different.
static void noteCurrentStyle(KyDbDatabaseImp& drawing, std::string_view name) {
  if (name != QvDabebaseSystemVariable::kDIMSTYLE && name != QvDabebaseSystemVariable::kTEXTSTYLE) return;
  drawing.noteStyleEdit();
  KyDbObject* variables = drawing.sysVarUndoObjectId().peek();
  if (variables && drawing.window() && drawing.window()->isDrawn())
    drawing.window()->written(*variables, false);
}

bool QvDabebaseSystemVariable::FireHeaderSysVarChanged(const char* name, bool succeeded) {
  noteCurrentStyle(*database_.GetInteriorData(), name);
  return !firesEvents_ || database_.GetInteriorData()->FireHeaderSysVarChanged(name, succeeded);
}

// Serves reading and writing alike, so the order of the calls is the layout of the file.
void QvDabebaseSystemVariable::fields(QvFields& fields) {
  // Where a file names no current layer, linetype or text style, that of the default drawing stays.
  for (KyDbObjectId* current : {&layer_, &linetype_, &textStyle_}) {
    KyDbObjectId filed = *current;
    fields.ObjectId(filed);
    if (!filed.isNull()) *current = filed;
  }
  fields.Color(color_);
  fields.As<&QvFields::Int16>(lineWeight_);
  fields.Real(linetypeScale_);
  fields.Real(entityLinetypeScale_);
  fields.Point3d(insertionBase_);
  fields.Long(snapMode_);
  // Holds a place in the file: written as 0, and dropped when read. Without it, whatever follows
  // would be read from the wrong position.
  int32_t reserved = 0;
  fields.Int(reserved);
}

resbuf* QvDabebaseSystemVariable::GetInnerExData() const {
  KrxDbgRbList chain;
  for (const auto& [name, value] : values_) {
    resbuf nameNode = qvVariableNode(name.c_str());
    // `SetInnerExData` knows a name by this type code and stops at anything else.
    nameNode.type = kTextCode;
    chain.addTail(qvCopyNode(nameNode));
    chain.addTail(qvCopyNode(*value));
  }
  return chain.orphanData();
}

void QvDabebaseSystemVariable::SetInnerExData(const resbuf* chain) {
  const QvDabebaseSystemVariableAutoCreateSysVar creating(*this);
  for (const resbuf* name = chain; name; name = name->next->next) {
    // Also guards the loop's step of two nodes, which needs `name->next`. Pairs before the break
    // stay taken over.
    if (name->type != kTextCode || !name->next) return;
    const QvStringA variable = name->value.string;
    if (variable != kGETPOINTESTATUS) SetSysVar(variable, *name->next, false);
  }
  // Needed even with UCS00 in the chain: if that is 1.0 as before and only UCS03 differs,
  // `SetSysVar` returns early for UCS00 and nothing marks the matrix as stale.
  synchUcsMatrix();

  KyDbObjectId style;
  // Without a current dimension style the drawing takes "Standard", if its table has one;
  // otherwise the variable stays as it is.
  if (GetSysVar(kDIMSTYLE, style) && !style.isNull()) return;
  const auto* styles = peekAs<KyDbSymbolTable>(database_.GetInteriorData()->dimStyleTableId());
  if (styles && styles->getAt("Standard", style) == Kyad::eOk) SetSysVar(kDIMSTYLE, style);
}
