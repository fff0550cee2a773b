#include "rehearse/rehearsal.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <map>
#include <thread>

#include "platform/platform.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

constexpr Size kPicture{64, 48};

// A small game: a square follows the pointer and blinks with time, worker threads count while they wait for each other,
// a tone sounds at every click, and a save is written at the end, which the next run shows.
int play(Platform& platform, const std::vector<std::string>& arguments) {
  Window& window = platform.window();
  Disk& disk = platform.disk();
  const std::string save = arguments.at(1) + "/save.dat";
  uint8_t clicks = 0;
  if (auto file = disk.open(save, OpenMode::kRead)) file->readAt(0, {&clicks, 1});

  window.open({.title = sjis("練習"), .client = kPicture});
  window.setPictureSize(kPicture);
  Lock lock;
  uint32_t counted = 0;
  bool ending = false;
  std::vector<Thread> workers;
  for (uint32_t i = 1; i <= 4; ++i) {
    workers.emplace_back("worker", [&, i] {
      for (;;) {
        ScopedHold hold(lock);
        if (ending) return;
        counted = counted * 31 + i * now();
        sleepFor(i * 3);
      }
    });
  }

  auto tone = std::make_shared<SampleBlock>(SampleFormat{}, 44100);
  for (size_t i = 0; i < tone->data.size(); ++i) tone->data[i] = static_cast<uint8_t>(i % 400 < 200 ? 8 : 248);
  std::vector<std::unique_ptr<Voice>> voices;

  std::vector<uint32_t> pixels(size_t{kPicture.width} * kPicture.height);
  for (bool running = true; running;) {
    for (const WindowEvent& event : window.takeEvents()) {
      if (event.kind == WindowEvent::kButtonDown) {
        ++clicks;
        voices.push_back(platform.mixer().createVoice(tone, false));
        voices.back()->play(false);
      }
      if (event.kind == WindowEvent::kText) logInfo(event.text);
      if (event.kind == WindowEvent::kKeyDown) window.setTextInput(true, {});
      BoxRequest question{.title = "", .text = sjis("終了\nしますか"), .buttons = Buttons::kYesNo};
      if (event.kind == WindowEvent::kClose) running = !platform.dialogs().box(question);
      if (event.kind == WindowEvent::kSessionEnd) std::abort();
    }
    ScopedHold hold(lock);
    const Point at = window.pointer().value_or(Point{});
    for (int32_t y = 0; y < kPicture.height; ++y)
      for (int32_t x = 0; x < kPicture.width; ++x)
        pixels[size_t(y) * kPicture.width + x] =
            std::abs(x - at.x) < 4 && std::abs(y - at.y) < 4 ? 0xFF0000 + now() % 256 : counted * 0x010101 + clicks;
    const Rect all{0, 0, kPicture.width, kPicture.height};
    window.update(pixels.data(), kPicture.width * 4, {&all, 1});
    window.present(1);
  }
  {
    ScopedHold hold(lock);
    ending = true;
  }
  workers.clear();
  replaceFile(disk, save, {&clicks, 1});
  return 7;
}

// Processes that keep every processor busy.
class BusyMachine {
 public:
  BusyMachine() {
    for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i) {
      const pid_t process = fork();
      while (process == 0 && getppid() != 1) {
      }
      if (process == 0) std::_Exit(0);
      processes_.push_back(process);
    }
  }
  ~BusyMachine() {
    for (const pid_t process : processes_) {
      kill(process, SIGKILL);
      waitpid(process, nullptr, 0);
    }
  }

 private:
  std::vector<pid_t> processes_;
};

class RehearsalTest : public testing::Test {
 protected:
  int rehearse(const std::string& out, const std::string& cues, const Program& program = play,
               const std::string& earlier = "") {
    home.make("game/data/表.txt", "data");
    return Rehearse({.game = home.path() + "/game",
                     .cues = home.make("cues.txt", cues),
                     .out = home.path() + "/" + out,
                     .earlier = earlier.empty() ? "" : home.path() + "/" + earlier,
                     .patience = patience},
                    program);
  }
  // All files below a folder, each with its contents and its time of writing.
  std::map<std::string, std::string> files(const std::string& out) const {
    namespace fs = std::filesystem;
    std::map<std::string, std::string> result;
    for (const auto& entry : fs::recursive_directory_iterator(home.path() + "/" + out)) {
      const std::string name = entry.path().lexically_relative(home.path() + "/" + out);
      const bool played = name.starts_with("game") || name.starts_with("home");
      const std::string time = played ? std::to_string(entry.last_write_time().time_since_epoch().count()) : "";
      result[name] = (entry.is_regular_file() ? TemporaryFolder::textOf(entry.path()) : "") + time;
    }
    return result;
  }
  std::string text(const std::string& name) const { return TemporaryFolder::textOf(home.path() + "/" + name); }

  const TemporaryFolder home;
  std::chrono::seconds patience{60};
};

constexpr char kCues[] =
    "# a comment\n"
    "answer no\n"
    "answer yes\n"
    "100 move 20 30\n"
    "200 click left\n"
    "250 tap Return\n"
    "300 type 山😀田\n"  // what games cannot write is left out
    "333 picture one.png\n"
    "800 press right\n"
    "810 picture two.bmp\n"
    "1000 close\n"
    "1500 close\n";

TEST_F(RehearsalTest, RepeatsItselfExactlyUnderLoad) {
  EXPECT_EQ(rehearse("first", kCues), 7);
  {
    const BusyMachine busy;
    EXPECT_EQ(rehearse("second", kCues), 7);
  }
  const auto first = files("first");
  EXPECT_EQ(first, files("second"));
  EXPECT_NEAR(first.at("sound.wav").size(), 44 + 0.8 * 44100 * 4 + 44100, 44100 / 5)
      << "up to the end of the last tone";
  EXPECT_GT(first.at("one.png").size(), 100u);
  EXPECT_EQ(first.at("two.bmp").size(), 54u + 64 * 48 * 3);
  EXPECT_FALSE(std::filesystem::exists(home.path() + "/game/save.dat")) << "the game stays untouched";
  EXPECT_EQ(text("first/events.txt"),
            "0\ttitle\t練習\n"
            "316\tlog\t山田\n"
            "1016\tdialog\t終了\\nしますか\tno\n"
            "1516\tdialog\t終了\\nしますか\tyes\n"
            "1580\tend\t7\n")
      << "what a cue does is seen by the next frame";
}

TEST_F(RehearsalTest, RepeatsAKeyThatIsHeld) {
  const auto count = [](Platform& platform, const auto&) {
    Window& window = platform.window();
    window.open({.title = "", .client = kPicture});
    window.setPictureSize(kPicture);
    for (int repeats = 0;; window.present(1))
      for (const WindowEvent& event : window.takeEvents()) {
        if (event.kind == WindowEvent::kKeyDown) repeats += event.repeated;
        if (event.kind == WindowEvent::kClose) return repeats;
      }
  };
  EXPECT_EQ(rehearse("out", "100 hold Page Down\n690 let pagedown\n2000 tap Left\n3000 close", count), 3);
}

TEST_F(RehearsalTest, GoesOnFromAnEarlierOne) {
  rehearse("first", kCues);
  EXPECT_EQ(rehearse("second", "100 click left\n200 stop\n", play, "first"), 0);
  EXPECT_EQ(text("second/game/save.dat"), "\x02") << "not saved again, since the rehearsal stopped it";
  EXPECT_GT(std::stoull(text("second/calendar.txt")), std::stoull(text("first/calendar.txt")));
}

// Only what that run wrote comes from there: the game may have changed since.
TEST_F(RehearsalTest, PlaysTheGameAsItIsNow) {
  home.make("game/old.txt", "old");
  home.make("game/large.yrc", "old");  // is not copied
  home.make("game/own.yrc", "game");
  const auto write = [](Platform& platform, const auto& arguments) {
    const auto put = [&](const std::string& name, uint8_t byte) {
      replaceFile(platform.disk(), arguments.at(1) + name, {&byte, 1});
    };
    put("/set.cfg", '1');
    put("/own.yrc", '1');  // in place of the game's
    platform.disk().makeFolder(arguments.at(1) + "/SAVE");
    put("/SAVE/1.sav", '1');
    return 0;
  };
  const auto rest = [](Platform&, const auto&) { return 0; };
  home.make("game/set.cfg", "0");
  rehearse("first", "", write);
  rehearse("second", "", rest, "first");
  home.make("game/set.cfg", "2");
  home.make("game/old.txt", "new");
  home.make("game/more.txt", "more");
  home.make("game/large.yrc", "new");
  std::filesystem::remove_all(home.path() + "/game/data");
  rehearse("third", "", rest, "second");
  EXPECT_EQ(text("third/game/set.cfg") + text("third/game/SAVE/1.sav"), "11");
  EXPECT_EQ(text("third/game/old.txt") + text("third/game/more.txt"), "newmore");
  EXPECT_EQ(text("third/game/large.yrc"), "new");
  EXPECT_EQ(text("third/game/own.yrc") + text("game/own.yrc"), "1game");
  std::filesystem::remove(home.path() + "/game/old.txt");
  rehearse("fourth", "", rest, "third");
  EXPECT_FALSE(std::filesystem::exists(home.path() + "/fourth/game/old.txt"));
}

TEST_F(RehearsalTest, EndsWhatDoesNotEnd) {
  const struct {
    const char* name;
    const char* cues;
    Program program;
    int code;
    const char* event;
  } cases[] = {
      // One thread and few frames: ten minutes of `play` would take a busy machine an hour.
      {"long", "100 move 1 1\n",
       [](Platform& platform, const auto&) {
         platform.window().open({.client = kPicture});
         for (;; sleepFor(100)) platform.window().present(0);
         return 0;
       },
       kStandstillCode, "600100\tlog\terror: The program still runs"},
      {"deadlock", "",
       [](Platform& platform, const auto&) {
         platform.window().open({.client = kPicture});
         platform.window().present(0);
         return Event().wait() ? 1 : 0;
       },
       kStandstillCode, "log\terror: All threads wait for each other: main"},
      {"before", "", [](Platform&, const auto&) { return Event().wait() ? 1 : 0; }, kStandstillCode,
       "0\tlog\terror: All threads wait for each other: main"},
      {"crash", "1000 end\n", play, 128 + SIGABRT, "\tend\t134"},
  };
  for (const auto& one : cases) {
    EXPECT_EQ(rehearse(one.name, one.cues, one.program), one.code) << one.name;
    const std::string events = text(one.name + std::string("/events.txt"));
    EXPECT_NE(events.find(one.event), std::string::npos) << one.name << ": " << events;
    EXPECT_NE(events.find("\tend\t" + std::to_string(one.code)), std::string::npos) << one.name;
  }
}

TEST_F(RehearsalTest, EndsAProgramThatSpins) {
  patience = std::chrono::seconds(1);
  const auto spin = [](Platform&, const auto&) {
    for (volatile bool forever = true; forever;) {
    }
    return 0;
  };
  EXPECT_EQ(rehearse("out", "", spin), kStandstillCode);
  EXPECT_EQ(text("out/events.txt"), "0\tlog\terror: No frame came for 1 real seconds.\n0\tend\t124\n");
}

// Time goes by where scripts ask for keys without end.
TEST_F(RehearsalTest, AsksAProgramThatShowsNoFramesForLong) {
  const auto stare = [](Platform& platform, const auto&) {
    platform.window().open({.client = kPicture});
    bool asked = false;
    platform.onGivenUp = [&] { asked = true; };
    for (int i = 0; i < 600; ++i) platform.window().present(1);
    if (asked) return 1;
    while (!asked) sleepFor(100);
    return static_cast<int>(now() / 1000);
  };
  EXPECT_EQ(rehearse("out", "", stare), 15);
}

TEST_F(RehearsalTest, RefusesWhatItCannotPlay) {
  for (const char* cues : {"x", "100 jump", "100 move 1", "100 click thumb", "100 tap Nothing", "-1 close",
                           "100 picture ../one.png", "100 close all", "answer", "100 type \xFF"})
    EXPECT_EQ(rehearse("out", cues), kNotRehearsed) << cues;
  EXPECT_FALSE(std::filesystem::exists(home.path() + "/out"));
  EXPECT_EQ(rehearse("game/out", ""), kNotRehearsed) << "inside the game";
  EXPECT_EQ(rehearse("game", ""), kNotRehearsed) << "the folder is there already";
  EXPECT_EQ(rehearse("out", "", play, "game"), kNotRehearsed) << "no earlier rehearsal";
}

}  // namespace
}  // namespace vn
