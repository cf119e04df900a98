#pragma once

#include <string>

// The engine's version as the log and scripts see it.
const std::string& engineVersion();

// Starts the log, reads the configuration and starts the kernel.
void startEngine();
void stopEngine();
