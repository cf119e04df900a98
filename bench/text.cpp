#include <benchmark/benchmark.h>

#include <random>

#include "database/tables/block_record.h"
#include "display/lettering/text_measuring.h"
#include "entities/texts/mtext.h"
#include "text/fonts/font_folder.h"
#include "view/document.h"
#include "view/regeneration.h"

// Drawing 2,000 multiline texts of 100 words, against a loop that transforms the same glyph points into an
// array of floats (aim: 5 times). Laying out and measuring one text of 200,000 words (aim: a second). The
// first Chinese character, against reading the whole big font (aim: 3 times).

namespace {

std::vector<std::string> paragraphs() {
  std::minstd_rand random;
  std::vector<std::string> all(2000);
  for (std::string& text : all) {
    for (int word = 0; word < 100; ++word) {
      for (auto length = 2 + random() % 8; length > 0; --length)
        text += static_cast<char>('a' + random() % 26);
      text += ' ';
    }
  }
  return all;
}

void drawTexts(benchmark::State& state, const char* codes) {
  installDocuments();
  QvDocArx document;
  document.CreateView(1700, 1200);
  const KyDbObjectId space = document.DataBase()->modelSpace();
  int count = 0;
  for (const std::string& contents : paragraphs()) {
    const KyDbObjectPointerBase<KyDbMText> text(new KyDbMText);
    text->setContents((codes + contents).c_str());
    text->setLocation({count % 50 * 130.0, count / 50 * 70.0, 0});
    text->setTextHeight(2.5);
    text->setWidth(120);
    KyDbObjectPointer<KyDbBlockTableRecord>(space, KyDb::kForWrite)->appendAcDbEntity(text.object());
    ++count;
  }
  upToDateDisplay(document);
  for (auto _ : state) {
    // Texts stay laid out when the display is built anew.
    document.DataBase()->setLtscale(++count);
    benchmark::DoNotOptimize(upToDateDisplay(document));
  }
}
BENCHMARK_CAPTURE(drawTexts, shapeFont, "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(drawTexts, typeface, "\\fany;")->Unit(benchmark::kMillisecond);

// A display takes new memory from the system, which costs more than the loop: it runs with and without that.
void transformGlyphPoints(benchmark::State& state, bool takesNewMemory) {
  std::vector<KyGePoint2d> glyphs[128];
  for (uint16_t code = 'a'; code <= 'z'; ++code) {
    for (auto* stroke = Qv::ShxFilesManager().defaultText().glyph(code)->strokes.get(); stroke;
         stroke = stroke->next.get()) {
      glyphs[code].insert(glyphs[code].end(), stroke->points.begin(), stroke->points.end());
    }
  }
  const std::vector<std::string> texts = paragraphs();
  size_t count = 0;
  for (const std::string& text : texts) {
    for (const unsigned char letter : text) count += glyphs[letter].size();
  }
  std::unique_ptr<float[]> floats(new float[3 * count]());
  for (auto _ : state) {
    if (takesNewMemory) floats.reset(new float[3 * count]);
    float* next = floats.get();
    KyGeMatrix2d place = KyGeMatrix2d::rotation(0.5);
    benchmark::DoNotOptimize(place);
    for (const std::string& text : texts) {
      for (const unsigned char letter : text) {
        for (const KyGePoint2d& point : glyphs[letter]) {
          const KyGePoint2d placed = place * point;
          *next++ = static_cast<float>(placed.x), *next++ = static_cast<float>(placed.y), *next++ = 0;
        }
        place(0, 2) += 2;
      }
    }
    benchmark::DoNotOptimize(floats.get());
    benchmark::ClobberMemory();
  }
}
BENCHMARK_CAPTURE(transformGlyphPoints, newArray, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(transformGlyphPoints, sameArray, false)->Unit(benchmark::kMillisecond);

void measureLongText(benchmark::State& state) {
  installDocuments();
  QvDocArx document;
  std::string contents;
  for (const std::string& paragraph : paragraphs()) contents += paragraph;
  const KyDbObjectPointerBase<KyDbMText> text(new KyDbMText);
  text->setContents(contents.c_str());
  KyDbObjectPointer<KyDbBlockTableRecord>(document.DataBase()->modelSpace(), KyDb::kForWrite)
      ->appendAcDbEntity(text.object());
  for (auto _ : state) {
    text->setWidth(static_cast<double>(state.range()));
    KyDbExtents box;
    if (text->getGeomExtents(box, false) != Kyad::eOk) state.SkipWithError("no extents");
  }
}
// Widths for a single line, for lines of ten words, and for a line to each word.
BENCHMARK(measureLongText)->Arg(0)->Arg(50)->Arg(1)->Unit(benchmark::kMillisecond);

void firstChineseCharacter(benchmark::State& state) {
  for (auto _ : state) {
    releaseShapeFonts();
    QvExtents box;
    computeTextGeomExtents(box, {}, "\xD6\xD0", {.bigFont = &Qv::ShxFilesManager().defaultBigText()}, "",
                           true, nullptr);
  }
}
BENCHMARK(firstChineseCharacter)->Unit(benchmark::kMicrosecond);

void readBigFont(benchmark::State& state) {
  const std::string path = findFontFile("hztxt.shx");
  for (auto _ : state) {
    std::string bytes;
    benchmark::DoNotOptimize(readFileBytes(path, bytes));
  }
}
BENCHMARK(readBigFont)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
