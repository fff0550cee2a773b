#include "scenario/nvs/place_fit.h"

#include <algorithm>
#include <numeric>

#include "scenario/nvs/scene_operation_names.h"

namespace vn {

namespace {

// What is new or gone between others costs this, however much it is. A page in other words is rather the same one.
constexpr int32_t kNew = 2, kGone = 3;

// What the player reads, and what is done, tells more than pictures and sounds.
int32_t weightOf(SceneStep step) {
  const uint32_t kind = step & 0xFF;
  return kind >= kCodeStep || kind == sceneOperation("Call") || kind == sceneOperation("Choice") ? 4 : 1;
}

// For each place between the steps of today how well those before it fit the old ones.
struct Fits {
  std::vector<int32_t> best;
  std::vector<int32_t> close;       // when nothing new stands between them and the place
  std::vector<int32_t> goneBehind;  // when others followed the old ones, of which none is left
  std::vector<bool> there;          // when the last of them stands right there, perhaps in other words
  std::vector<bool> same;           // the same words
};
Fits fitBefore(const SceneSteps& old, const SceneSteps& now) {
  constexpr int32_t kNever = -1'000'000;
  const size_t places = now.size() + 1;
  std::vector<int32_t> best(places), exact(places), withoutOld(places, kNever), before(places);
  for (const SceneStep step : old) {
    before.swap(best);
    int32_t withoutNew = kNever;
    for (size_t i = 0; i < places; ++i) {
      exact[i] = kNever;
      if (i > 0 && now[i - 1] == step) exact[i] = before[i - 1] + weightOf(step);
      // The same in other words.
      else if (i > 0 && (now[i - 1] & 0xFF) == (step & 0xFF))
        exact[i] = before[i - 1];
      withoutOld[i] = std::max(withoutOld[i], before[i] - kGone);
      if (i > 0) withoutNew = std::max(withoutNew, best[i - 1] - kNew);
      best[i] = std::max({0, exact[i], withoutOld[i], withoutNew});
    }
  }
  std::vector<int32_t> close(places), goneBehind(places);
  std::vector<bool> there(places), same(places);
  for (size_t i = 0; i < places; ++i) {
    there[i] = i > 0 && !old.empty() && exact[i] >= withoutOld[i];
    same[i] = there[i] && now[i - 1] == old.back();
    close[i] = std::max({0, exact[i], withoutOld[i]});
    goneBehind[i] = std::max(best[i] - kGone, withoutOld[i]);
  }
  return {std::move(best), std::move(close), std::move(goneBehind), std::move(there), std::move(same)};
}

int32_t weightOf(const SceneSteps& steps) {
  return std::accumulate(steps.begin(), steps.end(), 0,
                         [](int32_t sum, SceneStep step) { return sum + weightOf(step); });
}

bool beginsPart(SceneStep step) { return (step & 0xFF) == kLabelStep; }

// How much stands around a place, when there is nothing else up to where its part begins and ends, or else 0.
int32_t aroundUnchanged(const Surroundings& old, const SceneSteps& now, size_t place) {
  const bool isThere = place > 0 && !old.before.empty() && now[place - 1] == old.before.back();
  if (!isThere || old.onlyRead) return 0;
  int32_t around = 0;
  const auto follow = [&](auto step, auto end, auto then, auto thenEnd) {
    for (; step != end && then != thenEnd && *step == *then; ++step, ++then) {
      around += weightOf(*step);
      if (beginsPart(*step)) return true;
    }
    return step == end || then == thenEnd || beginsPart(*step) || beginsPart(*then);
  };
  const auto here = now.begin() + static_cast<ptrdiff_t>(place);
  const bool isSame = follow(std::make_reverse_iterator(here), now.rend(), old.before.rbegin(), old.before.rend()) &&
                      follow(here, now.end(), old.behind.begin(), old.behind.end());
  return isSame ? around : 0;
}

int32_t enoughOf(const Surroundings& old) {
  constexpr int32_t kEnough = 16;  // four sentences: less may stand anywhere
  const size_t own = std::min(old.own, old.before.size());
  const SceneSteps page(old.before.end() - static_cast<ptrdiff_t>(own), old.before.end());
  if (old.onlyRead) {  // all of the page, but commands may stand between its sentences
    const int32_t between = own > 1 ? static_cast<int32_t>(own - 1) * kNew : 0;
    return std::clamp(weightOf(page) - between, 1, kEnough);
  }
  const bool hasLabel = !old.before.empty() && beginsPart(old.before[0]);  // which a part with another name cannot have
  const int32_t whole = weightOf(old.before) + weightOf(old.behind) - (hasLabel ? weightOf(old.before[0]) : 0);
  return std::clamp(whole / 2, 1, kEnough);
}

// Up to where its part begins and ends there is nothing else, and that is two sentences or more. A scene that was cut
// in two has not changed so far: the rest is elsewhere.
bool isUnchanged(const Surroundings& old, const SceneSteps& now, size_t place) {
  constexpr int32_t kEnoughAlone = 8;
  const int32_t around = aroundUnchanged(old, now, place);
  return around > 0 && around >= std::min(kEnoughAlone, enoughOf(old));
}

bool isAlike(SceneStep step, SceneStep then) { return (step & 0xFF) == (then & 0xFF); }

// Before the first page of a part there is only the label. When both have other words, the page is known by that.
bool beginsPartAsBefore(const Surroundings& old, const SceneSteps& now, size_t place) {
  const size_t size = old.before.size();
  if (old.own == 0 || size != old.own + 1 || place < size || !beginsPart(old.before[0])) return false;
  return std::equal(old.before.begin(), old.before.end(), now.begin() + static_cast<ptrdiff_t>(place - size), isAlike);
}

// In the same way all that follows may have other words.
bool endsPartAsBefore(const Surroundings& old, const SceneSteps& now, size_t place) {
  const auto here = now.begin() + static_cast<ptrdiff_t>(place);
  return std::equal(old.behind.begin(), old.behind.end(), here, std::find_if(here, now.end(), beginsPart), isAlike);
}

}  // namespace

PlaceFit FitPlace(const Surroundings& old, const SceneSteps& now, const std::vector<uint32_t>& offsets,
                  uint32_t offset) {
  const auto& [before, behind, own, onlyRead] = old;
  const Fits left = fitBefore(before, now);
  const std::vector<int32_t> right = fitBefore({behind.rbegin(), behind.rend()}, {now.rbegin(), now.rend()}).best;
  const int32_t whole = weightOf(before) + weightOf(behind), enough = enoughOf(old);
  const auto away = [&](size_t place) {
    const uint32_t there = place > 0 ? offsets[place - 1] : 0;
    return std::max(there, offset) - std::min(there, offset);
  };
  PlaceFit found{.around = -1};
  for (size_t i = 0; i <= now.size(); ++i) {
    const int32_t onRight = right[now.size() - i];
    const bool isBehind = left.close[i] > 0 || beginsPartAsBefore(old, now, i);
    const bool isBefore = onRight > 0 || behind.empty() || (left.there[i] && endsPartAsBefore(old, now, i));
    const bool isBetween = !onlyRead && isBehind && isBefore;
    PlaceFit each{.behind = i, .whole = isUnchanged(old, now, i), .around = left.close[i] + onRight};
    each.known = each.whole || ((left.same[i] || isBetween) && each.around >= enough);
    if (each.whole) each.around = std::max(each.around, whole - weightOf(before[0]));  // its part's label
    if (each.worth() > found.worth() || (each.worth() == found.worth() && away(i) < away(found.behind))) found = each;
  }
  // What was read in similar scenes may fit better elsewhere, but the same words are still where they were.
  const size_t there = std::ranges::upper_bound(offsets, offset) - offsets.begin();
  if (onlyRead && left.same[there]) found = {.behind = there, .known = true, .around = left.close[there]};
  const SceneSteps others(before.begin(), before.end() - static_cast<ptrdiff_t>(std::min(own, before.size())));
  found.own = left.same[found.behind] || (found.known && beginsPartAsBefore(old, now, found.behind)) ||
              left.close[found.behind] > std::max(0, fitBefore(others, now).goneBehind[found.behind]);
  found.cut = !found.own && !left.there[found.behind] && right[now.size() - found.behind] == 0;
  if (onlyRead) {  // then the page is there, or another one in its place behind twenty sentences that were read
    const bool goesOn = found.behind < now.size() && !beginsPart(now[found.behind]);
    found.whole = left.same[found.behind] || (goesOn && found.around >= 80);
  }
  return found;
}

int32_t MostAround(const Surroundings& old, const SceneSteps& now) {
  SceneSteps missing = old.before;
  missing.insert(missing.end(), old.behind.begin(), old.behind.end());
  const int32_t whole = weightOf(missing);
  for (size_t i = 1; i <= now.size(); ++i)
    if (isUnchanged(old, now, i)) return whole;
  std::ranges::sort(missing);
  for (const SceneStep step : now) {
    const auto same = std::ranges::equal_range(missing, step);
    missing.erase(same.begin(), same.end());
  }
  return whole - weightOf(missing);
}

}  // namespace vn
