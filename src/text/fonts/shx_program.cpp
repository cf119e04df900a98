#include "text/fonts/shx_program.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "geometry/curves/arc2d.h"

using Strokes = QvShxFile::Strokes;

namespace {

constexpr double kDegree = std::numbers::pi / 180;

// A glyph is a program for a pen, which is down at first. Each command is a byte with its operands after it.
// Steps and chords are pairs of signed bytes, in units that the present scale stretches.
enum Command : uint8_t {
  kEnd,
  kPenDown,
  kPenUp,
  kDivideScale,    // divisor
  kMultiplyScale,  // factor
  kPush,           // keeps the position for kPop
  kPop,
  kCall,           // code of a glyph that is drawn from here on
  kMove,           // step
  kMoves,          // steps, up to (0, 0)
  kOctantArc,      // radius, octants
  kFractionalArc,  // two parts of an octant, radius in two bytes, octants
  kBulgeArc,       // chord, bulge
  kBulgeArcs,      // chords with their bulges, up to (0, 0)
  kVerticalOnly,   // the next command is for vertical text, and is skipped
  // From here on a command is a step by itself: its high half is the length, its low half the direction.
  kFirstVector = 0x10,
};

constexpr KyGeVector2d kDirections[16] = {{1, 0},  {1, 0.5},  {1, 1},  {0.5, 1},   {0, 1},   {-0.5, 1},
                                          {-1, 1}, {-1, 0.5}, {-1, 0}, {-1, -0.5}, {-1, -1}, {-0.5, -1},
                                          {0, -1}, {0.5, -1}, {1, -1}, {1, -0.5}};

// Whether the font has two bytes for the code in a call, whatever its kind.
bool callsByTwoBytes(const std::string& font) {
  return font == "tssdeng.shx" || font == "yjkeng.shx" || font == "pkpmeng.shx" || font == "xzt.shx";
}

KyGeVector2d unitAt(double degrees) { return {std::cos(degrees * kDegree), std::sin(degrees * kDegree)}; }

void prepend(Strokes& list, Strokes stroke) {
  stroke->next = std::move(list);
  list = std::move(stroke);
}

// What a glyph shares with all that it calls. Depth alone would be no limit: ten levels of a hundred calls
// never end.
struct Glyph {
  QvShxFile& font;
  QvShxFile::ShxFileFormat kind;
  Strokes& strokes;
  int levelsLeft = 16;
  QvAllowance bytes{32768}, points{8192};
  bool isFinite = true;

  bool goesOn() const { return isFinite && !bytes.isSpent() && !points.isSpent(); }
};

class Program {
 public:
  Program(Glyph& glyph, std::string_view definition, const KyGePoint2d& start, double scale)
      : glyph_(glyph), bytes_(definition), position_(start), scale_(scale) {}

  // Answers where the pen ends.
  KyGePoint2d run() {
    glyph_.bytes.spend(bytes_.size() + 1);
    while (u8() != 0) continue;  // its name
    restartLine();
    while (glyph_.goesOn()) {
      const uint8_t command = u8();
      if (command == kEnd) break;
      isSkipped_ = std::exchange(skipsNext_, false);
      perform(command);
    }
    flushLine();
    return position_;
  }

 private:
  uint8_t u8() { return at_ < bytes_.size() ? static_cast<uint8_t>(bytes_[at_++]) : 0; }
  int s8() { return static_cast<int8_t>(u8()); }
  KyGeVector2d pair() {
    const int dx = s8(), dy = s8();
    return KyGeVector2d(dx, dy);
  }
  static bool endsList(const KyGeVector2d& step) { return step.x == 0 && step.y == 0; }

  // A command that is skipped still reads its operands.
  void perform(uint8_t command) {
    if (command >= kFirstVector) return move(kDirections[command & 15] * (command >> 4));
    switch (command) {
      case kDivideScale:
        if (const int divisor = u8(); divisor != 0 && !isSkipped_) scale_ /= divisor;
        return;
      case kMultiplyScale:
        if (const int factor = u8(); !isSkipped_) scale_ *= factor;
        return;
      case kCall:
        return call();
      case kMove:
        return move(pair());
      case kMoves:
        for (KyGeVector2d step = pair(); !endsList(step); step = pair()) move(step);
        return;
      case kOctantArc:
        return octantArc();
      case kFractionalArc:
        return fractionalArc();
      case kBulgeArc:
        return bulgeArc(pair());
      case kBulgeArcs:
        for (KyGeVector2d chord = pair(); !endsList(chord); chord = pair()) bulgeArc(chord);
        return;
      default:
        if (!isSkipped_) performPlain(command);
    }
  }

  void performPlain(uint8_t command) {
    if (command == kPenDown && !isPenDown_) {
      isPenDown_ = true;
      restartLine();
    } else if (command == kPenUp) {
      flushLine();
      isPenDown_ = false;
    } else if (command == kPush) {
      stack_.push_back(position_);
    } else if (command == kPop && !stack_.empty()) {
      jumpTo(stack_.back());
      stack_.pop_back();
    } else if (command == kVerticalOnly) {
      skipsNext_ = true;
    }
  }

  void place(const KyGePoint2d& point) {
    position_ = point;
    // Beyond this no product of two coordinates is a number any more.
    constexpr double kFarthest = 1e150;
    if (!(std::abs(point.x) < kFarthest && std::abs(point.y) < kFarthest)) glyph_.isFinite = false;
  }

  void move(const KyGeVector2d& step) {
    if (isSkipped_ || !glyph_.goesOn()) return;
    place(position_ + step * scale_);
    if (isPenDown_ && glyph_.points.spend(line_.size() == 1 ? 2 : 1)) line_.push_back(position_);
  }

  void jumpTo(const KyGePoint2d& point) {
    flushLine();
    place(point);
    restartLine();
  }

  void restartLine() {
    if (isPenDown_) line_.assign(1, position_);
  }

  void flushLine() {
    if (line_.size() >= 2) {
      Strokes stroke = newEmptyPline();
      stroke->points = line_;
      prepend(glyph_.strokes, std::move(stroke));
    }
    line_.clear();
  }

  // The code has one byte, in Unicode fonts two. A first byte of 0 says that the high byte follows, and in a
  // big font the low one after it.
  uint16_t calledCode() {
    const auto withHighByte = [this](uint8_t high) { return static_cast<uint16_t>(high << 8 | u8()); };
    const uint8_t first = u8();
    if (first != 0 && at_ < bytes_.size() && callsByTwoBytes(glyph_.font.fileName()))
      return withHighByte(first);
    if (glyph_.kind == QvShxFile::kUnicodeFile) return withHighByte(first);
    if (first != 0) return first;
    const uint8_t second = u8();
    return glyph_.kind == QvShxFile::kBigFile ? withHighByte(second) : static_cast<uint16_t>(second << 8);
  }

  void call() {
    flushLine();
    const uint16_t code = calledCode();
    const auto called = isSkipped_ || glyph_.levelsLeft <= 1 ? std::nullopt : glyph_.font.definition(code);
    if (called) {
      --glyph_.levelsLeft;
      position_ = Program(glyph_, *called, position_, scale_).run();
      ++glyph_.levelsLeft;
    }
    restartLine();
  }

  // Angles are in degrees, the radius in the font's units.
  void arc(double radius, double from, double to) {
    if (isSkipped_ || !glyph_.goesOn()) return;
    radius *= scale_;
    const KyGePoint2d center = position_ - unitAt(from) * radius;
    place(center + KyGeVector2d(radius, radius));
    jumpTo(center + unitAt(to) * radius);
    if (!isPenDown_ || !glyph_.isFinite) return;
    const double lower = std::min(from, to) * kDegree, higher = std::max(from, to) * kDegree;
    std::vector<KyGePoint2d> points;
    sampleArcPoints(center, radius, lower, higher, points);
    if (!glyph_.points.spend(points.size())) return;
    makeArcPline(std::move(points), glyph_.strokes, center, radius, lower, higher);
  }

  // The byte for octants: the highest bit asks for clockwise, the next three say at which octant the arc
  // starts, and the rest is the number of octants.
  static double startOf(uint8_t octants) { return 45 * (octants >> 4 & 7); }
  static double senseOf(uint8_t octants) { return octants & 0x80 ? -1 : 1; }

  void octantArc() {
    const uint8_t radius = u8(), octants = u8();
    const int count = octants & 15;
    arc(radius, startOf(octants), startOf(octants) + senseOf(octants) * 45 * (count == 0 ? 8 : count));
  }

  void fractionalArc() {
    const uint8_t startOffset = u8(), endOffset = u8(), high = u8(), low = u8(), octants = u8();
    const int count = octants & 7, whole = count == 0 ? 7 : endOffset != 0 ? count - 1 : count;
    const double start = startOf(octants), octant = 45 * senseOf(octants);
    arc(high * 256 + low, start + octant * startOffset / 256, start + octant * (whole + endOffset / 256.0));
  }

  // The bulge says how high the arc stands over its chord. With the largest it is half a circle.
  void bulgeArc(const KyGeVector2d& chord) {
    constexpr int kLargestBulge = 127;
    const int bulge = s8();
    if (bulge == 0) return move(chord);
    if (endsList(chord)) return;
    const double length = chord.length(), height = length * std::abs(bulge) / kLargestBulge / 2;
    const double radius = (height * height + length * length / 4) / (2 * height);
    const double included = 2 * std::asin(std::min(length / 2 / radius, 1.0)) / kDegree;
    const double start = bulgeStartAngle(chord.x, chord.y, included, bulge);
    arc(radius, start, bulge > 0 ? start + included : start - included);
  }

  Glyph& glyph_;
  const std::string_view bytes_;
  size_t at_ = 0;
  KyGePoint2d position_;
  double scale_;
  bool isPenDown_ = true, skipsNext_ = false, isSkipped_ = false;
  std::vector<KyGePoint2d> line_, stack_;
};

}  // namespace

QvShxFile::stuShxPline::~stuShxPline() { freePlineList(std::move(next)); }

Strokes newEmptyPline() { return std::make_unique<QvShxFile::stuShxPline>(); }

// One by one: a long list would take a frame of the stack for each stroke.
void freePlineList(Strokes list) {
  while (list) list = std::move(list->next);
}

void sampleArcPoints(const KyGePoint2d& center, double radius, double lower, double higher,
                     std::vector<KyGePoint2d>& points) {
  constexpr double kNoRadius = 1e-10;
  if (QvT::IsZero(radius, kNoRadius)) return points.push_back(center);
  std::vector<KyGePoint2d> onUnitCircle;
  // A chord over five degrees of the unit circle lies so far from its arc.
  if (higher > lower) {
    KyGeCircArc2d({}, 1, lower, higher).getSamplePoints(1 - std::cos(2.5 * kDegree), onUnitCircle);
  }
  for (const KyGePoint2d& point : onUnitCircle) points.push_back(center + point.asVector() * radius);
}

void makeArcPline(std::vector<KyGePoint2d> points, Strokes& list, const KyGePoint2d& center, double radius,
                  double lower, double higher) {
  constexpr size_t kMostArcPoints = 800;
  constexpr double kShortOfEnd = 1e-13;  // so that a whole circle doesn't end where it starts
  if (points.size() < 2) return;
  points.resize(std::min(points.size(), kMostArcPoints));
  Strokes arc = newEmptyPline();
  arc->points = std::move(points);
  arc->center = center, arc->radius = radius;
  arc->startAngle = lower, arc->endAngle = higher - kShortOfEnd;
  arc->isArc = true;
  prepend(list, std::move(arc));
}

double bulgeStartAngle(double dx, double dy, double includedAngle, int bulge) {
  const double sense = bulge > 0 ? 1 : -1, u = sense * dy, v = -sense * dx;
  const double middle = u == 0 ? (v >= 0 ? 90 : 270) : std::atan(v / u) / kDegree + (u < 0 ? 180 : 0);
  return middle - sense * includedAngle / 2;
}

bool getPlinesExtents(const QvShxFile::stuShxPline* list, double& minX, double& maxX, double& minY,
                      double& maxY) {
  constexpr double kNoHeight = -99999;  // of strokes without a point
  if (!list) return false;
  minX = maxX = 0;
  minY = maxY = kNoHeight;
  bool hasPoint = false;
  for (; list; list = list->next.get()) {
    for (const KyGePoint2d& point : list->points) {
      if (!std::exchange(hasPoint, true)) minX = maxX = point.x, minY = maxY = point.y;
      minX = std::min(minX, point.x), maxX = std::max(maxX, point.x);
      minY = std::min(minY, point.y), maxY = std::max(maxY, point.y);
    }
  }
  return hasPoint;
}

void measureStrokes(QvShxFile::stuShxData& glyph) {
  double right = 0, bottom = 0;
  getPlinesExtents(glyph.strokes.get(), glyph.left, right, bottom, glyph.top);
  glyph.width = right - glyph.left;
}

bool QvShxFile::DecodeChar(QvShxFile& font, uint16_t code, double* advance, bool continueFrom, double scale,
                           ShxFileFormat kind, Strokes& strokes, double* x, double* y) {
  const std::optional<std::string> bytes = font.definition(code);
  if (!bytes) return false;
  const ShxIndexEntry entry{code, static_cast<uint16_t>(bytes->size()), 0};
  return DecodeShape(font, *bytes, entry, advance, continueFrom, scale, kind, strokes, x, y);
}

bool QvShxFile::DecodeShape(QvShxFile& font, std::string_view definition, const ShxIndexEntry& entry,
                            double* advance, bool continueFrom, double scale, ShxFileFormat kind,
                            Strokes& strokes, double* x, double* y) {
  Glyph glyph{font, kind, strokes};
  const KyGePoint2d start = continueFrom && x && y ? KyGePoint2d(*x, *y) : KyGePoint2d();
  const KyGePoint2d end = Program(glyph, definition.substr(0, entry.length), start, scale).run();
  if (advance) *advance = kind == kBigFile ? kDecodingScale * font.above() : end.x;
  if (x && y) *x = end.x, *y = end.y;
  return glyph.isFinite;
}
