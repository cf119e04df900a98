#pragma once

#include <functional>
#include <map>

#include "database/values/result_buffer.h"
#include "geometry/basics/array.h"
#include "services/selection/selection_store.h"

class KyDbEntity;

// A selection set that selects its members itself, and frees the set at its end. What the kinds of selections
// find is said at `kyedSSGetImp`. A selection first removes all members, even if it then finds nothing,
// unless its comment says otherwise. Filters may be null.
class KrxDbgSelSet {
 public:
  enum SelSetStatus : int32_t {
    kSelected = 0,
    kNone = 1,      // the set is empty
    kCanceled = 2,  // there is no set: nothing was at that place, or there were no points
    kRejected = 3,
    kKeyword = 4,
  };
  using Points = KyArray<KyGePoint3d>;
  using InputCallback = resbuf* (*)(const char*);
  using HighlightCallback = bool (*)(KyDbEntity*, bool, void*);

  KrxDbgSelSet() = default;
  ~KrxDbgSelSet() { clear(); }
  KrxDbgSelSet(const KrxDbgSelSet&) = delete;
  KrxDbgSelSet& operator=(const KrxDbgSelSet&) = delete;

  SelSetStatus allSelect(const resbuf* filter = nullptr) { return select("_A", filter); }
  SelSetStatus filterOnlySelect(const resbuf* filter = nullptr) { return select("_X", filter); }
  SelSetStatus windowSelect(const KyGePoint3d& corner, const KyGePoint3d& opposite,
                            const resbuf* filter = nullptr) {
    return select("_W", filter, &corner, &opposite);
  }
  SelSetStatus crossingSelect(const KyGePoint3d& corner, const KyGePoint3d& opposite,
                              const resbuf* filter = nullptr) {
    return select("_C", filter, &corner, &opposite);
  }
  SelSetStatus pointSelect(const KyGePoint3d& point, const resbuf* filter = nullptr, double pickSize = -1) {
    return select("_POINT", filter, &point, nullptr, pickSize);
  }
  // Without `clearFirst` the members stay if `points` is empty.
  SelSetStatus fenceSelect(const Points& points, const resbuf* filter = nullptr, bool highlight = false,
                           bool clearFirst = true);
  // Add to the members. A rectangle from left to right selects what is inside, one from right to left also
  // what touches it.
  SelSetStatus userPointSelect(const KyGePoint3d& point, const resbuf* filter, bool highlight);
  SelSetStatus userSelect(const KyGePoint3d& from, const KyGePoint3d& to, const resbuf* filter,
                          bool highlight);

  // Selections of kinds that the engine doesn't have. They find nothing.
  SelSetStatus impliedSelect(const resbuf* filter = nullptr) { return select("_I", filter); }
  SelSetStatus lastSelect(const resbuf* filter = nullptr) { return select("_L", filter); }
  SelSetStatus previousSelect(const resbuf* filter = nullptr) { return select("_P", filter); }
  SelSetStatus boxSelect(const KyGePoint3d& corner, const KyGePoint3d& opposite,
                         const resbuf* filter = nullptr) {
    return select("_B", filter, &corner, &opposite);
  }
  SelSetStatus windowPolygonSelect(const Points& points, const resbuf* filter = nullptr) {
    return selectByPolygon("_WP", points, filter);
  }
  SelSetStatus crossingPolygonSelect(const Points& points, const resbuf* filter = nullptr) {
    return selectByPolygon("_CP", points, filter);
  }
  SelSetStatus userSelect(const resbuf* filter = nullptr);

  SelSetStatus createEmptySet();
  // Frees the set. After this there is none, not even an empty one.
  void clear();
  SelSetStatus lastStatus() const { return lastStatus_; }
  // Always gives the origin twice, since no user picks points here.
  void getSelectPoint(KyGePoint3d& first, KyGePoint3d& second) const;

  // The members. One that is gone is answered as the null id. When there is no set, these functions change
  // nothing, and `asArray` leaves the array as it is.
  int32_t length() const;
  KyDbObjectId atItem(int index) const;
  void asArray(KyArray<KyDbObjectId>& ids) const;
  void asAdsName(int32_t name[2]) const;
  void forEach(const std::function<void(KyDbObjectId)>& visit) const;
  void add(const KyDbObjectId& id);
  void add(const int32_t entity[2]) { Qv::kyedSSAdd(entity, name_, name_); }
  void remove(const KyDbObjectId& id);
  void remove(const int32_t entity[2]) { Qv::kyedSSDel(entity, name_); }
  bool member(const KyDbObjectId& id) const;
  bool member(const int32_t entity[2]) const;
  void highlightEntity(bool on) const;

  // Appends those ids whose entities pass the filter; none when the filter is malformed.
  void getFilterEntity(const KyArray<KyDbObjectId>& ids, const resbuf* filter,
                       KyArray<KyDbObjectId>& passed) const;

  void setFilterLockLayer(bool on) { filterLockLayer_ = on; }
  bool isFilterLockLayer() const { return filterLockLayer_; }
  // Leaves out what is on layers that are off. Only `allSelect` and `filterOnlySelect` go by this.
  void setRejectOffLayers(bool on) { rejectOffLayers_ = on; }
  bool isRejectOffLayers() const { return rejectOffLayers_; }
  // Also selects the other members of an entity's groups. Only selections that add to the members go by this.
  void setAtuoSelectInGroupEntity(bool on) { autoSelectInGroupEntity_ = on; }
  bool isAtuoSelectInGroupEntity() const { return autoSelectInGroupEntity_; }

  // Settings for hosts in which a user selects. The selections of the engine don't go by them.
  void setAllowDuplicates(bool on) { allowDuplicates_ = on; }
  void setAllAtPickBox(bool on) { allAtPickBox_ = on; }
  void setAllowSingleOnly(bool single, bool allowLast) { allowSingleOnly_ = single, allowLast_ = allowLast; }
  void setRejectNonCurrentSpace(bool on) { rejectNonCurrentSpace_ = on; }
  void setRejectPaperSpaceViewport(bool on) { rejectPaperSpaceViewport_ = on; }
  void setIsWhileSelect(bool on) { isWhileSelect_ = on; }
  void setKeywordCallback(const char* keywords, InputCallback callback) {
    keywords_ = keywords, keywordCallback_ = callback;
  }
  void setOtherCallback(InputCallback callback) { otherCallback_ = callback; }
  void setHighlightCallback(HighlightCallback callback, void* data) {
    highlightCallback_ = callback, highlightCallbackData_ = data;
  }
  void setSelectSubEntitys(bool) {}
  void getSubEntitys(std::map<KyDbObjectId, KyGeMatrix3d*>&) const {}
  bool subEntMarkerAt(int32_t, KyDbObjectId&, int&) const { return false; }

 protected:
  int SSGetImp(const char* mode, const void* first, const void* second, const resbuf* filter,
               int32_t (&name)[2], const char* options, double pickSize, bool clearName, bool highlight,
               bool addGroups);

 private:
  SelSetStatus select(const char* mode, const resbuf* filter, const void* first = nullptr,
                      const void* second = nullptr, double pickSize = -1, bool highlight = false);
  SelSetStatus selectMore(const char* mode, const resbuf* filter, const void* first, const void* second,
                          bool highlight);
  SelSetStatus selectByPolygon(const char* mode, const Points& points, const resbuf* filter);
  SelSetStatus handleResult(int result, bool emptyOnFailure);
  void setFlags(bool hasKeywordCallback);
  bool isInitialized() const { return name_[0] != 0 || name_[1] != 0; }

  int32_t name_[2] = {0, 0};
  SelSetStatus lastStatus_ = kCanceled;
  bool allowDuplicates_ = false, allAtPickBox_ = false, allowSingleOnly_ = false, allowLast_ = true,
       filterLockLayer_ = false, rejectNonCurrentSpace_ = false, rejectOffLayers_ = false,
       rejectPaperSpaceViewport_ = false, autoSelectInGroupEntity_ = false, isWhileSelect_ = true;
  QvStringA flags_, keywords_;
  InputCallback keywordCallback_ = nullptr, otherCallback_ = nullptr;
  HighlightCallback highlightCallback_ = nullptr;
  void* highlightCallbackData_ = nullptr;
  KyGePoint3d selectPoint1_, selectPoint2_;
};

namespace KrxDbgUtils {

// The oldest entity that touches a square about the point. `aperture` is half its width; if it isn't
// positive, ten pixels are. Null when there is none.
KyDbObjectId findEntAtPoint(const KyGePoint3d& point, const resbuf* filter = nullptr, double aperture = -1,
                            bool skipLocked = false);

}  // namespace KrxDbgUtils
