// The sprites and coloured rectangles of scripts, and what can be done to any node of a stage.
#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/sprite.h"
#include "scenario/commands/command_table.h"
#include "scenario/commands/drawing_args.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// What `use` does with the node at argument 0, when it is of that kind; else `none`.
template <class Node = DrawNode, class Use>
int32_t with(const Args& args, int32_t none, Use use) {
  // Null when the argument holds no node or one of another kind, so `use` can take a reference and
  // needs no test of its own.
  auto* object = args.object<Node>(0);
  // The cast lets `use` answer a bool as well as a number: true reaches the script as 1 and false
  // as 0.
  return object ? static_cast<int32_t>(use(*object)) : none;
}

// Making and destroying them

template <class Node, class Make>
int32_t create(Game& game, Make make) {
  // The new node belongs to this pointer until AddSprite takes it over. When `make` answers
  // anything but 0, the node is destroyed on return, the screen never hears of it and the script
  // gets 0 in place of a handle.
  auto made = std::make_unique<Node>();
  return make(*made) == 0 ? static_cast<int32_t>(game.screen.AddSprite(std::move(made))) : 0;
}
int32_t CmdCreateSprite(Game& game, const Args& args) {
  return create<Sprite>(game, [&](Sprite& made) {
    // The optional rectangle is a temporary that lives until this call ends, so SetImage may read
    // through the pointer but must not keep it. The two numbers after it fall back to 0.
    return made.SetImage(surfaceAt(args, 0), OptionalRect(args, 1).get(), args.numberOr(5, 0), args.numberOr(6, 0));
  });
}
int32_t CmdCreateSpriteCopy(Game& game, const Args& args) {
  // The source is not tested here, so CopyFrom may be given null. Its answer must be 0 for the
  // copy to be registered.
  return create<Sprite>(game, [&](Sprite& made) { return made.CopyFrom(args.object<Sprite>(0)); });
}
int32_t CmdCreateColorRect(Game& game, const Args& args) {
  return create<ColorRectSprite>(game, [&](ColorRectSprite& made) {
    // The order differs from the script's: arguments 3 and 4 go first, then 2, then 0 and 1. Keep
    // both orders in mind when changing either side.
    return made.Setup(args.number(3), args.number(4), args.word(2), args.number(0), args.number(1));
  });
}
int32_t CmdDestroySprite(Game& game, const Args& args) { return game.screen.sprites.Remove(args.variable(0)); }
int32_t CmdDestroyAllSprites(Game& game, const Args&) {
  game.screen.sprites.Clear();
  return 0;
}
int32_t CmdSetSpriteOwner(Game& game, const Args& args) {
  // Answers the owner that was set before, so a script can put it back. With owner 3 in force,
  // passing 7 answers 3, and passing 3 afterwards answers 7 and restores the old state.
  return static_cast<int32_t>(std::exchange(game.screen.spriteOwner, args.word(0)));
}
int32_t CmdDestroySpritesByOwner(Game& game, const Args& args) {
  game.screen.DestroySpritesByOwner(args.word(0), byteIsSet(args, 1));
  return 0;
}

// Any node

int32_t CmdSetNodeVisible(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) {
    node.SetVisible(args.flag(1));
    // The same 0 as for a missing node, so the script can't tell from the answer whether there was
    // one.
    return 0;
  });
}
int32_t CmdGetNodeState(Game&, const Args& args) {
  // Three states in one number: 0 for no node or one that stands in no list, 1 for one in a list
  // but hidden, 2 for one in a list and visible. A visible node outside a list still gives 0.
  return with(args, 0, [](DrawNode& node) { return node.list() ? 1 + node.IsVisible() : 0; });
}
int32_t CmdSetNodeDirty(Game&, const Args& args) {
  return with(args, 0, [](DrawNode& node) {
    node.SetDirty(true);
    return 1;
  });
}
int32_t CmdInvalidateNodeRect(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) {
    Rect rect = rectAt(args, 1);
    return node.InvalidateImageRect(rect);
  });
}
int32_t CmdSetNodeLevel(Game&, const Args& args) {
  // A missing node answers -2 here and in CmdSetNodeOpacity, not the 0 of the commands around
  // them.
  return with(args, -2, [&](DrawNode& node) { return node.SetBlendMethod(args.byte(1)); });
}
int32_t CmdSetNodeOpacity(Game&, const Args& args) {
  return with(args, -2, [&](DrawNode& node) { return node.SetOpacity(args.byte(1)); });
}
int32_t CmdSetNodePosition(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) { return node.SetPosition(args.number(1), args.number(2)); });
}
int32_t CmdSetNodeId(Game&, const Args& args) {
  // Answers the id that the node had before. An old id of 0 looks the same as a missing node.
  return with(args, 0, [&](DrawNode& node) { return std::exchange(node.id, args.number(1)); });
}
int32_t CmdMoveNode(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) { return node.MoveBy(args.number(1), args.number(2)); });
}
int32_t CmdHitTestNode(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) { return node.HitTest(args.number(1), args.number(2), args.byte(3) != 0); });
}
int32_t CmdNodesIntersect(Game&, const Args& args) {
  // Only the first node is tested here. The second goes on as a pointer that may be null.
  return with(args, 0, [&](DrawNode& node) { return node.Intersects(args.object<DrawNode>(1)); });
}
int32_t CmdGetNodeRect(Game&, const Args& args) {
  return with(args, 0, [&](DrawNode& node) {
    // The rectangle goes out through the arguments from 1 on. Without a node they are left
    // untouched and the answer is 0, so a script should look at the answer before it uses them.
    putRect(args, 1, node.GetDestRect());
    return 1;
  });
}
int32_t CmdDrawNodeInto(Game&, const Args& args) {
  DibSurface* const target = surfaceAt(args, 0);
  auto* const node = args.object<DrawNode>(1);
  // The node is argument 1 here, which is why `with` doesn't serve. The target is tested first, so
  // -1 is the answer when both are missing and -2 means that just the node is.
  return !target ? -1 : !node ? -2 : node->DrawKeepDirty(target);
}

// Movies keep their size.
template <class Use>
int32_t resize(const Args& args, Use use) {
  // For a movie the && stops before `use` runs, and the answer is 0 as for a missing node. It also
  // turns what `use` answers into 0 or 1, so a code of -1 from a size method would reach the
  // script as 1.
  return with(args, 0, [&](DrawNode& node) { return node.GetKind() != NodeKind::kMovie && use(node); });
}
int32_t CmdSetNodeSize(Game&, const Args& args) {
  return resize(args, [&](DrawNode& node) { return node.SetZoomSize(args.number(1), args.number(2)); });
}
int32_t CmdSetNodeSizeAndPosition(Game&, const Args& args) {
  return resize(args, [&](DrawNode& node) {
    return node.SetSizeAndPosition(args.number(1), args.number(2), args.number(3), args.number(4));
  });
}

// Sprites

int32_t CmdCreateSpriteWorkSurface(Game&, const Args& args) {
  return with<Sprite>(args, -2,
                      [&](Sprite& sprite) { return sprite.CreateWorkSurface(args.number(1), args.number(2)); });
}
int32_t CmdReleaseSpriteWorkSurface(Game&, const Args& args) {
  return with<Sprite>(args, 0, [](Sprite& sprite) {
    sprite.ReleaseWorkSurface();
    // Tells the script that there was a sprite. It doesn't tell whether there was a work surface
    // to release.
    return 1;
  });
}
int32_t CmdSetSpriteSourceRect(Game&, const Args& args) {
  return with<Sprite>(args, -1, [&](Sprite& sprite) {
    // The rectangle is a local of this call, so SetSourceRect has to copy what it wants to keep.
    const Rect rect = rectAt(args, 1);
    return sprite.SetSourceRect(&rect);
  });
}
int32_t CmdSetSpriteSourceOffset(Game&, const Args& args) {
  return with<Sprite>(args, -1, [&](Sprite& sprite) { return sprite.SetSourceOffset(args.number(1), args.number(2)); });
}
int32_t CmdSetSpriteDrawMode(Game&, const Args& args) {
  return with<Sprite>(args, 0, [&](Sprite& sprite) { return sprite.SetDrawMode(args.byte(1)); });
}
int32_t CmdSetSpriteAnchor(Game&, const Args& args) {
  constexpr uint32_t kNamedAnchors = 5;
  return with<Sprite>(args, 0, [&](Sprite& sprite) {
    // The test is made on the unsigned word, so negative numbers count as large: -1 becomes
    // 4294967295 and takes the second way. Values 0 to 4 go to SetAnchor as they are, with the
    // point at 0, 0. Everything else is passed as -1 together with the point from arguments 2 and
    // 3, so 5 and 100 do the same.
    return args.word(1) < kNamedAnchors ? sprite.SetAnchor(args.number(1), 0, 0)
                                        : sprite.SetAnchor(-1, args.number(2), args.number(3));
  });
}
int32_t CmdRotateSprite(Game&, const Args& args) {
  return with<Sprite>(args, 0, [&](Sprite& sprite) { return sprite.SetRotation(args.number(1), factorAt(args, 2)); });
}
int32_t CmdResetSpriteTransform(Game&, const Args& args) {
  return with<Sprite>(args, -2, [&](Sprite& sprite) { return sprite.ResetTransform(factorAt(args, 1)); });
}
int32_t CmdSetSpriteImage(Game&, const Args& args) {
  return with<Sprite>(args, -1, [&](Sprite& sprite) {
    DibSurface* const image = surfaceAt(args, 1);
    // -2 means that the sprite is there but the image is not; a missing sprite has already
    // answered -1.
    if (!image) return -2;
    // This has to come before the rectangle is read, because the same argument 2 would otherwise
    // be its first number. On this way the later arguments are not read.
    if (args.number(2) == -1) return sprite.ReplaceImage(image);
    // A named object, since its pointer is used in two places below and must stay good for both.
    const OptionalRect source(args, 2);
    // The numbers at 6 and 7 count only along with a rectangle. When it is left out they are
    // ignored, even if the script gave them, and 0, 0 is used.
    return source.get() ? sprite.SetImage(image, source.get(), args.number(6), args.number(7))
                        : sprite.SetImage(image, nullptr, 0, 0);
  });
}
int32_t CmdSyncSpriteImage(Game&, const Args& args) {
  return with<Sprite>(args, 0, [&](Sprite& sprite) { return sprite.SyncImageChanges(args.flag(1)); });
}

// Coloured rectangles

int32_t CmdSetColorRectColor(Game&, const Args& args) {
  return with<ColorRectSprite>(args, 0, [&](ColorRectSprite& rect) { return rect.SetColor(args.word(1)); });
}
int32_t CmdSetColorRectSize(Game&, const Args& args) {
  return with<ColorRectSprite>(args, 0,
                               [&](ColorRectSprite& rect) { return rect.SetSize(args.number(1), args.number(2)); });
}
int32_t CmdSetColorRectSizeAndPosition(Game&, const Args& args) {
  return with<ColorRectSprite>(args, 0, [&](ColorRectSprite& rect) {
    return rect.SetBounds(args.number(1), args.number(2), args.number(3), args.number(4));
  });
}

}  // namespace

// The commands above sit in an unnamed namespace, so this list is how the rest of the program
// reaches them. A new command has to be added here as well as written.
CommandFamily spriteCommands() {
  return {
      COMMAND(CmdCreateSprite),
      COMMAND(CmdCreateSpriteCopy),
      COMMAND(CmdCreateColorRect),
      COMMAND(CmdDestroyAllSprites),
      COMMAND(CmdSetSpriteOwner),
      COMMAND(CmdDestroySpritesByOwner),
      COMMAND(CmdDestroySprite),
      COMMAND(CmdSetNodeVisible),
      COMMAND(CmdGetNodeState),
      COMMAND(CmdSetNodeDirty),
      COMMAND(CmdInvalidateNodeRect),
      COMMAND(CmdSetNodeLevel),
      COMMAND(CmdSetNodeOpacity),
      COMMAND(CmdSetNodePosition),
      COMMAND(CmdSetNodeId),
      COMMAND(CmdMoveNode),
      COMMAND(CmdHitTestNode),
      COMMAND(CmdNodesIntersect),
      COMMAND(CmdGetNodeRect),
      COMMAND(CmdDrawNodeInto),
      COMMAND(CmdSetNodeSize),
      COMMAND(CmdSetNodeSizeAndPosition),
      COMMAND(CmdCreateSpriteWorkSurface),
      COMMAND(CmdSetSpriteSourceRect),
      COMMAND(CmdSetSpriteSourceOffset),
      COMMAND(CmdSetSpriteDrawMode),
      COMMAND(CmdSetSpriteAnchor),
      COMMAND(CmdRotateSprite),
      COMMAND(CmdResetSpriteTransform),
      COMMAND(CmdReleaseSpriteWorkSurface),
      COMMAND(CmdSetSpriteImage),
      COMMAND(CmdSyncSpriteImage),
      COMMAND(CmdSetColorRectColor),
      COMMAND(CmdSetColorRectSize),
      COMMAND(CmdSetColorRectSizeAndPosition),
  };
}

}  // namespace vn
