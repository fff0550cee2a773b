// Puts the controls of the screen aside while another screen is open, and brings them back however that ends. Then the
// player goes on where he was: the pointer lies where he had left it, or his button has the keys again.
#pragma once

#include "framework/game_pointer.h"
#include "objects/widgets/control_layer.h"
#include "scenario/engine/game.h"

namespace vn {

class SavedControls {
 public:
  explicit SavedControls(Game& game)
      : layer_(game.controls),
        pointer_(game.pointer),
        place_(pointer_.place()),
        byKeys_(pointer_.parked()),
        focused_(layer_.focusedChild()) {
    layer_.PutAside();
    layer_.TakeActivatedId();
  }
  ~SavedControls() {
    layer_.RestoreChildren();
    if (!byKeys_) {
      pointer_.PutBack(place_);
      layer_.HoldPointer(false);  // what lies there is looked for anew
    } else if (pointer_.parked() && focused_) {
      layer_.ReturnFocus(*focused_);
    }
  }
  SavedControls(const SavedControls&) = delete;

 private:
  ControlLayer& layer_;
  GamePointer& pointer_;
  const GamePointer::Place place_;
  const bool byKeys_;
  const Weak<UiObject> focused_;
};

}  // namespace vn
