// Fades of the whole scene and of its message window, music, sound effects and voices.
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/scene_operations.h"
#include "sound/sound_fade_task.h"

namespace vn {
namespace {

using Scene = NvsScene;
using Args = SceneArgs;

int OpFadeToColor(Scene& scene, const Args& args) {
  return unlessUnwinding(scene.transitions.FlashColor(args.at(0).value, args.at(1).value));
}
int OpFadeThroughColor(Scene& scene, const Args& args) {
  return unlessUnwinding(scene.transitions.FadeThroughColorTo(args.text(0), args.at(1).value, args.at(2).value));
}
// What stood in a window that comes back was read before the pictures changed.
int OpFadeWindow(Scene& scene, const Args& args) {
  NvsTextWindow& window = scene.windows.message();
  if (args.flag(0) && !window.IsVisible()) window.EmptyPage();
  const auto time = static_cast<uint32_t>(args.numberOr(1, 300));
  return unlessUnwinding(scene.windows.FadeMessageWindow(args.flag(0), time, args.flag(2)));
}
int OpShowMessageWindow(Scene& scene, const Args& args) {
  scene.windows.ShowMessageWindow(args.flag(0), true);
  return kSceneOk;
}

// What ends waits for sounds early. Without `noWaits` the settings' wish for none does not.
SceneSounds::CutShort cutShort(Scene& scene, bool skippable, bool noWaits) {
  if (!skippable) return {};
  const unsigned causes = SceneRun::kCutShort & ~(noWaits ? 0U : SceneRun::kNoWaits);
  return [&run = scene.run, causes] { return run.CutsShort(causes); };
}

// --- Music.

int OpPlayBgm(Scene& scene, const Args& args) {
  scene.state.run.musicNumber = args.number(0);
  PlayBgmByNumber(scene.game, args.number(0), args.at(1).value, args.flag(2));
  return kSceneOk;
}

bool bgmLoops(Game& game) { return game.channels.IsBgmPlaying() && game.channels.currentBgm().looped; }

int OpWaitBgm(Scene& scene, const Args& args) {
  const auto stop = [&] {
    if (scene.game.musicNumber == 0) scene.game.channels.StopBgm();
  };
  return scene.interpreter.FinishOrWait(args.flag(0), stop, [&] {
    // Nothing would ever end the wait for music that goes on and on.
    const bool fadesOut = scene.game.channels.GetBgmFadeState() == SoundFadeTask::kOut;
    if (!args.flag(0) && bgmLoops(scene.game) && !fadesOut) return 0;
    return scene.sounds.WaitBgmEnd(cutShort(scene, args.flag(0), true));
  });
}

// Music that never ends goes on, whoever reads or skips.
int OpWaitBgmAndStop(Scene& scene, const Args& args) {
  Game& game = scene.game;
  const bool endless = bgmLoops(game);
  const auto stop = [&] {
    if (endless) return;
    scene.state.run.musicNumber = 0;
    PlayBgmByNumber(game, 0, 0, true);
  };
  return scene.interpreter.FinishOrWait(args.flag(0), stop, [&] {
    if (endless) return 2;
    const int result = scene.run.WaitUntil([&] { return game.channels.IsBgmPlaying() == 0; }, args.flag(0));
    if (result != kWaitUnwinds) stop();
    return result;
  });
}

// --- Sound effects. Below 0 the channel is one of the program's, else one of the scene's.

int OpPlaySound(Scene& scene, const Args& args) {
  scene.sounds.PlaySound(args.text(0), args.number(1), args.flag(2), args.flag(3));
  return kSceneOk;
}
int OpFadeInSound(Scene& scene, const Args& args) {
  scene.sounds.FadeInSound(args.text(0), args.at(1).value, args.number(2), args.flag(3));
  return kSceneOk;
}
int OpFadeOutSound(Scene& scene, const Args& args) {
  scene.sounds.FadeOutSound(args.at(0).value, args.number(1));
  return kSceneOk;
}
int OpStopSound(Scene& scene, const Args& args) {
  scene.sounds.StopSound(args.number(0));
  return kSceneOk;
}
int OpUnloadSounds(Scene& scene, const Args&) {
  scene.sounds.UnloadSounds();
  return kSceneOk;
}

int OpWaitSoundFade(Scene& scene, const Args& args) {
  const auto stop = [&] {
    if (args.flag(1)) scene.sounds.StopSound(args.number(0));
  };
  return scene.interpreter.FinishOrWait(args.flag(3), stop, [&] {
    return scene.sounds.WaitSoundFade(args.number(0), cutShort(scene, args.flag(3), args.flag(2)), args.flag(1));
  });
}
int OpWaitSoundEnd(Scene& scene, const Args& args) {
  return scene.interpreter.FinishOrWait(
      args.flag(2), [&] { scene.sounds.StopSound(args.number(0)); },
      [&] { return scene.sounds.WaitSoundEnd(args.number(0), cutShort(scene, args.flag(2), args.flag(1))); });
}

int OpPlayVoice(Scene& scene, const Args& args) {
  scene.run.StopVoice(true);
  scene.sounds.PlayVoice(args.text(0), args.flag(1));
  return kSceneOk;
}

}  // namespace

SceneFamily soundOperations() {
  return {
      {"FadeToColor", OpFadeToColor},
      {"FadeThroughColor", OpFadeThroughColor},
      {"FadeWindow", OpFadeWindow},
      {"ShowMessageWindow", OpShowMessageWindow},
      {"PlayBgm", OpPlayBgm},
      {"WaitBgm", OpWaitBgm},
      {"WaitBgmAndStop", OpWaitBgmAndStop},
      {"PlaySound", OpPlaySound},
      {"FadeInSound", OpFadeInSound},
      {"FadeOutSound", OpFadeOutSound},
      {"StopSound", OpStopSound},
      {"UnloadSounds", OpUnloadSounds},
      {"WaitSoundFade", OpWaitSoundFade},
      {"WaitSoundEnd", OpWaitSoundEnd},
      {"PlayVoice", OpPlayVoice},
  };
}

}  // namespace vn
