// How many saves go on at a wrong place after an update of the game, with stories, updates and saves at random. Whoever
// changes a number or a rule in story.cpp compares the last line before and after, with several seeds: it must not
// grow.
//
//   UPDATES=5000 SEED=5 build/release/bin/test_scenario --gtest_filter='RandomUpdates.*' 2>/dev/null
#include <cstdio>
#include <cstdlib>
#include <map>

#include "display/pictures.h"
#include "gamekit/scene.h"
#include "scenario/game_fixture.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/nvs/scene_scan.h"
#include "scenario/nvs/tob_file.h"

namespace vn {
namespace {

struct Sentence {
  int id;  // stays when the words change
  std::string words;
};
struct Page {
  std::vector<Sentence> sentences;
  std::string before, behind;  // commands; those behind it end the page
  int calls = -1;              // then this scene

  bool has(const Page& other, bool sameWords = false) const {
    return std::ranges::any_of(sentences, [&](const Sentence& each) {
      const auto was = std::ranges::find(other.sentences, each.id, &Sentence::id);
      return was != other.sentences.end() && (!sameWords || was->words == each.words);
    });
  }
  bool plain() const { return behind.empty() && calls < 0 && !before.starts_with('*'); }
};
using Pages = std::vector<Page>;
struct Scene {
  std::string name;
  Pages pages;
  int next = -1;  // scene; -1: it returns
};
using Scenes = std::vector<Scene>;

struct Kind {
  const char* name;
  int shortest, common;  // pages of a scene; sentences in 100 that may stand anywhere
  int rebuilt, mended;   // so often
  bool first = false;    // saves of the first release
  int rewritten = 0;     // scenes in 100
  bool ownWords() const { return shortest == 1 || rewritten > 0; }
};

class RandomUpdates : public GameFixture, public testing::Test {
 protected:
  Dice dice{getenv("SEED") ? static_cast<uint32_t>(atoi(getenv("SEED"))) : 4711};
  int ids = 0;

  int below(size_t end) { return dice.number(0, static_cast<int32_t>(end) - 1); }
  std::string words(const Kind& kind) {
    constexpr const char* kCommon[] = {"「うん」", "「……」", "「えっ？」", "「ありがとう」", "「おはよう」"};
    return dice.chance(kind.common) ? kCommon[below(5)] : std::to_string(dice.number(0, 99999)) + "人がいた。";
  }
  Pages pages(const Kind& kind, int least, int most) {
    Pages all(dice.number(least, most));
    for (Page& page : all) {
      for (int count = dice.number(1, 3); count > 0; --count) page.sentences.push_back({++ids, words(kind)});
      if (dice.chance(15)) page.before = "[script gold += " + std::to_string(dice.number(1, 30)) + "]\n";
      if (dice.chance(15)) page.before += "[SetBgColor " + std::to_string(dice.number(1, 9)) + ", 0]\n";
    }
    return all;
  }

  // Days that begin and end alike, a passage that two of them share, and a scene that both call. Endings and talks of a
  // page or two have only words of their own, and so has what is rewritten, or it would still be there elsewhere.
  Scenes story(const Kind& kind) {
    Scenes scenes(dice.number(3, 6));
    const Pages shared = pages(kind, 3, 8);
    for (size_t i = 0; i < scenes.size(); ++i) {
      Scene& scene = scenes[i];
      scene = {"DAY" + std::to_string(i), pages(kind, kind.shortest, 3 * kind.shortest),
               i + 2 < scenes.size() ? static_cast<int>(i) + 1 : -1};
      if (kind.ownWords()) continue;
      if (i < 2) scene.pages.insert(scene.pages.begin() + below(scene.pages.size()), shared.begin(), shared.end());
      scene.pages.insert(scene.pages.begin(), Page{{{0, "朝、目がさめた。"}}, "", "", -1});
      scene.pages.push_back(Page{{{0, "「おやすみ」"}}, "", "", -1});
      for (Page& page : scene.pages)
        for (Sentence& sentence : page.sentences) sentence.id = ++ids;
    }
    for (const int caller : {0, 1})
      scenes[caller].pages[below(scenes[caller].pages.size())].calls = static_cast<int>(scenes.size()) - 1;
    return scenes;
  }

  void rewrite(const Kind& kind, Scene& scene) {
    for (Page& page : scene.pages)
      for (Sentence& each : page.sentences) each.words = words(kind);
  }

  void mend(const Kind& kind, Scenes& scenes) {
    Scene& scene = scenes[below(scenes.size())];
    if (scene.pages.empty()) return;
    const int at = below(scene.pages.size());
    Page& page = scene.pages[at];
    std::vector<Sentence>& sentences = page.sentences;
    const int which = below(sentences.size());
    const auto here = scene.pages.begin() + at;
    switch (dice.number(0, 9)) {
      case 0:
        sentences.insert(sentences.begin() + which, {++ids, words(kind)});
        break;
      case 1:
        if (sentences.size() > 1) sentences.erase(sentences.begin() + which);
        break;
      case 2:
        for (Sentence& each : sentences) each.words = words(kind);
        break;
      case 3:  // becomes two
        if (which > 0) {
          Page second{{sentences.begin() + which, sentences.end()}, "", page.behind, page.calls};
          sentences.resize(which);
          page.behind.clear(), page.calls = -1;
          scene.pages.insert(here + 1, second);
        }
        break;
      case 4: {
        const Pages more = pages(kind, 1, 4);
        scene.pages.insert(here, more.begin(), more.end());
        break;
      }
      case 5:
        if (scene.pages.size() > 3 && page.plain()) scene.pages.erase(here);
        break;
      default:
        sentences[which].words = words(kind);
    }
  }

  void rebuild(const Kind& kind, Scenes& scenes) {
    const int at = below(scenes.size());
    const std::string number = std::to_string(++ids);
    Scene& scene = scenes[at];
    Pages& all = scene.pages;
    if (all.size() < 2) return;
    const int cut = 1 + below(all.size() - 1);
    const auto from = all.begin() + cut;
    const bool isPlain = std::all_of(from, all.end(), [](const Page& page) { return !page.before.starts_with('*'); });
    const auto callsOf = [&](int called) {
      std::vector<std::pair<Pages*, size_t>> found;
      for (Scene& each : scenes)
        for (size_t i = 0; i < each.pages.size(); ++i)
          if (each.pages[i].calls == called) found.emplace_back(&each.pages, i);
      return found;
    };
    switch (dice.number(0, 6)) {
      case 0:
        scene.name = "R" + number;
        break;
      case 1:  // a new day before the others
        for (Scene& each : scenes)
          if (each.name.starts_with("DAY")) each.name = "DAY" + std::to_string(std::stoi(each.name.substr(3)) + 1);
        scenes.push_back({"DAY0", pages(kind, kind.shortest, 3 * kind.shortest), 0});
        break;
      case 2:  // the rest becomes a scene of its own
        if (isPlain && all[cut - 1].behind.empty()) {
          Scene rest{"S" + number, {from, all.end()}, scene.next};
          all.erase(from, all.end());
          scene.next = static_cast<int>(scenes.size());
          scenes.push_back(rest);
        }
        break;
      case 3: {  // a question, and two ways that meet again
        Pages more = pages(kind, 3, 12);
        const int second = 2 + below(more.size() - 2);
        more[0].behind = "? 一 -> a" + number + "\n? 二 -> b" + number + "\n";
        more[1].before = "*a" + number + "\n" + more[1].before;
        more[second - 1].behind = "[Jump \"c" + number + "\"]\n";
        more[second].before = "*b" + number + "\n" + more[second].before;
        all[cut].before = "*c" + number + "\n" + all[cut].before;
        all.insert(from, more.begin(), more.end());
        break;
      }
      case 4: {  // the next scene becomes a part of it
        const int next = scene.next;
        if (next < 0 || std::ranges::count(scenes, next, &Scene::next) > 1 || !callsOf(next).empty()) break;
        all.insert(all.end(), scenes[next].pages.begin(), scenes[next].pages.end());
        scene.next = scenes[next].next;
        scenes[next].pages.clear();
        break;
      }
      case 5: {  // some pages become a scene that is called
        const auto to = from + 1 + below(all.end() - from);
        if (!std::all_of(from, to, [](const Page& page) { return page.plain(); }) || !all[cut - 1].plain()) break;
        const Scene part{"C" + number, {from, to}, -1};
        all.erase(from, to);
        all[cut - 1].calls = static_cast<int>(scenes.size());
        scenes.push_back(part);
        break;
      }
      case 6: {  // the reverse
        const auto calls = callsOf(at);
        if (calls.size() != 1 || scene.next >= 0 || std::ranges::count(scenes, at, &Scene::next)) break;
        const auto [pages, call] = calls[0];
        (*pages)[call].calls = -1;
        const Pages part = std::exchange(all, {});
        pages->insert(pages->begin() + call + 1, part.begin(), part.end());
      }
    }
  }

  void write(const Scenes& scenes) {
    gamekit::ScriptProject project;
    project.add("MAIN", "MAIN", "shared answer = -1\nsave gold = 0\nSetNvsVariableLink(0, &answer)\n");
    project.build();
    std::map<std::string, gamekit::SceneFile> made;
    for (const Scene& scene : scenes) {
      if (scene.pages.empty()) continue;
      std::string source;
      for (const Page& page : scene.pages) {
        source += page.before;
        for (const Sentence& each : page.sentences) source += each.words + "\n";
        source += (page.behind.starts_with('?') ? "" : "\n") + page.behind;
        if (page.calls >= 0) source += "[Call _, \"" + scenes[page.calls].name + "\"]\n";
      }
      source += scene.next < 0 ? "[Return]\n" : "[Jump _, \"" + scenes[scene.next].name + "\"]\n";
      made[scene.name] = gamekit::makeScene(project, scene.name, source);
      make("SCRIPT/" + scene.name + ".TOB", std::string(asText(made[scene.name].data)));
    }
    make("SCRIPT/NVS_INIT.DAT", std::string(asText(gamekit::sceneList(made))));
  }
  std::unique_ptr<TobFile> open() {
    auto files = std::make_unique<TobFile>(*game);
    files->SetFolder("SCRIPT");
    EXPECT_EQ(files->flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT"), 0);
    return files;
  }
  // Where the page waits, or behind its call.
  Address endOf(const TobFile& files, int page, bool call) {
    const auto* text = reinterpret_cast<const uint8_t*>(world->memory.base()) + files.begin();
    SceneScan scan({text, files.end() - files.begin()}, *files.GetTableEntry(page));
    for (size_t at = scan.position();; at = scan.position()) {
      if (scan.next() != SceneScan::Item::kCommand) continue;
      if (call && scan.operation == sceneOperation("Call")) return files.begin() + scan.position();
      if (!call && (scan.operation == sceneOperation("EndPage") || scan.operation == sceneOperation("Choice")))
        return files.begin() + at;
    }
  }

  struct Save {
    Bytes data;
    uint32_t sum = 0;
    int newest = 0;  // sentence
    int message = 0;
    Surroundings read;  // all that saves of the first release know
    Page page, caller;
  };
  Save save(const Kind& kind, const Scenes& scenes) {
    const auto files = open();
    Save save;
    save.newest = ids;
    const auto read = [&](const Pages& pages, int last) {
      for (int i = 0; i <= last; ++i)
        for (const Sentence& each : pages[i].sentences) {
          const SceneSteps steps = StepsOfText(sjis(each.words));
          save.read.before.insert(save.read.before.end(), steps.begin(), steps.end());
        }
    };
    const bool called = dice.chance(25);
    const Scene& scene = called ? scenes.back() : scenes[below(scenes.size() - 1)];
    if (called) {
      const Scene& from = scenes[below(2)];
      const auto call = std::ranges::find_if(from.pages, [](const Page& page) { return page.calls >= 0; });
      save.caller = *call;
      const int at = static_cast<int>(call - from.pages.begin());
      files->Start(from.name);
      files->cursor = endOf(*files, at, true);
      files->Call({.file = scene.name}, at);
      read(from.pages, at);
    } else {
      files->Start(scene.name);
    }
    save.message = below(scene.pages.size());
    save.page = scene.pages[save.message];
    read(scene.pages, save.message);
    save.read.own = save.page.sentences.size();
    const size_t more = save.read.before.size() - std::min(save.read.before.size(), PlaceTrace::kAround);
    save.read.before.erase(save.read.before.begin(), save.read.before.begin() + more);
    const Address place = endOf(*files, save.message, false);
    ByteWriter to;
    files->SaveState(to, place);
    if (!kind.first) files->SaveTraces(to, place);
    save.data = to.data(), save.sum = kind.first ? 0 : files->sum();
    return save;
  }

  // Pages that call the scene, or one that leads to it.
  Pages callersOf(const Scenes& scenes, int scene) {
    Pages found;
    std::vector<int> to{scene};
    for (size_t i = 0; i < to.size(); ++i)
      for (size_t from = 0; from < scenes.size(); ++from) {
        if (!scenes[from].pages.empty() && scenes[from].next == to[i] && std::ranges::find(to, from) == to.end())
          to.push_back(static_cast<int>(from));
        for (const Page& page : scenes[from].pages)
          if (page.calls == to[i]) found.push_back(page);
      }
    return found;
  }

  static bool isLeft(const Scenes& scenes, const Page& page) {
    return std::ranges::any_of(scenes, [&](const Scene& scene) {
      return std::ranges::any_of(scene.pages, [&](const Page& each) { return each.has(page); });
    });
  }
  // It goes on at its page, and returns once, behind the call that leads there now.
  bool loadsRight(const Scenes& scenes, const Save& save) {
    const auto files = open();
    int code = 0;
    int32_t message = save.message;
    ByteReader from(save.data);
    auto state = files->ReadState(from, code);
    if (!from.atEnd()) state->ReadTraces(from);
    const auto place = state->GoOn(save.sum, true, save.read, message);
    if (place == TobFile::Saved::Place::kNowhere) return false;
    files->Take(std::move(state));
    const auto scene = std::ranges::find(scenes, files->name(), &Scene::name);
    if (message < 0) return false;
    auto page = scene->pages.begin() + message;
    if (place == TobFile::Saved::Place::kNext && page + 1 != scene->pages.end()) ++page;
    // New pages may come before it, and behind it when all its words are new: nobody can tell which of them it is.
    const auto isNew = [&](const Page& each) { return !each.has(save.page) && each.sentences[0].id > save.newest; };
    auto first = page;
    while (isNew(*first) && first != scene->pages.begin()) --first;
    while (isNew(*page) && page + 1 != scene->pages.end()) ++page;
    if (!page->has(save.page) && (!first->has(save.page) || first->has(save.page, true))) return false;
    const Pages callers = callersOf(scenes, static_cast<int>(scene - scenes.begin()));
    if (callers.empty() || files->openCalls() == 0) return callers.empty() && files->openCalls() == 0;
    files->Return({}, &message);
    const auto caller = std::ranges::find(scenes, files->name(), &Scene::name);
    if (caller == scenes.end() || message < 0) return false;
    const bool isCalled = !callersOf(scenes, static_cast<int>(caller - scenes.begin())).empty();
    if (isCalled != (files->openCalls() > 0)) return false;
    const Page& to = caller->pages[message];
    const auto isOld = [&](const Page& page) { return page.has(save.caller); };
    if (std::ranges::any_of(callers, isOld)) return isOld(to);
    return std::ranges::any_of(callers, [&](const Page& page) { return page.has(to); });
  }

  // Of 10,000 loads.
  int wrong(const Kind& kind) {
    const int most = getenv("UPDATES") ? atoi(getenv("UPDATES")) : 1000;
    int loads = 0, wrong = 0;
    while (loads < most) {
      Scenes scenes = story(kind);
      write(scenes);
      std::vector<Save> saves(6);
      for (Save& each : saves) each = save(kind, scenes);
      for (int i = 0; i < kind.rebuilt; ++i) rebuild(kind, scenes);
      for (int i = dice.number(0, kind.mended); i > 0; --i) mend(kind, scenes);
      for (Scene& scene : scenes)
        if (dice.chance(kind.rewritten)) rewrite(kind, scene);
      write(scenes);
      for (const Save& each : saves) {
        if (!isLeft(scenes, each.page)) continue;
        ++loads;
        wrong += !loadsRight(scenes, each);
      }
    }
    wrong = wrong * 10000 / loads;
    std::printf("%5d of 10,000 wrong: %s\n", wrong, kind.name);
    return wrong;
  }
};

TEST_F(RandomUpdates, SavesGoOnAtTheirPage) {
  const Kind kinds[] = {
      {"texts mended", 5, 20, 0, 8},
      {"one scene changed", 5, 20, 1, 6},
      {"much changed", 5, 20, 4, 30},
      {"short scenes, texts mended", 2, 35, 0, 8},
      {"short scenes, one changed", 2, 35, 1, 6},
      {"short scenes, much changed", 2, 35, 4, 30},
      {"shortest scenes, texts mended", 1, 20, 0, 8},
      {"shortest scenes, some rewritten", 1, 20, 0, 2, false, 40},
      {"some scenes rewritten", 5, 20, 0, 2, false, 40},
      {"first release, texts mended", 5, 20, 0, 8, true},
      {"first release, one scene changed", 5, 20, 1, 6, true},
      {"first release, much changed", 5, 20, 4, 30, true},
      {"first release, short scenes, one changed", 2, 35, 1, 6, true},
  };
  int all = 0;
  for (const Kind& kind : kinds) all += wrong(kind);
  all /= static_cast<int>(std::size(kinds));
  std::printf("%5d of 10,000 wrong in all\n", all);
  EXPECT_LE(all, 230);  // 208 are; a changed weight moves that by 10, a fault by 30 and more
}

}  // namespace
}  // namespace vn
