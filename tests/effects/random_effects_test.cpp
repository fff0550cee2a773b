// Effects with any words on any page, which come to their end in any way.
#include "display/pictures.h"
#include "effects/effect_page.h"

namespace vn {
namespace {

// Each round starts one effect from a table with altered words, disturbs it while it runs and then
// clears the task list, after which neither stage may keep a trace of it. The fixed seed makes a
// failing round come again.
class RandomEffects : public EffectPage {
 protected:
  RandomEffects() : EffectPage({48, 32}) {}
  void SetUp() override {
    EffectPage::SetUp();
    // The sizes run from 1 by 1 for PAPER_0 to 85 by 8 for PAPER_7, which is wider than the page.
    for (int i = 0; i < 8; ++i) store("SYS\\PAPER_" + std::to_string(i) + ".YMG", {i * 12 + 1, i + 1});
    for (int i = 0; i < 3; ++i) store("SYS\\GR_LT" + std::to_string(i) + ".YMG", {i * 10 + 1, i + 1});
    for (int i = 0; i < 5; ++i) store("SYS\\SNOW_" + std::to_string(i) + ".YMG", {i + 1, i + 1});
    store("SYS\\NOISE.YMG", {7, 5});
    store("SYS\\A.YMG", {50, 40});
  }
  // Texts of effects, in which some numbers are absurd.
  void writeTexts() {
    // Each # becomes a number of its own: about 97 in 100 lie from -2 to 90, the rest are any
    // 32-bit word. So "#.5" may read 7.5 or -2.5, and each call writes different texts.
    const auto write = [&](const std::string& name, std::string_view text) {
      std::string file;
      for (const char c : text) {
        if (c != '#')
          file += c == '\n' ? std::string("\r\n") : std::string(1, c);
        else
          file += std::to_string(dice.chance(97) ? dice.number(-2, 90) : static_cast<int32_t>(dice.word()));
      }
      game.make(name, file);
    };
    write("SYS/PARTS.TXT", "* A.YMG\n#,#\nt 30\nl#,#\n#,#,5,#.5,0.2\nc#,#\n#,#\n$ A.YMG,#,#,#,99,#,#\n");
    write("STAFF.TXT",
          "init #\nfont ,#,#,0,0\nlayout #,1\ntext #,#,\"A\"\nlaygrp #,#,#,#,#\ngrp #,#,\"SYS\\A.YMG\",#,#,99\negrp #\n"
          "end #,#,#,0\n");
  }

  // Works on a copy, so the caller's words are untouched. The text "1" and texts that begin with
  // "30 " serve as marks for a real number and a motion; file names and sprites pass unchanged.
  // The new views point to literals and stay valid after the return.
  std::vector<ArgValue> changed(std::vector<ArgValue> words) {
    constexpr std::string_view kReals[] = {"0", "-1", "1e300", "-0.5", "x", "0.0001", "20"};
    constexpr std::string_view kMotions[] = {"30 >9Z3R1 !lZ0 p,", "t5,4 $9 ^-3 S <3 +4 L900000000%9", "S c !u",
                                             "A-20 20 >99999999999 O0 F o9,9 R0.3 B", "0 Z900"};
    for (ArgValue& word : words) {
      if (auto* number = std::get_if<int32_t>(&word)) {
        // One number in four is replaced, and one in five of those by any word at all, so about
        // one in twenty may be absurd.
        if (dice.chance(25)) *number = dice.chance(20) ? static_cast<int32_t>(dice.word()) : dice.number(-2, 90);
      } else if (auto* text = std::get_if<std::string_view>(&word)) {
        if (*text == "1" && dice.chance(40)) *text = kReals[dice.number(0, 6)];
        if (text->starts_with("30 ") && dice.chance(60)) *text = kMotions[dice.number(0, 4)];
      }
    }
    return words;
  }
  Dice dice{7};
};

TEST_F(RandomEffects, LeaveThePageToItself) {
  const std::string_view real = "1", motion = "30 >1Z2 S <2R0.1 <3O9 +";
  DibSurface oldImage, newImage;
  for (int round = 0; round < 1500; ++round) {
    const auto room = picture({dice.number(1, 99), dice.number(1, 66)}), sea = picture({48, 32}, 0x123456);
    page->GetStage()->SetBackgroundImage(room.get(), dice.chance(20) ? dice.number(-9, 60) : 0, 0, true);
    next->GetStage()->SetBackgroundImage(dice.chance(50) ? room.get() : sea.get(), 0, 0, true);
    auto old = sprite(oldImage, 0x102030, Rect::at(3, 4, dice.number(1, 30), 9));
    auto own = sprite(newImage, 0x405060, Rect::at(dice.number(-9, 50), 4, dice.number(1, 30), 12));
    if (dice.chance(30)) old->SetRotation(dice.number(0, 511), 1.5);
    // Built anew in each round, since it holds the addresses of that round's sprites.
    const std::pair<std::string_view, std::vector<ArgValue>> all[] = {
        {"bg_zoom", {9, 9, real, real, 60}},
        {"bg_rot", {1, 1, 99, real, real, 60}},
        {"bg_blur", {0, 9, 9, real, real, real, real, 60, 99, real, {}, 0, 0, 0, 1, 0, 1}},
        {"bg_blur", {"(1,2,3)(4,5,0.5)(9,9,1)", 1, 60, 99, real, {}, 0, 0, 0, 1, 0, 1}},
        {"bg_rast", {9, 9, 60, 30, 30, 30, 1, 0}},
        {"bg_haze", {"(1,0,9)(3,4,5)", 9, 60, 30, 30, 30, 1, 0}},
        {"bg_loop", {1, 60, 1, 0}},
        {"bg_cross", {60, 1, 1, 0, 0}},
        {"bg_panime", {motion, 30, 1, 1, 1, 0, 0}},
        {"quake", {3, 9, 9, 60, real, 1, 1, 1, 0}},
        {"noise", {99, 9, 1, 1}},
        {"paper", {9, 9, 9, 1, real, 1, 1}},
        {"light", {9, 9, 9, 1, real, 1, 1}},
        {"snow", {9, 9, 9, 1, real, 1, 1}},
        {"rain", {9, 9, 9, 1, real, 1, 1}},
        {"staff", {"STAFF.TXT"}},
        {"sp_panime", {own.get(), motion, 30, 0, 0}},
        {"sp_change", {own.get(), old.get(), motion, 2, 5, 1, 30, 0}},
        {"sp_cfade", {own.get(), old.get(), 5, 60, 0}},
        {"sp_gfade", {own.get(), 60, 1, 4, real}},
        {"sp_loop", {"SYS\\A.YMG", 1, 1, 9, 99, 5, 1, 60, 1, 0}},
        {"sp_parts", {"SYS\\PARTS.TXT", 1, 1, 9, 0, 1.0, 0, 0, 1, 1, 1, 1}},
    };
    const auto& [name, words] = all[dice.number(0, static_cast<int32_t>(std::size(all)) - 1)];
    if (name == "staff" || name == "sp_parts") writeTexts();
    // Weak, because the effect may have been refused, or may end during any tick.
    const Weak<LayerEffect> effect = begin(name, changed(words));
    for (int i = dice.number(0, 9); i > 0; --i) {
      tick(static_cast<uint32_t>(dice.number(0, 90)));
      page->GetStage()->Compose();
      if (effect && dice.chance(10)) control(effect.get(), {dice.number(0, 3), dice.number(0, 3), dice.number(0, 3)});
      // Swaps and lost sprites come in the middle of an effect, which must then clean up on
      // whichever canvas holds its nodes.
      if (dice.chance(5)) page->SwapStage(next.get());
      if (dice.chance(5)) page->SwapBackground(next.get());
      if (dice.chance(3)) own.reset();
      if (dice.chance(3)) old.reset();
    }
    tasks.Clear();
    tick(0);
    EXPECT_TRUE(tasks.empty()) << round << name;
    EXPECT_TRUE(!own || own->IsVisible()) << round << name;
    // Effects may show the sprite differently but not paint into its picture; row 5 is checked for
    // the whole of it.
    for (int32_t x = 0; x < newImage.GetWidth(); ++x) ASSERT_EQ(newImage.GetPixel(x, 5), 0xFF405060u) << round << name;
    for (StageCanvas* canvas : std::initializer_list<StageCanvas*>{page.get(), next.get()}) {
      DrawStage& stage = *canvas->GetStage();
      // Only the two sprites of the test may remain in a list: with own here and old destroyed,
      // that is 1. For the second canvas the count is 0, since the first pass destroys both.
      const size_t left = (own && own->list() == &stage.mainList) + (old && old->list() == &stage.mainList);
      EXPECT_EQ(stage.mainList.entries().size(), left) << round << name;
      EXPECT_FALSE(stage.hideMain || stage.hideSecond) << round << name;
      // With a plain background and no sprites left, something that still covers or replaces it
      // would show at 5, 5.
      stage.SetBackgroundImage(sea.get(), 0, 0, true);
      own.reset();
      old.reset();
      stage.Compose();
      EXPECT_EQ(stage.target()->GetPixel(5, 5) & 0xFFFFFF, 0x123456u) << round << name;
    }
  }
}

}  // namespace
}  // namespace vn
