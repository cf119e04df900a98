#pragma once

#include <cmath>

#include "geometry/basics/values.h"

inline double magnitude(double value) { return std::abs(value); }
inline double magnitude(const KyGeVector3d& value) { return value.length(); }

// The integral of a smooth function, whose values are numbers or vectors. The sum of its values at nine
// places is right for polynomials up to the 13th degree, that at four of them up to the 7th. Where the two
// differ by more than `tolerance`, both halves are summed by themselves, up to thirty times.
template <class Function>
auto integrate(const Function& function, double from, double to, double tolerance, int depth = 0)
    -> decltype(function(from)) {
  struct Place {
    double aside, share, roughShare;
  };
  constexpr Place kPlaces[] = {{0.3399810435848563, 0.3269491896014516, 0.6521451548625461},
                               {0.6402862174963100, 0.2667983404522844, 0},
                               {0.8611363115940526, 0.1700536053357227, 0.3478548451374538},
                               {0.9765602507375731, 0.0629773736654730, 0}};
  const double middle = (from + to) / 2, half = (to - from) / 2;
  auto sum = function(middle) * 0.3464429818901364;
  auto rough = sum * 0;
  for (const Place& place : kPlaces) {
    const auto both = function(middle - half * place.aside) + function(middle + half * place.aside);
    sum += both * place.share;
    rough += both * place.roughShare;
  }
  if (!(magnitude(sum - rough) * half > tolerance) || depth == 30) return sum * half;
  return integrate(function, from, middle, tolerance, depth + 1) +
         integrate(function, middle, to, tolerance, depth + 1);
}
