#pragma once

#include <cstdint>

#include "database/ids/object_id.h"
#include "database/values/result_buffer.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

// Turns C++ values into nodes of result buffers, and back.

// A node that holds the value. It doesn't own its text, so it is good only as long as the text.
resbuf qvVariableNode(int32_t value);
resbuf qvVariableNode(double value);
resbuf qvVariableNode(const char* text);
inline resbuf qvVariableNode(const QvStringA& text) { return qvVariableNode(text.c_str()); }
resbuf qvVariableNode(KyDbObjectId id);
resbuf qvVariableNode(const KyGePoint3d& point);
inline resbuf qvVariableNode(const KyGePoint2d& point) { return qvVariableNode(point.Point3d()); }

// Gives the node a group code. A whole number is cut to 16 bits where the code has no more. False, and
// nothing changed, when the code stands for another type of value.
bool qvSetCode(resbuf& node, int32_t code);

// Reads the value of a node. A whole number may have 16 or 32 bits. False, with `value` untouched, when the
// node holds another type of value.
bool qvReadVariable(const resbuf& node, int32_t& value);
bool qvReadVariable(const resbuf& node, bool& value);
bool qvReadVariable(const resbuf& node, double& value);
bool qvReadVariable(const resbuf& node, QvStringA& value);
bool qvReadVariable(const resbuf& node, KyDbObjectId& value);
bool qvReadVariable(const resbuf& node, KyGePoint3d& value);
bool qvReadVariable(const resbuf& node, KyGePoint2d& value);
