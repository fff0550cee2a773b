// Music, sound channels and the settings of both. Fades run in every pass, as the scripts' other timed things do.
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"

namespace vn {
namespace {

// Settings by group and item. A switch or volume that counts for what plays goes through its operation, the others
// count from the next sound on.

int32_t CmdSetSoundSetting(Game& game, const Args& args) {
  // Argument 0 is the group. In groups 2 to 4 argument 1 is the item and argument 2 its value, but
  // groups 0 and 1 have no item: there argument 1 is already the switch.
  SoundChannelManager& channels = game.channels;
  // `value` and `on` are two readings of the same argument 2, as a number and as a flag. The group
  // and item decide which one counts.
  const int item = args.number(1), value = args.number(2);
  const bool on = args.flag(2), third = args.flag(3);
  switch (args.number(0)) {
    case 0:
      channels.SetBgmEnable(args.flag(1), false);
      break;
    case 1:
      // Argument 2 is a mask here, so one call can switch several kinds, whereas group 2 sets a
      // single kind by its index.
      channels.SetKindMaskEnable(args.flag(1), args.byte(2), third, args.flag(4));
      break;
    case 2:
      // The arrays are indexed with a number straight from the script, so only 0 to 2 may pass.
      // Any other item is ignored, here and in group 3.
      if (item >= 0 && item < 3) channels.kindOn[item] = on;
      break;
    case 3:
      if (item >= 0 && item < 3) channels.loadLevel[item] = value;
      break;
    case 4:
      // At most one of these three lines acts, as `item` does not change between them. Argument 3
      // is passed on for items 0 and 1 only.
      if (item == 0) channels.SetMasterEnable(on, third);
      if (item == 1) channels.SetVolume(value, third);
      if (item == 2) channels.SetFlaggedVolume(value);
      break;
    default:
      break;
  }
  // The answer is 0 even for a group or item that does not exist, so a script gets no sign that
  // nothing was set.
  return 0;
}

int32_t CmdGetSoundSetting(Game& game, const Args& args) {
  const SoundChannelManager& channels = game.channels;
  const int item = args.number(1);
  // Guards both arrays below. For group 2 the && stops before the array is read; for group 3 the
  // conditional does. Item 3, for example, answers 0 in either group.
  const bool isKind = item >= 0 && item < 3;
  switch (args.number(0)) {
    case 0:
      return channels.bgmOn;
    case 1:
      // The setter takes a mask for this group, but the answer is the switch of kind 0 alone.
      // Group 2 reads the kinds one by one.
      return channels.kindOn[0];
    case 2:
      return isKind && channels.kindOn[item];
    case 3:
      return isKind ? channels.loadLevel[item] : 0;
    case 4:
      return item == 0   ? channels.masterOn
             : item == 1 ? channels.masterVolume()
             : item == 2 ? channels.flaggedVolume()
                         : 0;
    default:
      return 0;
  }
}

int32_t CmdSetSoundKindLevel(Game& game, const Args& args) {
  game.channels.SetKindLevel(args.number(0), args.flag(1), args.byte(2));
  return 0;
}

// Music

// The file at argument `i`, then the loop flag and the lead-in; an absent flag means looped, without lead-in.
BgmRequest requestedBgm(const Args& args, int i) {
  // With the flag absent, the argument behind it is not read at all. The request lists file,
  // lead-in, loop, while the script passes file, loop, lead-in. With i = 1, as in CmdFadeInBgm,
  // the file is argument 1, the flag 2 and the lead-in 3.
  if (args.isNone(i + 1)) return {args.text(i), {}, true};
  return {args.text(i), args.text(i + 2), args.flag(i + 1)};
}

int32_t CmdSetBgmVolume(Game& game, const Args& args) {
  game.channels.SetBgmVolume(args.number(0), args.number(1), true);
  return 0;
}

int32_t CmdSetBgmPan(Game& game, const Args& args) {
  game.channels.SetBgmPan(args.number(0));
  return 0;
}

int32_t CmdPlayBgm(Game& game, const Args& args) { return game.channels.PlayBgm(requestedBgm(args, 0)); }

int32_t CmdStopBgm(Game& game, const Args&) {
  game.channels.StopBgm();
  return 0;
}

int32_t CmdPauseBgm(Game& game, const Args&) { return game.channels.PauseBgm(); }
int32_t CmdResumeBgm(Game& game, const Args&) { return game.channels.ResumeBgm(); }

int32_t CmdFadeBgmVolume(Game& game, const Args& args) {
  // The target volume comes first and the time second. The fade-in, fade-out and cross-fade below
  // have the time at 0 instead.
  return game.channels.FadeBgmVolume(game.passTasks, args.number(0), args.word(1));
}

int32_t CmdFadeInBgm(Game& game, const Args& args) {
  return game.channels.FadeInBgm(game.passTasks, args.word(0), requestedBgm(args, 1));
}

int32_t CmdFadeOutBgm(Game& game, const Args& args) { return game.channels.FadeOutBgm(game.passTasks, args.word(0)); }

int32_t CmdCrossFadeBgm(Game& game, const Args& args) {
  const uint32_t time = args.word(0);
  // The second time at 4 counts only if the loop flag at 2 is there as well; an absent flag cuts
  // off all that follows it, just as in requestedBgm. With time 2000 and 500 at argument 4, the
  // call passes 2000 and 500. Without the flag it passes 2000 twice, and -1 as the last value.
  const bool more = !args.isNone(2) && !args.isNone(4);
  return game.channels.CrossFadeBgm(game.passTasks, time, more ? args.word(4) : time, requestedBgm(args, 1),
                                    more ? args.numberOr(5, -1) : -1);
}

int32_t CmdIsBgmPlaying(Game& game, const Args&) { return game.channels.IsBgmPlaying(); }
int32_t CmdGetBgmFadeState(Game& game, const Args&) { return game.channels.GetBgmFadeState(); }

// Takes a reference, so callers must have a buffer in hand; CmdGetSoundChannelBuffer tests its
// pointers first.
int32_t handleOf(const Args& args, const SoundBuffer& buffer) {
  return static_cast<int32_t>(args.handles().handleOf(&buffer, Family::kSound));
}

// Asks for the buffer of the current music slot without testing whether it plays. A script that
// needs to know that must use CmdIsBgmPlaying.
int32_t CmdGetBgmBuffer(Game& game, const Args& args) { return handleOf(args, game.channels.currentBgm().buffer); }

// Channels

int32_t CmdSetSoundChannelCount(Game& game, const Args& args) { return game.channels.SetChannelCount(args.number(0)); }

int32_t CmdSetSoundChannelVolume(Game& game, const Args& args) {
  return game.channels.SetChannelVolume(args.number(0), args.number(1), args.number(2));
}

int32_t CmdSetSoundChannelPan(Game& game, const Args& args) {
  return game.channels.SetChannelPan(args.number(0), args.number(1));
}

int32_t CmdSetSoundChannelKind(Game& game, const Args& args) {
  return game.channels.SetChannelKind(args.number(0), args.byte(1));
}

int32_t CmdLoadSoundChannel(Game& game, const Args& args) {
  // This and the stream command below differ only in the last argument, false here and true there;
  // all else about loading a channel is shared.
  return game.channels.LoadChannel(args.number(0), args.text(1), kSoundOnly, false);
}

int32_t CmdLoadSoundChannelStream(Game& game, const Args& args) {
  return game.channels.LoadChannel(args.number(0), args.text(1), kSoundOnly, true);
}

int32_t CmdUnloadSoundChannel(Game& game, const Args& args) {
  game.channels.UnloadChannel(args.number(0));
  return 0;
}

int32_t CmdPlaySoundChannel(Game& game, const Args& args) {
  return game.channels.PlayChannel(args.number(0), args.flag(1));
}

int32_t CmdStopSoundChannel(Game& game, const Args& args) { return game.channels.StopChannel(args.number(0)); }

int32_t CmdFadeSoundChannelVolume(Game& game, const Args& args) {
  // The result is always 0. The fade-in and fade-out below pass on the code of their call instead.
  game.channels.FadeChannelVolume(game.passTasks, args.number(0), args.number(1), args.word(2));
  return 0;
}

int32_t CmdFadeInSoundChannel(Game& game, const Args& args) {
  // The order is time, file, channel and then two flags. The channel is therefore at argument 2,
  // not at 0 as in most channel commands; CmdFadeOutSoundChannel has it at 1.
  return game.channels.FadeInChannel(game.passTasks, args.word(0), args.text(1), args.number(2), args.flag(3),
                                     args.flag(4));
}

int32_t CmdFadeOutSoundChannel(Game& game, const Args& args) {
  return game.channels.FadeOutChannel(game.passTasks, args.word(0), args.number(1));
}

int32_t CmdIsSoundChannelPlaying(Game& game, const Args& args) {
  return game.channels.IsChannelPlaying(args.number(0));
}

int32_t CmdGetSoundChannelFadeState(Game& game, const Args& args) {
  return game.channels.GetChannelFadeState(args.number(0));
}

int32_t CmdGetSoundChannelBuffer(Game& game, const Args& args) {
  const SoundChannelSlot* channel = game.channels.GetChannel(args.number(0));
  if (!channel) return 0;
  // An existing channel always gives a buffer: the active one if there is one, or else its `whole`
  // buffer. Only a channel number that GetChannel does not know answers 0.
  return channel->active ? handleOf(args, *channel->active) : handleOf(args, channel->whole);
}

int32_t CmdLoadVoiceChannel(Game& game, const Args& args) {
  constexpr int kFirst = 3;
  std::vector<int32_t> listed;
  // Argument 2 says how many numbers follow from argument 3 on. The memory test comes before each
  // read, so a count that is too large ends the list early instead of reading outside. With a
  // count of 3 and only two addresses inside the memory, two numbers are listed. A count of 0 or
  // less gives an empty list.
  for (int i = 0; i < args.number(2) && args.memory().contains(args.address(kFirst + i), 4); ++i) {
    listed.push_back(args.number(kFirst + i));
  }
  return LoadVoiceChannel(game, args.number(0), args.text(1), listed);
}

int32_t CmdLowerBgmForChannel(Game& game, const Args& args) {
  // The handle belongs to the fade task and not to a sound, hence the family kTask. It does not
  // fit the commands that expect a sound buffer.
  const SoundFadeTask* task = LowerMusicForChannel(game, game.passTasks, args.number(0), args.text(1));
  return static_cast<int32_t>(args.handles().handleOf(task, Family::kTask));
}

}  // namespace

// Each handler above needs an entry here, since nothing outside can name it. The settings of music
// and channels share this one family.
CommandFamily soundChannelCommands() {
  return {
      COMMAND(CmdSetSoundSetting),
      COMMAND(CmdGetSoundSetting),
      COMMAND(CmdSetSoundKindLevel),
      COMMAND(CmdSetBgmVolume),
      COMMAND(CmdSetBgmPan),
      COMMAND(CmdPlayBgm),
      COMMAND(CmdStopBgm),
      COMMAND(CmdPauseBgm),
      COMMAND(CmdResumeBgm),
      COMMAND(CmdFadeBgmVolume),
      COMMAND(CmdFadeInBgm),
      COMMAND(CmdFadeOutBgm),
      COMMAND(CmdCrossFadeBgm),
      COMMAND(CmdIsBgmPlaying),
      COMMAND(CmdGetBgmFadeState),
      COMMAND(CmdGetBgmBuffer),
      COMMAND(CmdSetSoundChannelCount),
      COMMAND(CmdSetSoundChannelVolume),
      COMMAND(CmdSetSoundChannelPan),
      COMMAND(CmdSetSoundChannelKind),
      COMMAND(CmdLoadSoundChannel),
      COMMAND(CmdLoadSoundChannelStream),
      COMMAND(CmdUnloadSoundChannel),
      COMMAND(CmdPlaySoundChannel),
      COMMAND(CmdStopSoundChannel),
      COMMAND(CmdFadeSoundChannelVolume),
      COMMAND(CmdFadeInSoundChannel),
      COMMAND(CmdFadeOutSoundChannel),
      COMMAND(CmdIsSoundChannelPlaying),
      COMMAND(CmdGetSoundChannelFadeState),
      COMMAND(CmdGetSoundChannelBuffer),
      COMMAND(CmdLoadVoiceChannel),
      COMMAND(CmdLowerBgmForChannel),
  };
}

}  // namespace vn
