// Makes scene files from readable sources. A source is UTF-8, and a line of plain text is a line of plain text:
//
//   【山田】                          who speaks, and 【山田|YMD_0001】 with the voice
//   「おはよう。
//   　今日は{晴天|せいてん}だ」          ruby over a part of the text
//                                     an empty line ends the page
//   所持金は[PrintNumber gold]円だ。     commands stand in brackets, in the text or in lines of their own
//
//   どちらへ行く？
//   ? 右 -> right                      choices; the label is where it goes on. The variable `answer` of the scripts
//   ? 左                               must be linked to the scene
//   *right                            a label
//   // nobody reads this
//
// Commands have the names of scene_operation_names.h, and their arguments are what scripts write; _ leaves one out,
// and so does the end. What they take stands in src/scenario/nvs/*_operations.cpp. Most scenes live on these:
//
//   [CrossToImage "CG/SEA.YMG", 1000]       another background and no people, within a second; also CrossToBlack 1000
//   [TransToImage "CG/SEA.YMG", 20, 1000]   the same in one of 87 patterns, 0 to 86
//   [WaitTransition 1]                      until it is there; 1: a click ends it
//   [SpCfade 0, "CG/HARU.YMG", 1, 300]      person 0 (to 4) in the middle, 1 to the left, 2 to the right; "" goes
//   [PlayBgm 3, 1000, 1]                    BGM/BGM03.OGG, faded in, over and over; 0 ends the music
//   [PlaySound "SE/BELL.OGG", 0]            on channel 0 to 3; StopSound 0
//   [FadeWindow 0, 250]                     the picture alone; the next page brings the window back
//   [Wait 500] [WaitFixed 500]              a click ends the first
//   [SetFont 40, 0xFF8080] [SetFont 0, -1]  the text that follows: size and colour; as usual
//   [MarkChoice 0]                          the first of the next choices cannot be taken
//   [Jump "right"] [Jump _, "SEA"]          to a label, to another scene; Call comes back with [Return]
//
// All but SetFont do their work before the page appears in which they stand. Backgrounds fill the whole screen;
// pictures of people carry the place of their left top corner when they stand in the middle (gamekit picture --offset).
// Besides there are
//
//   [if gold > 100] [else] [end]      in lines of their own
//   [script gold -= 100]              statements of a script, also over several lines
//
// "\[", "\{", "\?" and so on are the signs themselves.
#pragma once

#include <map>
#include <string>

#include "gamekit/script.h"

namespace vn::gamekit {

struct SceneFile {
  Bytes data;          // NAME.TOB
  uint32_t flags = 0;  // one for each message, then one for each choice
};

// Scripts and scenes share their variables: the project knows them.
SceneFile makeScene(ScriptProject& project, const std::string& fileName, const std::string& text);
// "NVS_INIT.DAT": the scenes by name, and the sizes of their flag sets.
Bytes sceneList(const std::map<std::string, SceneFile>& scenes);

}  // namespace vn::gamekit
