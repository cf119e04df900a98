#pragma once

#include <cstdint>
#include <deque>

#include "platform/clock.h"

// The codes of the last moments, oldest first. The collaboration archive fills it for the host.
struct QvOnTimerInfo {
  struct Record {
    uint64_t time;  // in milliseconds
    uint32_t value;
  };
  std::deque<Record> records;
  uint64_t window = 0;  // how old, in milliseconds, a record is when it goes

  void addRecord(uint32_t value) {
    const uint64_t now = platform::getTickMs();
    while (!records.empty() && now - records.front().time >= window) records.pop_front();
    records.push_back({now, value});
  }
};
