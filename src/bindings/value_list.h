#pragma once

#include "bindings/object_wrapper.h"
#include "services/value_list.h"

namespace js {

// The class "Resbuf".
using QvJSResbuf = QvJSValue<QvResbuf>;
inline bool isSomewhere(const QvJSResbuf*) { return true; }

// A new list with the values of the chain; an empty one for null.
v8::Local<v8::Value> toJs(Script& script, QvResbufChain chain);

}  // namespace js
