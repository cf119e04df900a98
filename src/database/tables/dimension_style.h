#pragma once

#include "database/tables/dimension_variables.h"
#include "database/tables/symbol_table.h"

struct KyDbDimStyleTableRecordImp : KyDbSymbolTableRecordImp {
  QvDimensionVariables variables;

  void fields(QvFields& f) override { variables.fields(f); }
};

// A named set of all dimension variables.
class KyDbDimStyleTableRecord : public KyDbSymbolTableRecord {
  QvDimensionVariables& variables() const { return getDimStyleTableRecordImp()->variables; }

 public:
  KY_RUNTIME_CLASS(KyDbDimStyleTableRecord)
  using Table = KyDbDimStyleTable;
  KyDbDimStyleTableRecord();
  void modified(const KyDbObject*) override { noteStyleEdit(); }

  // double dimasz() const, Kyad::ErrorStatus setDimasz(double), and so on.
  //
  // For the block of an arrowhead there are an id, dimblk() and setDimblk(id), and beside it a name,
  // getDimblk() and setDimblk("name"), for a block that doesn't exist yet. Setting one of them doesn't change
  // the other.
#define KY_VARIABLE(name, code, Type, initial, fromDrawing)        \
  auto dim##name() const { return qvLent(variables().dim##name); } \
  Kyad::ErrorStatus setDim##name(Type value) { return store(variables().dim##name, std::move(value)); }
#define KY_BLOCK_NAME(name)                                                        \
  const char* getDim##name() const { return variables().dim##name##Name.c_str(); } \
  Kyad::ErrorStatus setDim##name(const QvStringA& block) { return store(variables().dim##name##Name, block); }
  KY_DIMENSION_VARIABLES(KY_VARIABLE, KY_BLOCK_NAME)
#undef KY_VARIABLE
#undef KY_BLOCK_NAME

  // Variables by their group codes, see `QvDimensionVariables`.
  double GetDimVarDouble(int code) const { return variables().GetDimVarDouble(code); }
  int32_t GetDimVarInt(int code) const { return variables().GetDimVarInt(code); }
  KyDbObjectId GetDimVarObjectId(int code) const { return variables().GetDimVarObjectId(code); }
  QvStringA GetDimVarString(int code) const { return variables().GetDimVarString(code); }
  void SetDimVarDouble(int code, double value);
  void SetDimVarInt(int code, int32_t value);
  void SetDimVarObjectId(int code, KyDbObjectId value);
  void SetDimVarString(int code, const QvStringA& value);
  // Takes the drawing's values of the same variables, without a write check.
  void ReadSysVar(const KyDbDatabase* database);

  KyDbDimStyleTableRecordImp* getDimStyleTableRecordImp() const {
    return static_cast<KyDbDimStyleTableRecordImp*>(imp());
  }
};

class KyDbDimStyleTable : public KyDbSymbolTable {
 public:
  KY_RUNTIME_CLASS(KyDbDimStyleTable)

 private:
  // A style without a text style gets the drawing's current one.
  void fillDefaults(KyDbSymbolTableRecord& record) const override;
};
using KyDbDimStyleTableIterator = KyDbSymbolTableIterator;
