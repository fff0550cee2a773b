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
// Commands have the names of scene_operation_names.h, and their arguments are what scripts write; _ leaves one out.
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
