/*
 * Shows message boxes, text entry, file choosers and free sheets over the game's window and hands
 * the player's answer back to the caller. The public calls go through ask, which moves the work to
 * the window thread and logs a question that could not be shown. There a Dialog runs a function
 * that describes its controls again and again until one of them closes it with a number. For
 * boxes, text entry and sheets, 0 or no number means refused or left; the other results are passed
 * out through variables of the caller that the functions refer to.
 */
#include "platform/sdl/sdl_dialogs.h"

#include <cmath>
#include <utility>

#include "platform/encoding.h"
#include "platform/log.h"
#include "platform/placement.h"
#include "platform/sdl/dialog.h"
#include "platform/sdl/file_chooser.h"
#include "platform/sdl/video.h"

namespace vn {
namespace {

// Shapes are given as fractions of the side, so the icon grows with the font: at an em of 16 the
// side is 40 and the lines are 3.6 thick.
void drawIcon(Icon icon) {
  const float side = std::round(em() * 2.5f), line = side * 0.09f;
  const ImVec2 at = ImGui::GetCursorScreenPos();
  const ImVec2 centre{at.x + side / 2, at.y + side / 2};
  ImDrawList& draw = *ImGui::GetWindowDrawList();
  constexpr ImU32 kBlue = IM_COL32(47, 111, 178, 255), kAmber = IM_COL32(232, 164, 36, 255),
                  kRed = IM_COL32(200, 62, 58, 255), kWhite = IM_COL32(255, 255, 255, 255);
  const auto place = [&](float x, float y) { return ImVec2{at.x + side * x, at.y + side * y}; };
  switch (icon) {
    case Icon::kNone:
      // Returns before any room is taken, so without an icon the text starts at the left edge.
      return;
    case Icon::kInformation:
      draw.AddCircleFilled(centre, side / 2, kBlue, 40);
      draw.AddCircleFilled(place(0.5f, 0.28f), line * 0.8f, kWhite, 12);
      draw.AddLine(place(0.5f, 0.44f), place(0.5f, 0.75f), kWhite, line);
      break;
    case Icon::kQuestion: {
      draw.AddCircleFilled(centre, side / 2, kBlue, 40);
      // Angles are in radians with y pointing down: the hook starts at the left, runs over the top
      // and ends at the lower right, from where the next line leads to the stem.
      draw.PathArcTo(place(0.5f, 0.38f), side * 0.15f, -3.3f, 0.9f, 16);
      draw.PathLineTo(place(0.5f, 0.6f));
      draw.PathStroke(kWhite, 0, line);
      draw.AddCircleFilled(place(0.5f, 0.74f), line * 0.7f, kWhite, 12);
      break;
    }
    case Icon::kWarning:
      draw.PathLineTo(place(0.5f, 0.08f));
      draw.PathLineTo(place(0.97f, 0.92f));
      draw.PathLineTo(place(0.03f, 0.92f));
      draw.PathFillConvex(kAmber);
      draw.AddLine(place(0.5f, 0.36f), place(0.5f, 0.64f), kWhite, line);
      draw.AddCircleFilled(place(0.5f, 0.77f), line * 0.7f, kWhite, 12);
      break;
    case Icon::kError:
      draw.AddCircleFilled(centre, side / 2, kRed, 40);
      draw.AddLine(place(0.33f, 0.33f), place(0.67f, 0.67f), kWhite, line);
      draw.AddLine(place(0.67f, 0.33f), place(0.33f, 0.67f), kWhite, line);
      break;
  }
  // Drawing into the list does not move the cursor. This takes the room, and SameLine then puts
  // what follows one em to the right.
  ImGui::Dummy({side, side});
  ImGui::SameLine(0, std::round(em()));
}

// The agreeing button must come first: box takes index 0 as yes, and index 1 as the one that
// defaultNo selects.
std::vector<std::string> labels(Buttons buttons) {
  switch (buttons) {
    case Buttons::kOk:
      return {"OK"};
    case Buttons::kOkCancel:
      return {"OK", sjis("キャンセル")};
    case Buttons::kYesNo:
      return {sjis("はい"), sjis("いいえ")};
  }
  return {};
}

}  // namespace

bool SdlDialogs::ask(const std::string& title, const std::string& text, const std::function<bool()>& show) {
  bool answer = false, shown = false;
  // Refers to locals of this call, so callOnWindowThread must not return while it may still run.
  // `shown` tells a refusal from a question that never appeared; both give false.
  const auto here = [&] {
    if (window_.sessionEnded() || !startVideo()) return;
    shown = true;
    // A count and not a flag: a question asked from within another runs here directly, and its end
    // must not make open() false while the outer one still shows.
    ++open_;
    answer = show();
    --open_;
  };
  if (window_.onWindowThread()) {
    here();
  } else {
    window_.callOnWindowThread(here);
  }
  if (!shown) logWarning("Not asked: " + (title.empty() ? text : title + ": " + text));
  return answer;
}

bool SdlDialogs::box(BoxRequest& request) {
  return ask(request.title, request.text, [&] {
    Dialog dialog(window_);
    dialog.title = request.title;
    // A function and not a point, as no button has been laid out yet.
    if (request.movePointer) dialog.pointer = [&] { return dialog.controls().firstButton(); };
    bool first = true;
    const std::optional<int32_t> pressed = dialog.run([&](Controls& controls) {
      drawIcon(request.icon);
      ImGui::BeginGroup();
      controls.text(request.text);
      if (!request.checkBox.empty()) {
        ImGui::Dummy({0, 0});
        controls.check(request.checkBox, request.checked);
      }
      ImGui::EndGroup();
      ImGui::Dummy({0, 0});
      const int32_t standard = request.defaultNo && request.buttons != Buttons::kOk ? 1 : 0;
      // Only the first time round; later it would take the focus back from the button that the
      // player moved to.
      if (std::exchange(first, false)) controls.focusNext(standard);
      const int32_t button = controls.buttons(labels(request.buttons), standard);
      // Turns the index into the answer: button 0 closes with 1, the other with 0. With yes and
      // no, "no" is index 1 and so ends as false.
      if (button >= 0) controls.close(button == 0 ? 1 : 0);
      // A notice has nothing to refuse: it waits for its button.
      if (request.buttons != Buttons::kOk && controls.escape()) controls.close(0);
    });
    return pressed == 1;
  });
}

bool SdlDialogs::text(TextRequest& request) {
  return ask(request.title, request.text, [&] {
    Dialog dialog(window_);
    dialog.title = request.title;
    const Size picture{window_.pictureSize()};
    const Rect place = window_.pictureInWindow();
    // Position and width come in pixels of the game's picture and are scaled to where it lies in
    // the window. Example: a picture 640 wide, shown 1280 wide from 100 on, puts x = 320 at 100 +
    // 320 * 1280 / 640 = 740. While the picture has no place, the dialog keeps its own defaults.
    if (request.position && !place.empty()) {
      dialog.corner = Point{static_cast<int32_t>(place.left + request.position->x * place.width() / picture.width),
                            static_cast<int32_t>(place.top + request.position->y * place.height() / picture.height)};
    }
    if (request.width > 0 && !place.empty()) {
      dialog.width = static_cast<int32_t>(request.width * place.width() / picture.width);
    }
    // Edited as a copy in UTF-8. The request's value changes only after OK, converted back and
    // passed through acceptText.
    std::string entered = toUtf8(request.value);
    const std::optional<int32_t> pressed = dialog.run([&](Controls& controls) {
      if (!request.text.empty()) controls.text(request.text);
      const float least = em() * 18;
      controls.textField(entered, std::max(least, ImGui::GetContentRegionAvail().x), request.maximumBytes);
      ImGui::Dummy({0, 0});
      if (controls.buttons({"OK"}, 0) == 0) controls.close(1);
    });
    if (pressed != 1) return false;
    request.value = acceptText(request, fromUtf8(entered));
    return true;
  });
}

std::optional<std::string> SdlDialogs::openFile(const FileRequest& request) {
  std::optional<std::string> path;
  // The answer of ask is not needed here: the path stays empty both when nothing was chosen and
  // when nothing could be shown.
  ask(request.title, request.name,
      [&] { return (path = chooseFile(window_, *this, disk_, request, Choose::kFileToOpen)).has_value(); });
  return path;
}

std::optional<std::string> SdlDialogs::saveFile(const FileRequest& request) {
  std::optional<std::string> path;
  ask(request.title, request.name,
      [&] { return (path = chooseFile(window_, *this, disk_, request, Choose::kFileToSave)).has_value(); });
  return path;
}

std::optional<std::string> SdlDialogs::chooseFolder(const FileRequest& request) {
  std::optional<std::string> path;
  ask(request.title, request.name,
      [&] { return (path = chooseFile(window_, *this, disk_, request, Choose::kFolder)).has_value(); });
  return path;
}

int32_t SdlDialogs::sheet(const std::string& title, const std::string& name, PointerGoes pointer,
                          const std::function<void(Sheet&)>& draw) {
  int32_t result = 0;
  // `draw` runs on the window thread, whichever thread asked, and once for each description of the
  // dialog. The result stays 0 if the sheet is never shown, is left by escape or ends without a
  // number, so a sheet needs other numbers for its real answers.
  ask(title, name, [&] {
    Dialog dialog(window_);
    dialog.title = title;
    dialog.cross = true;
    if (pointer == PointerGoes::kToMiddle) dialog.pointer = [&] { return dialog.middle(); };
    if (pointer == PointerGoes::kToFirstButton) dialog.pointer = [&] { return dialog.controls().firstButton(); };
    result = dialog
                 .run([&](Controls& controls) {
                   draw(controls);
                   if (controls.escape()) controls.close(0);
                 })
                 .value_or(0);
    return true;
  });
  return result;
}

}  // namespace vn
