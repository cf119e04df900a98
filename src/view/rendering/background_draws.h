#pragma once

#include <array>
#include <optional>
#include <vector>

#include "database/drawing/reactors.h"
#include "entities/sheets/layout_background.h"

class QvDocArx;
class QvViewData;

// What a view shows besides entities.

// Vertices as a renderer takes them: x, y and z in small coordinates, with one index each.
struct QvVertexList {
  void append(std::initializer_list<KyGePoint3d> points);

  std::vector<float> vertices;
  std::vector<uint16_t> indices;
};

// Something that a view shows behind or over the entities.
class QvBackGroundReactor {
 public:
  virtual ~QvBackGroundReactor() = default;
  // Comes before each frame.
  virtual void prepareFrame(const QvViewData&) {}
  // Drops what was prepared.
  virtual void clear() {}
  // Has the next frame prepared anew.
  virtual void invalidate() {}
};
using QvBackGroundManage = CReactorControl<QvBackGroundReactor>;

// The grid of the current viewport, thinned out where its lines would be less than some 21 pixels apart. It
// reaches well beyond the view, and stays until the view moves.
class QvGridDraw final : public QvBackGroundReactor {
 public:
  struct Lines : QvVertexList {
    std::array<float, 4> color{};
  };
  explicit QvGridDraw(QvDocArx& document) : document_(document) {}

  void prepareFrame(const QvViewData& view) override;
  void clear() override;
  void invalidate() override;
  // The next frame gets new lines.
  void resetSpaceBuildOptions();

  Lines minorLines, majorLines;  // every tenth is a major one
  bool isBuilt = false;
  bool isFrontClipAtEye = false;  // as the viewport had it

 private:
  // The square that the grid fills.
  struct Covered {
    explicit Covered(const QvViewData& view);
    bool isLike(const Covered& other) const;

    KyGePoint3d corner;
    double side, viewWidth, viewHeight;
  };
  void rebuild(const QvViewData& view);

  QvDocArx& document_;
  std::optional<Covered> covered_;
  bool needsRebuild_ = false;
};

// The icon of the coordinate system, and the mark of a block that is being edited. A renderer knows their
// looks.
class QvCoordinateSystemDraw final : public QvBackGroundReactor {
 public:
  bool isEnabled = true;
};
class QvDrawBLockEditDraw final : public QvBackGroundReactor {
 public:
  bool isEnabled = false;
};

// The paper of a sheet, with its shadow and what can be printed of it.
class QvLayoutBackground final : public QvBackGroundReactor, public QvPaperData {
 public:
  // Prepares the paper once after each `clear`.
  void prepareFrame(const QvViewData& view) override;
  void clear() override;

  bool isEnabled = false;
  std::array<float, 4> color{1, 1, 1, 1};
  QvVertexList outline, printable;  // segments
  QvVertexList sheet, shadow;       // triangles

 private:
  bool isDirty_ = true;
};
