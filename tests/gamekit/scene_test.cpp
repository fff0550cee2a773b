// What the maker of scenes says to mistakes.
#include "gamekit/scene.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

#include "gamekit/mentions.h"
#include "gamekit/pack.h"
#include "gamekit/picture.h"
#include "gamekit/reference.h"
#include "platform/temporary_folder.h"
#include "scenario/nvs/scene_operation_names.h"

namespace vn::gamekit {
namespace {

TEST(SceneSources, MistakesAreFoundWithTheirLine) {
  struct Case {
    const char *source, *message;
  };
  const std::string endless(13000, 'a'), longLabel = "*" + std::string(251, 'a');
  const Case cases[] = {
      {endless.c_str(), "A:1: this page is too long: an empty line ends a page"},
      {"はい\n\n[Jmp \"a\"]", "A:3: there is no command 'Jmp'; is 'Jump' meant?"},
      {"[if 1]\nはい\n[End]", "A:3: there is no command 'End'; is 'end' meant?"},
      {"[gold = 5]",
       "A:1: 'gold' is a variable: [PrintNumber gold] or [PrintText gold] shows it, and [script gold = 1] changes it"},
      {"所持金は[ gold ]円", "A:1: 'gold' is a variable: "},
      {"[Crosses the room]", "A:1: there is no command 'Crosses'; is 'Cross' meant? \\[ is a ["},
      {"[call \"MAP\"]", "A:1: [Call \"MAP\"] leads to a label, and [script call \"MAP\"] to a script"},
      {"[Call \"map\"]", "A:1: there is no label 'map' in this scene; [script call \"map\"] runs the script"},
      {"? 左 -> left\n　*left", "A:1: there is no label 'left' in this scene; a wide blank stands before its *"},
      {"[if gold = 5]\nはい\n[end]", "A:1: '=' gives a variable a value; '==' compares"},
      {"*a\n*b\n*a", "A:3: there is a second label of that name"},
      {"? はい -> b", "A:1: there is no label 'b'"},
      {"[Jump \"b\"]", "A:1: there is no label 'b'"},
      {"\n[if 1]\nはい", "A:2: this [if] has no [end]"},
      {"[script gold = 1\n2 gold]", "A:2: "},
      {"? 右\n?", "A:2: a choice has no text"},
      {"【とても長い名前の人】\nはい", "A:1: 'とても長い名前の人' has more than 16 bytes"},
      {"【山田|VOICE/YMD_0001.OGG】\nはい", "A:1: 'VOICE/YMD_0001.OGG' is a file: its voice is called YMD_0001"},
      {"【人|ABCDEFGHIJKLMNOP】\nはい", "A:1: 'ABCDEFGHIJKLMNOP' has more than 15 bytes"},
      {"はい[end]", "A:1: [end] stands in a line of its own"},
      {"[end]", "A:1: [end] belongs to an [if]"},
      {"始\n[if 1]\nはい\n\n[end]\n終", "A:2: the page before this [if] ends in one of its cases"},
      {"\n{漢字}", "A:2: ruby looks like {漢字|かんじ}"},
      {"【山田\nはい", "A:1: the name has no end"},
      {"[script gold = (1]", "A:1: "},
      {"[Wait 3", "A:1: this [ has no ]"},
      {"はい\n[Wait 3\n「\"はい\"と\"」", "A:2: this [ has no ]"},
      {"*I can't believe it.", "A:1: a label is one word; \\* is a *"},
      {"はい\\nいいえ", "A:1: '\\n' means nothing in a scene"},
      {"[SetSpeaker \"Mysterious Stranger\"]", "A:1: 'Mysterious Stranger' has more than 16 bytes"},
      {"[SetSceneTitle \"The day on which nobody came to the station\"]", "A:1: 'The day on which nobody came to the"},
      {"[Wait silver]", "A:1: there is no variable or constant 'silver'"},
      {"はい\n赤绿", "A:2: games cannot show the character '绿' (U+7EFF) in column 2"},
      {"? 1\n? 2\n? 3\n? 4\n? 5\n? 6\n? 7\n? 8\n? 9\n", "A:9: there are at most 8 choices"},
      // What has no place where it stands.
      {"[if 1]\nはい\n[else if 2]\nいいえ\n[end]", "A:3: [else] stands alone: for a second"},
      {"[if 1]\n1\n[else]\n2\n[else]\n3\n[end]", "A:5: this [if] has an [else] already"},
      {"[if 1]\nはい\n[end if]", "A:3: [end] stands alone"},
      {"[if ]\nはい\n[end]", "A:1: [if] needs a condition"},
      {"【山田】はい\n【花子】いいえ", "A:2: a page has one speaker"},
      {"雨が降りだした。\n【田中】\n「どなた？」", "A:2: a page has one speaker: put an empty line before this name"},
      {"[script save silver = 1]", "A:1: 'silver' is declared in a script"},
      {"? 右\n[if 1]\n? 左\n[end]", "A:3: the choices of a question stand together"},
      {"? [PrintText \"右\"]", "A:1: a choice is plain text"},
      {"はい\n? {右|みぎ}", "A:2: a choice is plain text, without commands and ruby; \\{ is a {"},
      {"【{由紀子|ゆきこ}】はい", "A:1: a name is plain text: ruby stands in the words behind it"},
      {"【[PrintText hero]】はい", "A:1: a name is plain text"},
      {"【由紀子\\n】はい", "A:1: '\\n' means nothing in a scene"},
      {"[SetSpeaker \"{由紀子|ゆきこ}\"]はい", "A:1: '{由紀子|ゆきこ}' would be shown as it is"},
      {"[SetSpeaker \"由紀\\n子\"]はい", "A:1: 'name' is one line, without \\n"},
      {"{[PrintText hero]|ゆうしゃ}", "A:1: ruby and what is below it are plain text"},
      {"{由{紀|き}子|ゆきこ}", "A:1: ruby and what is below it are plain text"},
      {"【由紀子｜YKK_0001】はい", "A:1: a voice stands behind a narrow |"},
      {"{|ゆきこ}", "A:1: ruby looks like {漢字|かんじ}"},
      {"｛由紀子｜ゆきこ｝", "A:1: ruby looks like {漢字|かんじ}, in narrow signs"},
      {"｜由紀子《ゆきこ》", "A:1: ruby looks like {漢字|かんじ}, in narrow signs"},
      {"? 右\n[MarkChoice 0]\n? 左", "A:2: [MarkChoice] stands before the first choice"},
      {"[Choice 0, \"右\"]はい\n[WaitChoice]", "A:2: no text may stand between"},
      // The wrong kind of word.
      {"[PlayBgm \"BGM/BGM01.OGG\"]", "A:1: 'music' takes a whole number, without quotes: the command is PlayBgm("},
      {"[Wait 0.5]", "A:1: 'time' takes a whole number"},
      {"[Wait hero]", "A:1: 'time' takes a number, and 'hero' is a text"},
      {"[SpCfade 0, 5]", "A:1: 'picture' takes a text in quotes"},
      {"{ hero }さん", "A:1: 'hero' is a variable: "},
      {"[PrintText gold]", "A:1: 'text' takes a text, and 'gold' is a number; FormatText"},
      {"[BgZoom \"fast\"]", "A:1: 'zoom' takes a number"},
      {"[if gold == 5 && gold == 1]\n[end]", "A:1: '&&' means nothing here: write 'and'"},
      {"[SpCfade 5, \"A\"]", "A:1: 'person' takes 0 to 4"},
      {"[Weather 7, 3]", "A:1: 'slot' takes -1 to 2"},
      {"[SpPanime 0, \"500 l q\"]", "A:1: a motion cannot be read from 'q' on"},
      {"[SetBgImage \"CG/A_PICTURE_WITH_A_LONG_NAME.YMG\"]",
       "A:1: 'CG/A_PICTURE_WITH_A_LONG_NAME.YMG' has more than 31"},
      {longLabel.c_str(), "A:1: a label has at most 250 bytes"},
      {"[Wait 1, 2]", "A:1: the command is Wait(time)"},
      // Signs.
      {"\n[PlaySound \"A.OGG, 0]\n[PlaySound \"B.OGG\", 0]", "A:2: a text has no end"},
      {"[PlaySound \"SE\\BELL.OGG\"]", "A:1: '\\B' means nothing in a text; write / or"},
      {"[SetSpeaker “山田”]", "A:1: '“' is a wide sign: write '\"'"},
      {"［Wait 500］", "A:1: commands stand in narrow brackets"},
      {"【山田】[PrintText \"赤é\"]", "A:1: games cannot show the character 'é' (U+00E9) in column 18"}};
  for (const Case& each : cases) {
    ScriptProject project;
    project.add("MAIN", "main", "save answer\nsave gold = 100\nsave hero = text[20]");
    project.add("MAP", "map", "");
    try {
      makeScene(project, "A", each.source);
      ADD_FAILURE() << each.source;
    } catch (const ScriptSourceError& error) {
      EXPECT_EQ(std::string(error.what()).substr(0, std::string(each.message).size()), each.message) << each.source;
    }
  }
}

// One run of the tool tells them all, and what is wrong in the same way once.
TEST(SceneSources, AllMistakesAreToldAtOnce) {
  ScriptProject project;
  project.add("MAIN", "main", "");
  const std::map<std::string, std::string> sources = {
      {"A",
       "café\n// é in a comment\n[Jmp \"a\"]naïve\n[if 1 = 1]\né\n[end]\n*two words\n[Jump \"two words\"]\n"
       "[Wait tim]\n[script\nx = a[1\n]\n? はい -> nowhere"},
      {"B", "[Wait tim]\n[Wait tim]\n[PlaySound \"A, 0]\n? はい -> nowhere"},
      {"C", "はい"}};
  try {
    makeScenes(project, sources);
    ADD_FAILURE();
  } catch (const ScriptSourceError& error) {
    EXPECT_STREQ(error.what(),
                 "A.scene:1: games cannot show the character 'é' (U+00E9) in column 4; the same in A.scene:5\n"
                 "A.scene:3: games cannot show the character 'ï' (U+00EF) in column 12\n"
                 "A.scene:3: there is no command 'Jmp'; is 'Jump' meant? \\[ is a [\n"
                 "A.scene:4: '=' gives a variable a value; '==' compares\n"
                 "A.scene:7: a label is one word; \\* is a *\n"
                 "A.scene:9: there is no variable or constant 'tim'; a text stands in quotes; the same in B.scene:1, "
                 "B.scene:2\n"
                 "A.scene:10: this [ has no ]\n"
                 "A.scene:13: choices with labels need a variable 'answer' in the scripts: see \"gamekit help scene\"; "
                 "the same in B.scene:4\n"
                 "B.scene:3: a text has no end: the \" behind it is missing\n"
                 "B.scene:4: there is no label 'nowhere' in this scene");
  }
}

// What a player would never see, though the author has written it.
TEST(SceneSources, NothingVanishesWithoutAWord) {
  const auto told = [](const std::string& source) {
    ScriptProject project;
    project.add("MAIN", "main", "save answer");
    const bool hasOther = source.starts_with("*other");
    const std::map<std::string, SceneFile> made =
        makeScenes(project, {{"A", source}, {"B", hasOther ? "[Jump \"other\", \"A\"]" : ""}});
    GameParts game;
    for (const auto& [name, scene] : made) game.scenes[name] = scene.parts;
    std::string lines;
    for (const std::string& line : missing(project.takeMentions(), game)) lines += line + "\n";
    return lines;
  };
  const std::pair<const char*, const char*> cases[] = {
      {"*sigh*\n* * *\n*\n*　", ""},  // is text
      {"[Return]\n???", "A.scene:2: nobody comes to this line: a [Jump] or [Return] stands before it\n"},
      {"*other\n*Sigh.\nはい", "A.scene:2: no scene names the label 'Sigh.'; \\* is a *\n"},
      {"*Sigh.\nはい\n[Jump answer]", ""},
      {"【山田】\n\nはい", ""},  // the name waits for him
      {"【山田】\n\n【花子】\nはい", "A.scene:1: no words follow the name '山田'\n"},
      {"【山田】\n? はい", "A.scene:1: no words follow the name '山田'\n"},
      {"はい【山田】\n\n[SetSpeaker \"花子\"]", "A.scene:3: no words follow the name '花子'\n"},
      {"[Return]\nはい\n\nいいえ", "A.scene:2: nobody comes to this line: a [Jump] or [Return] stands before it\n"},
      {"[if answer]\n[Return]\n[end]\nはい", ""},
      {"*other\n? 右 -> other\n？ 左 -> other\nはい",
       "A.scene:4: nobody comes to this line: each of the choices before it leads elsewhere\n"},
      {"*other\n[Jump \"other\"]\n? 右\n? 左\n\nはい",
       "A.scene:3: nobody comes to this line: a [Jump] or [Return] stands before it\n"},
      {"*other　\n? 右 -> other　\n? 左\nはい", ""},
      {"*other\n? 右 → other\n? 左 => other\n? 駅→港\nはい",
       "A.scene:2: the label stands behind ->, as in ? 右 -> other\n"
       "A.scene:3: the label stands behind ->, as in ? 右 -> other\n"},
      {"? 右\n\n? 左\n\n? はい\n? いいえ\n\n? 右\n? 左\n次\n? はい\n次\n? 右",
       "A.scene:3: the empty line before this choice makes it another question\n"
       "A.scene:5: the empty line before this choice makes it another question\n"},
      {"　？ 右 -> a", "A.scene:1: the player reads this line: a wide blank stands before its ？; \\？ is a ？\n"},
      {"　? 右\n　*left\n　// メモ\n　*sigh*\n　* 牛乳\n　???\n　\\*left",
       "A.scene:1: the player reads this line: a wide blank stands before its ?; \\? is a ?\n"
       "A.scene:2: the player reads this line: a wide blank stands before its *; \\* is a *\n"
       "A.scene:3: the player reads this line: a wide blank stands before its //; \\// is a //\n"},
      {"／／ メモ\n[Wait 5]／／ メモ\n\\／／ メモ\nはい／／",
       "A.scene:1: the player reads this: // begins a comment, and \\／ is a ／\n"
       "A.scene:2: the player reads this: // begins a comment, and \\／ is a ／\n"},
      {"[if answer]\n? 右\n\n[end]\n? 左\n\n[Wait 5]\n? はい", ""},
      {"あ。 // メモ\n? はい　// http://a.jp\n? うん (//▽//) ///",
       "A.scene:1: the player reads this: a comment stands in a line of its own; \\// is a //\n"
       "A.scene:2: the player reads this: a comment stands in a line of its own; \\// is a //\n"},
      {"http://a.jp // b// え // \\// あ", ""},
      {"　【海の家】\nだ。\n\n　【海の家】と書いてある。\n　【山田】\n「はい」\n\n【花子】はい\n\n　　【花子】\nはい",
       "A.scene:5: the player reads this line: a wide blank stands before its 【; \\【 is a 【\n"
       "A.scene:10: the player reads this line: a wide blank stands before its 【; \\【 is a 【\n"},
      // Whoever is called and never returns ends the story.
      {"[Call \"a\"]\n[Wait 5]\n[Call \"b\"]\n[Wait 5]\n[Return]\n*a\n[Jump \"c\"]\n*b\n? はい -> c\n? いいえ -> d\n"
       "*c\nはい\n[Jump \"a\"]\n*d\n[Return]",
       "A.scene:2: nobody comes to this line: the [Call] before it leads to no [Return]\n"},
      {"[if answer]\n[Call \"a\"]\n[end]\nはい\n[Return]\n*a\nはい", ""},
      // Half of a pair is text, a comment behind a command is none.
      {"Wait 5] [PrintNumber 1]]", "A.scene:1: no [ stands before this ]; \\] is a ]\n"},
      {"晴天|せいてん}\n山田】【春】\\]",
       "A.scene:1: no { stands before this }; \\} is a }\nA.scene:2: no 【 stands before this 】; \\】 is a 】\n"},
      {"看板には【本日\n休業】と\\[ある\n]\n\n】", "A.scene:5: no 【 stands before this 】; \\】 is a 】\n"},
      {"[Wait 5] // to the end ]}】\nWell :-] he said :}\n:-]\nはい :-]", ""}};
  for (const auto& [source, lines] : cases) EXPECT_EQ(told(source), lines) << source;
}

// By what they hold, when they are there.
TEST(SceneSources, FilesOfAnotherKindAreTold) {
  const TemporaryFolder folder;
  folder.make("USER.CFG", "");
  folder.make("BGM/BGM01.OGG", "OggS with an OpusHead");
  folder.make("BGM/BGM02.OGG", "OggS with a \1vorbis");
  folder.make("CG/SEA.YMG", "\xFF\xD8\xFF");
  ScriptProject project;
  project.add("MAIN", "m", "MountArchive(\"DATA.YRC\", 1)");
  GameParts game{.scripts = {"MAIN"}, .folder = folder.path()};
  const std::string source =
      "[PlayBgm 1]\n[PlayBgm 2]\n[SetBgImage \"CG/SEA.YMG\"]\n[SetBgImage \"CG/SEA.JPG\"]\n[PlaySound \"A.FLAC\"]\n"
      "[PlaySound \"A.OGG\"]";
  std::vector<std::string> lines = {
      "A:1: games cannot play BGM/BGM01.OGG: theirs are Ogg Vorbis, and end with .OGG",
      "A:3: games cannot show CG/SEA.YMG: save it as PNG, and gamekit picture makes one that ends with .YMG",
      "A:4: games cannot show .JPG files: save it as PNG, and gamekit picture makes one that ends with .YMG",
      "A:5: games cannot play .FLAC files: theirs are Ogg Vorbis, and end with .OGG",
      "A:6: there is no sound A.OGG in the game's folder"};
  makeScene(project, "A", source);
  EXPECT_EQ(missing(project.takeMentions(), game), lines);
  // Before the archive is made that holds the others, they are not missing.
  project.build();
  makeScene(project, "A", source);
  lines.back() =
      "m:1: there is no archive DATA.YRC in the game's folder yet: gamekit pack makes it, and then missing files are "
      "told";
  std::ranges::rotate(lines, lines.end() - 1);
  EXPECT_EQ(missing(project.takeMentions(), game), lines);
}

// A plain number may stand where a command reads it from a text.
TEST(SceneSources, NumbersBecomeTexts) {
  const auto made = [](const char* source) {
    ScriptProject project;
    project.add("MAIN", "main", "const NEAR = 1.5");
    return makeScene(project, "A", source).data;
  };
  EXPECT_EQ(made("[BgZoom 1.5, 640, 360, 500, -2]"), made("[BgZoom \"1.5\", 640, 360, 500, \"-2\"]"));
  EXPECT_EQ(made("[BgZoom NEAR]"), made("[BgZoom \"1.5\"]"));
  EXPECT_NE(made("[BgZoom 0]"), made("[BgZoom \"0\"]")) << "is as usual";
}

// Scenes hold what the help tells about words that are left out.
TEST(SceneSources, UsualWordsAreWritten) {
  const std::pair<const char*, const char*> cases[] = {
      {"[Weather 0, 3, _, 1]", "[Weather 0, 3, 100, 1, 1, 1, 1]"},
      {"[SpCfade 0, \"A.YMG\"]", "[SpCfade 0, \"A.YMG\", -1, 300]"},
      {"[NamedTransition 2]", "[NamedTransition 2, 1000, _, 64]"},  // a mosaic
      {"[NamedTransition 6, 500]", "[NamedTransition 6, 500, _, 32]"}};
  const auto made = [](const char* source) {
    ScriptProject project;
    project.add("MAIN", "main", "");
    return makeScene(project, "A", source).data;
  };
  for (const auto& [written, inFull] : cases) EXPECT_EQ(made(written), made(inFull)) << written;
}

// How often each page's text goes on in a new line, and how often the player turns a page.
TEST(SceneSources, PagesAreCounted) {
  const auto counted = [](const std::string& source) {
    ScriptProject project;
    const std::string file(asText(makeScene(project, "A", source).data));
    std::string counts;
    for (const char* name : {"WindowStep", "EndPage"}) {
      uint32_t number = 0;
      while (kSceneOperationNames[number] != name) ++number;
      const std::string command = std::string("[ ") + static_cast<char>(number) + std::string(3, '\0');
      size_t count = 0;
      for (size_t at = 0; (at = file.find(command, at)) != file.npos; ++at) ++count;
      counts += std::to_string(count);
    }
    return counts;
  };
  const std::pair<const char*, const char*> cases[] = {
      {"一\n二\n\n三", "12"},
      {"一[EndPage]二\n\n三", "03"},
      {"一[EndPage]二\n[Return]", "02"},
      {"一\n[EndPage]\n\n二", "02"},
      {"一\n　\n【人】二\n　\n三", "22"},  // a wide blank ends a page before a name
      {"一\n　\n// 次\n[if 1]\n[Wait 5]\n[else]\n[end] [Wait 6]\n【人】二\n　\n[Wait 7]\n三", "22"},
      {"[if 1]\n一\n　\n[else]\n【人】二\n[end]\n三", "21"},
      {"[if 1]\n一\n[end]\n【人】二", "02"},
      {"[if 1]\n一\n[end]\n　\n【人】二", "02"},
      {"一\n[LogText]\n\n二", "01"},
      {"一\n[Choice 0, \"二\"]\n[WaitChoice]\n\n三", "01"},
      {"一\n[Call \"x\"]\n三\n[Return]\n*x\n二[Return]", "22"},    // between two lines, also of text
      {"一\n[Call \"x\"]\n三\n[Return]\n*x\n二\n[Return]", "12"},  // whose page ends there
      {"一\n[Call \"x\"]\n三\n[Return]\n*x\n[Return]", "11"},
      {"一\n[Call \"x\"]\n【人】三\n[Return]\n*x\n二\n[Return]", "12"},
      {"一[Call \"x\"]三\n[Return]\n*x\n二[Return]", "02"},  // in the middle of a line
  };
  for (const auto& [source, counts] : cases) EXPECT_EQ(counted(source), counts) << source;
}

// Sources of games that are out leave these words out and mean 0: their next build must not play a short tune for ever,
// nor end a movie that went on behind the people.
TEST(SceneSources, WordsLeftOutMeanWhatTheyDid) {
  const std::pair<const char*, const char*> words[] = {{"PlayBgm", "loop"},         {"SpMovie", "slot"},
                                                       {"SpMovie", "opaque"},       {"BgPanime", "slot"},
                                                       {"ClearLayerPage", "group"}, {"FadeToColor", "color"}};
  for (const auto& [command, name] : words) {
    const std::vector<CommandWord>& all = sceneUse(command)->words;
    const auto word = std::ranges::find(all, name, &CommandWord::name);
    ASSERT_NE(word, all.end()) << command;
    EXPECT_EQ(word->usual, "") << command << " " << name;
  }
}

// What is named and not there is told, when it can be known.
TEST(SceneSources, MissingNamesAreTold) {
  ScriptProject project;
  project.add("MAIN", "MAIN", "save name\ncall \"MAIN\"\ncall \"SUB\"\nNvsRunScript(0, \"B\")\nNvsRunScript(0, \"C\")");
  project.build();
  const std::map<std::string, std::string> sources = {
      {"A",
       "[Jump _, \"b\"]\n[Jump \"there\", \"B\"]\n[Jump \"here\", \"B\"]\n[Jump _, \"BE\"]\n[Call _, name]\n"
       "[script call \"SUB\"]\n[Return \"there\"]\n[Return \"where\"]"},
      {"B", "*there\nはい"}};
  const std::map<std::string, SceneFile> made = makeScenes(project, sources);
  GameParts game{.scripts = {"MAIN"}};
  for (const auto& [name, scene] : made) game.scenes[name] = scene.parts;
  EXPECT_EQ(missing(project.takeMentions(), game),
            std::vector<std::string>({"MAIN:3: there is no script 'SUB' among the sources",
                                      "MAIN:5: there is no scene 'C' among the sources",
                                      "A.scene:3: there is no label 'here' in the scene 'B'",
                                      "A.scene:4: there is no scene 'BE' among the sources; is 'B' meant?",
                                      "A.scene:6: there is no script 'SUB' among the sources",
                                      "A.scene:8: there is no label 'where' in any scene"}));

  const TemporaryFolder folder;
  folder.make("USER.CFG", "");
  folder.make("CG/Sea.ymg", "");
  game.folder = folder.path();
  makeScene(project, "A",
            "【人|V】はい[SetBgImage \"CG\\\\SEA.YMG\"]\n[SetBgImage \"CG/SEE.YMG\"]\n[PlayBgm 3]\n[PlayBgm 0]");
  EXPECT_EQ(missing(project.takeMentions(), game),
            std::vector<std::string>({"A:1: there is no voice VOICE/V.OGG in the game's folder",
                                      "A:2: there is no picture CG/SEE.YMG in the game's folder",
                                      "A:3: there is no music BGM/BGM03.OGG in the game's folder"}));
  const char* const without =
      "[SetBgImage \"SEA.YMG\"]\n[SetBgImage \"CG/SEA.PNG\"]\n[SetBgImage \"sea\"]\n"
      "[script StartLayerEffect(GetScreenImage(), \"staff\", \"ROLL.TXT\")]";
  makeScene(project, "A", without);
  EXPECT_EQ(missing(project.takeMentions(), game),
            std::vector<std::string>(
                {"A:1: there is no picture SEA.YMG in the game's folder; is 'CG/SEA.YMG' meant? (also sea in A:3)",
                 "A:2: games cannot show .PNG files: gamekit picture makes one that ends with .YMG",
                 "A:4: there is no layout ROLL.TXT in the game's folder"}));
  makeScene(project, "A",
            "[Rule 3][LayersCross 300]\n[Weather 0, 2][Weather 0, 3]\n[Rule 3][Rule 4]\n[SpMovie \"OP.WEBM\"][SpMovie "
            "\"OP.MPG\"]");
  EXPECT_EQ(
      missing(project.takeMentions(), game),
      std::vector<std::string>({"A:1: there is no picture SYS/RULE003.YMG in the game's folder (also SYS/SNOW_0.YMG "
                                "in A:2, SYS/RULE004.YMG in A:3)",
                                "A:4: games cannot play .WEBM files: make it an .MPG or .MP4",
                                "A:4: there is no movie OP.MPG in the game's folder"}));
  ScriptProject colours;
  colours.add(
      "MAIN", "m",
      "CreateColorRect(0, 0, 0x1F2E3D, 9, 9)\nCreateColorRect(0, 0, 0x001F2E3D, 9, 9)\nPlayBgm(\"CG/SEA.WAV\")");
  colours.build();
  EXPECT_EQ(missing(colours.takeMentions(), game),
            std::vector<std::string>({"m:1: nothing is seen of 0x1F2E3D: 0xFF1F2E3D is that colour",
                                      "m:3: games cannot play .WAV files: theirs are Ogg Vorbis, and end with .OGG"}));
  ScriptProject searching;
  searching.add("MAIN", "m", "AddSearchFolder(\"CG\", 1)");
  searching.build();
  makeScene(searching, "A", "[SetBgImage \"SEA.YMG\"]");
  EXPECT_EQ(missing(searching.takeMentions(), game).size(), 0u);

  // What the game would find in an archive that stands for its own folder, or for that of the game.
  folder.make("CG.YRC", std::string(asText(packArchive("CG.YRC", {{"HILL.YMG", {'Y', 'M', 'G'}}}, {}))));
  for (const auto& [opens, lines] :
       std::vector<std::pair<const char*, size_t>>{{"MountArchive(\"CG.YRC\", 1, 1)", 0},
                                                   {"MountArchive(\"CG.YRC\", 1, 0)", 1},
                                                   {"function open(archive) {\nMountArchive(archive, 1, 1)\n}", 1}}) {
    ScriptProject opening;
    opening.add("MAIN", "m", opens);
    opening.build();
    makeScene(opening, "A", "[SetBgImage \"CG/HILL.YMG\"]");
    EXPECT_EQ(missing(opening.takeMentions(), game).size(), lines) << opens;
  }
}

// Signs would reckon with the bits of the fraction. A game that uses a variable for either, one after the other, may be
// right, and is built.
TEST(ScriptSources, VariablesThatAreFractionsAndWholeNumbersAreTold) {
  const std::string own = "save volume\nsave love\nif volume > 50 { end }\n";
  const std::tuple<std::string, std::string, const char*> cases[] = {
      // Whatever has the same name elsewhere is another variable.
      {"function f() {\nlocal volume = 0.5\n}", own, ""},
      {"local volume = 0.5", own, ""},
      {"function f(volume) {\nvolume = 0.5\n}", own, ""},
      {"local volume = 0.5\nwhile volume > 0 and volume != 1.5 {\nvolume = AddFloat(volume, 1)\n}", own, ""},
      {"", "save volume\nsave love = 0.5", "m:2 A:2"},
      {"function f() {\nlove += 1\n}", "save volume\nsave love = 0.5", "m:2 a:2"},
      {"volume = 0.5", own, "a:1 m:3"},
      {"local a = 1.5\na = a * 2", own, "a:1 a:2"},
      {"local a = 100\nwhile a > 99.5 { yield }", own, "a:2 a:1"},
      {"function f(a) {\na = 1.5\nreturn -a\n}", own, "a:2 a:3"},
      {"local a = 3\nlocal half = 0.5\na = half", own, "a:3 a:1"}};
  for (const auto& [first, second, places] : cases) {
    ScriptProject project;
    project.add("FIRST", "a", first);
    project.add("MAIN", "m", second);
    project.build();
    makeScene(project, "A", "[script volume = 80]\n[script love += 1]");
    std::string told;
    for (const std::string& line : missing(project.takeMentions(), {})) {
      const size_t other = line.find(" in ") + 4;
      told += line.substr(0, line.find(": ")) + " " + line.substr(other, line.find(';') - other);
    }
    EXPECT_EQ(told, places) << first;
  }
}

// One line for what is wrong in the same way: others would hide behind thirty of them.
TEST(SceneSources, FilesOfAKindAreToldOnce) {
  const TemporaryFolder folder;
  folder.make("USER.CFG", "");
  std::string source;
  for (const char* name : {"A", "B", "C"}) {
    folder.make("art/" + std::string(name) + ".YMG", "");
    source += "[SetBgImage \"CG/" + std::string(name) + ".YMG\"][SetBgImage \"art/" + name + ".PNG\"]\n";
  }
  ScriptProject project;
  project.add("MAIN", "m", "");
  makeScene(project, "A", source + "[SetBgImage \"CG/D.YMG\"]");
  EXPECT_EQ(missing(project.takeMentions(), {.folder = folder.path()}),
            std::vector<std::string>(
                {"A:1: there is no picture CG/A.YMG in the game's folder; is 'ART/A.YMG' meant? (also CG/B.YMG in A:2, "
                 "CG/C.YMG in A:3)",
                 "A:1: games cannot show .PNG files: gamekit picture makes one that ends with .YMG (also art/B.PNG in "
                 "A:2, art/C.PNG in A:3)",
                 "A:4: there is no picture CG/D.YMG in the game's folder"}));
}

// Such a person stands beside the screen.
TEST(SceneSources, PicturesWithoutTheirPlaceAreTold) {
  const TemporaryFolder folder;
  const auto make = [&](const std::string& name, int32_t width, Point offset) {
    const Picture picture{width, 2, std::vector<uint32_t>(size_t(width) * 2, 0xFF112233)};
    folder.make(name, std::string(asText(packPicture(picture, offset))));
  };
  folder.make("USER.CFG", "");
  make("PLACED.YMG", 300, {490, 120});
  make("WIDE.YMG", 1280, {});
  make("LOST.YMG", 300, {});
  const std::pair<const char*, int> toldLines[] = {
      {"[SpCfade 0, \"PLACED.YMG\", 1]\n[SpCfade 0, \"WIDE.YMG\", 1]\n[SetSprite 0, \"LOST.YMG\"]\n"
       "[SetSprite 0, \"LOST.YMG\", 0]\n[MoveSprite 0, 500, 300]\n[SpCfade 0, \"LOST.YMG\", 1]",
       6},
      {"[SpCfade 1, \"LOST.YMG\"]\n[SetSprite 1, \"LOST.YMG\"]", 2},
      {"[SetSprite 1, \"LOST.YMG\"]\n[MoveSprite 1, 500, 300]", 0},
      {"[SetSprite 0, \"LOST.YMG\", 1]\n[SpPanimeNow 0, \"P500,300\"]", 0},
      {"[SetSprite 0, \"LOST.YMG\", 1]\n[MoveSprite 1, 500, 300]", 1}};
  for (const auto& [source, line] : toldLines) {
    ScriptProject project;
    project.add("MAIN", "m", "");
    makeScene(project, "A", source);
    std::vector<std::string> lines;
    if (line > 0)
      lines = {"A:" + std::to_string(line) +
               ": nobody stands there: LOST.YMG has no place of its own, which gamekit picture gives it with "
               "--offset=X,Y"};
    EXPECT_EQ(missing(project.takeMentions(), {.folder = folder.path()}), lines) << source;
  }
}

// With one `speaker` the game plays only voices that have one.
TEST(SceneSources, VoicesOfNobodyAreTold) {
  for (const char* speaker : {"", "speaker \"みお\", \"？？？\", \"MIO\""}) {
    ScriptProject project;
    project.add("MAIN", "m", speaker);
    makeScene(project, "A", "【みお|MIO_1】「や」\n\n【語り|NAR_1】「や」\n\n[PlayVoice \"NAR_2\"]");
    const std::vector<std::string> lines = {
        "A:3: nobody hears the voice NAR_1: no `speaker` has such a beginning (also NAR_2 in A:5)"};
    EXPECT_EQ(missing(project.takeMentions(), {}), *speaker ? lines : std::vector<std::string>());
  }
}

// They would lie elsewhere in the next build.
TEST(SceneSources, SavedTextsWithoutRoomAreTold) {
  ScriptProject texts;
  texts.add("MAIN", "m",
            "save hero = \"太郎\"\nshared friend = \"花子\"\nsystem last\nlast = \"花子\"\nfriend = \"春\"");
  texts.build();
  const std::string saved = "saves keep no text without room: declare '";
  EXPECT_EQ(missing(texts.takeMentions(), {}),
            std::vector<std::string>({"m:1: " + saved + "hero = text[40]', and fill it with CopyText",
                                      "m:4: " + saved + "last = text[40]', and fill it with CopyText"}));
}

TEST(SceneSources, SignsAreTextWhereTheyMeanNothing) {
  const auto made = [](const char* source) {
    ScriptProject project;
    project.add("MAIN", "main", "save answer");
    return makeScene(project, "A", source).data;
  };
  EXPECT_EQ(made("\\(^o^)/ \\[\\\\ \\【"), made("\\\\(^o^)/ \\[\\\\ 【"));
  EXPECT_EQ(made("【\\(^o^)/】はい"), made("【\\\\(^o^)/】はい"));
  EXPECT_EQ(made("　? 右 -> a\n　? 左\n*a\nはい"), made("? 右 -> a\n? 左\n*a\nはい"));
  EXPECT_EQ(made(" [Wait 1] [Wait 2]\nはい"), made("[Wait 1]\n[Wait 2]\nはい"));
  EXPECT_EQ(made("[Wait 1]  はい"), made("[Wait 1]\n  はい"));
  EXPECT_NE(made("  [PrintNumber 1]"), made("[PrintNumber 1]"));
}

}  // namespace
}  // namespace vn::gamekit
