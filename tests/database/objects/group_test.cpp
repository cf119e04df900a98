/*
 * Checks that a group keeps its members sorted and without repeats, passes over those that cannot
 * be opened, and survives filing and undo. The fixture creates three closed entities in one
 * drawing, and the group under test stands outside it. Members are ids, so an erased or null one
 * still counts as a member, and only the calls that hand out live entities leave it out.
 */
#include "database/objects/group.h"

#include <gtest/gtest.h>

#include "database/objects/entity.h"
#include "database/test_object.h"

namespace {

// Lists the raw member ids, including null and erased ones.
std::vector<KyDbObjectId> membersOf(const KyDbGroup& group) {
  std::vector<KyDbObjectId> members;
  for (KyDbGroupIterator member(&group); !member.done(); member.next()) members.push_back(member.objectId());
  return members;
}

class Group : public testing::Test {
 protected:
  KyDbObjectId addEntity() {
    auto* entity = new KyDbEntity;
    drawing.objects.add(entity, nullptr);
    entity->close();
    return entity->objectId();
  }

  TestDrawing drawing;
  KyDbGroup group;
  // These initializers call addEntity(), which uses the drawing, so they must stay declared after
  // it. They run in order, which makes first the oldest id.
  const KyDbObjectId first = addEntity(), second = addEntity(), third = addEntity();
};

}  // namespace

TEST_F(Group, MembersStandInTheOrderOfTheirCreation) {
  group.append(third);
  group.append({second, third, first, KyDbObjectId()});
  // Five ids were appended, third twice, which leaves four members. The null id sorts before all
  // others.
  EXPECT_EQ(membersOf(group), (std::vector{KyDbObjectId(), first, second, third}));
  group.append(second);
  EXPECT_EQ(group.numEntities(), 4);
  EXPECT_TRUE(group.has(first));
  group.clear();
  EXPECT_EQ(group.numEntities(), 0);
  EXPECT_FALSE(group.has(first));
}

TEST_F(Group, PassesOverWhatIsNoLiveEntity) {
  // This is an object of the drawing but no entity.
  const KyDbObjectId other = drawing.addClosed();
  group.append({first, second, other, KyDbObjectId()});
  KyDbObjectPointer<KyDbObject>(first, KyDb::kForWrite)->erase();
  EXPECT_TRUE(group.has(first));

  KyArray<KyDbObjectId> ids{third};
  // Ids are added to those already in the container, and the result is its size afterwards: third
  // was there and second joins it. The set below already has second, so it stays at 1.
  EXPECT_EQ(group.allEntityIds(ids), 2);
  EXPECT_EQ(ids[1], second);
  std::set<KyDbObjectId> set{second};
  EXPECT_EQ(group.allEntityIds(set), 1);

  int opened = 0;
  KyDbGroupIterator member(&group);
  KyDbEntity* entity = nullptr;
  for (; !member.done(); member.next()) {
    // The null id, the erased entity and the object that is no entity all end up here, which
    // leaves second.
    if (member.getObject(entity) == Kyad::eMemberNotOpened) continue;
    EXPECT_EQ(entity->objectId(), second);
    entity->close();
    ++opened;
  }
  EXPECT_EQ(opened, 1);
  // Past the end the error is a different one from that for a member that cannot be opened.
  EXPECT_EQ(member.getObject(entity), Kyad::eInvalidInput);
}

// A file's ids are null at first. They are replaced one by one once all objects exist.
TEST_F(Group, KeepsEveryMemberWhileAFileIsRead) {
  group.setName("walls");
  group.append({first, second, third});
  const auto file = [](KyDbGroup& from, KyDbGroup& to, const KyArray<KyDbObjectId>& ids) {
    // Writes one group, replaces the filed ids in order by the given ones, and reads the result
    // into the other group.
    QvFileRelpaceIdFilter filer(KyDb::kCurrentEntityFileVersion);
    from.dwgOut(&filer);
    EXPECT_TRUE(filer.replaceId(ids));
    filer.seek(0, 0);
    EXPECT_EQ(to.dwgIn(&filer), Kyad::eOk);
  };
  KyDbGroup read;
  // The first round leaves three equal null ids. If they were merged as repeats, the second round
  // would have one place for three ids. The real ids then arrive unsorted and must still end up in
  // order.
  file(group, read, {KyDbObjectId(), KyDbObjectId(), KyDbObjectId()});
  file(read, read, {third, first, second});
  EXPECT_EQ(membersOf(read), membersOf(group));
  EXPECT_STREQ(read.name(), "walls");
  EXPECT_TRUE(read.isAnonymous());
}

TEST_F(Group, FilesEachMemberOnceAndInOrder) {
  group.append({second, first, second});
  KyDbDwgCopyFiler filer;
  group.dwgOut(&filer);
  std::vector<KyDbObjectId> filed;
  // The filer hands back the ids written to it one by one, until none is left.
  for (KyDbObjectId id; filer.getNextDeepCloneObject(id);) filed.push_back(id);
  EXPECT_EQ(filed, (std::vector{first, second}));
}

TEST_F(Group, AForgedNumberOfMembersEndsWithTheData) {
  KyDbDwgCopyFiler filer;
  filer.writeString("description");
  filer.writeBoolean(false);
  filer.writeString("name");
  filer.writeBoolean(false);
  // Two billion members are announced but one id follows, so reading has to stop at the end of the
  // data and still succeed.
  filer.writeLong(2000000000);
  filer.writeHardPointerId(second);
  filer.seek(0, 0);
  // The member held before reading must be replaced, not kept beside the new one.
  group.append(first);
  EXPECT_EQ(group.dwgIn(&filer), Kyad::eOk);
  EXPECT_EQ(membersOf(group), std::vector{second});
  EXPECT_FALSE(group.isSelectable());
}

TEST_F(Group, UndoAlsoBringsBackAnErasedGroup) {
  auto* resident = new KyDbGroup("walls");
  drawing.objects.add(resident, nullptr);
  resident->append(first);
  // Members, name and erasure are changed together, and undoing must restore all three.
  changeAndUndo(*resident, [&] {
    resident->clear();
    resident->setName("doors");
    resident->erase();
  });
  EXPECT_FALSE(resident->isErased());
  EXPECT_STREQ(resident->name(), "walls");
  EXPECT_EQ(membersOf(*resident), std::vector{first});
}
