/*
 * Makes, copies, compares and releases result buffer nodes, whose type decides which member of the
 * value union is in use. `DXFToType` reduces a group code to a basic kind, `qvNodeValue` turns the
 * kind into a union member, and copying, comparing and releasing switch on that answer.
 * `KrxDbgRbList` owns a chain and keeps its last node at hand. Building and duplicating collect
 * their nodes in such a list and hand the chain over with `orphanData`.
 */
#include "database/values/result_buffer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "foundation/file.h"
#include "foundation/text.h"
#include "geometry/curves/arc2d.h"
#include "platform/numbers.h"

namespace {

struct CodeRange {
  int16_t first, last, kind;
};
constexpr CodeRange kCodeRanges[] = {
    {0, 9, kTextValue},       {10, 17, kPointValue},     {38, 59, kRealValue},     {60, 79, kShortValue},
    {90, 99, kLongValue},     {100, 102, kTextValue},    {105, 105, kTextValue},   {110, 112, kTextValue},
    {140, 149, kRealValue},   {170, 179, kShortValue},   {210, 219, kPointValue},  {270, 299, kShortValue},
    {300, 309, kTextValue},   {320, 369, kEntityValue},  {370, 389, kShortValue},  {390, 399, kEntityValue},
    {400, 409, kShortValue},  {410, 419, kTextValue},    {999, 1009, kTextValue},  {1010, 1013, kPointValue},
    {1038, 1059, kRealValue}, {1060, 1070, kShortValue}, {1071, 1071, kLongValue},
};

// Whether the values of the group code are chunks of bytes. These have no common type: `DXFToType` answers
// the code itself.
constexpr bool isChunk(int code) { return (310 <= code && code <= 319) || code == 1004; }

// The kind of each code from 0 to 1071, worked out at compile time. Codes outside the ranges keep
// kNoValue.
constexpr auto kKinds = [] {
  std::array<int16_t, 1072> kinds{};
  kinds.fill(kNoValue);
  for (const CodeRange& range : kCodeRanges) {
    for (int code = range.first; code <= range.last; ++code) kinds[code] = range.kind;
  }
  // This must follow the ranges: 999 to 1009 marks 1004 as text, and here it becomes a chunk.
  for (int code = 0; code < int{kinds.size()}; ++code) {
    if (isChunk(code)) kinds[code] = static_cast<int16_t>(code);
  }
  return kinds;
}();

// Gives zeroed memory. At least one byte is requested, since calloc may answer null for size 0,
// and null has to mean that memory ran out.
void* allocate(size_t size) {
  void* memory = std::calloc(1, std::max<size_t>(size, 1));
  if (!memory) throw std::bad_alloc();
  return memory;
}

// Takes the value of a node from the arguments of `kyutBuildList`. False when values of that type can't be
// passed.
bool takeArgument(resbuf& node, va_list& arguments) {
  const int kind = Qv::DXFToType(node.type);
  switch (qvNodeValue(kind)) {
    case QvNodeValue::kReal:
      node.value.real = va_arg(arguments, double);
      return true;
    // A short is promoted to int when it passes through `...`, so both kinds are taken as 32 bits.
    case QvNodeValue::kShort:
    case QvNodeValue::kLong:
      node.value.longValue = va_arg(arguments, int32_t);
      return true;
    case QvNodeValue::kPoint:
      // Three doubles are read for points in the plane too, so the caller's array needs three.
      std::copy_n(va_arg(arguments, const double*), 3, node.value.point);
      return true;
    case QvNodeValue::kString:
      Qv::kyutNewString(va_arg(arguments, const char*), node.value.string);
      return true;
    case QvNodeValue::kName:
      if (kind == kReferredEntity) return false;
      std::copy_n(va_arg(arguments, const int32_t*), 2, node.value.name);
      return true;
    case QvNodeValue::kId:
      node.value.id.word = va_arg(arguments, uint64_t);
      return true;
    case QvNodeValue::kNone:
      // List braces and the extended data mark take no argument: the next one is already the type
      // of the next node. Other types without a value, such as kNilValue, are refused.
      return qvIsCopied(kind);
    default:
      return false;
  }
}

}  // namespace

// Takes group codes and basic types alike, because `DXFToType` gives basic types back unchanged.
// 70 becomes kShortValue and then kShort; 1004 stays 1004 and is found as a chunk in the default
// branch.
QvNodeValue qvNodeValue(int type) {
  const int kind = Qv::DXFToType(type);
  switch (kind) {
    case kShortValue:
      return QvNodeValue::kShort;
    case kLongValue:
      return QvNodeValue::kLong;
    case kRealValue:
    case kAngleValue:
      return QvNodeValue::kReal;
    case kPoint2dValue:
    case kPointValue:
      return QvNodeValue::kPoint;
    case kEntityValue:
    case kSelectionValue:
    case kReferredEntity:
      return QvNodeValue::kName;
    case kIdValue:
    case kHardOwnerValue:
    case kSoftOwnerValue:
    case kHardPointerValue:
    case kSoftPointerValue:
      return QvNodeValue::kId;
    case kTextValue:
    case kTypeNameValue:
    case kConditionMark:
      return QvNodeValue::kString;
    case kObjectValue:
      return QvNodeValue::kObject;
    default:
      return isChunk(kind) ? QvNodeValue::kChunk : QvNodeValue::kNone;
  }
}

// Of the types without a value, three marks can be copied. kAngleValue is stored as a real, so it
// needs its own exclusion.
bool qvIsCopied(int type) {
  const int kind = Qv::DXFToType(type);
  switch (qvNodeValue(kind)) {
    case QvNodeValue::kNone:
      return kind == kListBegin || kind == kListEnd || kind == kExtendedDataMark;
    case QvNodeValue::kObject:
      return false;
    default:
      return kind != kAngleValue;
  }
}

resbuf* qvCopyNode(const resbuf& node) {
  resbuf* copy = Qv::kyutNewRb(node.type);
  switch (qvNodeValue(node.type)) {
    case QvNodeValue::kString:
      Qv::kyutNewString(node.value.string, copy->value.string);
      break;
    case QvNodeValue::kChunk:
      // Without bytes the copy keeps length 0 and a null pointer, whatever length the source
      // gives.
      if (!node.value.chunk.bytes) break;
      copy->value.chunk = {node.value.chunk.length, static_cast<uint8_t*>(allocate(node.value.chunk.length))};
      std::copy_n(node.value.chunk.bytes, node.value.chunk.length, copy->value.chunk.bytes);
      break;
    case QvNodeValue::kObject:
      break;
    default:
      copy->value = node.value;
  }
  return copy;
}

namespace Qv {

// Codes from 1072 to 4999 lie behind the table and have no kind. From 5000 up, and below 0 except
// for -1 and kExtendedDataName, the code comes back unchanged, so a second call on the answer
// changes nothing.
int DXFToType(int code) {
  if (0 <= code && code < int{kKinds.size()}) return kKinds[code];
  if (0 <= code && code < kNoValue) return kNoValue;
  if (code == kExtendedDataName) return kTextValue;
  if (code == -1) return kEntityValue;
  return code;
}

resbuf* kyutNewRb(int type) {
  auto* node = static_cast<resbuf*>(allocate(sizeof(resbuf)));
  node->type = static_cast<int16_t>(type);
  return node;
}

// The arguments kTextValue, "A", 70, 3, 0 give a text node and a short node. As 0 ends the list, a
// node of group code 0 can't be made here.
resbuf* kyutBuildList(int type, ...) {
  KrxDbgRbList list;
  va_list arguments;
  va_start(arguments, type);
  while (type != 0 && type != kNoValue) {
    resbuf* node = kyutNewRb(type);
    // The list owns the node before its value is read, so a refused type releases it together with
    // the earlier ones.
    list.addTail(node);
    if (!takeArgument(*node, arguments)) {
      list.removeAll();
      break;
    }
    type = va_arg(arguments, int);
  }
  va_end(arguments);
  return list.orphanData();
}

int kyutRelRb(resbuf* chain) {
  while (chain) {
    resbuf* node = std::exchange(chain, chain->next);
    DeleteRbMem(node);
    std::free(node);
  }
  return RTNORM;
}

// The type selects what is released, so it must still fit the stored value. Released pointers
// become null, and a second call finds nothing to release.
int DeleteRbMem(resbuf* node) {
  switch (qvNodeValue(node->type)) {
    case QvNodeValue::kString:
      kyutDelString(node->value.string);
      break;
    case QvNodeValue::kChunk:
      std::free(node->value.chunk.bytes);
      node->value.chunk = {};
      break;
    case QvNodeValue::kObject:
      delete std::exchange(node->value.object, nullptr);
      break;
    default:
      break;
  }
  return RTNORM;
}

resbuf* DuplicateResBuf(const resbuf* chain) {
  KrxDbgRbList copies;
  for (; chain; chain = chain->next) {
    if (resbuf* copy = DuplicateResBufNode(chain)) copies.addTail(copy);
  }
  return copies.orphanData();
}

resbuf* DuplicateResBufNode(const resbuf* node) {
  return qvIsCopied(node->type) ? qvCopyNode(*node) : nullptr;
}

resbuf* GetLastResBuf(resbuf* chain) {
  while (chain && chain->next) chain = chain->next;
  return chain;
}

// Kinds are compared, not codes: a value of code 1 can go into a node of code 1000, as both are
// text, and the target keeps its own code.
bool CopyResBufNode(const resbuf* source, resbuf* target) {
  if (DXFToType(source->type) != DXFToType(target->type)) return false;
  resbuf* copy = DuplicateResBufNode(source);
  if (!copy) return false;
  // The copy now holds the target's old value, which is of the same kind, so releasing the copy
  // frees it.
  std::swap(copy->value, target->value);
  kyutRelRb(copy);
  return true;
}

bool SetResBufNode(const resbuf* source, resbuf* target) {
  // The new value is built apart from the target, because releasing the target first would destroy
  // the source when both are one node. The type becomes the basic one: 1040 turns into kRealValue.
  // If nothing can be copied, the target still loses its old value.
  resbuf fresh{};
  fresh.type = static_cast<int16_t>(DXFToType(source->type));
  const bool copied = CopyResBufNode(source, &fresh);
  DeleteRbMem(target);
  *target = fresh;
  return copied;
}

bool IsEqualResBufNode(const resbuf* a, const resbuf* b) {
  const int kind = DXFToType(a->type);
  if (kind != DXFToType(b->type) || !qvIsCopied(kind)) return false;
  const auto &x = a->value, &y = b->value;
  switch (qvNodeValue(kind)) {
    case QvNodeValue::kShort:
      return x.shortValue == y.shortValue;
    case QvNodeValue::kLong:
      return x.longValue == y.longValue;
    case QvNodeValue::kReal:
      return x.real == y.real;
    case QvNodeValue::kPoint:
      return std::equal(x.point, x.point + 3, y.point,
                        [](double p, double q) { return QvT::IsEqual(p, q, KyGe::kNoLength); });
    case QvNodeValue::kName:
      return x.name[0] == y.name[0] && x.name[1] == y.name[1];
    case QvNodeValue::kId:
      return x.id.word == y.id.word;
    case QvNodeValue::kString:
      // Two null texts are equal, but a null text and an empty one aren't.
      return x.string && y.string ? std::strcmp(x.string, y.string) == 0 : x.string == y.string;
    default:
      return false;
  }
}

// What `copy` held before is overwritten, not released. Lack of memory throws from `allocate`,
// while `kyutNewBuffer` answers eOutOfMemory instead.
Kyad::ErrorStatus kyutNewString(const char* source, char*& copy) {
  if (!source) source = "";
  const size_t size = std::strlen(source) + 1;
  copy = static_cast<char*>(allocate(size));
  std::memcpy(copy, source, size);
  return Kyad::eOk;
}

void kyutDelString(char*& text) { std::free(std::exchange(text, nullptr)); }

Kyad::ErrorStatus kyutNewBuffer(char*& buffer, uint64_t size) {
  buffer = static_cast<char*>(std::calloc(1, std::max<uint64_t>(size, 1)));
  return buffer ? Kyad::eOk : Kyad::eOutOfMemory;
}

Kyad::ErrorStatus kyutUpdString(const char*, char*&) { return Kyad::eNoSuchIndex; }

bool kyutCalcBulge(KyGePoint2d start, KyGePoint2d middle, KyGePoint2d end, double& bulge) {
  return calcBulgeFrom3Points(start, middle, end, bulge);
}

int kyutPrintf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  QvT::Bug(platform::formatText(format, arguments).c_str());
  va_end(arguments);
  return RTNORM;
}

int kyutPrompt(const char* text) {
  if (text) QvT::Bug(text);
  return RTNORM;
}

bool isFileExist(const QvStringA& path) { return QvT::isFileExist(ansiToUtf8(path)); }

}  // namespace Qv

KrxDbgRbList::KrxDbgRbList(KrxDbgRbList&& other) noexcept
    : head_(std::exchange(other.head_, nullptr)), tail_(std::exchange(other.tail_, nullptr)) {}

// The old chain moves to the other list, which releases it later.
KrxDbgRbList& KrxDbgRbList::operator=(KrxDbgRbList&& other) noexcept {
  std::swap(head_, other.head_);
  std::swap(tail_, other.tail_);
  return *this;
}

int KrxDbgRbList::length() const {
  int count = 0;
  for (const resbuf* node = head_; node; node = node->next) ++count;
  return count;
}

void KrxDbgRbList::addHead(resbuf* node) {
  node->next = head_;
  head_ = node;
  if (!tail_) tail_ = node;
}

// The node must have no followers: its link isn't touched, and `tail_` would no longer be the last
// node.
void KrxDbgRbList::addTail(resbuf* node) {
  (tail_ ? tail_->next : head_) = node;
  tail_ = node;
}

// Appending a list to itself is refused, since joining its tail to its head would make a ring.
void KrxDbgRbList::append(KrxDbgRbList& other) {
  if (!other.head_ || &other == this) return;
  (tail_ ? tail_->next : head_) = other.head_;
  tail_ = other.tail_;
  other.head_ = other.tail_ = nullptr;
}

// The old chain is released first, so the new one must not share nodes with it.
void KrxDbgRbList::adoptData(resbuf* chain) {
  removeAll();
  head_ = chain;
  tail_ = Qv::GetLastResBuf(chain);
}

resbuf* KrxDbgRbList::orphanData() {
  tail_ = nullptr;
  return std::exchange(head_, nullptr);
}

// From A B C D, detaching B to C links A to D and ends C with null, and D stays the tail.
// Detaching C to D makes B the tail. The search is for `first` alone, so `last` has to be that
// node or a later one of this list.
resbuf* KrxDbgRbList::detach(resbuf* first, resbuf* last) {
  if (!first || !last) return nullptr;
  resbuf* before = nullptr;
  for (resbuf* node = head_; node != first; node = node->next) {
    if (!node) return nullptr;
    before = node;
  }
  (before ? before->next : head_) = std::exchange(last->next, nullptr);
  if (last == tail_) tail_ = before;
  return first;
}

// For a node that isn't in the list `detach` answers null, and nothing is released.
void KrxDbgRbList::remove(resbuf* node) { Qv::kyutRelRb(detach(node)); }

void KrxDbgRbList::removeAll() { Qv::kyutRelRb(orphanData()); }
