/*
 * Runs a menu bar with nested lists: it turns mouse and keyboard events into a chosen item id and
 * draws itself over the window. levels_ is the stack of open lists, outermost first, and title_ is
 * the marked title of the bar. handle() changes this state and sets changed_, and describe() draws
 * anew only then or when the window's size differs. Drawing also stores the rectangles in titles_,
 * box and rows that the next mouse events are tested against, so input works on what was last
 * drawn. A choice waits in chosen_ until takeChosen() fetches it and empties it.
 */
#include "platform/sdl/menu.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "platform/encoding.h"

namespace vn {
namespace {

// "設定(&C)": the character behind '&' is underlined and presses the item while the menu is open.
struct Title {
  std::string text;  // UTF-8
  size_t underlined = std::string::npos;
};

// Takes the markers out and notes the byte where the first marked character lands. "設定(&C)"
// becomes "設定(C)" with 7 underlined, as the two characters before the bracket take three bytes
// each. "&&" gives a plain '&', and one at the very end stays as it is.
Title readTitle(const std::string& text932) {
  const std::string text = toUtf8(text932);
  Title title;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '&' && i + 1 < text.size()) {
      ++i;
      if (text[i] != '&' && title.underlined == std::string::npos) title.underlined = title.text.size();
    }
    title.text += text[i];
  }
  return title;
}

// In upper case, as keyDown() passes its letters; 0 when no character is marked, which matches no
// key.
char letterOf(const MenuItem& item) {
  const Title title = readTitle(item.title);
  if (title.underlined == std::string::npos) return 0;
  return static_cast<char>(std::toupper(static_cast<unsigned char>(title.text[title.underlined])));
}

bool isLine(const MenuItem& item) { return item.id == 0 && item.title.empty(); }
bool canMark(const MenuItem& item) { return item.enabled && !isLine(item); }

constexpr ImU32 kInk = IM_COL32(37, 41, 46, 255), kFaint = IM_COL32(123, 131, 140, 255),
                kMarked = IM_COL32(220, 232, 245, 255), kPaper = IM_COL32(251, 251, 252, 255),
                kEdge = IM_COL32(205, 210, 216, 255);

ImVec2 point(int32_t x, int32_t y) { return {static_cast<float>(x), static_cast<float>(y)}; }

}  // namespace

void Menu::setItems(std::vector<MenuItem> items) {
  // Comes before the items are replaced, because the open levels hold pointers into items_.
  close();
  items_ = std::move(items);
  changed_ = true;
}

void Menu::showBar(bool on) {
  if (on == barShown_) return;
  if (!on) close();
  barShown_ = on;
  changed_ = true;
}

// Ends with the first list open and its first usable row marked. With a hidden bar or no items it
// merely closes what was open.
void Menu::openByKeyboard() {
  close();
  if (!barShown_ || items_.empty()) return;
  active_ = true;
  openTitle(0);
  step(1);
}

void Menu::close() {
  // Looks at the state before it is cleared. A menu that was closed already, with no title marked,
  // causes no new drawing.
  changed_ = changed_ || open() || title_ >= 0;
  levels_.clear();
  active_ = false;
  title_ = -1;
}

std::optional<int32_t> Menu::takeChosen() { return std::exchange(chosen_, std::nullopt); }

void Menu::choose(const MenuItem& item) {
  chosen_ = item.id;
  close();
}

// Any index wraps round: of five titles, -1 gives 4 and 5 gives 0. items_ must not be empty, since
// its size is the divisor.
void Menu::openTitle(int32_t index) {
  const auto number = static_cast<int32_t>(items_.size());
  title_ = (index % number + number) % number;
  levels_.clear();
  const MenuItem& item = items_[static_cast<size_t>(title_)];
  const Rect place = static_cast<size_t>(title_) < titles_.size() ? titles_[static_cast<size_t>(title_)] : Rect{};
  if (!item.items.empty() && item.enabled) levels_.push_back({&item.items, -1, {place.left, barHeight()}});
  // A title without a usable list leaves levels_ empty, so active_ has to record that the menu is
  // in use.
  active_ = active_ || levels_.empty();
  changed_ = true;
}

// Marks a row and opens its list if it has one, after closing all lists deeper than `level`. A row
// of -1 just takes the mark away.
void Menu::openRow(size_t level, int32_t row) {
  levels_.erase(levels_.begin() + static_cast<ptrdiff_t>(level) + 1, levels_.end());
  Level& own = levels_[level];
  own.cursor = row;
  changed_ = true;
  if (row < 0) return;
  const MenuItem& item = (*own.items)[static_cast<size_t>(row)];
  // Before the list has been drawn its rows have no places, so there is nowhere to put the next
  // one.
  if (item.items.empty() || !item.enabled || static_cast<size_t>(row) >= own.rows.size()) return;
  // The new list overlaps its parent by 4 pixels. The corner is worked out before push_back(),
  // which may move the levels and leave `own` dangling.
  const Point corner{own.box.right - 4, own.rows[static_cast<size_t>(row)].top - 4};
  levels_.push_back({&item.items, -1, corner});
}

void Menu::step(int32_t by) {
  if (levels_.empty()) return;
  Level& level = levels_.back();
  const auto number = static_cast<int32_t>(level.items->size());
  // Without a mark, going up has to start from 0 to reach the last row: of five, 0 - 1 wraps to 4,
  // while -1 - 1 would give 3. Going down from -1 gives 0.
  int32_t row = level.cursor < 0 && by < 0 ? 0 : level.cursor;
  // One round at most, so a list with no usable row ends the search and keeps its cursor.
  for (int32_t i = 0; i < number; ++i) {
    row = ((row + by) % number + number) % number;
    if (canMark((*level.items)[static_cast<size_t>(row)])) {
      level.cursor = row;
      break;
    }
  }
  changed_ = true;
}

// Searches the innermost list, or the bar when none is open; the first usable item with the letter
// wins. An item with a list of its own opens it, any other is chosen at once.
bool Menu::pressLetter(char letter) {
  const std::vector<MenuItem>& items = levels_.empty() ? items_ : *levels_.back().items;
  for (size_t i = 0; i < items.size(); ++i) {
    if (!canMark(items[i]) || letterOf(items[i]) != letter) continue;
    if (items[i].items.empty()) {
      choose(items[i]);
    } else if (levels_.empty()) {
      openTitle(static_cast<int32_t>(i));
      step(1);
    } else {
      openRow(levels_.size() - 1, static_cast<int32_t>(i));
      step(1);
    }
    return true;
  }
  return false;
}

void Menu::keyDown(SDL_Scancode key) {
  // Left goes to the neighbouring title from the first list or the bare bar; from deeper lists it
  // closes one level.
  const bool inBar = title_ >= 0 && levels_.size() <= 1;
  switch (key) {
    case SDL_SCANCODE_ESCAPE:
      if (levels_.size() > 1) {
        levels_.pop_back();
        changed_ = true;
      } else {
        close();
      }
      break;
    case SDL_SCANCODE_LALT:
    case SDL_SCANCODE_RALT:
    case SDL_SCANCODE_F10:
      close();
      break;
    case SDL_SCANCODE_DOWN:
      step(1);
      break;
    case SDL_SCANCODE_UP:
      step(-1);
      break;
    case SDL_SCANCODE_LEFT:
      if (levels_.size() > 1) {
        levels_.pop_back();
        changed_ = true;
      } else if (inBar) {
        openTitle(title_ - 1);
        step(1);
      }
      break;
    case SDL_SCANCODE_RIGHT:
    case SDL_SCANCODE_RETURN:
    case SDL_SCANCODE_KP_ENTER:
    case SDL_SCANCODE_SPACE: {
      const Level* level = levels_.empty() ? nullptr : &levels_.back();
      const MenuItem* item =
          level && level->cursor >= 0 ? &(*level->items)[static_cast<size_t>(level->cursor)] : nullptr;
      if (!level && title_ >= 0) item = &items_[static_cast<size_t>(title_)];  // it has no list
      // Right and the confirming keys share this: an item with a list opens it. Otherwise right
      // moves on to the next title, while the others choose the item.
      if (level && item && !item->items.empty()) {
        openRow(levels_.size() - 1, level->cursor);
        step(1);
      } else if (key == SDL_SCANCODE_RIGHT) {
        if (title_ >= 0) {
          openTitle(title_ + 1);
          step(1);
        }
      } else if (item && item->items.empty() && canMark(*item)) {
        choose(*item);
      }
      break;
    }
    default: {
      // Named after the current keyboard layout. Names longer than one byte, such as "F1", are no
      // letters here.
      const char* name = SDL_GetKeyName(SDL_GetKeyFromScancode(key));
      if (name[0] != 0 && name[1] == 0)
        pressLetter(static_cast<char>(std::toupper(static_cast<unsigned char>(name[0]))));
      break;
    }
  }
}

Menu::Level* Menu::levelAt(Point at) {
  // From the innermost outwards, since a list overlaps its parent and is drawn on top of it.
  for (size_t i = levels_.size(); i-- > 0;) {
    if (levels_[i].box.contains(at)) return &levels_[i];
  }
  return nullptr;
}

int32_t Menu::titleAt(Point at) const {
  for (size_t i = 0; barShown_ && i < titles_.size(); ++i) {
    if (titles_[i].contains(at)) return static_cast<int32_t>(i);
  }
  return -1;
}

void Menu::moved(Point at) {
  if (Level* level = levelAt(at)) {
    const auto row =
        std::find_if(level->rows.begin(), level->rows.end(), [&](const Rect& r) { return r.contains(at); });
    const auto index = row == level->rows.end() ? -1 : static_cast<int32_t>(row - level->rows.begin());
    // A line or a disabled item counts as no row, so moving onto one removes the mark and closes
    // the deeper lists.
    const int32_t marked = index >= 0 && canMark((*level->items)[static_cast<size_t>(index)]) ? index : -1;
    if (marked != level->cursor) openRow(static_cast<size_t>(level - levels_.data()), marked);
    return;
  }
  const int32_t title = titleAt(at);
  if (title == title_) return;
  // While a menu is open, moving along the bar switches lists, and leaving all titles and lists
  // keeps the present one. While none is open, the title is just marked.
  if (open()) {
    if (title >= 0 && title_ >= 0) openTitle(title);
  } else {
    title_ = title;
    changed_ = true;
  }
}

// Returns whether the menu took the event. wasOpen is read first because the event may close the
// menu, and that same event still has to count as taken.
bool Menu::handle(const SDL_Event& event) {
  const bool wasOpen = open();
  switch (event.type) {
    case SDL_MOUSEMOTION: {
      const Point at{event.motion.x, event.motion.y};
      moved(at);
      return wasOpen || (barShown_ && at.y < barHeight());
    }
    case SDL_MOUSEBUTTONDOWN: {
      const Point at{event.button.x, event.button.y};
      // A press inside a list does nothing yet; the release chooses. So one can press a title,
      // drag to a row and let go there.
      if (levelAt(at)) return true;
      const int32_t title = titleAt(at);
      if (title >= 0 && items_[static_cast<size_t>(title)].items.empty()) {
        if (canMark(items_[static_cast<size_t>(title)])) choose(items_[static_cast<size_t>(title)]);
        return true;
      }
      // Pressing the open title again or anywhere outside closes the menu. wasOpen is needed as
      // hovering already sets title_ without opening anything.
      const bool closes = wasOpen && (title < 0 || title == title_);
      if (closes) {
        close();
      } else if (title >= 0) {
        openTitle(title);
      }
      return wasOpen || (barShown_ && at.y < barHeight());
    }
    case SDL_MOUSEBUTTONUP: {
      const Point at{event.button.x, event.button.y};
      const Level* level = levelAt(at);
      if (!level) return wasOpen || (barShown_ && at.y < barHeight());
      for (size_t i = 0; i < level->rows.size(); ++i) {
        const MenuItem& item = (*level->items)[i];
        if (level->rows[i].contains(at) && canMark(item) && item.items.empty()) {
          choose(item);
          // choose() empties levels_, so `level` and its rows must not be touched after it.
          break;
        }
      }
      return true;
    }
    case SDL_KEYDOWN:
      if (wasOpen && event.key.repeat == 0) keyDown(event.key.keysym.scancode);
      // A held key repeats for up and down alone. Other repeats are taken but ignored, so holding
      // a key doesn't run through several lists.
      if (wasOpen && event.key.repeat != 0 &&
          (event.key.keysym.scancode == SDL_SCANCODE_DOWN || event.key.keysym.scancode == SDL_SCANCODE_UP)) {
        keyDown(event.key.keysym.scancode);
      }
      return wasOpen;
    case SDL_KEYUP:
    case SDL_MOUSEWHEEL:
    case SDL_TEXTINPUT:
      return wasOpen;
    default:
      return false;
  }
}

bool Menu::describe(Size window) {
  if (!changed_ && window == described_) return false;
  described_ = window;
  changed_ = false;
  return ui.describe(window, [&] { draw(window); });
}

void Menu::draw(Size window) {
  ImDrawList& draw = *ImGui::GetForegroundDrawList();
  if (barShown_) drawBar(draw, static_cast<float>(window.width));
  for (Level& level : levels_) drawLevel(draw, level, window);
}

void Menu::drawText(ImDrawList& draw, const MenuItem& item, Point at) {
  const Title title = readTitle(item.title);
  const ImU32 ink = item.enabled ? kInk : kFaint;
  draw.AddText(point(at.x, at.y), ink, ui.use(title.text).c_str());
  if (title.underlined == std::string::npos) return;
  const char* text = title.text.c_str();
  // The width of the text before the letter gives the line's start. The letter itself is measured
  // as one byte.
  const float from = static_cast<float>(at.x) + ImGui::CalcTextSize(text, text + title.underlined).x;
  const float to = from + ImGui::CalcTextSize(text + title.underlined, text + title.underlined + 1).x;
  const float y = static_cast<float>(at.y) + ImGui::GetFontSize() - 1;
  draw.AddRectFilled({from, y}, {to, y + 1}, ink);
}

void Menu::drawBar(ImDrawList& draw, float width) {
  const int32_t height = barHeight(), em = ui.fontHeight(), line = em * 4 / 3;
  draw.AddRectFilled({0, 0}, {width, static_cast<float>(height)}, kPaper);
  draw.AddRectFilled({0, static_cast<float>(height - 1)}, {width, static_cast<float>(height)}, kEdge);
  titles_.clear();
  int32_t x = em / 4;
  for (size_t i = 0; i < items_.size(); ++i) {
    const int32_t text = static_cast<int32_t>(ImGui::CalcTextSize(ui.use(readTitle(items_[i].title).text).c_str()).x);
    // Half an em is left on both sides of the text: with an em of 18, a text of 40 wide stands in
    // 4 to 62 and starts at 13. The lowest pixel row is the edge's.
    const Rect place{x, 0, x + text + em, height - 1};
    if (static_cast<int32_t>(i) == title_) {
      draw.AddRectFilled(point(place.left, 2), point(place.right, place.bottom - 2), kMarked, 4);
    }
    drawText(draw, items_[i], {place.left + em / 2, (height - line) / 2});
    titles_.push_back(place);
    x = place.right;
  }
}

// Measures all items first, as the size decides where the list fits, then draws them and stores
// their places. rows gets an entry for lines too, so that its numbers match those of the items.
void Menu::drawLevel(ImDrawList& draw, Level& level, Size window) {
  const int32_t em = ui.fontHeight(), rowHeight = em * 7 / 4, lineHeight = em / 2, edge = em / 4;
  int32_t width = em * 6, height = 2 * edge;
  for (const MenuItem& item : *level.items) {
    width = std::max(width, static_cast<int32_t>(ImGui::CalcTextSize(ui.use(readTitle(item.title).text).c_str()).x));
    // With an em of 16, three items and a line come to 8 + 3 * 28 + 8 = 100.
    height += isLine(item) ? lineHeight : rowHeight;
  }
  width += em * 3;  // with a place for the arrow behind
  // Pushed back into the window: a list 144 wide at 700 in a window of 800 moves to 656. The inner
  // max() is needed since std::clamp must not get an upper bound below the lower one; a list too
  // large starts at 0.
  const int32_t left = std::clamp(level.corner.x, 0, std::max(0, window.width - width));
  const int32_t top = std::clamp(level.corner.y, 0, std::max(0, window.height - height));
  level.box = {left, top, left + width, top + height};
  drawShadow(draw, point(left, top), point(left + width, top + height), 4);
  draw.AddRectFilled(point(left, top), point(left + width, top + height), kPaper, 6);
  draw.AddRect(point(left, top), point(left + width, top + height), kEdge, 6);
  level.rows.clear();
  int32_t y = top + edge;
  for (size_t i = 0; i < level.items->size(); ++i) {
    const MenuItem& item = (*level.items)[i];
    const Rect row{left, y, left + width, y + (isLine(item) ? lineHeight : rowHeight)};
    level.rows.push_back(row);
    y = row.bottom;
    if (isLine(item)) {
      const int32_t middle = (row.top + row.bottom) / 2;
      draw.AddRectFilled(point(left + em / 2, middle), point(left + width - em / 2, middle + 1), kEdge);
      continue;
    }
    if (static_cast<int32_t>(i) == level.cursor) {
      draw.AddRectFilled(point(left + edge, row.top), point(row.right - edge, row.bottom), kMarked, 4);
    }
    const int32_t text = row.top + (rowHeight - em * 4 / 3) / 2;
    const ImU32 ink = item.enabled ? kInk : kFaint;
    drawText(draw, item, {left + em, text});
    if (!item.items.empty()) {
      // With an em of 16 the unit is 2, so the arrow is 5 pixels long and 12 high, its tip 12 from
      // the right edge.
      const auto unit = static_cast<float>(em) / 8;
      const ImVec2 tip = point(row.right - em * 3 / 4, (row.top + row.bottom) / 2);
      draw.AddTriangleFilled({tip.x - unit * 2.5f, tip.y - unit * 3}, {tip.x - unit * 2.5f, tip.y + unit * 3}, tip,
                             ink);
    }
  }
}

}  // namespace vn
