#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <functional>

// Runs the work in a process of its own, which it may limit or kill, and gives the status that it ended with.
inline int inAnotherProcess(const std::function<bool()>& work) {
  const pid_t child = fork();
  if (child == 0) _exit(work() ? 0 : 1);
  int status = -1;
  waitpid(child, &status, 0);
  return status;
}
