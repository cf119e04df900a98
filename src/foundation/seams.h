#pragma once

// What start-up and release of the kernel do in later rooms, one operation a step, in the order of the calls.
// The engine installs its own when it starts.
class KernelSteps {
 public:
  // Both make their manager, if there is none, and load its default fonts.
  virtual void startShxFonts() {}
  virtual void startTrueTypeFonts() {}

  virtual void releaseShxFonts() {}
  virtual void releaseTrueTypeFonts() {}
  virtual void releaseSystemEventReactors() {}
  virtual void releaseRendererObjects() {}
};

inline KernelSteps emptyKernelSteps;
inline KernelSteps* kernelSteps = &emptyKernelSteps;
