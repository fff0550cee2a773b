#include "gamekit/mistakes.h"

#include <algorithm>

namespace vn::gamekit {

void Mistakes::add(const std::string& place, const std::string& message, const std::string& kind) {
  const auto known = std::ranges::find(list_, kind, &Mistake::kind);
  if (known == list_.end())
    list_.push_back({kind, message, {place}});
  else if (known->places.back() != place)
    known->places.push_back(place);
}

void Mistakes::add(const Mistakes& others) {
  for (const Mistake& each : others.list_)
    for (const std::string& place : each.places) add(place, each.message, each.kind);
}

void Mistakes::tell() const {
  constexpr size_t kMost = 6;
  std::string text;
  for (const Mistake& each : list_) {
    text += (text.empty() ? "" : "\n") + each.places[0] + ": " + each.message;
    for (size_t i = 1; i < std::min(each.places.size(), kMost); ++i)
      text += (i == 1 ? "; the same in " : ", ") + each.places[i];
    if (each.places.size() > kMost) text += " and " + std::to_string(each.places.size() - kMost) + " more";
  }
  if (!text.empty()) throw ScriptSourceError(text);
}

}  // namespace vn::gamekit
