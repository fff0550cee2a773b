// Somebody who reads the sample game from the title to an end and back: turns each page once it is written, chooses,
// and looks up at some pages.
#pragma once

#include <filesystem>
#include <map>

#include "demo/demo_player.h"
#include "framework/settings_files.h"
#include "platform/encoding.h"
#include "platform/temporary_folder.h"

namespace vn {

class DemoReader {
 public:
  int32_t answer = 0;              // to the question in the middle of the story
  std::vector<std::string> looks;  // parts of pages, in UTF-8
  std::vector<int> umbrellas{2};   // whose stories he asks for
  uint32_t longest = 900'000;      // milliseconds; then the program is told to end
  std::function<void()> onFrame;
  // At each page that waits, in UTF-8. True: the player does something else than to turn it.
  std::function<bool(DemoPlayer& player, const std::string& page)> onPage;
  std::string name = "ミナト";  // for the book
  bool nativeCode = false;      // scripts run as machine code

  std::map<std::string, std::vector<uint32_t>> seen;  // the screen at `looks`, and at "title"
  std::vector<uint32_t> screen() { return player_.picture(); }

  // From the start of the program to its end, which is chosen in the title's menu. Answers the exit code.
  int read(const std::string& game) {
    const TemporaryFolder folder;
    std::filesystem::copy(game, folder.path() + "/game");
    if (nativeCode) {
      Settings settings;
      std::string saves;
      readUserFile(asBytes(folder.textOf(folder.path() + "/game/USER.CFG")), settings, saves);
      settings.game.nativeCode = 1;
      folder.make("game/USER.CFG", std::string(asText(writeUserFile(settings, saves))));
    }
    player_.onStart = [this] {
      player_.platform->onHappening([this](const OfflinePlatform::Happening& what) {
        if (what.kind == OfflinePlatform::Happening::kFrame && onFrame) onFrame();
      });
    };
    return player_.play(folder.path(), longest, [this] { return act(), true; });
  }

 private:
  void act() {
    if (player_.atTitle()) return pressTag();
    if (player_.control(DemoPlayer::kSeventh)) return askForStory();
    if (UiObject* write = player_.control(DemoPlayer::kWrite)) return sign(*write);
    NvsScene* scene = player_.scene();
    if (!scene) return;
    calm_ = 0;
    if (scene->windows.choices().IsVisible()) {
      if (std::exchange(pointed_, true)) return player_.click();
      return player_.pointAtChoice(answer);
    }
    pointed_ = false;
    NvsTextWindow& page = scene->windows.message();
    if (!page.IsVisible() || page.revealing()) return;
    const std::string text = toUtf8(page.pageText());
    for (const std::string& look : looks)
      if (text.find(look) != std::string::npos) seen.try_emplace(look, player_.picture());
    if (!text.empty() && (!onPage || !onPage(player_, text))) player_.click();
  }

  // And then he goes on.
  void askForStory() {
    constexpr int kFadedIn = 6;
    if (++calm_ < kFadedIn) return;
    if (calm_ > kFadedIn) return player_.click();
    const bool heard = heard_ == umbrellas.size();
    player_.pointAt(*player_.control(heard ? DemoPlayer::kSeventh : DemoPlayer::kUmbrellas + umbrellas[heard_++]));
  }

  void sign(const UiObject& write) {
    constexpr int kFadedIn = 6;
    if (++calm_ < kFadedIn) return;
    if (calm_ == kFadedIn) player_.platform->put({.kind = WindowEvent::kText, .text = fromUtf8(name)});
    if (calm_ == kFadedIn + 1) player_.pointAt(write);
    if (calm_ > kFadedIn + 1) player_.click();
  }

  // Once it has faded in: the first one at first, and at the end the last one.
  void pressTag() {
    constexpr int kFadedIn = 8;
    if (++calm_ < kFadedIn) return;
    if (calm_ > kFadedIn) return player_.click();
    seen.try_emplace("title", player_.picture());
    player_.pointAt(*player_.control(std::exchange(begun_, true) ? DemoPlayer::kEnd : DemoPlayer::kBegin));
  }

  DemoPlayer player_;
  int calm_ = 0;
  size_t heard_ = 0;
  bool pointed_ = false, begun_ = false;
};

}  // namespace vn
