/*
 * Turns the units of a display into SVG text, and on request into a file. The constructor does all
 * the work: it drops hidden units, settles the window and the size of a pixel, then writes the
 * parts group by group in order of depth. Clip loops are defined on the way, where a part first
 * needs them. The free functions at the end fetch the display of the active document and answer
 * null, an empty list or false when there is none.
 */
#pragma once

#include <algorithm>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "database/objects/object.h"
#include "support/shown_units.h"
#include "view/document.h"
#include "view/regeneration.h"

// What a display holds, as an SVG picture to look at, in the drawing's coordinates.

class DisplayPicture {
 public:
  // Without a window it shows everything.
  DisplayPicture(QvDisplayHandle& display, const std::optional<QvRect>& window, int pixels)
      : view_(display.viewData), units_(shownUnits(display)) {
    // Must come before the window is measured, or hidden units would enlarge a picture that
    // doesn't show them.
    std::erase_if(units_, [](const ShownUnit& unit) { return unit.isHidden(); });
    window_ = window ? *window : wholeWindow();
    // Drawing units per pixel: a window of 320 by 160 with 1600 pixels gives 0.2, and a height of
    // 800.
    pixel_ = std::max(window_.x1 - window_.x0, window_.y1 - window_.y0) / pixels;
    const QvPixel color = view_.GetViewColor();
    background_ = color.red << 16 | color.green << 8 | color.blue;
    // The default of six digits would write 1000000.25 as 1e+06 and move far-off geometry.
    out_.precision(15);
    write();
  }

  std::string svg() const { return out_.str(); }

 private:
  // Points into units_, which must not change while these are in use.
  struct Placed {
    const ShownUnit* unit;
    const ShownPart* part;
  };

  QvRect wholeWindow() const {
    QvRect box = QvRect::nothing();
    // A unit without a box counts with the vertices of its first part.
    for (const ShownUnit& unit : units_)
      box.add(unit.unit->hasBox() ? unit.box : QvRect::around(unit.parts[0].vertices));
    if (box.isEmpty()) box = {};
    const double size = std::max(box.x1 - box.x0, box.y1 - box.y0);
    // The margin is a fortieth of the longer side, or 1 where everything lies in one point, so
    // that the window never has zero size and pixel_ stays above zero.
    return box.widened(size > 0 ? size / 40 : 1);
  }

  // All parts by their depth, in one group for those of an entity that lie directly on each other.
  std::vector<std::vector<Placed>> inOrderOfDepth() const {
    std::vector<Placed> all;
    for (const ShownUnit& unit : units_) {
      for (const ShownPart& part : unit.parts) all.push_back({&unit, &part});
    }
    // Stable, so that parts of equal depth keep the order of their units.
    std::stable_sort(all.begin(), all.end(),
                     [](const Placed& a, const Placed& b) { return a.part->depth < b.part->depth; });
    std::vector<std::vector<Placed>> groups;
    for (const Placed& placed : all) {
      // Compares with the last group only. An entity with another one's part between its own
      // therefore gets several groups of the same id.
      if (groups.empty() || groups.back()[0].unit->unit->entityId() != placed.unit->unit->entityId())
        groups.emplace_back();
      groups.back().push_back(placed);
    }
    return groups;
  }

  void write() {
    // SVG counts y downwards, hence the negative scale. The translation applies first: with a
    // window from (0, 0) to (160, 80) and a pixel of 0.1, (0, 80) goes to (0, 0) and (160, 0) to
    // (1600, 800).
    out_ << "<svg xmlns='http://www.w3.org/2000/svg' width='" << std::ceil((window_.x1 - window_.x0) / pixel_)
         << "' height='" << std::ceil((window_.y1 - window_.y0) / pixel_) << "'>\n"
         << "<rect width='100%' height='100%' fill='" << colorText(background_) << "'/>\n"
         << "<g fill='none' stroke-linecap='round' stroke-linejoin='round' transform='scale(" << 1 / pixel_
         << ' ' << -1 / pixel_ << ") translate(" << -window_.x0 << ' ' << -window_.y1 << ")'>\n";
    for (const std::vector<Placed>& parts : inOrderOfDepth()) {
      const KyDbObject* entity = parts[0].unit->unit->entityId().peek();
      out_ << "<g id='" << (entity ? entity->imp()->handle().getString().bytes() : "") << "'>\n";
      for (const Placed& placed : parts) writeClipped(*placed.part, placed.unit->unit->clip.get());
      out_ << "</g>\n";
    }
    out_ << "</g>\n</svg>\n";
  }

  // One nested group for each loop, so that only what lies inside all of them is seen.
  void writeClipped(const ShownPart& part, const QvClipPoints* clip) {
    const size_t loops = clip ? clip->loops().size() : 0;
    for (size_t i = 0; i < loops; ++i) {
      // Has to run before the group is opened, as it may write a clipPath of its own to the same
      // stream.
      const size_t number = numberOf(*clip->loops()[i]);
      out_ << "<g clip-path='url(#clip" << number << ")'>";
    }
    writePart(part);
    for (size_t i = 0; i < loops; ++i) out_ << "</g>";
  }

  // Writes the loop when it is met first.
  size_t numberOf(const QvClipPoints::Loop& loop) {
    // Loops are told apart by address. The size is taken before the insertion, so numbers run from
    // 0.
    const auto [entry, isNew] = clipNumbers_.try_emplace(&loop, clipNumbers_.size());
    if (!isNew) return entry->second;
    out_ << "<clipPath id='clip" << entry->second << "'><path clip-rule='evenodd' d='";
    writeRun(loop.outline(), true);
    const QvRect& w = window_;
    // With the even-odd rule, a second outline around the whole window swaps inside and outside.
    if (loop.isInverted)
      writeRun(std::vector<KyGePoint2d>{w.min(), {w.x1, w.y0}, w.max(), {w.x0, w.y1}}, true);
    out_ << "'/></clipPath>\n";
    return entry->second;
  }

  void writePart(const ShownPart& part) {
    // A part in the colour of the background would vanish, so it gets the opposite: 0x000000
    // becomes 0xFFFFFF.
    const std::string color = colorText(part.kind == ShownPart::kImage ? 0x8080FF
                                        : part.rgb == background_      ? part.rgb ^ 0xFFFFFF
                                                                       : part.rgb);
    // Triangles have a thin stroke, which hides the seams between them.
    const double width = part.kind == ShownPart::kTriangles ? 0.5
                         : part.kind == ShownPart::kPoints  ? 3
                                                            : part.lineWidth;
    // The group's transform divides by pixel_, so this factor makes the width count in pixels.
    // Each piece leaves its last attribute open, and the quote that starts the next one closes it.
    out_ << "<path stroke='" << color << "' stroke-width='" << width * pixel_;
    if (part.kind == ShownPart::kTriangles) out_ << "' fill='" << color;
    if (part.opacity < 1) out_ << "' opacity='" << part.opacity;
    out_ << "' d='";
    writeFigures(part);
    out_ << "'/>\n";
  }

  void writeFigures(const ShownPart& part) {
    const std::vector<KyGePoint2d>& at = part.vertices;
    if (const auto* arc = dynamic_cast<const QvVBOV3F_ARC*>(part.container)) {
      // As selection sees it. Its own chords suit the view, which is seldom that of the picture.
      std::vector<KyGePoint2d> fine;
      appendChords(arc->arc(), 2, QvChords::kPlain, fine);
      for (KyGePoint2d& point : fine) point = view_.SToD(point).convertXYPlanar2d();
      return writeRun(fine);
    }
    if (part.kind == ShownPart::kImage) return writeRun(at, true);
    if (part.kind == ShownPart::kEndless) {
      const KyGeMatrix2d toDrawing = view_.getSmallCoordinatesToDoc().convertToLocalXYPlane();
      KyGePoint2d ends[2];
      // Nothing is written for an endless line that misses the window.
      if (static_cast<const QvVBOV3F_XLINE*>(part.container)->cutTo(window_, &toDrawing, ends[0], ends[1]))
        writeRun(ends);
      return;
    }
    const size_t corners = part.kind == ShownPart::kTriangles ? 3 : part.kind == ShownPart::kSegments ? 2 : 1;
    for (size_t i = 0; i + corners <= part.indices.size(); i += corners) {
      std::vector<KyGePoint2d> figure;
      for (size_t k = 0; k < corners; ++k) figure.push_back(at[part.indices[i + k]]);
      // Where triangles overlap, those of opposite sense would cancel each other.
      if (corners == 3 && (figure[1] - figure[0]).crossProduct(figure[2] - figure[0]) < 0)
        std::swap(figure[1], figure[2]);
      // Single points are closed too: a path without length shows as a dot thanks to the round
      // caps.
      writeRun(figure, corners != 2);
    }
  }

  // The first point is known by its address, so the loop must go by reference.
  void writeRun(std::span<const KyGePoint2d> run, bool isClosed = false) {
    for (const KyGePoint2d& point : run)
      out_ << (&point == run.data() ? 'M' : 'L') << point.x << ' ' << point.y;
    if (isClosed && !run.empty()) out_ << 'Z';
  }

  static std::string colorText(uint32_t rgb) { return QvStringA::format("#%06x", rgb).bytes(); }

  const QvViewData& view_;
  std::vector<ShownUnit> units_;
  QvRect window_;
  double pixel_ = 1;
  uint32_t background_ = 0;
  std::map<const QvClipPoints::Loop*, size_t> clipNumbers_;
  std::ostringstream out_;
};

// Lines, points, fills, and images as frames, in groups that are named by the handles of their entities. The
// longer side has `pixels`.
inline bool writeDisplayPicture(QvDisplayHandle& display, const std::string& path,
                                const std::optional<QvRect>& window = {}, int pixels = 1600) {
  std::ofstream file(path);
  // The flush makes a failure to write show in the result instead of getting lost when the file
  // closes.
  return static_cast<bool>(file << DisplayPicture(display, window, pixels).svg() << std::flush);
}

// Both for the current layout of the active document, which is brought up to date first.

inline QvDisplayHandle* activeDisplay() {
  QvDocArx* document = Qv::ActiveArxDoc();
  return document ? upToDateDisplay(*document) : nullptr;
}

inline std::vector<ShownUnit> shownUnits(KyDbObjectId entity = {}) {
  QvDisplayHandle* display = activeDisplay();
  return display ? shownUnits(*display, entity) : std::vector<ShownUnit>();
}

inline bool writeDisplayPicture(const std::string& path, const std::optional<QvRect>& window = {},
                                int pixels = 1600) {
  QvDisplayHandle* display = activeDisplay();
  return display && writeDisplayPicture(*display, path, window, pixels);
}
