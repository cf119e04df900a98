/*
 * Runs the same three calls before a callback is set, while it is set and after release(), and
 * expects the callback's log to hold one round.
 */
#include "files/facade/prompt_manager.h"

#include <gtest/gtest.h>

namespace {

struct Prompts : QvPromptCallback {
  void show(const std::string& text, uint8_t a, uint8_t b) override {
    seen += text + std::to_string(a) + std::to_string(b) + ";";
  }
  void end() override { seen += "end;"; }

  std::string seen;
};

void promptAll() {
  QvPromptManager& manager = QvPromptManager::instance();
  manager.prompt(utf8ToAnsi("层"), 1, 2);
  // Arrives with 0 as its first number, hence "层03;".
  manager.promptRaw("层", 3);
  manager.endPrompt();
}

}  // namespace

TEST(PromptManager, PromptsReachTheCallbackUntilTheRelease) {
  Prompts prompts;
  promptAll();
  QvPromptManager::instance().setCallback(&prompts);
  promptAll();
  QvPromptManager::release();
  promptAll();
  EXPECT_EQ(prompts.seen, "层12;层03;end;");
}
