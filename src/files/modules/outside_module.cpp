/*
 * Finds, loads and unloads the libraries that bring the DWG and DXF modules. An `OutsideModule`
 * keeps the handle of one library and the reason why it was refused, and the static functions of
 * the interfaces and bridges hand their calls to it. Loading leads from the search to the
 * library's Init, which registers the module's object. Unloading runs Uninit, clears the
 * registration and only then lets the library go.
 */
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
  std::string refusal = {};  // why the module that was found last can't be used

  // Folders are tried in order, and within each the plain place comes before the subfolder. With
  // "/opt/qv/" these are "/opt/qv/QvDwg.so", then "/opt/qv/DWG/QvDwg.so". The pieces are joined as
  // they are, so a folder must end with a slash.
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
    refusal.clear();
    const std::string path = find();
    if (path.empty()) return false;
    std::string failure;
    library = platform::loadLibrary(path, failure);
    if (library && start(failure)) return true;
    refusal = "Can't use the module \"" + path + "\": " + failure;
    Qv::writeLog(refusal, Qv::kLogError);
    // Init may have registered an object before it refused or threw. The object belongs to the
    // library, so the pointer to it must go first.
    forget();
    close();
    return false;
  }

  bool start(std::string& failure) {
    void* const init = platform::findExport(library, "Init");
    // Written ahead of the call, since `load` reads it only when the answer is false.
    failure = init ? "its Init refused" : "it exports no Init";
    return init && call<bool>(init);
  }

  void unload() {
    if (!library) return;
    if (void* const uninit = platform::findExport(library, "Uninit")) call<void>(uninit);
    forget();
    close();
  }

  // Calls a function of the module. If that throws, the log says so, and the answer is false.
  template <class Answer>
  static Answer call(void* function) {
    try {
      return reinterpret_cast<Answer (*)()>(function)();
    } catch (...) {
      Qv::writeCaughtException("A file module failed to start or to end");
      // False for `bool`; for `void` it is an expression without a value, which may be returned.
      return Answer();
    }
  }

  void close() {
    if (library) platform::unloadLibrary(std::exchange(library, nullptr));
  }
};

// Never destroyed, since a host may unload them while the process ends.
OutsideModule& dwgModule = *new OutsideModule{"QvDwg.so", "DWG/", IQvDwg::Uinit};
OutsideModule& dxfModule = *new OutsideModule{"QvDxf.so", "DXF/", IQvDxf::Uinit};
OutsideModule& secondDwgModule = *new OutsideModule{"QvLibredwg.so", "DWG/", IKdDwg::Uinit};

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
  // A refusal is there only if the last `load` found a file but couldn't use it.
  const std::string need = dwgModule.refusal.empty() ? "DWG and DXF drawings need the module \"" +
                                                           dataFolders()[0] + dwgModule.file + "\""
                                                     : dwgModule.refusal;
  const bool isNamedSo = QvT::GetFileType(path) != Qv::FileType::none;
  Qv::writeLog(isNamedSo ? need
                         : "\"" + path + "\" would be a DWG drawing, since \"" + QvT::getFileExtension(path) +
                               "\" is no extension of a drawing; " + need,
               Qv::kLogError);
}
