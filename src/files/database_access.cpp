/*
 * Reads and writes a database by path, and picks who does it: the engine's own code for its own
 * formats, an outside module for the others. Each read runs inside `readInto`, which can empty the
 * database first and sets its name and its unchanged state afterwards. `writeQvFile` and `saveAs`
 * run inside `writeFrom`, which does the same after a success. The two share the path of a file
 * that couldn't be read: a failed read remembers it, and `writeFrom` refuses to write there, so
 * that an empty or half-read drawing doesn't replace the file.
 */
#include <new>

#include "database/drawing/guards.h"
#include "database/runtime/engine_switches.h"
#include "files/drawing_writer.h"
#include "files/module_interfaces.h"
#include "files/outside_module.h"
#include "foundation/configuration.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/files.h"
#include "services/document_manager.h"
#include "services/zoom.h"

// How a drawing is read and written, whoever does the work.

namespace {

// A database without a document has no name to set, but still counts as unchanged afterwards.
void endWith(KyDbDatabase& database, const std::string& documentName) {
  if (KyApDocument* document = database.GetDocument()) document->setFileName(documentName.c_str());
  database.setModifyed(false);
  database.GetInteriorData()->ClearDirtyState();
}

// Decides what a failed read leaves. After `own` the document keeps the path as its name, and the
// database is emptied again if `reinit` was asked for. After `outside` the name is empty, and what
// was read so far stays.
enum class Format { own, outside };

template <class Read>
Kyad::ErrorStatus readInto(KyDbDatabase& database, const std::string& path, bool reinit, Format format,
                           Read read) {
  if (reinit) database.ReInit();
  // The guards live only as long as this lambda, so they are gone before the database is emptied
  // or named below. Running out of memory becomes a status; other exceptions pass through and skip
  // the steps that follow.
  const Kyad::ErrorStatus status = [&read] {
    const QvInteriorAssert interior;
    const QvSetCallReadOpt reading;
    const CDisableCutsomEntityRelation unrelated;
    try {
      return read();
    } catch (const std::bad_alloc&) {
      return Kyad::eOutOfMemory;
    }
  }();
  const bool isRead = status == Kyad::eOk;
  if (!isRead && format == Format::own) {
    if (database.GetDocument()) QvT::BugEx("readQvFile error:%d,%s", status, path.c_str());
    // Half a drawing would pass for a whole one.
    if (reinit) database.ReInit();
  }
  // Must follow every read, since a success has to replace the path that an earlier failure left.
  database.GetInteriorData()->setUnreadFile(isRead ? "" : path);
  endWith(database, isRead || format == Format::own ? path : "");
  return status;
}

template <class Write>
Kyad::ErrorStatus writeFrom(KyDbDatabase& database, const std::string& path, Write write) {
  // Asked before `write` runs, so a refused file isn't touched.
  if (!database.GetInteriorData()->mayBeWrittenTo(path)) {
    Qv::writeLog("\"" + path + "\" couldn't be read, so no other drawing is written over it", Qv::kLogError);
    return Kyad::eTargetNotWritten;
  }
  const Kyad::ErrorStatus status = write();
  // After a failure the name and the changed state stay, so the drawing still counts as unsaved.
  if (status == Kyad::eOk) endWith(database, path);
  return status;
}

enum class Module { none, dwg, dxf, secondDwg };

// The two low bits of the wish name a favourite, 1 for DXF and 2 for the second DWG module, and 4
// rules out the main one. A favourite that can't serve is passed over: a wish of 2 without the
// second module gives the main one. A wish of 5 gives DXF for a DXF path, but for a DWG path the
// second module or none.
Module chooseModule(const std::string& path) {
  const int32_t wish = getArxData().preferredModule;
  const bool isMainAllowed = (wish & 4) == 0;
  const bool canDxf = Qv::IsValidDxfModule() && QvT::GetFileType(path) == Qv::FileType::dxf;
  const bool canSecond = Qv::IsValidKdDwgModule();
  if ((wish & 3) == 1 && canDxf) return Module::dxf;
  if ((wish & 3) == 2 && canSecond) return Module::secondDwg;
  if (isMainAllowed && Qv::IsValidDwgModule()) return Module::dwg;
  if (canDxf) return Module::dxf;
  if (canSecond) return Module::secondDwg;
  if (isMainAllowed) reportMissingDwgModule();
  // After the report this still answers `dwg`, so the caller goes on to `CQvDwgOpt` and takes its
  // status from there.
  return isMainAllowed ? Module::dwg : Module::none;
}

// Hands the status back unchanged, so that it can wrap a call in a return.
Kyad::ErrorStatus report(const char* operation, Kyad::ErrorStatus status, const std::string& path) {
  if (status != Kyad::eOk) {
    Qv::writeLog(QvStringUtils::Format("%s error:%d,%s", operation, status, path.c_str()), Qv::kLogError);
  }
  return status;
}

}  // namespace

void KyDbDatabaseImp::setUnreadFile(const std::string& path) {
  // Where no file exists there is nothing to protect, and a drawing may be saved there later. The
  // path is made absolute, so that it still fits if the working directory changes.
  const bool isThere = platform::pathKind(path) != platform::PathKind::missing;
  unreadFile_ = isThere ? platform::absolutePath(path) : "";
}

bool KyDbDatabaseImp::mayBeWrittenTo(const std::string& path) const {
  return !platform::isSameFile(path, unreadFile_);
}

Kyad::ErrorStatus KyDbDatabase::readFile(const std::string& path, int32_t content, bool reinit,
                                         Qv::stuReadDwgParam* param) {
  switch (QvInIData::Instance()->getFileType(path)) {
    case Qv::FileType::qvweb:
    case Qv::FileType::qvdwg:
    case Qv::FileType::qvbuf:
      return readQvFile(path, reinit);
    case Qv::FileType::dwf:
      return readDwfFile(path, reinit);
    // DXF and unknown types come here too, and `chooseModule` looks at the path again. `content`
    // and `param` matter only on this way.
    default:
      return readDwgFile(path, content, reinit, param);
  }
}

Kyad::ErrorStatus KyDbDatabase::readQvFile(const std::string& path, bool reinit) {
  return readInto(*this, path, reinit, Format::own, [&] { return CQvArxFileImp()->Read(*this, path); });
}

Kyad::ErrorStatus KyDbDatabase::readQvCoFile(const std::string& path, bool reinit) {
  return readInto(*this, path, reinit, Format::own,
                  [&] { return CQvArxFileImp()->readQvCoFile(path, *this); });
}

Kyad::ErrorStatus KyDbDatabase::readDwgFile(const std::string& path, int32_t content, bool reinit,
                                            Qv::stuReadDwgParam* param) {
  return readInto(*this, path, reinit, Format::outside, [&] {
    constexpr int32_t kMode = 64;
    const char* file = path.c_str();
    // With `reinit` an empty path thus gives a new, empty drawing without a name, and no module is
    // needed.
    if (path.empty()) return Kyad::eOk;
    switch (chooseModule(path)) {
      case Module::dwg:
        // Only the main module gets `content` and `param`; the other two read without them.
        return report("readDwgFile",
                      CQvDwgOpt()->readDwgFile(this, file, kMode, false, nullptr, content, {}, param), path);
      case Module::dxf:
        return report("readDxfFile", QvDxfOpt()->read(this, file), path);
      case Module::secondDwg:
        return report("readDwgFile2", KdDwgOpt()->read(this, file), path);
      default:
        return Kyad::eInvalidInput;
    }
  });
}

Kyad::ErrorStatus KyDbDatabase::readDwfFile(const std::string& path, bool reinit) {
  return readInto(*this, path, reinit, Format::outside, [&] {
    if (!Qv::IsValidDwgModule()) reportMissingDwgModule();
    // The preferred module isn't asked here, as just this one imports DWF. Any failure becomes
    // eUnsupported.
    return CQvDwgOpt()->ImportDWF(this, path.c_str(), nullptr) ? Kyad::eOk : Kyad::eUnsupported;
  });
}

Kyad::ErrorStatus KyDbDatabase::writeQvFile(const std::string& path, const sutWriteFileParam* param,
                                            uint32_t rabinHash, bool pointsAs2d) {
  return writeFrom(*this, path, [&] {
    // Worked out inside the lambda, so not for a refused path. The pointer handed on is good only
    // during the call, and null for a drawing without bounds.
    const std::optional<KyDbExtents> extents = Qv::GetKyDbDatabaseBound(this);
    return CQvArxFileImp()->saveAs(*this, path, extents ? &*extents : nullptr,
                                   param ? *param : sutWriteFileParam(), rabinHash, pointsAs2d);
  });
}

Kyad::ErrorStatus KyDbDatabase::writeQvCoFile(const std::string& path, const sutWriteFileParam* param) {
  // Doesn't use `writeFrom`, so the document's name and changed state stay as they are.
  return CQvArxFileImp()->writeQvCoFile(path, *this, param ? *param : sutWriteFileParam());
}

Kyad::ErrorStatus KyDbDatabase::saveAs(const std::string& path, int32_t dwgVersion) {
  return writeFrom(*this, path, [&] {
    const char* file = path.c_str();
    // The main module writes both formats and must be told which; the path's type decides.
    // `dwgVersion` reaches that module only.
    const bool isDxf = QvT::GetFileType(path) == Qv::FileType::dxf;
    switch (chooseModule(path)) {
      case Module::dwg:
        return report("saveAs",
                      CQvDwgOpt()->saveAs(this, file, nullptr, nullptr, dwgVersion,
                                          isDxf ? KyDb::kSaveDxf : KyDb::kSaveDwg),
                      path);
      case Module::dxf:
        return report("writeDxfFile", QvDxfOpt()->write(this, file), path);
      case Module::secondDwg:
        return report("writeDwgFile2", KdDwgOpt()->write(this, file), path);
      default:
        return Kyad::eInvalidInput;
    }
  });
}
