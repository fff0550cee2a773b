/*
 * Shows what has been read as one tall column to scroll through, with buttons over the visible
 * passages that play their voice and show their picture. readEntries measures the backlog into
 * entries_ and passages_, whose tops count pixels from the start of the column; draw and
 * placeButtons subtract top_ to get places on the panel. Run holds the caller from frame to frame
 * until a Step other than kStay comes back, which also says how to close. The text goes into the
 * scene's own panel, which the destructor gives back.
 */
#include "scenario/screens/text_history.h"

#include <algorithm>

#include "framework/frame_runner.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "platform/encoding.h"
#include "platform/keys.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/window_commands.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/screen_layout.h"
#include "scenario/screens/history_picture.h"
#include "scenario/screens/saved_controls.h"

namespace vn {

namespace {

// An entry that ends at y = 100 has the line of its passage at 108 and the next entry at 121.
constexpr int32_t kPage = kPanelSize.height, kLine = kPanelLine, kBetween = 21, kEndOfPassage = 8, kBelowText = 4;
// Higher numbers lie further back, so the signs stand before the buttons, the buttons before the
// text and the text before the base.
constexpr uint32_t kBasePriority = 5000, kTextPriority = 4500, kPriority = 4000, kSignPriority = 3999;
constexpr uint32_t kPicturePriority = 5100;  // behind all that
constexpr int32_t kTag = 6;
constexpr int32_t kWeather = 14003;  // the tasks that wait behind a picture of the past
constexpr uint32_t kWhite = 0xFFFFFF, kGrey = 0xA0A0A0, kYellow = 0xEEE000;
constexpr Size kSign{32, 33};
// The sign stands 4 in from the left (kInPassage) and is 32 wide, so a name beside it starts at
// 36.
constexpr int32_t kNameBehindSign = 36;
constexpr int32_t kCloseId = 0, kFirstButtonId = 1;

constexpr MenuCommand kClosed[] = {MenuCommand::kSave, MenuCommand::kLoad, MenuCommand::kTitle};

// What cannot be done meanwhile.
class ClosedCommands {
 public:
  // Notes just the commands that were open, so that the destructor does not open one that was
  // closed before.
  explicit ClosedCommands(WindowCommands& window) : window_(window) {
    for (const MenuCommand command : kClosed) {
      if (!window.IsMenuCommandEnabled(command)) continue;
      window.EnableMenuCommand(command, false);
      closed_.push_back(command);
    }
  }
  ~ClosedCommands() {
    for (const MenuCommand command : closed_) window_.EnableMenuCommand(command, true);
  }

 private:
  WindowCommands& window_;
  std::vector<MenuCommand> closed_;
};

}  // namespace

void HistoryVoiceButton::cutIcon() {
  // The picture holds the plain sign on the left and the lit one on its right. Rows 10 to 33 are
  // cut from (0, 10, 32, 33) when plain and from (32, 10, 64, 33) when lit.
  const int32_t left = lit_ ? kSign.width : 0;
  const Rect part{left, from_, left + kSign.width, to_};
  if (icon.image() && from_ < to_) icon.SetSourceRect(&part);
}

void HistoryVoiceButton::ShowIcon(int32_t from, int32_t to) {
  from_ = from;
  to_ = to;
  cutIcon();
  icon.SetVisible(from < to);
}

void HistoryVoiceButton::SetState(ButtonState state) {
  lit_ = state != ButtonState::kNormal;
  cutIcon();
  PushButton::SetState(state);
}

TextHistory::TextHistory(NvsScene& scene) : scene_(scene), close_(scene.game.images), bar_(scene.game.images) {}

// The panel only measures again.
TextHistory::~TextHistory() {
  NvsTextWindow& panel = scene_.windows.panel();
  // The sprite belongs to the scene's panel and outlives this object, so it has to be taken off
  // the list here.
  if (panel.sprite().list()) panel.sprite().list()->Remove(&panel.sprite());
  scene_.fonts.panelInUse = false;
  // showPicture gives picture_ its size and pauses these tasks together, so the width tells
  // whether there is anything to resume.
  if (picture_.GetWidth() > 0) scene_.game.frameTasks.ResumeTag(kWeather);
}

// --- What there is.

// Pages of one number form a passage. Pictures are recorded behind voiced pages, and those before, which have none of
// their own, show the next one.
void TextHistory::readEntries() {
  const BacklogList& list = scene_.backlog;
  const NvsTextWindow& message = scene_.windows.message();
  // Pictures recorded behind the last page or choice are passed over, so that `newest` is that
  // page or choice.
  int32_t newest = list.size() - 1, group = -1;
  size_t unpictured = 0;  // the first passage behind the last picture
  while (newest > 0 && std::holds_alternative<BacklogList::LayerBlock>(list.GetEntry(newest)->data)) --newest;
  for (int32_t i = 0; i < list.size(); ++i) {
    const BacklogList::Data& data = list.GetEntry(i)->data;
    if (const auto* picture = std::get_if<BacklogList::LayerBlock>(&data)) {
      for (; unpictured < passages_.size(); ++unpictured) passages_[unpictured].picture = picture;
      continue;
    }
    // Entries and passages point into the backlog, which must not change while the history is
    // open.
    Entry entry{.text = std::get_if<BacklogList::TextBlock>(&data),
                .choices = std::get_if<BacklogList::ChoiceBlock>(&data),
                .top = total_};
    // Choices count as group 0, and 0 joins nothing: groups 5, 5, 0, 0, 7 make four passages. A
    // picture between two pages of group 5 does not part them; the passage keeps the picture it
    // got first.
    const int32_t own = entry.text ? entry.text->group : 0;
    if (own == 0 || own != group) passages_.push_back({.top = total_});
    group = own;
    if (entry.text) {
      // While the message window is still writing its page, the history shows just as much of it
      // as the player has seen.
      entry.seen = i == newest && message.goesOn() ? message.textSoFar() : std::string_view(entry.text->text);
      const int32_t height = scene_.windows.panel().Measure(entry.seen).height + kBelowText;
      entry.height = height + (entry.text->speaker.empty() ? 0 : kLine);
    } else {
      for (const BacklogList::ChoiceItem& choice : entry.choices->items) {
        const int32_t height = std::max(scene_.windows.panel().Measure(choice.text).height, kLine);
        entry.choiceHeights.push_back(height);
        entry.height += height;
      }
      entry.height += kBelowText;
    }
    entry.passage = passages_.size() - 1;
    Passage& passage = passages_.back();
    passage.bottom = total_ + entry.height;
    if (entry.text && passage.voice.empty()) passage.voice = entry.text->voice;
    total_ += entry.height + kBetween;
    entries_.push_back(std::move(entry));
  }
  // Takes off the gap after the last entry: heights 50 and 30 give tops 0 and 71 and a total of
  // 122 - 21 = 101. Without entries it stays 0.
  total_ = std::max(total_ - kBetween, 0);
}

// --- How it looks.

bool TextHistory::create() {
  constexpr Point kBase{196, 15}, kClose{1017, 44}, kBar{1014, 76};
  constexpr int32_t kTrack = 622;
  Game& game = scene_.game;
  DrawList* list = scene_.windowList();
  if (!list) return false;
  const auto load = [&](DibSurface& image, const char* name) {
    return image.LoadImage(game.images, std::string("SYS\\TH_") + name + ".YMG", kPlainSurface) == 0;
  };
  // Without a background picture a plain panel is painted. LINE and VOICE may be missing too,
  // which is why their width is tested before use.
  if (!load(base_, "BASE")) {
    base_.Create(888, 690, 32, kPlainSurface);
    base_.setHasAlpha(true);
    base_.FillArgb(0xE0101828);
  }
  load(line_, "LINE");
  load(voiceSign_, "VOICE");
  baseSprite_.SetImage(&base_, nullptr, kBase.x, kBase.y);
  list->Insert(&baseSprite_, kBasePriority, kTag);
  NvsTextWindow& panel = scene_.windows.panel();
  panel.sprite().SetVisible(true);
  list->Insert(&panel.sprite(), kTextPriority, kTag);

  const StagePlace place{.list = list, .priority = kPriority, .tag = kTag};
  for (size_t i = 0; i < kButtons; ++i) {
    HistoryVoiceButton& button = buttons_[i];
    // The size of 1 by 1 is provisional: placeButtons gives places and sizes, and shows those that
    // are needed.
    button.Setup(place, Rect::at(kPanelPlace.x, kPanelPlace.y, 1, 1),
                 {.idle = 0, .hover = 0x400080FF, .pressed = 0x4040B0FF});
    button.SetId(kFirstButtonId + static_cast<int32_t>(i));
    button.Show(false);
    if (voiceSign_.GetWidth() > 0) {
      const Rect sign = Rect::at(0, 0, kSign.width, kSign.height);
      button.icon.SetImage(&voiceSign_, &sign, 0, 0);
      button.icon.SetVisible(false);
      list->Insert(&button.icon, kSignPriority, kTag);
    }
    game.controls.AddChild(&button);
  }
  constexpr SurfaceSprite::Frames kFrames{.disabled = false, .pressed = true};
  if (close_.LoadImage(place, "SYS\\TH_RET.YMG", kFrames, {.x = kClose.x, .y = kClose.y}) != 0)
    close_.CreateTextButton(place, "X", &game.messageBox.systemFont, Rect::at(kClose.x, kClose.y, 28, 24), false);
  close_.SetName(sjis("テキスト履歴を閉じる"));
  close_.SetId(kCloseId);
  game.controls.AddChild(&close_);

  DibSurface arrow;
  load(arrow, "UP");
  const ScrollBar::Pictures pictures{
      .thumb = {.name = "SYS\\TH_BAR.YMG", .firstCap = 8, .lastCap = 8},
      .track = {},
      .firstArrow = "SYS\\TH_UP.YMG",
      .secondArrow = "SYS\\TH_DOWN.YMG",
      .disabledFrame = false,
      .inset = {0, arrow.GetHeight()},
  };
  if (bar_.SetupFromImages(place, true, pictures, {.x = kBar.x, .y = kBar.y}) != 0)
    bar_.SetupPlain(place, true, kBar, 24, {});
  // Opens at the newest end of the column; one that is shorter than the page starts at 0.
  top_ = std::max(total_ - kPage, 0);
  bar_.SetRange({.length = kTrack, .total = std::max(total_, 1), .visible = kPage, .value = top_, .thumbMinimum = 8});
  bar_.lineStep = kLine;
  // After create, top_ changes nowhere else, so keys, wheel and bar all redraw by this path.
  bar_.onScroll = [this] {
    top_ = std::max(bar_.value(), 0);
    draw();
  };
  game.controls.AddChild(&bar_);
  return true;
}

void TextHistory::drawLine(const std::string& text, Point at, uint32_t color) {
  GlyphFont& font = scene_.fonts.panel.text;
  const uint32_t before = std::exchange(font.textColor, color);
  scene_.windows.panel().DrawPageAt(text, at);
  font.textColor = before;
}

void TextHistory::drawEntry(const Entry& entry, int32_t y) {
  if (entry.text) {
    if (!entry.text->speaker.empty()) {
      const int32_t x = entry.text->voice.empty() ? 0 : kNameBehindSign;
      drawLine(sjis("【") + entry.text->speaker + sjis("】"), {x, y}, kWhite);
      y += kLine;
    }
    scene_.windows.panel().DrawPageAt(entry.seen, {0, y});
    return;
  }
  // Goes down by the heights readEntries measured, so that the places agree with entry.top and
  // passage.bottom.
  for (size_t i = 0; i < entry.choiceHeights.size(); ++i) {
    const BacklogList::ChoiceItem& choice = entry.choices->items[i];
    const bool chosen = static_cast<int32_t>(i) == entry.choices->chosen;
    drawLine(choice.text, {0, y}, chosen ? kYellow : choice.enabled ? kWhite : kGrey);
    y += entry.choiceHeights[i];
  }
}

void TextHistory::draw() {
  NvsTextWindow& panel = scene_.windows.panel();
  DibSurface& canvas = panel.canvas();
  canvas.FillArgb(0);
  for (size_t i = 0; i < entries_.size(); ++i) {
    const Entry& entry = entries_[i];
    const int32_t y = entry.top - top_, end = y + entry.height;
    // The gap counts as well: with `end` at -5 the text is out of sight, but the line at -5 + 8 =
    // 3 still shows.
    if (end + kBetween <= 0) continue;
    // Tops rise from entry to entry, so nothing further down can show either.
    if (y >= kPage) break;
    drawEntry(entry, y);
    const bool last = i + 1 < entries_.size() && entries_[i + 1].passage != entry.passage;
    if (last && line_.GetWidth() > 0) canvas.BlendBlt3(&line_, 255, 0, end + kEndOfPassage);
  }
  panel.sprite().SetDirty(true);
  placeButtons();
}

void TextHistory::placeButtons() {
  constexpr Point kInPassage{4, 6};
  size_t next = 0;
  for (size_t i = 0; i < passages_.size() && next < kButtons; ++i) {
    const Passage& passage = passages_[i];
    const int32_t top = std::max(passage.top - top_, 0), bottom = std::min(passage.bottom - top_, kPage);
    if (top >= bottom) continue;
    HistoryVoiceButton& button = buttons_[next];
    // play finds the passage by the slot of its button, so shown_ has to be set anew at each
    // scroll.
    shown_[next++] = i;
    button.MoveTo(kPanelPlace.x, kPanelPlace.y + top);
    button.Resize({kPanelSize.width, bottom - top});
    button.Show(true);
    const int32_t signTop = passage.top - top_ + kInPassage.y;
    // A passage that starts 20 above the panel has signTop = -20 + 6 = -14. Then `from` is 14, and
    // rows 14 to 33 go to y = 0, so the sign slides out of the panel bit by bit.
    const int32_t from = std::clamp(-signTop, 0, kSign.height), to = std::clamp(kPage - signTop, 0, kSign.height);
    button.icon.SetPosition(kPanelPlace.x + kInPassage.x, kPanelPlace.y + signTop + from);
    button.ShowIcon(from, passage.voice.empty() ? from : to);
  }
  for (; next < kButtons; ++next) {
    buttons_[next].Show(false);
    buttons_[next].icon.SetVisible(false);
  }
}

void TextHistory::setOpacity(uint8_t opacity) {
  baseSprite_.SetOpacity(opacity);
  pictureSprite_.SetOpacity(opacity);
  scene_.windows.panel().sprite().SetOpacity(opacity);
  close_.SetOpacity(opacity);
  bar_.SetOpacity(opacity);
  // Only the signs fade; the buttons' own highlight stays as it is, so Run hides the buttons
  // before fading out.
  for (HistoryVoiceButton& button : buttons_) button.icon.SetOpacity(opacity);
}

// pictureSprite_ is left alone, so a picture of the past stays in view while the text is hidden.
void TextHistory::show(bool on) {
  baseSprite_.SetVisible(on);
  scene_.windows.panel().sprite().SetVisible(on);
  close_.Show(on);
  bar_.Show(on);
  if (on) return placeButtons();
  for (HistoryVoiceButton& button : buttons_) {
    button.Show(false);
    button.icon.SetVisible(false);
  }
}

int TextHistory::fade(bool in) {
  constexpr uint32_t kOpaque = 255;
  const uint32_t time = scene_.game.settings.config.menusAtOnce ? 0 : 200;
  const Stopwatch watch;
  for (uint32_t elapsed = 0; elapsed < time; elapsed = watch.Elapsed()) {
    // With 50 of 200 elapsed this is 50 * 255 / 200 = 63, or 192 when fading out. With a time of 0
    // the loop is passed over and the last value set at once.
    const uint32_t opacity = elapsed * kOpaque / time;
    setOpacity(static_cast<uint8_t>(in ? opacity : kOpaque - opacity));
    if (scene_.game.frames.RunFrame() == 0) return -1;
  }
  setOpacity(in ? kOpaque : 0);
  return 0;
}

// --- What the player does.

void TextHistory::scrollTo(int32_t top) {
  if (bar_.maximum() > 0) bar_.SetValue(std::clamp(top, 0, bar_.maximum()));
}

TextHistory::Step TextHistory::scroll() {
  const Game& game = scene_.game;
  const KeyboardDevice& keyboard = game.input.keyboard;
  const MouseInput& mouse = game.input.mouse;
  const bool atEnd = top_ >= bar_.maximum();
  if (keyboard.IsPressed(kKeyPageUp)) {  // these keys may be bound to a line as well
    scrollTo(top_ - kPage);
  } else if (keyboard.IsPressed(kKeyPageDown)) {
    scrollTo(top_ + kPage);
  } else if (keyboard.IsPressed(kKeyHome)) {
    scrollTo(0);
  } else if (keyboard.IsPressed(kKeyEnd)) {
    scrollTo(bar_.maximum());
  } else if (mouse.IsPressed(MouseInput::kWheelUp) || game.keys.IsTriggered(kActionTextBack)) {
    scrollTo(top_ - kLine);
  } else if (mouse.IsPressed(MouseInput::kWheelDown)) {
    // Wheel down at the end leaves the history; kActionNextPage does not, as its step is only
    // clamped.
    if (atEnd) return Step::kCloseSilently;
    scrollTo(top_ + kLine);
  } else if (game.keys.IsTriggered(kActionNextPage)) {
    scrollTo(top_ + kLine);
  }
  return Step::kStay;
}

void TextHistory::play(size_t button) {
  Game& game = scene_.game;
  constexpr int kVoice = SceneSounds::kVoiceChannel;
  // `button` is a slot among the visible ones, not the passage's own index.
  const Passage& passage = passages_[shown_[button]];
  if (!passage.voice.empty()) {
    game.channels.SetChannelPan(kVoice, 0);
    if (scene_.sounds.PlayVoice(passage.voice, false) == 0) {
      // Run ends the voice at closing only if one was started here.
      spoken_ = true;
      if (game.settings.config.lowerMusic && game.channels.IsBgmPlaying())
        LowerMusicForChannel(game, game.frameTasks, kVoice);
    }
  }
  if (passage.picture) showPicture(*passage.picture);
}

void TextHistory::showPicture(const BacklogList::LayerBlock& record) {
  const AppRecord& screen = scene_.game.settings.app;
  // The first picture sets up the canvas and pauses the tasks; later ones are just drawn over it.
  if (picture_.GetWidth() == 0) {
    if (picture_.Create(screen.screenWidth, screen.screenHeight, 32, kPlainSurface) != 0) return;
    pictureSprite_.SetImage(&picture_, nullptr, 0, 0);
    scene_.windowList()->Insert(&pictureSprite_, kPicturePriority, kTag);
    scene_.game.frameTasks.PauseTag(kWeather);
  }
  DrawHistoryPicture(scene_.game.images, record, picture_);
  pictureSprite_.SetDirty(true);
}

// Until he has seen enough of it.
TextHistory::Step TextHistory::lookAtScene() {
  Game& game = scene_.game;
  game.channels.PlayChannel(kSwitchSound, false);
  show(false);
  for (;;) {
    if (game.frames.RunFrame() == 0) return Step::kUnwinds;
    const bool closes = game.keys.IsTriggered(kActionCancel) || game.input.mouse.IsPressed(MouseInput::kRight);
    const bool returns = game.keys.IsTriggered(kActionHideWindow) || game.keys.IsTriggered(kActionDecide) ||
                         game.input.mouse.IsPressed(MouseInput::kLeft);
    if (!closes && !returns) continue;
    show(true);
    // The closing sound is played here, as Run plays it for kClose alone.
    game.channels.PlayChannel(closes ? kNoSound : kSwitchSound, false);
    return closes ? Step::kCloseAtOnce : Step::kStay;
  }
}

TextHistory::Step TextHistory::passFrame() {
  Game& game = scene_.game;
  if (game.frames.RunFrame() == 0) return Step::kUnwinds;
  const int32_t id = game.screenInput.Take().control;
  if (id == kCloseId) return Step::kClose;
  if (id >= kFirstButtonId && id < kFirstButtonId + static_cast<int32_t>(kButtons)) {
    play(id - kFirstButtonId);
    return Step::kStay;
  }
  if (game.keys.IsTriggered(kActionCancel) || game.input.mouse.IsPressed(MouseInput::kRight)) return Step::kClose;
  if (game.keys.IsTriggered(kActionHideWindow)) return lookAtScene();
  return scroll();
}

int TextHistory::Run() {
  Game& game = scene_.game;
  // Both guards undo their work on each way out of Run, unwinding included. The old controls must
  // be aside before create adds its own.
  const SavedControls before(game);
  const ClosedCommands closed(game.window);
  scene_.fonts.panelInUse = true;
  // create needs total_ for the scroll range, so the entries are read first. They are added to
  // what is there, so an object serves for one Run.
  readEntries();
  if (!create()) return 0;
  draw();
  game.channels.PlayChannel(kOpenSound, false);
  if (fade(true) < 0) return -1;
  Step step = Step::kStay;
  while (step == Step::kStay) step = passFrame();
  if (step == Step::kUnwinds) return -1;
  if (step == Step::kClose) game.channels.PlayChannel(kNoSound, false);
  for (HistoryVoiceButton& button : buttons_) button.Show(false);
  if (step != Step::kCloseAtOnce && fade(false) < 0) return -1;
  if (spoken_ && game.settings.config.pageEndsVoice) game.channels.UnloadChannel(SceneSounds::kVoiceChannel);
  return 0;
}

}  // namespace vn
