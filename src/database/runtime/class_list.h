#pragma once

#include <cstdint>

#include "database/runtime/runtime_class.h"
#include "foundation/drawing_text.h"

// Registers the engine's own classes, parents first. Every search for a class calls this first, and only the
// first call has much to do.
void registerRxClasses();

void setRxClassUpgrade(KyRxClass* record);

// Finding classes, and registering those of outside modules.
namespace Qv {

// Finds a class by its name, or by the number under which files store it. Null when there is none. Classes of
// extensions have no number.
KyRxClass* ClassDictionaryAt(const QvStringA& name);
const KyRxClass* ClassDictionaryAt(int16_t number);
bool ClassDictionaryIsKindOf(const KyRxClass* base, const KyRxClass* tested);

// All three answer the new class; the old one if there is a class of that name already; and null when there
// is no such parent. Texts are drawing text and may be null.

// Registers a class of the engine itself.
KyRxClass* innerNewKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                             const char* dxfName, bool marksModified, int16_t number, const char* displayName,
                             bool dynamicRegen, int16_t entityVersion);
// Register a class of an extension. It gets no number, so files store its name.
KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, int32_t fileVar, int32_t var,
                        int32_t proxyFlags, KyRxClass::Creator create, const char* dxfName,
                        const char* displayName, bool dynamicRegen, int16_t entityVersion);
KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                        const char* dxfName, const char* displayName, bool dynamicRegen,
                        int16_t entityVersion);

}  // namespace Qv
