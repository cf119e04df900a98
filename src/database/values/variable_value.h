#pragma once

#include <cstdint>

#include "database/ids/object_id.h"
#include "database/values/result_buffer.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

// Values of variables as nodes of result buffers, and back.

// For the length of a call: the text stays the caller's.
resbuf qvVariableNode(int32_t value);
resbuf qvVariableNode(double value);
resbuf qvVariableNode(const char* text);
inline resbuf qvVariableNode(const QvStringA& text) { return qvVariableNode(text.c_str()); }
resbuf qvVariableNode(KyDbObjectId id);
resbuf qvVariableNode(const KyGePoint3d& point);
inline resbuf qvVariableNode(const KyGePoint2d& point) { return qvVariableNode(point.Point3d()); }

// Makes it a value of a group code. False, and nothing changed, when the code holds something else; a whole
// number is cut to 16 bits where the code has no more.
bool qvSetCode(resbuf& node, int32_t code);

// False, with `value` untouched, when the node holds something else. Whole numbers may have either size.
bool qvReadVariable(const resbuf& node, int32_t& value);
bool qvReadVariable(const resbuf& node, bool& value);
bool qvReadVariable(const resbuf& node, double& value);
bool qvReadVariable(const resbuf& node, QvStringA& value);
bool qvReadVariable(const resbuf& node, KyDbObjectId& value);
bool qvReadVariable(const resbuf& node, KyGePoint3d& value);
bool qvReadVariable(const resbuf& node, KyGePoint2d& value);
