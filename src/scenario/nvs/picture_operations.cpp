// Backgrounds, sprites, effects and transitions: which operation of the scene's layers each command is, and what it
// takes for what is left out. Pages: 0 the shown one, else the next one.
#include "display/images/ygp_plugin_host.h"
#include "effects/layer/bg_anime_effect.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/scene_operations.h"

namespace vn {
namespace {

using Scene = NvsScene;
using Args = SceneArgs;

// A command that does its work at once, whatever comes of it.
template <auto work>
int done(Scene& scene, const Args& args) {
  // What `work` returns is dropped, so a command wrapped in this cannot report a failure: an image
  // that does not load leaves the scene running on. Commands which wait or can be broken off must
  // stand in the table without it.
  work(scene, args);
  return kSceneOk;
}

// Arguments are read signed while the effects take their times unsigned, so the conversion is kept
// in one place. `otherwise` differs by command: 1000 for backgrounds, 300 or 500 for sprites.
uint32_t timeOr(const Args& args, int i, int32_t otherwise) {
  return static_cast<uint32_t>(args.numberOr(i, otherwise));
}
// Index, page and group stand at other positions in each command, hence the three positions:
// SpriteFilter has them at 0, 4 and 5, SpriteLowest at 0, 1 and 2. SetSprite and SpriteCross,
// which give a sprite its image, build their ids themselves and so skip this check.
SpriteId spriteAt(Scene& scene, const Args& args, int index, int page, int group) {
  const SpriteId id{.index = args.number(index), .page = args.byte(page), .group = args.number(group)};
  // Only a warning: the id is returned all the same, and the operation that follows is still
  // called with it.
  if (!scene.layers.sprite(id))
    logWarning("there is no person " + std::to_string(id.index) + " in group " + std::to_string(id.group));
  return id;
}
// The number in the script is the enumerator's own value, so renumbering SpriteDepth would change
// what existing scripts mean.
SpriteDepth depthAt(const Args& args, int i) { return static_cast<SpriteDepth>(args.byte(i)); }

// --- Backgrounds.

void SetBgImage(Scene& s, const Args& a) { s.layers.SetBackgroundImage(a.text(0), a.byte(1)); }
// A colour is taken as the raw word of the argument, not through number(), as its bits are no
// signed amount.
void SetBgColor(Scene& s, const Args& a) { s.layers.SetBackgroundColor(a.at(0).value, a.byte(1)); }
void SetBgColorValue(Scene& s, const Args& a) { s.layers.SetBackgroundColorValue(a.at(0).value, a.byte(1)); }
// Four values of the filter, then the page; prepareImage fills the same call with 1 at the end for
// the next page.
void BgFilter(Scene& s, const Args& a) {
  s.layers.ApplyBackgroundFilter(a.byte(0), a.byte(1), a.byte(2), a.byte(3), a.byte(4));
}
void BgBlur(Scene& s, const Args& a) { s.layers.BlurBackground(a.byte(0), a.byte(1)); }
void SetBgPosition(Scene& s, const Args& a) { s.layers.SetBackgroundPosition(a.number(0), a.number(1), a.byte(2)); }
// The second argument picks a group from the table: 0 gives 7, 1 gives 6, 2 gives 4, and 3 or more
// gives 0. The bound must stay equal to the table's length.
void BgOverlay(Scene& s, const Args& a) {
  constexpr int kGroups[] = {7, 6, 4};
  s.layers.SetBackgroundOverlay(true, a.byte(0), a.at(1).value < 3 ? kGroups[a.at(1).value] : 0, a.flag(2));
}
// Takes no group from the script: the 7 and the false only fill the call. The first argument is
// passed at the same position as in BgOverlay, so the same number there addresses the same
// overlay.
void BgOverlayOff(Scene& s, const Args& a) { s.layers.SetBackgroundOverlay(false, a.byte(0), 7, false); }
void SetBgViewRect(Scene& s, const Args& a) {
  s.layers.SetBackgroundViewRect(a.number(0), a.number(1), a.number(2), a.number(3), a.byte(4));
}

// Without a centre of its own the zoom goes around the middle of the screen. The scale is handed
// on as text, so nothing here reads or checks it.
void BgZoomNow(Scene& s, const Args& a) {
  s.effects.ApplyBgZoomNow(a.numberOr(1, kScreenMiddle.x), a.numberOr(2, kScreenMiddle.y), a.text(0), a.byte(3));
}
void BgRotNow(Scene& s, const Args& a) {
  s.effects.ApplyBgRotNow(a.number(0), a.text(1), a.number(2), a.number(3), a.byte(4));
}
// The script has the page last, the call has it first. The acceleration and the scale both go on
// as text, and it is easy to swap them: argument 0 is the scale, argument 4 the acceleration.
void BgZoom(Scene& s, const Args& a) {
  s.effects.StartBgZoom(a.byte(5), a.numberOr(1, kScreenMiddle.x), a.numberOr(2, kScreenMiddle.y), a.text(0), a.text(4),
                        timeOr(a, 3, 1000));
}
void BgRot(Scene& s, const Args& a) {
  s.effects.StartBgRot(a.byte(6), a.number(0), a.text(1), a.number(2), a.number(3), a.text(5), timeOr(a, 4, 1000));
}
// The page is argument 5 although one more follows it, so it cannot be found by counting from the
// end.
void BgPanime(Scene& s, const Args& a) {
  s.effects.StartBgPanime(a.byte(5), a.text(0), timeOr(a, 1, 1000), a.flag(2), a.flag(3), a.flag(4), a.number(6));
}
void BgPanimeNow(Scene& s, const Args& a) { s.effects.BgPanimeInstant(a.text(0), a.byte(1)); }

// The blurs share their arguments. The plain forms leave the background as it ends; the others draw into its image,
// which may be mirrored, and can be waited for. One of each takes another image, as its first argument.
BlurZoom blurZoomAt(const Args& a, int i) {
  // Takes six arguments from `i` on, so what follows begins at i + 6: the trail at 6 when the zoom
  // begins at 0, and at 7 when an image comes first and moves everything by one.
  return {.x = a.numberOr(i, kScreenMiddle.x),
          .y = a.numberOr(i + 1, kScreenMiddle.y),
          .fromScale = a.text(i + 2),
          .fromAngle = a.text(i + 3),
          .toScale = a.text(i + 4),
          .toAngle = a.text(i + 5)};
}
// Takes four arguments from `i` on, and the page follows them: BgBlurA has the trail at 6 to 9 and
// the page at 10. Handing over and skipping are fixed here, as the script has no arguments for
// them.
BlurTrail plainTrailAt(const Args& a, int i) {
  return {.duration = timeOr(a, i, 1000),
          .opacity = a.byte(i + 1),
          .acceleration = a.text(i + 2),
          .smooth = a.byte(i + 3),
          .handOver = true,
          .skippable = true};
}
// Reads from `i` to i + 9 but leaves out i + 7, because the page stands there, in the middle of
// the trail. Each caller reads it itself: BgBlurB begins at 6 and has its page at 13, BgBlurExC
// begins at 3 and has it at 10. When `i` changes, the page's position must change with it.
BlurTrail directTrailAt(const Args& a, int i, std::string_view image) {
  return {.duration = timeOr(a, i, 1000),
          .opacity = a.byte(i + 1),
          .acceleration = a.text(i + 2),
          .image = image,
          .mirrorX = a.flag(i + 3),
          .mirrorY = a.flag(i + 4),
          .direct = true,
          .smooth = a.byte(i + 5),
          .delay = a.at(i + 6).value,
          .wait = a.flag(i + 8),
          .skippable = a.flag(i + 9)};
}

// A blur may be waited for within the call that starts it, so its result goes through
// unlessUnwinding to the interpreter instead of being dropped by `done`.
int BgBlurA(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlur(a.byte(10), blurZoomAt(a, 0), plainTrailAt(a, 6)));
}
int BgBlurB(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlur(a.byte(13), blurZoomAt(a, 0), directTrailAt(a, 6, {})));
}
// The image as first argument moves all others by one against BgBlurB: the zoom to 1, the trail to
// 7, the page to 14.
int BgBlurC(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlur(a.byte(14), blurZoomAt(a, 1), directTrailAt(a, 7, a.text(0))));
}
// A text and a flag stand in place of the six arguments of the zoom, so the trail begins at 2
// already and the page is argument 6.
int BgBlurExA(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlurEx(a.byte(6), a.text(0), a.flag(1), plainTrailAt(a, 2)));
}
int BgBlurExB(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlurEx(a.byte(9), a.text(0), a.flag(1), directTrailAt(a, 2, {})));
}
int BgBlurExC(Scene& s, const Args& a) {
  return unlessUnwinding(s.effects.StartBgBlurEx(a.byte(10), a.text(1), a.flag(2), directTrailAt(a, 3, a.text(0))));
}
void BgBlurNow(Scene& s, const Args& a) {
  s.effects.ApplyBgBlurNow(a.byte(4), a.numberOr(0, kScreenMiddle.x), a.numberOr(1, kScreenMiddle.y), a.text(2),
                           a.text(3));
}

// The interpreter is given two ways past the effect, to end it at once or to wait for it. The flag
// that goes with its choice is also passed to the wait, so both must read the same argument. The
// other waits with two such ways are built alike.
int WaitBgEffect(Scene& s, const Args& a) {
  return s.interpreter.FinishOrWait(
      a.flag(1), [&] { s.effects.StopBgEffect(a.flag(0)); },
      [&] { return s.effects.WaitBgEffect(a.flag(0), a.flag(1)); });
}
void StopBgEffect(Scene& s, const Args& a) { s.effects.StopBgEffect(a.flag(0)); }

// One call serves both effects. The page is argument 4, with further numbers behind it.
void BgHazeRast(Scene& s, const Args& a) {
  s.effects.StartBgHazeOrRast(a.byte(4), a.number(0), a.number(1), a.number(2), a.number(3), a.number(5), a.number(6),
                              a.number(7), a.flag(8));
}
void BgLoop(Scene& s, const Args& a) { s.effects.StartBgLoop(a.byte(3), a.byte(0), a.number(1), a.number(2)); }
void BgCross(Scene& s, const Args& a) {
  s.effects.StartBgCross(a.numberOr(0, 2000), a.number(1), a.byte(2), a.byte(3));
}

void BgAnime(Scene& s, const Args& a) { s.layers.StartBgAnime(a.text(0), a.number(1), 0, a.byte(2)); }
void BgMovie(Scene& s, const Args& a) { s.layers.StartBgMovie(a.text(0), a.byte(1), a.flag(2)); }
// Stopping is a start without a file name, on the page given.
void BgAnimeStop(Scene& s, const Args& a) { s.layers.StartBgAnime({}, 0, 0, a.byte(0)); }
void BgAnimeStep(Scene& s, const Args& a) {
  // This comes before the record is read, so that the record is that of the page as the finished
  // transition leaves it.
  s.transitions.FinishScreenTransition();
  const BackgroundRecord& own = s.layers.record(a.byte(0));
  // A group of -1 marks a movie in the record, as there is no other field for it here.
  const bool isMovie = own.animationGroup == -1;
  // An animation that already plays is left alone, but a movie is told to play even when
  // `animationPlays` is set.
  if (own.animationPlays && !isMovie) return;  // it has the picture's place already, also when it has ended
  s.layers.BgAnimeControl(a.byte(0), BgAnimeEffect::kPlay);
}
// Despite its name this does not freeze the picture: it tells the animation to leave its loop.
void BgAnimeHold(Scene& s, const Args& a) { s.layers.BgAnimeControl(a.byte(0), BgAnimeEffect::kLeaveLoop); }
int WaitBgAnime(Scene& s, const Args& a) { return unlessUnwinding(s.layers.WaitBgAnime(a.byte(0))); }
// Unlike WaitBgAnime this one can be cut short: the first way finishes the animation at once, the
// second waits with the skip flag from the script.
int WaitBgAnimeSkip(Scene& s, const Args& a) {
  return s.interpreter.FinishOrWait(
      a.flag(1), [&] { s.layers.FinishBgAnime(a.byte(0)); },
      [&] { return s.layers.WaitBgAnimeOrSkip(a.byte(0), a.flag(1)); });
}

// --- Effects of the screen.

void Noise(Scene& s, const Args& a) { s.effects.StartNoise(a.byte(0), a.byte(1), a.flag(2), a.flag(3)); }
void SpMovie(Scene& s, const Args& a) {
  s.effects.StartSpMovie(a.text(0), a.number(1), a.byte(2), a.flag(3), a.number(4), a.number(5), a.number(6));
}
void SpParts(Scene& s, const Args& a) {
  s.effects.StartSpParts(a.text(0), a.number(1), a.byte(2), a.number(3), a.flag(4), a.flag(5), a.flag(6));
}
void Weather(Scene& s, const Args& a) {
  s.effects.StartWeather(a.byte(0), a.number(1), a.number(2), a.flag(3), a.text(4), a.flag(5), a.flag(6));
}
void EffectSlotControl(Scene& s, const Args& a) { s.effects.ControlScreenEffectSlot(a.byte(0), a.flag(1), a.flag(2)); }
void StopEffectSlot(Scene& s, const Args& a) { s.effects.StopScreenEffectSlot(a.byte(0), a.flag(1)); }
int WaitEffectSlot(Scene& s, const Args& a) {
  // The slot is compared as the raw word, before it is turned into an int. A number that is no
  // slot has nothing to wait for, so the command succeeds at once and neither way below sees it.
  const Word slot = a.at(0).value;
  if (slot >= kScreenEffects) return kSceneOk;
  // Ending the effect here always passes true, while StopEffectSlot leaves that flag to the
  // script.
  return s.interpreter.FinishOrWait(
      a.flag(1), [&] { s.effects.StopScreenEffectSlot(static_cast<int>(slot), true); },
      [&] { return s.effects.WaitScreenEffectSlot(static_cast<int>(slot), a.flag(1)); });
}

// --- Sprites.

void SpriteFlag(Scene& s, const Args& a) { s.state.run.autoTint = a.flag(0); }
// This and the next one only note a value in the state of the run. No layer is called, so neither
// command touches sprites itself.
void SpriteValueA(Scene& s, const Args& a) { s.state.run.colorFilterMode = a.byte(0); }
void SpriteValueB(Scene& s, const Args& a) { s.state.run.spriteDepthMode = a.byte(0); }

// A place of its own has the sprite at index 1 to the left and at 2 to the right.
int placeOr(int32_t place, const SpriteId& id) {
  // Zero and above is a place chosen by the script; below zero the index decides. With -1, index 1
  // gets preset 1, index 2 gets preset 2, and index 0 or 5 gets preset 0.
  if (place >= 0) return place;
  return id.index > 0 && id.index < 3 ? id.index : 0;
}

void SetSprite(Scene& s, const Args& a) {
  // The page is always the shown one, so the script has no argument for it; SpriteCross does the
  // same for the next page.
  const SpriteId id{.index = a.number(0), .page = 0, .group = a.number(5)};
  s.layers.SetSpriteImage(id, a.text(1), depthAt(a, 4));
  // The image is set first and the preset then applied to the sprite that has it. With an empty
  // name there is no picture to place, so the place is left as it is.
  if (!a.text(1).empty()) s.layers.PlaceSpriteAtPreset(id, placeOr(a.number(2), id), false);
}

void SpriteFilter(Scene& s, const Args& a) {
  s.layers.ApplySpriteFilter(spriteAt(s, a, 0, 4, 5), a.number(1), a.byte(2), a.byte(3));
}
void SpriteBlur(Scene& s, const Args& a) { s.layers.BlurSprite(spriteAt(s, a, 0, 2, 3), a.byte(1)); }
void SpritePreset(Scene& s, const Args& a) {
  s.layers.PlaceSpriteAtPreset(spriteAt(s, a, 0, 3, 4), a.number(1), a.byte(2));
}
void MoveSprite(Scene& s, const Args& a) { s.layers.MoveSprite(spriteAt(s, a, 0, 3, 4), a.number(1), a.number(2)); }
void SpriteLowest(Scene& s, const Args& a) { s.layers.SpriteToLowestDepth(spriteAt(s, a, 0, 1, 2), true); }
void SpriteHighest(Scene& s, const Args& a) { s.layers.SpriteToHighestDepth(spriteAt(s, a, 0, 1, 2), true); }
void ClearLayerPage(Scene& s, const Args& a) { s.layers.ClearLayerPage(a.number(0), a.number(1)); }
void ResetLayers(Scene& s, const Args&) { s.layers.ResetSceneLayers(); }
// The cache is asked by path, not by the name in the script, so the name is looked up first. A
// name for which no picture is found is passed over without a message.
void ReleaseImage(Scene& s, const Args& a) {
  if (const auto path = s.game.images.FindPicture(a.text(0))) s.game.images.CollectCache().Drop(*path);
}

void SpCfade(Scene& s, const Args& a) {
  s.effects.StartSpCfade(spriteAt(s, a, 0, 5, 6), a.text(1), a.number(2), timeOr(a, 3, 300), depthAt(a, 4));
}
// Two texts follow the index here, and page and group come last, at 7 and 8. The time is 500 when
// left out, against 300 in SpCfade.
void SpChange(Scene& s, const Args& a) {
  s.effects.StartSpChange(spriteAt(s, a, 0, 7, 8), a.text(1), a.text(2), a.byte(3), timeOr(a, 4, 500), depthAt(a, 5),
                          a.byte(6));
}
void SpPanime(Scene& s, const Args& a) {
  s.effects.StartSpPanime(spriteAt(s, a, 0, 3, 4), a.text(1), timeOr(a, 2, 500), a.flag(5));
}
void SpPanimeNow(Scene& s, const Args& a) { s.effects.ApplySpPanimeNow(spriteAt(s, a, 0, 2, 3), a.text(1)); }
void SpPartsFile(Scene& s, const Args& a) {
  s.effects.StartSpPartsFromFile(spriteAt(s, a, 0, 3, 4), a.number(1), a.flag(2));
}
int WaitSpriteEffect(Scene& s, const Args& a) {
  // The id is made once, outside both ways, so that they mean the same sprite and a missing one is
  // logged once.
  const SpriteId id = spriteAt(s, a, 0, 1, 2);
  return s.interpreter.FinishOrWait(
      a.flag(3), [&] { s.effects.StopSpriteEffect(id, true); },
      [&] { return s.effects.WaitSpriteEffect(id, a.flag(3)); });
}
// Here the script decides about the last flag, which the wait above sets to true when it ends the
// effect.
void StopSpriteEffect(Scene& s, const Args& a) { s.effects.StopSpriteEffect(spriteAt(s, a, 0, 1, 2), a.flag(3)); }

// --- Transitions.

int WaitTransition(Scene& s, const Args& a) {
  return s.interpreter.FinishOrWait(
      a.flag(0), [&] { s.transitions.FinishScreenTransition(); },
      [&] { return s.transitions.WaitScreenTransition(a.flag(0)); });
}
void FinishTransition(Scene& s, const Args&) { s.transitions.FinishScreenTransition(); }

// The setting is stored before the rule image is forgotten. If that image were kept, the next
// transition could still use it as it was mirrored before. RuleFlipV needs the same two steps.
void RuleFlipH(Scene& s, const Args& a) {
  s.state.run.mirrorRuleX = a.flag(0);
  s.transitions.ForgetRuleImage();
}
void RuleFlipV(Scene& s, const Args& a) {
  s.state.run.mirrorRuleY = a.flag(0);
  s.transitions.ForgetRuleImage();
}

// The times of these plain transitions are taken as the raw word, without a value for one that is
// left out; SpriteCross and LayersCross fall back to 300.
void Cross(Scene& s, const Args& a) { s.transitions.StartCrossTransition(a.at(0).value); }
void Rule(Scene& s, const Args& a) { s.transitions.StartRuleTransition(a.number(0), a.at(1).value, a.number(2)); }
void Trans(Scene& s, const Args& a) { s.transitions.StartTransTransition(a.number(0), a.at(1).value, a.byte(2)); }
void NamedTransition(Scene& s, const Args& a) {
  s.transitions.StartNamedTransition(a.number(0), a.at(1).value, {a.number(2), a.number(3), a.number(4)});
}
void Scroll(Scene& s, const Args& a) {
  s.transitions.StartScrollTransition(a.at(0).value, a.byte(1), a.byte(2), a.text(3));
}
void Ripple(Scene& s, const Args& a) {
  s.transitions.StartRippleTransition(a.at(0).value, a.text(1), {a.number(2), a.number(3)}, a.number(4), a.number(5),
                                      a.text(6));
}

template <uint32_t color>
void crossToColor(Scene& s, const Args& a) {
  // The next page must be complete before the transition begins: first its colour, then its layers
  // emptied, where -1 stands for all groups. The colour is a template parameter so that `done` can
  // take each variant as a plain function.
  s.layers.SetBackgroundColor(color, 1);
  s.layers.ClearLayerPage(1, -1);
  s.transitions.StartCrossTransition(a.at(0).value);
}

// The image with a filter, whose arguments begin at `filter`, alone on the next page. False when it cannot be loaded.
bool prepareImage(Scene& s, const Args& a, int filter) {
  // Anything but 0 means that the image did not load. Leaving here keeps the layers of the next
  // page as they are, and the callers start no transition, so the shown page stays.
  if (s.layers.SetBackgroundImage(a.text(0), 1) != 0) return false;
  // Four arguments from `filter` on: with 2, as in CrossToImage, these are 2 to 5, and with 4 they
  // are 4 to 7. The last 1 is the next page, the same one that the image went to.
  s.layers.ApplyBackgroundFilter(a.byte(filter), a.byte(filter + 1), a.byte(filter + 2), a.byte(filter + 3), 1);
  s.layers.ClearLayerPage(1, -1);
  return true;
}
void CrossToImage(Scene& s, const Args& a) {
  if (prepareImage(s, a, 2)) s.transitions.StartCrossTransition(a.at(1).value);
}
// The transition's own arguments stand between the image and the filter, at 1 to 3, so the filter
// begins at 4. The crossfade has only its time there, and its filter begins at 2.
void RuleToImage(Scene& s, const Args& a) {
  if (prepareImage(s, a, 4)) s.transitions.StartRuleTransition(a.number(1), a.at(2).value, a.number(3));
}
void TransToImage(Scene& s, const Args& a) {
  if (prepareImage(s, a, 4)) s.transitions.StartTransTransition(a.number(1), a.at(2).value, a.byte(3));
}

void SpriteCross(Scene& s, const Args& a) {
  // The layers are reset before anything is put on the next page; a later reset could take the new
  // sprite away again.
  s.layers.ResetSceneLayers();
  const SpriteId id{.index = a.number(0), .page = 1, .group = a.number(5)};
  // Without its image the sprite is neither placed nor faded in, but the reset above has been done
  // by then.
  if (s.layers.SetSpriteImage(id, a.text(1), depthAt(a, 4)) != 0) return;
  if (!a.text(1).empty()) s.layers.PlaceSpriteAtPreset(id, placeOr(a.number(2), id), false);
  s.transitions.StartCrossTransition(timeOr(a, 3, 300));
}
void LayersCross(Scene& s, const Args& a) {
  s.layers.ResetSceneLayers();
  // Only the group in argument 3 is emptied on the next page, where -1 takes all of them.
  s.layers.ClearLayerPage(1, a.number(3));
  // A rule number below 0 asks for a plain crossfade, and argument 2 is then not used. With -1 and
  // no time given, the pages fade over 300; with 5 it is rule transition 5 over the same time.
  if (a.number(1) >= 0)
    s.transitions.StartRuleTransition(a.number(1), timeOr(a, 0, 300), a.number(2));
  else
    s.transitions.StartCrossTransition(timeOr(a, 0, 300));
}

// --- Shaking. The second form of both has the number of cycles as its third argument.

void quakeTransition(Scene& s, const Args& a, int32_t cycles, int i) {
  // `i` is where the arguments shared by both forms go on after the first two: 2 without a number
  // of cycles, 3 with one, as that stands at 2. So the text is argument 3 or 4, and the flags are
  // 4 and 5 or 5 and 6.
  s.transitions.StartQuakeTransition(cycles, a.number(0), a.number(1), a.at(i).value, a.text(i + 1), a.flag(i + 2),
                                     a.flag(i + 3), false);
}
void QuakeTransition(Scene& s, const Args& a) { quakeTransition(s, a, 0, 2); }
void QuakeTransitionAt(Scene& s, const Args& a) { quakeTransition(s, a, a.number(2), 3); }

void quake(Scene& s, const Args& a, int32_t cycles, int i) {
  // The same shift as for the transition, with one more flag and the page at i + 5: argument 7 in
  // Quake, 8 in QuakeAt. The form without cycles passes 0 for them.
  s.effects.StartQuake(cycles, a.number(0), a.number(1), a.number(i), a.text(i + 1), a.flag(i + 2), a.flag(i + 3),
                       a.flag(i + 4), a.byte(i + 5), false);
}
void Quake(Scene& s, const Args& a) { quake(s, a, 0, 2); }
void QuakeAt(Scene& s, const Args& a) { quake(s, a, a.number(2), 3); }
// The first flag picks which effect is meant and goes to both ways alike; StopQuake reads it from
// the same position, so a wait and a stop with equal flags concern the same one.
int WaitQuake(Scene& s, const Args& a) {
  return s.interpreter.FinishOrWait(
      a.flag(1), [&] { s.effects.StopLayerEffect(a.flag(0)); },
      [&] { return s.effects.WaitLayerEffect(a.flag(0), a.flag(1)); });
}
void StopQuake(Scene& s, const Args& a) { s.effects.StopLayerEffect(a.flag(0)); }

}  // namespace

// Functions that return nothing go through `done`, which gives them the common signature; those
// with a result stand bare. Wrapping one of the latter would still compile, but its result would
// be lost and the script would not learn how the wait ended. A new command needs its entry here,
// or the table does not offer it.
SceneFamily pictureOperations() {
  return {
      {"SetBgImage", done<SetBgImage>},
      {"SetBgColor", done<SetBgColor>},
      {"SetBgColorValue", done<SetBgColorValue>},
      {"BgFilter", done<BgFilter>},
      {"BgBlur", done<BgBlur>},
      {"SetBgPosition", done<SetBgPosition>},
      {"BgOverlay", done<BgOverlay>},
      {"BgOverlayOff", done<BgOverlayOff>},
      {"SetBgViewRect", done<SetBgViewRect>},
      {"BgZoomNow", done<BgZoomNow>},
      {"BgRotNow", done<BgRotNow>},
      {"BgZoom", done<BgZoom>},
      {"BgRot", done<BgRot>},
      {"BgPanime", done<BgPanime>},
      {"BgPanimeNow", done<BgPanimeNow>},
      {"BgBlurA", BgBlurA},
      {"BgBlurExA", BgBlurExA},
      {"BgBlurB", BgBlurB},
      {"BgBlurC", BgBlurC},
      {"BgBlurExB", BgBlurExB},
      {"BgBlurExC", BgBlurExC},
      {"BgBlurNow", done<BgBlurNow>},
      {"WaitBgEffect", WaitBgEffect},
      {"StopBgEffect", done<StopBgEffect>},
      {"Noise", done<Noise>},
      {"BgHazeRast", done<BgHazeRast>},
      {"BgLoop", done<BgLoop>},
      {"SpMovie", done<SpMovie>},
      {"SpParts", done<SpParts>},
      {"BgCross", done<BgCross>},
      {"Weather", done<Weather>},
      {"EffectSlotControl", done<EffectSlotControl>},
      {"StopEffectSlot", done<StopEffectSlot>},
      {"WaitEffectSlot", WaitEffectSlot},
      {"BgAnime", done<BgAnime>},
      {"BgMovie", done<BgMovie>},
      {"BgAnimeStop", done<BgAnimeStop>},
      {"BgAnimeStep", done<BgAnimeStep>},
      {"WaitBgAnime", WaitBgAnime},
      {"BgAnimeHold", done<BgAnimeHold>},
      {"WaitBgAnimeSkip", WaitBgAnimeSkip},
      {"SpriteFlag", done<SpriteFlag>},
      {"SpriteValueA", done<SpriteValueA>},
      {"SetSprite", done<SetSprite>},
      {"SpriteFilter", done<SpriteFilter>},
      {"SpriteBlur", done<SpriteBlur>},
      {"SpritePreset", done<SpritePreset>},
      {"MoveSprite", done<MoveSprite>},
      {"SpriteLowest", done<SpriteLowest>},
      {"SpriteHighest", done<SpriteHighest>},
      {"ClearLayerPage", done<ClearLayerPage>},
      {"SpCfade", done<SpCfade>},
      {"SpPanime", done<SpPanime>},
      {"SpPanimeNow", done<SpPanimeNow>},
      {"SpChange", done<SpChange>},
      {"SpPartsFile", done<SpPartsFile>},
      {"WaitSpriteEffect", WaitSpriteEffect},
      {"StopSpriteEffect", done<StopSpriteEffect>},
      {"SpriteValueB", done<SpriteValueB>},
      {"ReleaseImage", done<ReleaseImage>},
      {"RuleFlipH", done<RuleFlipH>},
      {"RuleFlipV", done<RuleFlipV>},
      {"ResetLayers", done<ResetLayers>},
      {"WaitTransition", WaitTransition},
      {"FinishTransition", done<FinishTransition>},
      {"Cross", done<Cross>},
      {"Rule", done<Rule>},
      {"Trans", done<Trans>},
      {"NamedTransition", done<NamedTransition>},
      {"Scroll", done<Scroll>},
      {"Ripple", done<Ripple>},
      {"CrossToBlack", done<crossToColor<0>>},
      {"CrossToWhite", done<crossToColor<0xFFFFFF>>},
      {"CrossToImage", done<CrossToImage>},
      {"RuleToImage", done<RuleToImage>},
      {"TransToImage", done<TransToImage>},
      {"SpriteCross", done<SpriteCross>},
      {"LayersCross", done<LayersCross>},
      {"QuakeTransition", done<QuakeTransition>},
      {"QuakeTransitionAt", done<QuakeTransitionAt>},
      {"Quake", done<Quake>},
      {"QuakeAt", done<QuakeAt>},
      {"WaitQuake", WaitQuake},
      {"StopQuake", done<StopQuake>},
  };
}

}  // namespace vn
