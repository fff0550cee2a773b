// The choices of a run: offered by the scene or by a save, and the wait until the player has taken one.
#include <algorithm>
#include <array>

#include "framework/game_pointer.h"
#include "framework/settings.h"
#include "objects/motion/path_motion.h"
#include "objects/windows/choice_menu.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/window_commands.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

namespace {

// Choices were taken before when their messages were read: both have flags in one set.
class ReadMarks : public ChosenMarks {
 public:
  explicit ReadMarks(SceneFlags& flags) : flags_(flags) {}
  bool isSet(uint32_t number) const override { return flags_.TestFlag(static_cast<int32_t>(number)); }
  void set(uint32_t number) override { flags_.SetFlag(static_cast<int32_t>(number)); }

 private:
  SceneFlags& flags_;
};

}  // namespace

// Fills the menu and arranges for the answer to reach memory through the scene's choice link. A
// negative firstMark leaves the menu without read marks. A new block goes into the backlog, but a
// resumed run looks for its block as the newest entry there, so the same choices are not listed
// twice. WaitChoice needs choiceEntry_ to note the answer.
void SceneRun::OfferChoices(std::vector<ChoiceItem> choices, int32_t firstMark) {
  ChoiceMenu& menu = scene_.windows.choices();
  menu.Clear();
  menu.targets = {.answer = Out(scene_.game.world.memory, scene_.links.choice)};
  if (firstMark >= 0) {
    menu.targets.marks = std::make_shared<ReadMarks>(scene_.files.flags);
    menu.targets.firstMark = static_cast<uint32_t>(firstMark);
  }
  BacklogList::ChoiceBlock block;
  for (ChoiceItem& choice : choices) {
    // The text is copied before AddItem, because the next line moves the choice away.
    block.items.push_back({.text = choice.text, .enabled = !choice.disabled});
    menu.AddItem(std::move(choice));
  }
  scene_.state.run.choosing = !block.items.empty();
  if (!resuming()) {
    choiceEntry_ = block.items.empty() ? std::nullopt : scene_.backlog.Add(std::move(block));
  } else if (const BacklogList::Entry* newest = scene_.backlog.GetEntry(scene_.backlog.size() - 1)) {
    if (std::holds_alternative<BacklogList::ChoiceBlock>(newest->data)) choiceEntry_ = newest->serial;
  }
}

// Runs frames until an enabled control of the menu is taken, then writes the answer to the backlog
// and puts the bar, skipping and the windows back in order. kSceneUnwinds leaves early, with the
// menu still filled and choiceEntry_ still set.
int SceneRun::WaitChoice() {
  Game& game = scene_.game;
  const AppConfig& config = game.settings.config;
  ChoiceMenu& choices = scene_.windows.choices();
  const bool skipped = std::exchange(scene_.state.run.skipToChoice, false);
  scene_.bar.SetButtonState(BarButton::kSkip, ButtonLight::kDisabled);
  scene_.bar.SetButtonState(BarButton::kAutoPlay, ButtonLight::kDisabled);
  scene_.bar.screen().SetEnabled(false);  // keys go from choice to choice
  choices.Show(true);
  showBar();
  const auto first =
      static_cast<int32_t>(std::ranges::find(choices.items(), false, &ChoiceItem::disabled) - choices.items().begin());
  Point place;
  const int led = choices.GetItemPointerPos(first, place) ? MovePointerTo(place) : kWaitOver;
  if (led == kWaitUnwinds) return kSceneUnwinds;
  choices.EnterPart(first);
  // Reading resume_ also sets it back to kText, so only this wait counts as a resumed one. A
  // resumed choice is not saved automatically a second time.
  const bool again = std::exchange(resume_, SceneResume::kText) != SceneResume::kText;
  const bool maySave = game.window.IsMenuCommandEnabled(MenuCommand::kSave);
  if (!again && config.saveAtChoices && maySave) game.saves.BeginSaving(SaveSlots::kAutomatic, SaveSlots::kNewest);
  const bool wayBack = config.backToChoice && maySave;
  // The state has to be taken now, while the choice is still open. It is handed over only after an
  // answer.
  Bytes before = wayBack ? game.saves.StateOfChoice() : Bytes();

  const auto count = static_cast<int32_t>(choices.items().size());
  int32_t chosen = -1;
  // When a key cut the pointer's move short, the first round skips passFrame and takes that input
  // at once. With three choices only 0 to 2 end the loop; a negative number belongs to another
  // control and goes to serve.
  for (bool keyCame = led == kWaitCut; chosen < 0 || chosen >= count; keyCame = false) {
    if (!keyCame && !passFrame()) return kSceneUnwinds;
    TrackPointer();
    const ScreenInput::Deed deed = game.screenInput.Take();
    int result = kSceneOk;
    chosen = deed.control - kFirstChoiceControl;
    if (chosen >= 0) continue;
    const int32_t lit = choices.hoveredPart();
    const PageStep step = serve(deed, result);
    if (step == PageStep::kEnd) return result;
    // Who uses the keys finds his place again; the pointer finds its own.
    if (step == PageStep::kActed && game.pointer.parked()) choices.EnterPart(lit);
  }
  if (config.choiceSound) game.channels.PlayChannel(kYesSound, false);
  if (fadeOtherChoices(chosen) != kWaitOver) return kSceneUnwinds;

  if (choiceEntry_) scene_.backlog.SetChosen(*choiceEntry_, chosen);
  choiceEntry_.reset();
  if (config.backToChoice) {
    game.saves.HoldChoice(std::move(before));
    if (game.saves.leadsBack()) scene_.bar.SetButtonState(BarButton::kPreviousChoice, ButtonLight::kEnabled);
  }
  StopVoice(true);
  SetSkip(skipped && config.keepSkipping);
  SetAutoPlay(scene_.state.run.autoPlay);
  choices.Show(false);
  choices.Clear();
  scene_.bar.screen().SetEnabled(true);
  scene_.windows.ApplySettings({.fonts = false});
  MarkRead();
  return kSceneOk;
}

// Starts one motion of 400 ms for each choice but the chosen one. They begin together and last
// equally long, so waiting for the last one that started covers them all.
int SceneRun::fadeOtherChoices(int32_t chosen) {
  constexpr uint32_t kTime = 400;
  ChoiceMenu& choices = scene_.windows.choices();
  Weak<TimedTask> last;
  for (int32_t i = 0; i < static_cast<int32_t>(choices.items().size()); ++i) {
    if (i == chosen) continue;
    auto fade = std::make_unique<PathMotion>(MotionTiming{.segmentTime = kTime},
                                             PathMotion::Options{.move = PathMotion::kStay});
    fade->SetPoints(std::array{MotionPoint{}});
    const Weak<TimedTask> task = fade.get();
    if (PathMotion::Start(std::move(fade), scene_.game.frameTasks, choices.GetSprite(i)) == 0) last = task;
  }
  return WaitTask(last, false);
}

}  // namespace vn
