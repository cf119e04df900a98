#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

// A node of a result buffer: one value with its type, and the link to the next node. Chains of nodes carry
// extended data, variables, filters and arguments. Nodes, their texts and their bytes come from malloc, so
// that any module can release a chain.
struct resbuf {
  resbuf* next;
  int16_t type;  // a `QvNodeType` or a group code; `qvNodeValue` tells which member of `value` it uses
  union {
    double real;
    double point[3];  // for points in the plane too
    int16_t shortValue;
    int32_t longValue;
    char* string;     // owned, drawing text
    int32_t name[2];  // of an entity or a selection set: slot and serial number of its record
    struct {
      uint64_t word;
      uint32_t serial;  // 0: not known, the id counts as it stands
    } id;
    struct {
      uint32_t length;
      uint8_t* bytes;  // owned
    } chunk;
    KyRxObject* object;  // owned, a temporary object
  } value;
};

// Types of nodes besides group codes, and answers of functions that work on result buffers.
enum QvNodeType : int32_t {
  kNoValue = 5000,
  kRealValue = 5001,
  kPoint2dValue = 5002,
  kShortValue = 5003,
  kAngleValue = 5004,
  kTextValue = 5005,
  kEntityValue = 5006,
  kSelectionValue = 5007,
  kPointValue = 5009,
  kLongValue = 5010,
  kListBegin = 5016,
  kListEnd = 5017,
  kNilValue = 5019,
  kTypeNameValue = 5020,
  kTrueValue = 5021,
  RTNORM = 5100,  // the normal answer of functions that work on buffers
  kBufferError = -5001,
  kReferredEntity = -2,
  kExtendedDataMark = -3,
  kConditionMark = -4,
  kReactorsMark = -5,
  kExtensionDictionaryMark = -6,
  kIdValue = -8000,
  kHardOwnerValue = -8001,
  kSoftOwnerValue = -8002,
  kHardPointerValue = -8003,
  kSoftPointerValue = -8004,
  kObjectValue = -8500,
  kExtendedDataBegin = -9000,
  kExtendedDataName = -9001,
  kExtendedDataEnd = -9002,
};

// The group codes that the engine itself reads and writes: what a value is in a filter or in extended data.
enum QvGroupCode : int16_t {
  kBlockNameCode = 2,
  kLayerNameCode = 8,
  kColorIndexCode = 62,
  kBytesCode = 310,
  kTextCode = 1000,
  kApplicationCode = 1001,  // an application's extended data begins with it
  kBraceCode = 1002,
  kLayerInDataCode = 1003,
  kHandleInDataCode = 1005,
  kPointCode = 1010,
  kRealCode = 1040,
  kShortCode = 1070,
  kLongCode = 1071,
};

// The member of `resbuf::value` that a type of node uses.
enum class QvNodeValue : uint8_t {
  kNone,
  kShort,
  kLong,
  kReal,
  kPoint,
  kName,
  kId,
  kString,
  kChunk,
  kObject
};
QvNodeValue qvNodeValue(int type);

// Whether nodes of this type can be copied and compared. kAngleValue and temporary objects can't.
bool qvIsCopied(int type);
// A copy of a node of any type, with a copy of its text or bytes. A temporary object isn't copied.
resbuf* qvCopyNode(const resbuf& node);

namespace Qv {

resbuf* kyutNewRb(int type);
// Makes a chain of pairs of arguments, a type and its value, up to a type of 0 or 5000. Null when there is a
// type whose values can't be passed as arguments.
resbuf* kyutBuildList(int type, ...);
// Releases a whole chain, with its texts, bytes and temporary objects.
int kyutRelRb(resbuf* chain);
// Releases what the node owns, but not the node itself.
int DeleteRbMem(resbuf* node);
// Copy a chain, or a single node, with copies of texts and bytes. Nodes that can't be copied are left out of
// the chain; a single one gives null.
resbuf* DuplicateResBuf(const resbuf* chain);
resbuf* DuplicateResBufNode(const resbuf* node);
resbuf* GetLastResBuf(resbuf* chain);
// Copies the value of a node. False when the nodes hold different kinds of values.
bool CopyResBufNode(const resbuf* source, resbuf* target);
// Copies the type and the value of a node.
bool SetResBufNode(const resbuf* source, resbuf* target);
bool IsEqualResBufNode(const resbuf* a, const resbuf* b);
// The basic type, such as kRealValue or kTextValue, of the values that stand under a group code.
int DXFToType(int code);

Kyad::ErrorStatus kyutNewString(const char* source, char*& copy);
void kyutDelString(char*& text);
Kyad::ErrorStatus kyutNewBuffer(char*& buffer, uint64_t size);
Kyad::ErrorStatus kyutUpdString(const char* source, char*& target);
// The bulge of the arc through three points, 0 for a straight line; false when there is no such arc.
bool kyutCalcBulge(KyGePoint2d start, KyGePoint2d middle, KyGePoint2d end, double& bulge);
int kyutPrintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
int kyutPrompt(const char* text);
bool isFileExist(const QvStringA& path);

}  // namespace Qv

// Owns a chain and releases it at its end.
struct QvReleaseResbuf {
  void operator()(resbuf* chain) const { Qv::kyutRelRb(chain); }
};
using QvResbufChain = std::unique_ptr<resbuf, QvReleaseResbuf>;

// An object's extended data: for each application, whose name is in capitals, a chain of values.
using QvExtendedData = std::map<QvStringA, QvResbufChain>;

// Owns a chain and knows its last node, so that appending is fast.
class KrxDbgRbList {
 public:
  KrxDbgRbList() = default;
  explicit KrxDbgRbList(resbuf* chain) { adoptData(chain); }
  KrxDbgRbList(KrxDbgRbList&& other) noexcept;
  KrxDbgRbList& operator=(KrxDbgRbList&& other) noexcept;
  virtual ~KrxDbgRbList() { removeAll(); }

  resbuf* data() const { return head_; }
  operator resbuf*() const { return head_; }
  bool isEmpty() const { return !head_; }
  int length() const;
  void addHead(resbuf* node);
  void addTail(resbuf* node);
  // Moves all nodes of the other list here.
  void append(KrxDbgRbList& other);
  void adoptData(resbuf* chain);
  // Hands the chain to the caller, and leaves the list empty.
  resbuf* orphanData();
  // Takes the nodes from `first` to `last` out of the list and hands them to the caller. Null when they
  // aren't in the list.
  resbuf* detach(resbuf* first, resbuf* last);
  resbuf* detach(resbuf* node) { return detach(node, node); }
  resbuf* detachHead() { return detach(head_); }
  resbuf* detachTail() { return detach(tail_); }
  void remove(resbuf* node);
  void removeHead() { remove(head_); }
  void removeTail() { remove(tail_); }
  void removeAll();

 private:
  resbuf* head_ = nullptr;
  resbuf* tail_ = nullptr;
};
