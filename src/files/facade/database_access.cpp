/*
 * Reads and writes drawings for `KyDbDatabase`. The public members fill in defaults and pass on to
 * `KyDbDatabaseImp`, whose members wrap the work of one format in `readInto` or `writeFrom`. These
 * two turn exceptions into statuses and share the set `unreadFiles_`: a failed read puts its file
 * there, and a write to such a file is refused, so that an empty or partial drawing can't replace
 * it. For formats other than our own, `getUseLib` chooses the module that does the work.
 */
#include <algorithm>
#include <new>

#include "database/drawing/guards.h"
#include "database/runtime/engine_switches.h"
#include "dimension/layout/block_ownership.h"
#include "files/bytes/head.h"
#include "files/modules/module_interfaces.h"
#include "files/modules/outside_module.h"
#include "files/parts/part_set.h"
#include "files/single/drawing_writer.h"
#include "foundation/configuration.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "platform/files.h"
#include "services/zoom.h"
#include "view/document_manager.h"

// The members of `KyDbDatabase` and `KyDbDatabaseImp` that read and write files. They are here and not beside
// their classes, since they need later rooms.

namespace {

void markUnchanged(KyDbDatabase& database) {
  database.setModifyed(false);
  database.GetInteriorData()->ClearDirtyState();
}

// Closes a successful save or any read: the document, if the database has one, takes the name, and
// the drawing counts as unchanged.
void endWith(KyDbDatabase& database, const std::string& documentName) {
  if (KyApDocument* document = database.GetDocument()) document->setFileName(documentName.c_str());
  markUnchanged(database);
}

// Decides what a failed read leaves behind. With `own` the drawing is emptied again, if it was to
// be emptied at all, and the document keeps the path as its name. With `outside` the drawing stays
// as the module left it and the document loses its name.
enum class Format { own, outside };

// Answers what the work does. That calls modules, and their classes of objects, which may throw whatever they
// like: no file must come to harm by it.
template <class Work>
Kyad::ErrorStatus statusOf(Work work) {
  // Memory running out gets a status of its own; anything else that is thrown is logged and
  // becomes `eInvalidInput`. Because nothing escapes, the callers always get to their handling of
  // failures.
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return Kyad::eOutOfMemory;
  } catch (...) {
    Qv::writeCaughtException("Reading or writing a drawing failed");
    return Kyad::eInvalidInput;
  }
}

template <class Read>
Kyad::ErrorStatus readInto(KyDbDatabase& database, const std::string& path, bool reinit, Format format,
                           Read read) {
  // Without `reinit` the file is added to what the drawing holds, and for that reason a failure
  // doesn't empty it below either.
  if (reinit) database.ReInit();
  const Kyad::ErrorStatus status = statusOf([&read] {
    // Lasts only for the read itself. It ends before the status is looked at, also when `read`
    // throws.
    const QvInteriorAssert interior;
    return read();
  });
  const bool isRead = status == Kyad::eOk;
  if (!isRead && format == Format::own) {
    if (database.GetDocument()) QvT::BugEx("readQvFile error:%d,%s", status, path.c_str());
    // The drawing may have a part of the file, which must not pass for the whole.
    if (reinit) database.ReInit();
  }
  if (isRead) {
    database.GetInteriorData()->forgetUnreadFiles();
  } else {
    // From now on `writeFrom` refuses this path for this drawing, until a read succeeds or the
    // file is forgotten.
    database.GetInteriorData()->keepUnreadFile(path);
  }
  // The condition covers the whole `||`: a DWG file that failed gives an empty name, while one of
  // our own that failed gives its path.
  endWith(database, isRead || format == Format::own ? path : "");
  return status;
}

template <class Write>
Kyad::ErrorStatus writeFrom(KyDbDatabase& database, const std::string& path, Write write) {
  // Checked before any work starts, so a refused file isn't even opened for writing.
  if (!database.GetInteriorData()->mayBeWrittenTo(path)) {
    Qv::writeLog("\"" + path + "\" couldn't be read, so no other drawing is written over it", Qv::kLogError);
    return Kyad::eTargetNotWritten;
  }
  const Kyad::ErrorStatus status = statusOf([&] {
    // Must live until `write` has returned, since the saving relies on the state it sets up.
    const QvDim::ReadyForSaving dimensions(database);
    return write();
  });
  // The file now holds this drawing, so there is nothing left to protect. The document's name and
  // the dirty state are not touched here; that is up to the callers.
  if (status == Kyad::eOk) database.GetInteriorData()->forgetUnreadFile(path);
  return status;
}

enum class Module { none, dwg, dxf, secondDwg };

// Picks the module for a path from `preferredModule` and from what is available. The low two bits
// name a favourite, 1 for DXF and 2 for the second DWG module, and the bit 4 rules out the main
// one. With 5 and a DXF path the DXF module is taken; with 5 and a DWG path the second module, if
// there is one, else none. With 0 the main module comes first, even for DXF.
Module getUseLib(const std::string& path) {
  const int32_t wish = getArxData().preferredModule;
  const bool isMainAllowed = (wish & 4) == 0;
  const bool canDxf = Qv::IsValidDxfModule() && QvT::GetFileType(path) == Qv::FileType::dxf;
  const bool canSecond = Qv::IsValidKdDwgModule();
  // The DXF module counts only for paths of type DXF, so a favourite of 1 has no effect on other
  // files.
  if ((wish & 3) == 1 && canDxf) return Module::dxf;
  if ((wish & 3) == 2 && canSecond) return Module::secondDwg;
  if (isMainAllowed && Qv::IsValidDwgModule()) return Module::dwg;
  if (canDxf) return Module::dxf;
  if (canSecond) return Module::secondDwg;
  // Nothing is available here. If the main module is allowed, its absence is reported and it is
  // still answered, so the caller's status comes from `CQvDwgOpt`. If it is ruled out, `none`
  // leads to `eInvalidInput`.
  if (isMainAllowed) reportMissingDwgModule(path);
  return isMainAllowed ? Module::dwg : Module::none;
}

// Passes the status through unchanged, so that it can wrap a call in a `return`; only failures
// leave a line in the log.
Kyad::ErrorStatus report(const char* operation, Kyad::ErrorStatus status, const std::string& path) {
  if (status != Kyad::eOk) {
    Qv::writeLog(QvStringUtils::Format("%s error:%d,%s", operation, status, path.c_str()), Qv::kLogError);
  }
  return status;
}

}  // namespace

void KyDbDatabaseImp::keepUnreadFile(const std::string& path) {
  // A path with nothing at it needs no protection, and the drawing may be saved there later. The
  // absolute form still fits when the working directory changes.
  if (platform::pathKind(path) != platform::PathKind::missing)
    unreadFiles_.insert(platform::absolutePath(path));
}

void KyDbDatabaseImp::forgetUnreadFile(const std::string& path) {
  // Compares files and not texts, since one file can be reached by differently written paths.
  std::erase_if(unreadFiles_,
                [&path](const std::string& unread) { return platform::isSameFile(path, unread); });
}

bool KyDbDatabaseImp::mayBeWrittenTo(const std::string& path) const {
  return std::none_of(unreadFiles_.begin(), unreadFiles_.end(),
                      [&path](const std::string& unread) { return platform::isSameFile(path, unread); });
}

Kyad::ErrorStatus KyDbDatabase::readFile(const std::string& path, int32_t content, bool reinit,
                                         Qv::stuReadDwgParam* param) {
  // DXF has no case of its own: it goes the default way with DWG and unknown types, and
  // `getUseLib` sorts them out. `content` and `param` have an effect only on that way.
  switch (QvInIData::Instance()->getFileType(path)) {
    case Qv::FileType::qvweb:
    case Qv::FileType::qvdwg:
    case Qv::FileType::qvbuf:
      return data_->readQvFile(path, nullptr, reinit, nullptr);
    case Qv::FileType::dwf:
      return data_->readDwfFile(path, true, nullptr, reinit);
    default:
      return data_->readDwgFile(path, kUsualMode, false, nullptr, true, content, reinit, {}, param);
  }
}

Kyad::ErrorStatus KyDbDatabaseImp::readQvFile(const QvPathArgument& path, const char* text, bool reinit,
                                              void* param) {
  return readInto(database_, path, reinit, Format::own,
                  [&] { return CQvArxFileImp().Read(&database_, path.c_str(), text, param); });
}

Kyad::ErrorStatus KyDbDatabaseImp::readQvCoFile(const QvPathArgument& path, void* param, bool reinit) {
  const Kyad::ErrorStatus status = readInto(database_, path, reinit, Format::own, [&] {
    return CQvArxFileImp().readQvCoFile(path.c_str(), &database_, param);
  });
  // On failure `readInto` has recorded the path of the set, if anything exists there, but it knows
  // nothing of the parts.
  if (status == Kyad::eOk) return status;
  // There is no file at the path of a set, so its parts are the files that must not be written over.
  for (const std::string& part : QvCoFileOpt::findFirstParts(path)) keepUnreadFile(part);
  return status;
}

Kyad::ErrorStatus KyDbDatabaseImp::readDwgFile(const QvPathArgument& path, int32_t mode, bool flag,
                                               const char* text, bool, int32_t content, bool reinit,
                                               const KyDb::MapName& mapName, Qv::stuReadDwgParam* param) {
  return readInto(database_, path, reinit, Format::outside, [&] {
    getArxData().clearFirstReadMarker();
    const char* file = path.c_str();
    // An empty path counts as a successful read of nothing. With `reinit` this leaves an empty
    // drawing and a document without a name.
    if (path.empty()) return Kyad::eOk;
    switch (getUseLib(path)) {
      case Module::dwg:
        return report("readDwgFile",
                      CQvDwgOpt().readDwgFile(&database_, file, mode, flag, text, content, mapName, param),
                      path);
      case Module::dxf:
        return report("readDxfFile", QvDxfOpt().readDxfFile(&database_, file), path);
      case Module::secondDwg:
        return report("readDwgFile2", KdDwgOpt().readDwgFile(&database_, file), path);
      default:
        return Kyad::eInvalidInput;
    }
  });
}

Kyad::ErrorStatus KyDbDatabaseImp::readDwfFile(const QvPathArgument& path, bool, uint32_t* out, bool reinit) {
  return readInto(database_, path, reinit, Format::outside, [&] {
    getArxData().clearFirstReadMarker();
    // A missing module is only reported here. The status still depends on what `ImportDWF`
    // answers.
    if (!Qv::IsValidDwgModule()) reportMissingDwgModule(path);
    return CQvDwgOpt().ImportDWF(&database_, path.c_str(), out) ? Kyad::eOk : Kyad::eUnsupported;
  });
}

Kyad::ErrorStatus KyDbDatabaseImp::writeQvFile(const QvPathArgument& path, KyDb::KyDbQvgVersion,
                                               const char* text, int32_t, int32_t rabinHash, bool flag,
                                               void* data, const sutWriteFileParam* param) {
  const Kyad::ErrorStatus status = writeFrom(database_, path, [&] {
    // Measured inside the work, while `ReadyForSaving` is in force, so the extents belong to the
    // drawing as it is saved. Without a bound, a null pointer is passed on.
    const std::optional<KyDbExtents> extents = Qv::GetKyDbDatabaseBound(&database_, modelSpace());
    return CQvArxFileImp().saveAs(&database_, path.c_str(), text, rabinHash, extents ? &*extents : nullptr,
                                  flag, data, param);
  });
  // After a failure the document keeps its old name and its changes still count as unsaved.
  if (status == Kyad::eOk) endWith(database_, path);
  return status;
}

Kyad::ErrorStatus KyDbDatabaseImp::writeQvCoFile(const QvPathArgument& path, const sutWriteFileParam* param) {
  // One unread part is enough to refuse the whole set. That part is handed to `writeFrom` in place
  // of the path, so the line in the log names the file concerned.
  std::string unread;
  for (const std::string& part : QvCoFileOpt::findFirstParts(path)) {
    if (!mayBeWrittenTo(part)) unread = part;
  }
  const Kyad::ErrorStatus status = writeFrom(
      database_, unread, [&] { return CQvArxFileImp().writeQvCoFile(path.c_str(), &database_, param); });
  if (status != Kyad::eOk) return status;
  // The parts are looked up again, because writing may have created files that the first search
  // couldn't find.
  for (const std::string& part : QvCoFileOpt::findFirstParts(path)) forgetUnreadFile(part);
  return status;
}

// Chooses the module just as reading does, so `preferredModule` applies to both. The name of the
// document is left to `KyDbDatabase::saveAs`.
Kyad::ErrorStatus KyDbDatabaseImp::saveAs(KyDbDatabase*, const QvPathArgument& path, const void* data,
                                          const char* text, KyDb::KyDbDwgVersion version,
                                          KyDb::SaveType type) {
  return writeFrom(database_, path, [&] {
    const char* file = path.c_str();
    switch (getUseLib(path)) {
      case Module::dwg:
        return report("saveAs", CQvDwgOpt().saveAs(&database_, file, data, text, version, type), path);
      case Module::dxf:
        return report("writeDxfFile", QvDxfOpt().writeDxfFile(&database_, file), path);
      case Module::secondDwg:
        return report("writeDwgFile2", KdDwgOpt().writeDwgFile(&database_, file), path);
      default:
        return Kyad::eInvalidInput;
    }
  });
}

// The public readers of a single format always replace the drawing; adding to it is possible
// through `readFile` with `reinit` false.
Kyad::ErrorStatus KyDbDatabase::readDwgFile(const QvPathArgument& path, int32_t mode, bool flag,
                                            const char* text, int32_t content, const KyDb::MapName& mapName) {
  return data_->readDwgFile(path, mode, flag, text, true, content, true, mapName, nullptr);
}
Kyad::ErrorStatus KyDbDatabase::readQvFile(const QvPathArgument& path, const char* text, void* param) {
  return data_->readQvFile(path, text, true, param);
}
Kyad::ErrorStatus KyDbDatabase::readQvCoFile(const QvPathArgument& path) {
  return data_->readQvCoFile(path, nullptr, true);
}
Kyad::ErrorStatus KyDbDatabase::writeQvFile(const QvPathArgument& path, const sutWriteFileParam* param) {
  return writeQvFile(path, QvFileHead::kLatestRevision, nullptr, 1, 0, false, nullptr, param);
}
Kyad::ErrorStatus KyDbDatabase::writeQvFile(const QvPathArgument& path, KyDb::KyDbQvgVersion version,
                                            const char* text, int32_t unused, int32_t rabinHash, bool flag,
                                            void* data, const sutWriteFileParam* param) {
  return data_->writeQvFile(path, version, text, unused, rabinHash, flag, data, param);
}
Kyad::ErrorStatus KyDbDatabase::writeQvCoFile(const QvPathArgument& path, const sutWriteFileParam* param) {
  return data_->writeQvCoFile(path, param);
}

Kyad::ErrorStatus KyDbDatabase::saveAs(const QvPathArgument& path, const void* data, const char* text,
                                       KyDb::KyDbDwgVersion version, KyDb::SaveType type,
                                       unsigned char** buffer, int32_t* size) {
  if (buffer) *buffer = nullptr;
  if (size) *size = 0;
  const Kyad::ErrorStatus status = data_->saveAs(this, path, data, text, version, type);
  if (status != Kyad::eOk) return status;
  // A caller that passes both `buffer` and `size` keeps the document's name. With one or neither,
  // the document is named after `path`. The drawing counts as unchanged in both cases.
  const bool keepsName = buffer && size;
  keepsName ? markUnchanged(*this) : endWith(*this, path);
  return status;
}
