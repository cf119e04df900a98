#include "bindings/class_table.h"

// The six iterators. Nothing ever gives one an entry, so each answers as it does at the end of an empty list.
namespace js {
namespace {

constexpr auto no = function<[] { return false; }>;
constexpr auto yes = function<[] { return true; }>;
constexpr auto noId = function<[] { return 0; }>;

constexpr std::array<MethodRow, 7> methodsNamed(const char* getId, const char* get, const char* seekId,
                                                const char* seek) {
  return {
      {{"start", no}, {"done", yes}, {"step", no}, {getId, noId}, {get, nothing}, {seekId, no}, {seek, no}}};
}
constexpr auto overRecords = methodsNamed("getRecordId", "getRecord", "seekRecordId", "seekRecord");
constexpr auto overEntities = methodsNamed("getEntityId", "getEntity", "seekEntityId", "seekEntity");

const Definition iterators[] = {
    {"BlockTableIter", {.methods = overRecords}},    {"BlockTableRecordIter", {.methods = overEntities}},
    {"DimStyleTableIter", {.methods = overRecords}}, {"LayerTableIter", {.methods = overRecords}},
    {"LineTypeTableIter", {.methods = overRecords}}, {"TextStyleTableIter", {.methods = overRecords}},
};

}  // namespace
}  // namespace js
