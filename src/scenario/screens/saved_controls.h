// Puts the controls of the screen aside while another screen is open, and brings them back however that ends.
#pragma once

#include "objects/widgets/control_layer.h"

namespace vn {

class SavedControls {
 public:
  explicit SavedControls(ControlLayer& layer) : layer_(layer) {
    layer_.PutAside();
    layer_.TakeActivatedId();
  }
  ~SavedControls() { layer_.RestoreChildren(); }
  SavedControls(const SavedControls&) = delete;

 private:
  ControlLayer& layer_;
};

}  // namespace vn
