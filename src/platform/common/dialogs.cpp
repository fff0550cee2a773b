/*
 * Turns entered text into the accepted answer: empty if a required double-byte character is
 * missing, otherwise cut to any byte limit.
 */
#include "platform/dialogs.h"

#include "base/text.h"

namespace vn {

std::string acceptText(const TextRequest& request, const std::string& entered) {
  if (request.doubleByteOnly) {
    for (size_t at = 0; at < entered.size(); at += 2) {
      if (characterLength(entered, at) != 2) return {};
    }
  }
  return std::string(request.maximumBytes ? cutToBytes(entered, request.maximumBytes) : entered);
}

}  // namespace vn
