#pragma once

#include "database/runtime/status.h"
#include "database/values/result_buffer.h"
#include "database/values/variable_value.h"

class KyDbDatabase;

// All variables of a drawing by their names, in any letter case: its named values, its current layer, colour,
// linetype ... and what its current viewport shows. Without a drawing the working one is meant.
struct CQvSysVar {
  // RTNORM or RTERROR. `out` owns nothing before; the caller releases the value that it holds afterwards.
  static int kyedGetVar(const char* name, resbuf* out, KyDbDatabase* database);
  // Layers, linetypes, text styles and layouts are set by name. RTERROR, and nothing changed, when there is
  // no such variable or record, or the variable holds something else.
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

// The same with plain values. eInvalidInput, with `value` untouched, for every failure.
namespace KrxDbgUtils {

template <class T>
Kyad::ErrorStatus getSysVar(const char* name, T& value, KyDbDatabase* database) {
  const QvResbufChain node(Qv::kyutNewRb(RTSHORT));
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
