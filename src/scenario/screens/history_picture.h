// The picture that stood behind a page of the history, drawn anew from its record.
#pragma once

#include "scenario/nvs/backlog_list.h"

namespace vn {

class DibSurface;
class YgpPluginHost;

// `target` has the size of the screen. A picture that cannot be loaded leaves its part out.
void DrawHistoryPicture(YgpPluginHost& images, const BacklogList::LayerBlock& record, DibSurface& target);

}  // namespace vn
