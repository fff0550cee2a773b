/*
 * Keeps a layer of user interface that is described with Dear ImGui and drawn with SDL's renderer.
 * handle() feeds SDL's events into a context of its own; describe() runs the caller's function
 * until sizes and glyphs have settled, and keep() copies the resulting shapes and tells whether
 * they differ from the last ones. render() draws those copies, so it can be repeated without a new
 * description. Glyphs are loaded on demand: use() and fixed() note what the texts need, the next
 * run in describe() rebuilds the fonts, and the texture is made again at the following render().
 */
#include "platform/sdl/ui.h"

#include <ft2build.h>
#include <imgui_internal.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <map>
#include <span>
#include <utility>
#include FT_FREETYPE_H

#include "platform/host/disk.h"
#include "platform/sdl/imgui_versions.h"

namespace vn {
namespace {

// Makes a context the current one and gives the place back, also when one layer is described inside of another.
class Current {
 public:
  explicit Current(ImGuiContext* context) : before_(ImGui::GetCurrentContext()) { ImGui::SetCurrentContext(context); }
  ~Current() { ImGui::SetCurrentContext(before_); }
  Current(const Current&) = delete;

 private:
  ImGuiContext* before_;
};

struct FontFile {
  std::span<const uint8_t> data;
  // Of a line of letters, and of its part above their feet, by the em square.
  float height = 1, rise = 1;
};

// Gives empty data and measures of 1 if the file cannot be read as a font. With ascender 880,
// descender -120 and 1000 units per em, height is 1.0 and rise 0.88.
FontFile openFontFile(const FontPlace& place) {
  FontFile file;
  const std::span<const uint8_t> data = mapFile(place.file);
  FT_Library library;
  if (data.empty() || FT_Init_FreeType(&library) != 0) return file;
  FT_Face face;
  if (FT_New_Memory_Face(library, data.data(), static_cast<FT_Long>(data.size()), place.index, &face) == 0) {
    file.data = data;
    // A face without outlines can have 0 units here, which must not be divided by.
    if (face->units_per_EM > 0 && face->ascender > face->descender) {
      file.height = static_cast<float>(face->ascender - face->descender) / face->units_per_EM;
      file.rise = static_cast<float>(face->ascender) / face->units_per_EM;
    }
  }
  // Closes the face along with the library.
  FT_Done_FreeType(library);
  return file;
}

// Opens each font once, failures included. A std::map moves no entry when others are added, so
// references given out earlier stay good.
const FontFile& fontFileOnce(const FontPlace& place) {
  static std::map<FontPlace, FontFile> files;
  const auto known = files.find(place);
  return known != files.end() ? known->second : files.emplace(place, openFontFile(place)).first->second;
}

// Only these keys reach ImGui. Enter, Escape, Space and Tab are missing, so it does not act on
// them itself; whoever draws can ask keyPressed() for them.
constexpr std::pair<ImGuiKey, SDL_Scancode> kEditing[] = {{ImGuiKey_LeftArrow, SDL_SCANCODE_LEFT},
                                                          {ImGuiKey_RightArrow, SDL_SCANCODE_RIGHT},
                                                          {ImGuiKey_UpArrow, SDL_SCANCODE_UP},
                                                          {ImGuiKey_DownArrow, SDL_SCANCODE_DOWN},
                                                          {ImGuiKey_PageUp, SDL_SCANCODE_PAGEUP},
                                                          {ImGuiKey_PageDown, SDL_SCANCODE_PAGEDOWN},
                                                          {ImGuiKey_Home, SDL_SCANCODE_HOME},
                                                          {ImGuiKey_End, SDL_SCANCODE_END},
                                                          {ImGuiKey_Delete, SDL_SCANCODE_DELETE},
                                                          {ImGuiKey_Backspace, SDL_SCANCODE_BACKSPACE},
                                                          {ImGuiKey_A, SDL_SCANCODE_A},
                                                          {ImGuiKey_C, SDL_SCANCODE_C},
                                                          {ImGuiKey_V, SDL_SCANCODE_V},
                                                          {ImGuiKey_X, SDL_SCANCODE_X},
                                                          {ImGuiKey_Y, SDL_SCANCODE_Y},
                                                          {ImGuiKey_Z, SDL_SCANCODE_Z}};

// Starts from a new style, so that calls with other heights do not add up. Sizes come in quarters
// of the letter height: 20 gives a unit of 5, a window padding of 25 and a frame padding of 10 by
// 4.
void setStyle(float height) {
  ImGuiStyle& style = ImGui::GetStyle();
  style = ImGuiStyle();
  ImGui::StyleColorsLight();  // for all that is not named below
  const float unit = std::round(height / 4);
  style.WindowPadding = {unit * 5, unit * 5};
  style.FramePadding = {unit * 2, std::round(unit * 0.75f)};
  style.ItemSpacing = {unit * 2, unit * 2};
  style.ItemInnerSpacing = {unit * 2, unit};
  style.CellPadding = {unit, unit};
  style.ScrollbarSize = unit * 3;
  style.GrabMinSize = unit * 3;
  style.WindowRounding = unit * 2;
  style.FrameRounding = style.PopupRounding = style.ChildRounding = unit;
  style.ScrollbarRounding = style.GrabRounding = unit * 1.5f;
  style.WindowBorderSize = 0;
  style.FrameBorderSize = 1;
  style.PopupBorderSize = 1;
  style.WindowMinSize = {1, 1};
  style.DisabledAlpha = 0.4f;

  const auto color = [&](ImGuiCol index, uint32_t rgb, float alpha = 1) {
    style.Colors[index] = {((rgb >> 16) & 0xFF) / 255.0f, ((rgb >> 8) & 0xFF) / 255.0f, (rgb & 0xFF) / 255.0f, alpha};
  };
  color(ImGuiCol_Text, 0x25292E);
  color(ImGuiCol_TextDisabled, 0x7B838C);
  color(ImGuiCol_WindowBg, 0xFBFBFC);
  color(ImGuiCol_ChildBg, 0xFFFFFF);
  color(ImGuiCol_PopupBg, 0xFFFFFF);
  color(ImGuiCol_Border, 0xCDD2D8);
  color(ImGuiCol_FrameBg, 0xFFFFFF);
  color(ImGuiCol_FrameBgHovered, 0xF3F6FA);
  color(ImGuiCol_FrameBgActive, 0xEAF0F7);
  color(ImGuiCol_ScrollbarBg, 0xFFFFFF, 0);
  color(ImGuiCol_ScrollbarGrab, 0xC4CAD1);
  color(ImGuiCol_ScrollbarGrabHovered, 0xA9B1BA);
  color(ImGuiCol_ScrollbarGrabActive, 0x8E98A3);
  color(ImGuiCol_CheckMark, 0x2F6FB2);
  color(ImGuiCol_SliderGrab, 0x2F6FB2);
  color(ImGuiCol_SliderGrabActive, 0x245A93);
  color(ImGuiCol_Button, 0xFFFFFF);
  color(ImGuiCol_ButtonHovered, 0xEEF3F8);
  color(ImGuiCol_ButtonActive, 0xDDE7F1);
  color(ImGuiCol_Header, 0xDCE8F5);
  color(ImGuiCol_HeaderHovered, 0xEAF1F8);
  color(ImGuiCol_HeaderActive, 0xCFE0F1);
  color(ImGuiCol_Separator, 0xE1E4E8);
  color(ImGuiCol_TextSelectedBg, 0xB7D2EE);
}

}  // namespace

// Draws outlines around each other, each a pixel wider and all shifted 2 down, fading with the
// square of the distance. With a width of 5 the alpha goes from 62 next to the box to 2 at the
// rim; dividing before multiplying would cut it to 0.
void drawShadow(ImDrawList& draw, ImVec2 from, ImVec2 to, int width) {
  for (int i = 1; i <= width; ++i) {
    const auto grow = static_cast<float>(i);
    const int alpha = 90 * (width + 1 - i) * (width + 1 - i) / ((width + 1) * (width + 1));
    draw.AddRect({from.x - grow, from.y - grow + 2}, {to.x + grow, to.y + grow + 2}, IM_COL32(0, 0, 0, alpha),
                 6 + grow);
  }
}

Ui::Ui(const JapaneseFonts& fonts) : fonts_(fonts) {
  for (int c = 0x20; c < 0x7F; ++c) characters_.set(static_cast<size_t>(c));
  // CreateContext() makes the new context the current one if there was none, so the former place
  // is noted before it and given back at the end.
  ImGuiContext* before = ImGui::GetCurrentContext();
  context_ = ImGui::CreateContext();
  {
    const Current here(context_);
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = nullptr;
    io.BackendFlags = ImGuiBackendFlags_RendererHasVtxOffset;
    io.ConfigWindowsMoveFromTitleBarOnly = true;
    io.KeyRepeatDelay = FLT_MAX;  // keys repeat as the desktop repeats them
    // ImGui gets a bare pointer, so the text must outlive the call: hence the static string. SDL's
    // own copy is freed at once.
    io.GetClipboardTextFn = [](void*) -> const char* {
      static std::string text;
      char* got = SDL_GetClipboardText();
      text = got ? got : "";
      SDL_free(got);
      return text.c_str();
    };
    io.SetClipboardTextFn = [](void*, const char* text) { SDL_SetClipboardText(text); };
  }
  ImGui::SetCurrentContext(before);
}

Ui::~Ui() {
  dropTexture();
  ImGuiContext* before = ImGui::GetCurrentContext();
  ImGui::DestroyContext(context_);
  ImGui::SetCurrentContext(before == context_ ? nullptr : before);
}

void Ui::setFontHeight(int32_t pixels) {
  if (pixels == fontHeight_) return;
  fontHeight_ = pixels;
  glyphsMissing_ = true;
}

void Ui::handle(const SDL_Event& event) {
  const Current here(context_);
  ImGuiIO& io = ImGui::GetIO();
  switch (event.type) {
    case SDL_MOUSEMOTION:
      io.MousePos = {static_cast<float>(event.motion.x), static_cast<float>(event.motion.y)};
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      io.MousePos = {static_cast<float>(event.button.x), static_cast<float>(event.button.y)};
      const int button = event.button.button == SDL_BUTTON_LEFT ? 0 : event.button.button == SDL_BUTTON_RIGHT ? 1 : 2;
      io.MouseDown[button] = event.type == SDL_MOUSEBUTTONDOWN;
      break;
    }
    case SDL_MOUSEWHEEL:
      // Added up, as several events can come before the next run. SDL counts to the right and
      // ImGui to the left, hence the minus below.
      io.MouseWheel += event.wheel.preciseY;
      io.MouseWheelH -= event.wheel.preciseX;
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: {
      const SDL_Scancode key = event.key.keysym.scancode;
      const SDL_Keymod mods = static_cast<SDL_Keymod>(event.key.keysym.mod);
      // Told ahead of the key, so that Ctrl+C arrives with Ctrl already down.
      tellModifiers((mods & KMOD_CTRL) != 0, (mods & KMOD_SHIFT) != 0, (mods & KMOD_ALT) != 0);
      for (const auto& [editing, scancode] : kEditing) {
        if (scancode == key) tellKey(editing, event.type == SDL_KEYDOWN);
      }
      // A key that is still down from before answers nothing.
      const bool answers = key == SDL_SCANCODE_RETURN || key == SDL_SCANCODE_KP_ENTER || key == SDL_SCANCODE_SPACE ||
                           key == SDL_SCANCODE_ESCAPE;
      if (event.type == SDL_KEYDOWN && (event.key.repeat == 0 || !answers)) pressedKeys_.push_back(key);
      break;
    }
    case SDL_TEXTINPUT:
      composition_.clear();
      io.AddInputCharactersUTF8(event.text.text);
      break;
    case SDL_TEXTEDITING:
      composition_ = event.edit.text;
      break;
    case SDL_TEXTEDITING_EXT:
      composition_ = event.editExt.text;
      break;
    default:
      break;
  }
}

void Ui::letGoOfMouse() {
  const Current here(context_);
  ImGuiIO& io = ImGui::GetIO();
  std::fill(std::begin(io.MouseDown), std::end(io.MouseDown), false);
  // ImGui takes this place for no mouse at all, so no item stays highlighted.
  io.MousePos = {-FLT_MAX, -FLT_MAX};
}

bool Ui::describe(Size size, const std::function<void()>& draw) {
  const Current here(context_);
  ImGuiIO& io = ImGui::GetIO();
  io.DisplaySize = {static_cast<float>(std::max(1, size.width)), static_cast<float>(std::max(1, size.height))};
  const uint64_t time = SDL_GetPerformanceCounter();
  const double passed = lastTime_ ? static_cast<double>(time - lastTime_) / SDL_GetPerformanceFrequency() : 0.02;
  lastTime_ = time;
  // Sizes follow one run behind what they hold, which glyphs that were missing change once more.
  int settled = 0;
  // At least two runs, and two more after each building of glyphs, with 8 as the limit. If run 0
  // builds and then meets a new character, run 1 builds again and run 2 settles it.
  for (int run = 0; run < 8 && (settled < 2 || glyphsMissing_); ++run) {
    if (glyphsMissing_) {
      buildGlyphs();
      settled = 0;
    }
    // Only the first run lets real time pass. The others take a tiny step, as ImGui wants one
    // above 0 and a blinking cursor should not run ahead.
    io.DeltaTime = run == 0 ? static_cast<float>(std::clamp(passed, 0.0001, 0.5)) : 0.0001f;
    ImGui::NewFrame();
    draw();
    ImGui::Render();
    // The next run describes the same moment again and would answer the same key twice.
    pressedKeys_.clear();
    ++settled;
  }
  // What the library itself tells is one run old, and letters that are typed meanwhile would be lost.
  wantsText_ = ImGui::GetCurrentContext()->WantTextInputNextFrame == 1;
  overText_ = ImGui::GetMouseCursor() == ImGuiMouseCursor_TextInput;
  // An input method opens its list at the text cursor.
  const ImVec2 at = caretPlace();
  // The width is 1 while text is wanted and 0 otherwise, so a field that gets the keyboard counts
  // as a new place even where the last one was.
  const SDL_Rect caret{static_cast<int>(at.x), static_cast<int>(at.y), wantsText_, fontHeight_ * 4 / 3};
  if (wantsText_ && !SDL_RectEquals(&caret, &caret_)) SDL_SetTextInputRect(&caret);
  caret_ = caret;
  return keep(*ImGui::GetDrawData());
}

// ImGui wants pairs of first and last character, closed by a 0: A, B, C and E become A to C and E
// to E. use() sets no bit below 0x20, so no pair can be taken for the end.
void Ui::buildGlyphs() {
  ImVector<ImWchar> ranges;
  for (size_t c = 0; c < characters_.size(); ++c) {
    if (!characters_[c]) continue;
    size_t last = c;
    while (last + 1 < characters_.size() && characters_[last + 1]) ++last;
    ranges.push_back(static_cast<ImWchar>(c));
    ranges.push_back(static_cast<ImWchar>(last));
    c = last;
  }
  ranges.push_back(0);

  const auto height = static_cast<float>(fontHeight_);
  const auto font = [&](const FontPlace& place, bool bold) {
    const FontFile& file = fontFileOnce(place);
    return UiFont{file.data, place.index, bold, height * file.height, height * file.rise};
  };
  std::vector<UiFont> fonts{font(fonts_.proportional, false), font(fonts_.proportional, true)};
  if (fixedWanted_) fonts.push_back(font(fonts_.fixed, false));
  const std::vector<ImFont*> built = buildFonts(fonts, std::round(height * 4 / 3), ranges.Data);
  bold_ = built[1];
  fixed_ = fixedWanted_ ? built[2] : nullptr;
  glyphsMissing_ = false;
  // The old texture has its glyphs at other places. Without it keep() reports a change and
  // render() uploads the new ones.
  dropTexture();
  setStyle(height);
}

// The first call only orders the font; until the next run has built it, the current font stands
// in.
ImFont* Ui::fixed() {
  if (!std::exchange(fixedWanted_, true)) glyphsMissing_ = true;
  return fixed_ ? fixed_ : ImGui::GetFont();
}

// Notes the characters of a text and returns the same reference, so it can be wrapped around an
// argument.
const std::string& Ui::use(const std::string& utf8) {
  const char* at = utf8.c_str();
  const char* const end = at + utf8.size();
  while (at < end) {
    const auto first = static_cast<unsigned char>(*at);
    const int length = first < 0x80 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    // A character cut off at the end is left out rather than read past the text.
    if (length > end - at) break;
    // For the bytes E3 81 82 the length is 3, E3 & 0x0F leaves 3, and two steps of six bits make
    // 0x3042.
    uint32_t character = length == 1 ? first : first & (0x7F >> length);
    for (int i = 1; i < length; ++i) character = character << 6 | (static_cast<unsigned char>(at[i]) & 0x3F);
    at += length;
    if (character < 0x20 || character >= characters_.size() || characters_[character]) continue;
    characters_.set(character);
    if (const char32_t other = lookAlike(character)) characters_.set(other);
    glyphsMissing_ = true;
  }
  return utf8;
}

// Takes the key out, so one press answers one question.
bool Ui::keyPressed(SDL_Scancode key) {
  const auto found = std::find(pressedKeys_.begin(), pressedKeys_.end(), key);
  if (found == pressedKeys_.end()) return false;
  pressedKeys_.erase(found);
  return true;
}

bool Ui::keep(const ImDrawData& data) {
  Shapes fresh;
  for (int i = 0; i < data.CmdListsCount; ++i) {
    const ImDrawList& list = *data.CmdLists[i];
    // Where this list starts in the joined arrays. After 100 vertices and 150 indices, a command
    // with offsets 0 and 30 gets 100 and 180; the indices themselves are copied unchanged and
    // count from firstVertex.
    const auto vertex = static_cast<uint32_t>(fresh.vertices.size()),
               index = static_cast<uint32_t>(fresh.indices.size());
    fresh.vertices.insert(fresh.vertices.end(), list.VtxBuffer.begin(), list.VtxBuffer.end());
    fresh.indices.insert(fresh.indices.end(), list.IdxBuffer.begin(), list.IdxBuffer.end());
    for (const ImDrawCmd& command : list.CmdBuffer) {
      const Batch batch{std::max(0, static_cast<int32_t>(command.ClipRect.x)),
                        std::max(0, static_cast<int32_t>(command.ClipRect.y)),
                        static_cast<int32_t>(command.ClipRect.z),
                        static_cast<int32_t>(command.ClipRect.w),
                        vertex + command.VtxOffset,
                        index + command.IdxOffset,
                        command.ElemCount};
      if (batch.left < batch.right && batch.top < batch.bottom && batch.indices > 0) fresh.batches.push_back(batch);
    }
  }
  const auto sameVertices = [&] {
    const size_t count = fresh.vertices.size();
    return count == shapes_.vertices.size() &&
           (count == 0 || std::memcmp(fresh.vertices.data(), shapes_.vertices.data(), count * sizeof(ImDrawVert)) == 0);
  };
  // Without a texture the shapes count as changed even if they are equal: the glyphs they show may
  // be others.
  const bool same = texture_ && fresh.batches == shapes_.batches && fresh.indices == shapes_.indices && sameVertices();
  shapes_ = std::move(fresh);
  return !same;
}

void Ui::render(SDL_Renderer* renderer) {
  if (shapes_.batches.empty()) return;
  // The texture belongs to the renderer that is given here, so dropTexture() has to come before
  // another renderer is used. If it cannot be made, nothing is drawn and the next call tries
  // again.
  if (!texture_) {
    unsigned char* pixels;
    int width, height;
    const Current here(context_);
    ImGui::GetIO().Fonts->GetTexDataAsRGBA32(&pixels, &width, &height);
    texture_ = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STATIC, width, height);
    if (!texture_) return;
    SDL_UpdateTexture(texture_, nullptr, pixels, width * 4);
    SDL_SetTextureBlendMode(texture_, SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture_, SDL_ScaleModeLinear);
  }
  for (const Batch& batch : shapes_.batches) {
    const ImDrawVert* vertex = shapes_.vertices.data() + batch.firstVertex;
    const SDL_Rect clip{batch.left, batch.top, batch.right - batch.left, batch.bottom - batch.top};
    static_assert(sizeof(SDL_Color) == sizeof vertex->col);
    SDL_RenderSetClipRect(renderer, &clip);
    SDL_RenderGeometryRaw(
        renderer, texture_, &vertex->pos.x, sizeof *vertex, reinterpret_cast<const SDL_Color*>(&vertex->col),
        sizeof *vertex, &vertex->uv.x, sizeof *vertex, static_cast<int>(shapes_.vertices.size() - batch.firstVertex),
        shapes_.indices.data() + batch.firstIndex, static_cast<int>(batch.indices), sizeof(ImDrawIdx));
  }
  // Otherwise whatever is drawn next would be cut to the last batch.
  SDL_RenderSetClipRect(renderer, nullptr);
}

void Ui::dropTexture() {
  if (texture_) SDL_DestroyTexture(texture_);
  texture_ = nullptr;
}

}  // namespace vn
