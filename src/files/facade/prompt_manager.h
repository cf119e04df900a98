#pragma once

#include <cstdint>
#include <string>

#include "foundation/drawing_text.h"

// Shows prompts to the user. A program that embeds the engine derives from this.
class QvPromptCallback {
 public:
  virtual ~QvPromptCallback() = default;
  virtual void show(const std::string& text, uint8_t a, uint8_t b) = 0;
  virtual void end() = 0;
};

// Hands the engine's prompts to the program's callback. Without a callback they go nowhere.
class QvPromptManager {
 public:
  // The one object of this class.
  static QvPromptManager& instance();
  // Forgets the callback.
  static void release();

  // The callback isn't owned; null for none.
  void setCallback(QvPromptCallback* callback) { callback_ = callback; }

  void prompt(const QvStringA& text, uint8_t a, uint8_t b);
  // As `prompt`, for a text that is UTF-8 already.
  void promptRaw(const std::string& text, uint8_t flag);
  void endPrompt();

 private:
  QvPromptCallback* callback_ = nullptr;
};
