// Writes what a drawing's display holds as an SVG picture, of which `rsvg-convert` makes a PNG:
//   draw_picture DRAWING.qvweb PICTURE.svg [X0 Y0 X1 Y1]

#include <cstdio>

#include "files/facade/engine.h"
#include "platform/numbers.h"
#include "support/display_picture.h"

int main(int argc, char** argv) {
  if (argc != 3 && argc != 7) {
    std::fprintf(stderr, "usage: %s DRAWING.qvweb PICTURE.svg [X0 Y0 X1 Y1]\n", argv[0]);
    return 2;
  }
  const auto corner = [argv](int first) {
    return KyGePoint2d(platform::parseDouble(argv[first]), platform::parseDouble(argv[first + 1]));
  };
  std::optional<QvRect> window;
  if (argc == 7) window = QvRect::between(corner(3), corner(5));

  initDrawEngine();
  createDrawView(1700, 1200);
  const bool isRead = QvDraw::ReadFile(argv[1]);
  const bool isWritten = isRead && writeDisplayPicture(argv[2], window);
  uninitDrawEngine();
  if (!isWritten) std::fprintf(stderr, "can't %s %s\n", isRead ? "write" : "read", argv[isRead ? 2 : 1]);
  return isWritten ? 0 : 1;
}
