#include "scenario/nvs/story.h"

#include <algorithm>
#include <bit>
#include <map>
#include <ranges>

#include "base/text.h"

namespace vn {

namespace {

// What a step is worth that the game has only once. Each time that it has it twice as often it is worth 2 less.
constexpr int32_t kOnce = 16;
constexpr int32_t kLast = 12;  // more, when that is the page's last sentence before the place
// What is missing costs this, however much it is, and so does one new step, or another scene on the way.
constexpr int32_t kChange = 10;
constexpr int32_t kReword = 6;  // what stands there in other words, however much it is
constexpr int32_t kMany = 20;   // many new steps together, or another part than the one that follows
// What the old names are worth by themselves, and the old page of the old scene more than its others.
constexpr int32_t kOldScene = 10, kOldLabel = 10, kOldPage = 6;
// What it takes to leave the old scene: a picture or 「……」 is not enough, for many a one is there twice.
constexpr int32_t kEnough = kOnce + kLast;

bool isLabel(SceneStep step) { return (step & 0xFF) == kLabelStep; }
bool isText(SceneStep step) { return (step & 0xFF) == kTextStep; }

}  // namespace

// How well the old steps fit before each place of the row. The numbers are even, and one more when something of the
// last `own` ones is there. In the row that is read from its begin nothing new stands between them and the place.
std::vector<int32_t> Story::fitBefore(const Row& row, const SceneSteps& old, bool onlyRead, size_t own) const {
  constexpr int32_t kNever = -1'000'000;
  const bool isClose = &row == &there_;
  std::vector<int32_t> fits(row.steps.size() + 1);
  // The same when the last steps are gone, when many new ones stand there, or the same in other words.
  std::vector<int32_t> gone(fits.size(), kNever), added(fits.size(), kNever), reworded(fits.size(), kNever);
  bool enters = false;  // a called part comes next in the save, too
  const auto lead = [&](const Way& way) {
    const bool isFree = way.kind == Way::kWithin || (enters && way.kind == (isClose ? Way::kCall : Way::kReturn));
    fits[way.to] = std::max(fits[way.to], fits[way.from] - (isFree ? 0 : kChange));
  };
  for (size_t k = 0; k < old.size(); ++k) {
    const SceneStep step = old[k];
    enters = onlyRead || (k + 1 < old.size() && isLabel(old[k + 1]));
    // Any part may follow: it may have another name now, or no call that leads there.
    const int32_t elsewhere = isLabel(step) ? std::ranges::max(fits) - kMany : kNever;
    const bool isSentence = isText(step), isLast = isClose && k + 1 == old.size();
    const int32_t isOwn = k + own >= old.size();
    const size_t count = std::max<size_t>(std::ranges::count(row.steps, step), 1);
    const int32_t doubled = static_cast<int32_t>(std::bit_width(count)) - 1;
    const int32_t worth = std::max(0, kOnce - 2 * doubled) + (isSentence && isLast && isOwn && count == 1 ? kLast : 0);
    // A sentence in other words begins its page as the old one did, or it is rather a new one of the next page.
    const auto costOfWords = [&](const Step& now) {
      return isOwn && (now.step.own == 1) != (k + own == old.size()) ? kChange : 0;
    };
    int32_t before = kNever, beforeReworded = kNever;  // the last place's numbers without this step
    auto way = row.ways.begin();
    for (size_t i = 0; i <= row.steps.size(); ++i) {
      const SceneStep now = i > 0 ? row.steps[i - 1] : 0;
      const bool isPart = i == 0 || isLabel(now);  // begins or ends here
      const int32_t without = fits[i], rewordedWithout = reworded[i];
      gone[i] = std::max(gone[i], without - kChange);
      added[i] = kNever;
      if (!isSentence) reworded[i] = kNever;
      int32_t fit = isLabel(step) ? without : gone[i];
      const bool isUnknown = onlyRead && !isPart && !isText(now);
      if (isPart) {
        fit = std::max(fit, elsewhere) + (now == step ? kOldLabel : 0);
      } else if (isUnknown) {
        fit = std::max(fit, fits[i - 1]);
        added[i] = added[i - 1];
      } else {
        if (now == step) fit = std::max(fit, (before + worth) | isOwn);
        if (((now ^ step) & 0xFF) == 0)
          reworded[i] = std::max(reworded[i], (std::max(before, beforeReworded) - costOfWords(row_[i - 1])) | isOwn);
        if (!isLast) {
          fit = std::max(fit, fits[i - 1] - kChange);
          added[i] = std::max(added[i - 1], fits[i - 1] - kMany);
        }
      }
      fits[i] = std::max({fit, reworded[i] - kReword, added[i]});
      before = isUnknown ? std::max(before, without) : without;
      beforeReworded = isUnknown ? std::max(beforeReworded, rewordedWithout) : rewordedWithout;
      for (; way != row.ways.end() && way->to <= i; ++way)
        if (!isLast && way->from < way->to) lead(*way);
    }
    if (isLast) continue;
    // A return may lead to a jump, or to another one.
    for (const Way& each : std::views::reverse(row.ways)) lead(each);
    for (const Way& each : row.ways) lead(each);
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
        enter(steps[way++->to - 1].part);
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
    const size_t from = places[way.from], to = places[way.to], last = places[endOf(steps[way.to - 1].part)];
    there_.ways.push_back({from, to, way.kind});
    back_.ways.push_back({end - to, end - from, way.kind});
    if (way.kind != Way::kCall) continue;
    there_.ways.push_back({last, from, Way::kReturn});
    back_.ways.push_back({end - from, end - last, Way::kReturn});
  }
  back_.steps.assign(there_.steps.rbegin(), there_.steps.rend());
  for (Row* row : {&there_, &back_}) std::ranges::sort(row->ways, {}, &Way::to);
}

const Story::Fits& Story::fitsOf(const Surroundings& old) {
  const auto known = std::ranges::find(fits_, old, &Fits::old);
  if (known != fits_.end()) return *known;
  std::vector<int32_t> fits = fitBefore(there_, old.before, old.onlyRead, old.own);
  const std::vector<int32_t> behind = fitBefore(back_, {old.behind.rbegin(), old.behind.rend()}, old.onlyRead, 0);
  for (size_t at = 0; at < fits.size(); ++at) fits[at] += behind[row_.size() - at];
  return fits_.emplace_back(old, std::move(fits));
}

bool Story::isInOldScene(size_t at, size_t near) const {
  return near > 0 && row_[at - 1].scene == row_[near - 1].scene;
}

bool Story::isOnOldPage(size_t at, size_t near) const {
  return isInOldScene(at, near) && row_[at - 1].step.message == row_[near - 1].step.message;
}

std::optional<Story::Place> Story::Find(const Surroundings& old, size_t near, size_t called) {
  const std::vector<int32_t>& fits = fitsOf(old).fits;
  const int32_t enough = old.onlyRead ? kOnce : kEnough;  // saves of the first versions have little to go by
  std::vector<size_t> places = callsOf(called);
  for (size_t at = 1; at <= row_.size(); ++at)
    if (fits[at] >= enough || isInOldScene(at, near)) places.push_back(at);
  return bestOf(places, fits, near);
}

std::optional<Story::Place> Story::FindCall(const Surroundings& old, size_t near, size_t called) {
  std::vector<size_t> calls = callsOf(called);
  if (!old.onlyRead) std::erase_if(calls, [&](size_t at) { return partOf(at) != old.before[0]; });
  std::optional<Place> call = bestOf(calls, fitsOf(old).fits, near);
  if (call) call->own = true;
  return call;
}

// Of those that are worth the same it is the nearest one.
std::optional<Story::Place> Story::bestOf(const std::vector<size_t>& places, const std::vector<int32_t>& fits,
                                          size_t near) const {
  if (places.empty()) return std::nullopt;
  const auto worth = [&](size_t at) {
    const bool isInScene = isInOldScene(at, near);
    const auto away = static_cast<ptrdiff_t>(isInScene ? std::max(at, near) - std::min(at, near) : row_.size());
    return std::pair(fits[at] + isInScene * kOldScene + isOnOldPage(at, near) * kOldPage, -away);
  };
  const size_t best = *std::ranges::max_element(places, {}, worth);
  return Place{best, fits[best] % 2 != 0};
}

// Its part, and those from where jumps lead there.
std::vector<size_t> Story::partsTo(size_t place) const {
  std::vector<size_t> parts{row_[place - 1].part};
  for (size_t i = 0; i < parts.size(); ++i)
    for (const Way& way : there_.ways) {
      const bool isJump = way.kind == Way::kWithin || way.kind == Way::kAway;
      if (!isJump || row_[way.to - 1].part != parts[i]) continue;
      const size_t from = row_[way.from - 1].part;
      if (std::ranges::find(parts, from) == parts.end()) parts.push_back(from);
    }
  return parts;
}

std::vector<size_t> Story::callsOf(size_t called) const {
  std::vector<size_t> calls;
  if (!called) return calls;
  const std::vector<size_t> parts = partsTo(called);
  for (const Way& way : there_.ways)
    if (way.kind == Way::kCall && std::ranges::find(parts, row_[way.to - 1].part) != parts.end())
      calls.push_back(way.from);
  return calls;
}

bool Story::jumpsLead(size_t from, size_t to) const { return std::ranges::count(partsTo(to), row_[from - 1].part) > 0; }

// Without that page the last one before it.
size_t Story::AtPage(std::string_view scene, int32_t message) const {
  size_t found = 0;
  for (size_t i = 0; i < row_.size(); ++i) {
    const int32_t now = row_[i].step.message;
    if (now > message || (found && now <= row_[found - 1].step.message)) continue;
    if (compareIgnoringCase(names_[row_[i].scene], scene) == 0) found = i + 1;
  }
  return found;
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

bool Story::isInPage(size_t place) const {
  if (place == row_.size()) return false;
  const SceneMap::Step &last = row_[place - 1].step, &next = row_[place].step;
  return next.own == last.own + 1 && (isText(last.sum) || isText(next.sum));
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
