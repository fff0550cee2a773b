// Runs a scene's text: gathers what is to be read, evaluates the embedded commands and calls their operations, and runs
// the compiled script code between them. NvsScene owns the one interpreter.
//
// Commands that must wait until the player has read so far are written into the gathered text, as a 0 byte, '[', and a
// record whose first word is its length; text windows give them back through RunDeferred.
#pragma once

#include <string>

#include "scenario/nvs/scene_args.h"
#include "scenario/nvs/scene_state.h"
#include "scenario/vm/script_context.h"

namespace vn {

class NvsScene;

// What has been gathered since the last page.
struct GatheredText {
  std::string text;
  FixedText<17> speaker;
  FixedText<16> voice;
};

// The results of scene operations, and what a run ends with: 0 goes on or ended well, others stop the run and are
// handed to the script.
enum SceneResult : int {
  kSceneOk = 0,
  kSceneUnwinds = -1,  // the program ends or returns to the title
  kSceneNotOpen = -2,
  kSceneFailed = -4  // a command could not be carried out
};

class SceneInterpreter {
 public:
  explicit SceneInterpreter(NvsScene& scene);

  GatheredText gathered;

  int Execute();  // from the cursor until something stops it

  // --- For text windows. `text` begins at the record behind "\0[", and is moved behind it. 0 goes on; others stop.
  int RunDeferred(std::string_view& text);
  static void SkipDeferred(std::string_view& text);
  bool deferred() const { return deferred_; }     // a deferred command runs
  void Defer(int opcode, const SceneArgs& args);  // writes one into the gathered text

  // --- The skip chain: once the player has cut a wait short, the waits that follow directly are skipped, too.
  // Finishes at once when the argument says that it can be skipped and the chain runs; else waits.
  // `wait` answers 0 when it ran out, 1 when it was cut short, below 0 to unwind.
  template <class Finish, class Wait>
  int FinishOrWait(bool skippable, Finish finish, Wait wait) {
    if (skippable && chain_) {
      ++chain_;
      finish();
      return kSceneOk;
    }
    const int result = wait();
    chain_ = result == 1 ? 1 : 0;
    return result < 0 ? kSceneUnwinds : kSceneOk;
  }

  // Runs a script on the scene's own context: the game's own screens. 0 it came to its end; 1 no such script, or a Call
  // failed; 2, 3 a Jump failed or is refused; -1 it unwinds.
  int RunSobScript(std::string_view name);

 private:
  NvsScene& scene_;
  ScriptContext context_;
  uint32_t chain_ = 0;
  bool deferred_ = false;
};

}  // namespace vn
