#pragma once

#include <cstdint>
#include <string>

#include "foundation/drawing_text.h"

// Shows prompts, for a program that embeds the engine.
class QvPromptCallback {
 public:
  virtual ~QvPromptCallback() = default;
  virtual void show(const std::string& text, uint8_t a, uint8_t b) = 0;
  virtual void end() = 0;
};

// Hands the engine's prompts to such a program; while there is none they go nowhere.
class QvPromptManager {
 public:
  // The one object, made on first use.
  static QvPromptManager& instance();
  // The next use makes a new one, without a callback.
  static void release();

  // Not owned.
  void setCallback(QvPromptCallback* callback) { callback_ = callback; }

  void prompt(const QvStringA& text, uint8_t a, uint8_t b);
  // The text is UTF-8 already.
  void promptRaw(const std::string& text, uint8_t flag);
  void endPrompt();

 private:
  QvPromptCallback* callback_ = nullptr;
};
