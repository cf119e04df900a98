/*
 * Checks how chains of values and the system variables are stored, byte by byte and by reading
 * them back. The fixture writes with the source drawing and reads into the target, so whatever
 * names an object must end up naming its counterpart there. Such values wait until finish(), when
 * all the objects have been read. Forged bytes show which values are dropped and when reading
 * stops with an error.
 */
#include "files/records/value_chain.h"

#include "database/drawing/system_variables.h"
#include "database/objects/xrecord.h"
#include "records.h"

namespace {

class ValueChain : public Records {
 protected:
  std::string written(const resbuf* chain) {
    // All writes of a test go to one stream, so only what follows this position is the new chain.
    const uint32_t start = out.tell();
    EXPECT_EQ(QvFileResbufObject::write(write, chain), Kyad::eOk);
    return std::string(out.bytes().substr(start));
  }
  QvResbufChain readBack(const std::string& from) {
    QvResbufChain chain;
    EXPECT_EQ(QvFileResbufObject::read(startReading(from), chain), Kyad::eOk);
    EXPECT_EQ(in.left(), 0);
    return chain;
  }
};

bool equalChains(const resbuf* a, const resbuf* b) {
  for (; a && b; a = a->next, b = b->next) {
    // Nodes without a value are compared by their type alone.
    const bool hasValue = qvNodeValue(a->type) != QvNodeValue::kNone;
    if (a->type != b->type || (hasValue && !Qv::IsEqualResBufNode(a, b))) return false;
  }
  // Both must have ended; a chain that is only the beginning of the other isn't equal.
  return a == b;
}

QvResbufChain chainOf(const resbuf& node) { return QvResbufChain(Qv::DuplicateResBuf(&node)); }

}  // namespace

TEST_F(ValueChain, StandsAsDocumentedInTheFile) {
  // A mark and a count of four bytes, here 0.
  EXPECT_EQ(written(nullptr), std::string("\xE9\0\0\0\0", 5));
  const double point[] = {1, 2, 0};
  const QvResbufChain chain(Qv::kyutBuildList(1000, "abc", 1010, point, 1040, 0.5, 1070, 7, 1071, 70'000,
                                              kListBegin, kIdValue, uint64_t{0}, 0));
  const std::string bytes = written(chain.get());
  // The mark, the count 7, the code 1000 as E8 03, the kind, a length of 3 in two bytes and the
  // text. "\13" is octal, so the kind is 11.
  EXPECT_EQ(bytes.substr(0, 13), std::string("\xE9\7\0\0\0\xE8\3\13\3\0abc", 13));
  EXPECT_TRUE(equalChains(readBack(bytes).get(), chain.get()));

  out.realsAsFloat = out.pointsAs2d = true;
  const std::string small = written(chain.get());
  // The point shrinks from three doubles to two floats, 24 to 8 bytes, and the real from 8 to 4.
  // The values survive because z is 0 and the rest fit a float exactly.
  EXPECT_EQ(small.size(), bytes.size() - 16 - 4);
  EXPECT_TRUE(equalChains(readBack(small).get(), chain.get()));
}

// The code says what memory holds, the kind what the file does.
TEST_F(ValueChain, DropsValuesWhoseCodeAndKindDisagree) {
  const QvResbufChain right(Qv::kyutBuildList(1071, 5, 0));
  // Of these five values only the fourth is right. Those before it must be skipped by the length
  // of their kind, or it would not be found.
  const std::string forged = {
      "\xE9\5\0\0\0"
      "\xE8\3\xF\1\2\3\4"  // a number under the code of a text
      "\x2F\4\13\3\0abc"   // a text under the code of a number
      "\xE8\3\x10\1\0\0\0\0\0\0\0"
      "\x2F\4\xF\5\0\0\0"
      "\xE8\3\0",
      5 + 7 + 8 + 11 + 7 + 3};
  EXPECT_TRUE(equalChains(readBack(forged).get(), right.get()));
}

TEST_F(ValueChain, CountsCannotExceedTheFile) {
  // One value of three bytes follows, then two bytes that are too few for another, so even a count
  // of 2 is too high.
  for (const std::string& count : {std::string("\xFF\xFF\xFF\x7F"), std::string("\2\0\0\0", 4)}) {
    QvResbufChain chain;
    EXPECT_EQ(QvFileResbufObject::read(startReading("\xE9" + count + std::string("\xE8\3\0\0\0", 5)), chain),
              Kyad::eDataShort);
  }
}

TEST_F(ValueChain, IdsAreThoseOfTheNewObjects) {
  KyDbLine* line = add(new KyDbLine);
  resbuf name{};
  name.type = kEntityValue;
  Qv::kydbGetAdsName(name.value.name, line->objectId());
  resbuf id{.next = &name, .type = kSoftPointerValue, .value = {}};
  id.value.id.word = line->objectId().asOldId();

  QvExtendedData data;
  data["PLAIN"] = QvResbufChain(Qv::kyutBuildList(1071, 5, 0));
  line->SetInnerExData(std::move(data));
  KyDbLine* other = add(new KyDbLine);
  data.clear();
  data["WITH_IDS"] = chainOf(id);
  data["PLAIN"] = QvResbufChain(Qv::kyutBuildList(1071, 6, 0));
  other->SetInnerExData(std::move(data));
  KyDbXrecord xrecord;
  xrecord.SetInnerData(chainOf(id).release());

  // The two objects that name the line are written before it, so the reader meets their ids while
  // the line doesn't exist yet.
  QvFileKyDbObject::write(write, *other);
  QvFileXrecord::write(write, xrecord);
  QvFileKyDbObject::write(write, *line);

  startReading();
  EXPECT_EQ(QvFileKyDbObject::readNew(*read, KyDbEntity::desc(), toModelSpace), Kyad::eOk);
  // Fetched at once, because the line read later becomes the newest.
  KyDbLine* readOther = newest<KyDbLine>();
  auto* readXrecord = new KyDbXrecord;
  target.addKyDbObject(readXrecord);
  EXPECT_EQ(QvFileXrecord::read(*read, *readXrecord, nullptr), Kyad::eOk);
  EXPECT_EQ(QvFileKyDbObject::readNew(*read, KyDbEntity::desc(), toModelSpace), Kyad::eOk);
  KyDbLine* readLine = newest<KyDbLine>();
  // Values without ids are there before finish(), and the name is found in small letters too.
  EXPECT_EQ(readLine->getConstXData("plain")->value.longValue, 5);
  EXPECT_FALSE(readOther->GetInnerExData() || readXrecord->GetInnerData()) << "no word of the file gets out";

  read->finish();
  // This one had to wait as well, since it shares its object's data with the ids.
  EXPECT_EQ(readOther->getConstXData("PLAIN")->value.longValue, 6);
  for (const resbuf* chain : {readOther->getConstXData("WITH_IDS"), readXrecord->GetInnerData()}) {
    EXPECT_EQ(chain->value.id.word, readLine->objectId().asOldId());
    KyDbObjectId named;
    Qv::kydbGetObjectId(named, chain->next->value.name);
    EXPECT_EQ(named, readLine->objectId());
  }
}

TEST_F(ValueChain, VariablesComeBackAndKeepDefaultsForWhatIsGone) {
  const auto variablesOf = [](KyDbDatabase& drawing) { return drawing.GetInteriorData()->SysVar(); };
  variablesOf(source)->SetLTSCALE(2.5);
  variablesOf(source)->SetSysVar(QvDabebaseSystemVariable::kUSERI1, 7);
  const KyDbObjectId layer = target.clayer();
  EXPECT_EQ(QvFileSystemVariable::write(write), Kyad::eOk);
  EXPECT_TRUE(out.bytes().starts_with(std::string_view("SysVar\0\0\0", 9)));
  EXPECT_EQ(QvFileSystemVariable::read(startReading()), Kyad::eOk);
  EXPECT_EQ(in.left(), 0);
  EXPECT_EQ(target.ltscale(), 2.5);
  EXPECT_EQ(target.useri(1), 7);
  EXPECT_EQ(target.clayer(), layer) << "the file's own layers weren't read";

  // Differs from the expected start in the seventh byte, which should be zero.
  EXPECT_EQ(QvFileSystemVariable::read(startReading("SysVars..............")), Kyad::eNoSystemVariables);
}
