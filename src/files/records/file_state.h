#pragma once

// What accompanies a drawing while its file is written or read: `QvFileWrite` and `QvFileRead`. All sections
// and records get one of these, and keep the first failure there.
//
// In files, objects refer to each other by words: 64-bit numbers that have no meaning beyond one file. While
// a file is read, `QvFileRead` knows which object has which word. An object may refer to one that comes later
// in the file. It is then read with a null id, and `finish` gives it the right one when all objects are
// there.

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

// What writing and reading have in common.
class QvFileState {
 public:
  QvFileState(const QvFileState&) = delete;
  QvFileState& operator=(const QvFileState&) = delete;

  KyDbDatabase& database;
  QvStream* stream;          // where the present record is written to, or read from
  const char* section = "";  // the section and the object at which the work is, for the log
  const KyDbObject* object = nullptr;

  // The first failure. What was written or read after it means nothing.
  Kyad::ErrorStatus status() const { return status_ != Kyad::eOk ? status_ : stream->status(); }
  // Remembers what went wrong first, and where. Answers the status.
  Kyad::ErrorStatus fail(Kyad::ErrorStatus status, const std::string& reason);
  // UTF-8, for the log line of a file that can't be written or read; empty while nothing has failed.
  const std::string& failure() const { return failure_; }

  // Called before each section of the body. A set of parts begins a new part here.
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

// Counts how deep objects and dictionaries stand in each other's records. Whoever writes or reads one makes a
// `QvFileNesting` for it and asks for the status, so that no file can use up the stack.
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

// Which words stand for the objects in a file: the slots of their records, or their handles. 0 stands for
// none.
enum class QvFileWords : uint8_t { kSlots, kHandles };

// An entry of the index, as it is stored in the file.
struct QvFileIndexEntry {
  uint32_t length = 0;  // of the object's own fields
  uint32_t reserved = 0;
  uint64_t word = 0;
};
static_assert(sizeof(QvFileIndexEntry) == 16);

// One drawing on its way into a file.
class QvFileWrite : public QvFileState {
 public:
  QvFileWrite(KyDbDatabase& database, QvStream& stream, QvFileWords words = QvFileWords::kSlots)
      : QvFileState(database, stream), words_(words) {}

  // Writes a whole file: head, body and index.
  Kyad::ErrorStatus Do(const QvFileHead& head);

  uint64_t wordOf(KyDbObjectId id) const;
  Kyad::ErrorStatus writeId(KyDbObjectId id) { return stream->writeHandle(wordOf(id)); }

  // What a set of parts does differently in the section of entities: it sorts them by handle, and packs each
  // by itself.
  virtual bool ordersByHandle() const { return false; }
  virtual Kyad::ErrorStatus writeEntity(const KyDbObject& entity);  // see entity_section.cpp

  void addIndexEntry(uint64_t word, uint32_t length) { index.push_back({.length = length, .word = word}); }
  // An entry for each object that was written, in that order.
  std::vector<QvFileIndexEntry> index;

 private:
  QvFileWords words_;
};

// A function that adds an object that was just read to its table, dictionary or block. The object knows the
// handle that it is to have.
using QvFilePlace = std::function<Kyad::ErrorStatus(KyDbObject&)>;

// One file on its way into a drawing.
class QvFileRead : public QvFileState {
 public:
  QvFileRead(KyDbDatabase& database, QvStream& stream, const QvFileHead& head)
      : QvFileRead(database, stream, head, stream.left()) {}
  // `size` limits the memory for the map of words: it may take as much as for a single file of that size.
  QvFileRead(KyDbDatabase& database, QvStream& stream, const QvFileHead& head, uint32_t size);

  // Reads the body that follows the head, see body.cpp. Undo forgets what it had recorded, and doesn't record
  // this.
  Kyad::ErrorStatus Do(const QvFileHead& head);

  // What a set of parts does differently in the section of entities. It may go on in the next part before the
  // word of a block, before a count, and before an entity: there `beginItem` is called.
  virtual void beginItem() {}
  virtual Kyad::ErrorStatus readEntity(const QvFilePlace& place);  // see entity_section.cpp

  const int32_t formatRevision;
  const KyDb::KyDbQvEntityFileVersion entityFileVersion;

  // The object that has the word in this file. Null when it hasn't been read yet, or is no T.
  KyDbObjectId idOf(uint64_t word) const { return ids_.find(word); }
  template <class T>
  KyDbObjectId idOf(uint64_t word) const {
    const KyDbObjectId id = idOf(word);
    return T::cast(id.peek()) ? id : KyDbObjectId();
  }
  // Reads a word and answers its object. Null when that hasn't been read yet, or is no T.
  template <class T>
  KyDbObjectId readId() {
    return idOf<T>(stream->readHandle());
  }

  // Reads the file's index. It is called at most once, when a record comes that can't be understood without
  // the index.
  std::function<std::vector<QvFileIndexEntry>()> readIndex;

  // To be called when all records have been read. Gives objects the references that they couldn't get before,
  // and erases the proxies that only stood in for objects of unknown classes.
  void finish();

  // What records of objects and chains of values need.

  // The word stands for the object from now on, unless another object has it. `handle` is the one that the
  // file gives the object.
  void add(uint64_t word, KyDbHandle handle, KyDbObjectId id);
  // How many bytes the fields of an object take; 0 when the index doesn't say.
  uint32_t indexSize(uint64_t word);

  // Leave work for `finish`. The words are those of an object's references, in the order of its fields.
  using Words = std::vector<uint64_t>;
  void addFileListIds(KyDbObjectId entity, const Words& words) { keepReferences(kFileList, entity, words); }
  void addIdReplace(KyDbObjectId object, const Words& words) { keepReferences(kFieldsByWord, object, words); }
  void addHandleReplace(KyDbObjectId object, const Words& handles) {
    keepReferences(kFieldsByHandle, object, handles);
  }
  void addExtendedData(KyDbObjectId object, QvExtendedData data);
  void addXrecordData(KyDbObjectId xrecord, QvResbufChain data);
  void addErase(KyDbObjectId object) { toErase_.push_back(object); }

  // Replaces the words in a chain of values by ids.
  void applyIds(resbuf* chain) const;

  // Gives an object, or the drawing's variables, other references: files it into memory, replaces the ids
  // there, and files it back.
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
  // Objects with the number of their references, and the words of all these references one after the other.
  struct References {
    std::vector<std::pair<KyDbObjectId, size_t>> objects;
    Words words;
  };
  void keepReferences(Reference kind, KyDbObjectId object, const Words& words);
  void giveReferences(Reference kind);
  KyDbObjectId idOf(Reference kind, uint64_t word) const;

  QvWordMap ids_;
  // Objects that couldn't get the handle that the file gives them, by that handle.
  std::unordered_map<uint64_t, KyDbObjectId> movedHandles_;
  std::vector<QvFileIndexEntry> index_;  // sorted by word

  References references_[3];
  std::vector<std::pair<KyDbObjectId, QvExtendedData>> extendedData_;
  std::vector<std::pair<KyDbObjectId, QvResbufChain>> xrecordData_;
  std::vector<KyDbObjectId> toErase_;
};
