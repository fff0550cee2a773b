/*
 * Checks how sound files are opened and read through sound.decoders, and how they are turned into
 * wave files. The tests write whole, damaged, joined or specially marked files into the game
 * through the fixture, open them by name and compare format, length, position and samples. A small
 * decoder of its own, registered next to the one for Ogg, shows how a file passes from one decoder
 * to the next.
 */
#include <gtest/gtest.h>
#include <ogg/ogg.h>

#include <numeric>

#include "platform/log.h"
#include "sound/ogg_vorbis.h"
#include "sound/sound_fixture.h"
#include "sound/wave_writer.h"

namespace vn {
namespace {

struct DecoderTest : SoundFixture {};

TEST_F(DecoderTest, TellsFormatAndPlaces) {
  for (const SampleFormat& format : {SampleFormat{44100, 1, 16}, SampleFormat{22050, 2, 16}}) {
    const Samples original = tone(format, 1500);
    make("a.ogg", original, format);
    const auto decoder = sound.decoders.OpenDecoder("A.OGG");
    ASSERT_TRUE(decoder);
    EXPECT_EQ(decoder->GetFormat(), format);
    EXPECT_EQ(decoder->GetLengthMs(), 1500u);
    EXPECT_EQ(decoder->GetTotalBytes(), original.size() * 2);

    const Samples all = decode("a.ogg");
    ASSERT_EQ(all.size(), original.size());
    // Vorbis is lossy, so samples are only near the original. The exact comparison further down is
    // between two decodings.
    for (size_t i = 0; i < all.size(); ++i) ASSERT_NEAR(all[i], original[i], 1500) << i;

    // The length itself is already out of range. From 1000 of 1500 ms a third is left: with 66150
    // samples, 22050 of them or 44100 bytes. The expression all.size() * 2 / 3 gives that as
    // bytes, and in the comparison it is the index 44100 where the rest begins.
    EXPECT_EQ(decoder->Seek(1500), 5);
    EXPECT_EQ(decoder->Seek(1000), 0);
    EXPECT_EQ(decoder->Tell(), 1000u);
    Samples rest(all.size());
    EXPECT_EQ(decoder->Read(rest.data(), uint32_t(rest.size() * 2)), all.size() * 2 / 3);
    EXPECT_TRUE(std::equal(all.begin() + all.size() * 2 / 3, all.end(), rest.begin()));
    EXPECT_TRUE(decoder->AtEnd());
    EXPECT_EQ(decoder->Seek(0), 0);
    EXPECT_FALSE(decoder->AtEnd());
  }
}

TEST_F(DecoderTest, DamagedFilesEnd) {
  const Bytes whole = gamekit::makeOgg(noise(3000), kStereo);
  std::string text(asText(whole));
  game.make("cut.ogg", text.substr(0, text.size() / 2));
  EXPECT_GT(decode("cut.ogg").size(), 44100u);

  std::string holed = text;
  std::fill_n(holed.begin() + holed.size() / 2, 3000, 'x');
  game.make("holed.ogg", holed);
  // The whole has 264600 samples and the hole starts about the middle of the file, so more than
  // half of them means that reading went on behind it.
  EXPECT_GT(decode("holed.ogg").size(), 3u * 44100);  // passed over

  for (const std::string& bad : {std::string(), std::string("OggS"), text.substr(0, 3000), std::string(5000, 'x')}) {
    game.make("bad.ogg", bad);
    int error = 0;
    const auto decoder = sound.decoders.OpenDecoder("bad.ogg", &error);
    // A bad file may be refused or may open and give no samples; both count as handled.
    EXPECT_TRUE(!decoder || decode("bad.ogg").empty()) << bad.size();
    EXPECT_TRUE(decoder || error == 1 || error == 3);
  }
  int error = 0;
  EXPECT_FALSE(sound.decoders.OpenDecoder("missing.ogg", &error));
  EXPECT_EQ(error, 3);
}

// The same stream under another number, as joined files have them.
std::string renumbered(std::string file, int number) {
  // Walks from page to page, so the file must be made of whole Ogg pages from its first byte. The
  // byte at 26 counts the sizes that follow from 27 on, and their sum is the length of the page's
  // body. The checksum covers the header, so it has to be made anew once the number has changed.
  for (size_t at = 0; at < file.size();) {
    auto* const header = reinterpret_cast<unsigned char*>(&file[at]);
    const long parts = header[26], size = std::accumulate(header + 27, header + 27 + parts, 0L);
    header[14] = static_cast<unsigned char>(number);
    ogg_page page{header, 27 + parts, header + 27 + parts, size};
    ogg_page_checksum_set(&page);
    at += static_cast<size_t>(27 + parts + size);
  }
  return file;
}

TEST_F(DecoderTest, JoinedFilesEndWhereTheirFormatChanges) {
  const auto part = [](const SampleFormat& format, int number) {
    return renumbered(std::string(asText(gamekit::makeOgg(tone(format, 500), format))), number);
  };
  // Streams joined in one file need numbers that differ. The first two parts agree in format and
  // give 1000 ms, or 44100 * 4 bytes; reading ends at the mono part, and the stereo part behind it
  // is not reached either.
  game.make("joined.ogg", part(kStereo, 1) + part(kStereo, 2) + part(kMono, 3) + part(kStereo, 4));
  std::string log;
  const LogListener listener([&](Level, const std::string& line) { log += line; });
  const auto decoder = sound.decoders.OpenDecoder("joined.ogg");
  ASSERT_TRUE(decoder);
  EXPECT_NE(log.find("joined.ogg"), std::string::npos);
  EXPECT_EQ(decoder->GetLengthMs(), 1000u);
  // The second round shows that the end is found at the same place after going back.
  for (int round = 0; round < 2; ++round) {
    Samples samples(500'000);
    EXPECT_EQ(decoder->Read(samples.data(), 1'000'000), 44100u * 4);
    EXPECT_TRUE(decoder->AtEnd());
    EXPECT_EQ(decoder->Seek(0), 0);
  }
}

// Whatever is wrong in a file, it can be read and moved in without harm.
TEST_F(DecoderTest, SurvivesDamage) {
  const std::string text(asText(gamekit::makeOgg(noise(300), kStereo)));
  uint32_t dice = 1;
  // A fixed seed repeats the same damage on each run, so a failure can be looked into.
  const auto number = [&](size_t below) { return (dice = dice * 1103515245 + 12345) / 65536 % below; };
  std::vector<uint8_t> samples(40000);
  for (int round = 0; round < 300; ++round) {
    std::string damaged = text;
    // Makes one to four changes. The piece taken out and the one put in differ in length, so what
    // follows may shift as well. Nothing is compared afterwards: the test passes if no call
    // crashes or hangs.
    for (size_t i = number(4); i < 4; ++i) damaged.replace(number(text.size()), number(40), std::string(number(40), 7));
    game.make("bad.ogg", damaged);
    const auto decoder = sound.decoders.OpenDecoder("bad.ogg");
    for (int i = 0; decoder && i < 12; ++i) {
      if (number(2)) decoder->Seek(static_cast<uint32_t>(number(400)));
      decoder->Read(samples.data(), static_cast<uint32_t>(number(samples.size())));
      decoder->Tell();
    }
  }
}

// Reads files that begin with "RAW!" as bytes of sound.
struct RawObject : SoundDecoderObject {
  uint32_t rate = 8000;
  struct Decoder : SoundDecoder {
    uint32_t rate;
    std::unique_ptr<SoundSource> file;
    // At 8000 Hz, mono and 8 bits, a millisecond is 8 bytes, and the 4 bytes of the mark do not
    // count: 800 bytes behind it last 100 ms. The other rates used below serve only for files that
    // must be refused.
    uint32_t GetLengthMs() const override { return GetTotalBytes() / 8; }
    uint32_t GetTotalBytes() const override { return file->GetSize() - 4; }
    int Seek(uint32_t milliseconds) override { return file->SeekSet(4 + milliseconds * 8), 0; }
    uint32_t Tell() const override { return (file->Tell() - 4) / 8; }
    bool AtEnd() const override { return file->Tell() == file->GetSize(); }
    uint32_t Read(void* buffer, uint32_t bytes) override { return file->Read(buffer, bytes); }
    SampleFormat GetFormat() const override { return {rate, 1, 8}; }
  };
  std::unique_ptr<SoundDecoder> OpenDecoder(std::unique_ptr<SoundSource>& file, int*) override {
    char magic[4] = {};
    // A refusal leaves the file with the caller but 4 bytes further on, so the next decoder needs
    // it set back to the start. Ownership moves only after the mark has matched.
    if (file->Read(magic, 4) != 4 || std::string(magic, 4) != "RAW!") return nullptr;
    auto decoder = std::make_unique<Decoder>();
    decoder->file = std::move(file);
    decoder->rate = rate;
    return decoder;
  }
};

TEST_F(DecoderTest, FilesAreOfferedToAllDecodersFromTheirStart) {
  const auto raw = std::make_shared<RawObject>();
  sound.decoders.Register(raw, {"RAW"}, "Raw", 9);
  // Ogg content under the other decoder's extension: that one reads the mark and declines, and all
  // 4410 samples must still arrive.
  make("voice.raw", tone(kMono, 100), kMono);  // a wrong extension
  EXPECT_EQ(decode("voice.raw").size(), 4410u);
  game.make("raw.ogg", "RAW!" + std::string(800, '\x90'));
  for (const bool whole : {false, true}) {
    sound.decoders.wholeFileOnly = whole;
    const auto decoder = sound.decoders.OpenDecoder("raw.ogg");
    ASSERT_TRUE(decoder);
    EXPECT_EQ(decoder->GetLengthMs(), 100u);
  }
  // The decoder itself accepts these files; OpenDecoder has to turn them down for their rate.
  for (const uint32_t rate : {0u, 1u, 500'000'000u}) {  // cannot be played
    raw->rate = rate;
    EXPECT_FALSE(sound.decoders.OpenDecoder("raw.ogg"));
  }
  sound.decoders.UnloadType(9);
  EXPECT_FALSE(sound.decoders.OpenDecoder("raw.ogg"));
}

TEST_F(DecoderTest, WritesWaveFiles) {
  make("a.ogg", tone(kMono, 250), kMono);
  EXPECT_EQ(DecodeToWaveFile("a.ogg", "OUT.WAV", sound.decoders), 0);
  const std::string wave = game.textOf("OUT.WAV");
  const Samples samples = decode("a.ogg");
  const auto size = uint32_t(samples.size() * 2);
  // The header takes 12 bytes for RIFF and WAVE, 8 + 18 for the format and 8 for the start of the
  // data, 46 in all. The size in the RIFF part leaves out its own first 8 bytes, hence 38 + size.
  ASSERT_EQ(wave.size(), 46 + size);
  ByteReader in(asBytes(wave));
  EXPECT_EQ(asText(in.bytes(4)), "RIFF");
  EXPECT_EQ(in.u32(), 38 + size);
  EXPECT_EQ(asText(in.bytes(8)), "WAVEfmt ");
  EXPECT_EQ(in.u32(), 18u);
  EXPECT_EQ(in.u16(), 1);
  EXPECT_EQ(in.u16(), 1);
  EXPECT_EQ(in.u32(), 44100u);
  EXPECT_EQ(in.u32(), 88200u);
  EXPECT_EQ(in.u16(), 2);
  EXPECT_EQ(in.u16(), 16);
  EXPECT_EQ(in.u16(), 18);
  EXPECT_EQ(asText(in.bytes(4)), "data");
  EXPECT_EQ(in.u32(), size);
  EXPECT_EQ(std::memcmp(wave.data() + 46, samples.data(), size), 0);

  // The codes tell an empty name, a source that cannot be opened and a target that cannot be
  // written apart.
  EXPECT_EQ(DecodeToWaveFile("", "b.wav", sound.decoders), 1);
  EXPECT_EQ(DecodeToWaveFile("missing.ogg", "b.wav", sound.decoders), 2);
  EXPECT_EQ(DecodeToWaveFile("a.ogg", "Z:\\etc\\b.wav", sound.decoders), 3);
}

}  // namespace
}  // namespace vn
