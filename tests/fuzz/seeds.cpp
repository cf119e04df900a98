// Makes the small drawings that the fuzzers start from, in a folder for each of them.
#include "database/runtime/class_list.h"
#include "entities/blocks/block_reference.h"
#include "entities/blocks/spatial_filter.h"
#include "entities/hatches.h"
#include "entities/polylines/polyline.h"
#include "entities/texts/mtext.h"
#include "entities/texts/text.h"
#include "files/curve_drawing.h"
#include "files/handmade_file.h"
#include "files/mixed_drawing.h"
#include "files/records/filer.h"
#include "files/sheet_drawing.h"
#include "files/single/drawing_writer.h"
#include "foundation/configuration.h"
#include "foundation/file.h"
#include "foundation/scoped.h"
#include "joined_parts.h"
#include "reopening.h"
#include "services/copies.h"
#include "text/test_fonts.h"

namespace {

// A name, which becomes the file name in several folders, and what fills an empty drawing. It is a
// std::function because the seeds for single entities capture their number.
struct Seed {
  std::string name;
  std::function<void(KyDbDatabase&)> fill;
};

// The fuzzers don't know this class, so they show the lines.
class Extension : public KyDbEntity {
 public:
  KY_RUNTIME_CLASS(Extension)
  Kyad::ErrorStatus explode(QvNewEntities& entities) const override {
    // The line belongs to whoever asked for the pieces, who has to delete it.
    entities.append(new KyDbLine({0, 0, 0}, {1, 1, 0}));
    return Kyad::eOk;
  }
};

void addExtension(KyDbDatabase& drawing) {
  Qv::newKyRxClass("Extension", "KyDbEntity", &createRxObject<Extension>, nullptr, nullptr, false, 1);
  addEntity(drawing, new Extension);
}

// What takes most work to be displayed: widths and dashes, in clipped blocks inside each other.
void addClippedBlocks(KyDbDatabase& drawing) {
  auto* dashed = new KyDbLinetypeTableRecord;
  dashed->setNumDashes(2);
  // The first id is empty, so the inner block gets the polyline and the arc twice: once with no
  // linetype named, once dashed.
  const KyDbObjectId linetypes[] = {{}, addRecord(drawing, "dashed", dashed)};
  KyDbObjectId block = addRecord(drawing, "inner", new KyDbBlockTableRecord);
  for (const KyDbObjectId linetype : linetypes) {
    auto* polyline = new KyDbPolyline;
    // The vertices zigzag through (0,0), (3,4), (6,0), (9,4) and (12,0), so that each chord is 5
    // long. index / 2 % 2 yields 0, 0, 1, 1, 0, and the last two arguments are 1 and 0.5 for the
    // first three vertices and 0 after them.
    for (int index = 0; index < 5; ++index) {
      polyline->addVertexAt({3.0 * index, 4.0 * (index % 2), 0}, index / 2 % 2, index < 3,
                            index < 3 ? 0.5 : 0);
    }
    KyDbEntity* const entities[] = {polyline, new KyDbArc(KyGePoint2d(1, 1), 5, 1, 4)};
    for (KyDbEntity* entity : entities) {
      entity->setLinetype(linetype);
      addEntity(drawing, entity, block);
    }
  }
  // The first pass puts a reference to "inner" into "outer", the second one to "outer" into model
  // space. std::exchange hands over the block made before and keeps the present owner for the next
  // pass, so the order of the two owners matters.
  for (const KyDbObjectId owner :
       {addRecord(drawing, "outer", new KyDbBlockTableRecord), drawing.modelSpace()}) {
    const KyDbObjectPointer<KyDbBlockReference> reference(
        addEntity(drawing, new KyDbBlockReference({1, 0, 0}, std::exchange(block, owner)), owner),
        KyDb::kForWrite);
    // Both references mirror x, and the one inside "outer" also doubles y. Seen from model space
    // the two mirrorings cancel out, and a scale of 1 by 2 is left for the inner block.
    reference->setScaleFactors({-1, owner == drawing.modelSpace() ? 1 : 2.0, 1});
    KyDbObjectPointer<KyDbSpatialFilter>(reference->createSpatialFilter(), KyDb::kForWrite)
        ->setBoundary({{-9, -9}, {9, -9}, {0, 9}});
  }
}

// Both with every kind of edge: a pattern, and a solid fill with a text box.
void addHatches(KyDbDatabase& drawing) {
  addEntity(drawing, fullHatch().release());
  auto* solid = new KyDbHatch;
  appendEveryEdge(*solid);
  appendBox(*solid, 4, 4, 11, 5, QvCodeHatch::kLoopTextBox);
  addEntity(drawing, solid);
}

// Writes the bare fields of each hatch, with no head in front, since the fuzzer for hatches reads
// them from its first byte. The files are called after the patterns, so two hatches with the same
// pattern name would end up in one file.
bool writeHatchSeeds(const std::string& folder) {
  KyDbDatabase drawing;
  addHatches(drawing);
  bool good = platform::makeFolders(folder);
  for (const KyDbEntity* hatch : entitiesOf(drawing)) {
    // A new stream for each hatch, so that a seed holds the fields of one only.
    QvFileWriteStreamMemory stream;
    QvFileWrite file(drawing, stream);
    QvFileFiler filer(file, 1);
    hatch->dwgOutFields(&filer);
    good &= writeTextFile(folder + KyDbHatch::cast(hatch)->patternName(), std::string(stream.bytes()));
  }
  return good;
}

// Each string becomes a seed named after its index, and the second is also the paragraph text in
// addTexts, so reordering them changes that drawing as well.
constexpr const char* kContents[] = {
    "Plain words,\tin a few\nlines \xD6\xD0\xCE\xC4\xA3\xAC %%c10%%p1 \\U+00B0 \\M+5B0A1\\~\\\\~ %<field>%",
    "{\\H2x;\\W0.8;\\Q15;\\T1.1;\\C1;\\Lbig\\l} \\A1;\\S1/2;\\S3#4;\\S1.5~.22.5;\\O\\K\\c255;over\\G1;",
    "\\pi-2,l3,t4,8;a\tb c d\\P\\pxqj,b1,a1,r1,sa1.2,tc3,r6,D.9;e f\t1.5 g h i\\Nj\\P\\pqd,se2;k l\\P",
    "\\fface|b1|i0|c134|p2;\\B\\Iwords \\Q-9;\\S1^2;\\Fsimplex,bigfont;more \\F;\\{\\}\\%"};

void addTexts(KyDbDatabase& drawing) {
  auto* text = new KyDbText({1, 2, 0}, "%%u%%140up%%141 %%d\xD6\xD0", {}, 2, 0.5);
  text->setHorizontalMode(KyDb::kTextCenter);
  addEntity(drawing, text);
  auto* paragraphs = new KyDbMText;
  paragraphs->setContents(kContents[1]);
  paragraphs->setWidth(9);
  addEntity(drawing, paragraphs);
}

bool writeTextSeeds(const std::string& fonts, const std::string& contents) {
  // One list serves three kinds of font file, so that the same shapes are reached through each
  // format.
  const std::vector<Shape> shapes = {
      {'A', "ALL", {2, 0x14, 1, 3, 2, 4, 3, 5, 8, 1, 2, 6, 9, 1, 1, 0, 0, 14, 0x20}},
      {'B', "ARCS", {10, 2, 0x23, 11, 9, 9, 0, 4, 0x92, 13, 2, 0, 60, 0, 0}},
      {0xB0A1, "CALLS", {7, 'A', 7, 0, 'B', 7, 0, 0, 'A'}}};
  // The chain stops at the first failure: no font is written unless both folders could be made.
  bool good = platform::makeFolders(fonts) && platform::makeFolders(contents) &&
              writeTextFile(fonts + "shapes", shapeFile(shapes)) &&
              writeTextFile(fonts + "unicode", unicodeFile(shapes)) &&
              writeTextFile(fonts + "big", bigFile(shapes));
  // Six bytes of settings stand in front.
  for (size_t i = 0; i < std::size(kContents); ++i) {
    // The six bytes are equal within a seed and differ between seeds: 5, 42, 79 and 116 for the
    // four strings.
    good &= writeTextFile(contents + std::to_string(i),
                          std::string(6, static_cast<char>(37 * i + 5)) + kContents[i]);
  }
  return good;
}

// Drawings with all that refers to something else, and each entity class in one of its own. Those end with an
// edit, so that their blobs hold both kinds of record.
std::vector<Seed> allSeeds() {
  std::vector<Seed> seeds = {{"new", [](KyDbDatabase&) {}},
                             {"mixed", [](KyDbDatabase& drawing) { MixedDrawing(drawing, 1, 1); }},
                             {"nested", [](KyDbDatabase& drawing) { MixedDrawing(drawing, 2, 1, 3); }},
                             {"filled", &fillDrawing},
                             {"dimensioned", &addDimensions},
                             {"extended", &addExtension},
                             {"curves", &addCurves},
                             {"sheets", &addSheets},
                             {"clipped", &addClippedBlocks},
                             {"hatched", &addHatches},
                             {"texts", &addTexts}};
  for (size_t kind = 0; kind < kEntityMakers.size(); ++kind) {
    // kind is captured by value, because the function runs long after this loop has ended.
    seeds.push_back({"entity" + std::to_string(kind), [kind](KyDbDatabase& drawing) {
                       const KyDbObjectId id = addEntity(drawing, kEntityMakers[kind]({1, 2, 0}));
                       KyDbObjectPointer<KyDbEntity>(id, KyDb::kForWrite)->setColorIndex(3);
                     }});
  }
  return seeds;
}

// Fills each drawing anew instead of taking over one that was saved, because a drawing has to be
// shared before it is filled: the blob is taken from the changes made since. The fill functions
// therefore run twice for each seed, and must not count on being called once.
bool writeBlobSeeds(const std::string& folder, std::span<const Seed> drawings) {
  installCollaboration();
  bool good = platform::makeFolders(folder);
  // fill is generic, so that it takes both the std::function of a seed and the lambda for
  // "defaults" below.
  const auto write = [&](const std::string& name, const auto& fill) {
    KyDbDatabase drawing;
    share(drawing, 1);
    fill(drawing);
    good &= writeTextFile(folder + name, takeBlob(drawing));
  };
  for (const Seed& seed : drawings) write(seed.name, seed.fill);
  write("defaults", [](KyDbDatabase& drawing) {
    // Nothing is added here. Announcing an edit of each object on the id list brings those that a
    // new drawing already has into the blob.
    for (const QvIdRecord* each = drawing.GetInteriorData()->GetIdList()->first(); each; each = each->next) {
      controlOf(drawing).InEdit(KyDbObjectId(each));
    }
  });
  return good;
}

// The set is saved to a folder of its own and joined into one file while that folder still exists.
// The name "set" has to agree with partName(), which joinParts() uses to find the parts.
bool writePartSetSeed(const std::string& path, KyDbDatabase& drawing) {
  const TemporaryFolder folder;
  // Stays alive until the parts are written, as it does around bodyOf() in saveAndReopen().
  const QvDim::ReadyForSaving dimensions(drawing);
  return QvCoFileOpt::saveAs(&drawing, folder / "set") == Kyad::eOk && writeTextFile(path, joinParts(folder));
}

// Puts the bytes of the head straight in front of the body, which is how the fuzzer for bodies
// splits them again.
bool writeBodySeed(const std::string& path, const FuzzedHead& head, const std::string& body) {
  return writeTextFile(path, std::string(reinterpret_cast<const char*>(&head), sizeof head) + body);
}

}  // namespace

// Fills the folders one kind of seed after the other. A failure only clears the flag and the work
// goes on, so one bad seed costs the exit code but not the seeds after it.
int main(int argc, char** argv) {
  if (argc != 2) return 2;
  const std::string folder = argv[1], bodies = folder + "/drawing_body/", files = folder + "/drawing_file/";
  const std::string sets = folder + "/part_set/";
  bool good = platform::makeFolders(bodies) && platform::makeFolders(files) && platform::makeFolders(sets);

  // Kept for the whole run, since the blobs further down are made from the same list.
  const std::vector<Seed> drawings = allSeeds();
  for (const auto& seed : drawings) {
    KyDbDatabase drawing;
    seed.fill(drawing);
    good &= writeBodySeed(bodies + seed.name, {}, bodyOf(drawing));
    // Captures by reference, so each call saves the drawing of this pass and adds its result to
    // the common flag.
    const auto save = [&](const char* extension, int32_t compression) {
      sutWriteFileParam param;
      param.compression = compression;
      good &= QvFileOpt::saveAs(&drawing, files + seed.name + extension, nullptr, param) == Kyad::eOk;
    };
    save(".plain", 0);
    save(".snappy", 1);
    // From here to the end of the pass the setting is off, so the .snappy file has to be saved
    // before this line. The part set below is written under it too.
    const Scoped packing(QvInIData::Instance()->file_new_zip, false);
    save(".lzma", 1);
    good &= writePartSetSeed(sets + seed.name, drawing);
  }

  good &= writeTextSeeds(folder + "/shape_font/", folder + "/text_layout/");
  good &= writeHatchSeeds(folder + "/hatch_record/");
  good &= writeBlobSeeds(folder + "/change_blob/", drawings);

  // The fuzzer of curves takes bare numbers.
  good &= platform::makeFolders(folder + "/curves") &&
          writeTextFile(folder + "/curves/any", "the outline of a bracket, with arcs");

  HandmadeFile old;
  // The loop counts in the file object itself, so that body() sees the revision. It runs from 1 to
  // 5, and the entity version follows as 5, 7, 9, 11 and 13.
  for (old.formatRevision = 1; old.formatRevision < 6; ++old.formatRevision) {
    old.entityFileVersion = 2 * old.formatRevision + 3;
    // Has to repeat the versions of the body: the harness builds the file's head from these
    // fields, and a default head would announce the current format for old bytes.
    FuzzedHead head;
    head.formatRevision = static_cast<uint8_t>(old.formatRevision);
    head.entityFileVersion = static_cast<uint8_t>(old.entityFileVersion);
    good &= writeBodySeed(bodies + "old" + std::to_string(old.formatRevision), head, old.body());
  }
  return good ? 0 : 1;
}
