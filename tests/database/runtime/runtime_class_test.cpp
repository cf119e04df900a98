/*
 * These tests check the runtime class tree: descriptors that are registered by name and number,
 * linked to a parent, and asked about kinds, extensions and creation. One table compares the
 * core's classes with their expected places. The other tests register classes of their own, and
 * since the class list is shared by the whole process, their names and numbers must not clash with
 * those of other tests.
 */
#include "database/runtime/runtime_class.h"

#include <gtest/gtest.h>

#include "database/drawing/database.h"
#include "database/layouts/layout.h"
#include "database/layouts/viewport_record.h"
#include "database/objects/dictionary.h"
#include "database/objects/group.h"
#include "database/objects/object.h"
#include "database/objects/xrecord.h"
#include "database/runtime/class_list.h"
#include "database/runtime/system_registry.h"
#include "database/tables/dimension_style.h"
#include "database/tables/layer_record.h"
#include "database/tables/linetype_record.h"
#include "database/tables/registered_application.h"
#include "database/tables/text_style_record.h"
#include "database/values/memory_filer.h"

namespace {

// The macro alone does not place these two classes in the tree; the test of kinds registers them
// by name with addClass.
class Shape : public KyRxObject {
 public:
  KY_RUNTIME_CLASS(Shape)
};
class Square : public Shape {
 public:
  KY_RUNTIME_CLASS(Square)
};

// Without a creator the class serves just as a place in the tree. No number is given here, unlike
// in addNumbered.
KyRxClass* addClass(const char* name, const char* parent, KyRxClass::Creator create = nullptr) {
  return Qv::newKyRxClass(name, parent, create, nullptr, nullptr, false, 1);
}

KyRxClass* addNumbered(const char* name, int16_t number) {
  return Qv::innerNewKyRxClass(name, "KyRxObject", nullptr, "DXF", true, number, "", false, 1);
}

}  // namespace

// A class that is missing here was dropped by the linker, or stands in the list under another name.
TEST(RuntimeClass, EveryClassOfTheCoreIsRegistered) {
  // A new core class needs a row here with its number, its name, its own descriptor and that of
  // its direct parent.
  const struct {
    int16_t number;
    const char* name;
    const KyRxClass* itsClass;
    const KyRxClass* parent;
  } rows[] = {
      {19, "KyDbDwgFiler", KyDbDwgFiler::desc(), KyRxObject::desc()},
      {20, "KyDbDwgFilerImplement", KyDbDwgFilerImplement::desc(), KyDbDwgFiler::desc()},
      {21, "KyDbDwgCopyFiler", KyDbDwgCopyFiler::desc(), KyDbDwgFilerImplement::desc()},
      {22, "KyDbUndoFiler", KyDbUndoFiler::desc(), KyDbDwgFilerImplement::desc()},
      {25, "KyDbObject", KyDbObject::desc(), KyRxObject::desc()},
      {67, "KyDbDatabase", KyDbDatabase::desc(), KyDbObject::desc()},
      {26, "KyDbSymbolTable", KyDbSymbolTable::desc(), KyDbObject::desc()},
      {2, "KyDbLayerTable", KyDbLayerTable::desc(), KyDbSymbolTable::desc()},
      {3, "KyDbLinetypeTable", KyDbLinetypeTable::desc(), KyDbSymbolTable::desc()},
      {4, "KyDbTextStyleTable", KyDbTextStyleTable::desc(), KyDbSymbolTable::desc()},
      {7, "KyDbRegAppTable", KyDbRegAppTable::desc(), KyDbSymbolTable::desc()},
      {8, "KyDbDimStyleTable", KyDbDimStyleTable::desc(), KyDbSymbolTable::desc()},
      {101, "KyDbSymbolTableRecord", KyDbSymbolTableRecord::desc(), KyDbObject::desc()},
      {10, "KyDbLayerTableRecord", KyDbLayerTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {11, "KyDbLinetypeTableRecord", KyDbLinetypeTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {12, "KyDbTextStyleTableRecord", KyDbTextStyleTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {15, "KyDbRegAppTableRecord", KyDbRegAppTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {16, "KyDbDimStyleTableRecord", KyDbDimStyleTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {5, "KyDbAbstractViewTable", KyDbAbstractViewTable::desc(), KyDbSymbolTable::desc()},
      {6, "KyDbViewportTable", KyDbViewportTable::desc(), KyDbAbstractViewTable::desc()},
      {13, "KyDbAbstractViewTableRecord", KyDbAbstractViewTableRecord::desc(), KyDbSymbolTableRecord::desc()},
      {14, "KyDbViewportTableRecord", KyDbViewportTableRecord::desc(), KyDbAbstractViewTableRecord::desc()},
      {17, "KyDbDictionary", KyDbDictionary::desc(), KyDbObject::desc()},
      {27, "KyDbDictionaryIterator", KyDbDictionaryIterator::desc(), KyRxObject::desc()},
      {29, "KyDbXrecord", KyDbXrecord::desc(), KyDbObject::desc()},
      {86, "KyDbPlotSettings", KyDbPlotSettings::desc(), KyDbObject::desc()},
      {87, "KyDbLayout", KyDbLayout::desc(), KyDbPlotSettings::desc()},
      {88, "KyDbGroup", KyDbGroup::desc(), KyDbObject::desc()},
      {69, "KyRxDictionary", KyRxDictionary::desc(), KyRxObject::desc()},
  };
  for (const auto& row : rows) {
    // Stops the test at a missing descriptor, since the next lines go through the pointer.
    ASSERT_TRUE(row.itsClass) << row.name;
    EXPECT_STREQ(row.itsClass->name(), row.name);
    EXPECT_EQ(row.itsClass->GetParent(), row.parent) << row.name;
    // Name and number must both lead to the very same descriptor, not just to one that looks
    // alike.
    EXPECT_EQ(Qv::ClassDictionaryAt(row.name), row.itsClass);
    EXPECT_EQ(Qv::ClassDictionaryAt(row.number), row.itsClass) << row.name;
  }
}

TEST(RuntimeClass, RegistrationKeepsTheFirstOfANameOrNumber) {
  // A class whose parent is unknown is refused and leaves no entry behind, so parents have to be
  // registered before their children.
  EXPECT_FALSE(addClass("Orphan", "NobodyRegisteredThis"));
  EXPECT_FALSE(Qv::ClassDictionaryAt("Orphan"));

  KyRxClass* first = addNumbered("First", 3001);
  // Registering a name again returns the existing class and ignores the new parent: First stays
  // under KyRxObject and does not move to KyDbObject.
  EXPECT_EQ(addClass("First", "KyDbObject"), first);
  EXPECT_EQ(first->GetParent(), KyRxObject::desc());
  // A number that is taken does not stop the registration. Second can be found by its name, while
  // 3001 still leads to First.
  KyRxClass* second = addNumbered("Second", 3001);
  EXPECT_EQ(Qv::ClassDictionaryAt(int16_t{3001}), first);
  EXPECT_EQ(Qv::ClassDictionaryAt("Second"), second);

  // -2 marks a class without a number and must not work as a key, or unrelated classes would
  // answer to it.
  EXPECT_EQ(addClass("Unnumbered", "KyRxObject")->GetFileId(), -2);
  EXPECT_FALSE(Qv::ClassDictionaryAt(int16_t{-2}));
}

TEST(RuntimeClass, KindsFollowTheParentsAlsoOfLaterClasses) {
  addClass("Shape", "KyRxObject", &createRxObject<Shape>);
  addClass("Square", "Shape", &createRxObject<Square>);
  KyRxClass* other = addClass("Other", "KyRxObject");
  // Registered after Square, so the checks below also cover a class that joins a parent which
  // already has a child.
  KyRxClass* late = addClass("Late", "Shape");

  const std::unique_ptr<KyRxObject> square(Qv::ClassDictionaryAt("Square")->create());
  const Shape shape;
  EXPECT_EQ(Shape::cast(square.get()), square.get());
  EXPECT_FALSE(Square::cast(&shape));
  // Null goes through cast as null, so callers may cast before they check.
  EXPECT_FALSE(Square::cast(static_cast<KyRxObject*>(nullptr)));
  EXPECT_TRUE(square->isKindOf("KyRxObject"));
  EXPECT_FALSE(square->isKindOf("Other"));
  EXPECT_FALSE(square->isKindOf(""));
  EXPECT_FALSE(square->isKindOf(static_cast<const char*>(nullptr)));
  // The ancestor comes first and the class in question second. Swapping them, as in the last of
  // these three calls, asks whether Shape is a kind of Late.
  EXPECT_TRUE(Qv::ClassDictionaryIsKindOf(Shape::desc(), late));
  EXPECT_FALSE(Qv::ClassDictionaryIsKindOf(other, late));
  EXPECT_FALSE(Qv::ClassDictionaryIsKindOf(late, Shape::desc()));
  // A parent points to its first child, and further children hang on that one as siblings in the
  // order of registration.
  EXPECT_EQ(Shape::desc()->GetChild(), Square::desc());
  EXPECT_EQ(Square::desc()->GetSibling(), late);
}

TEST(RuntimeClass, ExtensionsHoldForDerivedClasses) {
  KyRxClass* base = addClass("Extended", "KyRxObject");
  KyRxClass* derived = addClass("ExtendedToo", "Extended");
  const KyRxClass* key = KyRxObject::desc();
  // Both extensions are locals, so the class has to let go of them before the test ends; delX
  // below does that.
  KyRxObject one, two;
  EXPECT_EQ(base->addX(key, &one), &one);
  // The key is taken, so the first extension stays and is returned in place of the new one.
  EXPECT_EQ(base->addX(key, &two), &one);
  EXPECT_EQ(derived->queryX(key), &one);
  // A lookup climbs to the parent, but removal looks at the class itself alone. Otherwise a
  // derived class could take the extension from its whole family.
  EXPECT_FALSE(derived->delX(key));
  EXPECT_EQ(base->delX(key), &one);
  EXPECT_FALSE(derived->queryX(key));
}

TEST(RuntimeClass, ARegistryOwnsItsObjectsAndHandsBackTheReplaced) {
  KyRxDictionary registry;
  auto* first = new KyRxObject;
  auto* second = new KyRxObject;
  EXPECT_FALSE(registry.atPut("name", first));
  // The registry gives up the object it replaces, so the caller has to delete it. The one still
  // registered goes with the registry.
  const std::unique_ptr<KyRxObject> replaced(registry.atPut("name", second));
  EXPECT_EQ(replaced.get(), first);
  EXPECT_EQ(registry.at("name"), second);
  // Keys are case-sensitive, unlike those of the dictionaries in a drawing.
  EXPECT_FALSE(registry.has("Name"));
}

struct Gadget : KyDbObject {
  KY_RUNTIME_CLASS(Gadget)
};
struct SmallGadget : Gadget {
  KY_RUNTIME_CLASS(SmallGadget)
};

TEST(RuntimeClass, ClassesOfOtherModulesRegisterUnderTheirParents) {
  // The base goes first, because a class cannot be registered under an unknown parent. The DXF
  // name is optional.
  Gadget::rxInit("GADGET");
  SmallGadget::rxInit();
  EXPECT_EQ(Gadget::desc()->GetParent(), KyDbObject::desc());
  EXPECT_EQ(SmallGadget::desc()->GetParent(), Gadget::desc());
  EXPECT_STREQ(Gadget::desc()->DXF0(), "GADGET");
  // The temporary pointer lives until the end of the statement, long enough for the cast result to
  // be tested.
  EXPECT_TRUE(Gadget::cast(std::unique_ptr<KyRxObject>(SmallGadget::desc()->create()).get()));
}
