// The sound of scripts and scenes. How it sounds is tested with the sound folder.
#include <gtest/gtest.h>

#include <cmath>

#include "gamekit/ogg.h"
#include "platform/common/mixer_core.h"
#include "scenario/engine/music.h"
#include "scenario/game_fixture.h"
#include "scenario/nvs/scene_sounds.h"

namespace vn {
namespace {

// Plays tones that the fixture makes itself, through script commands and through direct calls, and
// checks the answers, volumes and states that follow. Time moves on by frames, with a yield in a
// script or a loop in the test, so lengths can be checked by counting them. Longer scripts fold
// their checks into one number, a decimal digit for each, so that a 0 shows which one failed. The
// later fixtures build on this one, first with speakers and channels, then with the sounds of a
// scene.
struct SoundCommandTest : testing::Test {
  SoundCommandTest() {
    makeTone("BGM/BGM03.OGG", 10000);
    makeTone("BGM/BGM07A.OGG", 1000);
    makeTone("BGM/BGM07B.OGG", 10000);
    makeTone("se.ogg", 500);
    makeTone("VOICE/YMD001.OGG", 800);
    makeTone("VOICE/KAN001.OGG", 800);
  }
  // One channel of 16 bits at 22050 samples a second: 500 ms are 11025 samples or 22050 bytes. The
  // sine keeps the level well above silence, so tests can tell a tone from nothing.
  void makeTone(const std::string& name, int milliseconds) {
    std::vector<int16_t> samples;
    for (int i = 0; i < milliseconds * 22050 / 1000; ++i) samples.push_back(int16_t(16000 * std::sin(i * 0.1)));
    game.make(name, std::string(asText(gamekit::makeOgg(samples, {22050, 1, 16}))));
  }
  // The value of an expression in the game that is running.
  int32_t value(const std::string& expression) { return game.run("retNvsExp = " + expression); }
  // Rounds up to whole frames of 16 ms, so 500 ms become 32 frames or 512 ms, and 1100 ms become
  // 69 frames or 1104 ms.
  void frames(int milliseconds) {
    for (int i = 0; i < milliseconds; i += 16) game.RunFrame();
  }
  SoundChannelManager& channels() { return game.game->channels; }

  GameFixture game;
};

TEST_F(SoundCommandTest, BuffersLiveByTheirHandles) {
  // Destroying takes the address of the variable and sets it to 0, but `old` still holds the
  // former handle. That tells a stale handle, answered with 2, from an empty one, answered with 1.
  // If only the third check failed, the result would be 11011111.
  EXPECT_EQ(game.run(R"(
    local sound
    local twin
    local old
    sound = CreateSoundBuffer("se.ogg", 2)
    twin = DuplicateSoundBuffer(sound)
    retNvsExp = GetSoundBufferLength(twin) == 500 and PlaySoundBufferLooped(twin) == 0
    old = sound
    retNvsExp = retNvsExp * 10 + (DestroySoundBuffer(&sound) == 0 and sound == 0)
    retNvsExp = retNvsExp * 10 + (PlaySoundBuffer(old) == -1)
    retNvsExp = retNvsExp * 10 + (DestroySoundBuffer(&old) == 2)
    retNvsExp = retNvsExp * 10 + (DestroySoundBuffer(&sound) == 1)
    retNvsExp = retNvsExp * 10 + (DuplicateSoundBuffer(CreateStreamSoundBuffer("se.ogg")) == 2)
    retNvsExp = retNvsExp * 10 + (CreateSoundBuffer("missing.ogg", 0) == 0)
    DestroyAllSoundBuffers()
    retNvsExp = retNvsExp * 10 + (SetSoundBufferVolume(twin, 5) == -2 and GetSoundBufferLength(twin) == 0)
  )"),
            11111111);
}

TEST_F(SoundCommandTest, BuffersTellWhatTheyAre) {
  // The adjustment is relative: a volume of 256 less 56 is 200, and 22050 plus 50 is 22100, while
  // the change of 20000 ends at 10000. Asking for the sample just behind the data must give 0 and
  // not read on.
  EXPECT_EQ(game.run(R"(
    local sound
    local a
    local b
    local c
    sound = CreateSoundBuffer("se.ogg", 2)
    GetSoundBufferFormat(sound, &a, &b, &c)
    retNvsExp = a == 1 and b == 22050 and c == 16
    AdjustSoundBuffer(sound, -56, 20000, 50)
    GetSoundBufferSettings(sound, &a, &b, &c)
    retNvsExp = retNvsExp * 10 + (a == 200 and b == 10000 and c == 22100)
    retNvsExp = retNvsExp * 10 + (GetSoundBufferLevel(sound, 4000, 8) == 7)
    retNvsExp = retNvsExp * 10 + (GetSoundBufferSample(sound, GetSoundBufferDataSize(sound)) == 0)
    retNvsExp = retNvsExp * 10 + (WriteWaveFile("se.ogg", "OUT.WAV") == 0)
  )"),
            11111);
  // The half second of sound is 22050 bytes, and the remaining 46 are what the file holds besides
  // its samples.
  EXPECT_EQ(game.textOf("OUT.WAV").size(), 46u + 22050);
}

TEST_F(SoundCommandTest, ChannelsPlayAndStop) {
  EXPECT_EQ(value(R"(SetSoundChannelCount(12))"), 0);
  // Loaded while there are twelve channels. The script then cuts them to four, and channel 0 must
  // keep its buffer, while channel 4 has none any more.
  EXPECT_EQ(channels().LoadChannel(0, "se.ogg", 0, false), 0);
  // The frame count needs two digits, so that step multiplies by 100: 111 becomes 11132, and the
  // last check makes it 111321.
  EXPECT_EQ(game.run(R"(
    SetSoundChannelCount(4)
    SetSoundChannelKind(1, 4)
    retNvsExp = GetSoundChannelBuffer(0) != 0 and GetSoundChannelBuffer(4) == 0
    LoadSoundChannel(1, "se.ogg")
    retNvsExp = retNvsExp * 10 + (PlaySoundChannel(1, 0) == 0 and IsSoundChannelPlaying(1))
    SetSoundSetting(4, 2, 128)
    local volume
    GetSoundBufferSettings(GetSoundChannelBuffer(1), &volume, 0, 0)
    retNvsExp = retNvsExp * 10 + (volume == 128 and GetSoundSetting(4, 2) == 128)
    local i
    i = 0
    while IsSoundChannelPlaying(1) {
      i += 1
      yield
    }
    retNvsExp = retNvsExp * 100 + i
    SetSoundSetting(2, 0, 0)
    retNvsExp = retNvsExp * 10 + (GetSoundSetting(1, 0) == 0 and PlaySoundChannel(0, 1) == -1)
  )"),
            111 * 1000 + 320 + 1);  // half a second is 32 frames of 16 ms
}

TEST_F(SoundCommandTest, MusicPlaysFadesAndIsLowered) {
  // The music is lowered only for a channel that sounds: the same command gives 0 before the
  // channel is played and a task after it.
  EXPECT_EQ(game.run(R"(
    SetSoundChannelCount(2)
    LoadSoundChannel(0, "se.ogg")
    retNvsExp = PlayBgm("BGM/BGM03.OGG", 65535, "missing.ogg") == 0 and IsBgmPlaying() == 1
    retNvsExp = retNvsExp * 10 + (PlayBgm("BGM/BGM03.OGG") == -1)
    retNvsExp = retNvsExp * 10 + (LowerBgmForChannel(0, "0.5") == 0)
    PlaySoundChannel(0, 0)
    local task
    task = LowerBgmForChannel(0, 0)
    retNvsExp = retNvsExp * 10 + (task != 0)
    CrossFadeBgm(1000, "BGM/BGM07B.OGG", 1, "BGM/BGM07A.OGG", 65535, 20)
    yield
    yield
    retNvsExp = retNvsExp * 10 + (IsBgmPlaying() == 2 and GetBgmFadeState() == 4)
    retNvsExp = retNvsExp * 10 + (PauseSoundBuffer(GetBgmBuffer()) == 0)
    StopBgm()
    retNvsExp = retNvsExp * 10 + (IsBgmPlaying() == 0)
  )"),
            1111111);
}

TEST_F(SoundCommandTest, MusicKeepsItsVolumeWhenNoneIsTold) {
  // The volume must first be seen to lie strictly between 0 and 256. Otherwise music that simply
  // started at full volume could pass for music that kept it. The second volume is read only when
  // the fade is over, from the music that took over.
  EXPECT_EQ(game.run(R"(
    local volume
    local after
    PlayBgm("BGM/BGM03.OGG")
    SetBgmVolume(40, -1)
    GetSoundBufferSettings(GetBgmBuffer(), &volume)
    CrossFadeBgm(300, "BGM/BGM07B.OGG", 1, "BGM/BGM07A.OGG", 100)
    yield
    while GetBgmFadeState() != 0 { yield }
    GetSoundBufferSettings(GetBgmBuffer(), &after)
    retNvsExp = volume > 0 and volume < 256 and after == volume
  )"),
            1);
}

TEST_F(SoundCommandTest, PlayersAreToldThatThereIsNoSound) {
  MixerCore deaf({.hasDevice = false});
  SoundSystem sound(deaf, game.files);
  // A second game on the same files, window and settings, but with a mixer that has no device.
  // What it tells the player therefore arrives in the window of the fixture.
  Game silent(game.services(sound));
  constexpr int kSetPrimarySoundFormat = 596;
  EXPECT_EQ(silent.callCommand(kSetPrimarySoundFormat, Args(*game.world, {0})), 2);
  ASSERT_EQ(game.window.told.size(), 1);
  EXPECT_TRUE(game.window.told[0].starts_with("サウンドカード"));
  EXPECT_EQ(silent.channels.PlayBgm({"se.ogg", "", true}), 0);  // and the game goes on
  // The setting silences only the message: the command still answers 2, and the count of messages
  // stays at one.
  game.settings.game.soundNotice = 0;
  EXPECT_EQ(silent.callCommand(kSetPrimarySoundFormat, Args(*game.world, {0})), 2);
  EXPECT_EQ(game.window.told.size(), 1);
}

TEST_F(SoundCommandTest, DeviceAndDecodersCanBeSet) {
  EXPECT_EQ(value("SetPrimarySoundFormat(0)"), 0);
  EXPECT_EQ(value("SetPrimarySoundFormat(2)"), 0);
  EXPECT_EQ(value("SetPrimarySoundFormat(1, 22)"), 0);
  EXPECT_EQ(value("SetPrimarySoundFormat(2, 48000, 12)"), -2);
  EXPECT_EQ(value("SetSoundFileReading(1)"), 0);
  EXPECT_TRUE(game.sound.decoders.wholeFileOnly);
  // Mode 2 leaves the choice to the user's setting, so the 0 given here must undo what mode 1 has
  // just switched on.
  game.settings.user.readSoundsWhole = 0;
  value("SetSoundFileReading(2)");
  EXPECT_FALSE(game.sound.decoders.wholeFileOnly);
  EXPECT_EQ(value("LoadSoundPlugin(\"plugin/missing.ysp\")"), 2);
  EXPECT_EQ(value("CallSoundPluginAssist(99, 1)"), -2);
}

struct MusicTest : SoundCommandTest {
  // Speakers are known by the first letters of a voice's name, here YMD and KAN. Only the second
  // speaker names a voice of its own, KAN001, and the tests rely on that difference.
  MusicTest() {
    game.run("speaker \"山田\", \"？？？\", \"YMD\"\nspeaker \"神田\", \"\", \"KAN\", \"KAN001\"\n");
    channels().SetChannelCount(12);
    channels().SetChannelKind(6, 4);
  }
  const std::string& music() { return channels().currentBgm().mainName; }
};

TEST_F(MusicTest, MusicHasNumbers) {
  Game& g = *game.game;
  EXPECT_EQ(PlayBgmByNumber(g, 3, 0, true), 0);
  EXPECT_EQ(music(), "BGM\\BGM03.OGG");
  frames(500);
  // The same number again must not start the music anew: the position is still about 512 ms, the
  // 32 frames that have passed.
  EXPECT_EQ(PlayBgmByNumber(g, 3, 0, true), 0);
  EXPECT_NEAR(channels().currentBgm().buffer.GetPositionMs(), 512, 1);

  EXPECT_EQ(PlayBgmByNumber(g, 7, 1000, true), 0);
  EXPECT_EQ(channels().GetBgmFadeState(), 4);
  // The fade takes 1000 ms and this runs for 1104, so the change is complete when the names are
  // read.
  frames(1100);
  EXPECT_EQ(music(), "BGM\\BGM07B.OGG");
  EXPECT_EQ(channels().currentBgm().introName, "BGM\\BGM07A.OGG");

  EXPECT_EQ(PlayBgmByNumber(g, 0, 500, true), 0);
  EXPECT_EQ(channels().GetBgmFadeState(), 3);
  // Asking for silence a second time does not begin another fade. It ends the one under way, and
  // the music stops at once.
  EXPECT_EQ(PlayBgmByNumber(g, 0, 500, true), 0);
  EXPECT_EQ(channels().IsBgmPlaying(), 0);
  EXPECT_EQ(PlayBgmByNumber(g, 3, 500, true), 0);
  EXPECT_EQ(channels().GetBgmFadeState(), 2);

  // The answer is 0 although nothing new plays, so only the remembered number shows that the old
  // music was kept. Without a fade the same request fails with 1 and forgets the number.
  EXPECT_EQ(PlayBgmByNumber(g, 55, 500, true), 0);  // there is no such music: the old one goes on
  EXPECT_EQ(g.musicNumber, 3);
  EXPECT_EQ(PlayBgmByNumber(g, 55, 0, true), 1);
  EXPECT_EQ(g.musicNumber, 0);
  // The file appears only after the failures, so a missing file must not be remembered as missing.
  makeTone("BGM/BGM55.OGG", 1000);
  EXPECT_EQ(PlayBgmByNumber(g, 55, 0, true), 0);  // it was there too late
}

TEST_F(MusicTest, VoicesBelongToSpeakers) {
  Game& g = *game.game;
  std::vector<VoiceGroup>& speakers = g.scripts.voices.groups;
  ASSERT_EQ(speakers.size(), 2u);
  // With a negative channel nothing needs to be loaded: KAN002 has no file and is still answered.
  // The 2 is for the voice that the speaker's own line names.
  EXPECT_EQ(LoadVoiceChannel(g, -1, "KAN002"), 1);
  EXPECT_EQ(LoadVoiceChannel(g, -1, "KAN001"), 2);
  EXPECT_EQ(LoadVoiceChannel(g, -2, "KAN002"), 1);
  EXPECT_EQ(LoadVoiceChannel(g, 6, "XYZ001"), -3);
  EXPECT_EQ(LoadVoiceChannel(g, 6, ""), -3);

  EXPECT_TRUE(speakers[0].marked);
  speakers[0].volume = 64;
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001"), 0);
  EXPECT_FALSE(speakers[0].marked);
  EXPECT_EQ(channels().GetChannel(6)->whole.GetVolume(), 64);
  EXPECT_EQ(channels().GetChannel(6)->whole.GetLevel(4000, 8), 0u);
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001", {5, 0}), 1);
  EXPECT_EQ(channels().GetChannel(6)->whole.GetLevel(4000, 8), 7u);
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001", {5, 6}), -1);

  // The speaker is known here but the file is not there, which is told apart from the unknown
  // speaker's -3.
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD002"), -4);

  speakers[0].enabled = 0;
  // Set again by hand, because the load above has cleared it. A voice that is refused for its
  // speaker clears the mark as well.
  speakers[0].marked = 1;
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001"), -2);
  EXPECT_FALSE(speakers[0].marked);
  speakers[0].enabled = 1;
  channels().kindOn[2] = false;
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001"), -2);

  channels().kindOn[2] = true;
  g.scripts.voices = {};  // a game without voice information
  EXPECT_EQ(LoadVoiceChannel(g, 6, "YMD001"), -1);
  // The refusal leaves the channel as it was, with an earlier voice still loaded.
  EXPECT_TRUE(channels().GetChannel(6)->active);
}

TEST_F(MusicTest, SettingsComeIntoForce) {
  AppConfig& config = game.settings.config;
  config.masterVolume = 128;
  config.effectsVolume = 64;
  config.voicesOn = 0;
  PlayBgmByNumber(*game.game, 3, 0, true);
  ApplySoundSettings(*game.game);
  // The music's own 150 is scaled by the master volume, 128 of 256, which gives 75. The effect
  // below gets 64 * 128 / 256 = 32 in the same way.
  EXPECT_EQ(channels().currentBgm().buffer.GetVolume(), 150 / 2);
  channels().LoadChannel(0, "se.ogg", 0, false);
  EXPECT_EQ(channels().GetChannel(0)->whole.GetVolume(), 32);
  EXPECT_EQ(LoadVoiceChannel(*game.game, 6, "YMD001"), -2);
  config.musicOn = 0;
  ApplySoundSettings(*game.game);
  EXPECT_EQ(channels().IsBgmPlaying(), 0);
  config.musicOn = 1;
  ApplySoundSettings(*game.game);
  EXPECT_EQ(channels().IsBgmPlaying(), 1);

  channels().PlayChannel(0, true);
  // At 100 percent there is nothing to lower, so no task is started. At 65 there is one.
  config.musicDuringVoices = 100;
  EXPECT_FALSE(LowerMusicForChannel(*game.game, game.frameTasks, 0));
  config.musicDuringVoices = 65;
  EXPECT_TRUE(LowerMusicForChannel(*game.game, game.frameTasks, 0));
  frames(600);
  // 150 * 0.65 is 97.5, cut to 97, and half of that in whole numbers is 48. The order of the
  // roundings matters for an exact comparison.
  EXPECT_EQ(channels().currentBgm().buffer.GetVolume(), int(150 * 0.65) / 2);
}

struct SceneSoundsTest : MusicTest {
  // Built after the base fixture has set up twelve channels. The scene's four places, 0 to 3, are
  // channels 8 to 11.
  SceneSounds sounds{*game.game};
};

TEST_F(SceneSoundsTest, TakesChannelsInTurn) {
  // Five sounds for four places: the fifth comes round to place 0 again. It is the only one that
  // loops, so it is the one remembered there.
  for (int i = 0; i < 5; ++i) EXPECT_EQ(sounds.PlaySound("se.ogg", -1, false, i == 4), 0);
  for (int i = 8; i < 12; ++i) EXPECT_TRUE(channels().IsChannelPlaying(i));
  EXPECT_EQ(sounds.loops()[0].file, "se.ogg");
  EXPECT_EQ(sounds.PlaySound("se.ogg", 3, true, true), 0);
  EXPECT_TRUE(sounds.loops()[3].streamed);
  // A looped sound would never end by itself, so the wait stops it and answers 2 instead of
  // hanging.
  EXPECT_EQ(sounds.WaitSoundEnd(3, {}), 2);
  EXPECT_FALSE(channels().IsChannelPlaying(11));
  EXPECT_EQ(sounds.PlaySound("", 3, true, true), 0);  // what is loaded there
  EXPECT_EQ(sounds.WaitSoundEnd(3, {}), 2);
  EXPECT_EQ(sounds.WaitSoundEnd(1, {}), 0);
  EXPECT_TRUE(channels().IsChannelPlaying(8));
  EXPECT_EQ(sounds.PlaySound("missing.ogg", -1, false, false), 1);
  EXPECT_EQ(sounds.FadeInSound("se.ogg", 100, 2, false), 0);
  EXPECT_TRUE(sounds.loops()[2].file.empty());  // sounds once, also after a load
  EXPECT_EQ(sounds.WaitSoundFade(2, {}, false), 0);
  EXPECT_EQ(sounds.FadeOutSound(1000, 0), 0);
  // The player's wish to go on is there at once, so the wait answers 1 long before the 1000 ms are
  // over. The sound must then be silent and not go on fading.
  EXPECT_EQ(sounds.WaitSoundFade(
                0, [] { return true; }, true),
            1);
  EXPECT_FALSE(channels().IsChannelPlaying(8));
  sounds.UnloadSounds();
  EXPECT_FALSE(channels().GetChannel(8)->active);

  game.settings.config.effectsOn = 0;
  EXPECT_EQ(sounds.PlaySound("se.ogg", 0, false, false), 0);
  // With effects off a looped sound still counts as played and is remembered, although its channel
  // stays silent.
  EXPECT_EQ(sounds.PlaySound("se.ogg", 1, false, true), 0);
  EXPECT_FALSE(channels().IsChannelPlaying(9));
  EXPECT_EQ(sounds.loops()[1].file, "se.ogg");  // for the day when they are on
}

TEST_F(SceneSoundsTest, VoicesAndMusicEndTheirWaits) {
  EXPECT_EQ(sounds.PlayVoice("YMD001", false), 0);
  // A negative number means a channel itself, so -6 waits for the voice on channel 6.
  EXPECT_EQ(sounds.WaitSoundEnd(-6, {}), 0);
  // INT32_MIN has no positive counterpart, so simply turning its sign would overflow. Both
  // extremes must be answered like a place where nothing sounds.
  for (const int none : {INT32_MIN, INT32_MAX}) EXPECT_EQ(sounds.WaitSoundEnd(none, {}), 0);
  EXPECT_EQ(sounds.PlayVoice("nobody", false), 3);
  game.game->scripts.voices.groups[0].enabled = 0;
  EXPECT_EQ(sounds.PlayVoice("YMD001", false), 2);
  // The speaker is still switched off here, yet the answer changes from 2 to 1: the general switch
  // for voices is asked first.
  game.settings.config.voicesOn = 0;
  EXPECT_EQ(sounds.PlayVoice("YMD001", false), 1);

  // This music plays only once, so the wait ends by itself. The numbered music after it is
  // repeated and needs the player to end the wait, which leaves the music playing.
  channels().PlayBgm({"se.ogg", "", false});
  EXPECT_EQ(sounds.WaitBgmEnd({}), 0);
  PlayBgmByNumber(*game.game, 3, 0, true);
  EXPECT_EQ(sounds.WaitBgmEnd([] { return true; }), 1);
  EXPECT_EQ(channels().IsBgmPlaying(), 1);
  // Only five frames remain, and nobody asks to go on. The wait has to notice that the game is
  // ending and answer -1.
  game.framesLeft = 5;
  EXPECT_EQ(sounds.WaitBgmEnd({}), -1);
}

}  // namespace
}  // namespace vn
