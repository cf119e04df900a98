// Chinese drawing text to and from the UTF-16 of JavaScript, against the C library's converter on the same
// text.
#include <benchmark/benchmark.h>
#include <iconv.h>

#include <vector>

#include "foundation/drawing_text.h"

namespace {

// Built before main runs, so the repeating costs no measured time.
const std::u16string text = [] {
  std::u16string sentences;
  for (int i = 0; i < 400; ++i) sentences += u"图层名称：建筑平面图，比例1:100；门窗表见第3页。";
  return sentences;
}();
// Has to stay below text: globals of one source file are initialized in the order of their
// definition.
const QvStringA drawingText = wideToAnsi(text);

template <class Text>
void convertWithIconv(benchmark::State& state, const char* from, const Text& source, const char* to) {
  const iconv_t converter = iconv_open(to, from);
  // iconv counts bytes, and a UTF-16 unit has two.
  const size_t size = source.size() * sizeof source[0];
  // Enough both ways: CP936 takes at most two bytes for a UTF-16 unit, and an ASCII character
  // grows from one byte to two.
  std::vector<char> result(2 * size);
  for (auto _ : state) {
    // iconv moves the pointers and lowers the counts, so each turn needs new ones.
    char *in = const_cast<char*>(reinterpret_cast<const char*>(source.data())), *out = result.data();
    size_t inLeft = size, outLeft = result.size();
    // Zero means that each character was converted exactly; an error gives -1.
    if (iconv(converter, &in, &inLeft, &out, &outLeft) != 0) state.SkipWithError("iconv failed");
    benchmark::ClobberMemory();
  }
  iconv_close(converter);
}

void toDrawingText(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(wideToAnsi(text));
}
void toDrawingTextIconv(benchmark::State& state) { convertWithIconv(state, "UTF-16LE", text, "CP936"); }

void fromDrawingText(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(ansiToWide(drawingText));
}
void fromDrawingTextIconv(benchmark::State& state) {
  convertWithIconv(state, "CP936", drawingText.bytes(), "UTF-16LE");
}

BENCHMARK(toDrawingText);
BENCHMARK(toDrawingTextIconv);
BENCHMARK(fromDrawingText);
BENCHMARK(fromDrawingTextIconv);

}  // namespace

BENCHMARK_MAIN();
