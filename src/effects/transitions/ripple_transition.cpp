// Rings of waves run outwards from a point while the old picture turns into the new one.
#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <vector>

#include "base/number.h"
#include "display/images/dib_surface.h"
#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"
#include "effects/transitions/built_in_transitions.h"
#include "effects/transitions/timed_transition.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr int32_t kSectors = 32;  // of a quarter of a turn

// Every pixel mixed from both pictures at a place beside its own: `offsets` has the distance for each value of `map`.
KERNEL void mixDisplaced(uint32_t* to, const uint32_t* first, const uint32_t* second, const uint16_t* map,
                         const int32_t* offsets, int32_t count, uint32_t weight) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) {
    const int32_t from = i + offsets[map[i]];
    to[i] = lerpColor(second[from], first[from], weight);
  }
}

// A place beyond a border is that of its mirror image.
int32_t mirrored(int32_t place, int32_t size) {
  return std::clamp(place < 0 ? -place : place >= size ? 2 * size - place - 1 : place, 0, size - 1);
}

// Words: duration; the centre, negative: that of the screen; the distance of the rings, 16, 32, 64 or 128 pixels; as a
// text, how many times narrower they are than wide; as a text, how fast they run, in radians a second; the largest
// displacement in pixels.
class RippleTransition : public TimedTransition {
 public:
  RippleTransition() : TimedTransition("ripple", kTransitionInStrips) {}
  int Init(StageCanvas* screen, const Args& args) override {
    if (const int code = begin(screen, std::max<uint32_t>(args.word(0), 2))) return code;
    width_ = screen->GetWidth();
    height_ = screen->GetHeight();
    const auto within = [](int32_t place, int32_t size) { return place < 0 ? size / 2 : std::min(place, size - 1); };
    centre_ = {within(args.number(1), width_), within(args.number(2), height_)};
    const int32_t rings = args.number(3);
    rings_ = rings == 32 || rings == 64 || rings == 128 ? rings : 16;
    const double aspect = realOr(args.text(4), 1);
    speed_ = realOr(args.text(5), 6);
    strength_ = args.number(6) <= 0 ? 24 : std::min(args.number(6), 127);
    mapPixels(aspect > 0 ? aspect : 1);
    return 0;
  }

  uint32_t Update(uint32_t now) override {
    const uint32_t result = TimedTransition::Update(now);
    // The strength rises to its peak in the middle and falls back.
    const double swell = std::sin(std::numbers::pi * elapsed() / duration());
    level_ = std::clamp(truncated(swell * strength_ * 4), 0, 4 * strength_ - 1);
    const double turns = elapsed() * speed_ / (2000 * std::numbers::pi);
    ringOffset_ = rings_ - std::max(truncated(std::fmod(turns * rings_, rings_)), 0) - 1;
    pitch_ = 0;
    return result;
  }

  uint32_t Draw(const TransitionDrawRequest& request) override {
    const auto* first = reinterpret_cast<const uint32_t*>(request.src1->GetPixels());
    const auto* second = reinterpret_cast<const uint32_t*>(request.src2->GetPixels());
    // Both pictures are as large as the screen.
    if (pitch_ != request.src1->GetPitch() / 4) displace(request.src1->GetPitch() / 4);
    const uint32_t weight = AlphaScale(static_cast<uint8_t>(progress(255)));
    const int32_t margin = level_ / 4 + 1;
    for (int32_t y = request.at.y; y < request.at.y + request.size.height; ++y) {
      const bool above = y < centre_.y;
      const uint16_t* map = map_.data() + size_t(above ? centre_.y - y - 1 : y - centre_.y) * width_;
      auto* to = reinterpret_cast<uint32_t*>(request.dest->GetRowPointer(y));
      const auto mixMirrored = [&](int32_t from, int32_t end) {
        for (int32_t x = from; x < end; ++x) {
          const Point shift = shifts_[map[x]];
          const ptrdiff_t place =
              mirrored(x + shift.x, width_) + ptrdiff_t{mirrored(above ? y - shift.y : y + shift.y, height_)} * pitch_;
          to[x] = lerpColor(second[place], first[place], weight);
        }
      };
      // Pixels are displaced towards the centre, so that only near the centre may they pass a border.
      const bool mayLeave = above ? y + margin >= height_ : y < margin;
      const int32_t from = mayLeave ? 0 : std::clamp(width_ - margin, 0, centre_.x);
      const int32_t end = mayLeave ? width_ : std::clamp(margin, centre_.x, width_);
      const auto mixInside = [&](int32_t from, int32_t end) {
        const ptrdiff_t place = ptrdiff_t{y} * pitch_ + from;
        mixDisplaced(to + from, first + place, second + place, map + from, offsets_[above].data(), end - from, weight);
      };
      mixInside(0, from);
      mixMirrored(from, end);
      mixInside(end, width_);
    }
    return 0;
  }

 private:
  // The values of the map: on which side a pixel lies, in which ring and sector.
  static constexpr int32_t kRight = 0, kLeft = 1;
  int32_t valueOf(int32_t side, int32_t ring, int32_t sector) const {
    return (side * rings_ + ring) * kSectors + sector;
  }

  // One row for each vertical distance from the centre.
  void mapPixels(double aspect) {
    const int32_t rows = std::max(centre_.y, height_ - centre_.y), columns = std::max(centre_.x, width_ - centre_.x);
    std::vector<uint16_t> values(columns);  // for each distance to the side
    map_.resize(size_t(rows) * width_);
    for (int32_t j = 0; j < rows; ++j) {
      const double dy = (j + 0.5) * aspect;
      for (int32_t sector = 0, i = 0; sector < kSectors; ++sector) {
        const double edge = dy * std::tan((sector + 1) * std::numbers::pi / (2 * kSectors)) - 0.5;
        const int32_t end = sector == kSectors - 1 ? columns : std::min(truncated(std::ceil(edge)), columns);
        for (; i < end; ++i) {
          const auto distance = static_cast<int32_t>(std::sqrt((i + 0.5) * (i + 0.5) + dy * dy));
          values[i] = static_cast<uint16_t>(valueOf(kRight, distance & (rings_ - 1), sector));
        }
      }
      uint16_t* row = map_.data() + size_t(j) * width_;
      for (int32_t x = 0; x < centre_.x; ++x) {
        row[x] = static_cast<uint16_t>(values[centre_.x - x - 1] + valueOf(kLeft, 0, 0));
      }
      std::copy_n(values.begin(), width_ - centre_.x, row + centre_.x);
    }
  }

  // How far each value of the map is displaced in this frame, towards the centre.
  void displace(int32_t pitch) {
    pitch_ = pitch;
    shifts_.resize(valueOf(kLeft, rings_, 0));
    for (auto& offsets : offsets_) offsets.resize(shifts_.size());
    for (int32_t ring = 0; ring < rings_; ++ring) {
      const double t = -2 * std::numbers::pi * ((ring + ringOffset_) % rings_) / rings_;
      const double wave = (std::sin(t) + 0.2 * std::sin(2 * t - 2)) * 0.8403361344537815;
      const double length = std::min(wave * wave, 1.0) * level_ / 4;
      for (int32_t sector = 0; sector < kSectors; ++sector) {
        const double angle = (sector + 0.5) * std::numbers::pi / (2 * kSectors);  // from the upright
        const Point shift{truncated(length * std::sin(angle)), truncated(length * std::cos(angle))};
        for (const int32_t side : {kRight, kLeft}) {
          const int32_t value = valueOf(side, ring, sector);
          shifts_[value] = {side == kRight ? -shift.x : shift.x, -shift.y};
          offsets_[0][value] = shifts_[value].x - shift.y * pitch;
          offsets_[1][value] = shifts_[value].x + shift.y * pitch;
        }
      }
    }
  }

  int32_t width_ = 0, height_ = 0, rings_ = 16, strength_ = 24;
  Point centre_;
  double speed_ = 6;
  std::vector<uint16_t> map_;
  // Of the frame.
  int32_t level_ = 0, ringOffset_ = 0, pitch_ = 0;
  std::vector<Point> shifts_;        // below the centre; above it, upside down
  std::vector<int32_t> offsets_[2];  // the same as distances in pixels, below and above the centre
};

}  // namespace

void addRippleTransition(TcpPluginHost& host) { addTransition<RippleTransition>(host); }

}  // namespace vn
