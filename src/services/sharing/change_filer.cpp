/*
 * Turns the values of database objects into archive bytes and back. `write` and `read` pick the
 * type by the kind of value and pass it to `put` and `get`, whose branches must agree byte for
 * byte, because apart from counts nothing in the data says what follows. Object ids travel as
 * handles in hexadecimal text and are looked up in this filer's database on reading. Extended data
 * goes through the same functions, node by node.
 */
#include "services/sharing/change_filer.h"

#include <charconv>
#include <type_traits>

#include "database/drawing/database.h"
#include "database/ids/handle_table.h"
#include "database/values/filed_node.h"
#include "foundation/text.h"

namespace {

// Calls `use` with each coordinate of a point, a vector or a scale.
template <class T, class Use>
void eachCoordinate(T& value, Use use) {
  // A scale is told by its `sx`. A point or vector without `z` gives two coordinates, so it takes
  // 16 bytes and not 24.
  if constexpr (requires { value.sx; }) {
    use(value.sx);
    use(value.sy);
    use(value.sz);
  } else {
    use(value.x);
    use(value.y);
    if constexpr (requires { value.z; }) use(value.z);
  }
}

}  // namespace

KyDbHandle QvCooperateDwgFiler::handleOf(std::string_view text) {
  uint64_t value = 0;
  const char* end = text.data() + text.size();
  // The whole text must be hexadecimal: "1F" gives 31, but "1G" stops at the G and gives the null
  // handle. So do an empty text and a number over 64 bits, which leave `value` at 0.
  return KyDbHandle(std::from_chars(text.data(), end, value, 16).ptr == end ? value : 0);
}

KyDbObjectId QvCooperateDwgFiler::idOf(const KyDbDatabase& database, KyDbHandle handle) {
  const KyDbObjectId id = database.GetInteriorData()->getHandleTable()->findObjectId(handle);
  // Run-time objects are refused here as in `putId`, so a handle can't lead to one.
  return id.isValid() && !id.record()->has(QvIdRecord::kRunTime) ? id : KyDbObjectId();
}

void QvCooperateDwgFiler::writeHandle(KyDbHandle handle) {
  // Sixteen digits of a 64-bit handle and the closing zero.
  char text[17];
  handle.getIntoAsciiBuffer(text);
  archive_.writeString(text);
}

void QvCooperateDwgFiler::putId(KyDbObjectId id) {
  const KyDbObject* object = id.peek();
  if (!object || object->database() != &database_ || id.record()->has(QvIdRecord::kRunTime)) {
    // An empty text stands for no reference. `get` reads it as a null id without reporting a lost
    // one.
    return archive_.writeString({});
  }
  if (object->imp()->handle().isNull()) QvT::Bug("Qv:: writeObjectIdToHandle handle null");
  writeHandle(object->imp()->handle());
  // Gathers the ids that were really written as handles, if the caller wants them.
  if (written_) written_->push_back(id);
}

template <class T>
void QvCooperateDwgFiler::put(const T& value) {
  // This has to come before the arithmetic branch, which would also accept bool and write it in
  // `sizeof(bool)` bytes rather than four.
  if constexpr (std::is_same_v<T, bool>) {
    archive_.writeInt32(value);
  } else if constexpr (std::is_arithmetic_v<T>) {
    archive_.write(&value, sizeof value);
  } else if constexpr (std::is_base_of_v<KyDbObjectId, T>) {
    putId(value);
  } else if constexpr (std::is_same_v<T, KyCmColor>) {
    archive_.writeUInt32(value.color());
  } else if constexpr (std::is_same_v<T, QvStringA>) {
    archive_.writeString(value.bytes());
  } else if constexpr (std::is_same_v<T, kds_binary>) {
    archive_.writeChunk(value.data(), value.size());
  } else {
    eachCoordinate(value, [this](double coordinate) { archive_.writeDouble(coordinate); });
  }
}

template <class T>
void QvCooperateDwgFiler::get(T& value) {
  if constexpr (std::is_same_v<T, bool>) {
    value = archive_.readInt32() != 0;
  } else if constexpr (std::is_arithmetic_v<T>) {
    // A failed read leaves its destination untouched, so the value is set here.
    if (!archive_.read(&value, sizeof value)) value = 0;
  } else if constexpr (std::is_base_of_v<KyDbObjectId, T>) {
    const std::string_view handle = archive_.takeString();
    value = idOf(database_, handleOf(handle));
    // A handle was sent but leads to no usable object here. That differs from a reference that was
    // null from the start.
    hasLostReference_ |= value.isNull() && !handle.empty();
  } else if constexpr (std::is_same_v<T, KyCmColor>) {
    value.setColor(archive_.readUInt32());
  } else if constexpr (std::is_same_v<T, QvStringA>) {
    value.bytes() = archive_.takeString();
  } else if constexpr (std::is_same_v<T, kds_binary>) {
    const std::string_view bytes = archive_.takeChunk();
    value.assign(bytes.begin(), bytes.end());
  } else {
    eachCoordinate(value, [this](double& coordinate) { coordinate = archive_.readDouble(); });
  }
}

Kyad::ErrorStatus QvCooperateDwgFiler::read(Value kind, void* value) {
  // After a failure the rest of the data can't be understood, so it is skipped.
  while (archive_.hasFailed() && !archive_.isEnd()) archive_.skip(1);
  // Once the data is used up, `get` still sets the value, to zero, false, empty or null, so the
  // caller isn't left with an old one.
  switch (kind) {
#define KY_READ(Name, Type)          \
  case Value::k##Name:               \
    get(*static_cast<Type*>(value)); \
    break;
    KY_FILER_VALUES(KY_READ)
#undef KY_READ
  }
  return readStatus();
}

Kyad::ErrorStatus QvCooperateDwgFiler::write(Value kind, const void* value) {
  switch (kind) {
#define KY_WRITE(Name, Type)               \
  case Value::k##Name:                     \
    put(*static_cast<const Type*>(value)); \
    break;
    KY_FILER_VALUES(KY_WRITE)
#undef KY_WRITE
  }
  return writeStatus();
}

Kyad::ErrorStatus QvCooperateDwgFiler::writeXdata(const QvExtendedData& data) {
  // The number of applications is stored in 16 bits. The test comes before the first write, so a
  // refusal leaves the archive as it was.
  if (data.size() > UINT16_MAX) return Kyad::eInvalidInput;
  archive_.writeUInt16(static_cast<uint16_t>(data.size()));
  for (const auto& [application, chain] : data) {
    int32_t count = 0;
    // The nodes are counted in a pass of their own because `getChain` needs the number before the
    // first node.
    for (const resbuf* node = chain.get(); node; node = node->next) ++count;
    put(application);
    put(count);
    for (const resbuf* node = chain.get(); node; node = node->next) qvWriteNode(*this, *node);
  }
  return writeStatus();
}

QvResbufChain QvCooperateDwgFiler::getChain() {
  const QvReadReference readReference = [this](resbuf& node, QvValueKind kind) {
    KyDbObjectId id;
    get(id);
    // The node's kind decides the form in which the resolved id is stored: as an ads name, or as
    // the old id with its serial number.
    if (kind == QvValueKind::kName) {
      Qv::kydbGetAdsName(node.value.name, id);
    } else {
      node.value.id = {id.asOldId(), QvKeptId(id).serial()};
    }
  };
  KrxDbgRbList nodes;
  // A damaged count may be huge, so the loop also ends at the first failure. A node that can't be
  // made is left out but still counts.
  for (int32_t count = archive_.readInt32(); count > 0 && !archive_.hasFailed(); --count) {
    if (resbuf* node = qvReadNode(*this, readReference)) nodes.addTail(node);
  }
  return QvResbufChain(nodes.orphanData());
}

Kyad::ErrorStatus QvCooperateDwgFiler::readXdata(QvExtendedData& data) {
  for (uint16_t count = archive_.readUInt16(); count > 0 && !archive_.hasFailed(); --count) {
    QvStringA application = foldDrawingText(archive_.readString());
    // An application whose chain comes out empty gets no entry.
    if (QvResbufChain chain = getChain()) data.emplace(std::move(application), std::move(chain));
  }
  return readStatus();
}
