#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include "database/drawing/database.h"
#include "database/tables/block_record.h"
#include "entities/pictures/ole_frame.h"
#include "files/modules/module_interfaces.h"
#include "files/single/drawing_writer.h"

// A module for DWG and DXF drawings that knows nothing of these formats: its files hold our own. It is built
// once for each interface that such modules may have.
//
// A short text in place of a drawing steers the reading: "status 72" makes it fail, "throw 7" throws that
// number, and "page 38" gives an empty drawing with that code page. Writing "throws.dwg" throws too.

#define QUOTED(name) #name
#define TEXT_OF(name) QUOTED(name)

namespace {

// Leaves a line for the test, with the switches that were on.
void note(const std::string& call, const char* path, const std::string& arguments = {}) {
  const char* calls = std::getenv("STAND_IN_CALLS");
  if (!calls) return;
  const std::string file = path;
  std::ofstream(calls, std::ios::app)
      << TEXT_OF(INTERFACE) " " << call << ' ' << file.substr(file.rfind('/') + 1) << arguments
      << (getArxData().readingFile ? " reading" : "") << '\n';
}

Kyad::ErrorStatus readDrawing(KyDbDatabase* database, const char* path) {
  std::string word;
  int32_t number = 0;
  std::ifstream(path) >> word >> number;
  if (word == "status") return static_cast<Kyad::ErrorStatus>(number);
  if (word == "throw") throw number;
  if (word == "page") return KrxDbgUtils::setSysVar("DWGCODEPAGE", number, database);
  return CQvArxFileImp().Read(database, path);
}

// The picture of each OLE frame is the file that its link names. One more entry is of nothing at all.
void reportFrames(const KyDbDatabase& database, Qv::stuReadDwgParam& param) {
  param.images[1] = "nothing.png";
  for (const auto& [name, id] :
       peekAs<KyDbBlockTable>(database.blockTableId())->getbSymbolTableImp()->entries()) {
    for (auto* each = peekAs<KyDbBlockTableRecord>(id)->blockImp()->firstEntity(); each; each = each->next) {
      const auto* frame = KyDbOle2Frame::cast(each->object);
      if (frame) param.images[frame->objectId().asOldId()] = frame->getLinkPath();
    }
  }
}

Kyad::ErrorStatus writeDrawing(KyDbDatabase* database, const char* path) {
  if (std::string(path).ends_with("throws.dwg")) throw std::runtime_error("no licence");
  return CQvArxFileImp().saveAs(database, path, nullptr, 0, nullptr, false, nullptr, nullptr);
}

template <class Interface>
class Module final : public Interface {
 public:
  Kyad::ErrorStatus read(KyDbDatabase* database, const char* path) override {
    note("read", path);
    return readDrawing(database, path);
  }
  Kyad::ErrorStatus write(KyDbDatabase* database, const char* path) override {
    note("write", path);
    return writeDrawing(database, path);
  }
};

template <>
class Module<IQvDwg> final : public IQvDwg {
 public:
  Kyad::ErrorStatus readDwgFile(KyDbDatabase* database, const char* path, int32_t mode, bool flag,
                                const char* text, int32_t content, const MapName& mapName,
                                Qv::stuReadDwgParam* param) override {
    char arguments[100];
    std::snprintf(arguments, sizeof arguments, " %d %d %s %#x%s", mode, flag, text ? text : "-", content,
                  mapName ? " names" : "");
    note("read", path, arguments + (param ? " " + param->cacheFolder : ""));
    const Kyad::ErrorStatus status = readDrawing(database, path);
    if (param) reportFrames(*database, *param);
    return status;
  }
  Kyad::ErrorStatus saveAs(KyDbDatabase* database, const char* path, const void*, const char*,
                           KyDb::KyDbDwgVersion version, KyDb::SaveType type) override {
    note("write", path, " " + std::to_string(version) + " " + std::to_string(type));
    return writeDrawing(database, path);
  }
  bool ImportDWF(KyDbDatabase* database, const char* path, uint32_t*) override {
    note("import", path);
    return readDrawing(database, path) == Kyad::eOk;
  }
};

Module<INTERFACE> module;

}  // namespace

extern "C" {

bool Init() {
  const char* failure = std::getenv("STAND_IN_FAILS");
  if (failure && std::string(failure) == "throw") throw std::runtime_error("no licence");
  if (failure) return false;
  INTERFACE::Init(&module);
  return true;
}

// As a careless module would do it: it stays registered.
void Uninit() { note("end", ""); }
}
