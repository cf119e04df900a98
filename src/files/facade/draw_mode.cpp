/*
 * Describes the current view as JSON for a program that draws by itself, and remembers which of
 * two modes, flat or in space, is in force. Each mode collects its values in a `ViewState`, whose
 * `finish` copies the result into a static string of that mode. `selectDrawMode` is the one place
 * where the mode changes, and it passes the same object on as the policy for building spaces.
 */
#include "files/facade/draw_mode.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>

#include "files/records/active_view.h"
#include "foundation/text.h"
#include "view/document.h"
#include "view/document_manager.h"
#include "view/viewport_record_camera.h"

namespace {

// Builds exactly one JSON object: the constructor opens it and `finish` closes it, so `finish`
// comes last and only once.
class ViewState {
 public:
  ViewState() { writer_.StartObject(); }

  void add(const char* name, double value) {
    writer_.Key(name);
    // JSON has no form for infinite numbers and for those that are none.
    std::isfinite(value) ? writer_.Double(value) : writer_.Null();
  }
  void add(const char* x, const char* y, const char* z, const KyGePoint3d& values) {
    add(x, values.x);
    add(y, values.y);
    add(z, values.z);
  }
  // Adds the mode and the matrix, which is written as a text, column by column, and answers the whole object.
  const char* finish(bool is3d, const KyGeMatrix3d& documentToSmall, std::string& text) {
    std::string matrix;
    for (int i = 0; i < 16; ++i) {
      // `i % 4` is the row and `i / 4` the column, so the seventh number, with `i` at 6, is row 2
      // of column 1. `%f` keeps six decimals.
      matrix += QvStringUtils::Format("%c%f", i == 0 ? '[' : ',', documentToSmall(i % 4, i / 4));
    }
    writer_.Key("is3d");
    writer_.Bool(is3d);
    writer_.Key("DToSMat");
    writer_.String((matrix += ']').c_str());
    writer_.Key("layout");
    writer_.String("[]");
    writer_.EndObject();
    // The buffer ends with this object, so the text is copied to a string that outlives it.
    return text.assign(text_.GetString()).c_str();
  }

 private:
  // Has to stay before `writer_`, which is constructed with it.
  rapidjson::StringBuffer text_;
  rapidjson::Writer<rapidjson::StringBuffer> writer_{text_};
};

constexpr Qv3d::QvDraw2d draw2d;
constexpr Qv3d::QvDraw3d draw3d;
// Points at one of the two constants above and is never null.
const Qv3d::Qv3dBase* current = &draw2d;
QvDrawAppFunctionAbstract* theHook = nullptr;

}  // namespace

const char* Qv3d::QvDraw2d::viewStateText(const KyApDocument& document, bool kept) const {
  constexpr double kNoSize = 0.0001;
  const QvDisplayHandle* display = document.docObject()->DisplayHandle();
  if (!display) return "";
  const QvViewData& view = display->viewData;
  KyGePoint3d min, max;
  view.GetBakViewDocBound(min, max);
  // Kept corners less than 0.0001 apart count as no kept view, and the present one takes their
  // place.
  if (!kept || min.distanceTo(max) < kNoSize) view.GetViewDocBound(min, max);
  min = view.DToS(min);
  max = view.DToS(max);

  ViewState state;
  // In a turned view `min` may lie to the right of `max`, or above it.
  state.add("pt1x", std::min(min.x, max.x));
  // Corners converted to (10, 0) and (4, 8) are written as pt1 (4, 0) and pt2 (10, 8).
  state.add("pt1y", std::min(min.y, max.y));
  state.add("pt2x", std::max(min.x, max.x));
  state.add("pt2y", std::max(min.y, max.y));
  state.add("viewangle", view.GetViewAng());
  static std::string text;
  return state.finish(is3d(), view.getDocToSmallCoordinates(), text);
}

const char* Qv3d::QvDraw3d::viewStateText(const KyApDocument& document, bool) const {
  using Camera = Qv3d::KyDbViewportRecordCamera;
  const QvDisplayHandle* display = document.docObject()->DisplayHandle();
  // Null when there is no active view record or when it is of another class; the answer is then
  // empty.
  const KyDbViewportTableRecord* record =
      peekAs<KyDbViewportTableRecord>(activeViewRecord(*document.database()));
  if (!display || !record) return "";
  const KyGeVector3d direction = Camera::direction(record), up = Camera::upVector(record);

  ViewState state;
  state.add("vecDirectionx", "vecDirectiony", "vecDirectionz", direction.asPoint());
  state.add("vecUpx", "vecUpy", "vecUpz", up.asPoint());
  state.add("targetx", "targety", "targetz", Camera::getTarget(record));
  state.add("height", record->height());
  state.add("width", record->width());
  // A clip that is off gets a huge but finite distance, because `add` would write an infinite one
  // as null.
  state.add("backClip", record->backClipEnabled() ? record->backClipDistance() : -1e20);
  state.add("frontClip", record->frontClipEnabled() ? record->frontClipDistance() : 1e20);
  static std::string text;
  return state.finish(is3d(), display->viewData.getDocToSmallCoordinates(), text);
}

const Qv3d::Qv3dBase& currentDrawMode() { return *current; }

void selectDrawMode(bool threeDimensional) {
  // Flat is the fallback: while `supports3d` is off, a request for the other mode ends here too,
  // without an error.
  current = &draw2d;
  if (Qv3d::supports3d && threeDimensional) current = &draw3d;
  setSpaceBuildPolicy(current);
}

void selectDrawModeFromDrawing(const KyDbDatabase& database) {
  const auto* record = peekAs<KyDbViewportTableRecord>(activeViewRecord(database));
  // A drawing without a usable view record is shown flat.
  selectDrawMode(record && Qv3d::KyDbViewportRecordCamera::is3DViewport(record));
}

void setDrawHook(QvDrawAppFunctionAbstract* hook) { theHook = hook; }
QvDrawAppFunctionAbstract* drawHook() { return theHook; }
