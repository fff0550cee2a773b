// What the text window of scenes needs of the scene whose text it shows.
#pragma once

#include <string_view>

namespace vn {

class PageOwner {
 public:
  virtual ~PageOwner() = default;
  virtual void ResetFonts() = 0;  // before and after a page is written: they are the player's again
  // The command whose record begins `text`, which is moved to what follows it. Above 0: the page ends there.
  virtual int RunDeferred(std::string_view& text) = 0;
};

}  // namespace vn
