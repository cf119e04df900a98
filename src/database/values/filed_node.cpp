#include "database/values/filed_node.h"

#include "database/ids/id_list.h"
#include "database/values/variable_value.h"

using enum QvValueKind;

QvValueKind dxfCodeToValueKind(int32_t code) {
  constexpr int32_t kOrientation = 5008;  // a point in files, though in memory it has no value
  switch (qvNodeValue(code)) {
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
      return code == kOrientation ? kPoint : kNothing;
  }
}

void qvWriteNode(KyDbDwgFiler& filer, const resbuf& node) {
  const QvValueKind kind = dxfCodeToValueKind(node.type);
  filer.writeInt16(node.type);
  filer.writeUInt8(static_cast<uint8_t>(kind));
  const auto& value = node.value;
  KyDbObjectId id;
  switch (kind) {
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

resbuf* qvReadNode(KyDbDwgFiler& filer, const QvReadReference& readReference) {
  resbuf node{};
  uint8_t stored = 0;
  filer.readInt16(&node.type);
  filer.readUInt8(&stored);
  const auto kind = static_cast<QvValueKind>(stored);
  auto& value = node.value;
  KyGePoint3d point;
  QvStringA text;
  kds_binary bytes;
  switch (kind) {
    case kName:
    case kId:
      readReference(node, kind);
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
  return dxfCodeToValueKind(node.type) == kind ? qvCopyNode(node) : nullptr;
}
