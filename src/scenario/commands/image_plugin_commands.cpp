// The cache of decoded pictures, and the loaders that plug-ins bring.
#include "display/images/spi_plugin_host.h"
#include "framework/settings.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t CmdSetImageCacheLimit(Game& game, const Args& args) {
  constexpr int32_t kByMemory = -1;  // anything below: as the game's settings have it
  const int32_t megabytes = args.number(0);
  game.images.SetImageCacheLimit(megabytes >= kByMemory ? megabytes : game.settings.game.imageCacheMegabytes());
  return 0;
}

// Old games call this before they need a picture, so that the cache lets go of others in time and holds this one.
int32_t CmdReleaseCachedImage(Game& game, const Args& args) { return game.images.PreloadImage(args.text(0)); }

int32_t CmdLoadImagePlugin(Game& game, const Args& args) { return game.images.LoadPlugin(args.text(0)); }
int32_t CmdScanImagePlugins(Game& game, const Args& args) { return game.images.ScanFolder(args.text(0)); }

int32_t CmdUnloadImagePlugin(Game& game, const Args& args) {
  if (args.number(0) == -1) {
    game.images.UnloadAll();
  } else {
    game.images.UnloadType(args.word(0));
  }
  return 0;
}

int32_t CmdCallImagePluginAssist(Game& game, const Args& args) {
  const AssistFunc assist = game.images.GetAssistFunc2(args.word(0));
  return assist ? assist(args.from(1)) : -2;
}

// Plug-ins for pictures or for archives.
int32_t CmdLoadSpiPlugin(Game& game, const Args& args) { return game.spiPlugins.LoadPlugin(args.text(0)); }
int32_t CmdScanSpiPlugins(Game& game, const Args& args) { return game.spiPlugins.ScanFolder(args.text(0)); }

}  // namespace

CommandFamily imagePluginCommands() {
  return {
      COMMAND(CmdSetImageCacheLimit), COMMAND(CmdReleaseCachedImage), COMMAND(CmdLoadImagePlugin),
      COMMAND(CmdScanImagePlugins),   COMMAND(CmdUnloadImagePlugin),  COMMAND(CmdCallImagePluginAssist),
      COMMAND(CmdLoadSpiPlugin),      COMMAND(CmdScanSpiPlugins),
  };
}

}  // namespace vn
