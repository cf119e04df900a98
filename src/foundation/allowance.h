#pragma once

// How much of one kind of work is left to a task that hostile input could make endless.
struct QvAllowance {
  double left;

  // Takes an amount of what is left. False when there wasn't as much, and from then on.
  bool spend(double amount = 1) { return (left -= amount) >= 0; }
  bool isSpent() const { return !(left >= 0); }
};
