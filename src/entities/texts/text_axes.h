#pragma once

#include "geometry/basics/values.h"

class KyDbEntityImp;

// What the normal of an entity does to a text in its plane, as the display has it: a text is turned over
// about its base point. The identity for one that stands upright.
KyGeMatrix2d planeOfText(const KyGeVector3d& normal, const KyGePoint2d& base = {});

// The angle of a text that has been turned, in the single precision that texts have. It stays below a whole
// turn: a float that grows forgets its last digits.
float turnedBy(float angle, double turn);

// Whether the matrix does no more than move.
constexpr bool onlyMoves(const KyGeMatrix2d& m) {
  return m(0, 0) == 1 && m(0, 1) == 0 && m(1, 0) == 0 && m(1, 1) == 1;
}

// A matrix of the plane, as a text can take it over: a turn, a factor along the base line and one across it,
// perhaps a mirroring, and a slant.
class QvTextAxes {
 public:
  // Only what the matrix does to vectors counts.
  QvTextAxes(double rotation, const KyGeMatrix2d& matrix);
  // The axes of a text that is to be shown where the matrix takes what it shows now. Its normal points
  // straight up from now on, or down where `liesOver`, since no tilted plane shows what a matrix does.
  static QvTextAxes ofPlaced(KyDbEntityImp& text, double rotation, const KyGeMatrix2d& matrix, bool liesOver);

  // False when nothing of a text would be left, or its factors are no numbers.
  bool exist() const { return std::isfinite(length * height) && length * height > 0; }
  bool areMirrored() const { return backward != upsideDown; }
  bool areSlanted() const;
  // Whether letters keep their shape: neither mirrored nor slanted, and no wider for their height.
  bool keepShape() const;

  // Lets the base line run the other way. What was mirrored stays so: the other of the two flags changes.
  void reverse();
  // Whether a text along them would be read from the right, or downwards.
  bool areReadBackward() const;

  // Takes a vector along, without the slant. `carriedReadable` leaves out the mirroring too.
  KyGeVector2d carried(const KyGeVector2d& v) const {
    return carry(v, backward ? -length : length, upsideDown ? -height : height);
  }
  KyGeVector2d carriedReadable(const KyGeVector2d& v) const { return carry(v, length, height); }

  double turn = 0;
  KyGeVector2d along;             // the new base line's direction
  double length = 0, height = 0;  // the two factors
  double slant = 0;               // how far the text's old upward direction now leans along the base line
  bool backward = false, upsideDown = false;

 private:
  KyGeVector2d carry(const KyGeVector2d& v, double x, double y) const {
    return along * (v.dotProduct(before_) * x) +
           along.perpVector() * (v.dotProduct(before_.perpVector()) * y);
  }

  KyGeVector2d before_;
};
