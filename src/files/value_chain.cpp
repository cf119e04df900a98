/*
 * Writes and reads chains of typed values, and with them the data of xrecords, the extended data
 * of objects and the drawing's system variables. A chain is a mark, a count and then the nodes,
 * each with its type, its kind and its value. Ids come out of a file as plain words. Chains that
 * hold such words are therefore handed to the QvFileRead with the id of their object, while others
 * are set at once.
 */
#include "files/value_chain.h"

#include <algorithm>

#include "database/drawing/system_variables.h"
#include "database/ids/id_list.h"
#include "database/objects/xrecord.h"
#include "database/values/variable_value.h"
#include "files/filer.h"

namespace {

constexpr uint8_t kChainMark = 0xE9;
// Two bytes of type and one of kind, for a node without a value.
constexpr uint32_t kShortestNode = 3;
constexpr char kVariablesTag[9] = "SysVar";
// The six letters and the zero after them. The last two bytes of the tag are written and read but
// not compared.
constexpr size_t kComparedTag = 7;

// How files code values.
enum ValueKind : uint8_t {
  kNothing = 0,
  kName = 10,
  kText = 11,
  kPoint = 12,
  kReal = 13,
  kShort = 14,
  kLong = 15,
  kId = 16,
  kChunk = 17
};

constexpr int16_t kOrientation = 5008;  // holds a point in files alone

ValueKind kindOf(int type) {
  switch (qvNodeValue(type)) {
    case QvNodeValue::kShort:
      return kShort;
    case QvNodeValue::kLong:
      return kLong;
    case QvNodeValue::kReal:
      return kReal;
    case QvNodeValue::kPoint:
      return kPoint;
    case QvNodeValue::kName:
      return kName;
    case QvNodeValue::kId:
      return kId;
    case QvNodeValue::kString:
      return kText;
    case QvNodeValue::kChunk:
      return kChunk;
    default:
      // A type for which qvNodeValue knows no kind is stored without a value, except this one.
      return type == kOrientation ? kPoint : kNothing;
  }
}

void writeValue(QvFileFiler& filer, const resbuf& node, ValueKind kind) {
  const auto& value = node.value;
  KyDbObjectId id;
  switch (kind) {
    // Names and ids both end up as an object id in the file, which is why readNode has one case
    // for them.
    case kName:
      Qv::kydbGetObjectId(id, value.name);
      filer.writeObjectId(id);
      break;
    case kId:
      qvReadVariable(node, id);
      filer.writeObjectId(id);
      break;
    case kText:
      filer.writeString(value.string);
      break;
    case kPoint:
      filer.writePoint3d({value.point[0], value.point[1], value.point[2]});
      break;
    case kReal:
      filer.writeReal(value.real);
      break;
    case kShort:
      filer.writeInt16(value.shortValue);
      break;
    case kLong:
      filer.writeLong(value.longValue);
      break;
    case kChunk:
      filer.writeBChunk({value.chunk.bytes, value.chunk.bytes + value.chunk.length});
      break;
    case kNothing:
      break;
  }
}

// Null when the code in front of the value means another kind.
resbuf* readNode(QvStream& stream, QvFileFiler& filer) {
  resbuf node{};
  node.type = stream.take<int16_t>();
  const auto kind = stream.take<uint8_t>();
  auto& value = node.value;
  KyGePoint3d point;
  // Both stand outside the switch because node points into them until qvCopyNode has run.
  QvStringA text;
  kds_binary bytes;
  switch (kind) {
    case kName:
    case kId:
      value.id.word = stream.take<uint64_t>();
      break;
    case kText:
      filer.readString(text);
      value.string = text.bytes().data();
      break;
    case kPoint:
      filer.readPoint3d(&point);
      value.point[0] = point.x;
      value.point[1] = point.y;
      value.point[2] = point.z;
      break;
    case kReal:
      filer.readReal(&value.real);
      break;
    case kShort:
      filer.readInt16(&value.shortValue);
      break;
    case kLong:
      filer.readLong(&value.longValue);
      break;
    case kChunk:
      filer.readBChunk(&bytes);
      value.chunk = {static_cast<uint32_t>(bytes.size()), bytes.data()};
      break;
    default:
      break;
  }
  // The value has been taken from the stream by now even if the node is dropped, so the next node
  // is read from its own start. Type 5008 with kind 12 is kept; with kind 14 its short value is
  // read and the result is null.
  return kindOf(node.type) == kind ? qvCopyNode(node) : nullptr;
}

bool holdsWords(const resbuf* chain) {
  for (const resbuf* node = chain; node; node = node->next) {
    const ValueKind kind = kindOf(node->type);
    if ((kind == kName || kind == kId) && node->value.id.word != 0) return true;
  }
  return false;
}

}  // namespace

Kyad::ErrorStatus writeChain(QvFileWrite& file, const resbuf* chain) {
  int32_t count = 0;
  // The count stands in front of the nodes, so the chain is walked twice. A null chain is written
  // with a count of 0.
  for (const resbuf* node = chain; node; node = node->next) ++count;
  QvFileFiler filer(file, 1);
  filer.writeUInt8(kChainMark);
  filer.writeLong(count);
  for (const resbuf* node = chain; node; node = node->next) {
    const ValueKind kind = kindOf(node->type);
    filer.writeInt16(node->type);
    filer.writeUInt8(kind);
    writeValue(filer, *node, kind);
  }
  return file.status();
}

Kyad::ErrorStatus readChain(QvFileRead& file, QvResbufChain& chain) {
  QvStream& stream = *file.stream;
  stream.skip(sizeof kChainMark);
  const auto count = stream.take<int32_t>();
  // Refuses a count for which the stream is too short, before the loop starts: with 30 bytes left,
  // 10 values pass and 11 don't. A negative count passes and then reads no node.
  if (count > 0 && static_cast<uint32_t>(count) > stream.left() / kShortestNode) {
    return file.fail(Kyad::eDataShort, "a chain of " + std::to_string(count) + " values");
  }
  // readNode takes ids from the stream itself, so the filer gets no list to collect them in.
  QvFileFiler filer(file, 1, nullptr);
  KrxDbgRbList nodes;
  for (int32_t i = 0; i < count && stream.status() == Kyad::eOk; ++i) {
    if (resbuf* node = readNode(stream, filer)) nodes.addTail(node);
  }
  chain.reset(nodes.orphanData());
  return file.status();
}

Kyad::ErrorStatus readXrecordData(QvFileRead& file, KyDbXrecord& xrecord) {
  QvResbufChain chain;
  const Kyad::ErrorStatus status = readChain(file, chain);
  if (status != Kyad::eOk) return status;
  // Ids in the chain are still words of the file here. Such a chain goes to file together with the
  // xrecord's id and isn't set yet.
  if (holdsWords(chain.get())) {
    file.addXrecordData(xrecord.objectId(), std::move(chain));
  } else {
    xrecord.SetInnerData(chain.release());
  }
  return Kyad::eOk;
}

Kyad::ErrorStatus writeExtendedData(QvFileWrite& file, const KyDbObject& object) {
  static const QvExtendedData none;
  // An object without data still gets a count of 0, because readExtendedData expects a count.
  const QvExtendedData* held = object.isNewObject() ? nullptr : object.GetInnerExData();
  const QvExtendedData& data = held ? *held : none;
  if (data.size() > UINT16_MAX) return file.fail(Kyad::eInvalidInput, "too many applications have data");
  file.stream->put(static_cast<uint16_t>(data.size()));
  for (const auto& [application, chain] : data) {
    writeText(file, application);
    writeChain(file, chain.get());
  }
  return file.status();
}

Kyad::ErrorStatus readExtendedData(QvFileRead& file, KyDbObject& object) {
  QvExtendedData data;
  bool waits = false;
  for (auto count = file.stream->take<uint16_t>(); count > 0; --count) {
    const QvStringA application = foldDrawingText(readText(file));
    QvResbufChain chain;
    const Kyad::ErrorStatus status = readChain(file, chain);
    if (status != Kyad::eOk) return status;
    // One chain with ids makes all data of the object wait, since it is handed over as a whole.
    waits |= holdsWords(chain.get());
    if (chain) data.emplace(application, std::move(chain));  // the first one wins
  }
  // The chains of a new object have been read, too, which keeps the stream in step, but they are
  // dropped.
  if (data.empty() || object.isNewObject()) return file.status();
  if (waits) {
    file.addExtendedData(object.objectId(), std::move(data));
  } else {
    object.SetInnerExData(std::move(data));
  }
  return file.status();
}

Kyad::ErrorStatus writeSystemVariables(QvFileWrite& file) {
  file.stream->write(kVariablesTag, sizeof kVariablesTag);
  QvDabebaseSystemVariable& variables = *file.database.GetInteriorData()->SysVar();
  QvFileFiler filer(file, 1);
  const Kyad::ErrorStatus status = variables.dwgOutFields(&filer);
  if (status != Kyad::eOk) return file.fail(status, "the variables can't be written");
  return writeChain(file, variables.GetInnerExData().get());
}

// All objects are there by now, so the ids can be, too.
Kyad::ErrorStatus readSystemVariables(QvFileRead& file) {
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
  // One id for each word and in the same order, as replaceReferences gets nothing else to match
  // them by.
  for (const uint64_t word : words) ids.append(file.idOf(word));
  file.replaceReferences(variables, ids);

  QvResbufChain chain;
  // A failure here comes after the variables have been filled, and they aren't put back.
  const Kyad::ErrorStatus chainStatus = readChain(file, chain);
  if (chainStatus != Kyad::eOk) return chainStatus;
  file.applyIds(chain.get());
  variables.SetInnerExData(chain.get());
  return Kyad::eOk;
}
