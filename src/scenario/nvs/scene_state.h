// What a text scene shows and where it stands, as plain records: saves keep them byte by byte, so every field has its
// place on disk (little-endian, no gaps but the named ones; docs/save_files.md lists them). NvsScene owns the one
// state; its parts read and write it while they work, and a loaded game is rebuilt from it.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>

#include "base/rect.h"
#include "base/text.h"
#include "platform/log.h"

namespace vn {

// A text in code page 932 with its zero byte. What does not fit is cut between two characters.
template <size_t N>
struct FixedText {
  static constexpr size_t kLongest = N - 1;
  char bytes[N] = {};

  // The text may be a part of this one.
  FixedText& operator=(std::string_view text) {
    const std::string_view kept = cutToBytes(text, kLongest);
    if (!kept.empty()) std::memmove(bytes, kept.data(), kept.size());
    std::memset(bytes + kept.size(), 0, N - kept.size());
    return *this;
  }
  std::string_view view() const { return {bytes, strnlen(bytes, N)}; }
  bool empty() const { return bytes[0] == 0; }
};
// Texts that stand in a scene fit; of others the log tells when they are cut.
template <size_t N>
void keepText(FixedText<N>& kept, std::string_view text) {
  kept = text;
  if (kept.view().size() < text.size())
    logWarning("'" + std::string(text) + "' is cut to '" + std::string(kept.view()) + "'");
}
using SpeakerName = FixedText<17>;
using VoiceName = FixedText<16>;

constexpr int kPages = 2;  // 0 the shown one, 1 the one that is being prepared

// Sprites stand in groups, of which group 1 is the frontmost. In each the lowest depth stands in front.
constexpr int32_t kLowestDepth[] = {20000, 10000, 30000};
constexpr int32_t kDepthStep = 100;

// What is seen of a background's picture.
struct RecordedView {
  Point place;
  Rect part;          // that fills the page; left -1: none
  float scale = 0;    // 0: none
  int32_t angle = 0;  // 512 make a turn
  bool operator==(const RecordedView&) const = default;
  bool onlyMoved() const { return part.left == -1 && scale == 0; }
};

struct BackgroundRecord {
  FixedText<32> imageName;      // empty: a plain colour
  FixedText<32> animationName;  // of a "bg_anime" image set or a "bg_movie"
  int32_t filterClass = 0;      // 0 none, 1 and 2 tint the sprites
  uint32_t color = 0;
  // What is baked into it: the sprite groups of the bits 0 to 2, and with kWithSecond the second list of the stage.
  enum Overlay : uint8_t { kSet = 0x80, kWithSecond = 0x40 };
  uint8_t overlayMask = 0;
  uint8_t appliedFilter = 0;
  uint8_t mirroredX = 0, mirroredY = 0;
  uint8_t banded = 0;
  uint8_t blurLevel = 0;
  uint8_t blurredFirst = 0;  // before the filter
  uint8_t gap79 = 0;
  RecordedView view{.part = {.left = -1}};
  int32_t animationPlays = 0;   // in place of the picture
  int32_t animationGroup = -1;  // -1: it is a movie
  int32_t animationFrame = 0;   // where it begins; of a movie its parameter
};
static_assert(sizeof(BackgroundRecord) == 124);

// How a sprite is zoomed and turned.
struct RecordedTurn {
  float scale = 0;    // 0: it is neither
  int32_t angle = 0;  // 512 make a turn
  Point anchor;       // that stays, from the picture's corner
};
enum SpriteLoop : int32_t { kNoLoop = 0, kMotionLoops = 1, kPartsLoop = 2 };

struct SpriteRecord {
  FixedText<32> imageName;      // upper case; empty: the place is free
  int32_t characterIndex = -1;  // -1 free; 0 to 5 a known character; 6 another picture
  int32_t x = 0, y = 0;         // bottom centre
  int32_t offsetX = 0, offsetY = 0;
  int32_t depth = 0;
  uint8_t appliedFilter = 0;
  uint8_t mirroredX = 0, mirroredY = 0;
  uint8_t blurLevel = 0;
  int32_t opacity = -1;  // -1: full
  RecordedTurn turn;
  SpriteLoop loop = kNoLoop;  // what goes on without end
  int32_t loopValue = 0;      // the motion's duration, or the number of the parts
  FixedText<48> motion;
  uint8_t blurredFirst = 0;  // before the filter
  uint8_t gap137[3] = {};
};
static_assert(sizeof(SpriteRecord) == 140);

// What a screen effect slot runs.
struct ScreenEffectRecord {
  enum Kind : int32_t {
    kFree = 0,
    kNoise = 1,
    kPanime = 2,
    kQuake = 3,
    kRast = 4,  // and two kinds of haze
    kLoop = 7,
    kMovie = 8,
    kParts = 9,
    kCross = 10,
    kWeather = 11  // to 14
  };
  bool isWeather() const { return kind >= kWeather && kind < kWeather + 4; }
  // Those whose first number is the page of the background that they move.
  bool movesBackground() const { return kind == kPanime || (kind >= kRast && kind <= kLoop); }

  int32_t kind = kFree;
  int32_t first = 0;
  int32_t parameters[5] = {};
  FixedText<48> text;
};
static_assert(sizeof(ScreenEffectRecord) == 76);

// The message window.
struct WindowRecord {
  int32_t reserved[9] = {640, 626, 640, 626, -1, -1};
  uint8_t shown = 0;
  uint8_t empty = 0;      // shown although it has no text
  uint16_t textFrom = 0;  // where the lines that are seen begin in the page's text, which may be longer than the window
  uint8_t gap40[8] = {};
};
static_assert(sizeof(WindowRecord) == 48);

constexpr int kScreenEffects = 3;
constexpr int kChoiceMarks = 5;

// Where the run stands. A fresh one begins a scene.
struct RunRecord {
  int32_t messageId = -1;  // -1 none; a restored scene goes on from here
  std::array<ScreenEffectRecord, kScreenEffects> screenEffects;
  int32_t endlessQuake = 0;         // an endless "quake" transition runs, with
  int32_t quakeParameters[5] = {};  // these parameters
  int32_t musicNumber = 0;          // in saves the one that is heard
  uint8_t skipToChoice = 0;         // until the next choice, as the player wishes
  uint8_t skipPage = 0;             // this page, since it was read before
  uint8_t read = 0;                 // the current message was read before
  uint8_t autoPlay = 0;
  uint8_t waiting = 0;  // in the wait at a page's end
  uint8_t choosing = 0;
  uint8_t choiceMarks[kChoiceMarks] = {};
  uint8_t historyPage = 0;  // the pages that follow form a passage of the history
  uint8_t pageNumber = 1;   // of that passage, 1 to 255
  // What the layer operations of the scene set.
  uint8_t autoTint = 0, colorFilterMode = 0, spriteDepthMode = 0;
  uint8_t mirrorRuleX = 0, mirrorRuleY = 0;
  uint8_t musicOnce = 0;  // it ends by itself
  uint8_t reserved[9] = {};
};
static_assert(sizeof(RunRecord) == 288);

struct SceneState {
  SceneState() {
    const auto order = [](auto& sprites, int32_t lowest) {
      for (size_t i = 0; i < sprites.size(); ++i) {
        sprites[i].depth = lowest + kDepthStep * static_cast<int32_t>(i % (sprites.size() / kPages));
      }
    };
    order(sprites1, kLowestDepth[1]);
    order(sprites0, kLowestDepth[0]);
    order(sprites2, kLowestDepth[2]);
  }

  RunRecord run;
  std::array<BackgroundRecord, kPages> backgrounds;
  // By group; page 0 first.
  std::array<SpriteRecord, 2 * 3> sprites1;
  std::array<SpriteRecord, 2 * 5> sprites0;
  std::array<SpriteRecord, 2 * 3> sprites2;
  WindowRecord window;
  FixedText<41> title;  // saves carry it
};

// The sprites of the shown page.
template <class Work>
void forShownSprites(const SceneState& state, Work work) {
  const auto visit = [&](const auto& sprites) {
    for (size_t i = 0; i < sprites.size() / kPages; ++i)
      if (sprites[i].characterIndex >= 0) work(sprites[i]);
  };
  visit(state.sprites0);
  visit(state.sprites1);
  visit(state.sprites2);
}

}  // namespace vn
