/*
 * Lets scripts build, fill and question a selection set. The arguments of a call go through one of
 * the `take` overloads, which decide by count and kind whether a filter comes with them, and then
 * to a member of the engine's set. A row may name a status that is answered when the arguments
 * don't fit. The set lives in a ScriptSelection beside a record of the memory it holds, which is
 * brought up to date whenever an opened selection is let go.
 */
#include "bindings/arrays.h"
#include "bindings/value_list.h"
#include "database/ids/id_index_table.h"
#include "services/selection/selection.h"
#include "services/selection/selection_set.h"

// "Select": a selection of entities of the current drawing.
namespace js {

// What a script's object owns: the engine's set, and the account of the memory behind it.
struct ScriptSelection {
  KrxDbgSelSet set;
  HeldMemory held;
};

template <>
class QvJSOpenObject<KrxDbgSelSet> {
 public:
  // The mode is ignored: a selection is no object of a drawing, so reading and writing open it
  // alike.
  QvJSOpenObject(QvJSObjectBase* native, Open) : native_(nativeAs<QvJSValue<ScriptSelection>>(native)) {}
  ~QvJSOpenObject() {
    // Any method may have changed the number of members, so the size is worked out again at the
    // end of each use instead of in every method that adds or removes.
    if (native_) native_->value.held.set(native_->value.set.length() * sizeof(QvKeptId));
  }
  // A copy would report the same selection a second time when it ends.
  QvJSOpenObject(const QvJSOpenObject&) = delete;
  QvJSOpenObject& operator=(const QvJSOpenObject&) = delete;
  // Must be true before the set is reached through operator*, which doesn't test the pointer.
  explicit operator bool() const { return native_; }
  KrxDbgSelSet& operator*() const { return native_->value.set; }

 private:
  QvJSValue<ScriptSelection>* native_;
};

namespace {

using Set = KrxDbgSelSet;
using Point = KyGePoint3d;
using Points = std::vector<KyGePoint3d>;
constexpr int32_t kNone = Set::kNone, kCanceled = Set::kCanceled;

// Owns the chain for as long as the arguments live, so the pointer from get() holds during the
// selection but not after it. It is null when no filter was read.
struct Filter {
  QvResbufChain chain;
  const resbuf* get() const { return chain.get(); }
};
// A failed read returns before the chain is touched. A second successful read replaces the first
// chain, and Counted relies on that.
bool take(Args& args, Filter& filter) {
  const QvJSResbuf* list = nullptr;
  if (!js::take(args, list)) return false;
  filter.chain.reset(list->value.GetResbuf());
  return true;
}

// The number of arguments decides whether a filter follows the values, and no other number will do.
template <int Without, int With, class... Values>
struct Counted {
  std::tuple<Values...> values;
  Filter filter;
};
template <int Without, int With, class... Values>
bool take(Args& args, Counted<Without, With, Values...>& form) {
  // The count has to be taken before parsing, which uses the arguments up. For Counted<3, 5, ...>
  // three arguments mean no filter, and five mean 5 - 3 = 2 lists, of which the second stays. Four
  // are refused.
  const int count = args.left();
  if ((count != Without && count != With) || !parseArgs(args, form.values)) return false;
  // Of two lists the first one doesn't count.
  for (int lists = count - Without; lists > 0; --lists) {
    if (!take(args, form.filter)) return false;
  }
  return true;
}

// Takes no argument or a lone filter; with anything else the answer is kNone and the selection
// isn't run.
template <auto Select>
constexpr auto byFilter =
    method<[](Set& self, Counted<0, 1> form) -> int32_t { return (self.*Select)(form.filter.get()); }, kNone>;

template <auto Select>
constexpr auto byCorners = method<[](Set& self, Counted<4, 5, Point, Point> form) -> int32_t {
  return (self.*Select)(std::get<0>(form.values), std::get<1>(form.values), form.filter.get());
},
                                  kNone>;

// `More` holds fixed arguments that follow the filter. fenceSelect gets false and true this way,
// the same pair as in mode 2 of byMode.
template <auto Select, auto... More>
constexpr auto byPoints = method<[](Set& self, Counted<1, 2, Points> form) -> int32_t {
  return (self.*Select)(arrayOf(std::get<0>(form.values)), form.filter.get(), More...);
},
                                 kNone>;

// One entry for eight kinds of selection. Modes 0 and 1 take the two points as corners, while 2, 6
// and 7 take them as a list of two vertices. Modes 3, 4 and 5 don't use them, yet scripts must
// still pass them, because the count of arguments is checked first. An unknown mode answers kNone
// and leaves the set alone.
template <int WithFilter>
int32_t byMode(Set& self, Counted<3, WithFilter, int32_t, Point, Point> form) {
  const auto& [mode, first, second] = form.values;
  const resbuf* filter = form.filter.get();
  switch (mode) {
    case 0:
      return self.windowSelect(first, second, filter);
    case 1:
      return self.crossingSelect(first, second, filter);
    case 2:
      return self.fenceSelect({first, second}, filter, false, true);
    case 3:
      return self.previousSelect(filter);
    case 4:
      return self.lastSelect(filter);
    case 5:
      return self.allSelect(filter);
    case 6:
      return self.windowPolygonSelect({first, second}, filter);
    case 7:
      return self.crossingPolygonSelect({first, second}, filter);
    default:
      return kNone;
  }
}

// Only an argument that stands alone is read.
struct LoneFilter : Filter {};
// With two arguments, for example, nothing is read and the selection runs unfiltered. A single
// argument that is no filter does fail the call.
bool take(Args& args, LoneFilter& filter) {
  return args.left() != 1 || take(args, static_cast<Filter&>(filter));
}

// What is no filter counts as none.
struct AnyFilter : Filter {};
// The failed read leaves the chain empty, so get() answers null and the selection runs without a
// filter.
bool take(Args& args, AnyFilter& filter) { return take(args, static_cast<Filter&>(filter)) || true; }

// The aperture of -1 is what pointSelect receives when the script gives none.
struct Pick {
  Point point;
  Filter filter;
  double aperture = -1;
};
// Later arguments need the earlier ones: the aperture is read only as the third, after a filter. A
// point and a filter leave the aperture at -1, and a fourth argument fails the call.
bool take(Args& args, Pick& pick) {
  const int count = args.left();
  return count <= 3 && js::take(args, pick.point) && (count < 2 || take(args, pick.filter)) &&
         (count < 3 || js::take(args, pick.aperture));
}

// An entity's name is two numbers, which are looked up like an id.
KyDbObjectId named(int32_t slot, int32_t serial) {
  KyDbObjectId id;
  Qv::kydbGetObjectId(id, {slot, serial});
  return id;
}
// An id that can't be selected is dropped silently; the script is still answered true.
void add(Set& self, KyDbObjectId id) {
  if (isSelectable(id)) self.add(id);
}
// Needs no test like the one in add. It exists so that byId and byName can take either function as
// their `Work`.
void remove(Set& self, KyDbObjectId id) { self.remove(id); }
// Scripts are told only that the question was well put.
void askForMember(Set&, KyDbObjectId) {}

// These answer true, so that scripts see that all arguments were right.
template <auto Work>
constexpr auto byId = method<[](Set& self, KyDbObjectId id) {
  Work(self, id);
  return true;
}>;
template <auto Work>
constexpr auto byName = method<[](Set& self, int32_t slot, int32_t serial) {
  Work(self, named(slot, serial));
  return true;
}>;
template <auto Option>
constexpr auto option = method<[](Set& self, bool on) {
  (self.*Option)(on);
  return true;
}>;

// 0 for a member that is gone.
std::vector<uint32_t> memberIds(const Set& self) {
  // The members are found by way of the set's two-number name, under which the engine keeps them.
  int32_t name[2];
  self.asAdsName(name);
  // A name without a registered set gives an empty list.
  const QvSelectionMembers* members = findSelectionSet(name);
  if (!members) return {};
  const KyDbIdIndexTable& table = KyDbIdIndexTable::getInstance();
  // Sized beforehand, since transform writes into existing places. Each number keeps the position
  // of its member: when the second of three is gone, the list still has three entries, with 0 in
  // the middle.
  std::vector<uint32_t> numbers(members->size());
  std::transform(members->begin(), members->end(), numbers.begin(),
                 [&table](QvKeptId member) { return member.id().isNull() ? 0 : table.indexOf(member); });
  return numbers;
}

constexpr MethodRow selectMethods[] = {
    {"allSelect",
     method<[](Set& self, LoneFilter filter) -> int32_t { return self.allSelect(filter.get()); }, kCanceled>},
    {"currentSelect", always<0>},
    {"item", method<[](const Set& self, int32_t index) {
       // An erased entity is answered as a null id here, whereas itemid hands out the id without
       // that test.
       const KyDbObjectId id = self.atItem(index);
       return AsObject{id.isObjectEraseSataus() ? KyDbObjectId() : id};
     }>},
    {"itemid", method<&Set::atItem>},
    {"select", method<byMode<4>, kNone>},
    {"select2", method<byMode<5>, kNone>},
    {"selectAtPoint", method<[](Set& self, Pick pick) -> int32_t {
       return self.pointSelect(pick.point, pick.filter.get(), pick.aperture);
     },
                             kNone>},
    {"selectByPolygon", byPoints<&Set::crossingPolygonSelect>},
    {"createEmptySet", method<[](Set& self) -> int32_t { return self.createEmptySet(); }>},
    {"crossingSelect", method<[](Set& self, Point corner, Point opposite, AnyFilter filter) -> int32_t {
       return self.crossingSelect(corner, opposite, filter.get());
     },
                              kCanceled>},
    {"fenceSelect", byPoints<&Set::fenceSelect, false, true>},
    {"lastSelect", byFilter<&Set::lastSelect>},
    {"previousSelect", byFilter<&Set::previousSelect>},
    {"windowSelect", byCorners<&Set::windowSelect>},
    {"windowPolygonSelect", byPoints<&Set::windowPolygonSelect>},
    {"filterOnlySelect", byFilter<&Set::filterOnlySelect>},
    {"boxSelect", byCorners<&Set::boxSelect>},
    {"lastStatus", method<[](const Set& self) -> int32_t { return self.lastStatus(); }, kNone>},
    {"setAllAtPickBox", option<&Set::setAllAtPickBox>},
    {"setAllowSingleOnly", method<[](Set& self, bool single, bool allowLast) {
       // Takes two switches, so it can't be made with `option`, but it confirms with true in the
       // same way.
       self.setAllowSingleOnly(single, allowLast);
       return true;
     }>},
    {"setRejectNonCurrentSpace", option<&Set::setRejectNonCurrentSpace>},
    {"setRejectPaperSpaceViewport", option<&Set::setRejectPaperSpaceViewport>},
    {"getLength", method<&Set::length>},
    {"addEntityName", byName<add>},
    {"addEntityID", byId<add>},
    {"removeEntityName", byName<remove>},
    {"removeEntityID", byId<remove>},
    {"memberEntityName", byName<askForMember>},
    {"memberEntityID", byId<askForMember>},
    // Scripts rely on these two being the wrong way round.
    {"asEntityName", method<memberIds>},
    {"asEntityID", method<[](const Set& self) {
       // The engine writes two numbers through the pointer, so the vector must have its two places
       // before the call.
       std::vector<int32_t> name(2);
       self.asAdsName(name.data());
       return name;
     }>},
    {"getSubEntitys", function<[] { return std::vector<int32_t>(); }>},
    {"setSelectSubEntitys", option<&Set::setSelectSubEntitys>},
};
constexpr AccessorRow selectAccessors[] = {readOnly<&Set::length>("count")};

// Has no engine class: a new script object gets its own ScriptSelection from `empty`.
const Definition selection{"Select",
                           {.methods = selectMethods,
                            .accessors = selectAccessors,
                            .empty = makeNative<QvJSValue<ScriptSelection>>}};

}  // namespace
}  // namespace js
