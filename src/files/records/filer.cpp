/*
 * Codes the values of an object's fields for a drawing file, in both directions. `QvFileFiler`
 * gets a kind and an untyped pointer; a switch turns the kind into a type, and `fileValue` passes
 * the value to `Output` or `Input`, which use the stream. The bytes don't tell kind or width, so
 * reading needs the same order of fields and the same `realsAsFloat` and `pointsAs2d` as writing.
 */
#include "files/records/filer.h"

#include <type_traits>

namespace {

// The length goes into an `int16_t`, so this must not exceed 32767.
constexpr size_t kLongestText = 32766;

// `Output` writes values and `Input` reads them, by functions of the same names. So `fileValue` says only
// once, for both directions, what each kind of value consists of.
struct Output {
  QvFileWrite& file;
  QvStream& stream;
  std::vector<uint64_t>* words;

  template <class T>
  void number(T value) const {
    stream.put(value);
  }
  void flag(bool value) const { stream.put<uint8_t>(value); }
  void real(double value) const {
    // A float takes 4 bytes instead of 8 and loses precision: 0.1 comes back as about
    // 0.1000000015.
    stream.realsAsFloat ? stream.put(static_cast<float>(value)) : stream.put(value);
  }
  void missing(double) const {}
  void id(KyDbObjectId value) const {
    const uint64_t word = file.wordOf(value);
    // A zero word is noted too, which keeps the list in step with the id fields.
    if (words) words->push_back(word);
    stream.writeHandle(word);
  }
  void color(const KyCmColor& value) const { stream.put(value.color()); }
  Kyad::ErrorStatus text(const QvStringA& value) const { return writeText(file, value); }
  void chunk(const kds_binary& bytes) const {
    const auto length = static_cast<uint32_t>(bytes.size());
    stream.put(length);
    stream.write(bytes.data(), length);
  }
};

struct Input {
  QvFileRead& file;
  QvStream& stream;
  std::vector<uint64_t>* words;

  template <class T>
  void number(T& value) const {
    value = stream.take<T>();
  }
  void flag(bool& value) const { value = stream.take<uint8_t>() != 0; }
  void real(double& value) const {
    value = stream.realsAsFloat ? stream.take<float>() : stream.take<double>();
  }
  void missing(double& value) const { value = 0; }
  void id(KyDbObjectId& value) const {
    const auto word = stream.readHandle();
    if (words) words->push_back(word);
    value.setNull();
  }
  void color(KyCmColor& value) const {
    const auto color = stream.take<uint32_t>();
    // After a failed read the color stays as it was.
    if (stream.status() == Kyad::eOk) value.setColor(color);
  }
  Kyad::ErrorStatus text(QvStringA& value) const {
    value = readText(file);
    return Kyad::eOk;
  }
  void chunk(kds_binary& bytes) const {
    const auto length = stream.take<uint32_t>();
    bytes.clear();
    // Comes before the resize, so that a damaged length, such as 4 billion with 10 bytes left,
    // doesn't allocate that much.
    if (length > stream.left()) {
      stream.skip(length);
      return;
    }
    bytes.resize(length);
    stream.read(bytes.data(), length);
  }
};

template <KyDbDwgFiler::Value kind, class Direction, class T>
Kyad::ErrorStatus fileValue(const Direction& to, T& value) {
  using Value = KyDbDwgFiler::Value;
  using Type = std::remove_const_t<T>;
  // The order matters, since doubles and bools are arithmetic too: further down, a real would
  // ignore `realsAsFloat`, and a bool would go to `number` instead of `flag`.
  if constexpr (kind == Value::kReal) {
    to.real(value);
  } else if constexpr (std::is_same_v<Type, bool>) {
    to.flag(value);
  } else if constexpr (std::is_arithmetic_v<Type>) {
    to.number(value);
  } else if constexpr (std::is_base_of_v<KyDbObjectId, Type>) {
    to.id(value);
  } else if constexpr (std::is_same_v<Type, KyCmColor>) {
    to.color(value);
  } else if constexpr (std::is_same_v<Type, QvStringA>) {
    return to.text(value);
  } else if constexpr (std::is_same_v<Type, kds_binary>) {
    to.chunk(value);
  } else if constexpr (std::is_same_v<Type, KyGeScale3d>) {
    to.real(value.sx);
    to.real(value.sy);
    to.real(value.sz);
  } else {
    to.real(value.x);
    to.real(value.y);
    if constexpr (requires { value.z; }) {
      // Only the kind `kPoint3d` can lose its z. With floats, the point (1, 2, 5) then takes 8
      // bytes and comes back as (1, 2, 0).
      const bool isFlat = kind == Value::kPoint3d && to.stream.pointsAs2d;
      isFlat ? to.missing(value.z) : to.real(value.z);
    }
  }
  return to.stream.status();
}

}  // namespace

Kyad::ErrorStatus writeText(QvFileWrite& file, const QvStringA& text) {
  const bool fits = text.length() <= kLongestText;
  // A text that doesn't fit leaves a length of 0 and no bytes, and then the file fails.
  const auto length = static_cast<int16_t>(fits ? text.length() : 0);
  file.stream->put(length);
  file.stream->write(text.c_str(), static_cast<uint32_t>(length));
  if (fits) return file.stream->status();
  return file.fail(Kyad::eInvalidInput, "a text of " + std::to_string(text.length()) + " bytes is too long");
}

QvStringA readText(QvFileRead& file) {
  QvStream& stream = *file.stream;
  const auto length = stream.take<int16_t>();
  if (length < 0 || static_cast<uint32_t>(length) > stream.left()) {
    stream.skip(UINT32_MAX);  // makes the stream fail, since the rest can't be understood
    return {};
  }
  QvStringA text;
  text.bytes().resize(static_cast<size_t>(length));
  stream.read(text.bytes().data(), static_cast<uint32_t>(length));
  // The whole length has been consumed by now, so the cut doesn't shift what follows: 5 bytes with
  // a zero in third place give a text of 2.
  if (const size_t end = text.bytes().find('\0'); end != std::string::npos) text.bytes().resize(end);
  return text;
}

Kyad::ErrorStatus QvFileFiler::read(Value kind, void* value) {
  if (!read_) return Kyad::eInvalidInput;
  const Input from{*read_, stream_, words_};
  switch (kind) {
#define KY_READ(Name, Type) \
  case Value::k##Name:      \
    return fileValue<Value::k##Name>(from, *static_cast<Type*>(value));
    // `value` must point to the type that the list pairs with the kind, as the cast checks
    // nothing.
    KY_FILER_VALUES(KY_READ)
#undef KY_READ
  }
  return Kyad::eInvalidInput;
}

Kyad::ErrorStatus QvFileFiler::write(Value kind, const void* value) {
  if (!write_) return Kyad::eInvalidInput;
  const Output to{*write_, stream_, words_};
  switch (kind) {
#define KY_WRITE(Name, Type) \
  case Value::k##Name:       \
    return fileValue<Value::k##Name>(to, *static_cast<const Type*>(value));
    KY_FILER_VALUES(KY_WRITE)
#undef KY_WRITE
  }
  return Kyad::eInvalidInput;
}
