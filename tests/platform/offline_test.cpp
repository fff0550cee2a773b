#include "platform/offline/offline.h"

#include <gtest/gtest.h>

#include "platform/temporary_folder.h"

namespace vn {
namespace {

using Happening = OfflinePlatform::Happening;

std::vector<WindowEvent::Kind> kinds(const std::vector<WindowEvent>& events) {
  std::vector<WindowEvent::Kind> result;
  for (const WindowEvent& event : events) result.push_back(event.kind);
  return result;
}

TEST(Offline, ShowsPicturesAtSixtyRefreshesASecond) {
  const auto platform = makeOfflinePlatform();
  Window& window = platform->window();
  EXPECT_FALSE(window.present(1)) << "not open";
  ASSERT_TRUE(window.open({.client = {400, 200}}));
  window.setPictureSize({2, 2});
  const uint32_t pixels[] = {1, 2, 0, 3, 4, 0};
  const Rect parts[] = {{1, 0, 9, 9}, {-5, 1, 1, 2}};
  window.update(pixels, 12, parts);
  EXPECT_EQ(window.shownPicture(), std::vector<uint32_t>(4)) << "not presented yet";
  for (int i = 0; i < 120; ++i) EXPECT_TRUE(window.present(1));
  EXPECT_EQ(window.shownPicture(), (std::vector<uint32_t>{0, 2, 3, 4}));
  EXPECT_EQ(platform->time(), 2000u);
  EXPECT_EQ(platform->framesShown(), 120u);
  EXPECT_EQ(window.pictureArea(), (Rect{100, 0, 300, 200}));
  EXPECT_TRUE(window.setFullScreen(true, -1));
  EXPECT_EQ(window.clientSize(), (Size{1920, 1080}));
}

TEST(Offline, HandsOverInputWhenItsTimeHasCome) {
  const auto platform = makeOfflinePlatform();
  Window& window = platform->window();
  window.open({.client = {640, 480}});
  window.setPictureSize({640, 480});
  platform->at(50, [&] { platform->put({.kind = WindowEvent::kKeyDown, .code = 58}); });
  platform->at(20, [&] {
    platform->put({.kind = WindowEvent::kText, .text = "lost"});
    platform->put({.kind = WindowEvent::kButtonDown, .position = {30, 40}});
  });
  window.takeEvents();
  window.present(0);
  const uint32_t start = now();
  EXPECT_FALSE(window.waitForEvent(10));
  EXPECT_EQ(now() - start, 10u);
  EXPECT_TRUE(window.waitForEvent(kForever));
  EXPECT_EQ(now() - start, 20u);
  EXPECT_EQ(kinds(window.takeEvents()), std::vector{WindowEvent::kButtonDown}) << "nothing takes text";
  EXPECT_EQ(window.pointer(), (Point{30, 40}));
  EXPECT_FALSE(window.lockKey(58));
  EXPECT_TRUE(window.waitForEvent(kForever));
  EXPECT_TRUE(window.keyHeld(58) && window.lockKey(58));
}

TEST(Offline, ServesCallsToTheWindowThreadUntilItCloses) {
  const auto platform = makeOfflinePlatform();
  Window& window = platform->window();
  window.open({.client = {640, 480}});
  window.takeEvents();
  const ThreadId windowThread = currentThread();
  std::string story;
  Thread game("game", [&] {
    const auto work = [&] { story += currentThread() == windowThread ? "served " : "wrong thread "; };
    while (window.callOnWindowThread(work)) sleepFor(10);
    story += "refused";
  });
  for (int i = 0; i < 3; ++i) EXPECT_FALSE(window.waitForEvent(8));
  sleepFor(100);  // the game asks again and waits
  window.close();
  game.join();
  EXPECT_EQ(story, "served served refused");
}

TEST(Offline, AnswersDialogsAsTold) {
  const TemporaryFolder home;
  home.make("folder/old.txt");
  const std::string folder = home.path() + "/folder";
  const auto platform = makeOfflinePlatform({.home = home.path()});
  Dialogs& dialogs = platform->dialogs();
  std::vector<std::string> answers;
  platform->onHappening([&](const Happening& what) {
    if (what.kind == Happening::kDialog) answers.push_back(what.text + ": " + what.answer);
  });
  for (const char* answer : {"yes", "7", "text abcdef", "file old.txt", "file none.txt", "file new", "file /none", "3"})
    platform->answer(answer);
  BoxRequest box{.title = "box", .buttons = Buttons::kYesNo};
  TextRequest text{.title = "text", .maximumBytes = 3};
  const FileRequest file{.title = "file", .folder = folder, .extension = "txt"};
  EXPECT_TRUE(dialogs.box(box));
  EXPECT_FALSE(dialogs.box(box)) << "a number is no answer to a question";
  EXPECT_TRUE(dialogs.text(text));
  EXPECT_EQ(text.value, "abc");
  EXPECT_EQ(dialogs.openFile(file), folder + "/old.txt");
  EXPECT_EQ(dialogs.openFile(file), std::nullopt) << "no such file";
  EXPECT_EQ(dialogs.saveFile(file), folder + "/new.txt");
  EXPECT_EQ(dialogs.chooseFolder(file), std::nullopt);
  EXPECT_EQ(dialogs.sheet("Settings", "sheet", PointerGoes::kNowhere, [](Sheet& sheet) { sheet.text("row"); }), 3);
  EXPECT_FALSE(dialogs.box(box)) << "no answer is left";
  EXPECT_EQ(answers,
            (std::vector<std::string>{"box: yes", "box: no", "text: text abcdef", "file: file old.txt", "file: cancel",
                                      "file: file new", "file: cancel", "sheet: 3", "box: no"}));
}

TEST(Offline, GoesOnWithoutDisplayOrSound) {
  const auto platform = makeOfflinePlatform({.hasDisplay = false, .hasSound = false, .virtualTime = false});
  EXPECT_FALSE(timeIsVirtual());
  EXPECT_FALSE(platform->window().open({.client = {640, 480}}));
  EXPECT_TRUE(platform->window().monitors().empty());
  EXPECT_FALSE(platform->mixer().hasDevice());
  EXPECT_FALSE(platform->window().waitForEvent(1));
}

TEST(Offline, WritesFilesAtVirtualTimes) {
  const TemporaryFolder home;
  const auto platform = makeOfflinePlatform({.home = home.path()});
  const std::string documents = platform->system().specialFolder(SpecialFolder::kDocuments);
  sleepFor(5000);
  ASSERT_TRUE(replaceFile(platform->disk(), documents + "/save", {}));
  for (const std::string& path : {documents, documents + "/save"})
    EXPECT_EQ(platform->disk().facts(path)->written.ticks, VirtualTime::kFirstMoment.ticks + 50'000'000) << path;
}

}  // namespace
}  // namespace vn
