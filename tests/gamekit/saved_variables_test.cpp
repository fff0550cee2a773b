// Updates of a game: what a save of one build means in the next one.
#include "gamekit/saved_variables.h"

#include <gtest/gtest.h>

#include "gamekit/script.h"
#include "scenario/vm/user_variables.h"

namespace vn::gamekit {
namespace {

// A game as it is built from these declarations, one script a text, and its variables at run time.
class Build {
 public:
  Build(const std::vector<std::string>& scripts, const std::string& order) {
    for (size_t i = 0; i < scripts.size(); ++i) project_.add("S" + std::to_string(i), std::to_string(i), scripts[i]);
    saved = project_.orderSavedVariables(order, notes);
    const Bytes file = project_.build().at("USER_VAR.SOB");
    EXPECT_TRUE(variables_.read(ByteReader(ByteView(file).subspan(4))));
  }
  // Variables become 1, 2, 3 ... in the order of `names`; of an array each word, and texts "1", "2" ...
  struct Saves {
    ByteWriter slot, system;
  };
  Saves save(const std::vector<std::string>& names) {
    uint32_t next = 1;
    for (const std::string& name : names) {
      const UserVariables::Entry& entry = entryOf(name);
      const Address value = variables_.valueAddress(entry);
      if (entry.type == 1)
        memory_.setText(value, std::to_string(next++), entry.size);
      else
        for (uint32_t at = 0; at < entry.size; at += 4) memory_.setWord(value + at, next++);
    }
    Saves saves;
    variables_.WriteVariables(saves.slot, Persist::kSaveSlots);
    variables_.WriteVariables(saves.system, Persist::kSystemData);
    return saves;
  }
  std::string load(const Saves& saves, const std::vector<std::string>& names) {
    for (const ByteWriter* stream : {&saves.slot, &saves.system}) {
      ByteReader from(stream->data());
      EXPECT_EQ(variables_.ReadVariables(from), 0);
    }
    variables_.ResetVariables({.scope = 1});  // those that no save has
    return valuesOf(names);
  }
  std::string valuesOf(const std::vector<std::string>& names) {
    std::string values;
    for (const std::string& name : names) {
      const UserVariables::Entry& entry = entryOf(name);
      const Address value = variables_.valueAddress(entry);
      if (entry.type == 1)
        values += "'" + std::string(memory_.text(value)) + "' ";
      else
        for (uint32_t at = 0; at < entry.size; at += 4) values += std::to_string(memory_.word(value + at)) + " ";
    }
    return values;
  }

  std::string snapshotOf(const std::string& name, std::string_view text = {}) {
    if (!text.empty()) memory_.setText(variables_.valueAddress(entryOf(name)), text, 64);
    EXPECT_EQ(variables_.StoreVariable(entryOf(name).pointer), 0);
    variables_.ClearVariables({});
    variables_.RestoreVariables({});
    return valuesOf({name});
  }

  uint32_t roomOf(const std::string& name) { return memory_.roomAt(variables_.valueAddress(entryOf(name))); }

  std::string saved;
  std::vector<std::string> notes;

 private:
  const UserVariables::Entry& entryOf(const std::string& name) const {
    return variables_.entries().at(project_.variableIndex(name));
  }

  ScriptProject project_;
  ScriptMemory memory_;
  UserVariables variables_{memory_};
};

std::string withoutHead(const std::string& saved) { return saved.substr(saved.rfind("too.\n") + 5); }

TEST(SavedVariables, OutliveAnUpdate) {
  const std::vector<std::string> before = {"save gold\nshared now\nsave seen[2]",
                                           "save hero = text[8] \"\"\nsave silver"};
  const std::vector<std::string> all = {"gold", "seen", "hero", "silver"};
  struct Case {
    std::vector<std::string> scripts, names;
    const char* values;
    const char* lines;
    size_t notes;
  };
  constexpr const char* kLines = "save gold\nsave seen[2]\nsave hero = text[8]\nsave silver\n";
  const Case cases[] = {
      {before, all, "1 2 3 '4' 5 ", "", 0},
      // A new script, and a variable among the old ones.
      {{"save badge = 9", "save gold\nsave more = 7\nsave seen[2]", before[1]},
       {"gold", "seen", "hero", "silver", "badge", "more"},
       "1 2 3 '4' 5 9 7 ",
       "save badge\nsave more\n",
       0},
      // Larger ones keep what they had.
      {{"save gold[2] = 8, 8\nsave seen[4]", "save hero = text[12] \"\"\nsave silver"},
       all,
       "1 8 2 3 0 0 '4' 5 ",
       "save gold[2]\nsave seen[4]\nsave hero = text[12]\n",
       0},
      {{"save silver", "save seen\nsave hero = text[4] \"\"\nsave gold"},
       {"gold", "hero", "silver"},
       "1 '4' 5 ",
       "",
       0},
  };
  for (const Case& each : cases) {
    Build old(before, "");
    EXPECT_EQ(withoutHead(old.saved), kLines);
    const Build::Saves saves = old.save(all);
    Build next(each.scripts, old.saved);
    EXPECT_EQ(next.load(saves, each.names), each.values) << each.lines;
    EXPECT_EQ(withoutHead(next.saved), std::string(kLines) + each.lines);
    EXPECT_EQ(next.notes.size(), each.notes);
    // And so does every later one, whose author has changed nothing.
    Build last(each.scripts, next.saved);
    EXPECT_EQ(last.saved, next.saved);
    EXPECT_EQ(last.load(next.save(each.names), each.names), next.load(next.save(each.names), each.names));
  }
}

// Whoever takes a single one gets all of it.
TEST(SavedVariables, AreOneThoughTheyHaveGrown) {
  Build text({"save hero = text[20]\nsave other = text[8]"}, "save hero = text[8]\nsave other = text[8]\n");
  EXPECT_EQ(text.roomOf("hero"), 20u);
  EXPECT_EQ(text.roomOf("other"), 8u);
  Build grown({"save seen[3]\nsave hero = text[12] \"\"\nsave last"},
              "save seen\nsave hero = text[4]\nsave seen[2]\nsave hero = text[8]\n");
  grown.save({"seen"});
  EXPECT_EQ(grown.snapshotOf("seen"), "1 2 3 ");
  EXPECT_EQ(grown.snapshotOf("hero", "abcdefghijk"), "'abcdefghijk' ");
}

// What is gone keeps its place, and the author hears of it once.
TEST(SavedVariables, GoneOnesKeepTheirPlaces) {
  Build old({"save gold\nsave silver[3]\nsave name = text[8] \"\"\nsystem seen"}, "");
  const Build::Saves saves = old.save({"gold", "silver", "name", "seen"});
  Build next({"save gold = text[8] \"x\"\nsave name = text[8] \"\"\nsave seen"}, old.saved);
  EXPECT_EQ(withoutHead(next.saved),
            "gone save gold\ngone save silver[3]\nsave name = text[8]\ngone system seen\nsave gold = text[8]\n"
            "save seen\n");
  EXPECT_EQ(next.load(saves, {"gold", "name", "seen"}), "'x' '5' 0 ");
  ASSERT_EQ(next.notes.size(), 3u);
  EXPECT_EQ(next.notes[0],
            "'gold' was \"save gold\" and is \"save gold = text[8]\" now: older saves have no value for it");
  Build again({"save gold = text[8] \"x\"\nsave name = text[8] \"\"\nsave seen"}, next.saved);
  EXPECT_EQ(again.notes.size(), 0u);
  EXPECT_EQ(again.saved, next.saved);

  // It may come back, also under a new name.
  std::string renamed = next.saved;
  renamed.replace(renamed.find("gone save silver"), 16, "save copper");
  Build last({"save copper[3]\nsave gold", "system seen"}, renamed);
  EXPECT_EQ(last.load(saves, {"copper", "gold", "seen"}), "2 3 4 1 6 ");
}

// Players may have told the author what is lost: meanwhile the new name has a line of its own, and others follow.
TEST(SavedVariables, AreRenamedLater) {
  Build old({"save gold\nsave coins"}, "");
  const Build::Saves oldest = old.save({"gold", "coins"});
  const std::vector<std::string> scripts = {"save gold\nsave money\nsave last"};
  Build next(scripts, old.saved);
  const Build::Saves newer = next.save({"gold", "money", "last"});
  std::string renamed = next.saved;
  renamed.replace(renamed.find("gone save coins"), 15, "save money");
  Build last(scripts, renamed);
  EXPECT_EQ(last.load(oldest, {"gold", "money", "last"}), "1 2 0 ");
  EXPECT_EQ(last.load(newer, {"gold", "last"}), "1 3 ");
  EXPECT_EQ(last.saved, renamed);
}

TEST(SavedVariables, TwoAuthorsMerge) {
  Build old({"save gold\nsave seen[2]"}, "");
  const Build::Saves saves = old.save({"gold", "seen"});
  const std::string both = old.saved + "save badge\nsave seen[4]\nsave ring\nsave seen[3]\nsave badge\n";
  Build merged({"save badge\nsave gold\nsave ring\nsave seen[4]"}, both);
  EXPECT_EQ(merged.load(saves, {"gold", "seen", "badge", "ring"}), "1 2 3 0 0 0 0 ");
  EXPECT_EQ(merged.saved, both);
  for (const char* line : {"<<<<<<< HEAD\n", "=======\n", "shared gold\n", "save\n", "gold += 1\n"}) {
    try {
      Build({"save gold"}, old.saved + line);
      ADD_FAILURE() << line;
    } catch (const ScriptSourceError& error) {
      EXPECT_TRUE(std::string(error.what()).starts_with("saved_variables.txt:6: this is no saved variable"))
          << error.what();
    }
  }
}

}  // namespace
}  // namespace vn::gamekit
