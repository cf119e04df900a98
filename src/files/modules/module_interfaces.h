#pragma once

// How the engine reaches the code that reads and writes drawings, be it the engine's own or that of outside
// modules.
//
// For each kind of format there is an interface, `IQvFile` and so on. Whoever does the work derives from it
// and registers an object by `Init`. That object stays the module's own. What the interface's own functions
// answer is the answer when nobody is registered.
//
// The engine doesn't call registered objects directly, but through a bridge such as `CQvDwgOpt`, which also
// sets the guards that a drawing needs while it is filled.
//
// A module for DWG or DXF drawings is a library beside the engine: "QvDwg.so", "QvDxf.so" or "QvLibredwg.so".
// It links to the engine library and exports two functions with C names: `bool Init()`, which registers its
// object, and, if it likes, `void Uninit()`.
//
// All paths are UTF-8.

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "database/drawing/database.h"
#include "database/drawing/guards.h"
#include "database/drawing/system_variables.h"
#include "database/drawing/variable_access.h"
#include "database/runtime/globals.h"
#include "database/runtime/status.h"
#include "database/values/result_buffer.h"
#include "foundation/log.h"
#include "geometry/basics/values.h"

class KyDbExtents;
struct stuWriteTgbFileParam;  // each module knows its own

namespace Kyad {

// Bits that tell a module which parts of a DWG drawing to read.
using ReadContent = int32_t;

}  // namespace Kyad

namespace Qv {

struct stuExportSVG;

// What the engine tells a module when it reads a DWG drawing, and what it gets back.
struct stuReadDwgParam {
  bool hasCacheFolder = false;
  // An answer: the image files that the module has made of embedded documents, by the words of the ids of
  // their OLE frames.
  std::map<uint64_t, std::string> images;
  std::string cacheFolder;
};

}  // namespace Qv

// The engine's own format.
class IQvFile {
 public:
  static void Init(IQvFile* file) { getArxData().file = file; }
  virtual ~IQvFile() = default;

  virtual Kyad::ErrorStatus Read(KyDbDatabase*, const char* /*path*/, const char* /*text*/, void* /*param*/) {
    return Kyad::eInvalidInput;
  }
  virtual Kyad::ErrorStatus saveAs(KyDbDatabase*, const char* /*path*/, const char* /*text*/,
                                   int32_t /*rabinHash*/, const KyDbExtents*, bool, void* /*data*/,
                                   const sutWriteFileParam*) {
    return Kyad::eInvalidInput;
  }
  // See `Qv::decode_encode_bin_data`.
  virtual bool decode_encode_bin_data(const char* /*data*/, uint32_t /*size*/, char*& /*out*/,
                                      uint32_t& /*outSize*/, int /*mode*/) {
    return false;
  }
  // A drawing as a set of parts, see files/parts/part_set.h.
  virtual Kyad::ErrorStatus writeQvCoFile(const char* /*path*/, KyDbDatabase*, const sutWriteFileParam*) {
    return Kyad::eInvalidInput;
  }
  virtual Kyad::ErrorStatus readQvCoFile(const char* /*path*/, KyDbDatabase*, void* /*param*/) {
    return Kyad::eInvalidInput;
  }
};

// An exchange format that a program around the engine may bring. The engine itself never uses it.
class IQvTgbFile {
 public:
  static void Init(IQvTgbFile* file) { getArxData().tgbFile = file; }
  virtual ~IQvTgbFile() = default;

  virtual Kyad::ErrorStatus Read(KyDbDatabase*, const char* /*path*/, const char* /*text*/, void* /*param*/) {
    return Kyad::eInvalidInput;
  }
  virtual Kyad::ErrorStatus saveAs(KyDbDatabase*, const char* /*path*/, const stuWriteTgbFileParam*) {
    return Kyad::eInvalidInput;
  }
};

// The main module for DWG and DXF drawings.
class IQvDwg {
 public:
  struct stuPrintPdf;
  struct stuClipData;
  using Options = std::map<std::string, std::string>;
  using MapName = KyDb::MapName;

  static void Init(IQvDwg* module) { getArxData().dwg = module; }
  static void Uinit() { Init(nullptr); }
  // Loads the module, which then registers its object. True also when it is loaded already. If there is a
  // module that can't be used, the log says why.
  static bool AtuoLoadOdbd();
  static void UnLoadOdbd();

  virtual ~IQvDwg() = default;

  // Reads a file and adds what it has to the drawing.
  virtual Kyad::ErrorStatus readDwgFile(KyDbDatabase*, const char* /*path*/, int32_t, bool,
                                        const char* /*text*/, Kyad::ReadContent, const MapName&,
                                        Qv::stuReadDwgParam*) {
    return Kyad::eInvalidInput;
  }
  virtual Kyad::ErrorStatus saveAs(KyDbDatabase*, const char* /*path*/, const void* /*data*/,
                                   const char* /*text*/, KyDb::KyDbDwgVersion, KyDb::SaveType) {
    return Kyad::eInvalidInput;
  }
  virtual bool ImportDWF(KyDbDatabase*, const char* /*path*/, uint32_t*) { return false; }
  virtual int32_t PrintPdf(const stuPrintPdf*) { return kNoModule; }
  virtual int32_t CutDwg(KyDbDatabase*, const stuClipData*) { return kNoModule; }
  virtual bool ExportPdf(KyDbDatabase*, const char*, const char*, const char*, const char*, const char*,
                         const char*, double, double, bool, Options*) {
    return false;
  }
  virtual bool DwgToPdf(const char* /*source*/, const char* /*target*/, const char*, double, double, bool,
                        Options*) {
    return false;
  }
  virtual bool DwgDxfInterconvert(const char* /*source*/, const char* /*target*/) { return false; }
  virtual KyGeMatrix3d GetOCSToWCSMatrix(const KyGeVector3d& /*normal*/) { return {}; }
  virtual bool ProcTzFile(const char* /*path*/, bool& /*changed*/) { return false; }
  virtual bool IsHaveTzTentity(const char* /*path*/) { return false; }
  virtual bool DwgToSVG(const Qv::stuExportSVG*) { return false; }

 private:
  static constexpr int32_t kNoModule = -2;
};

namespace Qv {

inline bool LoadDynamicModule() { return IQvDwg::AtuoLoadOdbd(); }

}  // namespace Qv

// The module for DXF drawings, with what the engine does for it.
class IQvDxf {
 public:
  static void Init(IQvDxf* module) { getArxData().dxf = module; }
  static void Uinit() { Init(nullptr); }

  static int32_t DXFToType(int32_t code) { return Qv::DXFToType(code); }
  static void GetAllSysVarName(std::vector<QvStringA>& names, const KyDbDatabase* database);
  static int32_t GetSysVar(const char* name, resbuf* value, KyDbDatabase* database) {
    return Qv::kyedGetVar(name, value, database);
  }
  static int32_t SetSysVar(const char* name, const resbuf* value, KyDbDatabase* database) {
    return Qv::kyedSetVar(name, value, database);
  }

  virtual ~IQvDxf() = default;
  virtual Kyad::ErrorStatus read(KyDbDatabase*, const char* /*path*/) { return Kyad::eInvalidInput; }
  virtual Kyad::ErrorStatus write(KyDbDatabase*, const char* /*path*/) { return Kyad::eInvalidInput; }
};

// The second module for DWG and DXF drawings.
class IKdDwg {
 public:
  static void Init(IKdDwg* module) { getArxData().kdDwg = module; }
  static void Uinit() { Init(nullptr); }

  virtual ~IKdDwg() = default;
  virtual Kyad::ErrorStatus read(KyDbDatabase*, const char* /*path*/) { return Kyad::eInvalidInput; }
  virtual Kyad::ErrorStatus write(KyDbDatabase*, const char* /*path*/) { return Kyad::eInvalidInput; }
};

// The base of the bridges. A bridge is made for one call, as in `CQvDwgOpt().readDwgFile(...)`, and calls the
// object that is registered at that moment, or one that does nothing.
template <class Interface, Interface* ArxData::*Registered>
class QvBridge {
 protected:
  QvBridge() : module_(getArxData().*Registered ? getArxData().*Registered : &nothing()) {}

  struct Reading {
    QvSetCallReadOpt reading;
    CDisableCutsomEntityRelation unrelated;
  };
  struct ReadingByModule {
    QvInteriorAssert interior;
    Reading reading;
  };

  // Calls the registered object. If that throws, the log says so, and the answer is that of a missing one.
  template <class Call>
  auto ask(Call call) {
    try {
      return call(*module_);
    } catch (...) {
      Qv::writeCaughtException("A file module failed");
      return call(nothing());
    }
  }

  Interface* module_;

 private:
  static Interface& nothing() {
    static Interface nothing;
    return nothing;
  }
};

// Defines an operation that calls the module's operation of the same name with the same arguments.
#define QV_FORWARD(operation)                                                       \
  template <class... Arguments>                                                     \
  auto operation(Arguments&&... arguments) {                                        \
    return this->ask([&](auto& module) { return module.operation(arguments...); }); \
  }

struct CQvArxFileImp : QvBridge<IQvFile, &ArxData::file> {
  Kyad::ErrorStatus Read(KyDbDatabase* database, const char* path, const char* text = nullptr,
                         void* param = nullptr) {
    const Reading guards;
    return module_->Read(database, path, text, param);
  }
  Kyad::ErrorStatus readQvCoFile(const char* path, KyDbDatabase* database, void* param = nullptr) {
    const Reading guards;
    return module_->readQvCoFile(path, database, param);
  }
  QV_FORWARD(saveAs)
  QV_FORWARD(decode_encode_bin_data)
  QV_FORWARD(writeQvCoFile)
};

struct CQvTgbFileImp : QvBridge<IQvTgbFile, &ArxData::tgbFile> {
  Kyad::ErrorStatus Read(KyDbDatabase* database, const char* path, const char* text = nullptr,
                         void* param = nullptr) {
    const Reading guards;
    return module_->Read(database, path, text, param);
  }
  QV_FORWARD(saveAs)
};

struct CQvDwgOpt : QvBridge<IQvDwg, &ArxData::dwg> {
  Kyad::ErrorStatus readDwgFile(KyDbDatabase* database, const char* path, int32_t mode, bool flag,
                                const char* text, Kyad::ReadContent content, const KyDb::MapName& mapName,
                                Qv::stuReadDwgParam* param) {
    const ReadingByModule guards;
    return module_->readDwgFile(database, path, mode, flag, text, content, mapName, param);
  }
  bool ImportDWF(KyDbDatabase* database, const char* path, uint32_t* out) {
    const QvInteriorAssert interior;
    const QvSetCallReadOpt reading;
    return module_->ImportDWF(database, path, out);
  }
  KyGeMatrix3d GetOCSToWCSMatrix(const KyGeVector3d& normal) {
    return ask([&normal](IQvDwg& module) { return module.GetOCSToWCSMatrix(normal); });
  }
  QV_FORWARD(saveAs)
  QV_FORWARD(PrintPdf)
  QV_FORWARD(CutDwg)
  QV_FORWARD(ExportPdf)
  QV_FORWARD(DwgToPdf)
  QV_FORWARD(DwgDxfInterconvert)
  QV_FORWARD(ProcTzFile)
  QV_FORWARD(IsHaveTzTentity)
  QV_FORWARD(DwgToSVG)
};
#undef QV_FORWARD

// The bridges to the DXF module and to the second DWG module. The engine doesn't load these two modules by
// itself, as it does the main one. A program that wants them calls `AtuoLoad`.
struct QvDxfOpt : QvBridge<IQvDxf, &ArxData::dxf> {
  static bool AtuoLoad();
  static void UnLoad();
  Kyad::ErrorStatus readDxfFile(KyDbDatabase* database, const char* path) {
    const ReadingByModule guards;
    return module_->read(database, path);
  }
  Kyad::ErrorStatus writeDxfFile(KyDbDatabase* database, const char* path) {
    return module_->write(database, path);
  }
};

struct KdDwgOpt : QvBridge<IKdDwg, &ArxData::kdDwg> {
  static bool AtuoLoad();
  static void UnLoad();
  Kyad::ErrorStatus readDwgFile(KyDbDatabase* database, const char* path) {
    const ReadingByModule guards;
    return module_->read(database, path);
  }
  Kyad::ErrorStatus writeDwgFile(KyDbDatabase* database, const char* path) {
    return module_->write(database, path);
  }
};
