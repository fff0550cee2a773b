// Sound buffers that scripts make and keep by handle. Those of a music slot or channel can be used too, except that
// they are not the scripts' to destroy.
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "sound/sound_system.h"
#include "sound/wave_writer.h"

namespace vn {
namespace {

// What `use` does with the buffer at argument 0; `none` without one.
template <class Use>
int32_t withBuffer(const Args& args, int32_t none, Use use) {
  // `use` runs only when argument 0 gives a SoundBuffer, so the lambdas below can take a reference
  // and need no null test. The cast lets them return bool, unsigned or int alike.
  SoundBuffer* buffer = args.object<SoundBuffer>(0);
  return buffer ? static_cast<int32_t>(use(*buffer)) : none;
}

int32_t handleOf(const Args& args, const SoundBuffer* buffer) {
  return static_cast<int32_t>(args.handles().handleOf(buffer, Family::kSound));
}

// The list

int32_t CmdDestroyAllSoundBuffers(Game& game, const Args&) {
  game.sound.buffers.DestroyAll();
  return 0;
}

int32_t CmdCreateSoundBuffer(Game& game, const Args& args) {
  // The variable has no starting value, so AddStatic must assign it on failure too. Its return
  // code is not used: the script learns the outcome from the handle alone.
  SoundBuffer* buffer;
  game.sound.buffers.AddStatic(buffer, args.text(0), args.byte(1));
  return handleOf(args, buffer);
}

int32_t CmdDuplicateSoundBuffer(Game& game, const Args& args) {
  return withBuffer(args, 0, [&](SoundBuffer& source) {
    constexpr int kStreams = 2;
    SoundBuffer* buffer;
    // AddDuplicate runs in the condition and so has set `buffer` before handleOf reads it. Its
    // result 2 reaches the script as the number 2 in place of a handle; with any other result the
    // script gets the handle of `buffer`.
    return game.sound.buffers.AddDuplicate(buffer, &source) == kStreams ? kStreams : handleOf(args, buffer);
  });
}

// Serves both stream commands. The plain one passes an empty second text and the Ex one passes
// argument 1, so a change here affects both.
int32_t createStream(Game& game, const Args& args, std::string_view second) {
  SoundBuffer* buffer;
  game.sound.buffers.AddStreaming(buffer, args.text(0), second);
  return handleOf(args, buffer);
}
int32_t CmdCreateStreamSoundBuffer(Game& game, const Args& args) { return createStream(game, args, {}); }
int32_t CmdCreateStreamSoundBufferEx(Game& game, const Args& args) { return createStream(game, args, args.text(1)); }

// Takes the variable that holds the handle, not the handle itself, so that it can clear the
// script's copy. A second call with the same variable then finds 0 and answers 1.
int32_t CmdDestroySoundBuffer(Game& game, const Args& args) {
  constexpr int kNone = 1, kNotListed = 2;
  const Out variable = args.variable(0);
  // A missing variable is treated like one that holds 0; both end in kNone without a lookup.
  const auto handle = variable ? static_cast<Handle>(variable.get()) : 0;
  if (handle == 0) return kNone;
  const SoundBuffer* buffer = args.handles().find<SoundBuffer>(handle);
  // Finding the buffer by its handle is not enough: Remove must also accept it as one of the
  // list's own. A buffer that a music slot or channel owns has a handle too, and this is the step
  // that keeps it from being destroyed here.
  if (!buffer || game.sound.buffers.Remove(buffer) != 0) return kNotListed;
  // Cleared only after the removal has worked. When it is refused, the script keeps a handle that
  // may still be good.
  variable.set(0);
  return 0;
}

int32_t CmdPauseAllSoundBuffers(Game& game, const Args&) {
  game.sound.buffers.PauseAll();
  return 0;
}

int32_t CmdResumeAllSoundBuffers(Game& game, const Args&) {
  game.sound.buffers.ResumeAll();
  return 0;
}

int32_t CmdStopAllSoundBuffers(Game& game, const Args&) {
  game.sound.buffers.StopAll();
  return 0;
}

// One buffer

int32_t CmdPlaySoundBuffer(Game&, const Args& args) {
  // The answer is -1 without a buffer, and otherwise whatever the buffer's own method returns. The
  // other commands of this group follow the same pattern, though some have another value for a
  // missing buffer.
  return withBuffer(args, -1, [](SoundBuffer& buffer) { return buffer.Play(); });
}

int32_t CmdPlaySoundBufferLooped(Game&, const Args& args) {
  return withBuffer(args, -1, [](SoundBuffer& buffer) { return buffer.PlayLooped(); });
}

int32_t CmdPauseSoundBuffer(Game&, const Args& args) {
  return withBuffer(args, -1, [](SoundBuffer& buffer) { return buffer.Pause(); });
}

int32_t CmdResumeSoundBuffer(Game&, const Args& args) {
  return withBuffer(args, -1, [](SoundBuffer& buffer) { return buffer.Resume(); });
}

int32_t CmdStopSoundBuffer(Game&, const Args& args) {
  return withBuffer(args, -1, [](SoundBuffer& buffer) { return buffer.Stop(); });
}

int32_t CmdFadeInSoundBuffer(Game& game, const Args& args) {
  // A missing buffer answers -2 here, in the fade-out and in the volume command, not -1 as when
  // playing. The fade is given game.passTasks, the same tasks that the music and channel fades
  // use.
  return withBuffer(args, -2,
                    [&](SoundBuffer& buffer) { return buffer.FadeIn(game.passTasks, args.word(1), args.flag(2)); });
}

int32_t CmdFadeOutSoundBuffer(Game& game, const Args& args) {
  return withBuffer(args, -2, [&](SoundBuffer& buffer) { return buffer.FadeOut(game.passTasks, args.word(1)); });
}

int32_t CmdSetSoundBufferPosition(Game&, const Args& args) {
  // The position is in milliseconds, the same unit that CmdGetSoundBufferPosition returns, so a
  // value read there can be passed back here.
  return withBuffer(args, -1, [&](SoundBuffer& buffer) { return buffer.SetPositionMs(args.word(1)); });
}

int32_t CmdGetSoundBufferFormat(Game&, const Args& args) {
  return withBuffer(args, -1, [&](SoundBuffer& buffer) {
    // Three answers are possible: -1 without a buffer, 1 for a buffer that has no format, and 0
    // once all three variables are set. In the first two cases the variables keep their old
    // values.
    if (!buffer.GetFormat()) return 1;
    // For 16-bit stereo at 44100 Hz, variables 1 to 3 receive 2, 44100 and 16.
    args.out(1).set(buffer.GetFormat()->channels);
    args.out(2).set(static_cast<int32_t>(buffer.GetFormat()->rate));
    args.out(3).set(buffer.GetFormat()->bits);
    return 0;
  });
}

int32_t CmdGetSoundBufferLength(Game&, const Args& args) {
  // A missing buffer gives 0, so a script cannot tell it from a sound of length 0 by this call
  // alone. The position and the data size answer in the same way.
  return withBuffer(args, 0, [](SoundBuffer& buffer) { return buffer.GetLengthMs(); });
}

int32_t CmdGetSoundBufferPosition(Game&, const Args& args) {
  return withBuffer(args, 0, [](SoundBuffer& buffer) { return buffer.GetPositionMs(); });
}

int32_t CmdSetSoundBufferVolume(Game&, const Args& args) {
  // Volume and pan are read as signed numbers, while the frequency below is read as an unsigned
  // word.
  return withBuffer(args, -2, [&](SoundBuffer& buffer) { return buffer.SetVolume(args.number(1)); });
}

int32_t CmdSetSoundBufferPan(Game&, const Args& args) {
  return withBuffer(args, -1, [&](SoundBuffer& buffer) { return buffer.SetPan(args.number(1)); });
}

int32_t CmdSetSoundBufferFrequency(Game&, const Args& args) {
  return withBuffer(args, -1, [&](SoundBuffer& buffer) { return buffer.SetFrequency(args.word(1)); });
}

int32_t CmdAdjustSoundBuffer(Game&, const Args& args) {
  return withBuffer(args, -1, [&](SoundBuffer& buffer) {
    return buffer.AdjustSettings(args.number(1), args.number(2), args.number(3));
  });
}

int32_t CmdGetSoundBufferSettings(Game&, const Args& args) {
  return withBuffer(args, -1, [&](SoundBuffer& buffer) {
    // The volume is handed out before the test for a loaded sound, so it is valid with answer 1 as
    // well. Pan and frequency are set only with answer 0; a script must check for that before it
    // uses variables 2 and 3.
    args.out(1).set(buffer.GetVolume());
    if (!buffer.IsLoaded()) return 1;
    args.out(2).set(buffer.GetPan());
    args.out(3).set(static_cast<int32_t>(buffer.GetFrequency()));
    return 0;
  });
}

int32_t CmdGetSoundBufferDataSize(Game&, const Args& args) {
  return withBuffer(args, 0, [](SoundBuffer& buffer) { return buffer.GetDataSize(); });
}

// What a whole sound keeps

int32_t CmdGetSoundBufferSample(Game&, const Args& args) {
  // Asks for a StaticSoundBuffer and not for any SoundBuffer, which is why withBuffer does not
  // serve here. If argument 0 does not give one, the answer is 0; the level command below does the
  // same.
  const auto* buffer = args.object<StaticSoundBuffer>(0);
  return buffer ? buffer->GetSample(args.word(1)) : 0;
}

int32_t CmdGetSoundBufferLevel(Game&, const Args& args) {
  const auto* buffer = args.object<StaticSoundBuffer>(0);
  return buffer ? static_cast<int32_t>(buffer->GetLevel(args.word(1), args.word(2))) : 0;
}

int32_t CmdWriteWaveFile(Game& game, const Args& args) {
  // Works from file to file, with argument 0 as the source and 1 as the target. No buffer or
  // handle takes part; only the decoders of the sound system are borrowed.
  return DecodeToWaveFile(args.text(0), args.text(1), game.sound.decoders);
}

}  // namespace

// The order of the entries differs from that of the definitions above. A handler that is left out
// still compiles but cannot be reached through this table.
CommandFamily soundBufferCommands() {
  return {
      COMMAND(CmdDestroyAllSoundBuffers),
      COMMAND(CmdCreateSoundBuffer),
      COMMAND(CmdDuplicateSoundBuffer),
      COMMAND(CmdCreateStreamSoundBuffer),
      COMMAND(CmdCreateStreamSoundBufferEx),
      COMMAND(CmdDestroySoundBuffer),
      COMMAND(CmdPlaySoundBuffer),
      COMMAND(CmdPlaySoundBufferLooped),
      COMMAND(CmdPauseSoundBuffer),
      COMMAND(CmdResumeSoundBuffer),
      COMMAND(CmdStopSoundBuffer),
      COMMAND(CmdFadeInSoundBuffer),
      COMMAND(CmdFadeOutSoundBuffer),
      COMMAND(CmdPauseAllSoundBuffers),
      COMMAND(CmdResumeAllSoundBuffers),
      COMMAND(CmdStopAllSoundBuffers),
      COMMAND(CmdSetSoundBufferPosition),
      COMMAND(CmdGetSoundBufferFormat),
      COMMAND(CmdGetSoundBufferLength),
      COMMAND(CmdGetSoundBufferPosition),
      COMMAND(CmdSetSoundBufferVolume),
      COMMAND(CmdSetSoundBufferPan),
      COMMAND(CmdSetSoundBufferFrequency),
      COMMAND(CmdAdjustSoundBuffer),
      COMMAND(CmdGetSoundBufferSettings),
      COMMAND(CmdGetSoundBufferDataSize),
      COMMAND(CmdGetSoundBufferSample),
      COMMAND(CmdGetSoundBufferLevel),
      COMMAND(CmdWriteWaveFile),
  };
}

}  // namespace vn
