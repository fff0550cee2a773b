// What the commands and the script code in a scene's text do.
#include "scenario/scene_reader.h"

namespace vn {
namespace {

TEST(SceneInterpreter, RunsTextsWithTheirCommands) {
  struct Case {
    const char *source, *pages;
  };
  const Case cases[] = {
      {"一行目\n二行目\n\n次の頁", "一行目二行目\n次の頁\n"},
      {"// なにも\n所持金は[PrintNumber gold]円、[PrintText \"[ @\"]", "所持金は7円、[ @\n"},
      {"\\[ABC] \\{ @", "[ABC] { @@\n"},
      {"[if gold == 7]\nはい\n[else]\nいいえ\n[end]\n。", "はい。\n"},
      {"[if gold == 8]\nはい\n[else]\nいいえ\n[end]\n。", "いいえ。\n"},
      {"[if gold]\n[if gold > 9]\nはい\n[end]\nまた\n[end]\n。", "また。\n"},
      {"[script gold += 1\nlocal list[2]\nlist[1] = gold * 2\ngold = list[1]]\n[PrintNumber gold]", "16\n"},
      {"[Call \"part\"]二\n\n[Return]\n*part\n一[Return]", "一二\n"},
      {"[Jump \"there\"]\nいいえ\n*there\nはい", "はい\n"},
      {"[Call _, \"OTHER\"]戻った\n\n[Call \"end\", \"OTHER\"]もう一度", "別の場面戻った\n終わりもう一度\n"},
      {"[LoadScript \"OTHER\"]あ[Jump \"other\", \"OTHER\"]", "あ別\n"},
      {"[Jump _, \"NONE\"]いいえ", ""},
      {"[BranchIf 999999]いいえ", ""},
      {"[PrintNumber twice(gold) + 1]", "15\n"},
      {"[PrintText hero]", "太郎\n"},
  };
  for (const Case& each : cases) {
    SceneReader game;
    game.variables += "save hero = text[20] \"太郎\"\n";
    game.add("FUNC_LIB", "function twice(n) { yield\n return n * 2 }");
    game.scene("A", each.source).scene("OTHER", "別の場面[Return]\n*end\n終わり[Return]\n*other\n別");
    game.every([&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), each.pages) << each.source << "\n" << game.log;
  }
}

}  // namespace
}  // namespace vn
