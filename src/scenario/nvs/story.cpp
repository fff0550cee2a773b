#include "scenario/nvs/story.h"

#include <algorithm>
#include <bit>
#include <map>
#include <numeric>

#include "base/text.h"

namespace vn {

namespace {

// What a step is worth that the game has only once. Each time that it has it twice as often it is worth 2 less.
constexpr int32_t kOnce = 16;
constexpr int32_t kOwn = 4;  // more, when it belongs to the page itself
// A new or missing step costs this, and so does another scene on the way; the old name and label are worth as much.
constexpr int32_t kChange = 10;
constexpr int32_t kMany = 16;     // many new or missing steps together
constexpr int32_t kReworded = 2;  // the same in other words

bool isLabel(SceneStep step) { return (step & 0xFF) == kLabelStep; }

}  // namespace

// How well the old steps fit before each place of the row. The numbers are even, and one more when something of the
// page itself is there. With `close` nothing new stands between them and the place; with `follow` they may also stand
// where jumps and calls come from.
std::vector<int32_t> Story::fitBefore(const Row& row, const SceneSteps& old, const Surroundings& all, bool close,
                                      bool follow) const {
  constexpr int32_t kNever = -1'000'000;
  const size_t own = &old == &all.before ? all.own : 0;
  std::vector<int32_t> fits(row.steps.size() + 1);
  // The same when many old steps are gone right before the place, or many new ones stand there.
  std::vector<int32_t> gone(fits.size(), kNever), added(fits.size());
  const std::vector<Way> ways = follow ? row.ways : std::vector<Way>();
  const auto lead = [&](const Way& way) {
    const int32_t cost = way.kind == Way::kAway || way.kind == Way::kReturn ? kChange : 0;
    if (way.kind == Way::kWithin) added[way.to] = std::max(added[way.to], added[way.from]);
    fits[way.to] = std::max(fits[way.to], fits[way.from] - cost);
  };
  for (size_t k = 0; k < old.size(); ++k) {
    const SceneStep step = old[k];
    if (isLabel(step)) {
      for (size_t i = 1; i < fits.size(); ++i)
        if (row.steps[i - 1] == step) fits[i] = kChange;
      continue;
    }
    const int32_t isOwn = k + own >= old.size();
    const bool mayFollow = !close || k + 1 < old.size();
    const size_t count = std::max<size_t>(std::ranges::count(row.steps, step), 1);
    const int32_t doubled = static_cast<int32_t>(std::bit_width(count)) - 1;
    const int32_t worth = std::max(0, kOnce - 2 * doubled) + isOwn * kOwn;
    // A sentence in other words begins its page as the old one did, or it is rather a new one of the next page.
    const auto costOfWords = [&](const Step& now) {
      const bool isSame = !isOwn || all.onlyRead || (now.step.own == 1) == (k + own == old.size());
      return isSame ? kReworded : kChange;
    };
    int32_t before = 0;  // the last place's number without this step
    auto way = ways.begin();
    added[0] = kNever;
    for (size_t i = 1; i < fits.size(); ++i) {
      const SceneStep now = row.steps[i - 1];
      const int32_t without = fits[i];
      gone[i] = std::max(gone[i], without - kMany);
      int32_t fit = std::max({0, without - kChange, gone[i]});
      added[i] = kNever;
      if (all.onlyRead && !isLabel(now) && (now & 0xFF) != kTextStep) {
        if (mayFollow) fit = fits[i - 1];
        added[i] = added[i - 1];
      } else if (!isLabel(now)) {
        if (now == step)
          fit = std::max(fit, (before + worth) | isOwn);
        else if (((now ^ step) & 0xFF) == 0)
          fit = std::max(fit, std::max(0, before - costOfWords(row_[i - 1])) | isOwn);
        if (mayFollow) {
          fit = std::max({fit, fits[i - 1] - kChange, added[i - 1]});
          added[i] = std::max(added[i - 1], fit - kMany);
        }
      }
      fits[i] = fit;
      before = without;
      for (; way != ways.end() && way->to <= i; ++way)
        if (mayFollow && way->from < way->to) lead(*way);
    }
    if (!mayFollow) continue;
    for (const Way& each : ways)
      if (each.from > each.to) lead(each);
  }
  return fits;
}

Story::Story(const std::vector<Scene>& scenes) {
  std::vector<Step> steps;  // in the order of the files
  std::map<std::string, uint32_t> begins;
  for (const auto& [name, map] : scenes) {
    const auto begin = begins[toUpper(name)] = static_cast<uint32_t>(steps.size());
    for (const SceneMap::Step& step : map->steps())
      steps.push_back({step, static_cast<uint32_t>(names_.size()), begin + step.part});
    names_.push_back(name);
  }
  const auto endOf = [&](size_t part) {
    size_t end = part;
    while (end < steps.size() && steps[end].part == part) ++end;
    return end;
  };
  std::vector<Way> ways;
  for (const auto& [name, map] : scenes)
    for (const SceneMap::Way& way : map->ways()) {
      const auto file = begins.find(toUpper(way.file.empty() ? name : way.file));
      if (file == begins.end()) continue;
      const size_t from = begins[toUpper(name)] + way.behind;
      const size_t to = file->second + scenes[steps[file->second].scene].map->stepAt(way) + 1;
      ways.push_back({from, to,
                      way.returns                                    ? Way::kCall
                      : steps[to - 1].scene == steps[from - 1].scene ? Way::kWithin
                                                                     : Way::kAway});
      if (way.returns) ways.push_back({endOf(steps[to - 1].part), from, Way::kReturn});
    }
  std::ranges::stable_sort(ways, {}, &Way::from);

  // Each part stands before those that it leads to, as far as they do not lead back.
  std::vector<size_t> parts, places(steps.size() + 1);
  std::vector<bool> seen(steps.size());
  struct Open {
    size_t part;
    std::vector<Way>::iterator way;
  };
  std::vector<Open> open;
  const auto enter = [&](size_t part) {
    if (seen[part]) return;
    seen[part] = true;
    open.push_back({part, std::ranges::upper_bound(ways, part, {}, &Way::from)});
  };
  for (size_t at = steps.size(); at-- > 0;) {
    enter(steps[at].part);
    while (!open.empty()) {
      auto& [part, way] = open.back();
      if (way != ways.end() && steps[way->from - 1].part == part) {
        const Way& next = *way++;
        if (next.kind != Way::kReturn) enter(steps[next.to - 1].part);
      } else {
        parts.push_back(part);
        open.pop_back();
      }
    }
  }
  for (size_t i = parts.size(); i-- > 0;) {
    const auto begin = static_cast<uint32_t>(row_.size());
    for (size_t at = parts[i], last = endOf(at); at < last; ++at) {
      row_.push_back(steps[at]);
      row_.back().part = begin;
      there_.steps.push_back(steps[at].step.sum);
      places[at + 1] = row_.size();
    }
  }
  const size_t end = row_.size();
  for (const Way& way : ways) {
    there_.ways.push_back({places[way.from], places[way.to], way.kind});
    back_.ways.push_back({end - places[way.to], end - places[way.from], way.kind});
  }
  back_.steps.assign(there_.steps.rbegin(), there_.steps.rend());
  for (Row* row : {&there_, &back_}) std::ranges::sort(row->ways, {}, &Way::to);
}

std::optional<Story::Place> Story::Find(const Surroundings& old, size_t near, size_t called) {
  for (const Found& each : found_)
    if (each.near == near && each.called == called && each.old == old) return each.place;
  return found_.emplace_back(old, near, called, look(old, near, called)).place;
}

std::optional<Story::Place> Story::look(const Surroundings& old, size_t near, size_t called) const {
  std::vector<size_t> places = callsOf(called);
  if (called && places.empty()) return std::nullopt;
  if (!called) {
    places.resize(row_.size());
    std::iota(places.begin(), places.end(), 1);
  }
  const std::vector<int32_t> before = fitBefore(there_, old.before, old, !called, !called),
                             behind = fitBefore(back_, {old.behind.rbegin(), old.behind.rend()}, old, false, !called);
  const auto away = [&](size_t at) {
    const bool isElsewhere = near > 0 && row_[at - 1].scene != row_[near - 1].scene;
    return isElsewhere ? row_.size() : std::max(at, near) - std::min(at, near);
  };
  size_t found = 0;
  // Less may stand anywhere. Who only knows what was read is then where he was, or behind any of the calls.
  const int32_t least = old.onlyRead && (called || near) ? 0 : kOnce;
  int32_t most = 0;
  for (const size_t at : places) {
    const int32_t fit = before[at] + behind[row_.size() - at];
    const bool hasName = near > 0 && row_[at - 1].scene == row_[near - 1].scene;
    const int32_t worth = fit + hasName * kChange;
    if (fit < least || (found && (worth < most || (worth == most && away(at) >= away(found))))) continue;
    found = at;
    most = worth;
  }
  if (!found) return std::nullopt;
  return Place{found, called > 0 || before[found] % 2 != 0};
}

// Of its part, and of those from where jumps lead there.
std::vector<size_t> Story::callsOf(size_t called) const {
  std::vector<size_t> calls, parts;
  if (called) parts.push_back(row_[called - 1].part);
  for (size_t i = 0; i < parts.size(); ++i)
    for (const Way& way : there_.ways) {
      if (row_[way.to - 1].part != parts[i] || way.kind == Way::kReturn) continue;
      const size_t from = row_[way.from - 1].part;
      if (way.kind == Way::kCall)
        calls.push_back(way.from);
      else if (std::ranges::find(parts, from) == parts.end())
        parts.push_back(from);
    }
  return calls;
}

size_t Story::At(std::string_view scene, uint32_t offset) const {
  size_t found = 0;
  for (size_t i = 0; i < row_.size(); ++i) {
    const auto& [step, of, part] = row_[i];
    if (step.end > offset || compareIgnoringCase(names_[of], scene) != 0) continue;
    if (!found || step.end >= row_[found - 1].step.end) found = i + 1;
  }
  return found;
}

uint32_t Story::offsetOf(Place place) const {
  const SceneMap::Step& last = row_[place.at - 1].step;
  return place.own ? last.end : last.next;
}

bool Story::hasInPart(SceneStep step, size_t place) const {
  return std::ranges::any_of(
      row_, [&](const Step& each) { return each.step.sum == step && each.part == row_[place - 1].part; });
}

}  // namespace vn
