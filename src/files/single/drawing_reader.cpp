/*
 * Turns a drawing file into objects of a drawing. The form that takes a path unpacks the file into
 * a stream and passes this to the other form, which checks the head and the end of the file before
 * it lets QvFileRead work on the database. A failed step is logged with its status and ends the
 * reading.
 */
#include "files/single/drawing_reader.h"

#include "files/bytes/container.h"
#include "files/records/index.h"
#include "foundation/log.h"

Kyad::ErrorStatus QvFileOpt::readFile(const QvPathArgument& path, KyDbDatabase* database, void*) {
  QvFileReadStream plain;
  const Kyad::ErrorStatus status = QvFileZip::decode(path, plain);
  if (status == Kyad::eOk) return readFile(plain, path, database);
  const std::string quoted = '"' + path + '"';
  if (status == Kyad::eFileNotOpened)
    Qv::writeLog("QvFileOpt::readFile open error, " + quoted, Qv::kLogError);
  Qv::writeLog("QvFileOpt::readFile decode error, " + quoted, Qv::kLogError);
  return status;
}

Kyad::ErrorStatus QvFileOpt::readFile(QvFileReadStream& plain, const std::string& name,
                                      KyDbDatabase* database) {
  const auto refuse = [&name](Kyad::ErrorStatus status, const std::string& failure) {
    Qv::writeLog(
        "QvFileOpt::readFile read.Do error,code:" + std::to_string(status) + ", \"" + name + "\", " + failure,
        Qv::kLogError);
    return status;
  };

  QvFileHead head;
  Kyad::ErrorStatus status = head.read(plain);
  if (status != Kyad::eOk) return refuse(status, "head, byte " + std::to_string(plain.tell()) + ": damaged");
  status = head.checkFormat();
  if (status != Kyad::eOk) return refuse(status, "head: another program made it");
  status = QvFileEnd::check(plain);
  if (status != Kyad::eOk) return refuse(status, "index: the end of the file is missing");

  QvFileRead file(*database, plain, head);
  // QvFileRead gets the index through this call, which holds plain by reference, so plain must
  // outlive file.
  file.readIndex = [&plain] { return QvFileEnd::readIndex(plain); };
  status = file.Do(head);
  return status == Kyad::eOk ? status : refuse(status, file.failure());
}
