#include "bindings/class_table.h"

// The six iterators. Nothing ever gives one an entry, so each answers as it does at the end of an empty list.
namespace js {
namespace {

constexpr std::array<MethodRow, 7> methodsNamed(const char* getId, const char* get, const char* seekId,
                                                const char* seek) {
  return {{{"start", always<false>},
           {"done", always<true>},
           {"step", always<false>},
           {getId, always<0>},
           {get, nothing},
           {seekId, always<false>},
           {seek, always<false>}}};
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
