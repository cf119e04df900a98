#pragma once

#include <node.h>

#include <cstdint>
#include <string>

// All that differs between the versions of V8 that the add-on is built with: those of Node.js 18 to 26.
namespace js {

#if V8_MAJOR_VERSION >= 14
inline constexpr v8::EmbedderDataTypeTag kFieldTag = v8::kEmbedderDataTypeTagDefault;
#define JS_FIELD_TAG , ::js::kFieldTag
#else
#define JS_FIELD_TAG
#endif

inline void* pointerIn(v8::Local<v8::Object> object, int field) {
  return object->GetAlignedPointerFromInternalField(field JS_FIELD_TAG);
}

inline void setPointerIn(v8::Local<v8::Object> object, int field, void* pointer) {
  object->SetAlignedPointerInInternalField(field, pointer JS_FIELD_TAG);
}

#undef JS_FIELD_TAG

// The object whose accessor is asked. Newer versions only tell which object has the accessor, so there
// `Reflect.get` with another receiver answers what that object has.
template <class Info>
v8::Local<v8::Object> askedObject(const Info& info) {
#if V8_MAJOR_VERSION >= 14
  return info.HolderV2();
#else
  return info.This();
#endif
}

inline void setAccessor(v8::Local<v8::ObjectTemplate> instances, v8::Local<v8::Name> name,
                        v8::AccessorNameGetterCallback get, v8::AccessorNameSetterCallback set) {
#if V8_MAJOR_VERSION >= 13
  instances->SetNativeDataProperty(name, get, set);
#else
  instances->SetAccessor(name, get, set);
#endif
}

// Copy a whole string in one encoding. Latin-1 is for strings that V8 keeps in single bytes; in UTF-8, halves
// of surrogate pairs are replaced.
inline void copyLatin1(v8::Isolate* isolate, v8::Local<v8::String> string, std::string& bytes) {
  bytes.resize(string->Length());
  auto* buffer = reinterpret_cast<uint8_t*>(bytes.data());
#if V8_MAJOR_VERSION >= 13
  string->WriteOneByteV2(isolate, 0, string->Length(), buffer);
#else
  string->WriteOneByte(isolate, buffer, 0, string->Length(), v8::String::NO_NULL_TERMINATION);
#endif
}

inline void copyWide(v8::Isolate* isolate, v8::Local<v8::String> string, std::u16string& wide) {
  wide.resize(string->Length());
  auto* buffer = reinterpret_cast<uint16_t*>(wide.data());
#if V8_MAJOR_VERSION >= 13
  string->WriteV2(isolate, 0, string->Length(), buffer);
#else
  string->Write(isolate, buffer, 0, string->Length(), v8::String::NO_NULL_TERMINATION);
#endif
}

inline void copyUtf8(v8::Isolate* isolate, v8::Local<v8::String> string, std::string& utf8) {
#if V8_MAJOR_VERSION >= 13
  utf8.resize(string->Utf8LengthV2(isolate));
  string->WriteUtf8V2(isolate, utf8.data(), utf8.size(), v8::String::WriteFlags::kReplaceInvalidUtf8);
#else
  utf8.resize(string->Utf8Length(isolate));
  string->WriteUtf8(isolate, utf8.data(), static_cast<int>(utf8.size()), nullptr,
                    v8::String::NO_NULL_TERMINATION | v8::String::REPLACE_INVALID_UTF8);
#endif
}

}  // namespace js
