#pragma once

#include <cstdint>

#include "database/runtime/runtime_class.h"
#include "foundation/drawing_text.h"

// Registers every class of the engine that is linked in, in the order that files and parents rely on. Whoever
// looks for a class calls it; classes that are registered already stay as they are.
void registerRxClasses();

void setRxClassUpgrade(KyRxClass* record);

// The registry of classes, for outside modules too.
namespace Qv {

// Null for a class that nobody registered. Only numbers above 0 are found.
KyRxClass* ClassDictionaryAt(const QvStringA& name);
const KyRxClass* ClassDictionaryAt(int16_t number);
bool ClassDictionaryIsKindOf(const KyRxClass* base, const KyRxClass* tested);

// These answer the class that has the name already, and null when there is no such parent. Texts are drawing
// text and may be null.
KyRxClass* innerNewKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                             const char* dxfName, bool marksModified, int16_t number, const char* displayName,
                             bool dynamicRegen, int16_t entityVersion);
// Classes of extensions: they have no number, so files name them.
KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, int32_t fileVar, int32_t var,
                        int32_t proxyFlags, KyRxClass::Creator create, const char* dxfName,
                        const char* displayName, bool dynamicRegen, int16_t entityVersion);
KyRxClass* newKyRxClass(const QvStringA& name, const QvStringA& parent, KyRxClass::Creator create,
                        const char* dxfName, const char* displayName, bool dynamicRegen,
                        int16_t entityVersion);

}  // namespace Qv
