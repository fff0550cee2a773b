// The backgrounds of SceneLayers: pictures, their filters, which part of them is seen, and animations.
#include <algorithm>
#include <charconv>

#include "base/param_reader.h"
#include "base/text.h"
#include "effects/layer/bg_anime_effect.h"
#include "objects/compositor/stage_canvas.h"
#include "objects/widgets/image_set_data.h"
#include "platform/log.h"
#include "resources/paths.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/layer_pictures.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

// --- Which backgrounds tint the sprites.

// Lines of numbers, with a line of a name and a letter's number before each letter's:
//   // comment
//   [evening] 1
//   12
//   *        the line above once more: a letter that is followed by itself holds all numbers
int SceneLayers::LoadBgTable(std::string_view name) {
  classTable_.clear();
  MemoryBlock file;
  if (scene_.game.files.LoadFile(name, heapBlocks(), file) != 0) return 1;
  const auto fail = [&](int code) {
    logWarning(std::string(name) + " is no table of backgrounds: error " + std::to_string(code));
    return code;
  };
  std::vector<int32_t> table;
  std::string_view text = file.text();
  while (!text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
    if (line.empty() || line.starts_with("//")) continue;
    ParamReader reader(line);
    int32_t value = 0;
    if (line[0] == '[') {
      reader.SkipToken();
      reader.ReadInt(value);
      if (value == 0) return fail(3);
      value = -value;
    } else if (line[0] == '*') {
      if (table.empty()) return fail(4);
      if (table.back() > 0) return fail(5);
      value = table.back();
    } else {
      reader.ReadInt(value);
    }
    table.push_back(value);
  }
  if (table.empty()) return fail(2);
  classTable_ = std::move(table);
  return 0;
}

// "BG012B" belongs to letter B when the table lists 12 there, or has the letter twice in a row.
int SceneLayers::classOf(std::string_view imageName) const {
  const std::string file = toUpper(GetFileNamePart(imageName, false));
  if (!file.starts_with("BG")) return 0;
  const char* end = file.data() + file.size();
  int32_t number = 0;
  const auto digits = std::from_chars(file.data() + 2, end, number);
  if (digits.ec != std::errc() || digits.ptr == end) return 0;
  const int letter = *digits.ptr - 'A' + 1;
  if (letter < 1 || letter > 3) return 0;
  int section = 0;
  for (size_t i = 0; i < classTable_.size() && classTable_[i] != 0; ++i) {
    const int32_t value = classTable_[i];
    const bool holds = value > 0 ? section == letter && value == number : i > 0 && classTable_[i - 1] == -letter;
    if (holds) return letter == 1 ? 1 : 2;
    if (value < 0) section = -value;
  }
  return 0;
}

// --- Pictures and colours.

// What a new picture or colour does not take over from the old one.
void SceneLayers::clearLook(int page) {
  endOverlay(page);
  BackgroundRecord& own = record(page);
  own.filterClass = 0;
  own.color = 0;
  own.animationPlays = 0;  // it is hidden
  own.appliedFilter = own.mirroredX = own.mirroredY = own.banded = own.blurLevel = own.blurredFirst = 0;
  RecordPlace(page, {});
}

int SceneLayers::SetBackgroundImage(std::string_view name, int page) {
  scene_.effects.StopLayerEffects(page);
  BackgroundRecord& own = record(page);
  const bool plain = !own.overlayMask && !own.appliedFilter && !own.mirroredX && !own.mirroredY && !own.banded &&
                     !own.blurLevel && own.view.place == Point() && own.view.onlyMoved();
  if (!name.empty() && plain && background(page).image && !background(page).drawnOn &&
      compareIgnoringCase(own.imageName.view(), name) == 0) {
    return 0;
  }
  own.imageName = name;
  clearLook(page);
  own.filterClass = classOf(own.imageName.view());
  const int code = LoadBackgroundImage(page);
  const int filter = scene_.state.run.colorFilterMode;
  if (code == 0 && filter != 0) ApplyBackgroundFilter(filter, false, false, false, page);
  return code;
}

int SceneLayers::LoadBackgroundImage(int page) {
  const std::string_view name = record(page).imageName.view();
  std::shared_ptr<DibSurface> image;
  int code = 0;
  if (!name.empty()) {
    image = std::make_shared<DibSurface>();
    code = image->LoadImage(scene_.game.images, name, kPlainSurface) ? 1 : 0;
    if (code != 0) image.reset();
  }
  if (DrawStage* shown = stage(page)) {
    shown->setBackgroundColor(record(page).color);  // beside the picture
    showBackground(*shown, image.get(), {});
  }
  background(page).image = std::move(image);
  background(page).drawnOn = false;
  return code;
}

void SceneLayers::SetBackgroundColor(uint32_t color, int page) {
  scene_.effects.StopLayerEffects(page);
  BackgroundRecord& own = record(page);
  own.imageName = "";
  clearLook(page);
  own.color = color;
  background(page).image.reset();
  if (DrawStage* shown = stage(page)) shown->SetBackgroundColorValue(color, true);
}

void SceneLayers::SetBackgroundColorValue(uint32_t color, int page) {
  scene_.transitions.FinishScreenTransition();
  record(page).color = color;
  if (DrawStage* shown = stage(page)) shown->setBackgroundColor(color);
}

// --- Changes of the picture itself, which the other page may share.

int SceneLayers::ApplyBackgroundFilter(int mode, bool mirrorX, bool mirrorY, bool band, int page) {
  scene_.effects.StopLayerEffects(page);
  BackgroundRecord& own = record(page);
  std::shared_ptr<DibSurface>& image = background(page).image;
  if (!image) return 1;
  if (!filterAllowed(own.appliedFilter, mode)) return 2;
  makeOwn(image);
  if (mode != 0) {
    own.appliedFilter = own.appliedFilter ? 0 : static_cast<uint8_t>(mode);
    if (changesBackgrounds(mode)) applyColorFilter(*image, mode);
  }
  mirrorImage(*image, mirrorX, own.mirroredX, mirrorY, own.mirroredY);
  if (band) own.banded = 1;
  if (own.banded) drawBands(*image);  // black, whatever the filter
  ShowView(page);
  return 0;
}

int SceneLayers::BlurBackground(int radius, int page) {
  scene_.effects.StopLayerEffects(page);
  BackgroundRecord& own = record(page);
  std::shared_ptr<DibSurface>& image = background(page).image;
  if (!image) return 1;
  if (own.banded || own.blurLevel) return 2;
  makeOwn(image);
  own.blurLevel = blurImage(*image, radius);
  own.blurredFirst = own.appliedFilter == 0;
  ShowView(page);
  return 0;
}

// --- What is seen of the picture.

namespace {

// A part of the background, stretched over the whole page.
bool showPart(DrawStage& stage, const Rect& part) {
  const Rect page = stage.target() ? stage.target()->GetFullRect() : Rect();
  stage.setBackgroundOffset({});
  return stage.PrepareBackground(0, 0, page.right, page.bottom, &part) || stage.backgroundCopy();
}

}  // namespace

void SceneLayers::RecordPart(int page, const Rect& part) {
  RecordPlace(page, {});
  record(page).view.part = part;
}

void SceneLayers::RecordPlace(int page, Point at, int32_t angle, double scale) {
  RecordedView& view = record(page).view;
  view.place = at;
  view.part.left = -1;
  view.angle = angle;
  view.scale = static_cast<float>(scale);
}

void SceneLayers::ShowView(int page) {
  DrawStage* shown = stage(page);
  const BackgroundLayer& layer = background(page);
  const BackgroundRecord& own = record(page);
  const auto& [place, part, scale, angle] = own.view;
  if (!shown || (own.overlayMask && own.view == layer.viewBefore)) return;  // it shows that already
  const Point at = own.view.onlyMoved() ? place : Point();
  if (DibSurface* image = own.overlayMask ? layer.baked.get() : layer.image.get()) {
    showBackground(*shown, image, at);
  } else if (DibSurface* frame = shown->backgroundImage()) {  // of an animation, which turns about its own middle
    shown->SetBackgroundImage(frame, at.x, at.y, true);
  } else {
    return;
  }
  if (part.left != -1) {
    showPart(*shown, part);
  } else if (scale != 0) {
    shown->SetBackgroundZoom(place.x, place.y, angle, scaleOf(scale));
  }
}

void SceneLayers::SetBackgroundPosition(int32_t x, int32_t y, int page) {
  scene_.effects.StopLayerEffects(page);
  RecordPlace(page, {x, y});
  DrawStage* shown = stage(page);
  if (!shown || (shown->backgroundOffset() == Point{x, y} && !shown->backgroundCopy())) return;
  shown->ReleaseBackgroundCopy();
  shown->setBackgroundOffset({x, y});
  shown->InvalidateAll();
}

int SceneLayers::SetBackgroundViewRect(int32_t x, int32_t y, int32_t width, int32_t height, int page) {
  scene_.effects.StopLayerEffects(page);
  if (width < 1 || height < 1) return 1;
  const Rect part = Rect::at(x, y, width, height);
  RecordPlace(page, {});
  DrawStage* shown = stage(page);
  if (!shown || !shown->backgroundImage()) return 1;
  RecordPart(page, part);
  return showPart(*shown, part) ? 0 : 1;
}

// Sprites that are baked into the background move with it. They stay hidden until it gives them back.
int SceneLayers::SetBackgroundOverlay(bool on, int page, int groupMask, bool withSecond) {
  constexpr int kAllGroups = 7;
  scene_.effects.StopLayerEffects(page);
  BackgroundRecord& own = record(page);
  BackgroundLayer& layer = background(page);
  DrawStage* shown = stage(page);
  if (on == (own.overlayMask != 0) || !shown || !shown->target()) return 1;
  if (!on) {
    endOverlay(page);
    // A picture that has only moved stays where it is.
    if (!own.view.onlyMoved() || !layer.viewBefore.onlyMoved()) own.view = layer.viewBefore;
    ShowView(page);
    return 0;
  }
  groupMask &= kAllGroups;
  auto baked = std::make_unique<DibSurface>();
  if (baked->Create(shown->target()->GetWidth(), shown->target()->GetHeight(), 32, kPlainSurface)) return 1;
  FinishBgAnime(page);
  bakeInto(*baked, page, groupMask, withSecond);
  setVisible(page, groupMask, false);
  shown->hideSecond = withSecond;
  layer.imageBefore = shown->backgroundImage();
  shown->SetBackgroundImage(baked.get(), 0, 0, true);
  layer.baked = std::move(baked);
  layer.viewBefore = own.view;
  own.overlayMask = static_cast<uint8_t>(groupMask | own.kSet | (withSecond ? own.kWithSecond : 0));
  return 0;
}

// The background with the sprites of those groups alone: whoever leaves or changes has done so, and what else moves on
// the page, such as rain, goes on over it.
void SceneLayers::bakeInto(DibSurface& picture, int page, int groupMask, bool withSecond) {
  std::vector<const DrawNode*> stay;
  for (const SpriteSlot& slot : spritesOf(page, groupMask)) {
    if (slot.record->loop == kNoLoop) scene_.effects.StopEffect(slot.entry->effect);
    stay.push_back(slot.entry->sprite.get());
  }
  DrawStage& shown = *stage(page);
  std::vector<DrawNode*> hidden;
  for (const DrawListEntry& entry : shown.mainList.entries()) {
    const bool stays = std::find(stay.begin(), stay.end(), entry.node) != stay.end();
    if (!stays && entry.node->IsVisible()) hidden.push_back(entry.node);
  }
  for (DrawNode* node : hidden) node->SetVisible(false);
  shown.ShakeBackground({}, false);  // as long as it takes
  constexpr uint8_t kAllNodes = 0;
  shown.ComposeInto(&picture, kAllNodes, 0, withSecond);
  for (DrawNode* node : hidden) node->SetVisible(true);
}

void SceneLayers::endOverlay(int page) {
  BackgroundRecord& own = record(page);
  if (!own.overlayMask) return;
  setVisible(page, own.overlayMask, true);
  own.overlayMask = 0;
  background(page).baked.reset();
  DrawStage* shown = stage(page);
  if (!shown) return;
  shown->hideSecond = false;
  shown->SetBackgroundImage(background(page).imageBefore.get(), 0, 0, true);
}

// --- Animations, which take the place of the picture.

int SceneLayers::StartBgAnime(std::string_view name, int32_t group, int32_t frame, int page) {
  BackgroundRecord& own = record(page);
  stopAnimation(name, page);
  if (name.empty()) return 0;
  group = std::max(group, 0);
  own.animationGroup = group;  // also of one that is missing now: a save has its name
  own.animationFrame = frame;
  auto data = std::make_shared<ImageSetData>();
  if (data->Load(scene_.game.files, name) != 0) return 1;
  const int code = scene_.effects.StartEffect(background(page).animation, "bg_anime", page,
                                              {data.get(), "ANIME", group, frame, 0, 0}, data);
  return code ? 2 : 0;
}

void SceneLayers::copyAnimation() {
  const EffectSlot shown = background(0).animation;
  const BackgroundRecord& own = record(0);
  const bool isMovie = own.animationGroup == -1;
  if (!shown || isMovie || StartBgAnime(own.animationName.view(), own.animationGroup, own.animationFrame, 1)) return;
  LayerEffect& next = *background(1).animation;
  if (own.overlayMask && own.animationPlays)  // nobody sees the shown one itself
    next.Control(Args(scene_.game.world, {BgAnimeEffect::kPlay}));
  else
    next.TakeOver(*shown);
  record(1) = own;
  record(1).overlayMask = 0;
  ShowView(1);
}

int SceneLayers::StartBgMovie(std::string_view name, int parameter, int page) {
  stopAnimation(name, page);
  record(page).animationGroup = -1;
  record(page).animationFrame = parameter;
  if (name.empty()) return 0;
  return scene_.effects.StartEffect(background(page).animation, "bg_movie", page, {name, parameter & 0xFF, 0}) ? 2 : 0;
}

void SceneLayers::stopAnimation(std::string_view nextName, int page) {
  record(page).animationName = nextName;
  record(page).animationPlays = 0;
  scene_.effects.StopLayerEffects(page);
  scene_.effects.StopEffect(background(page).animation);
}

int SceneLayers::BgAnimeControl(int page, int operation, int32_t group, int32_t frame) {
  using enum BgAnimeEffect::Operation;
  constexpr int kLast = kLeaveLoop + 1;  // movies know one more
  scene_.transitions.FinishScreenTransition();
  if (operation < 0 || operation > kLast) return 1;
  const EffectSlot animation = background(page).animation;
  if (!animation) return 2;
  BackgroundRecord& own = record(page);
  if (operation == kPlay) SetBackgroundColor(0, page);
  const bool isMovie = own.animationGroup == -1;
  if (operation == kSelect || (!isMovie && (operation == kPause || operation == kStop))) {
    own.animationPlays = 0;
    if (!isMovie) group = std::max(group, 0);
  }
  const int code = animation->Control(Args(scene_.game.world, {operation, group, frame}));
  if (code == 0 && (operation == kPlay || operation == kResume)) own.animationPlays = 1;
  if (code == 0 && operation == kSelect && !isMovie) {
    own.animationGroup = group;
    own.animationFrame = frame;
  }
  return 0;
}

int SceneLayers::WaitBgAnime(int page) {
  using enum BgAnimeEffect::Question;
  scene_.transitions.FinishScreenTransition();
  const EffectSlot animation = background(page).animation;
  const auto ask = [&](int question) { return animation->Query(Args(scene_.game.world, {question})); };
  if (!animation || record(page).animationGroup == -1 || ask(kLoops)) return 0;
  if (ask(kNextMark) < 0 && ask(kNextGroupWithMark) < 0) return 0;
  return WaitBgAnimeOrSkip(page, false);
}

int SceneLayers::WaitBgAnimeOrSkip(int page, bool skippable) {
  using enum BgAnimeEffect::Question;
  scene_.transitions.FinishScreenTransition();
  const EffectSlot animation = background(page).animation;
  if (!animation) return 0;
  const auto ask = [&](int question) { return animation->Query(Args(scene_.game.world, {question})); };
  // A loop goes on until the player ends the wait, and who cannot do that does not wait for it.
  const bool endsInLoop = !skippable && record(page).animationGroup != -1;
  const auto over = [&] { return !animation || ask(kState) != BgAnimeEffect::kPlaying || (endsInLoop && ask(kLoops)); };
  const int result = scene_.run.WaitUntil(over, skippable);
  if (result != kWaitUnwinds) FinishBgAnime(page);
  return result;
}

// Saved games go on there.
void SceneLayers::FinishBgAnime(int page) {
  using enum BgAnimeEffect::Operation;
  scene_.transitions.FinishScreenTransition();
  const EffectSlot animation = background(page).animation;
  BackgroundRecord& own = record(page);
  if (!animation || !own.animationPlays) return;
  if (own.animationGroup != -1) {
    animation->Control(Args(scene_.game.world, {kFinish, &own.animationGroup, &own.animationFrame}));
    return;
  }
  own.animationPlays = 0;
  if (animation->Query(Args(scene_.game.world, {BgAnimeEffect::kState})) == BgAnimeEffect::kPlaying)
    animation->Control(Args(scene_.game.world, {kStop}));
}

}  // namespace vn
