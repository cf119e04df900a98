/*
 * Packs single values into result buffer nodes and reads them back. The `qvVariableNode` overloads
 * choose the node type from the C++ type, `qvSetCode` then can give the node a group code, and the
 * `qvReadVariable` overloads check which union member is in use before they read it. A read that
 * doesn't fit answers false and leaves the value alone.
 */
#include "database/values/variable_value.h"

namespace {

using NodeValue = decltype(resbuf::value);

template <class T>
resbuf nodeWith(QvNodeType type, T NodeValue::*member, T value) {
  resbuf node{};
  node.type = static_cast<int16_t>(type);
  node.value.*member = value;
  return node;
}

template <class T, class Held>
bool readMember(const resbuf& node, QvNodeValue held, Held NodeValue::*member, T& value) {
  if (qvNodeValue(node.type) != held) return false;
  value = node.value.*member;
  return true;
}

}  // namespace

resbuf qvVariableNode(int32_t value) { return nodeWith(kLongValue, &NodeValue::longValue, value); }
resbuf qvVariableNode(double value) { return nodeWith(kRealValue, &NodeValue::real, value); }
// The node borrows the caller's text, which must outlive it. `DeleteRbMem` must not get this node,
// as it would free that text.
resbuf qvVariableNode(const char* text) {
  return nodeWith(kTextValue, &NodeValue::string, const_cast<char*>(text ? text : ""));
}
resbuf qvVariableNode(KyDbObjectId id) {
  return nodeWith(kHardPointerValue, &NodeValue::id, {id.asOldId(), 0});
}
resbuf qvVariableNode(const KyGePoint3d& point) {
  // `real` lies in the same place as `point[0]`, so this stores x.
  resbuf node = nodeWith(kPoint2dValue, &NodeValue::real, point.x);
  node.value.point[1] = point.y;
  node.value.point[2] = point.z;
  return node;
}

// The new code must use the same union member, so that the value stays readable. A long may also
// become a short and lose its upper 16 bits: 70000 under code 70 becomes 4464. When the code is
// refused, the node stays unchanged.
bool qvSetCode(resbuf& node, int32_t code) {
  const QvNodeValue held = qvNodeValue(node.type), wanted = qvNodeValue(code);
  const bool isCut = held == QvNodeValue::kLong && wanted == QvNodeValue::kShort;
  const auto type = static_cast<int16_t>(code);
  if ((held != wanted && !isCut) || type != code) return false;
  if (isCut) node.value.shortValue = static_cast<int16_t>(node.value.longValue);
  node.type = type;
  return true;
}

bool qvReadVariable(const resbuf& node, int32_t& value) {
  return readMember(node, QvNodeValue::kLong, &NodeValue::longValue, value) ||
         readMember(node, QvNodeValue::kShort, &NodeValue::shortValue, value);
}
bool qvReadVariable(const resbuf& node, bool& value) {
  int32_t number;
  if (!qvReadVariable(node, number)) return false;
  value = number != 0;
  return true;
}
bool qvReadVariable(const resbuf& node, double& value) {
  return readMember(node, QvNodeValue::kReal, &NodeValue::real, value);
}
bool qvReadVariable(const resbuf& node, QvStringA& value) {
  return readMember(node, QvNodeValue::kString, &NodeValue::string, value);
}
// Nodes made by `qvVariableNode` have serial number 0, which skips the check below.
bool qvReadVariable(const resbuf& node, KyDbObjectId& value) {
  if (qvNodeValue(node.type) != QvNodeValue::kId) return false;
  value.setFromOldId(node.value.id.word);
  // If the serial number differs, the object is gone and another one may have its record.
  const QvIdRecord* record = value.record();
  if (node.value.id.serial != 0 && record && record->serial != node.value.id.serial) value.setNull();
  return true;
}
bool qvReadVariable(const resbuf& node, KyGePoint3d& value) {
  if (qvNodeValue(node.type) != QvNodeValue::kPoint) return false;
  value.set(node.value.point[0], node.value.point[1], node.value.point[2]);
  return true;
}
bool qvReadVariable(const resbuf& node, KyGePoint2d& value) {
  KyGePoint3d point;
  if (!qvReadVariable(node, point)) return false;
  value.set(point.x, point.y);
  return true;
}
