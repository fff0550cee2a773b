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
  for (size_t i = 0; i < places; ++i) {
    close[i] = std::max({0, exact[i], withoutOld[i]});
    goneBehind[i] = std::max(best[i] - kGone, withoutOld[i]);
  }
  return {std::move(best), std::move(close), std::move(goneBehind)};
}

int32_t weightOf(const SceneSteps& steps) {
  return std::accumulate(steps.begin(), steps.end(), 0,
                         [](int32_t sum, SceneStep step) { return sum + weightOf(step); });
}

}  // namespace

PlaceFit FitPlace(const SceneSteps& before, const SceneSteps& behind, size_t own, const SceneSteps& now,
                  const std::vector<uint32_t>& offsets, uint32_t offset) {
  constexpr int32_t kEnough = 16;  // one side alone does not tell where a place is
  const std::vector<int32_t> left = fitBefore(before, now).close;
  const std::vector<int32_t> right = fitBefore({behind.rbegin(), behind.rend()}, {now.rbegin(), now.rend()}).best;
  const auto away = [&](size_t place) {
    const uint32_t there = place > 0 ? offsets[place - 1] : 0;
    return std::max(there, offset) - std::min(there, offset);
  };
  PlaceFit found;
  int32_t most = -1;
  for (size_t i = 0; i <= now.size(); ++i) {
    const int32_t fit = left[i] + right[now.size() - i];
    if (fit < most || (fit == most && away(i) >= away(found.behind))) continue;
    found.behind = i, most = fit;
  }
  const SceneSteps others(before.begin(), before.end() - static_cast<ptrdiff_t>(std::min(own, before.size())));
  found.own = left[found.behind] > fitBefore(others, now).goneBehind[found.behind];
  const auto enough = [&](int32_t fit) { return std::min(fit, kEnough); };
  found.around = 100 * (enough(left[found.behind]) + enough(right[now.size() - found.behind])) /
                 std::max(1, enough(weightOf(before)) + enough(weightOf(behind)));
  return found;
}

}  // namespace vn
