/*
 * Prints what hatching costs in processor time, with the aims beside some of the figures. The
 * worst inputs each run in a child process, which yields their memory and survives a crash. The
 * other measurements run in this process through timeOf, and two of them do comparable work in a
 * plain way to get a ratio.
 */
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <ctime>

#include "../tests/hatch/flood_cases.h"

// Pattern lines against plain clipping, dashes against appending to a vector, a fill with many islands, and
// what the worst inputs cost. bench/js/hatch_fill.js has the fills of one ring.

using namespace hatching;

namespace {

// The least processor time of some turns, in milliseconds.
template <class Work>
double timeOf(int turns, Work work) {
  // Other work on the machine can only add time, so the least is the steadiest figure. Without any
  // turns the answer is infinite.
  double best = INFINITY;
  for (int turn = 0; turn < turns; ++turn) {
    const std::clock_t start = std::clock();
    work();
    best = std::min(best, 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  return best;
}

void patternLines() {
  // A fixed seed gives the same outline on each run.
  std::mt19937 random(1);
  std::uniform_real_distribution<double> noise(-0.1, 0.1);
  // The radius swings seven times between about 850 and 1150, so many of the pattern lines cross
  // the outline more than twice.
  const Rings rings{star({}, 30000, [&](double a) { return 1000 + 150 * std::sin(7 * a) + noise(random); })};
  const HatchPatternLine line{0, {}, {0, 2.245}, {}};
  DashedHatchEvaluator evaluator = patternOf(rings, {line});
  size_t swept = 0, clipped = 0;
  const double ours = timeOf(20, [&] {
    DashList list;
    evaluator.evaluate(list);
    swept = list.dashes.size();
  });
  const PlainFamily family(line);
  const Segments edges = segmentsOf(rings);
  double lines = 0;
  const double plain = timeOf(5, [&] {
    const Segments turned = family.turned(edges);
    const HatchExtents2d around = extentsOfStartPoints(turned);
    clipped = 0;
    // Turned edges have the pattern lines at whole x. From -512.3 to 511.6 that is 511 + 513 =
    // 1024 lines, the same as the loop visits from -512 to 511.
    lines = std::floor(around.maxX) - std::floor(around.minX);
    for (double j = std::ceil(around.minX); j <= around.maxX; ++j)
      clipped += family.crossings(turned, j).size() / 2;
  });
  std::printf(
      "%.0f lines over 30,000 vertices: %zu strokes in %.1f ms, plainly %zu in %.1f ms: %.1f times as fast "
      "(aim 3)\n",
      lines, swept, ours, clipped, plain, plain / ours);
}

void dashes() {
  DashedHatchEvaluator evaluator = patternOf({box(0, 0, 1000, 1000)}, {{0, {0, 0.5}, {0, 1}, {0.5, -0.5}}});
  size_t count = 0;
  const double ours = timeOf(10, [&] {
    DashList list;
    evaluator.evaluate(list);
    count = list.dashes.size();
  });
  const double plain = timeOf(10, [&] {
    Segments segments;
    // Needs the count from the evaluator's run above, so the order of the two measurements
    // matters.
    for (double i = 0; i < static_cast<double>(count); ++i) segments.push_back({{i, 1}, {i, 2}});
    count = segments.size();
  });
  std::printf("%zu dashes: %.1f ms, appending them %.1f ms, ratio %.2f (aim 5)\n", count, ours, plain,
              ours / plain);
}

void islands(const char* how, double scatter) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> aside(0, scatter);
  Rings rings{box(-10, -10, 1000, 1000)};
  // Centers stand 10 apart in 100 rows of 100, with radius 3. A scatter of 3 leaves neighbours at
  // least 7 apart, more than the 6 at which they would touch, and the farthest reach 990 + 3 + 3 =
  // 996 stays within the box.
  for (int i = 0; i < 10000; ++i) {
    rings.push_back(
        star({i % 100 * 10 + aside(random), i / 100 * 10 + aside(random)}, 120, [](double) { return 3; }));
  }
  HatchEvaluator evaluator = fillOf(rings);
  HatchGLData gl;
  const double time = timeOf(1, [&] { evaluator.evaluateShellForGL(gl); });
  std::printf("10,000 round islands %s: %zu triangles in %.2f s\n", how, gl.triangleCount(), time / 1000);
}

void smallHatches() {
  const Rings rings{box(0, 0, 10, 10)};
  const double fill = timeOf(5, [&] {
    HatchGLData gl;
    for (int i = 0; i < 1000; ++i) fillOf(rings).evaluateShellForGL(gl);
  });
  const double pattern = timeOf(5, [&] {
    DashList list;
    for (int i = 0; i < 1000; ++i) patternOf(rings, {{0.5, {}, {0, 1}, {}}}).evaluate(list);
  });
  // A turn makes 1000 hatches, so its milliseconds are the microseconds of one.
  std::printf("a small square: filled in %.1f us, with a pattern in %.1f us\n", fill, pattern);
}

// In a process of its own, for its memory.
template <class Work>
void measureApart(const char* what, Work work) {
  std::fflush(stdout);
  // The child ends in _exit, so it doesn't go on with the parent's work or print its copy of the
  // output buffer. The exit code is the answer of work: false becomes 0, done, and true becomes 1,
  // refused.
  if (fork() == 0) _exit(work());
  int status = 0;
  rusage usage{};
  // Gives the usage of this one child, not the sum over earlier ones.
  wait3(&status, 0, &usage);
  const double seconds = static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
                         static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
  // A child ended by a signal hasn't exited, which tells a crash from a refusal. Linux gives
  // ru_maxrss in kilobytes, hence the division for MB.
  std::printf("  %s %-7s %5.2f s %4ld MB", what,
              status == 0         ? "done"
              : WIFEXITED(status) ? "refused"
                                  : "CRASHED",
              seconds, usage.ru_maxrss / 1024);
}

void worstInputs() {
  std::printf("each of these should take less than 10 s and 500 MB:\n");
  for (const Flood& flood : floods(1)) {
    std::printf("%-28s", flood.name);
    // Each of the three works answers true when the hatching gave up on the input.
    measureApart("fill", [&] {
      HatchGLData gl;
      return fillOf(flood.rings).evaluateShellForGL(gl) == kHatchTooDense;
    });
    measureApart("pattern", [&] {
      DashList list;
      return patternOf(flood.rings, flood.pattern).evaluate(list) != kHatchSuccess;
    });
    measureApart("explode", [&] {
      HatchExplodeLimits limits;
      explodedOf(flood.rings, flood.pattern, &limits);
      return limits.budget.isSpent();
    });
    std::printf("\n");
  }
}

}  // namespace

int main() {
  // Comes first, while the process is still small: a forked child starts out with its parent's
  // memory, which would count in its peak.
  worstInputs();
  patternLines();
  dashes();
  smallHatches();
  islands("in rows", 0);
  islands("scattered", 3);
}
