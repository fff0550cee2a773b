// Saves of the sample game, made all over its story, lead back to the same pictures, sounds and next pages.
#include <gtest/gtest.h>

#include <filesystem>

#include "demo/demo_player.h"
#include "platform/encoding.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

using Picture = std::vector<uint32_t>;

// What the player has before him once everything has come to rest.
struct Moment {
  std::string text;  // or the choices
  Picture picture;
  int32_t music = 0;
  std::string loops, effects;
};

// The marks behind pages go on for ever: a small place may differ.
int differences(const Picture& a, const Picture& b) {
  constexpr int32_t kWidth = 1280, kMark = 32;
  if (a.size() != b.size()) return -1;
  int count = 0;
  int32_t left = kWidth, right = 0;
  size_t top = a.size(), bottom = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    if (((a[i] ^ b[i]) & 0xFFFFFF) == 0) continue;
    ++count;
    left = std::min(left, static_cast<int32_t>(i % kWidth));
    right = std::max(right, static_cast<int32_t>(i % kWidth));
    top = std::min(top, i / kWidth);
    bottom = std::max(bottom, i / kWidth);
  }
  return count > 0 && right - left < kMark && bottom - top < kMark ? 0 : count;
}

Moment look(DemoPlayer& player) {
  Moment now{.text = player.text(), .picture = player.picture(), .music = player.app->game->musicNumber};
  for (const SceneSounds::Loop& loop : player.scene()->sounds.loops()) now.loops += loop.file + "/";
  for (const ScreenEffectRecord& effect : player.scene()->state.run.screenEffects) {
    if (effect.kind) now.effects += std::to_string(effect.kind) + std::string(effect.text.view()) + "/";
  }
  return now;
}

// From the story's own screens.
const UiObject* leadsOn(DemoPlayer& player) {
  const UiObject* nail = player.control(DemoPlayer::kSeventh);
  return nail ? nail : player.control(DemoPlayer::kWrite);
}

constexpr int kEach = 3;  // pages between two saves; the question gets one, too

// What moves would never look the same twice: the player has switched effects off. The game remembers them all the
// same.
TEST(DemoSaves, LeadBackToWhatWasSeenAndHeard) {
  constexpr uint32_t kLongest = 1'800'000;
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");

  // The story once, with a save on some pages as soon as they appear: while they are written, and people still come.
  std::vector<Moment> story;
  std::vector<size_t> saved;  // the pages with a save, by its slot
  {
    DemoPlayer reader;
    std::string last;
    int calm = 0;
    reader.play(folder.path(), kLongest, [&] {
      if (reader.atTitle()) {
        if (!story.empty()) return false;
        reader.app->settings.config.sceneEffects = 0;
        reader.pointAt(*reader.control(DemoPlayer::kBegin));
        if (++calm > 8) reader.click();
        return true;
      }
      if (const UiObject* on = leadsOn(reader)) {
        reader.pointAt(*on);
        reader.click();
        return true;
      }
      const std::string text = reader.text();
      if (text.empty()) return true;
      if (text != std::exchange(last, text)) {
        calm = 0;
        const bool chosen = !story.empty() && story.back().text == text;  // the choices go
        if (!chosen && (story.size() % kEach == 1 || text[0] == '?')) {
          EXPECT_EQ(reader.app->game->saves.SaveSlotFile(0, static_cast<int32_t>(saved.size())), 0);
          saved.push_back(story.size());
        }
        return true;
      }
      if (reader.scene()->windows.message().revealing()) return true;
      ++calm;
      if (calm == 7 && text[0] == '?') reader.pointAtChoice(0);
      if (calm < 8) return true;
      story.push_back(look(reader));
      reader.click();
      last.clear();
      return true;
    });
  }
  ASSERT_GT(story.size(), 60u);

  // Then every save, from wherever the last one has led, and the page behind it.
  auto again = std::make_unique<DemoPlayer>();
  DemoPlayer& reader = *again;
  const std::string saves = folder.path() + "/game/SAVEDATA/";
  size_t slot = 0, questions = 0;
  int steps = 0, wrong = 0;
  const auto compare = [&](size_t number) {
    const Moment now = look(reader);
    const Moment& before = story[number];
    EXPECT_EQ(toUtf8(now.text), toUtf8(before.text)) << number;
    EXPECT_EQ(now.music, before.music) << number << toUtf8(now.text);
    EXPECT_EQ(now.loops, before.loops) << number << toUtf8(now.text);
    EXPECT_EQ(now.effects, before.effects) << number << toUtf8(now.text);
    Picture seen = now.picture, was = before.picture;
    if (now.effects.find("SEA.AVI") != std::string::npos) {  // the movie begins anew, below the horizon
      constexpr size_t kSky = size_t{1280} * 300;
      seen.resize(kSky), was.resize(kSky);
    }
    const int different = differences(seen, was);
    EXPECT_EQ(different, 0) << number << toUtf8(now.text);
    wrong += different != 0;
  };
  reader.play(folder.path(), kLongest, [&] {
    constexpr int32_t kF1 = 59;
    reader.app->settings.config.confirmLoading = reader.app->settings.config.sceneEffects = 0;
    if (reader.atTitle()) {
      reader.pointAt(*reader.control(DemoPlayer::kBegin));
      reader.click();
      return true;
    }
    if (!reader.scene()) return true;
    if (const UiObject* on = leadsOn(reader)) {
      reader.pointAt(*on);
      reader.click();
    }
    if (++steps == 12) {
      if (slot == saved.size() || saved[slot] + 1 >= story.size() || wrong > 3) return false;
      std::filesystem::copy_file(saves + "DATA00" + (slot < 10 ? "0" : "") + std::to_string(slot) + ".SAV",
                                 saves + "DATA1100.SAV", std::filesystem::copy_options::overwrite_existing);
      reader.point({640, 420});
      reader.tap(kF1);
    }
    if (steps == 28 && reader.text()[0] == '?') reader.pointAtChoice(0);
    if (steps == 30) {
      compare(saved[slot]);
      questions += reader.text()[0] == '?';
      reader.click();
    }
    if (steps == 60) {
      compare(saved[slot++] + 1);
      steps = 0;
    }
    return true;
  });
  EXPECT_GE(slot, 20u);
  EXPECT_EQ(questions, 1u);

  // And one from the title, by its card.
  again.reset();
  DemoPlayer late;
  int calm = 0;
  std::string text;
  late.play(folder.path(), 60'000, [&] {
    const UiObject* card = late.control(DemoPlayer::kFirstCard + 2);
    const UiObject* wanted = card ? card : late.control(DemoPlayer::kGoOn);
    if (wanted) late.pointAt(*wanted);
    if (wanted && ++calm > 8) late.click();
    if (!wanted) text = late.text();
    return text.empty();
  });
  EXPECT_EQ(toUtf8(text), toUtf8(story[saved[2]].text));
}

}  // namespace
}  // namespace vn
