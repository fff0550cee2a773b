// The program around the game: its settings, its window and the timing of frames.
#include <cstring>
#include <optional>

#include "base/text.h"
#include "display/images/graphics_library.h"
#include "framework/frame_timing.h"
#include "framework/input_manager.h"
#include "framework/settings.h"
#include "objects/text/font_system.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/window_commands.h"

namespace vn {

namespace {

// --- Settings of the program, by number.

constexpr int32_t kOnlyRead = 13, kFirstMenuCommand = 7;

// Those that are a plain byte.
uint8_t* plainSetting(Settings& settings, int32_t index) {
  // The answer points into the live settings, so one lookup serves both reading and writing. Null
  // means only that the number is not a plain byte: 1, 3 and 6 need more than a store and are
  // handled by the callers.
  switch (index) {
    case 0:
      return &settings.screen.autoPointerMove;
    case 2:
      return &settings.screen.pauseWhenInactive;
    case 4:
      return &settings.game.movieLibraries;
    case 5:
      return &settings.game.option5;
    case kOnlyRead:
      return &settings.game.option13;
    default:
      return nullptr;
  }
}

// Menu commands follow each other from number 7 on, so 7 gives the command of value 0 and 9 the
// one of value 2. The upper bound is exclusive, which keeps the cast within the enumeration.
std::optional<MenuCommand> menuCommand(int32_t index) {
  if (index < kFirstMenuCommand || index >= kFirstMenuCommand + kMenuCommandCount) return {};
  return static_cast<MenuCommand>(index - kFirstMenuCommand);
}

// The tests are independent of each other, and a number that none of them knows changes nothing
// and still answers 0.
int32_t CmdSetAppSetting(Game& game, const Args& args) {
  const int32_t index = args.number(0);
  // Only the low 16 bits survive here, so 70000 becomes 4464.
  const auto half = static_cast<uint16_t>(args.word(1));
  // The byte is stored as it comes, not reduced to 0 or 1. Number 13 is found by the lookup but
  // must be kept from being written.
  if (uint8_t* setting = plainSetting(game.settings, index); setting && index != kOnlyRead) *setting = args.byte(1);
  if (const auto command = menuCommand(index)) game.window.EnableMenuCommand(*command, args.byte(1) != 0);
  // The value goes to two places: the stored setting, which CmdGetAppSetting reads back, and the
  // pacer, which has to be told separately.
  if (index == 1) {
    game.settings.game.countLateFrames = args.flag(1);
    game.timing.pacer.SetCountLateFrames(args.flag(1));
  }
  if (index == 3) {
    game.settings.screen.menuRevealDelay = half;
    game.platform.window().setMenuDelay(half);
  }
  // The assignments run from right to left, so the font system's capacity and the stored setting
  // end up with the same number.
  if (index == 6) game.settings.game.glyphCacheSize = game.fonts.glyphCacheCapacity = half;
  return 0;
}

int32_t CmdGetAppSetting(Game& game, const Args& args) {
  const int32_t index = args.number(0);
  if (const uint8_t* setting = plainSetting(game.settings, index)) return *setting;
  if (const auto command = menuCommand(index)) {
    // The entry for the screen mode reads as disabled while no full screen is available, whatever
    // its own state is. That state is not changed by asking.
    const bool possible = *command != MenuCommand::kScreenMode || game.window.fullScreenAvailability() != 0;
    return possible && game.window.IsMenuCommandEnabled(*command);
  }
  if (index == 1) return game.settings.game.countLateFrames;
  if (index == 3) return game.settings.screen.menuRevealDelay;
  return index == 6 ? game.settings.game.glyphCacheSize : 0;
}

// --- Settings of the player, by group and index.

struct ConfigFields {  // neighbours of one width, and where they begin in the record
  // A row covers the indices from first up to, but not including, first + count. As offset is a
  // byte, no run can begin beyond byte 255 of the record.
  uint8_t group, first, count, width, offset;
};
constexpr uint8_t kFontGroup = 2;  // its index 0 is the font's face
// The offsets repeat the layout of AppConfig by hand, so moving or resizing one of its members
// means correcting the rows here. Group 2 index 0 and group 6 index 7 have no row because the
// commands treat them on their own.
constexpr ConfigFields kConfigFields[] = {
    {0, 0, 7, 1, 3},   {0, 8, 7, 1, 10},          {0, 15, 1, 4, 20},         {1, 0, 7, 1, 24},  {1, 7, 1, 4, 32},
    {1, 8, 1, 1, 31},  {kFontGroup, 1, 7, 1, 68}, {kFontGroup, 8, 1, 4, 76}, {3, 0, 1, 1, 81},  {3, 1, 4, 1, 83},
    {3, 5, 4, 4, 92},  {3, 9, 6, 1, 108},         {3, 15, 1, 1, 87},         {3, 16, 1, 1, 82}, {3, 17, 1, 4, 88},
    {4, 0, 2, 1, 130}, {4, 2, 16, 1, 114},        {5, 0, 1, 1, 132},         {5, 1, 5, 1, 149}, {5, 6, 16, 1, 133},
    {6, 0, 2, 1, 172}, {6, 2, 2, 1, 158},         {6, 4, 1, 1, 166},         {6, 5, 1, 4, 168}, {6, 6, 1, 1, 167},
    {7, 0, 1, 1, 186}, {8, 0, 5, 1, 187},
};
constexpr int32_t kWindowGroup = 6, kWindowSizeIndex = 7;

// A null place means that no row matched. Otherwise it points into the record itself, so a write
// through it takes effect at once.
struct ConfigField {
  uint8_t* place = nullptr;
  uint8_t width = 0;
};
ConfigField findField(AppConfig& config, int32_t group, uint8_t index) {
  for (const ConfigFields& fields : kConfigFields) {
    if (fields.group != group || index < fields.first || index >= fields.first + fields.count) continue;
    // Group 3, index 6 falls into the row that begins at index 5 with width 4 and offset 92, which
    // gives 92 + 4 * (6 - 5) = 96.
    const int offset = fields.offset + fields.width * (index - fields.first);
    return {reinterpret_cast<uint8_t*>(&config) + offset, fields.width};
  }
  return {};
}

// Answers 0 after a plain store. The size of the window is the exception, where the window's own
// answer is passed on.
int32_t CmdSetAppConfig(Game& game, const Args& args) {
  AppConfig& config = game.settings.config;
  const int32_t group = args.number(0);
  const uint8_t index = args.byte(1);
  if (group == kFontGroup && index == 0) {
    // One byte is held back for the terminating zero.
    const std::string_view face = cutToBytes(args.text(2), sizeof config.fontFace - 1);
    // Clearing the whole field first removes the tail of a longer old name and supplies the
    // terminator, which copy does not write.
    std::memset(config.fontFace, 0, sizeof config.fontFace);
    face.copy(config.fontFace, face.size());
    return 0;
  }
  if (group == kWindowGroup && index == kWindowSizeIndex) return game.window.SetWindowSize(args.number(2));
  if (const ConfigField field = findField(config, group, index); field.place) {
    const Word value = args.word(2);
    // Copying bytes avoids any demand on alignment. A field of width 1 takes the first byte of the
    // value, the lowest one on a little-endian machine, so 0x1FF is stored as 0xFF.
    std::memcpy(field.place, &value, field.width);
    return 0;
  }
  if (group == 0 && index == 7) return 1;
  // An index without a field is an error only in groups 0 to 5: group 5, index 40 answers -1,
  // while group 7, index 3 answers 0.
  return group >= 0 && group <= 5 ? -1 : 0;
}

int32_t CmdGetAppConfig(Game& game, const Args& args) {
  AppConfig& config = game.settings.config;
  const int32_t group = args.number(0);
  const uint8_t index = args.byte(1);
  if (group == kFontGroup && index == 0) return static_cast<int32_t>(game.texts.addressOf(config.fontFace));
  if (group == kWindowGroup && index == kWindowSizeIndex) return config.windowSizePreset;
  // Starting from zero matters for fields of one byte, since the copy leaves the other bytes
  // alone: a stored 0xFF reads as 255, not as -1. It is also the answer when there is no such
  // field.
  int32_t value = 0;
  const ConfigField field = findField(config, group, index);
  if (field.place) std::memcpy(&value, field.place, field.width);
  return value;
}

// --- What the program says of itself.

int32_t CmdGetSystemValue(Game& game, const Args& args) {
  const Settings& settings = game.settings;
  const bool full = settings.screen.screenMode == kFullScreen;
  const int32_t blanks = game.timing.blanksToWait();
  switch (args.number(0)) {
    case 0:  // the display can wait for its vertical blank
    case 5:  // there is a fine counter
    case 7:  // the processor calculates with several pixels at once
    case 8:
      return 1;
    case 2:
      return blanks > 0;
    case 3:
      return full && blanks >= 2;
    case 4:
      return settings.user.inputMethod;
    case 6:
      return game.input.DeviceAt(0) != nullptr;
    case 9:
      return full ? 0 : 1;
    case 10:
      return settings.screen.colorDepth;
    case 16:
      return 256 << 20;  // pictures lie in the program's own memory; a game only wants to know that there is enough
    case 21:
      return activeGraphicsLibrary() != nullptr;
    default:
      return 0;  // 1, 11 to 15, 17 to 20 and 22 describe devices that the display does not use
  }
}

int32_t CmdGetAppText(Game& game, const Args& args) {
  std::string text;
  const int32_t index = args.number(0);
  // Numbers 1 and 3 are accepted and give an empty text; anything outside 0 to 3 is refused before
  // the script's buffer is touched.
  if (index < 0 || index > 3) return -1;
  if (index == 0) text = "{b3accef7-9358-4420-96bc-1f7b88e1b39a}";
  if (index == 2) text = game.scripts.saveFolder;
  const Word size = args.word(2);
  // A size of 0 asks how much room is needed, with the terminator counted: the 38 characters of
  // text 0 answer 39. An empty text answers 0 rather than 1. Leaving here also keeps size - 1
  // below from being taken of zero.
  if (size == 0) return text.empty() ? 0 : static_cast<int32_t>(text.size() + 1);
  // A text that is too long is cut to fit, and the command still answers 0.
  args.putText(1, cutToBytes(text, size - 1), size);
  return 0;
}

// --- The window.

int32_t CmdSetWindowOption(Game& game, const Args& args) {
  if (args.number(0) == 0) game.window.AllowScreenModeSwitching(args.flag(1));
  // The mask keeps the mode within 0 to 3, so 6 acts as 2.
  if (args.number(0) == 1) game.window.SetSystemKeyMode(args.byte(1) & 3);
  return 0;
}

// 0 to 2 are full screens of different depths, which are all the same here, and so is a negative one.
int32_t CmdChangeScreenMode(Game& game, const Args& args) { return game.window.ChangeScreenMode(args.number(0) < 3); }

int32_t CmdInvokeMenuCommand(Game& game, const Args& args) {
  const uint8_t command = args.byte(0);
  // The bound is tested before the cast, and a number beyond the last command answers 0 without
  // anything being posted.
  return command <= static_cast<uint8_t>(WindowCommand::kTitle) &&
         game.window.PostWindowCommand(static_cast<WindowCommand>(command), args.byte(1) != 0);
}

int32_t CmdGetSystemDialogState(Game& game, const Args&) { return static_cast<int32_t>(game.window.openDialog()); }

int32_t CmdTakeScreenModeSwitched(Game& game, const Args&) { return game.window.TakeScreenModeSwitched(); }

// --- The timing of frames.

int32_t CmdSuspendVblankWait(Game& game, const Args& args) {
  // Only the lowest bit counts: 1 and 3 suspend the wait, 0 and 2 resume it.
  game.timing.vblankPauseSuspended = args.word(0) & 1;
  return 0;
}
// These pairs keep no count of their own; the script receives the answer of the timing unchanged.
int32_t CmdBeginTimingOverride(Game& game, const Args&) { return game.timing.BeginTimingOverride(); }
int32_t CmdEndTimingOverride(Game& game, const Args&) { return game.timing.EndTimingOverride(); }
int32_t CmdBeginCoarseTiming(Game& game, const Args&) { return game.timing.BeginCoarseTiming(); }
int32_t CmdEndCoarseTiming(Game& game, const Args&) { return game.timing.EndCoarseTiming(); }
int32_t CmdLowerGameThreadPriority(Game& game, const Args&) { return game.timing.LowerMainThreadPriority(); }
int32_t CmdRestoreGameThreadPriority(Game& game, const Args&) { return game.timing.RestoreMainThreadPriority(); }
int32_t CmdSetFrameRate(Game& game, const Args& args) {
  game.timing.ApplyFrameRate(args.number(0));
  return 0;
}
int32_t CmdGetMeasuredFrameRate(Game& game, const Args&) {
  // The cast drops any fraction, so a rate of 59.9 would read as 59.
  return static_cast<int32_t>(game.timing.pacer.measuredRate());
}
// Reaches the same switch of the pacer as setting 1, but does not itself write the stored setting
// that CmdGetAppSetting reads.
int32_t CmdSetHoldFlag(Game& game, const Args& args) {
  game.timing.pacer.SetCountLateFrames(args.word(0) & 1);
  return 0;
}

}  // namespace

// The commands above are local to this unit, so this list is their only way out. A new command has
// to be entered here as well.
CommandFamily appCommands() {
  return {
      COMMAND(CmdSetWindowOption),
      COMMAND(CmdSetAppSetting),
      COMMAND(CmdGetAppSetting),
      COMMAND(CmdGetSystemValue),
      COMMAND(CmdGetAppText),
      COMMAND(CmdSetAppConfig),
      COMMAND(CmdGetAppConfig),
      COMMAND(CmdChangeScreenMode),
      COMMAND(CmdSuspendVblankWait),
      COMMAND(CmdBeginTimingOverride),
      COMMAND(CmdEndTimingOverride),
      COMMAND(CmdBeginCoarseTiming),
      COMMAND(CmdEndCoarseTiming),
      COMMAND(CmdLowerGameThreadPriority),
      COMMAND(CmdRestoreGameThreadPriority),
      COMMAND(CmdSetFrameRate),
      COMMAND(CmdGetMeasuredFrameRate),
      COMMAND(CmdSetHoldFlag),
      COMMAND(CmdInvokeMenuCommand),
      COMMAND(CmdGetSystemDialogState),
      COMMAND(CmdTakeScreenModeSwitched),
  };
}

}  // namespace vn
