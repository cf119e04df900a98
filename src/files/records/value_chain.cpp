/*
 * Writes and reads chains of typed values, and what is built on them: xrecords, the extended data
 * of objects, and the drawing's variables. A chain is a mark, a count and the nodes. On reading,
 * references arrive as words of the file, not as ids. An object's chain with such words is left
 * with the file state until later, while one without them goes to the object at once. The
 * variables turn their words into ids on the spot.
 */
#include "files/records/value_chain.h"

#include <algorithm>

#include "database/drawing/system_variables.h"
#include "database/objects/xrecord.h"
#include "database/values/filed_node.h"
#include "files/records/filer.h"
#include "files/records/object_record.h"

namespace {

constexpr uint8_t kChainMark = 0xE9;
constexpr uint32_t kShortestNode = 3;
constexpr char kVariablesTag[9] = "SysVar";
// The six letters and the zero after them. All nine bytes of the tag are written and read, but the
// last two aren't compared.
constexpr size_t kComparedTag = 7;

// Tells whether a chain has to wait for ids. A word of 0 refers to nothing, so a chain whose
// references are all 0 needn't wait.
bool holdsWords(const resbuf* chain) {
  for (const resbuf* node = chain; node; node = node->next) {
    const QvValueKind kind = dxfCodeToValueKind(node->type);
    if ((kind == QvValueKind::kName || kind == QvValueKind::kId) && node->value.id.word != 0) return true;
  }
  return false;
}

}  // namespace

Kyad::ErrorStatus QvFileResbufObject::write(QvFileWrite& file, const resbuf* chain) {
  // A null chain is written with a count of 0, so a reader finds a chain here in any case.
  int32_t count = 0;
  for (const resbuf* node = chain; node; node = node->next) ++count;
  QvFileFiler filer(file, 1);
  filer.writeUInt8(kChainMark);
  filer.writeLong(count);
  for (const resbuf* node = chain; node; node = node->next) qvWriteNode(filer, *node);
  return file.status();
}

Kyad::ErrorStatus QvFileResbufObject::read(QvFileRead& file, QvResbufChain& chain) {
  QvStream& stream = *file.stream;
  stream.skip(sizeof kChainMark);
  const auto count = stream.take<int32_t>();
  // Stops a count that the rest of the file can't hold before any node is made: with 30 bytes
  // left, 10 nodes may follow, and a count of 11 fails. Dividing the bytes, rather than
  // multiplying the count, can't overflow. The test for more than 0 must come before the cast,
  // which would make a huge number of -1.
  if (count > 0 && static_cast<uint32_t>(count) > stream.left() / kShortestNode) {
    return file.fail(Kyad::eDataShort, "a chain of " + std::to_string(count) + " values");
  }
  QvFileFiler filer(file, 1, nullptr);
  // Keeps the word as it is, because the object it stands for may come later in the file.
  const QvReadReference readWord = [&stream](resbuf& node, QvValueKind) {
    node.value.id.word = stream.readHandle();
  };
  KrxDbgRbList nodes;
  for (int32_t i = 0; i < count && stream.status() == Kyad::eOk; ++i) {
    if (resbuf* node = qvReadNode(filer, readWord)) nodes.addTail(node);
  }
  chain.reset(nodes.orphanData());
  return file.status();
}

Kyad::ErrorStatus QvFileXrecord::write(QvFileWrite& file, const KyDbXrecord& xrecord) {
  if (QvFileKyDbObject::write(file, xrecord) != Kyad::eOk) return file.status();
  return QvFileResbufObject::write(file, xrecord.GetInnerData());
}

Kyad::ErrorStatus QvFileXrecord::read(QvFileRead& file, KyDbXrecord& xrecord, const QvFilePlace& place) {
  if (QvFileKyDbObject::read(file, xrecord, place) != Kyad::eOk) return file.status();
  QvResbufChain chain;
  const Kyad::ErrorStatus status = QvFileResbufObject::read(file, chain);
  if (status != Kyad::eOk) return status;
  // `place` has had its turn by now, so `objectId` can tell whose chain is waiting.
  if (holdsWords(chain.get())) {
    file.addXrecordData(xrecord.objectId(), std::move(chain));
  } else {
    xrecord.SetInnerData(chain.release());
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus QvFileExData::write(QvFileWrite& file, const KyDbObject& object) {
  static const QvExtendedData none;
  // A new object is written as having no data, but its count of 0 still goes into the file, as
  // `read` expects one.
  const QvExtendedData* held = object.isNewObject() ? nullptr : object.GetInnerExData();
  const QvExtendedData& data = held ? *held : none;
  // The count has 16 bits: 65535 still fits, while 65536 would be written as 0.
  if (data.size() > UINT16_MAX) return file.fail(Kyad::eInvalidInput, "too many applications have data");
  file.stream->put(static_cast<uint16_t>(data.size()));
  for (const auto& [application, chain] : data) {
    writeText(file, application);
    QvFileResbufObject::write(file, chain.get());
  }
  return file.status();
}

Kyad::ErrorStatus QvFileExData::read(QvFileRead& file, KyDbObject& object) {
  QvExtendedData data;
  bool waits = false;
  for (auto count = file.stream->take<uint16_t>(); count > 0; --count) {
    const QvStringA application = foldDrawingText(readText(file));
    QvResbufChain chain;
    const Kyad::ErrorStatus status = QvFileResbufObject::read(file, chain);
    if (status != Kyad::eOk) return status;
    waits |= holdsWords(chain.get());
    if (chain) data.emplace(application, std::move(chain));  // the first chain of an application counts
  }
  // The data of a new object is dropped only here, after it has been read, so that the stream
  // stands at what follows.
  if (data.empty() || object.isNewObject()) return file.status();
  if (waits) {
    file.addExtendedData(object.objectId(), std::move(data));
  } else {
    object.SetInnerExData(std::move(data));
  }
  return file.status();
}

Kyad::ErrorStatus QvFileSystemVariable::write(QvFileWrite& file) {
  file.stream->write(kVariablesTag, sizeof kVariablesTag);
  QvDabebaseSystemVariable& variables = *file.database.GetInteriorData()->SysVar();
  QvFileFiler filer(file, 1);
  const Kyad::ErrorStatus status = variables.dwgOutFields(&filer);
  if (status != Kyad::eOk) return file.fail(status, "the variables can't be written");
  // The temporary owns the chain and lives until `write` has returned.
  return QvFileResbufObject::write(file, QvResbufChain(variables.GetInnerExData()).get());
}

// The variables come last in the file, so all objects exist, and ids need not wait for `QvFileRead::finish`.
Kyad::ErrorStatus QvFileSystemVariable::read(QvFileRead& file) {
  char tag[sizeof kVariablesTag] = {};
  file.stream->read(tag, sizeof tag);
  if (!std::equal(tag, tag + kComparedTag, kVariablesTag)) {
    return file.fail(Kyad::eNoSystemVariables, "the drawing's variables don't stand here");
  }
  QvDabebaseSystemVariable& variables = *file.database.GetInteriorData()->SysVar();
  std::vector<uint64_t> words;
  QvFileFiler filer(file, 1, &words);
  const Kyad::ErrorStatus status = variables.dwgInFields(&filer);
  if (status != Kyad::eOk) return file.fail(status, "the variables end too early");
  KyArray<KyDbObjectId> ids;
  // One id for each word, in the order of reading, so that a position means the same reference in
  // both lists.
  for (const uint64_t word : words) ids.append(file.idOf(word));
  file.replaceReferences(variables, ids);

  QvResbufChain chain;
  const Kyad::ErrorStatus chainStatus = QvFileResbufObject::read(file, chain);
  if (chainStatus != Kyad::eOk) return chainStatus;
  // Has to come before the variables get the chain, which would otherwise hold words where ids
  // belong.
  file.applyIds(chain.get());
  variables.SetInnerExData(chain.get());
  return Kyad::eOk;
}
