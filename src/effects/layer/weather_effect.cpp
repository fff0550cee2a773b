/*
 * Moves particles of paper, light, snow or rain over both pages of a canvas, each particle with
 * one node for each page at the same place. Start loads the pictures, creates all particles hidden
 * and launches either all of them or the first; Update then moves those that are under way and
 * launches waiting ones by chance. A particle that leaves the screen enters again at the side it
 * came from, until Control sets ending_; from then on one that leaves stops, and Update answers
 * true when none moves.
 */
#include "effects/layer/weather_effect.h"

#include <algorithm>
#include <cstdio>

#include "base/number.h"
#include "base/random.h"
#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/sprite.h"
#include "words/args.h"

namespace vn {

const Weather kPaper{.name = "paper",
                     .pictures = "SYS\\PAPER_%d.YMG",
                     .kinds = 8,
                     .frames = 24,
                     .launchChance = 0.1,
                     .drift = 0.6,
                     .mostSpeed = 3,
                     .mostWind = 0.5};
const Weather kLight{.name = "light",
                     .pictures = "SYS\\GR_LT%d.YMG",
                     .kinds = 3,
                     .frames = 5,
                     .rises = true,
                     .flickers = true,
                     .launchChance = 0.1,
                     .drift = 0.6,
                     .mostSpeed = 5,
                     .mostWind = 0.5};
const Weather kSnow{.name = "snow",
                    .pictures = "SYS\\SNOW_%d.YMG",
                    .kinds = 5,
                    .frames = 1,
                    .launchChance = 0.002,
                    .drift = 0.3,
                    .mostSpeed = 1.5,
                    .mostWind = 0.2};
// What is left out is zero: without drift or sideways speed a streak falls straight down. One
// chance in 500, at 80 milliseconds a step, lets a streak wait 40 seconds on average.
const Weather kRain{.name = "rain", .kinds = 6, .frames = 1, .launchChance = 0.002};

namespace {

constexpr int kPhases = 510;  // of a flickering light: from bright to dark, twice

// How fast a particle of a kind falls or rises; `random` spreads them.
double fallingSpeed(const Weather& weather, int kind, double random) {
  // Told apart by address, so a copy of one of these records would be taken for rain, the last
  // case. Rain runs against the others: kind 0 falls 225 to 240 pixels a step, kind 5 only 75 to
  // 90, as its streak is shorter.
  if (&weather == &kPaper) return random * 4 + (kind >= 4 ? 4.3 : 0) + 0.8 * kind + 7.9;
  if (&weather == &kLight) return random * 2 + 0.8 * kind + 1.9;
  if (&weather == &kSnow) return random * 0.6 + 2.4 * kind + 5.7;
  return 225 - 30 * kind + random * 15;
}

}  // namespace

struct WeatherEffect::Particle {
  std::unique_ptr<DrawNode> nodes[2];  // one for each page
  double x = 0, y = 0, speedX = 0, speedY = 0, wind = 0;
  int32_t frame = 0, frameWidth = 0;
  int phase = 0;
  bool moving = false;

  int32_t bottom() const { return nodes[0]->GetDestRect().bottom; }
};

WeatherEffect::WeatherEffect(const EffectServices& services, const Weather& weather)
    : weather_(weather), services_(services) {}
// Defined here because Particle is complete only here. Members are destroyed in reverse order, so
// the particles' sprites go before the pictures they were given.
WeatherEffect::~WeatherEffect() = default;
void WeatherEffect::Finish() { particles_.clear(); }

double WeatherEffect::fraction() { return services_.random.next() * 1e-9; }
int32_t WeatherEffect::choose(int32_t count) { return services_.random.next() % count; }

int WeatherEffect::Start(StageCanvas* page, const Args& args) {
  constexpr int32_t kMost = 10000, kAbsurd = 100000;  // nobody sees more, and it would take seconds to begin
  constexpr uint32_t kStep = 80;
  // 50000 is cut to 10000 particles, while 100001 is refused below.
  const int32_t count = std::min(args.number(0), kMost);
  if (!page || count < 1) return refuse(1, "its count is below 1");
  if (!pages_.Take(page, args.flag(5), args.flag(6))) return refuse(2, kNoNextPage);
  if (args.number(0) > kAbsurd) return refuse(4, "its count is too large");
  for (int i = 0; weather_.pictures && i < weather_.kinds; ++i) {
    char name[32];
    std::snprintf(name, sizeof(name), weather_.pictures, i);
    if (pictures_.emplace_back(std::make_unique<DibSurface>())->LoadImage(services_.images, name, kPlainSurface) != 0) {
      return 3;
    }
  }
  speed_ = realOr(args.text(4), 1);
  if (speed_ == 0) speed_ = 1;
  const bool scatter = args.flag(3);
  particles_.resize(count);
  for (Particle& particle : particles_) {
    const int kind = choose(weather_.kinds);
    // Spreads the kinds evenly over the distance: for snow with first priority 100 and distance
    // 10, kind 2 gets 100 + 2 * 10 / 4 = 105. A weather needs at least two kinds, or this divides
    // by zero.
    create(particle, kind,
           args.word(1) + static_cast<uint32_t>(kind) * args.word(2) / static_cast<uint32_t>(weather_.kinds - 1));
    if (scatter) launch(particle, true);
  }
  if (!scatter) launch(particles_[0], false);  // the others follow one by one
  delay_ = interval_ = kStep;
  return 0;
}

void WeatherEffect::create(Particle& own, int kind, uint32_t priority) {
  if (weather_.pictures) {
    DibSurface& picture = *pictures_[kind];
    own.frameWidth = std::max(picture.GetWidth() / weather_.frames, 1);
    const Rect frame{0, 0, own.frameWidth, picture.GetHeight()};
    for (auto& node : own.nodes) {
      auto sprite = std::make_unique<Sprite>();
      sprite->SetImage(&picture, &frame, 0, 0);
      node = std::move(sprite);
    }
  } else {
    constexpr uint32_t kBlue = 0xA0AAEB;
    for (auto& node : own.nodes) {
      auto streak = std::make_unique<ColorRectSprite>();
      streak->Setup(1, 200 - 20 * kind, static_cast<uint32_t>(130 - 20 * kind) << 24 | kBlue, 0, 0);
      node = std::move(streak);
    }
  }
  for (int i = 0; i < 2; ++i) {
    own.nodes[i]->SetVisible(false);
    pages_.Insert(*own.nodes[i], i, priority);
  }
  if (weather_.rises) {
    own.speedX = fraction() * 0.2 + 0.8 * kind + 1.9;
    if (choose(2)) own.speedX = -own.speedX;
  }
  own.speedY = fallingSpeed(weather_, kind, fraction());
  // This first wind is 0 to 1 and may exceed mostWind; move adds it to speedX once before limiting
  // it.
  if (weather_.drift != 0) own.wind = fraction();
  if (weather_.frames > 1) own.frame = choose(weather_.frames);
}

// To where it comes into view, or on its way already.
void WeatherEffect::launch(Particle& own, bool scatter) {
  const Size screen = pages_.size();
  own.x = fraction() * screen.width;
  own.y = weather_.rises ? screen.height : -own.bottom();
  if (scatter) own.y += (weather_.rises ? -fraction() : fraction()) * screen.height;
  own.moving = true;
  place(own);
  show(own);
  if (weather_.frames > 1) own.frame = choose(weather_.frames);
  if (weather_.flickers) own.phase = choose(kPhases);
  showFrame(own);
}

// Once more, after it has left the screen.
void WeatherEffect::enter(Particle& own) {
  const Size screen = pages_.size();
  own.x = fraction() * screen.width;
  if (weather_.rises) {
    own.y = screen.height;
  } else if (weather_.pictures) {
    // move calls this before place, so bottom() still tells of the step before: a picture 20 high
    // that was last placed at 590 gives -610.
    own.y = -own.bottom();  // a screen higher: it stays away for a while
  } else {
    own.y = -fraction() * own.nodes[0]->Height();
  }
}

void WeatherEffect::place(Particle& own) {
  for (auto& node : own.nodes) node->SetPosition(truncated(own.x), truncated(own.y));
}

void WeatherEffect::showFrame(Particle& own) {
  // Streaks are no Sprites, so the cast below must not be reached for them; their single frame
  // sees to that.
  if (weather_.frames == 1) return;
  for (auto& node : own.nodes) static_cast<Sprite&>(*node).SetSourceOffset(own.frame * own.frameWidth, 0);
}

void WeatherEffect::show(Particle& own) {
  for (int i = 0; i < 2; ++i) own.nodes[i]->SetVisible(own.moving && pages_.seen(i));
}

void WeatherEffect::move(Particle& own) {
  own.x += speed_ * own.speedX;
  // At least one pixel in the weather's own direction, even for a tiny or negative factor, so that
  // a particle does leave the screen and an ending effect can finish.
  const double way = std::max(speed_ * own.speedY, 1.0);
  own.y += weather_.rises ? -way : way;
  if (weather_.drift != 0) {
    own.speedX = std::clamp(own.speedX + own.wind, -weather_.mostSpeed, weather_.mostSpeed);
    // A drift of 0.6 changes the wind by at most 0.3 either way.
    own.wind = std::clamp(own.wind + (fraction() - 0.5) * weather_.drift, -weather_.mostWind, weather_.mostWind);
  }
  // y is the new place, but bottom() is that of the last step, since place comes later. The sides
  // are not checked: a particle blown off sideways falls or rises on unseen until it enters at a
  // new x.
  if (weather_.rises ? own.bottom() <= 0 : own.y >= pages_.size().height) {
    if (ending_) {
      own.moving = false;
      show(own);
    } else {
      enter(own);
    }
  }
  place(own);
  own.frame = (own.frame + 1) % weather_.frames;
  showFrame(own);
  if (!weather_.flickers) return;
  own.phase += 32;
  if (own.phase >= kPhases) own.phase = 0;
  // The cast keeps the low eight bits, which makes two fades of one count: phase 224 gives 286,
  // stored as 30, and phase 256 gives 254. Once phase has returned to 0, a round takes 16 steps.
  for (auto& node : own.nodes) node->SetOpacity(static_cast<uint8_t>(kPhases - own.phase));
}

bool WeatherEffect::Update(uint32_t) {
  // Must come first, since moving and launching ask the pages for their size.
  if (pages_.lost()) return true;
  bool moving = false;
  for (Particle& particle : particles_) {
    if (particle.moving) {
      move(particle);
    } else if (!ending_ && fraction() < weather_.launchChance) {
      launch(particle, false);
    }
    moving = moving || particle.moving;
  }
  return ending_ && !moving;
}

int32_t WeatherEffect::Control(const Args& args) {
  if (!args.flag(0)) {
    ending_ = true;
    // What has yet to come into view would let the weather go on for a whole fall.
    for (Particle& particle : particles_) {
      const Rect& place = particle.nodes[0]->GetDestRect();
      // A flake 20 high that waits at -610 has its bottom at -590 and is dropped; one that is
      // partly in view goes on.
      if (weather_.rises ? place.top >= pages_.size().height : place.bottom <= 0) particle.moving = false;
      show(particle);
    }
  } else if (!particles_.empty()) {
    // Must precede show: it finds out which page the first node is on now, and so which node each
    // flag is for.
    pages_.SetSeen(*particles_[0].nodes[0], args.flag(1), args.flag(2));
    for (Particle& particle : particles_) show(particle);
  }
  return 0;
}

}  // namespace vn
