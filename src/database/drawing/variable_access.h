#pragma once

#include "database/runtime/status.h"
#include "database/values/result_buffer.h"
#include "database/values/variable_value.h"

class KyDbDatabase;

// Reads and sets any variable of a drawing by its name, in any letter case, wherever the drawing keeps it:
// see `QvDabebaseSystemVariable`. Without a drawing the working one is meant.
struct CQvSysVar {
  // kBufferError when there is no such variable, else RTNORM. `out` must own nothing before, and the caller
  // releases the value that it holds afterwards.
  static int kyedGetVar(const char* name, resbuf* out, KyDbDatabase* database);
  // Layers, linetypes, text styles and layouts are set by name. kBufferError, and nothing changed, when there
  // is no such variable or record, or the variable holds another type of value.
  static int kyedSetVar(const char* name, const resbuf* value, KyDbDatabase* database);
};

namespace Qv {

inline int kyedGetVar(const char* name, resbuf* out, KyDbDatabase* database) {
  return CQvSysVar::kyedGetVar(name, out, database);
}
inline int kyedSetVar(const char* name, const resbuf* value, KyDbDatabase* database) {
  return CQvSysVar::kyedSetVar(name, value, database);
}

}  // namespace Qv

// Variables as plain C++ values instead of result buffers. Every failure gives eInvalidInput, and `value`
// stays untouched.
namespace KrxDbgUtils {

template <class T>
Kyad::ErrorStatus getSysVar(const char* name, T& value, KyDbDatabase* database) {
  const QvResbufChain node(Qv::kyutNewRb(kShortValue));
  const bool isRead = Qv::kyedGetVar(name, node.get(), database) == RTNORM && qvReadVariable(*node, value);
  return isRead ? Kyad::eOk : Kyad::eInvalidInput;
}

inline Kyad::ErrorStatus setVar(const char* name, const resbuf* value, KyDbDatabase* database) {
  return Qv::kyedSetVar(name, value, database) == RTNORM ? Kyad::eOk : Kyad::eInvalidInput;
}

template <class T>
Kyad::ErrorStatus setSysVar(const char* name, const T& value, KyDbDatabase* database) {
  const resbuf node = qvVariableNode(value);
  return setVar(name, &node, database);
}

}  // namespace KrxDbgUtils
