/*
 * Loads plug-in libraries, singly or by folder, and turns their exported C functions into what a
 * registry stores. LoadPlugin resolves the name, asks PathMapper whether the place is allowed,
 * opens the library and hands it to the derived class's bind. For decoders that leads to
 * bindDecoder, which wraps the options function with assistFuncOf. A library is kept only after
 * bind gave 0.
 */
#include "resources/plugin_registry.h"

#include <array>

#include "base/text.h"
#include "platform/log.h"
#include "resources/file_system.h"

namespace vn {

int PluginLibraries::LoadPlugin(std::string_view path) {
  std::string full;
  if (!files_.paths().MakeFullPath(full, path)) return 1;
  const std::optional<HostPath> file = files_.paths().forLoading(full);
  if (!file) {
    logWarning("plug-ins must lie in the game's own folder \"" + std::string(kPluginFolder) + "\", not here: " + full);
    return 1;
  }
  std::string why;
  std::unique_ptr<Library> library = files_.system().loadLibrary(*file, &why);
  const int code = library ? bind(*library) : 2;
  // The list sits in the base class, so a registry's records, members of the derived class, are
  // destroyed before the libraries whose code they may still call.
  if (code == 0)
    libraries_.push_back(std::move(library));
  else
    logWarning("plug-in cannot be used (" + (library ? std::to_string(code) : why) + "): " + full);
  return code;
}

// A missing folder counts as no failure, and files with another extension are passed over: three
// matching files of which one fails give 1.
int PluginLibraries::ScanFolder(std::string_view folder) {
  std::string full;
  if (!files_.paths().MakeFullPath(full, folder)) return -1;
  endWithSeparator(full);
  const std::optional<HostPath> path = files_.paths().toExisting(full);
  if (!path) return 0;
  int failed = 0;
  for (const FileFacts& file : files_.disk().list(*path))
    if (matchesPattern(file.name, "*." + extension_) && LoadPlugin(full + file.name) != 0) ++failed;
  return failed;
}

AssistFunc assistFuncOf(int32_t (*exported)(const uint32_t*)) {
  if (!exported) return {};
  // A plug-in reads as many words as it likes; a copy keeps it away from the engine's memory.
  return [exported](const Args& args) {
    std::array<uint32_t, 32> words{};
    // An argument with an address is read only if four bytes there lie in the memory; otherwise
    // its word stays 0.
    for (int i = 0; i < static_cast<int>(words.size()); ++i)
      if (!args.address(i) || args.memory().contains(args.address(i), 4)) words[i] = args.word(i);
    return exported(words.data());
  };
}

int bindDecoder(Library& library, const DecoderExports& exports, DecoderBinding& out) {
  auto* type = library.function<uint32_t()>(("Get" + exports.kind + "Type").c_str());
  auto* typeName = library.function<const char*()>(("Get" + exports.kind + "TypeString").c_str());
  auto* extensions = library.function<const char*()>(("Get" + exports.kind + "SupportExt").c_str());
  auto* assist = library.function<int32_t(const uint32_t*)>((exports.kind + "AssistFunc").c_str());
  auto* assist2 = library.function<int32_t(const uint32_t*)>((exports.kind + "AssistFunc2").c_str());
  auto* object = library.function<void*()>(("Get" + exports.kind + exports.object).c_str());
  // Checked before any export is called, so code 3 leaves `out` untouched.
  if (!type || !typeName || !extensions || !assist || !assist2 || !object) return 3;

  out.typeId = type();
  out.typeName = typeName();
  // Texts one behind the other, the last one empty.
  for (const char* text = extensions(); text && *text; text += out.extensions.back().size() + 1)
    out.extensions.emplace_back(text);
  out.assistFunc2 = assistFuncOf(assist2);
  out.object = object();
  return out.object ? 0 : 4;
}

}  // namespace vn
