// Texts, choices and waits.
#include <algorithm>
#include <string>

#include "objects/windows/choice_menu.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/scene_operations.h"

namespace vn {
namespace {

using Scene = NvsScene;
using Args = SceneArgs;

int OpMessageId(Scene& scene, const Args& args) {
  scene.run.EnterMessage(args.number(0));
  return kSceneOk;
}

int OpEndPage(Scene& scene, const Args&) {
  const bool flushed = scene.run.FlushText();
  if (!scene.run.IsHurried(SceneRun::kAtOnce)) scene.interpreter.DecodeAhead();
  const int result =
      scene.run.WaitPage(SceneRun::PageEnd::kPage, scene.run.resuming() ? scene.state.run.waiting : flushed);
  if (result == kSceneOk) scene.run.EndPageCount();
  return result;
}

// --- Choices: texts from the second argument on, and behind them the first of the flags that tell what was taken.

int OpChoice(Scene& scene, const Args& args) {
  constexpr int kFirst = 1, kMost = 8, kMarks = 9;
  RunRecord& run = scene.state.run;
  run.choosing = true;
  const bool flushed = scene.run.FlushText();
  // What a save had offered already is offered again.
  const bool offered = scene.run.resuming() && !scene.windows.choices().items().empty();
  if (!offered && (flushed || scene.run.resuming())) {
    if (const int result = scene.run.WaitPage(SceneRun::PageEnd::kBeforeChoice, true)) return result;
  } else if (!offered) {
    scene.run.MarkRead();
  }
  std::vector<ChoiceItem> choices;
  for (int i = 0; i < kMost && args.given(kFirst + i); ++i) {
    ChoiceItem& choice = choices.emplace_back();
    choice.text = args.text(kFirst + i);
    choice.disabled = i < kChoiceMarks && run.choiceMarks[i];
  }
  std::fill(std::begin(run.choiceMarks), std::end(run.choiceMarks), 0);
  if (std::ranges::all_of(choices, &ChoiceItem::disabled)) {  // the player could never go on
    logWarning("all choices of a question are locked, so none is");
    for (ChoiceItem& each : choices) each.disabled = false;
  }
  scene.run.OfferChoices(std::move(choices), args.given(kMarks) ? args.number(kMarks) : -1);
  return kSceneOk;
}

int OpWaitChoice(Scene& scene, const Args&) {
  const bool prepared = scene.interpreter.gathered.text.empty() && !scene.windows.choices().items().empty();
  if (!prepared) return kSceneOk;
  scene.state.run.choosing = true;
  if (const int result = scene.run.WaitChoice()) return result;
  scene.state.run.choosing = false;
  scene.run.EndPageCount();
  return kSceneOk;
}

int OpMarkChoice(Scene& scene, const Args& args) {
  const uint32_t choice = args.at(0).value;
  if (choice < kChoiceMarks)
    scene.state.run.choiceMarks[choice] = 1;
  else
    logWarning("there is no choice " + std::to_string(choice) + " to mark");
  return kSceneOk;
}

// --- Waits.

int OpWait(Scene& scene, const Args& args) {
  return scene.interpreter.FinishOrWait(
      true, [] {}, [&] { return scene.run.WaitTime(args.at(0).value, true); });
}
int OpWaitFixed(Scene& scene, const Args& args) {
  scene.run.CancelSkip();
  return scene.run.WaitTimeFixed(args.at(0).value);
}

// --- What belongs to the text.

int OpSetSceneTitle(Scene& scene, const Args& args) {
  keepText(scene.state.title, args.text(0));
  return kSceneOk;
}
int OpSetSpeaker(Scene& scene, const Args& args) {
  keepText(scene.interpreter.gathered.speaker, args.text(0));
  keepText(scene.interpreter.gathered.voice, args.text(1));
  return kSceneOk;
}
int OpLogText(Scene& scene, const Args&) {
  scene.run.LogText();
  return kSceneOk;
}

// The rest is done when the text reaches it.

int OpWindowStep(Scene& scene, const Args&) {
  if (!scene.interpreter.runsDeferred()) return scene.interpreter.Defer(sceneOperation("WindowStep"), {});
  return scene.windows.current().NewLine();
}
int OpTextWaitMark(Scene& scene, const Args&) {
  if (!scene.interpreter.runsDeferred()) return scene.interpreter.Defer(sceneOperation("TextWaitMark"), {});
  scene.windows.current().MarkRubyBase();
  return kSceneOk;
}
int OpInsertText(Scene& scene, const Args& args) {
  if (!scene.interpreter.runsDeferred()) return scene.interpreter.Defer(sceneOperation("InsertText"), {args.asText(0)});
  scene.windows.current().PutRuby(args.text(0));
  return kSceneOk;
}

int OpSetFont(Scene& scene, const Args& args) {
  if (!scene.interpreter.runsDeferred())
    return scene.interpreter.Defer(sceneOperation("SetFont"), {args.at(0), args.at(1), args.at(2), args.asText(3)});
  SceneFonts::Change change;
  if (args.given(0)) change.size = std::min(args.number(0), scene.windows.message().largestLetters());
  if (args.given(1)) change.color = args.at(1).value;
  if (args.given(2)) change.edgeColor = args.at(2).value;
  change.faces = args.text(3);
  scene.fonts.SetFont(change, scene.windows.current().vertical());
  return kSceneOk;
}

int OpShowWindow(Scene& scene, const Args& args) {
  scene.windows.SetWindowVisible(args.flag(0), args.number(1));
  return kSceneOk;
}
int OpCloseWindow(Scene& scene, const Args& args) {
  scene.windows.CloseWindow(args.number(0));
  return kSceneOk;
}

}  // namespace

SceneFamily textOperations() {
  constexpr auto kText = SceneRole::kText, kInText = SceneRole::kInText;
  return {
      {"MessageId", OpMessageId, kText},
      {"Choice", OpChoice, kText},
      {"WindowStep", OpWindowStep, kInText},
      {"EndPage", OpEndPage, kText},
      {"WaitChoice", OpWaitChoice, kText},
      {"SetSceneTitle", OpSetSceneTitle},
      {"MarkChoice", OpMarkChoice, kText},
      {"Wait", OpWait},
      {"WaitFixed", OpWaitFixed},
      {"LogText", OpLogText},
      {"SetSpeaker", OpSetSpeaker, kText},
      {"TextWaitMark", OpTextWaitMark, kInText},
      {"InsertText", OpInsertText, kInText},
      {"SetFont", OpSetFont, kInText},
      {"ShowWindow", OpShowWindow},
      {"CloseWindow", OpCloseWindow},
  };
}

}  // namespace vn
