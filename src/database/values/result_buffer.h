#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "database/ids/object_id.h"
#include "database/runtime/runtime_class.h"
#include "database/runtime/status.h"
#include "foundation/drawing_text.h"
#include "geometry/basics/values.h"

// One tagged value and the link to the next: extended data, variables, filters and arguments travel in chains
// of these. Nodes, their texts and their bytes come from malloc, so that any module can release a chain.
struct resbuf {
  resbuf* next;
  int16_t type;  // kept as given; DXFToType tells what the value is
  union {
    double real;
    double point[3];  // also of 2-D points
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

// The kinds of value, and the codes that mean something in themselves.
enum KyResultType : int32_t {
  RTNONE = 5000,
  RTREAL = 5001,
  RTPOINT = 5002,
  RTSHORT = 5003,
  RTANG = 5004,
  RTSTR = 5005,
  RTENAME = 5006,
  RTPICKS = 5007,
  RT3DPOINT = 5009,
  RTLONG = 5010,
  RTLB = 5016,
  RTLE = 5017,
  RTNIL = 5019,
  RTDXF0 = 5020,
  RTT = 5021,
  RTNORM = 5100,  // the normal answer of functions that work on buffers
  RTERROR = -5001,
  RTENAMEREF = -2,
  RTXDATA = -3,
  RTCONDITION = -4,
  RTREACTORS = -5,
  RTXDICT = -6,
  RTOBJECTID = -8000,
  RTHARDOWNER = -8001,
  RTSOFTOWNER = -8002,
  RTHARDPOINTER = -8003,
  RTSOFTPOINTER = -8004,
  RTTEMPOBJECT = -8500,
  RTXDATABEGIN = -9000,
  RTXDATANAME = -9001,
  RTXDATAEND = -9002,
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

// Whether copies and comparisons know the type: not RTANG, nor temporary objects.
bool qvIsCopied(int type);
// A deep copy of a node of any type, but without its temporary object.
resbuf* qvCopyNode(const resbuf& node);

namespace Qv {

resbuf* kyutNewRb(int type);
// From pairs of a type and its value, ended by 0 or 5000. Null, with nothing left allocated, when a type
// takes no value that can be passed.
resbuf* kyutBuildList(int type, ...);
// Temporary objects are deleted with the chain.
int kyutRelRb(resbuf* chain);
// Releases what the node owns, not the node.
int DeleteRbMem(resbuf* node);
// Deep copies. Nodes of kinds that can't be copied are left out of a chain, and give null alone.
resbuf* DuplicateResBuf(const resbuf* chain);
resbuf* DuplicateResBufNode(const resbuf* node);
resbuf* GetLastResBuf(resbuf* chain);
// Between nodes of one kind only.
bool CopyResBufNode(const resbuf* source, resbuf* target);
// Gives the target the kind of the source too.
bool SetResBufNode(const resbuf* source, resbuf* target);
bool IsEqualResBufNode(const resbuf* a, const resbuf* b);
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

// Holds a chain and releases it.
struct QvReleaseResbuf {
  void operator()(resbuf* chain) const { Qv::kyutRelRb(chain); }
};
using QvResbufChain = std::unique_ptr<resbuf, QvReleaseResbuf>;

// An object's extended data: a chain for each application, by its name in capitals.
using QvExtendedData = std::map<QvStringA, QvResbufChain>;

// An owning list that also knows its last node.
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
  // The caller owns the chain from then on.
  resbuf* orphanData();
  // Unlinks a run and hands it over; null when it isn't in the list.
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
