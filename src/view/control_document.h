#pragma once

#include <array>
#include <memory>

#include "view/block_edit.h"
#include "view/document.h"

class QvOcxObject;

// Which way of snapping each bit of OSMODE stands for.
struct QvOcxOsnapModes {
  struct Entry {
    uint32_t bit, mode;
    bool needsLastPoint = false;
  };
  std::array<Entry, 10> entries{{{4, 3},
                                 {1, 1},
                                 {2, 2},
                                 {8, 4},
                                 {16, 5},
                                 {64, 7},
                                 {128, 8, true},
                                 {256, 9, true},
                                 {512, 10},
                                 {1024, 12}}};
};

// What is shown for a moment only, as while something is dragged.
struct QvOcxDynamicDisplay {
  void reset() { *this = {}; }

  std::unique_ptr<QvDisplayHandle> display;
  bool isActive = false;
};

// The document of a control, with what a user may be in the middle of.
class COcxDoc final : public QvDocArx {
 public:
  explicit COcxDoc(QvOcxObject* control = nullptr) : control(control) {}

  // Shows the dynamic display, if it is active.
  void onPaintEvent() override;
  // False when no block is being edited, and while a viewport of the current document is.
  bool endBlockEdit(bool cancel);
  void endViewPortEdit(bool cancel);

  QvOcxObject* const control;
  QvOcxOsnapModes osnapModes;
  QvOcxDynamicDisplay dynamicDisplay;
  std::unique_ptr<QvBlockEdit> blockEdit;  // null while there is none
};
