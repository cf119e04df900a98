#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "database/drawing/database.h"
#include "database/values/memory_filer.h"
#include "database/values/result_buffer.h"
#include "files/bytes/head.h"
#include "files/bytes/stream.h"
#include "files/records/word_map.h"

// What all records of a drawing file need while it is written or read.
class QvFileState {
 public:
  QvFileState(const QvFileState&) = delete;
  QvFileState& operator=(const QvFileState&) = delete;

  KyDbDatabase& database;
  QvStream* stream;          // where the record at hand goes, or comes from
  const char* section = "";  // these two are for the log
  const KyDbObject* object = nullptr;

  // The first failure. What was written or read after it means nothing.
  Kyad::ErrorStatus status() const { return status_ != Kyad::eOk ? status_ : stream->status(); }
  // Remembers what went wrong first, and where. Answers the status.
  Kyad::ErrorStatus fail(Kyad::ErrorStatus status, const std::string& reason);
  // UTF-8, for the log line of a file that can't be written or read; empty while nothing has failed.
  const std::string& failure() const { return failure_; }

  // In front of each section of the body. A single file just goes on.
  virtual void beginSection() {}

 protected:
  QvFileState(KyDbDatabase& database, QvStream& stream) : database(database), stream(&stream) {}
  virtual ~QvFileState() = default;

 private:
  friend class QvFileNesting;
  Kyad::ErrorStatus status_ = Kyad::eOk;
  std::string failure_;
  int depth_ = 0;
};

// Objects and dictionaries stand in each other's records. Each of them holds one of these while it is written
// or read, so that no file is deeper than the stack.
class QvFileNesting {
 public:
  explicit QvFileNesting(QvFileState& file) : file_(file) { ++file_.depth_; }
  ~QvFileNesting() { --file_.depth_; }
  QvFileNesting(const QvFileNesting&) = delete;
  QvFileNesting& operator=(const QvFileNesting&) = delete;

  // eDataShort when it is too deep.
  Kyad::ErrorStatus status() const;

 private:
  QvFileState& file_;
};

// Files name objects by 64-bit words that carry nothing but identity, 0 for none.
enum class QvFileWords : uint8_t { kSlots, kHandles };

// As it stands in the file.
struct QvFileIndexEntry {
  uint32_t length = 0;  // of the object's own fields
  uint32_t reserved = 0;
  uint64_t word = 0;
};
static_assert(sizeof(QvFileIndexEntry) == 16);

class QvFileWrite : public QvFileState {
 public:
  QvFileWrite(KyDbDatabase& database, QvStream& stream, QvFileWords words = QvFileWords::kSlots)
      : QvFileState(database, stream), words_(words) {}

  // The whole of a single file.
  Kyad::ErrorStatus Do(const QvFileHead& head);

  uint64_t wordOf(KyDbObjectId id) const;
  Kyad::ErrorStatus writeId(KyDbObjectId id) { return stream->writeHandle(wordOf(id)); }

  // For the section of entities: a set of parts orders and frames them in its own way.
  virtual bool ordersByHandle() const { return false; }
  virtual Kyad::ErrorStatus writeEntity(const KyDbObject& entity);

  void addIndexEntry(uint64_t word, uint32_t length) { index.push_back({.length = length, .word = word}); }
  // One for each object of the drawing, in the order of writing.
  std::vector<QvFileIndexEntry> index;

 private:
  QvFileWords words_;
};

// Puts an object that was just read where it belongs in the drawing, under the handle that it has already.
using QvFilePlace = std::function<Kyad::ErrorStatus(KyDbObject&)>;

class QvFileRead : public QvFileState {
 public:
  QvFileRead(KyDbDatabase& database, QvStream& stream, const QvFileHead& head)
      : QvFileRead(database, stream, head, stream.left()) {}
  // The map of words may take as much memory as a single file of `size` bytes would allow it.
  QvFileRead(KyDbDatabase& database, QvStream& stream, const QvFileHead& head, uint32_t size);

  // Reads the body that follows the head. Undo and displays of the drawing learn nothing of it.
  Kyad::ErrorStatus Do(const QvFileHead& head);

  // For the section of entities, which a set of parts may break off in front of a key, a count or an entity.
  virtual void beginItem() {}
  virtual Kyad::ErrorStatus readEntity(const QvFilePlace& place);

  const int32_t formatRevision;
  const KyDb::KyDbQvEntityFileVersion entityFileVersion;

  // The object that has the word in this file: null for one that wasn't read yet, or isn't a T.
  KyDbObjectId idOf(uint64_t word) const { return ids_.find(word); }
  template <class T>
  KyDbObjectId idOf(uint64_t word) const {
    const KyDbObjectId id = idOf(word);
    return T::cast(id.peek()) ? id : KyDbObjectId();
  }
  // The same for the word that comes next.
  template <class T>
  KyDbObjectId readId() {
    return idOf<T>(stream->readHandle());
  }

  // Gives the entries of the file's index. Asked at most once, when the first record comes that can't be
  // understood without them.
  std::function<std::vector<QvFileIndexEntry>()> readIndex;

  // When all records are read: gives objects the references that they couldn't have before, and erases what
  // only kept the place of an unknown object.
  void finish();

  // For the records of objects and chains.

  // The word stands for the object from now on, unless another one has it.
  void add(uint64_t word, KyDbHandle handle, KyDbObjectId id);
  // How long an object's own fields are; 0 when the index doesn't say.
  uint32_t indexSize(uint64_t word);

  // What `finish` has to do. Words are given in the order of an object's references.
  using Words = std::vector<uint64_t>;
  void addFileListIds(KyDbObjectId entity, const Words& words) { keepReferences(kFileList, entity, words); }
  void addIdReplace(KyDbObjectId object, const Words& words) { keepReferences(kFieldsByWord, object, words); }
  void addHandleReplace(KyDbObjectId object, const Words& handles) {
    keepReferences(kFieldsByHandle, object, handles);
  }
  void addExtendedData(KyDbObjectId object, QvExtendedData data);
  void addXrecordData(KyDbObjectId xrecord, QvResbufChain data);
  void addErase(KyDbObjectId object) { toErase_.push_back(object); }

  // Chains are read with words in place of ids.
  void applyIds(resbuf* chain) const;

  // Gives an object, or the drawing's variables, other references by filing it out and in again.
  template <class T>
  void replaceReferences(T& object, const KyArray<KyDbObjectId>& ids) const {
    QvFileRelpaceIdFilter filer(entityFileVersion);
    object.dwgOutFields(&filer);
    filer.replaceId(ids);
    filer.seek(0, 0);
    object.dwgInFields(&filer);
  }

 private:
  enum Reference : uint8_t { kFileList, kFieldsByWord, kFieldsByHandle };
  // Objects, and the words of all their references one behind the other.
  struct References {
    std::vector<std::pair<KyDbObjectId, size_t>> objects;
    Words words;
  };
  void keepReferences(Reference kind, KyDbObjectId object, const Words& words);
  void giveReferences(Reference kind);
  KyDbObjectId idOf(Reference kind, uint64_t word) const;

  QvWordMap ids_;
  // Objects that couldn't have the handle that the file gives them.
  std::unordered_map<uint64_t, KyDbObjectId> movedHandles_;
  std::vector<QvFileIndexEntry> index_;  // by word

  References references_[3];
  std::vector<std::pair<KyDbObjectId, QvExtendedData>> extendedData_;
  std::vector<std::pair<KyDbObjectId, QvResbufChain>> xrecordData_;
  std::vector<KyDbObjectId> toErase_;
};
