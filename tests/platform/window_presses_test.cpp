#include "platform/common/window_presses.h"

#include <gtest/gtest.h>

#include <vector>

namespace vn {
namespace {

enum Happens { kClick, kReturn, kHeldReturn, kOtherKey, kDialogComes, kDialogLeads, kDialogGoes, kMenuComesOrGoes };

struct Step {
  uint32_t at;
  Happens what;
  bool meant = true;
  int32_t x = 0;  // of the pointer
};

TEST(WindowPresses, AreMeantForWhatThePlayerHasSeen) {
  constexpr bool kNo = false, kYes = true;
  constexpr int32_t kButton = 200, kText = 400;
  const std::pair<const char*, std::vector<Step>> cases[] = {
      {"a double click on a menu entry does not answer its question, to which the pointer is led",
       {{0, kClick}, {10, kMenuComesOrGoes}, {40, kDialogComes, kYes, kButton}, {200, kClick, kNo, kButton}}},
      {"nor one on the cross in the desktop's frame, of which the window hears the second half only",
       {{0, kDialogComes, kYes, kButton}, {200, kClick, kNo, kButton + 5}, {600, kClick, kYes, kButton}}},
      {"also when it is a slow one",
       {{0, kDialogLeads, kYes, kButton}, {490, kClick, kNo, kButton}, {990, kClick, kYes, kButton}}},
      {"but keys answer sooner", {{0, kDialogLeads, kYes, kButton}, {260, kReturn, kYes, kButton}}},
      {"and who has gone elsewhere", {{0, kDialogLeads, kYes, kButton}, {200, kClick, kYes, kText}}},
      {"or has opened it by a key", {{0, kOtherKey}, {50, kDialogLeads, kYes, kButton}, {100, kClick, kYes, kButton}}},
      {"who clicks on and on through pages answers nothing",
       {{0, kClick}, {50, kDialogComes}, {200, kClick, kNo}, {400, kClick, kNo}, {600, kClick, kNo}}},
      {"who goes to the button has seen it", {{0, kClick}, {50, kDialogComes}, {200, kClick, kYes, kButton}}},
      {"a held Return presses nothing that comes meanwhile, nor what lies behind it",
       {{0, kReturn},
        {400, kHeldReturn},
        {410, kDialogComes},
        {900, kHeldReturn, kNo},
        {910, kDialogGoes},
        {1400, kHeldReturn, kNo},
        {2000, kReturn},
        {2500, kHeldReturn}}},
      {"a Return that closes a dialog and is held does not turn the pages behind it",
       {{0, kDialogComes}, {500, kReturn}, {510, kDialogGoes}, {1000, kHeldReturn, kNo}, {1030, kHeldReturn, kNo}}},
      {"a double click on a dialog's button is nothing to the game; then who clicks on quickly turns pages",
       {{0, kDialogComes}, {500, kClick}, {510, kDialogGoes}, {700, kClick, kNo}, {900, kClick}, {1100, kClick}}},
      {"nor to the next dialog",
       {{0, kDialogComes},
        {500, kClick},
        {510, kDialogGoes},
        {520, kDialogComes},
        {700, kClick, kNo},
        {900, kClick, kNo}}},
      {"a double click on the menu opens it, and does not close it again",
       {{0, kClick}, {10, kMenuComesOrGoes}, {200, kClick, kNo}, {500, kClick}}},
      {"who asks by another key answers at once, also in the midst of clicks",
       {{0, kClick}, {100, kOtherKey}, {150, kDialogComes}, {200, kClick}}},
      {"and with Return", {{0, kReturn}, {100, kOtherKey}, {150, kDialogComes}, {200, kReturn}}},
      {"a key from long before has asked for nothing", {{0, kOtherKey}, {1000, kDialogComes}, {1200, kReturn, kNo}}},
      {"nobody answers what he could not see yet, wherever he clicks, while the program is busy",
       {{0, kOtherKey},
        {5000, kDialogComes},
        {600, kReturn, kNo},
        {1200, kClick, kNo, kText},
        {5000, kClick, kNo, kButton},
        {5001, kClick, kYes, kButton}}},
      {"a dialog can wait for a month", {{0, kDialogComes}, {0x90000000, kClick}}},
  };
  for (const auto& [story, steps] : cases) {
    WindowPresses presses;
    for (const auto& [after, what, meant, x] : steps) {
      SCOPED_TRACE(std::string(story) + ": " + std::to_string(after));
      const uint32_t at = 10'000 + after;
      const Point pointer{x, 0};
      switch (what) {
        case kClick:
          EXPECT_EQ(presses.isMeant(WindowPresses::kClick, at, pointer), meant);
          break;
        case kReturn:
          EXPECT_EQ(presses.isMeant(WindowPresses::kKey, at, pointer), meant);
          break;
        case kHeldReturn:
          EXPECT_EQ(presses.isMeant(WindowPresses::kHeldKey, at, pointer), meant);
          break;
        case kOtherKey:
          presses.pressOtherKey(at);
          break;
        case kDialogComes:
        case kDialogLeads:
          presses.showDialog(at, pointer, what == kDialogLeads);
          break;
        case kDialogGoes:
        case kMenuComesOrGoes:
          presses.change();
          break;
      }
    }
  }
}

}  // namespace
}  // namespace vn
