// The fonts of scripts, and texts measured with them and drawn into surfaces.
#include "objects/text/font_system.h"
#include "objects/text/glyph_font.h"
#include "objects/text/surface_text.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "words/format.h"

namespace vn {
namespace {

// Null when the handle leads to no font. The drawing commands pass that on to get the default
// font, while withFont answers -1.
TextFont* font(const Args& args, int i = 0) { return args.object<TextFont>(i); }
// Red, green and blue are three separate arguments, one byte each, from `first` on.
uint32_t color(const Args& args, int first) {
  return rgb(args.byte(first), args.byte(first + 1), args.byte(first + 2));
}

// What `use` does with the font at argument 0; -1 without one.
template <class Use>
int32_t withFont(const Args& args, Use use) {
  TextFont* object = font(args);
  return object ? use(*object) : -1;
}
// For changes that cannot fail: 1; 0 without a font of this kind.
template <class Font = TextFont, class Change>
int32_t change(const Args& args, Change change) {
  // Asks for the handle as the wanted kind straight away, so a missing font and one of another
  // kind both give 0. withKind below keeps the two cases apart.
  auto* object = args.object<Font>(0);
  if (object) change(*object);
  return object != nullptr;
}
// What only one kind of font can do: -1 without a font, -2 for the other kind.
template <class Font, class Use>
int32_t withKind(const Args& args, Use use) {
  return withFont(args, [&](TextFont& object) {
    // withFont has dealt with the missing font by now, so a failed cast can only mean the other
    // kind.
    auto* own = dynamic_cast<Font*>(&object);
    return own ? use(*own) : -2;
  });
}

// Making and destroying them

template <class Font>
int32_t create(Game& game, const Args& args, std::unique_ptr<Font> made) {
  // The font is set up before it gets a handle. If that fails, `made` is destroyed on return and
  // the script gets 0, so no half-made font enters the list.
  const int code = made->SetFont(args.number(1), false, false, args.text(0));
  return code == 0 ? static_cast<int32_t>(game.screen.fonts.Create(std::move(made))) : 0;
}
int32_t CmdCreateGdiFont(Game& game, const Args& args) {
  return create(game, args, std::make_unique<GdiTextFont>(game.fonts.platform));
}
int32_t CmdCreateGlyphFont(Game& game, const Args& args) {
  // The shared capacity is only the starting value; CmdSetGlyphCacheSize changes it for a single
  // font.
  return create(game, args, std::make_unique<GlyphFont>(game.fonts.platform, game.fonts.glyphCacheCapacity));
}
int32_t CmdDestroyFont(Game& game, const Args& args) { return game.screen.fonts.Remove(args.variable(0)); }
int32_t CmdDestroyAllFonts(Game& game, const Args&) {
  game.screen.fonts.Clear();
  return 0;
}
int32_t CmdSetDefaultFont(Game& game, const Args& args) {
  // Points at the script's own font, so later changes to that font also show in texts drawn with
  // the default. The font still belongs to the list in game.screen.
  return change(args, [&](TextFont& object) { game.fonts.defaultFont = &object; });
}

// How they look

int32_t CmdSetFontFace(Game&, const Args& args) {
  // Passes on the setter's own code, because changing the face can fail. The commands that use
  // change() answer just 1 or 0.
  return withFont(args, [&](TextFont& object) { return object.SetFaceName(args.text(1)); });
}
int32_t CmdSetFontHeight(Game&, const Args& args) {
  return withFont(args, [&](TextFont& object) { return object.SetHeight(args.number(1)); });
}
int32_t CmdSetFontStyle(Game&, const Args& args) {
  return withFont(args, [&](TextFont& object) { return object.SetBoldItalic(args.byte(1) != 0, args.byte(2) != 0); });
}
int32_t CmdSetFontEscapement(Game&, const Args& args) {
  return withFont(args, [&](TextFont& object) { return object.SetEscapement(args.number(1)); });
}
int32_t CmdSetFontDrawMode(Game&, const Args& args) {
  return change(args, [&](TextFont& object) { object.SetGlyphFormat(args.byte(1)); });
}
int32_t CmdSetTextColor(Game&, const Args& args) {
  return change(args, [&](TextFont& object) { object.textColor = color(args, 1); });
}
int32_t CmdSetTextDecoration(Game&, const Args& args) {
  return change(args, [&](TextFont& object) {
    // Sets edge and shadow together, so a script that wants to change one has to repeat the other.
    object.edgeMode = args.byte(1);
    object.shadow = {args.number(2), args.number(3)};
  });
}
int32_t CmdSetDecorationColor(Game&, const Args& args) {
  return change(args, [&](TextFont& object) { object.edgeColor = color(args, 1); });
}
int32_t CmdSetTextBackground(Game&, const Args& args) {
  return change(args, [&](TextFont& object) {
    // The colour starts at argument 2, as argument 1 says whether the background is filled.
    object.backColor = color(args, 2);
    // Only this kind is told whether to fill. For other fonts the colour is stored and argument 1
    // has no effect.
    if (auto* gdi = dynamic_cast<GdiTextFont*>(&object)) gdi->SetBackground(args.byte(1) != 0, object.backColor);
  });
}
int32_t CmdSetLineSpacing(Game&, const Args& args) {
  return change(args, [&](TextFont& object) { object.lineSpacing = args.number(1); });
}
int32_t CmdSetLineSpacingFromShadow(Game&, const Args& args) {
  // Copies the shadow's height as it is now: with a shadow of (2, 3) the spacing becomes 3, and a
  // later change of the shadow does not carry over. Without the flag the spacing goes back to 0.
  return change(args, [&](TextFont& object) { object.lineSpacing = args.flag(1) ? object.shadow.y : 0; });
}
int32_t CmdSetUnderlineStrike(Game&, const Args& args) {
  return withKind<GdiTextFont>(
      args, [&](GdiTextFont& object) { return object.SetUnderlineStrike(args.byte(1) != 0, args.byte(2) != 0); });
}
int32_t CmdSetCharSet(Game&, const Args& args) {
  return withKind<GdiTextFont>(args, [&](GdiTextFont& object) { return object.SetCharSet(args.byte(1)); });
}
int32_t CmdSetGlyphCacheSize(Game&, const Args& args) {
  // Only the lower 16 bits count, so 65536 arrives as 0.
  return change<GlyphFont>(args,
                           [&](GlyphFont& object) { object.SetCacheCapacity(static_cast<uint16_t>(args.word(1))); });
}
int32_t CmdLoadGlyphImage(Game& game, const Args& args) {
  return withKind<GlyphFont>(args, [&](GlyphFont& object) {
    // The picture comes through the game's images, which is why this command needs `game` while
    // most other font settings do not.
    return object.LoadIconSet(game.images, args.text(1), args.number(2), args.number(3), args.number(4), args.byte(5));
  });
}
int32_t CmdSetGlyphEdge(Game&, const Args& args) {
  return withKind<GlyphFont>(
      args, [&](GlyphFont& object) { return object.SetGradient(args.byte(1) != 0, args.word(2), args.word(3), true); });
}
int32_t CmdSetGlyphRaster(Game&, const Args& args) {
  return change<GlyphFont>(args, [&](GlyphFont& object) { object.SetRasterParams(args.number(1), args.number(2)); });
}

// Measuring: the number of lines; 0 when there is nothing to measure.

int32_t measure(const Args& args, bool turned) {
  return withFont(args, [&](TextFont& object) {
    const TextExtent extent = object.MeasureString(args.text(1), true);
    // Returns before any variable is written, so the script's four variables keep their old values
    // when the answer is 0.
    if (extent.lines == 0) return 0;
    const auto [left, top] = extent.offset;
    // The box starts at the text's offset and not at 0. An offset of (2, 1) with a size of 100 by
    // 20 stores 100, 20, 2 and 1, in that order.
    Rect box = Rect::at(left, top, extent.size.width, extent.size.height);
    // Replaces the upright box with the one RotateRect gives for the font, so both commands fill
    // the same variables.
    if (turned) box = object.RotateRect(left, top, extent.size.width, extent.size.height);
    args.out(2).set(clampTo32(box.width()));
    args.out(3).set(clampTo32(box.height()));
    args.out(4).set(box.left);
    args.out(5).set(box.top);
    return extent.lines;
  });
}
int32_t CmdMeasureText(Game&, const Args& args) { return measure(args, false); }
int32_t CmdMeasureRotatedText(Game&, const Args& args) { return measure(args, true); }

// Drawing, onto the surface at argument 0

using Draw = int(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font);
int32_t draw(Game& game, const Args& args, Draw* draw, std::string_view text, TextFont* font) {
  DibSurface* surface = ResolveSurface(args.object<EngineBitmap>(0));
  // Without a surface nothing is drawn and the answer is -1. A null font is replaced here, so the
  // callers need not check theirs.
  return surface ? draw(*surface, args.number(1), args.number(2), text, game.fonts.orDefault(font)) : -1;
}
int32_t CmdDrawTextFormatted(Game& game, const Args& args) {
  // The values to format begin at argument 4, where the other drawing commands have their font, so
  // this one always uses the default. The formatted text lives until the end of the statement,
  // long enough for the view that draw() receives.
  return draw(game, args, DrawTextGdi, formatText(args.text(3), args, 4), nullptr);
}
int32_t CmdDrawTextGdi(Game& game, const Args& args) {
  return draw(game, args, DrawTextGdi, args.text(3), font(args, 4));
}
int32_t CmdDrawText(Game& game, const Args& args) { return draw(game, args, DrawText, args.text(3), font(args, 4)); }
int32_t CmdDrawTextGlyph(Game& game, const Args& args) {
  return draw(game, args, DrawTextGlyph, args.text(3), font(args, 4));
}

// The installed families

int32_t CmdEnumFontFamilies(Game& game, const Args& args) {
  // Works on the list that the two name commands below read by index, so it belongs before them.
  return game.fonts.families.Enumerate(game.fonts.platform, args.byte(0), args.byte(1));
}
const std::string* family(Game& game, const Args& args) {
  const auto& families = game.fonts.families.families();
  // The index is unsigned, so a negative number from a script turns into a huge one and fails the
  // same test. The pointer leads into the list itself and holds only while the list is unchanged.
  return args.word(0) < families.size() ? &families[args.word(0)].name : nullptr;
}
int32_t CmdGetFontFamilyName(Game& game, const Args& args) {
  constexpr uint32_t kRoom = 32;
  const std::string* name = family(game, args);
  // Address 0 skips the copy, so a script can merely ask whether an index exists. For an index
  // past the end the buffer is emptied and the answer is 0. The room of 32 bytes includes the
  // closing zero.
  if (args.word(1) != 0) args.putText(1, name ? std::string_view(*name) : "", kRoom);
  return name != nullptr;
}
int32_t CmdGetFontFamilyNamePointer(Game& game, const Args& args) {
  const std::string* name = family(game, args);
  // Gives the script an address instead of filling its buffer, so the 32 bytes of the command
  // above are no limit here.
  return name ? static_cast<int32_t>(game.texts.addressOf(*name)) : 0;
}

}  // namespace

CommandFamily fontCommands() {
  return {
      COMMAND(CmdDestroyAllFonts),
      COMMAND(CmdCreateGdiFont),
      COMMAND(CmdCreateGlyphFont),
      COMMAND(CmdDestroyFont),
      COMMAND(CmdSetDefaultFont),
      COMMAND(CmdSetFontFace),
      COMMAND(CmdSetFontHeight),
      COMMAND(CmdSetFontStyle),
      COMMAND(CmdSetFontEscapement),
      COMMAND(CmdSetFontDrawMode),
      COMMAND(CmdSetTextColor),
      COMMAND(CmdSetTextDecoration),
      COMMAND(CmdSetDecorationColor),
      COMMAND(CmdSetTextBackground),
      COMMAND(CmdSetLineSpacing),
      COMMAND(CmdSetLineSpacingFromShadow),
      COMMAND(CmdSetUnderlineStrike),
      COMMAND(CmdSetCharSet),
      COMMAND(CmdSetGlyphCacheSize),
      COMMAND(CmdLoadGlyphImage),
      COMMAND(CmdSetGlyphEdge),
      COMMAND(CmdSetGlyphRaster),
      COMMAND(CmdMeasureText),
      COMMAND(CmdMeasureRotatedText),
      COMMAND(CmdDrawTextFormatted),
      COMMAND(CmdDrawTextGdi),
      COMMAND(CmdDrawText),
      COMMAND(CmdDrawTextGlyph),
      COMMAND(CmdEnumFontFamilies),
      COMMAND(CmdGetFontFamilyName),
      COMMAND(CmdGetFontFamilyNamePointer),
  };
}

}  // namespace vn
