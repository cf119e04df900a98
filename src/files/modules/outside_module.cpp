#include "files/modules/outside_module.h"

#include <utility>

#include "database/drawing/database.h"
#include "files/modules/module_interfaces.h"
#include "foundation/data_file.h"
#include "foundation/file.h"
#include "foundation/file_type.h"
#include "foundation/log.h"
#include "platform/libraries.h"

namespace {

struct OutsideModule {
  const char* file;
  const char* folder;  // it may also be in this folder within one of the usual places
  void (*forget)();
  void* library = nullptr;

  std::string find() const {
    for (const std::string& place : dataFolders()) {
      for (const std::string& path : {place + file, place + folder + file}) {
        if (QvT::isFileExist(path)) return path;
      }
    }
    return {};
  }

  bool load() {
    if (library) return true;
    const std::string path = find();
    if (path.empty()) return false;
    std::string failure;
    library = platform::loadLibrary(path, failure);
    void* const init = library ? platform::findExport(library, "Init") : nullptr;
    if (init) return reinterpret_cast<bool (*)()>(init)();
    if (library) failure = "it exports no Init";
    Qv::writeLog("Can't use the module \"" + path + "\": " + failure, Qv::kLogError);
    close();
    return false;
  }

  void unload() {
    if (!library) return;
    if (void* const uninit = platform::findExport(library, "Uninit")) reinterpret_cast<void (*)()>(uninit)();
    forget();
    close();
  }

  void close() {
    if (library) platform::unloadLibrary(std::exchange(library, nullptr));
  }
};

constinit OutsideModule dwgModule{"QvDwg.so", "DWG/", IQvDwg::Uinit};
constinit OutsideModule dxfModule{"QvDxf.so", "DXF/", IQvDxf::Uinit};
constinit OutsideModule secondDwgModule{"QvLibredwg.so", "DWG/", IKdDwg::Uinit};

}  // namespace

bool IQvDwg::AtuoLoadOdbd() { return dwgModule.load(); }
void IQvDwg::UnLoadOdbd() { dwgModule.unload(); }
bool QvDxfOpt::AtuoLoad() { return dxfModule.load(); }
void QvDxfOpt::UnLoad() { dxfModule.unload(); }
bool KdDwgOpt::AtuoLoad() { return secondDwgModule.load(); }
void KdDwgOpt::UnLoad() { secondDwgModule.unload(); }

void IQvDxf::GetAllSysVarName(std::vector<QvStringA>& names, const KyDbDatabase* database) {
  if (database) database->GetInteriorData()->SysVar()->GetAllSysVarName(names);
}

void reportMissingDwgModule(const std::string& path) {
  const std::string need =
      "DWG and DXF drawings need the module \"" + dataFolders()[0] + dwgModule.file + "\"";
  const bool isNamedSo = QvT::GetFileType(path) != Qv::FileType::none;
  Qv::writeLog(isNamedSo ? need
                         : "\"" + path + "\" would be a DWG drawing, since \"" + QvT::getFileExtension(path) +
                               "\" is no extension of a drawing; " + need,
               Qv::kLogError);
}
