/*
 * Checks the format that stores one drawing as a set of numbered files, and that a set is either
 * the old drawing or the new one, whatever interrupts a save. The fixture writes sets into a
 * temporary folder and reads them back into a second database, or takes their bytes apart. Part 0
 * is an index, 1 the head, 2 to 9 tables and dictionaries, 10 and onwards the entities, and the
 * last one the system variables. For the interruptions a drawing is marked with a number in
 * several parts, and saves are hindered or killed in another process.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <snappy.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <chrono>
#include <map>
#include <set>
#include <thread>

#include "database/ids/handle_table.h"
#include "dimension/dimensioned_drawing.h"
#include "files/curve_drawing.h"
#include "files/facade/engine.h"
#include "files/parts/part_writer.h"
#include "files/sheet_drawing.h"
#include "platform/another_process.h"
#include "platform/side_files.h"
#include "services/copies.h"
#include "support/logged.h"

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;

// Copies a value off the front and moves the view past it. A view that is too short makes substr
// throw, so a damaged layout ends the test instead of being read as zeros.
template <class T>
T take(std::string_view& bytes) {
  T value{};
  bytes.copy(reinterpret_cast<char*>(&value), sizeof value);
  bytes = bytes.substr(sizeof value);
  return value;
}

template <class T>
std::string bytesOf(T value) {
  return {reinterpret_cast<const char*>(&value), sizeof value};
}

uint64_t handleOf(KyDbObjectId id) { return id.peek()->imp()->handle().value(); }

void addLines(KyDbDatabase& drawing, int count, KyDbObjectId block = {}) {
  for (int i = 0; i < count; ++i) addEntity(drawing, new KyDbLine({1.0 * i, 0, 0}, {0, 1, 0}), block);
}

// With blocks, attributes, layouts, dictionaries and extended data.
void addEveryClass(KyDbDatabase& drawing) {
  MixedDrawing(drawing, 1, 1);
  fillDrawing(drawing);
  addCurves(drawing);
  addSheets(drawing);
  addDimensions(drawing);
  for (const auto make : kEntityMakers) addEntity(drawing, make({1, 2, 0}));
}

class PartSet : public testing::Test {
 protected:
  // The engine is the first member, so it starts before the databases are made and stops after
  // they are gone.
  struct Engine {
    Engine() { initDrawEngine(); }
    ~Engine() { uninitDrawEngine(); }
  } engine;
  const TemporaryFolder folder;
  const std::string path = folder / "plan.a.qvweb";
  KyDbDatabase drawing, reopened;

  // The set drops the last extension only: plan.a.qvweb gives plan.a_3.qvweb.bin for part 3.
  static std::string nameOf(int part) { return "plan.a_" + std::to_string(part) + ".qvweb.bin"; }
  std::string part(int number) const { return contentOf(folder / nameOf(number)); }
  // Directories count as well. With "." it finds hidden files that a save has left behind.
  int countFiles(const char* beginning = "") const {
    return static_cast<int>(std::ranges::count_if(
        fs::directory_iterator(folder.path()),
        [=](const auto& each) { return each.path().filename().string().starts_with(beginning); }));
  }

  // A mark stands in three parts, so that a mixture of two saves shows.
  static void mark(KyDbDatabase& drawing, int mark) {
    // The layer, the circle and the line type scale end up in a table part, an entity part and the
    // last part.
    KyDbObjectPointer<KyDbLayerTableRecord>(drawing.zeroLayerId(), KyDb::kForWrite)
        ->SegmentedWritingStringxData("MARK", std::to_string(mark).c_str());
    addEntity(drawing, new KyDbCircle({0, 0}, mark));
    drawing.setLtscale(mark);
  }
  // 0 for a set that doesn't open, -1 for a mixture.
  int markOfSet() const {
    KyDbDatabase opened;
    if (opened.readQvCoFile(path) != Kyad::eOk) return 0;
    QvStringA text;
    opened.zeroLayerId().peek()->SegmentedReadStringxData("MARK", text);
    // The entity added last comes first in the list. After marks 2 and 3 the drawing has two
    // circles, and the one of radius 3 must be in front.
    const auto* circle = KyDbCircle::cast(entitiesOf(opened).front());
    const int mark = std::atoi(text.c_str());
    return circle && circle->radius() == mark && opened.ltscale() == mark ? mark : -1;
  }

  // In whatever way the saving is kept from its end, it says so and leaves nothing but the old drawing.
  void expectTheOldOneStays(const std::function<bool()>& hinder) {
    mark(drawing, 2);
    ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
    // The lines make the second set much larger than the first, so that a limit on size lets the
    // first pass and stops the second.
    addLines(drawing, 2000);
    mark(drawing, 3);
    // Limits, user and permissions are changed in the other process, so the test itself can still
    // read and clean up afterwards.
    EXPECT_EQ(inAnotherProcess([&] { return hinder() && drawing.writeQvCoFile(path) == 3250; }), 0);
    EXPECT_EQ(markOfSet(), 2);
    EXPECT_EQ(countFiles("."), 0);
  }
};

TEST_F(PartSet, EveryClassComesBackUnderItsHandle) {
  addEveryClass(drawing);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  // A set is only a by-product for the drawing: writing it doesn't mark its changes as saved.
  EXPECT_TRUE(drawing.isModifyed());
  ASSERT_EQ(reopened.readQvCoFile(path), Kyad::eOk);
  const auto before = entitiesOf(drawing), after = entitiesOf(reopened);
  ASSERT_EQ(before.size(), after.size());
  for (size_t i = 0; i < before.size(); ++i) {
    EXPECT_EQ(before[i]->isA(), after[i]->isA());
    EXPECT_EQ(handleOf(before[i]->objectId()), handleOf(after[i]->objectId()));
  }
  // It has the fields and the references of every object, by handles.
  const std::string body = bodyOf(drawing);
  // Two failures would give two empty bodies, which are equal, so emptiness is ruled out first.
  EXPECT_TRUE(!body.empty() && bodyOf(reopened) == body);
}

TEST_F(PartSet, OtherSectionsAreThoseOfTheSingleFile) {
  addEveryClass(drawing);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  ASSERT_EQ(countFiles(), 12);
  std::string front;
  for (int number = 2; number < 10; ++number) {
    EXPECT_TRUE(part(number).starts_with(number < 9 ? "SymTabl" : "Diction")) << number;
    // Parts 2 to 9 put together are exactly the beginning of the body of a single file.
    front += part(number);
  }
  const std::string body = bodyOf(drawing);
  EXPECT_TRUE(body.starts_with(front + "BlkRecs"));
  // The single file ends its blocks with a key of zero, and part 11 follows it unchanged.
  EXPECT_TRUE(body.ends_with(bytesOf<uint64_t>(0) + part(11)));

  const uint64_t largest = drawing.GetInteriorData()->getHandleTable()->getCurrentMaxHandle();
  // The suffix s keeps the zero bytes in these literals; without it each would end at its first
  // zero.
  EXPECT_TRUE(part(1).starts_with("QvWeb10\0"s));
  // The escapes are octal, so \120 is the number 80. With the 64 bytes skipped here, a head
  // without texts, extents or picture has 181 bytes.
  EXPECT_EQ(part(1).substr(64), "\6\2"s + static_cast<char>(KyDb::kCurrentEntityFileVersion) + "\0\0\0\0\1"s +
                                    std::string(8, 0) + bytesOf(largest) + std::string(10, 0) + "\120" +
                                    std::string(79 + 3, 0));
  // The index has entries of 16 bytes and a trailer of 48, which is as long as three entries. The
  // count in the trailer is therefore the size divided by 16, less 3.
  const std::string index = part(0), trailer = index.substr(index.size() - 48);
  EXPECT_EQ(trailer,
            "QvWeb10End" + std::string(22, 0) + bytesOf<uint64_t>(index.size() / 16 - 3) + bytesOf(0.0));
}

// The first part ends after the count of model space, the second amid its entities.
TEST_F(PartSet, ChunksRunThroughThreePartsByHandle) {
  // This block is added before "a" although its name sorts later, so an order by name would show.
  const KyDbObjectId late = addRecord(drawing, "z", new KyDbBlockTableRecord);
  addRecord(drawing, "a", new KyDbBlockTableRecord);
  addLines(drawing, 4001, late);
  // The lines of model space now get handles above 100000, which leaves room for one in between.
  drawing.GetInteriorData()->getHandleTable()->setCurrentMaxHandle(100'000);
  addLines(drawing, 4001);
  auto* early = new KyDbLine;
  // The handle is set before the line joins the drawing. It is added last, but its 50000 must put
  // it ahead of the other lines of model space.
  early->imp()->setAcDbHandle(KyDbHandle(50'000));
  addEntity(drawing, early);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  ASSERT_EQ(countFiles(), 14);

  int number = 10;
  std::string bytes = part(number);
  ASSERT_TRUE(bytes.starts_with("BlkRecs\0\0"s));
  // The tag takes nine bytes, seven letters and two zeros. Then each block has a key of eight
  // bytes, a count of four and its chunks; a key of zero ends the list.
  std::string_view rest = std::string_view(bytes).substr(9);
  std::map<int, int> chunksInPart;
  std::vector<uint64_t> keys, handles;
  while (const auto key = take<uint64_t>(rest)) {
    keys.push_back(key);
    for (auto count = take<uint32_t>(rest); count > 0; --count) {
      // A part can end between two chunks, and the next one goes on without a heading of its own.
      // The bytes are replaced first because rest only looks into them.
      if (rest.empty()) rest = bytes = part(++number);
      // A flag of 1 means that the chunk is packed with snappy; the length that follows is the
      // packed one.
      ASSERT_EQ(take<uint8_t>(rest), 1);
      const auto length = take<uint32_t>(rest);
      std::string record;
      ASSERT_TRUE(snappy::Uncompress(rest.data(), length, &record));
      rest = rest.substr(length);
      // The handle stands behind the first four bytes of the unpacked record.
      std::string_view head = std::string_view(record).substr(4);
      handles.push_back(take<uint64_t>(head));
      ++chunksInPart[number];
    }
  }
  EXPECT_TRUE(rest.empty());
  // Part 10 has the 4001 lines of the first block. Part 11 has the line with handle 50000 and 4000
  // others, and the one left over goes into part 12.
  EXPECT_EQ(chunksInPart, (std::map<int, int>{{10, 4001}, {11, 4001}, {12, 1}}));
  EXPECT_EQ(keys.back(), handleOf(drawing.modelSpace()));
  // Blocks are sorted by handle, except for model space, which comes last.
  EXPECT_TRUE(std::is_sorted(keys.begin(), keys.end() - 1));
  EXPECT_TRUE(std::ranges::is_sorted(handles));
  EXPECT_EQ(handles[4001], 50'000);
  EXPECT_TRUE(part(13).starts_with("SysVar"));

  ASSERT_EQ(reopened.readQvCoFile(path), Kyad::eOk);
  EXPECT_EQ(entitiesOf(reopened).size(), 4002);
  // A gap in the middle of the entities must fail the read, although the parts around it are
  // intact.
  fs::remove(folder / nameOf(11));
  EXPECT_EQ(reopened.readQvCoFile(path), 3);
}

TEST_F(PartSet, TheHeadTakesWhatACallerGives) {
  addLines(drawing, 1);
  QvCoFilePartSet parts;
  ASSERT_TRUE(parts.setPath(path));
  const uint8_t picture[] = {7, 8};
  const KyDbExtents extents({-1, -2, 0}, {30, 40, 0});
  ASSERT_EQ(QvCoFileWrite(parts, drawing).Do(picture, 2, 99, &extents, "mine"), Kyad::eOk);
  EXPECT_EQ(part(1).substr(76, 4), bytesOf(99));
  // The text is preceded by the number of texts, 1, and by its length: octal 14 is 12, the length
  // of "{type:3}mine".
  EXPECT_EQ(part(1).substr(96, 26), "\1\0\14\0\0\0{type:3}mine\120\0\0\0\1\0\0\0"s);
  // The head closes with the upper corner of the extents and the picture: a 2 for its size, then
  // its bytes 7 and 8.
  EXPECT_TRUE(part(1).ends_with(bytesOf(40.0) + bytesOf(0.0) + "\0\2\0\7\10"s));
  EXPECT_EQ(reopened.readQvCoFile(path), Kyad::eOk);
}

TEST_F(PartSet, Paths) {
  EXPECT_EQ(drawing.writeQvCoFile(""), 3250);
  EXPECT_EQ(reopened.readQvCoFile(""), 3250);
  EXPECT_EQ(drawing.writeQvCoFile(folder / "missing/plan"), 3250);
  EXPECT_EQ(reopened.readQvCoFile(path), 3);
  EXPECT_EQ(countFiles(), 0);
  // The working directory belongs to the whole process, so it is changed in another one. The
  // extension .x leads to the same set as .qvweb.
  EXPECT_EQ(inAnotherProcess([&] {
              return chdir(folder.path().c_str()) == 0 && reopened.writeQvCoFile("plan.a.x") == Kyad::eOk;
            }),
            0);
  // A backslash separates folders too.
  EXPECT_EQ(reopened.readQvCoFile(folder.path() + "\\plan.a.qvweb"), Kyad::eOk);
}

TEST_F(PartSet, DamageFailsTheReadAndKeepsSavesAway) {
  addLines(drawing, 1);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  const std::string entities = part(10), key = bytesOf(handleOf(drawing.modelSpace()));
  // The front reaches to the end of the count of model space: eight bytes of key and four of
  // count. Eight zero bytes serve as the closing key.
  const std::string front = entities.substr(0, entities.find(key + bytesOf(1)) + 12), end = bytesOf(0.0);
  // Five bytes of flag and length come before the packed record and eight of the closing key after
  // it, together the 13 taken off.
  const std::string packed = entities.substr(front.size() + 5, entities.size() - front.size() - 13);
  std::string record;
  ASSERT_TRUE(snappy::Uncompress(packed.data(), packed.size(), &record));
  // Builds the entity part anew around one chunk. With more above zero, the chunk claims to be
  // longer than it is.
  const auto withChunk = [&](char flag, const std::string& payload, uint32_t more = 0) {
    return front + flag + bytesOf(static_cast<uint32_t>(payload.size()) + more) + payload + end;
  };
  // The first two cases must still open: a chunk flagged 2 is taken as it is, and a head may lack
  // its last two bytes. The five bytes before a packed record are a snappy length of 4294967295,
  // which must be turned down. The number 123456789 is the key of a block that doesn't exist.
  const struct {
    int part;
    std::string bytes;
    int status;
  } cases[] = {{10, withChunk(2, record), 0},
               {1, part(1).substr(0, 179), 0},
               {10, withChunk(0, record.substr(0, 40)), 72},
               {10, withChunk(1, ""), 3},
               {10, withChunk(1, packed, 9), 3},
               {10, withChunk(1, packed.substr(0, 20)), 3},
               {10, withChunk(1, "\xff\xff\xff\xff\x0f" + packed), 3},
               {10, front + "\1\1", 3},
               {10, front.substr(0, front.size() - 2), 72},
               {10, entities.substr(0, 12), 72},
               {10, entities.substr(0, 9) + bytesOf(123456789.0), 3278},
               {5, part(5).substr(0, 30), 72},
               {11, "", 3},
               {0, "", 3},
               {0, part(0) + "x", 72},
               {1, "QvWeb10", 3291},
               {1, part(1).replace(64, 1, "\7"), 3264},
               {1, part(1).replace(80, 8, end), 3266}};
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    const std::string good = part(each.part);
    folder.file(nameOf(each.part), each.bytes);
    const std::string log = logOf([&] { EXPECT_EQ(reopened.readQvCoFile(path), each.status); });
    // The comparison counts as 1 or 0: one line after a good read, and nothing at all after a
    // failed one, not even the line from before.
    EXPECT_EQ(entitiesOf(reopened).size(), each.status == 0);
    if (each.status != 0) {
      EXPECT_NE(log.find(", part " + std::to_string(each.part) + ", "), std::string::npos) << log;
      // After a failed read the drawing is empty, and saving it here would destroy what is left of
      // the set. Another spelling of the path and another extension must not get round that.
      EXPECT_NE(reopened.writeQvCoFile(folder / "./plan.a.other"), Kyad::eOk);
      EXPECT_EQ(part(each.part), each.bytes);
    }
    folder.file(nameOf(each.part), good);
  }

  // Opening a pipe that nobody writes to would normally block, so this also shows that the read
  // doesn't hang.
  for (const auto make : {mkfifo, mkdir}) {
    fs::remove(folder / nameOf(1));
    ASSERT_EQ(make((folder / nameOf(1)).c_str(), 0700), 0);
    EXPECT_EQ(reopened.readQvCoFile(path), 3);
  }
  // Only the set that failed is barred; other places can still be written.
  EXPECT_EQ(reopened.writeQvCoFile(folder / "elsewhere"), Kyad::eOk);
}

TEST_F(PartSet, APartThatMayNotGrowIsNoLoss) {
  expectTheOldOneStays([] {
    // The limit holds for each file. The signal is ignored because it would otherwise end the
    // process, whereas now the write returns an error.
    const rlimit limit{20'000, 20'000};
    signal(SIGXFSZ, SIG_IGN);
    return setrlimit(RLIMIT_FSIZE, &limit) == 0;
  });
}

TEST_F(PartSet, AFullDiskIsNoLoss) {
  // The file system covers the folder and has room for the first set but not for the larger one
  // beside it.
  if (mount("none", folder.path().c_str(), "tmpfs", 0, "size=128k") != 0) {
    GTEST_SKIP() << "needs the right to mount";
  }
  expectTheOldOneStays([] { return true; });
  EXPECT_EQ(umount(folder.path().c_str()), 0);
}

TEST_F(PartSet, APartThatMayNotBeWrittenIsNoLoss) {
  expectTheOldOneStays([this] {
    // Only part 0 is write-protected, and the folder is open to all. Replacing the file would thus
    // be possible, and the refusal has to come from its own mode. Root isn't bound by modes, so
    // the process gives up that right.
    for (int number = 0; number < 12; ++number)
      chmod((folder / nameOf(number)).c_str(), number ? 0666 : 0444);
    return chmod(folder.path().c_str(), 0777) == 0 && (geteuid() != 0 || setuid(65534) == 0);
  });
}

TEST_F(PartSet, OneSaveAtATimeAndNoReadAcrossIt) {
  mark(drawing, 2);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  chmod((folder / nameOf(1)).c_str(), 0640);
  QvCoFileReadStreamControls reading;
  ASSERT_TRUE(reading.setPath(path));
  {
    // An opened next part claims the set until it goes out of scope; a second save is turned away
    // meanwhile.
    QvCoFilePartSet other;
    ASSERT_TRUE(other.setPath(path) && other.openPart(QvCoFileParts::kNext));
    EXPECT_EQ(drawing.writeQvCoFile(path), 3250);
  }
  // A save that was turned away changed nothing, so the reader may go on.
  EXPECT_FALSE(reading.wasReplaced());
  EXPECT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  EXPECT_TRUE(reading.wasReplaced());
  // Only part 1 was given this mode before the save, yet part 7 has it now: the new files take
  // theirs from part 1.
  EXPECT_EQ(fs::status(folder / nameOf(7)).permissions(), static_cast<fs::perms>(0640));
}

TEST_F(PartSet, ASaveThatWasReadyCountsUnlessItIsAStrangers) {
  const TemporaryFolder newer;
  mark(drawing, 2);
  ASSERT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  mark(drawing, 3);
  ASSERT_EQ(drawing.writeQvCoFile(newer / "plan.a.qvweb"), Kyad::eOk);
  const std::string ready = platform::side::stemOf(folder / "plan.a") + "set.ready";
  // A link in the place of a finished save is ignored, even if it leads to a complete set.
  fs::create_directory_symlink(newer.path(), ready);
  EXPECT_EQ(markOfSet(), 2);
  fs::remove(ready);
  fs::copy(newer.path(), ready);
  // Only root can give the copy to another user. As long as everyone may write to the folder, such
  // a copy is neither read nor replaced.
  if (chown(ready.c_str(), 65534, 65534) == 0 && geteuid() == 0) {
    chmod(folder.path().c_str(), 01777);
    EXPECT_EQ(markOfSet(), 2);
    EXPECT_EQ(drawing.writeQvCoFile(path), 3250);
    chmod(folder.path().c_str(), 0700);
  }
  // This is the state after an interruption amid the moves: one new part is in place and the
  // others still wait. The read must take the new drawing from both places.
  fs::rename(ready + "/" + nameOf(10), folder / nameOf(10));
  EXPECT_EQ(markOfSet(), 3);
  mark(drawing, 4);
  EXPECT_EQ(drawing.writeQvCoFile(path), Kyad::eOk);
  EXPECT_EQ(markOfSet(), 4);
  // The folder of the finished save would count as a thirteenth.
  EXPECT_EQ(countFiles(), 12);
}

TEST_F(PartSet, AKilledProcessIsNoLoss) {
  // Only every tenth round has a second part of entities, which takes long to read.
  KyDbDatabase small, middle, large;
  addLines(middle, 100);
  addLines(large, 4010);
  KyDbDatabase* const drawings[] = {&small, &middle, &large};
  std::chrono::steady_clock::duration oneSave[3];
  for (int size = 0; size < 3; ++size) {
    mark(*drawings[size], size + 1);
    // The time for one save sets the range from which the moment of the kill is drawn below.
    const auto start = std::chrono::steady_clock::now();
    ASSERT_EQ(inAnotherProcess([&] { return drawings[size]->writeQvCoFile(path) == Kyad::eOk; }), 0);
    oneSave[size] = std::chrono::steady_clock::now() - start;
  }
  std::mt19937 random(1);
  std::set<int> seen;
  for (int round = 0; round < 100; ++round) {
    const int larger = round % 10 == 0 ? 2 : 1;
    const pid_t child = fork();
    while (child == 0) {
      // A save that fails ends the child by itself, and the parent can tell that from a kill.
      if (drawings[larger]->writeQvCoFile(path) != Kyad::eOk || small.writeQvCoFile(path) != Kyad::eOk)
        _exit(1);
    }
    // The factor runs from 0 to about 1.25, so the kill can hit any point of both saves and also
    // the start of the next round.
    std::this_thread::sleep_for((oneSave[larger] + oneSave[0]) * (random() % 1000) / 800);
    kill(child, SIGKILL);
    int status = 0;
    waitpid(child, &status, 0);
    ASSERT_TRUE(WIFSIGNALED(status)) << "a save failed";
    const int found = markOfSet();
    ASSERT_GT(found, 0) << round;
    seen.insert(found);
  }
  // If the same drawing were found every time, the kills would have shown nothing.
  EXPECT_GT(seen.size(), 1);
  EXPECT_EQ(small.writeQvCoFile(path), Kyad::eOk);
  EXPECT_EQ(markOfSet(), 1);
  EXPECT_EQ(countFiles("."), 0);
  // The small drawing needs 12 parts. Part 12 of the large one is left over and must not disturb
  // the read.
  EXPECT_EQ(countFiles(), 13) << "the surplus part stays";
}

}  // namespace
