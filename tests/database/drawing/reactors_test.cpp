/*
 * Checks that reactors can be removed during a notification.
 */
#include "database/drawing/reactors.h"

#include <gtest/gtest.h>

TEST(Reactors, MayLeaveWhileTheyAreTold) {
  struct Listener : QvSystemEventReactor {
    void databaseModified(KyApDocument*) override {
      ++told;
      for (Listener* each : leaving) systemEventReactors().RemoveReactor(each);
    }
    std::vector<Listener*> leaving;
    int told = 0;
  } first, second, third;
  // On its first call, first removes itself and second, so second is never told, while third hears
  // both rounds. Registering first twice adds no extra call.
  first.leaving = {&first, &second};
  for (Listener* each : {&first, &second, &third, &first}) systemEventReactors().RegisterReactor(each);

  for (int round = 0; round < 2; ++round) {
    systemEventReactors().tell(&QvSystemEventReactor::databaseModified, nullptr);
  }
  EXPECT_EQ(first.told, 1);
  EXPECT_EQ(second.told, 0);
  EXPECT_EQ(third.told, 2);
  releaseSystemEventReactors();
}
