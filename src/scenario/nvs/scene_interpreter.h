// Runs a scene's text: gathers what is to be read, evaluates the embedded commands and calls their operations
// (scene_operations.h), and runs the compiled script code between them. NvsScene owns the one interpreter.
//
// What must happen when the text reaches its place is written into the gathered text, as "\0[" and a record; text
// windows give it back through RunDeferred.
#pragma once

#include <optional>
#include <string>

#include "base/bytes.h"
#include "scenario/nvs/scene_args.h"
#include "scenario/nvs/scene_scan.h"
#include "scenario/nvs/scene_state.h"
#include "scenario/vm/script_context.h"

namespace vn {

class NvsScene;

// What has been gathered since the last page.
struct GatheredText {
  std::string text;
  SpeakerName speaker;
  VoiceName voice;
  bool isNew = false;  // a part of it is: calls and jumps join messages to a page
};

// What operations answer, and a run ends with. Any other number an operation may give, too: the script then learns it.
enum SceneResult : int {
  kSceneOk = 0,        // goes on; the run has ended well
  kSceneUnwinds = -1,  // the program ends or returns to the title
  kSceneNotOpen = -2,
  kSceneFailed = -4  // the log says why
};
// Of waits, whatever ended them.
inline int unlessUnwinding(int result) { return result < 0 ? kSceneUnwinds : kSceneOk; }

class SceneInterpreter {
 public:
  explicit SceneInterpreter(NvsScene& scene);

  GatheredText gathered;

  int Execute();  // from the cursor until something stops it
  // Lets the pictures be decoded that the commands up to the end of the next page name, while the player still reads.
  void DecodeAhead() const;

  // --- Where a save goes on: at the command that waits for the player, which then waits again, else behind what runs.
  Address place() const;
  bool waits() const { return waiting_; }

  // --- Deferred commands. `text` begins behind "\0[" and is moved to what follows the record.
  int RunDeferred(std::string_view& text);  // 0 goes on; others stop the text
  static void SkipDeferred(std::string_view& text);
  static std::vector<std::string_view> TextsOf(std::string_view page);  // what stands between them
  bool runsDeferred() const { return runsDeferred_; }
  int Defer(uint32_t operation, std::initializer_list<SceneArg> arguments);  // 0

  // --- The skip chain: once the player has cut a wait short, the waits that follow directly are skipped, too. Finishes
  // at once when the wait can be skipped and the chain runs, or the player skips, so that no wait takes a frame then;
  // else waits. `wait` answers 0 when it ran out, 1 when it was cut short, below 0 to unwind.
  template <class Finish, class Wait>
  int FinishOrWait(bool skippable, Finish finish, Wait wait) {
    if (skippable && passesWaits()) {
      ++chain_;
      finish();
      return kSceneOk;
    }
    const int result = wait();
    chain_ = result == 1 ? 1 : 0;
    return unlessUnwinding(result);
  }

  // Runs a script to its end, on the scene's own context: the game's own screens. 0; 1 a Call failed; 2 it cannot be
  // loaded, or a Jump failed; -1 unwind; -4 it did something wrong.
  int RunSobScript(std::string_view name);

 private:
  // Reads from the current scene file, whose text it is.
  ByteReader reader() const;
  void moveTo(const ByteReader& in);
  bool gather(std::string_view text);
  bool passesWaits() const;

  // These answer what Execute ends with; nothing: the text goes on at the cursor.
  std::optional<int> runCommand(ByteReader in);
  std::optional<int> runCodeBlock(ByteReader in);
  std::optional<int> runBuiltIn(uint32_t operation, const SceneArgs& args);
  std::optional<int> goTo(Address place);
  bool textFollows(Address place) const;
  std::optional<int> fail(const char* reason);
  std::string placeFor(std::string_view command, const std::string& page) const;  // as the log tells it
  std::string pageBegin() const;  // of the text: what the author finds it by

  bool readValue(ByteReader& in, SceneSource source, Word& value);  // false: the file is damaged, or its code failed
  bool readArgument(ByteReader& in, SceneArg& arg);
  int runCode(ByteReader& in, uint32_t size, bool expression);
  int runToEnd(StepResult step, int scripts);

  NvsScene& scene_;
  ScriptContext context_;
  uint32_t chain_ = 0, commands_ = 0;
  size_t callsAtBegin_ = 0;  // that are open when the run begins
  bool runsDeferred_ = false;
  Address next_ = 0;  // see place(); 0: the cursor
  bool waiting_ = false;
};

}  // namespace vn
