// What the player has read in a text scene, the newest at the bottom: he scrolls through it, hears voices again, and
// sees the pictures that stood behind them. It lies over the scene, whose panel window shows the text. ButtonBar opens
// it.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "display/images/dib_surface.h"
#include "objects/compositor/sprite.h"
#include "objects/widgets/push_button.h"
#include "objects/widgets/scroll_bar.h"
#include "objects/widgets/surface_sprite.h"
#include "scenario/nvs/backlog_list.h"

namespace vn {

class NvsScene;

// Covers a passage that can be seen, and lights the sign of its voice.
class HistoryVoiceButton : public PushButton {
 public:
  Sprite icon;
  void ShowIcon(int32_t from, int32_t to);  // these of its rows
  void SetState(ButtonState state) override;

 private:
  void cutIcon();

  int32_t from_ = 0, to_ = 0;
  bool lit_ = false;
};

class TextHistory {
 public:
  explicit TextHistory(NvsScene& scene);
  ~TextHistory();

  int Run();  // 0 when the player has closed it; -1 unwind

 private:
  // A page, choices, or the end of a passage.
  struct Entry {
    const BacklogList::TextBlock* text = nullptr;
    std::string_view seen;  // of it: the player is still reading the last one
    const BacklogList::ChoiceBlock* choices = nullptr;
    std::vector<int32_t> choiceHeights;  // long ones take several lines
    int32_t top = 0, height = 0;         // from the history's begin
    size_t passage = 0;
  };
  // Pages that belong together: one button for all.
  struct Passage {
    int32_t top = 0, bottom = 0;
    std::string voice;
    const BacklogList::LayerBlock* picture = nullptr;
  };
  enum class Step { kStay, kClose, kCloseSilently, kCloseAtOnce, kUnwinds };

  void readEntries();
  bool create();
  void draw();
  void drawEntry(const Entry& entry, int32_t y);
  void drawLine(const std::string& text, Point at, uint32_t color);
  void placeButtons();
  void setOpacity(uint8_t opacity);
  void show(bool on);
  int fade(bool in);

  Step passFrame();
  Step scroll();
  Step lookAtScene();
  void scrollTo(int32_t top);
  void play(size_t button);
  void showPicture(const BacklogList::LayerBlock& record);

  NvsScene& scene_;
  std::vector<Entry> entries_;
  std::vector<Passage> passages_;
  int32_t total_ = 0, top_ = 0;

  DibSurface base_, line_, voiceSign_, picture_;
  Sprite baseSprite_, pictureSprite_;
  SurfaceSprite close_;
  ScrollBar bar_;
  static constexpr size_t kButtons = 16;
  std::array<HistoryVoiceButton, kButtons> buttons_;
  std::array<size_t, kButtons> shown_{};  // the passages of the buttons
  bool spoken_ = false;
};

}  // namespace vn
