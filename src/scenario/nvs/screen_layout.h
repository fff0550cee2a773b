// Where text scenes have their things on the screen. Pictures, scenes and saves are made for these places.
#pragma once

#include "base/rect.h"

namespace vn {

constexpr Size kScreenSize{1280, 720};
constexpr Point kScreenMiddle{kScreenSize.width / 2, kScreenSize.height / 2};
constexpr int32_t kBarTop = 642;  // the bar's strip reaches down to the end of the screen

// The text of the history.
constexpr Point kPanelPlace{232, 49};
constexpr Size kPanelSize{758, 637};
constexpr int32_t kPanelLine = 41;  // has room for ruby

}  // namespace vn
