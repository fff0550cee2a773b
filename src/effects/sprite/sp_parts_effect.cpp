/*
 * Shows a set of parts on one or two pages, as a text describes them. Start makes the pages, then
 * read lets the reader call open, which fills parts_, and setUp makes each part a scrolling loop,
 * a moving sprite or a still one. Update advances the parts and, where they are painted over the
 * background, composes the page's picture again. parts_[i] belongs to the reader's description i,
 * while sprites[i] and loops[i] belong to pages_[i]. Finish gives the pages their backgrounds
 * back.
 */
#include "effects/sprite/sp_parts_effect.h"

#include "base/number.h"
#include "display/images/library_operations.h"
#include "effects/sprite/sp_loop_effect.h"
#include "effects/sprite/sprite_walk.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/log.h"
#include "resources/file_object.h"
#include "resources/paths.h"
#include "words/args.h"

namespace vn {

// A page that shows parts. Those that are painted over its background stand on a stage that makes both one picture.
struct SpPartsEffect::Page {
  EffectBackground background;
  bool seen = true;
  std::unique_ptr<DrawStage> stage;  // null: they stand on the page
  DibSurface painted;
  Weak<DibSurface> original;

  DrawStage& home() const { return stage ? *stage : *background.stage(); }
  void Paint();
  void Restore();
};

struct SpPartsEffect::Part {
  // kEnded is reached from kMoves alone and is final: show no longer touches the sprites of such a
  // part, so they stay hidden.
  enum State : uint8_t { kEnded, kMoves, kStands, kScrolls };
  DibSurface picture;
  Sprite sprites[2];  // the second one copies the first
  SpriteWalk walk;
  std::unique_ptr<SpLoopEffect> loops[2];
  State state = kStands;
  bool seen = true;
};

struct SpPartsEffect::Look {
  Point offset;
  uint32_t priority;
  bool looped;
  double scale;
};

SpPartsEffect::SpPartsEffect(const EffectServices& services) : services_(services) {}
SpPartsEffect::~SpPartsEffect() { Finish(); }

DibSurface* SpPartsEffect::GetPicture(int32_t part) {
  return part >= 0 && static_cast<size_t>(part) < parts_.size() ? &parts_[part]->picture : nullptr;
}

bool SpPartsEffect::Uses(const Watched* object) const {
  return object && pages_.size() == 1 && object == pages_.front()->background.stage();
}

// --- The beginning.

int SpPartsEffect::Start(StageCanvas* canvas, const Args& args) {
  if (!canvas || !canvas->GetStage() || args.text(0).empty()) return 1;
  const bool painted = args.flag(8), both = args.flag(9);
  if (both && (!canvas->GetNextCanvas() || !canvas->GetNextCanvas()->GetStage())) return 2;
  canvas_ = canvas;
  for (StageCanvas* page : {canvas, both ? canvas->GetNextCanvas() : nullptr}) {
    if (!page) continue;
    auto own = std::make_unique<Page>();
    own->background = EffectBackground(page);
    // The page is not in pages_ yet, so the first one reads word 10 and the second one word 11.
    if (both) own->seen = args.flag(10 + static_cast<int>(pages_.size()));
    if (painted) own->stage = std::make_unique<DrawStage>();
    pages_.push_back(std::move(own));
  }
  const Look look{{args.number(1), args.number(2)}, args.word(3), args.flag(4), args.real(5)};
  // Written as a negation so that a scale that is not a number is refused like zero. After a
  // failure the pages and parts made so far stay until Finish.
  if (!(look.scale > 0) || read(args.text(0), look) != 0) return 3;
  drawsWhileIdle_ = args.flag(7);
  return 0;
}

int SpPartsEffect::read(std::string_view name, const Look& look) {
  FileObject file(services_.files);
  if (file.Load(name) != 0) {
    logWarning("there is no such description of parts: " + std::string(name));
    return 2;
  }
  std::string folder(name);
  // Pictures are looked for beside the text. Without a folder the name itself must not end up in
  // front of theirs.
  if (RemoveLastPathComponent(folder) == PathCut::kNothingToCut) folder.clear();
  PartsReader reader([&](const std::string& picture) { return open(folder + picture, look.scale); }, look.offset,
                     look.scale, look.looped);
  if (const int code = reader.Read(file)) {
    logWarning(std::string(name) + ", line " + std::to_string(reader.line) + ": " + PartsReader::Explain(code));
    return code;
  }
  uint32_t priority = look.priority;
  // Each part gets a priority one lower than the part before: from 100, three parts get 100, 99
  // and 98. This relies on open having added one part for each description, in the same order.
  for (size_t i = 0; i < parts_.size(); ++i) {
    if (const int code = setUp(*parts_[i], reader.parts[i], priority--, look)) return code;
  }
  return 0;
}

std::optional<PartPicture> SpPartsEffect::open(const std::string& name, double scale) {
  constexpr int32_t kLeast = 8, kMost = 8192;
  constexpr uint32_t kSmooth = 1;
  auto part = std::make_unique<Part>();
  DibSurface& picture = part->picture;
  if (scale == 1) {
    if (picture.LoadImage(services_.images, name, kPlainSurface) != 0) return {};
  } else {
    DibSurface whole;
    if (whole.LoadImage(services_.images, name, kPlainSurface) != 0) return {};
    // Each side is at least 8 pixels: 10 pixels at a scale of 0.5 would be 5 and become 8. The
    // upper limit is tested only for scaled pictures.
    const Size size{std::max(truncated(whole.GetWidth() * scale), kLeast),
                    std::max(truncated(whole.GetHeight() * scale), kLeast)};
    if (size.width > kMost || size.height > kMost) return {};
    if (picture.Create(size.width, size.height, 32, kPlainSurface) != 0) return {};
    ImageStretchBlt(picture, &whole, BlendMethod::kCopy, kSmooth, 255, false, &size, 0, 0, nullptr);
    picture.SetOffsetX(truncated(whole.GetOffsetX() * scale));
    picture.SetOffsetY(truncated(whole.GetOffsetY() * scale));
    picture.setHasAlpha(whole.hasAlpha());
  }
  // A part is added only when its picture is complete, so a failed load does not shift the numbers
  // of the parts.
  parts_.push_back(std::move(part));
  return PartPicture{{picture.GetOffsetX(), picture.GetOffsetY()}, {picture.GetWidth(), picture.GetHeight()}};
}

int SpPartsEffect::setUp(Part& part, PartDescription& description, uint32_t priority, const Look& look) {
  constexpr uint32_t kSegment = 1000;
  if (description.scrolls) {
    part.state = Part::kScrolls;
    for (size_t i = 0; i < pages_.size(); ++i) {
      part.loops[i] = std::make_unique<SpLoopEffect>(services_);
      if (part.loops[i]->Setup(pages_[i]->home(), &part.picture,
                               {.at = description.at,
                                .length = description.length,
                                .opacity = static_cast<uint8_t>(description.opacity),
                                .priority = priority,
                                .direction = {static_cast<uint8_t>(description.direction)},
                                .period = static_cast<uint32_t>(std::max(description.period, 0))}) != 0) {
        logWarning("a part cannot scroll in a window that is longer than its picture");
        return 3;
      }
    }
    show(part);
    return 0;
  }
  const PathKey first = description.keys.front();
  // Only points count: a part with a single point stands still, and commands among its keys are
  // not carried out.
  const bool moves = std::count_if(description.keys.begin(), description.keys.end(),
                                   [](const PathKey& key) { return key.kind == PathKey::kPoint; }) > 1;
  Sprite& sprite = part.sprites[0];
  sprite.SetImage(&part.picture, nullptr, first.x, first.y);
  sprite.SetDrawMode(1);
  sprite.SetOpacity(first.opacity);
  // Both sprites get the same priority, but the second has no picture yet; show notices that and
  // copies the first.
  for (size_t i = 0; i < pages_.size(); ++i) pages_[i]->home().mainList.Insert(&part.sprites[i], priority, 0);

  SpriteWalk& walk = part.walk;
  walk.sprite = &sprite;
  sprite.SetAnchor(description.anchor);
  if (first.zoom != 1 || first.angle != 0) sprite.SetRotation(stepsOfTurns(first.angle), first.zoom);
  if (moves) {
    part.state = Part::kMoves;
    // Prepare reads the zooms, turns, largest zoom, anchor and keys, so they are all set before
    // it.
    SplinePath& path = walk.way.path;
    path.zooms = description.zooms;
    path.turns = description.turns;
    path.largestZoom = description.largestZoom;
    path.startAnchor = description.anchor;
    path.SetKeys(std::move(description.keys), description.curved);
    walk.Prepare();
    walk.way.random = &services_.random;
    // The front lies one below the last part and the back at the first: from 100, five parts take
    // 100 to 96, which gives 95 and 100.
    walk.depths = {look.priority - static_cast<uint32_t>(parts_.size()), look.priority};
    walk.way.loops = look.looped;
    walk.way.Begin(kSegment);
  }
  show(part);
  return 0;
}

// --- The course.

void SpPartsEffect::show(Part& part) {
  for (size_t i = 0; i < pages_.size(); ++i) {
    const bool seen = part.seen && pages_[i]->seen;
    if (part.loops[i]) part.loops[i]->Show(seen);
    if (part.state == Part::kEnded || part.state == Part::kScrolls) continue;
    Sprite &first = part.sprites[0], &own = part.sprites[i];
    const bool same = own.GetDestRect() == first.GetDestRect() && own.GetOpacity() == first.GetOpacity();
    // A zoom or turn can change the picture while rectangle and opacity stay equal, so such parts
    // are copied each time. Visibility is set after the copy because it can differ between the
    // pages.
    if (i > 0 && (!same || part.walk.transforms || !own.image())) own.CopyShared(&first);
    own.SetVisible(seen);
  }
}

// True while the part goes on, the reverse of Update, which gives true at the end. A standing part
// has no loops and so does not keep the effect going.
bool SpPartsEffect::update(Part& part, uint32_t now) {
  if (part.state == Part::kMoves) {
    const std::optional<PathWalk::Place> place = part.walk.Advance(now);
    if (place) {
      part.walk.Show(*place);
      show(part);
      return true;
    }
    for (Sprite& sprite : part.sprites) sprite.SetVisible(false);
    part.state = Part::kEnded;
    return false;
  }
  bool active = false;
  for (auto& loop : part.loops) {
    if (!loop) continue;
    if (loop->Update(now)) {
      loop.reset();
    } else {
      active = true;
    }
  }
  return active;
}

bool SpPartsEffect::Update(uint32_t now) {
  bool active = false;
  for (const auto& page : pages_) {
    if (!page->background.stage()) return true;
  }
  for (const auto& part : parts_) active |= update(*part, now);
  if (active) paint();
  return !active;
}

void SpPartsEffect::paint() {
  for (const auto& page : pages_) {
    if (page->stage && page->seen) page->Paint();
  }
}

// The page may have got another background since the last frame.
void SpPartsEffect::Page::Paint() {
  DibSurface* image = background.image();
  if (!image) return;
  // Another image than painted means the first frame or a new background. Once ShowInstead has put
  // painted there, later frames skip this.
  if (image != &painted) {
    // Parts may stand beside a picture that is smaller than the page.
    const Size page = background.screen(),
               size{std::max(image->GetWidth(), page.width), std::max(image->GetHeight(), page.height)};
    // With an image of 1000 by 400 on a page of 800 by 600 this makes 1000 by 600. On failure the
    // background stays and the next Paint tries again.
    if (painted.CreateLike(image, kPlainSurface) != 0 || painted.Resize(size.width, size.height) != 0) return;
    original = image;
    stage->SetTarget(&painted, false);
    stage->SetBackgroundColorValue(background.stage()->backgroundColor(), false);
    stage->SetBackgroundImage(image, 0, 0, true);
    background.ShowInstead(painted);
  }
  DirtyRegion changes;
  if (stage->Compose(&changes) == 0) background.RefreshView(changes.rects());
}

void SpPartsEffect::Page::Restore() {
  // A background that was set in the meantime is left alone.
  if (original && background.image() == &painted) background.ShowInstead(*original);
}

void SpPartsEffect::Finish() {
  // Restore needs painted and the original, so it comes first; the parts then go before the pages,
  // whose own stages list their sprites.
  for (const auto& page : pages_) page->Restore();
  parts_.clear();
  pages_.clear();
}

int32_t SpPartsEffect::Control(const Args& args) {
  enum Operation { kEnd, kShowOnPages, kShowPart };
  if (args.number(0) == kEnd) {
    for (const auto& part : parts_) {
      // Nothing is removed here: the last round runs out and Update then finds the part at its
      // end.
      part->walk.way.loops = false;
      for (auto& loop : part->loops) {
        if (loop) loop->End();
      }
    }
    return 0;
  }
  if (args.number(0) == kShowOnPages) {
    if (pages_.size() < 2) return 2;
    // When the pages have changed places this is true and serves as index 1, so word 1 goes to
    // pages_[1] and word 2 to pages_[0].
    const bool exchanged = canvas_ && canvas_->GetStage() != pages_[0]->background.stage();
    pages_[exchanged]->seen = args.flag(1);
    pages_[!exchanged]->seen = args.flag(2);
    for (const auto& part : parts_) show(*part);
    paint();
    return 0;
  }
  if (args.number(0) != kShowPart || !GetPicture(args.number(1))) return 1;
  Part& part = *parts_[args.number(1)];
  part.seen = args.flag(2);
  show(part);
  return 0;
}

}  // namespace vn
