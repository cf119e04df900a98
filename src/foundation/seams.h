#pragma once

// What start-up and release of the kernel do in later rooms, one operation a step, in the order of the calls.
// The engine installs its own when it starts.
class KernelSteps {
 public:
  // Each start makes the manager of its fonts, if there is none, and loads the default ones.
  virtual void startShxFonts() {}
  virtual void startTrueTypeFonts() {}

  virtual void releaseShxFonts() {}
  virtual void releaseTrueTypeFonts() {}
  virtual void releaseSystemEventReactors() {}
  virtual void releaseRendererObjects() {}
};

inline KernelSteps emptyKernelSteps;
inline KernelSteps* kernelSteps = &emptyKernelSteps;
