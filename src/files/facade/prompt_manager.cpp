/*
 * Passes prompts on to the callback as UTF-8.
 */
#include "files/facade/prompt_manager.h"

QvPromptManager& QvPromptManager::instance() {
  static QvPromptManager manager;
  return manager;
}

// Overwrites the one object instead of deleting it, so references from `instance()` stay valid.
void QvPromptManager::release() { instance() = {}; }

void QvPromptManager::prompt(const QvStringA& text, uint8_t a, uint8_t b) {
  if (callback_) callback_->show(ansiToUtf8(text), a, b);
}

void QvPromptManager::promptRaw(const std::string& text, uint8_t flag) {
  if (callback_) callback_->show(text, 0, flag);
}

void QvPromptManager::endPrompt() {
  if (callback_) callback_->end();
}
