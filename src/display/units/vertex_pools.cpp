/*
 * Gives out runs of vertices from shared arrays and keeps, for each pass, the indices by which a
 * frame draws them. A registry finds the set for a type, key and colour word, the set has a bucket
 * for each line width, and the first pool there with room hands out the range. A pool uses the
 * room at its end, then grows, and turns to released holes once it can't. Compaction moves
 * vertices and changes the `first` of ranges, whose addresses stay. Whatever adds, releases or
 * moves vertices sets `isChanged`.
 */
#include "display/units/vertex_pools.h"

#include <algorithm>

namespace QvVBO {

namespace {

constexpr uint32_t kLeastGrowth = 40;  // vertices
constexpr float kLineWidths[kLineWeightBuckets] = {1,    1.25, 1.35, 1.5,   1.875, 1.75, 2,   2.15,
                                                   2.25, 2.5,  2.6,  2.725, 2.8,   3,    3.5, 4,
                                                   4.5,  5,    5.25, 6,     7,     7.75, 9,   10};
constexpr uint32_t kLayerColorType = 2, kRgbBits = 0xFFFFFF;

// Black on black, and white on white, become the other.
uint32_t standingOut(uint32_t word, Frame::Background background) {
  // The exclusive or turns only the lower 24 bits, so type and alpha stay: on a dark background
  // 0xFC000000 becomes 0xFCFFFFFF.
  const uint32_t rgb = word & kRgbBits;
  const bool isLost = background == Frame::kDark ? rgb == 0 : background == Frame::kLight && rgb == kRgbBits;
  return isLost ? word ^ kRgbBits : word;
}

}  // namespace

// x and y go to `places_` and the other floats to `others_`: a stride of 12 bytes is three floats
// and leaves one, 20 leaves three and 28 five.
QvGLVBOMemPool::QvGLVBOMemPool(const QvGLVBOMemPools& set, size_t bucket, std::pmr::memory_resource* memory)
    : set(set),
      lineWidth(kLineWidths[bucket]),
      places_(memory),
      others_(memory),
      othersEach_(format().stride / sizeof(float) - 2),
      ranges_(memory) {}

// Released ranges are still in `ranges_`, so this loop frees them too.
QvGLVBOMemPool::~QvGLVBOMemPool() {
  for (const Range* range : ranges_) delete range;
}

void QvGLVBOMemPool::expectToFill(size_t verticesOfARange) {
  ranges_.reserve(kPoolVertices / verticesOfARange);
  places_.reserve(kPoolVertices);
  others_.reserve(kPoolVertices * othersEach_);
}

// Only a pool that can't grow looks at its holes. It compacts when they hold more than is asked
// for and `compactPool` finds it worthwhile; otherwise `reuse` searches for a single hole that is
// large enough.
Range* QvGLVBOMemPool::allocateInPool(uint32_t count) {
  if (count == 0 || count > kPoolVertices) return nullptr;
  if (capacity_ - used_ < count && !grow(count) && count < free_) compactPool();
  if (capacity_ - used_ < count) return reuse(count);
  used_ += count;
  if (used_ > places_.size()) provide();
  return newRange(used_ - count, count);
}

bool QvGLVBOMemPool::grow(uint32_t count) {
  // Starting with lines of two vertices, a pool takes 40, then doubles to 80, 160 and so on, and
  // the ninth doubling ends exactly at 20,480.
  const uint32_t needed = capacity_ + std::max(count, kLeastGrowth);
  if (needed > kPoolVertices) return false;
  capacity_ = std::max(needed, std::min(2 * capacity_, kPoolVertices));
  return true;
}

// Memory is provided a little ahead of its use, so that it is touched only when it is about to be written.
void QvGLVBOMemPool::provide() {
  constexpr uint32_t kAhead = 256;
  places_.resize(std::min(capacity_, used_ + kAhead));
  others_.resize(places_.size() * othersEach_);
}

Range* QvGLVBOMemPool::newRange(uint32_t first, uint32_t count) {
  isChanged = true;
  failures_ = 0;
  return ranges_.emplace_back(new Range{{}, this, first, count});
}

Range* QvGLVBOMemPool::reuse(uint32_t count) {
  // After a failed search, as many vertices or more can't fit until something is released or
  // compacted, so they are refused without a search. Such refusals don't add to `failures_`.
  if (count > free_ || count >= smallestFailed_) return nullptr;
  const auto fits = [count](const Range* hole) { return hole->count >= count; };
  const auto found = std::find_if(released_.rbegin(), released_.rend(), fits);
  if (found == released_.rend()) {
    smallestFailed_ = count;
    ++failures_;
    return nullptr;
  }
  Range* hole = *found;
  free_ -= count;
  // The front of the hole is given away: 4 vertices from a hole of 10 at 100 leave a hole of 6 at
  // 104, and the new range begins at 100.
  if (hole->count > count) {
    hole->first += count;
    hole->count -= count;
    return newRange(hole->first - count, count);
  }
  // An exact fit brings the same `Range` object back into use. It never left `ranges_`, so it must
  // not be added there again.
  released_.erase(std::next(found).base());
  isChanged = true;
  failures_ = 0;
  hole->pool = this;
  return hole;
}

// The range must be in use, since a second release would enter it twice. Its object lives on as
// the record of the hole. Adjoining holes aren't merged before the pool is compacted.
void QvGLVBOMemPool::releasePoolRange(Range& range) {
  range.pool = nullptr;
  released_.push_back(&range);
  free_ += range.count;
  smallestFailed_ = kPoolVertices;
  isChanged = true;
}

bool QvGLVBOMemPool::compactPool() {
  constexpr uint32_t kPatience = 51, kLeastBytes = 100;
  // Usually a third of a full pool must be free: 81,920 bytes, or 6,827 vertices of 12 bytes.
  // After 51 failed searches without a success between them, 100 bytes will do, which is 9 such
  // vertices.
  if (freeBytes() < (failures_ < kPatience ? kPoolVertices * format().stride / 3 : kLeastBytes)) return false;
  // The test reads `pool`, so holes must leave `ranges_` before they are deleted.
  std::erase_if(ranges_, [](const Range* range) { return !range->pool; });
  for (const Range* range : released_) delete range;
  released_.clear();

  // In ascending order ranges only move down, onto holes or vertices already copied, so nothing is
  // overwritten before its turn.
  std::sort(ranges_.begin(), ranges_.end(),
            [](const Range* a, const Range* b) { return a->first < b->first; });
  used_ = 0;
  for (Range* range : ranges_) {
    if (range->first > used_) {
      const Vertices from = verticesOf(*range);
      std::copy(from.places.begin(), from.places.end(), places_.begin() + used_);
      std::copy(from.others, from.othersOf(range->count), others_.begin() + used_ * othersEach_);
      range->first = used_;
    }
    used_ += range->count;
  }
  free_ = failures_ = 0;
  smallestFailed_ = kPoolVertices;
  // Draw lists contain positions in the pool, which the move has made stale.
  return isChanged = true;
}

void QvGLVBOMemPool::appendDrawRange(const Range& range, Pass pass, uint32_t clipId) {
  std::vector<uint16_t>& list = drawList(pass, clipId).indices;
  for (uint32_t i = 0; i < (pass == kOneIndexPass ? 1 : range.count); ++i)
    list.push_back(static_cast<uint16_t>(range.first + i));
}

void QvGLVBOMemPool::appendDrawIndices(const Range& range, std::span<const uint16_t> indices, Pass pass,
                                       uint32_t clipId) {
  if (pass == kOneIndexPass && !indices.empty()) indices = indices.first(1);
  std::vector<uint16_t>& list = drawList(pass, clipId).indices;
  for (const uint16_t index : indices) list.push_back(static_cast<uint16_t>(range.first + index));
}

void QvGLVBOMemPool::releaseDrawLists() {
  lists_ = {};
  clipLists_.clear();
  isChanged = true;
}

bool QvGLVBOMemPool::IsTranslucent() const {
  if (colorTypeOf(set.colorWord) == kLayerColorType)
    return set.colorReference && *set.colorReference >> 24 != 0xFF;
  // Alpha has six bits here, and 0 counts as opaque just as 63 does.
  const uint32_t alpha = set.colorWord >> 26;
  return alpha != 0 && alpha != 63;
}

uint32_t QvGLVBOMemPool::resolvedColorWord() const {
  const bool followsLayer = colorTypeOf(set.colorWord) == kLayerColorType && set.colorReference;
  // Alpha shrinks from eight bits to six: 128 becomes 128 * 63 / 255 = 31.
  return followsLayer ? colorWordOf(*set.colorReference, 0) : set.colorWord;
}

void QvGLVBOMemPool::draw(Frame& frame, Pass pass, uint32_t clipId) {
  const QvGLVAO& list = drawList(pass, clipId);
  // A clip id without lists gets empty ones from `drawList`, and their count of 0 ends the matter
  // here.
  if (list.uploadedCount) frame.draw(*this, list, standingOut(resolvedColorWord(), frame.background));
}

void QvGLVBOMemPool::DrawPasses01(Frame& frame, uint32_t clipId) {
  draw(frame, kNormalPass, clipId);
  draw(frame, kVirtualPass, clipId);
}

void QvGLVBOMemPool::DrawPass2Or0(Frame& frame, uint32_t clipId) {
  draw(frame, drawListState ? kOneIndexPass : kNormalPass, clipId);
}

void QvGLVBOMemPool::DrawPass3(Frame& frame, uint32_t clipId) { draw(frame, kStrokePass, clipId); }

// The colours below that of a layer are left to the instance.
void QvGLVBOMemPool::drawOwn(Frame& frame, Pass pass, uint32_t layerColor) {
  if (!lists_[pass].uploadedCount) return;
  const uint32_t type = colorTypeOf(set.colorWord),
                 word = type == kLayerColorType ? layerColor : set.colorWord;
  frame.draw(*this, lists_[pass], type < kLayerColorType ? word : standingOut(word, frame.background));
}

void QvGLVBOMemPool::AddStatistics(PoolStatistics& totals) const {
  totals.capacity += capacityBytes();
  totals.used += usedBytes();
  for (const QvGLVAO& list : lists_) totals.uploaded += list.uploadedCount;
}

uint32_t QvGLVBOMemPool::AddUsedBytes(uint64_t& total) const {
  total += usedBytes();
  return usedBytes();
}

Range* QvGLVBOMemPools::reservePoolVertices(size_t count, size_t bucketIndex) {
  if (count < 1 || count > kPoolVertices || bucketIndex >= kLineWeightBuckets) return nullptr;
  Bucket& pools = buckets_[bucketIndex];
  // The loop ends because a new pool has room for any count that passed the test above.
  for (size_t i = 0;; ++i) {
    if (i == pools.size()) {
      pools.push_back(std::make_unique<QvGLVBOMemPool>(
          *this, bucketIndex, i > 0 ? forFullPools_ : std::pmr::new_delete_resource()));
      // Further pools take their whole memory at once. The registry's `forFullPools_` is monotonic
      // and reclaims nothing before `clear`, so arrays that grew in steps would leave their old
      // memory behind.
      if (i > 0) pools.back()->expectToFill(count);
    }
    if (Range* range = pools[i]->allocateInPool(static_cast<uint32_t>(count))) {
      // Only the pointers change places, so ranges still find their pool, and the next request
      // starts where there was room.
      if (i > 0) pools[i].swap(pools[0]);
      return range;
    }
  }
}

bool QvGLVBOMemPools::IsChanged() const {
  bool isChanged = awaitsVertices;
  forEachPool([&](const QvGLVBOMemPool& pool) { isChanged |= pool.isChanged; });
  return isChanged;
}

void QvGLVBOMemPools::ResetDrawState() {
  forEachPool([](QvGLVBOMemPool& pool) { pool.frameStamps = {}; });
}

void QvGLVBOMemPools::ReleaseDrawMemory(bool onlyChanged) {
  forEachPool([onlyChanged](QvGLVBOMemPool& pool) {
    if (!onlyChanged || pool.isChanged) pool.releaseDrawLists();
  });
}

void QvGLVBOMemPools::ClearDrawLists() {
  forEachPool([](QvGLVBOMemPool& pool) {
    pool.releaseDrawLists();
    pool.drawListState = 0;
  });
}

uint32_t QvGLVBOMemPools::layerColor() const {
  return colorTypeOf(colorWord) == kLayerColorType && colorReference ? *colorReference : 0x3FFFFFF;
}

void QvGLVBOMemPools::DrawPass0(Frame& frame) {
  forEachPool([&](QvGLVBOMemPool& pool) { pool.DrawOwnPass0(frame, layerColor()); });
}

void QvGLVBOMemPools::DrawPass2(Frame& frame) {
  forEachPool([&](QvGLVBOMemPool& pool) { pool.DrawOwnPass2(frame, layerColor()); });
}

void QvGLVBOMemPools::AddStatistics(PoolStatistics& totals) const {
  forEachPool([&](const QvGLVBOMemPool& pool) { pool.AddStatistics(totals); });
}

void QvGLVBOMemPools::AddUsedBytes(uint64_t& total) const {
  forEachPool([&](const QvGLVBOMemPool& pool) { pool.AddUsedBytes(total); });
}

bool drawInstancePoolSetsPass0(Frame& frame, std::span<const std::unique_ptr<QvGLVBOMemPools>> sets) {
  if (!frame.hasContext) return true;
  for (const auto& set : sets) set->DrawPass0(frame);
  return true;
}

bool drawInstancePoolSetsPass2(Frame& frame, std::span<const std::unique_ptr<QvGLVBOMemPools>> sets) {
  if (!frame.hasContext) return true;
  for (const auto& set : sets) set->DrawPass2(frame);
  return true;
}

void PoolRegistry::clear() {
  // The arrays of further pools lie in `forFullPools_`, so it may be released only after the sets
  // are gone. `last_` would otherwise point to deleted sets.
  last_ = {};
  byKey_.clear();
  sets_.clear();
  forFullPools_.release();
}

QvGLVBOMemPools& PoolRegistry::find(VertexType type, uint64_t key, uint32_t colorWord,
                                    const uint32_t* colorReference) {
  // A new key gets a null entry, filled below. The colour reference isn't part of the key.
  QvGLVBOMemPools*& set = byKey_[{type, key, colorWord}];
  if (set) return *set;
  sets_.push_back(std::make_unique<QvGLVBOMemPools>(type, key, colorWord, colorReference, &forFullPools_));
  return *(set = sets_.back().get());
}

}  // namespace QvVBO
