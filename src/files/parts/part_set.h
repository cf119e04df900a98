#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "database/drawing/database.h"
#include "files/bytes/stream.h"
#include "platform/replacing_folder.h"

// A drawing as numbered files in one folder: "plan.qvweb" stands for "plan_0.qvweb.bin", "plan_1.qvweb.bin"
// and so on. Part 1 has the head, each section of the body begins a part of its own, and part 0 has the
// index. Ids are stored as handles, and each entity in a packed chunk of its own.
namespace QvCoFileOpt {

// The old set stays until the new one is complete. A failure leaves a line in the log; whatever keeps a part
// from being written gives eNoTemporaryFile.
Kyad::ErrorStatus saveAs(KyDbDatabase* database, const QvPathArgument& path,
                         const sutWriteFileParam* unused = nullptr);
// As `QvFileOpt::readFile`. A part that is missing, and a set that is replaced meanwhile, give eInvalidInput.
Kyad::ErrorStatus readFile(const QvPathArgument& path, KyDbDatabase* database, void* unused = nullptr);

// Of the parts that every set has, those that are there.
std::vector<std::string> findFirstParts(const std::string& path);

}  // namespace QvCoFileOpt

// The names of the parts, and which one is next.
class QvCoFileParts {
 public:
  static constexpr int32_t kNext = -1, kIndex = 0, kHead = 1;
  static constexpr uint8_t kPackedChunk = 1;

  // False for an empty path. One without a folder means the current folder.
  bool setPath(const std::string& path);
  // The part that was asked for last.
  int32_t number() const { return number_; }
  std::string pathOf(int32_t number) const { return files_->pathOf(nameOf(number)); }

 protected:
  std::string nameOf(int32_t number) const;
  // Only `kNext` moves the counter, which begins in front of part 1.
  std::string turnTo(int32_t number);

  std::optional<platform::FileSet> files_;

 private:
  std::string name_;
  int32_t counter_ = 0, number_ = 0;
};

// Writes the parts of one save: a stream that starts anew with each of them.
class QvCoFilePartSet final : public QvCoFileParts, public QvStream {
 public:
  // Both are false once anything has failed. Without `close` nothing is left of the new parts.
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

// Opens the parts for one read.
class QvCoFileReadStreamControls final : public QvCoFileParts {
 public:
  bool setPath(const std::string& path);
  // False for a part that is missing, empty or no regular file.
  bool openPart(int32_t number, QvFileReadStream& stream);
  const std::string& reason() const { return reason_; }
  // Whether a save has taken the set's place since `setPath`.
  bool wasReplaced() const { return !files_->isStillHeld(nameOf(kIndex)); }

 private:
  std::string reason_;
};
