#pragma once

// A drawing as a set of numbered files in one folder, its parts. "plan.qvweb" stands for "plan_0.qvweb.bin",
// "plan_1.qvweb.bin" and so on; there is no file "plan.qvweb" itself.
//
// A set has the same pieces as a single file, see files/records/body.h. Part 1 is the head. Each section of
// the body begins a new part, and the section of entities may take several. Part 0 is the index, and is
// written last. There are two more differences: the words for objects are their handles, and each entity is a
// packed chunk of its own.

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/drawing/database.h"
#include "files/bytes/stream.h"
#include "platform/replacing_folder.h"

namespace QvCoFileOpt {

// Saves a drawing as a set of parts. The old set stays until the new one is complete. A failure leaves a line
// in the log. The status is eNoTemporaryFile whenever a part can't be written.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path,
                         const sutWriteFileParam* unused = nullptr);
// Reads a set of parts into a drawing, as `QvFileOpt::readFile` does with a single file. eInvalidInput when a
// part is missing, and when somebody has replaced the set meanwhile.
Kyad::ErrorStatus readFile(const QvPathArgument& path, KyDbDatabase* database, void* unused = nullptr);

// The paths of the parts of a set that exist, among those that every set has.
std::vector<std::string> findFirstParts(const std::string& path);

}  // namespace QvCoFileOpt

// Makes the names of the parts, and counts which one is next.
class QvCoFileParts {
 public:
  static constexpr int32_t kNext = -1, kIndex = 0, kHead = 1;
  static constexpr uint8_t kPackedChunk = 1;

  // Says where the set is: "folder/plan.qvweb". Without a folder it is in the current one. False for an empty
  // path.
  bool setPath(const std::string& path);
  // The part that was asked for last.
  int32_t number() const { return number_; }
  std::string pathOf(int32_t number) const { return files_->pathOf(nameOf(number)); }

 protected:
  std::string nameOf(int32_t number) const;
  // The name of a part. `kNext` means the one after the last `kNext`, beginning with part 1.
  std::string turnTo(int32_t number);

  std::optional<platform::FileSet> files_;

 private:
  std::string name_;
  int32_t counter_ = 0, number_ = 0;
};

// Writes the parts of a new set. It is a stream, which starts anew with each part.
class QvCoFilePartSet final : public QvCoFileParts, public QvStream {
 public:
  // `openPart` begins a part, and `close` puts all parts in their places. After any failure both answer
  // false. Without `close` nothing is left of the new parts.
  bool openPart(int32_t number);
  bool close();
  // What failed, for the log.
  std::string reason() const { return folder_ ? folder_->failure() : ""; }

 private:
  bool flush();
  Kyad::ErrorStatus nextOutput() override;

  std::optional<platform::ReplacingFolder> folder_;
  std::vector<char> block_ = std::vector<char>(size_t{64} << 10);
};

// Opens the parts of a set that is read.
class QvCoFileReadStreamControls final : public QvCoFileParts {
 public:
  bool setPath(const std::string& path);
  // False for a part that is missing, empty or no regular file.
  bool openPart(int32_t number, QvFileReadStream& stream);
  const std::string& reason() const { return reason_; }
  // Whether somebody has saved another set at this place since `setPath`.
  bool wasReplaced() const { return !files_->isStillHeld(nameOf(kIndex)); }

 private:
  std::string reason_;
};
