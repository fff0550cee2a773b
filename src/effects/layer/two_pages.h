// The two pages of a canvas, over which weather and noise lie. Such an effect has a node for each page, so that it
// stays when the pages change places, and may be seen on either. It owns this record and the nodes.
#pragma once

#include "objects/compositor/stage_canvas.h"

namespace vn {

class TwoPages {
 public:
  // False: one of the pages has no stage.
  bool Take(StageCanvas* page, bool onShown, bool onPrepared) {
    if (!page || !page->GetStage() || !page->GetNextCanvas() || !page->GetNextCanvas()->GetStage()) return false;
    page_ = page;
    seen_[0] = onShown;
    seen_[1] = onPrepared;
    return true;
  }
  bool lost() const { return page_.lost(); }
  Size size() const { return {page_->GetWidth(), page_->GetHeight()}; }

  void Insert(DrawNode& node, int page, uint32_t priority) const {
    const StageCanvas* canvas = page == 0 ? page_.get() : page_->GetNextCanvas();
    canvas->GetStage()->mainList.Insert(&node, priority, 0);
  }

  bool seen(int page) const { return seen_[page]; }
  // For the page that is shown now and the one that is prepared now. `first` is a node that was put on page 0.
  void SetSeen(const DrawNode& first, bool onShown, bool onPrepared) {
    const bool exchanged = page_ && page_->GetStage() && first.list() != &page_->GetStage()->mainList;
    seen_[exchanged] = onShown;
    seen_[!exchanged] = onPrepared;
  }

 private:
  Weak<StageCanvas> page_;
  bool seen_[2] = {};
};

}  // namespace vn
