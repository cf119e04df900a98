/*
 * Writes a drawing as a head, a body and an end with the index, either straight to its path or
 * packed. The longer form of saveAs settles the compression and calls the other one, which gathers
 * the lists for the head, runs QvFileWrite::Do on a stream and closes it. For a packed file that
 * stream is a temporary one, from which QvFileZip::encode then makes the file at the path.
 */
#include "files/single/drawing_writer.h"

#include <vector>

#include "database/ids/handle_table.h"
#include "files/bytes/container.h"
#include "files/records/body.h"
#include "files/records/index.h"
#include "foundation/log.h"
#include "services/resources.h"

namespace {

// A head with the lists from which a host learns what the drawing needs.
QvFileHead headWithLists(const KyDbDatabase& database, const QvStringA& callerText) {
  std::vector<QvStringA> fonts, images, pictures, externalReferences;
  Qv::GetTheFontUsed(&database, fonts);
  Qv::GetTheImageUsed(&database, images, true);
  Qv::GetTheImageBase64Used(&database, pictures);
  Qv::GetTheFromExternalReferenceUsed(&database, externalReferences);
  QvFileHead head;
  head.appendFontList(fonts);
  head.appendImageList(images);
  head.appendBase64ImageList(pictures);
  head.appendExternalReferenceList(externalReferences);
  head.append(QvFileHead::kCallerText, {callerText});
  return head;
}

}  // namespace

Kyad::ErrorStatus QvFileWrite::Do(const QvFileHead& head) {
  section = "head";
  const Kyad::ErrorStatus written = head.write(*stream);
  if (written != Kyad::eOk) return fail(written, "it doesn't take so many texts");
  // The end is written after a complete body alone. A reader that doesn't find it refuses the
  // file.
  return writeBody(*this) == Kyad::eOk ? QvFileEnd::write(*stream, index) : status();
}

Kyad::ErrorStatus QvFileOpt::saveAs(KyDbDatabase* database, const QvPathArgument& path, const char* text,
                                    int32_t compression, bool pointsAs2d, uint32_t rabinHash,
                                    const KyDbExtents* extents, bool, void*, const sutWriteFileParam* param) {
  sutWriteFileParam wanted = param ? *param : sutWriteFileParam{.compression = compression};
  // Text turns 0 into 1 even when param is given: a param with compression 0 and the text "x" lead
  // to a packed file, while a compression of 2 stays 2.
  if (text && *text && wanted.compression == 0) wanted.compression = 1;
  return saveAs(database, path, extents, wanted, rabinHash, pointsAs2d);
}

Kyad::ErrorStatus QvFileOpt::saveAs(KyDbDatabase* database, const QvPathArgument& path,
                                    const KyDbExtents* extents, const sutWriteFileParam& param,
                                    uint32_t rabinHash, bool pointsAs2d) {
  // A packed file is made from a plain one, which is a temporary file without a name.
  const bool isPacked = param.compression != 0;
  const Kyad::ErrorStatus notWritten = isPacked ? Kyad::eNoTemporaryFile : Kyad::eTargetNotWritten;
  QvFileWriteStream stream;
  QvFileWrite file(*database, stream);
  const auto refuse = [&](const std::string& step, Kyad::ErrorStatus status) {
    Qv::writeLog("QvFileOpt::saveAs " + step + (isPacked ? " failed" : " failed 2") +
                     ",code:" + std::to_string(status) + ", \"" + path + "\", " +
                     (stream.reason().empty() ? file.failure() : stream.reason()),
                 Qv::kLogError);
    return status;
  };
  if (!(isPacked ? stream.openTemporary() : stream.open(path))) return refuse("create file", notWritten);
  stream.pointsAs2d = pointsAs2d;

  QvFileHead lists = headWithLists(*database, param.callerText);
  lists.rabinHash = rabinHash;
  // For a packed file the lists go to encode, and the plain file inside gets a head without them
  // but with the same hash, extents and highest handle.
  QvFileHead head = isPacked ? QvFileHead() : lists;
  head.rabinHash = rabinHash;
  head.maxHandle = database->GetInteriorData()->getHandleTable()->getCurrentMaxHandle();
  if (extents) head.extents = *extents;
  const Kyad::ErrorStatus status = file.Do(head);
  if (status != Kyad::eOk) return refuse("write.Do", status);

  QvFileReadStream plain;
  // closeInto hands the temporary file over to plain, from which encode reads it. A file that
  // stays plain is finished by close, and nothing is left to do after it.
  if (!(isPacked ? stream.closeInto(plain) : stream.close())) return refuse("write.Do", notWritten);
  const Kyad::ErrorStatus packed =
      isPacked ? QvFileZip::encode(plain, path, lists, param.compression) : Kyad::eOk;
  if (packed != Kyad::eOk) Qv::writeLog("QvFileOpt::saveAs Encode failed, \"" + path + "\"", Qv::kLogError);
  return packed;
}
