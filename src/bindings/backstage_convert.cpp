#include "bindings/class_table.h"
#include "files/facade/engine.h"

// "BackstageConvert": opens and saves the current drawing.
namespace js {
namespace {

// Has nothing of its own: all of them work on the same drawing.
struct QvBackstageConvert {};

// Given the path alone, the drawing is drawn at once; with `content`, when someone looks. The last argument
// does nothing, but must be a flag.
bool openFile(const QvBackstageConvert&, QvPathArgument path, std::optional<int32_t> content,
              std::optional<bool>, NoMore) {
  return QvDraw::ReadFile(path, nullptr, content && *content != 0 ? *content : KyDbDatabase::kUsualContent,
                          !content);
}

constexpr MethodRow converterMethods[] = {
    {"openFile", method<openFile>},
    {"writeFile",
     method<[](const QvBackstageConvert&, QvPathArgument path) { return saveDrawingFile(path); }>},
    {"initSet", method<[](const QvBackstageConvert&, std::string) { return true; }>},
};

const Definition converter{"BackstageConvert",
                           {.methods = converterMethods, .empty = makeNative<QvJSValue<QvBackstageConvert>>}};

}  // namespace
}  // namespace js
