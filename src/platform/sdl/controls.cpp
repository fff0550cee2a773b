#include "platform/sdl/controls.h"

#include <imgui_internal.h>
#include <imgui_stdlib.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/text.h"
#include "platform/encoding.h"
#include "platform/keys.h"
#include "platform/line_breaking.h"
#include "platform/sdl/imgui_versions.h"

namespace vn {
namespace {

constexpr ImU32 kAccent = IM_COL32(47, 111, 178, 255), kAccentBright = IM_COL32(64, 131, 200, 255),
                kAccentDark = IM_COL32(36, 90, 147, 255), kWhite = IM_COL32(255, 255, 255, 255);

ImVec2 operator+(ImVec2 a, ImVec2 b) { return {a.x + b.x, a.y + b.y}; }
ImVec2 middle(ImVec2 a, ImVec2 b) { return {std::round((a.x + b.x) / 2), std::round((a.y + b.y) / 2)}; }
ImU32 color(ImGuiCol index) { return ImGui::GetColorU32(index); }

// Where a text has a limit, in bytes of code page 932, it is for the game, and takes nothing that this cannot write.
int cutEdited(ImGuiInputTextCallbackData* data) {
  const auto limit = *static_cast<const uint32_t*>(data->UserData);
  if (limit == 0) return 0;
  if (data->EventFlag == ImGuiInputTextFlags_CallbackCharFilter) {
    char character[5];
    std::string written;
    ImTextCharToUtf8(character, data->EventChar);
    return shownFromUtf8(character, written) ? 0 : 1;
  }
  const std::string text = fromUtf8({data->Buf, static_cast<size_t>(data->BufTextLen)});
  if (text.size() <= limit) return 0;
  const std::string cut = toUtf8(cutToBytes(text, limit));
  data->DeleteChars(0, data->BufTextLen);
  data->InsertChars(0, cut.c_str());
  return 0;
}

}  // namespace

void Controls::begin() {
  count_ = next_;
  next_ = 0;
  keysTaken_ = keysWanted_;
  keysWanted_ = false;
  if (keysTaken_ || count_ == 0) return;
  focus_ = std::clamp(focus_, 0, count_ - 1);
  const ImGuiIO& io = ImGui::GetIO();
  if (ui_.keyPressed(SDL_SCANCODE_TAB)) {
    const int32_t step = io.KeyShift ? -1 : 1;
    io.KeyCtrl ? static_cast<void>(pageTurns_ = step) : goOn(step);
  }
  if (editing_ != focus_) editing_ = -1;
}

void Controls::goOn(int32_t steps) {
  if (count_ > 0) focus_ = ((focus_ + steps) % count_ + count_) % count_;
}

const std::string& Controls::utf8(const std::string& text) {
  utf8_ = toUtf8(text);
  return ui_.use(utf8_);
}

bool Controls::takeFocus() {
  ImGui::PushID(next_);
  return next_++ == focus_;
}

void Controls::marked(bool focused, bool clicked) {
  const int32_t own = next_ - 1;
  if (clicked) focus_ = own;
  if (focused && shown_ != own) {
    shown_ = own;
    const ImGuiWindow& window = *ImGui::GetCurrentWindow();
    if (!window.InnerClipRect.Contains(ImRect(ImGui::GetItemRectMin(), ImGui::GetItemRectMax())))
      ImGui::SetScrollHereY();
  }
  ImGui::PopID();
}

Controls::Item Controls::item(ImVec2 size, bool enabled, bool returnPresses) {
  Item item;
  item.from = ImGui::GetCursorScreenPos();
  item.to = item.from + size;
  if (!enabled) {
    ImGui::Dummy(size);
    return item;
  }
  item.focused = takeFocus();
  item.pressed = ImGui::InvisibleButton("", size);
  item.hovered = ImGui::IsItemHovered();
  item.held = ImGui::IsItemActive();
  marked(item.focused, ImGui::IsItemClicked());
  if (item.focused && !keysTaken_) {
    if (ui_.keyPressed(SDL_SCANCODE_SPACE)) item.pressed = true;
    if (returnPresses && (ui_.keyPressed(SDL_SCANCODE_RETURN) || ui_.keyPressed(SDL_SCANCODE_KP_ENTER))) {
      item.pressed = true;
    }
    if (ui_.keyPressed(SDL_SCANCODE_LEFT) || ui_.keyPressed(SDL_SCANCODE_UP)) goOn(-1);
    if (ui_.keyPressed(SDL_SCANCODE_RIGHT) || ui_.keyPressed(SDL_SCANCODE_DOWN)) goOn(1);
  }
  return item;
}

// The library ends lines anywhere.
const std::string& Controls::lines(const std::string& text) {
  utf8(text);  // for the glyphs that are measured
  const float length = std::min(em() * 40, static_cast<float>(room.width) * 0.75f);
  return utf8(setInLines(text, static_cast<int32_t>(length), [](std::string_view left) {
    TextCharacter character = plainCharacter(left);
    const std::string glyph = toUtf8(left.substr(0, character.length));
    character.width = static_cast<int32_t>(ImGui::CalcTextSize(glyph.c_str()).x);
    return character;
  }));
}

void Controls::text(const std::string& text) {
  const std::string& shown = lines(text);
  if (text.find('\n') == std::string::npos) ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(shown.c_str(), shown.c_str() + shown.size());
}

void Controls::label(const std::string& text) {
  if (text.empty()) return;
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(utf8(text).c_str());
  ImGui::SameLine();
}

// Boxes and circles stand as high as the text before them.
Controls::Item Controls::itemInText(ImVec2 size, bool enabled) {
  const float down = ImGui::GetCurrentWindow()->DC.CurrLineTextBaseOffset;
  Item one = item(size + ImVec2{0, down}, enabled, false);
  one.from.y += down;
  return one;
}

void Controls::drawButton(const Item& item, const std::string& utf8, bool accent, bool enabled) {
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const float round = ImGui::GetStyle().FrameRounding;
  ImU32 fill, ink = color(ImGuiCol_Text);
  if (accent) {
    fill = item.held ? kAccentDark : item.hovered ? kAccentBright : kAccent;
    ink = kWhite;
  } else {
    fill = color(item.held ? ImGuiCol_ButtonActive : item.hovered ? ImGuiCol_ButtonHovered : ImGuiCol_Button);
  }
  if (!enabled) ink = color(ImGuiCol_TextDisabled);
  draw.AddRectFilled(item.from, item.to, fill, round);
  if (!accent) draw.AddRect(item.from, item.to, color(ImGuiCol_Border), round);
  const ImVec2 size = ImGui::CalcTextSize(utf8.c_str());
  draw.AddText({std::round((item.from.x + item.to.x - size.x) / 2), std::round((item.from.y + item.to.y - size.y) / 2)},
               ink, utf8.c_str());
}

bool Controls::button(const std::string& text, bool enabled) {
  const std::string& shown = utf8(text);
  const float width = std::max(em() * 5, ImGui::CalcTextSize(shown.c_str()).x + em() * 1.5f);
  const Item pressed = item({std::round(width), ImGui::GetFrameHeight()}, enabled, true);
  drawButton(pressed, shown, pressed.focused, enabled);
  return pressed.pressed;
}

int32_t Controls::buttons(const std::vector<std::string>& texts, int32_t standard) {
  std::vector<std::string> shown;
  float width = em() * 6;
  for (const std::string& text : texts) {
    shown.push_back(utf8(text));
    width = std::max(width, std::round(ImGui::CalcTextSize(shown.back().c_str()).x + em() * 2));
  }
  const float gap = ImGui::GetStyle().ItemSpacing.x, height = std::round(ImGui::GetFrameHeight() * 1.1f);
  const auto number = static_cast<int32_t>(texts.size());
  const float all = width * static_cast<float>(number) + gap * static_cast<float>(number - 1);
  const float right = ImGui::GetCursorPosX() + std::max(0.0f, ImGui::GetContentRegionAvail().x - all);
  ImGui::Dummy({all, 0});  // the panel gets room for them
  ImGui::SameLine(0, 0);
  ImGui::SetCursorPosX(right);
  const int32_t first = next_;
  const bool here = focus_ >= first && focus_ < first + number;
  int32_t pressed = -1;
  for (int32_t i = 0; i < number; ++i) {
    if (i > 0) ImGui::SameLine();
    const Item one = item({width, height}, true, true);
    if (i == 0) firstButton_ = middle(one.from, one.to);
    drawButton(one, shown[static_cast<size_t>(i)], here ? one.focused : i == standard, true);
    if (one.pressed) pressed = i;
  }
  if (pressed < 0 && (ui_.keyPressed(SDL_SCANCODE_RETURN) || ui_.keyPressed(SDL_SCANCODE_KP_ENTER))) pressed = standard;
  return pressed;
}

bool Controls::field(const std::string& shown, bool chosen, bool enabled) {
  const std::string text = utf8(shown);
  const Item one = item({em() * 7, ImGui::GetFrameHeight()}, enabled, true);
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const float round = ImGui::GetStyle().FrameRounding;
  const ImU32 edge = chosen ? kAccent : one.focused ? kAccentBright : color(ImGuiCol_Border);
  draw.AddRectFilled(one.from, one.to,
                     color(!enabled      ? ImGuiCol_Separator
                           : chosen      ? ImGuiCol_Header
                           : one.hovered ? ImGuiCol_FrameBgHovered
                                         : ImGuiCol_FrameBg),
                     round);
  draw.AddRect(one.from, one.to, edge, round, 0, chosen ? 2.0f : 1.0f);
  const ImVec2 size = ImGui::CalcTextSize(text.c_str());
  draw.AddText({one.from.x + em() * 0.5f, std::round((one.from.y + one.to.y - size.y) / 2)},
               color(enabled ? ImGuiCol_Text : ImGuiCol_TextDisabled), text.c_str());
  return one.pressed;
}

bool Controls::check(const std::string& text, bool& value, bool enabled) {
  const std::string& shown = utf8(text);
  const float box = std::round(em() * 1.1f), gap = std::round(em() * 0.5f);
  const ImVec2 size = ImGui::CalcTextSize(shown.c_str());
  const Item one = itemInText({box + gap + size.x, std::max(box, size.y)}, enabled);
  if (one.pressed) value = !value;
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const ImVec2 from = one.from + ImVec2{0, std::round((size.y - box) / 2)}, corner = from + ImVec2{box, box};
  const float round = em() * 0.2f;
  if (value) {
    draw.AddRectFilled(from, corner, enabled ? kAccent : color(ImGuiCol_TextDisabled), round);
    const ImVec2 tick[] = {from + ImVec2{box * 0.24f, box * 0.52f}, from + ImVec2{box * 0.43f, box * 0.71f},
                           from + ImVec2{box * 0.78f, box * 0.3f}};
    draw.AddPolyline(tick, 3, kWhite, 0, std::max(1.5f, em() * 0.12f));
  } else {
    draw.AddRectFilled(from, corner, color(one.hovered ? ImGuiCol_FrameBgHovered : ImGuiCol_FrameBg), round);
    draw.AddRect(from, corner, color(ImGuiCol_TextDisabled), round);
  }
  draw.AddText(one.from + ImVec2{box + gap, 0}, color(enabled ? ImGuiCol_Text : ImGuiCol_TextDisabled), shown.c_str());
  if (one.focused) draw.AddRect(one.from + ImVec2{-3, -3}, one.to + ImVec2{4, 3}, kAccentBright, round);
  return one.pressed;
}

bool Controls::radio(const std::string& text, int32_t& value, int32_t own, bool enabled) {
  const std::string& shown = utf8(text);
  const float box = std::round(em() * 1.1f), gap = std::round(em() * 0.5f);
  const ImVec2 size = ImGui::CalcTextSize(shown.c_str());
  const Item one = itemInText({box + gap + size.x, std::max(box, size.y)}, enabled);
  if (one.pressed) value = own;
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const ImVec2 centre = one.from + ImVec2{box / 2, std::round(size.y / 2)};
  if (value == own) {
    draw.AddCircleFilled(centre, box / 2, enabled ? kAccent : color(ImGuiCol_TextDisabled), 24);
    draw.AddCircleFilled(centre, box / 5, kWhite, 16);
  } else {
    draw.AddCircleFilled(centre, box / 2, color(one.hovered ? ImGuiCol_FrameBgHovered : ImGuiCol_FrameBg), 24);
    draw.AddCircle(centre, box / 2, color(ImGuiCol_TextDisabled), 24);
  }
  draw.AddText(one.from + ImVec2{box + gap, 0}, color(enabled ? ImGuiCol_Text : ImGuiCol_TextDisabled), shown.c_str());
  if (one.focused) draw.AddRect(one.from + ImVec2{-3, -3}, one.to + ImVec2{4, 3}, kAccentBright, em() * 0.2f);
  return one.pressed;
}

bool Controls::slider(const std::string& text, int32_t& value, const Range& range, bool enabled) {
  label(text);
  const int32_t before = value, lowest = range.lowest, highest = std::max(lowest, range.highest);
  const auto drawNumber = [&] {
    const std::string number = std::to_string(value) + ' ' + toUtf8(range.unit);
    ImGui::SameLine();
    ImGui::TextUnformatted(ui_.use(number).c_str());
  };
  ImGui::SetNextItemWidth(em() * 14);
  if (!enabled) {
    ImGui::BeginDisabled();
    ImGui::SliderInt("##", &value, lowest, highest, "");
    value = before;
    drawNumber();
    ImGui::EndDisabled();
    return false;
  }
  const bool focused = takeFocus();
  if (focused) ImGui::PushStyleColor(ImGuiCol_Border, kAccentBright);
  ImGui::SliderInt("", &value, lowest, highest, "", ImGuiSliderFlags_AlwaysClamp | ImGuiSliderFlags_NoInput);
  if (focused) ImGui::PopStyleColor();
  marked(focused, ImGui::IsItemClicked());
  if (focused && !keysTaken_) {
    const int32_t page = std::max(range.step, (highest - lowest) / 16), own = next_ - 1;
    const std::pair<SDL_Scancode, int32_t> steps[] = {
        {SDL_SCANCODE_LEFT, -range.step}, {SDL_SCANCODE_RIGHT, range.step},      {SDL_SCANCODE_PAGEDOWN, -page},
        {SDL_SCANCODE_PAGEUP, page},      {SDL_SCANCODE_HOME, lowest - highest}, {SDL_SCANCODE_END, highest - lowest}};
    for (const auto& [key, step] : steps) {
      if (!ui_.keyPressed(key)) continue;
      value += step;
      counting_ = -1;
    }
    // Digits write a new number.
    for (int32_t digit = 0; digit < 10; ++digit) {
      const int32_t place = (digit + 9) % 10;  // 0 comes behind 9
      if (!ui_.keyPressed(static_cast<SDL_Scancode>(SDL_SCANCODE_1 + place)) &&
          !ui_.keyPressed(static_cast<SDL_Scancode>(SDL_SCANCODE_KP_1 + place)))
        continue;
      value = std::min<int64_t>(highest, (std::exchange(counting_, own) == own ? int64_t{value} * 10 : 0) + digit);
    }
    if (ui_.keyPressed(SDL_SCANCODE_UP)) goOn(-1);
    if (ui_.keyPressed(SDL_SCANCODE_DOWN)) goOn(1);
  }
  value = std::clamp(value, lowest, highest);
  if (counting_ != next_ - 1) value -= (value - lowest) % std::max(1, range.step);
  drawNumber();
  return value != before;
}

bool Controls::choice(const std::string& text, int32_t& value, const std::vector<std::string>& items) {
  label(text);
  std::vector<std::string> shown;
  float width = em() * 6;
  for (const std::string& item : items) {
    shown.push_back(utf8(item));
    width = std::max(width, ImGui::CalcTextSize(shown.back().c_str()).x);
  }
  const auto number = static_cast<int32_t>(items.size());
  const int32_t before = value;
  const bool focused = takeFocus();
  ImGui::SetNextItemWidth(std::min(width, em() * 24) + em() * 3);
  if (focused) ImGui::PushStyleColor(ImGuiCol_Border, kAccentBright);
  const bool open =
      ImGui::BeginCombo("", value >= 0 && value < number ? shown[static_cast<size_t>(value)].c_str() : "");
  if (focused) ImGui::PopStyleColor();
  if (open) {
    for (int32_t i = 0; i < number; ++i) {
      ImGui::PushID(i);
      if (ImGui::Selectable("", i == value)) value = i;
      ImGui::SameLine(0, 0);
      ImGui::TextUnformatted(shown[static_cast<size_t>(i)].c_str());
      ImGui::PopID();
    }
    if (ui_.keyPressed(SDL_SCANCODE_ESCAPE) || ui_.keyPressed(SDL_SCANCODE_RETURN)) ImGui::CloseCurrentPopup();
    ImGui::EndCombo();
  }
  marked(focused, open);
  if (focused && !keysTaken_ && number > 0) {
    if (ui_.keyPressed(SDL_SCANCODE_UP) || ui_.keyPressed(SDL_SCANCODE_LEFT)) value = std::max(0, value - 1);
    if (ui_.keyPressed(SDL_SCANCODE_DOWN) || ui_.keyPressed(SDL_SCANCODE_RIGHT))
      value = std::min(number - 1, value + 1);
  }
  return value != before;
}

bool Controls::textField(std::string& utf8, float width, uint32_t maximumBytes) {
  const bool focused = takeFocus();
  // The dialog has written another text: the place of the cursor in the old one means nothing there.
  const ImGuiID id = ImGui::GetID("");
  if (utf8 != left_ && ImGui::GetInputTextState(id)) {
    if (ImGui::GetActiveID() == id) ImGui::ClearActiveID();
    ImGui::GetCurrentContext()->InputTextState.ID = 0;
    editing_ = -1;
  }
  // The library ends the writing also where the player clicks beside all controls.
  if (focused && editing_ == next_ - 1 && ImGui::GetActiveID() == 0 && ImGui::GetInputTextState(id))
    ImGui::SetActiveID(id, ImGui::GetCurrentWindow());
  const ImVec2 from = ImGui::GetCursorScreenPos();
  ImGui::SetNextItemWidth(width);
  if (focused && editing_ != next_ - 1) ImGui::SetKeyboardFocusHere();
  if (focused) ImGui::PushStyleColor(ImGuiCol_Border, kAccentBright);
  const bool changed = ImGui::InputText(
      "", &utf8, ImGuiInputTextFlags_CallbackEdit | ImGuiInputTextFlags_CallbackCharFilter, cutEdited, &maximumBytes);
  if (focused) ImGui::PopStyleColor();
  left_ = ui_.use(utf8);
  const bool clicked = ImGui::IsItemClicked();
  if (ImGui::IsItemActive()) {
    if (focused || clicked) {
      editing_ = next_ - 1;
    } else {
      ImGui::ClearActiveID();  // the keyboard went on to another control
    }
  }
  if (focused && !ui_.composition().empty()) {
    // An input method leaves it to us to show what is being composed: over the text, from the cursor on.
    const std::string& composed = ui_.use(ui_.composition());
    const float caret = caretPlace().x + 1;
    const ImVec2 size = ImGui::CalcTextSize(composed.c_str());
    const ImVec2 at{std::clamp(caret, from.x, std::max(from.x, from.x + width - size.x)),
                    from.y + ImGui::GetStyle().FramePadding.y};
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    draw.AddRectFilled(at, at + size, color(ImGuiCol_Header));
    draw.AddText(at, color(ImGuiCol_Text), composed.c_str());
    draw.AddLine({at.x, at.y + size.y}, at + size, kAccent);
  }
  marked(focused, clicked);
  return changed;
}

void Controls::textArea(const std::string& text, int32_t rows) {
  const std::string& shown = utf8(text);
  const ImGuiStyle& style = ImGui::GetStyle();
  const ImVec2 size{std::min(em() * 38, static_cast<float>(room.width) * 0.8f),
                    ImGui::GetTextLineHeight() * static_cast<float>(rows) + style.FramePadding.y * 2};
  const bool focused = takeFocus();
  if (focused) ImGui::PushStyleColor(ImGuiCol_Border, kAccentBright);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, style.FramePadding);
  ImGui::BeginChild("", size, true, ImGuiWindowFlags_HorizontalScrollbar);
  ImGui::PopStyleVar();
  if (focused) ImGui::PopStyleColor();
  const bool clicked = ImGui::IsWindowHovered() && ImGui::IsMouseClicked(0);
  ImGui::PushFont(ui_.fixed());
  ImGui::TextUnformatted(shown.c_str(), shown.c_str() + shown.size());
  ImGui::PopFont();
  if (focused && !keysTaken_) {
    const float line = ImGui::GetTextLineHeight(), page = line * static_cast<float>(std::max(1, rows - 1));
    const std::pair<SDL_Scancode, float> steps[] = {{SDL_SCANCODE_UP, -line},     {SDL_SCANCODE_DOWN, line},
                                                    {SDL_SCANCODE_PAGEUP, -page}, {SDL_SCANCODE_PAGEDOWN, page},
                                                    {SDL_SCANCODE_HOME, -1e9f},   {SDL_SCANCODE_END, 1e9f}};
    for (const auto& [key, distance] : steps) {
      if (!ui_.keyPressed(key)) continue;
      ImGui::SetScrollY(std::clamp(ImGui::GetScrollY() + distance, 0.0f, ImGui::GetScrollMaxY()));
    }
  }
  ImGui::EndChild();
  marked(focused, clicked);
}

// The keyboard stops once for all of them. Control with Tab turns the pages from everywhere.
bool Controls::tabs(const std::vector<std::string>& names, int32_t& chosen) {
  const int32_t before = chosen, number = static_cast<int32_t>(names.size());
  const float line = std::max(2.0f, std::round(em() * 0.15f));
  const ImVec2 start = ImGui::GetCursorScreenPos();
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  const bool focused = takeFocus();
  bool clicked = false;
  for (int32_t i = 0; i < number; ++i) {
    if (i > 0) ImGui::SameLine(0, 0);
    const std::string& shown = utf8(names[static_cast<size_t>(i)]);
    const ImVec2 text = ImGui::CalcTextSize(shown.c_str()), from = ImGui::GetCursorScreenPos();
    const ImVec2 size{std::round(text.x + em() * 1.6f), std::round(text.y + em())}, to = from + size;
    ImGui::PushID(i);
    if (ImGui::InvisibleButton("", size)) chosen = i;
    ImGui::PopID();
    clicked = clicked || ImGui::IsItemClicked();
    if (ImGui::IsItemHovered() || (focused && i == chosen))
      draw.AddRectFilled(from, to, color(ImGuiCol_HeaderHovered), ImGui::GetStyle().FrameRounding);
    draw.AddText(from + ImVec2{std::round(em() * 0.8f), std::round(em() * 0.5f)},
                 i == chosen ? kAccent : color(ImGuiCol_Text), shown.c_str());
    if (i == chosen) draw.AddRectFilled({from.x, to.y - line}, to, kAccent);
  }
  const float bottom = ImGui::GetItemRectMax().y;
  draw.AddLine({start.x, bottom}, {start.x + std::max(ImGui::GetContentRegionAvail().x, em()), bottom},
               color(ImGuiCol_Separator));
  marked(focused, clicked);
  if (focused && !keysTaken_) {
    if (ui_.keyPressed(SDL_SCANCODE_LEFT)) chosen = std::max(0, chosen - 1);
    if (ui_.keyPressed(SDL_SCANCODE_RIGHT)) chosen = std::min(number - 1, chosen + 1);
    if (ui_.keyPressed(SDL_SCANCODE_UP)) goOn(-1);
    if (ui_.keyPressed(SDL_SCANCODE_DOWN)) goOn(1);
  }
  if (const int32_t pages = std::exchange(pageTurns_, 0); pages != 0 && number > 0) {
    chosen = ((chosen + pages) % number + number) % number;
    focus_ = next_ - 1;
  }
  return chosen != before;
}

bool Controls::list(const std::vector<std::string>& rows, int32_t& chosen, Size size) {
  const bool focused = takeFocus();
  if (focused) ImGui::PushStyleColor(ImGuiCol_Border, kAccentBright);
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, ImGui::GetStyle().FramePadding);
  ImGui::BeginChild("", {static_cast<float>(size.width), static_cast<float>(size.height)}, true);
  ImGui::PopStyleVar();
  if (focused) ImGui::PopStyleColor();
  const auto number = static_cast<int32_t>(rows.size());
  const float height = std::round(em() * 1.5f);
  const auto page = std::max(1, static_cast<int32_t>(static_cast<float>(size.height) / height) - 1);
  bool clicked = ImGui::IsWindowHovered() && ImGui::IsMouseClicked(0), done = false;
  const int32_t before = chosen;
  if (focused && !keysTaken_ && number > 0) {
    const std::pair<SDL_Scancode, int32_t> steps[] = {{SDL_SCANCODE_UP, -1},        {SDL_SCANCODE_DOWN, 1},
                                                      {SDL_SCANCODE_PAGEUP, -page}, {SDL_SCANCODE_PAGEDOWN, page},
                                                      {SDL_SCANCODE_HOME, -number}, {SDL_SCANCODE_END, number}};
    for (const auto& [key, distance] : steps) {
      if (ui_.keyPressed(key)) chosen = std::clamp(chosen + distance, 0, number - 1);
    }
    done = chosen >= 0 && chosen < number && ui_.keyPressed(SDL_SCANCODE_RETURN);
  }
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, ImVec2{0, 0});
  ImGuiListClipper clipper;
  clipper.Begin(number, height);
  while (clipper.Step()) {
    for (int32_t i = clipper.DisplayStart; i < clipper.DisplayEnd; ++i) {
      ImGui::PushID(i);
      const ImVec2 from = ImGui::GetCursorScreenPos();
      if (ImGui::Selectable("", i == chosen, ImGuiSelectableFlags_AllowDoubleClick, {0, height})) {
        chosen = i;
        done = ImGui::IsMouseDoubleClicked(0);
      }
      ImGui::GetWindowDrawList()->AddText(from + ImVec2{em() * 0.4f, std::round((height - ImGui::GetFontSize()) / 2)},
                                          color(ImGuiCol_Text), ui_.use(rows[static_cast<size_t>(i)]).c_str());
      ImGui::PopID();
    }
  }
  clipper.End();
  if (chosen != before && !clicked) {
    const float top = static_cast<float>(chosen) * height, view = ImGui::GetWindowHeight() - em();
    if (top < ImGui::GetScrollY()) ImGui::SetScrollY(top);
    if (top + height > ImGui::GetScrollY() + view) ImGui::SetScrollY(top + height - view);
  }
  ImGui::PopStyleVar();
  ImGui::EndChild();
  marked(focused, clicked);
  return done;
}

void Controls::heading(const std::string& title, bool cross) {
  const ImVec2 from = ImGui::GetCursorScreenPos();
  ImGui::PushFont(ui_.bold());
  const std::string& shown = lines(title);
  ImGui::TextUnformatted(shown.c_str(), shown.c_str() + shown.size());
  ImGui::PopFont();
  if (!cross) return;
  ImGui::SameLine(0, em() * 2);
  const float side = std::round(em() * 1.2f);
  ImGui::SetCursorPosX(ImGui::GetCursorPosX() + std::max(0.0f, ImGui::GetContentRegionAvail().x - side));
  const ImVec2 at{ImGui::GetCursorScreenPos().x, from.y};
  if (ImGui::InvisibleButton("cross", {side, side})) result_ = 0;  // Escape does the same: no stop for the keyboard
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  if (ImGui::IsItemHovered())
    draw.AddRectFilled(at, at + ImVec2{side, side}, color(ImGuiCol_ButtonActive), em() * 0.2f);
  const float a = side * 0.28f, b = side - a;
  draw.AddLine(at + ImVec2{a, a}, at + ImVec2{b, b}, color(ImGuiCol_Text), 1.5f);
  draw.AddLine(at + ImVec2{b, a}, at + ImVec2{a, b}, color(ImGuiCol_Text), 1.5f);
}

void Controls::column(int32_t characters) {
  if (characters > 0) ImGui::SameLine(ImGui::GetCursorStartPos().x + static_cast<float>(characters) * em());
}

void Controls::beginPage(int32_t characters, int32_t rows) {
  const ImGuiStyle& style = ImGui::GetStyle();
  const float row = ImGui::GetFrameHeightWithSpacing(), edge = std::round(em() * 0.4f);
  const ImVec2 panel{static_cast<float>(room.width) - 2 * em(), static_cast<float>(room.height) - 2 * em()};
  const float below = 2 * row + style.ItemSpacing.y + style.WindowPadding.y;
  const float width = static_cast<float>(characters) * em() + 2 * edge + style.ScrollbarSize,
              height = static_cast<float>(rows) * row + 2 * edge;
  const ImVec2 size{std::min(width, panel.x - 2 * style.WindowPadding.x),
                    std::clamp(panel.y - ImGui::GetCursorPosY() - below, 2 * row, height)};
  ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, ImVec2{edge, edge});
  ImGui::PushStyleColor(ImGuiCol_ChildBg, 0);
  ImGui::BeginChild("page", size, false,
                    ImGuiWindowFlags_AlwaysUseWindowPadding | ImGuiWindowFlags_HorizontalScrollbar);
  ImGui::PopStyleColor();
  ImGui::PopStyleVar();
}

void Controls::endPage() { ImGui::EndChild(); }

void Controls::sameRow() { ImGui::SameLine(0, em()); }

void Controls::line() { ImGui::Separator(); }

std::optional<int32_t> Controls::pressedKey() {
  keysWanted_ = true;
  if (!keysTaken_) return std::nullopt;
  std::optional<int32_t> pressed;
  for (const SDL_Scancode key : ui_.pressedKeys()) {
    if (!pressed && keyFromScancode(key) != 0) pressed = keyFromScancode(key);
  }
  ui_.forgetKeys();
  return pressed;
}

}  // namespace vn
