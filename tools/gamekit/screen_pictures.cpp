// The pictures of the boxes that ask, the system menu and the text history.
#include "gamekit/layout.h"
#include "gamekit/painter.h"
#include "gamekit/window_pictures.h"

namespace vn::gamekit {

namespace {

constexpr uint32_t kPaper = 0xF9D9BBFF, kBrown = 0x6B3D22FF, kDarkBrown = 0x3A120DFF, kWhite = 0xFFFFFFFF;

Ink faint(Ink ink, float alpha) {
  ink.alpha *= alpha;
  return ink;
}

Picture part(const Picture& whole, const Rect& area) {
  Picture result{static_cast<int32_t>(area.width()), static_cast<int32_t>(area.height()), {}};
  for (int32_t y = area.top; y < area.bottom; ++y) {
    const auto row = whole.pixels.begin() + ptrdiff_t{y} * whole.width;
    result.pixels.insert(result.pixels.end(), row + area.left, row + area.right);
  }
  return result;
}

// --- The box: its corners, and its sides a pixel wide.

Picture drawPaper(Size size) {
  Painter painter(size);
  const auto right = static_cast<float>(size.width), bottom = static_cast<float>(size.height);
  const Shape sheet = box(3, 1, right - 3, bottom - 5, 9);
  painter.fill(without(box(3, 3, right - 3, bottom - 3, 9), sheet), plain(0x000000A0), 6);
  painter.fill(sheet, plain(kBrown));
  painter.fill(box(5, 3, right - 5, bottom - 7, 7), plain(0xFFF3E2FF));
  painter.fill(box(6, 4, right - 6, bottom - 8, 6), plain(kPaper));
  painter.fill(box(6, bottom - 42, right - 6, bottom - 41, 0), plain(faint(kBrown, 0.4f)));
  return painter.picture();
}

void addBox(std::map<std::string, Picture>& pictures) {
  constexpr int32_t kSide = 68, kTop = 10, kBottom = 78, kWidth = 300, kHeight = 160;
  const Picture paper = drawPaper({kWidth, kHeight});
  const struct {
    const char* name;
    Rect area;
  } kParts[] = {{"LT", Rect::at(0, 0, kSide, kTop)},
                {"RT", Rect::at(kWidth - kSide, 0, kSide, kTop)},
                {"LB", Rect::at(0, kHeight - kBottom, kSide, kBottom)},
                {"RB", Rect::at(kWidth - kSide, kHeight - kBottom, kSide, kBottom)},
                {"TBAR", Rect::at(kSide, 0, 1, kTop)},
                {"BBAR", Rect::at(kSide, kHeight - kBottom, 1, kBottom)},
                {"LBAR", Rect::at(0, kTop + 6, kSide, 1)},
                {"RBAR", Rect::at(kWidth - kSide, kTop + 6, kSide, 1)}};
  for (const auto& each : kParts) pictures[std::string("IF_") + each.name] = part(paper, each.area);
}

Picture drawAnswer(const char* label) {
  constexpr Size kButton{108, 24};
  constexpr int32_t kLetters = 14;
  Painter painter({3 * kButton.width, kButton.height});
  for (int32_t cell = 0; cell < 3; ++cell) {
    painter.area = Rect::at(cell * kButton.width, 0, kButton.width, kButton.height);
    const float left = static_cast<float>(cell * kButton.width), right = left + kButton.width;
    const float down = cell == 2 ? 1 : 0;
    const Ink top = cell == 0 ? Ink(0x8A5636FF) : Ink(0xC4783CFF), bottom = cell == 0 ? kBrown : Ink(0x9A5526FF);
    painter.fill(box(left + 2, 1 + down, right - 2, 22 + down, 7), fade(top, bottom, 0, 22));
    painter.fill(outline(box(left + 3, 2 + down, right - 3, 21 + down, 6), 1), plain(faint(kWhite, 0.35f)));
    painter.write(label, left + kButton.width / 2.0f, 13 + down, kLetters, faint(kDarkBrown, 0.8f));
    painter.write(label, left + kButton.width / 2.0f, 12 + down, kLetters, kWhite);
  }
  return painter.picture();
}

// --- The system menu: a row for each item below its head.

constexpr Size kMenu{148, 330}, kRow{126, 24};
constexpr int32_t kRowLeft = 8, kFirstRow = 31;
constexpr const char* kRows[] = {"オートプレイ",   "スキップ", "前の選択肢へ", "テキスト履歴",
                                 "ウィンドウ消去", "セーブ",   "ロード",       "クイックセーブ",
                                 "クイックロード", "環境設定", "タイトルへ",   "ゲーム終了"};

Picture drawMenu() {
  Painter painter(kMenu);
  const float right = kMenu.width - 4, bottom = kMenu.height - 6;
  painter.fill(box(4, 4, right, bottom + 2, 10), plain(0x00000090), 7);
  painter.fill(box(3, 2, right, bottom, 10), fade(0x1A2438F2, 0x0C1220F6, 2, bottom));
  painter.fill(outline(box(4, 3, right - 1, bottom - 1, 9), 1), fade(0xDCE8FF80, 0xDCE8FF20, 2, bottom));
  painter.write("MENU", kMenu.width / 2.0f, 17, 13, 0xFFD488FF);
  painter.fill(line(20, 28, kMenu.width - 20, 28, 1), plain(0xFFD48880));
  return painter.picture();
}

Picture drawRow(const char* label, bool stays) {
  constexpr int32_t kLetters = 14;
  // Normal, pointed at, pressed; the same while it is on; closed.
  const int32_t cells = stays ? 8 : 4;
  Painter painter({cells * kRow.width, kRow.height});
  for (int32_t cell = 0; cell < cells; ++cell) {
    const bool closed = cell >= cells - (stays ? 2 : 1), on = stays && cell >= 3 && cell < 6;
    const int32_t look = closed ? 0 : cell % 3;
    painter.area = Rect::at(cell * kRow.width, 0, kRow.width, kRow.height);
    const float left = static_cast<float>(cell * kRow.width);
    const Shape pane = box(left + 2, 1, left + kRow.width - 2, kRow.height - 1, 6);
    painter.fill(pane, plain(0x00000002));
    if (look > 0) painter.fill(pane, plain(look == 1 ? 0x6FA8FF50 : 0xFFD48870));
    const Ink ink = faint(on ? Ink(0xFFD488FF) : Ink(0xDCE8FFFF), closed ? 0.3f : 1);
    painter.write(label, left + kRow.width / 2.0f, kRow.height / 2.0f, kLetters, ink);
  }
  return painter.picture();
}

// --- The text history.

Picture drawHistory() {
  constexpr Size kSize{888, 690};
  Painter painter(kSize);
  const float right = kSize.width - 4, bottom = kSize.height - 6;
  painter.fill(box(4, 6, right, bottom + 2, 12), plain(0x00000090), 8);
  painter.fill(box(3, 2, right, bottom, 12), fade(0x1A2438F0, 0x0C1220F4, 2, bottom));
  painter.fill(outline(box(4, 3, right - 1, bottom - 1, 11), 1), fade(0xDCE8FF80, 0xDCE8FF20, 2, bottom));
  return painter.picture();
}

Picture drawPassageEnd() {
  Painter painter({758, 3});
  painter.fill(box(0, 1, 758, 2, 0), fadeAcross(0xFFD48870, 0xFFD48800, 0, 700));
  return painter.picture();
}

// A loudspeaker: still, and lit.
Picture drawVoiceSign() {
  constexpr Size kCell{32, 33};
  Painter painter({2 * kCell.width, kCell.height});
  for (int32_t cell = 0; cell < 2; ++cell) {
    const float x = static_cast<float>(cell * kCell.width) + 14, y = 16;
    const Ink ink = cell ? Ink(0xFFD488FF) : Ink(0xDCE8FFC0);
    painter.fill(both(box(x - 8, y - 3, x - 4, y + 3, 1),
                      polygon({{x - 5, y - 2}, {x + 1, y - 8}, {x + 1, y + 8}, {x - 5, y + 2}})),
                 plain(ink));
    painter.fill(without(outline(disc(x, y, 7), 1.6f), box(x - 20, y - 20, x + 3, y + 20, 0)), plain(ink));
  }
  return painter.picture();
}

// Three looks side by side: normal, pointed at, pressed.
Picture drawLooks(Size cell, const std::function<void(Painter&, float left, Ink ink)>& draw) {
  Painter painter({3 * cell.width, cell.height});
  for (int32_t look = 0; look < 3; ++look) {
    painter.area = Rect::at(look * cell.width, 0, cell.width, cell.height);
    draw(painter, static_cast<float>(look * cell.width),
         look == 0   ? Ink(0xDCE8FFB0)
         : look == 1 ? Ink(0xFFFFFFFF)
                     : Ink(0xFFD488FF));
  }
  return painter.picture();
}

void addHistory(std::map<std::string, Picture>& pictures) {
  constexpr Size kButton{24, 24};
  pictures["TH_BASE"] = drawHistory();
  pictures["TH_LINE"] = drawPassageEnd();
  pictures["TH_VOICE"] = drawVoiceSign();
  pictures["TH_RET"] = drawLooks(kButton, [](Painter& painter, float left, Ink ink) {
    painter.fill(both(line(left + 7, 7, left + 17, 17, 2), line(left + 17, 7, left + 7, 17, 2)), plain(ink));
  });
  pictures["TH_BAR"] = drawLooks({24, 32}, [](Painter& painter, float left, Ink ink) {
    painter.fill(box(left + 8, 1, left + 16, 31, 4), plain(faint(ink, 0.8f)));
  });
  for (const bool up : {true, false}) {
    pictures[up ? "TH_UP" : "TH_DOWN"] = drawLooks(kButton, [=](Painter& painter, float left, Ink ink) {
      const float tip = up ? 8 : 16, base = up ? 15 : 9;
      painter.fill(polygon({{left + 6, base}, {left + 12, tip}, {left + 18, base}}), plain(ink));
    });
  }
}

}  // namespace

void addScreenPictures(std::map<std::string, Bytes>& files) {
  std::map<std::string, Picture> pictures;
  addBox(pictures);
  pictures["IF_OK"] = pictures["IF_OK2"] = drawAnswer("OK");
  pictures["IF_CANCL"] = drawAnswer("キャンセル");
  pictures["IF_YES"] = drawAnswer("はい");
  pictures["IF_NO"] = drawAnswer("いいえ");

  addHistory(pictures);

  pictures["SM_BASE"] = drawMenu();
  std::string rows;
  for (int32_t i = 0; i < static_cast<int32_t>(std::size(kRows)); ++i) {
    const std::string name = "SM_ITEM" + std::to_string(i);
    const bool stays = i == 0;
    pictures[name] = drawRow(kRows[i], stays);
    rows += (stays ? "check " : "button ") + name + ".YMG " + std::to_string(kRowLeft) + " " +
            std::to_string(kFirstRow + i * kRow.height) + " disabled\n";
  }
  files["SM_BG.GMP"] = makeLayout(rows, [&](const std::string& name) {
    const Picture& picture = pictures.at(name.substr(0, name.find('.')));
    return Size{picture.width, picture.height};
  });
  for (const auto& [name, picture] : pictures) files[name + ".YMG"] = packPicture(picture);
}

}  // namespace vn::gamekit
