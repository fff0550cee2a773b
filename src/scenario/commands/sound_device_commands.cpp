// The sound device, and the decoders that plug-ins bring.
#include "framework/settings.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/given_args.h"
#include "scenario/engine/game.h"
#include "scenario/engine/window_commands.h"
#include "sound/sound_system.h"

namespace vn {
namespace {

// Tells the player that there is no sound, unless he has switched that notice off.
void warnOfSilence(Game& game) {
  // A reference into the game's own settings, so the assignment at the end of this function
  // changes the stored choice and not a copy.
  uint8_t& notice = game.settings.game.soundNotice;
  if (!notice) return;
  uint8_t neverAgain = 0;
  game.window.ShowMessageDialog(
      {.text = sjis("サウンドカードが正常に接続されていないか\n対応していないため、DirectSoundを利用できません。\n"
                    "サウンドを再生できません。"),
       .notice = &neverAgain});
  // A non-zero `neverAgain` turns the notice to 0, and the next call then returns before it shows
  // the dialog. If it is still 0, the notice stays on as 1.
  notice = !neverAgain;
}

// A zero at argument 0 asks for the default format and leaves the other arguments unread.
// Otherwise that argument is itself the number of channels, while rate and bits hand their
// defaults to `given` as the values to fall back on.
int32_t CmdSetPrimarySoundFormat(Game& game, const Args& args) {
  uint8_t channels = 2;
  uint32_t rate = 44;
  uint16_t bits = 16;
  if (args.word(0) != 0) {
    const GivenArgs given(args, 1, 2);
    channels = args.byte(0);
    rate = static_cast<uint32_t>(given.number(1, static_cast<int32_t>(rate)));
    bits = static_cast<uint16_t>(given.number(2, bits));
  }
  const int32_t code = game.sound.SetPrimaryFormat(channels, rate, bits);
  // Positive codes bring up the notice. Zero and negative ones go back to the script without it.
  if (code > 0) warnOfSilence(game);
  return code;
}

int32_t CmdSetSoundFileReading(Game& game, const Args& args) {
  const uint8_t whole = args.byte(0);
  // 0 and 1 are taken as they stand. A greater byte, such as 2 or 255, goes back to what the
  // user's settings say.
  game.sound.decoders.wholeFileOnly = whole <= 1 ? whole : game.settings.user.readSoundsWhole;
  return 0;
}

int32_t CmdLoadSoundPlugin(Game& game, const Args& args) { return game.sound.decoders.LoadPlugin(args.text(0)); }
int32_t CmdLoadSoundPluginFolder(Game& game, const Args& args) { return game.sound.decoders.ScanFolder(args.text(0)); }

int32_t CmdUnloadSoundPlugin(Game& game, const Args& args) {
  // -1 means all types, so it can't name a single type to unload.
  if (args.number(0) == -1)
    game.sound.decoders.UnloadAll();
  else
    game.sound.decoders.UnloadType(args.word(0));
  return 0;
}

int32_t CmdCallSoundPluginAssist(Game& game, const Args& args) {
  const AssistFunc assist = game.sound.decoders.GetAssistFunc2(args.word(0));
  // Argument 0 is used up by the lookup, so the plug-in's function gets the arguments from 1 on.
  // Its answer goes back unchanged; -2 is the answer when no function was found.
  return assist ? assist(args.from(1)) : -2;
}

}  // namespace

CommandFamily soundDeviceCommands() {
  return {
      COMMAND(CmdSetPrimarySoundFormat), COMMAND(CmdSetSoundFileReading), COMMAND(CmdLoadSoundPlugin),
      COMMAND(CmdLoadSoundPluginFolder), COMMAND(CmdUnloadSoundPlugin),   COMMAND(CmdCallSoundPluginAssist),
  };
}

}  // namespace vn
