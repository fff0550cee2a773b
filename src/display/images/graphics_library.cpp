/*
 * Opens the library, lends it the engine's copy routines, takes its table and keeps module and
 * table in one binding. Loading does not make the table active: that is a separate call, and the
 * pointer it sets owns nothing.
 */
#include "display/images/graphics_library.h"

#include <utility>

#include "display/kernels/copy_rows.h"
#include "platform/log.h"
#include "platform/system.h"

namespace vn {

namespace {
const GraphicsLibrary* active = nullptr;
}  // namespace

GraphicsLibraryBinding::GraphicsLibraryBinding(std::unique_ptr<Library> module, std::unique_ptr<GraphicsLibrary> table)
    : module_(std::move(module)), table_(std::move(table)) {}

GraphicsLibraryBinding::~GraphicsLibraryBinding() {
  // Only its own table is withdrawn, before it is deleted; another active library stays.
  if (active == table_.get()) active = nullptr;
  table_.reset();  // its code lies in the module
}

std::unique_ptr<GraphicsLibraryBinding> LoadGraphicsLibrary(System& system, const std::string& name) {
  std::string error;
  std::unique_ptr<Library> module = system.loadLibrary(name, &error);
  if (!module) {
    logWarning("drawing without " + name + ": " + error);
    return nullptr;
  }
  // The library copies with the engine's own routines.
  if (const auto lend = module->function<decltype(pixelopsConfig)>("pixelopsConfig")) {
    // Has to come before GetLibrary, because the kernels must be in place before the table uses
    // them. The leading 0 is the record's reserved field.
    lend({0, [](PixelArea to, PixelSource from) { CopyRows32(to, from); },
          [](PixelArea to, PixelSource from) { CopyRowsColorOnly(to, from); }, CopyRowsAlphaOnly});
  }
  const auto getLibrary = module->function<decltype(GetLibrary)>("GetLibrary");
  std::unique_ptr<GraphicsLibrary> table(getLibrary ? getLibrary() : nullptr);
  if (!table) {
    logWarning("drawing without " + name + ": it offers no operations");
    return nullptr;
  }
  return std::make_unique<GraphicsLibraryBinding>(std::move(module), std::move(table));
}

void SetActiveGraphicsLibrary(const GraphicsLibrary* library) { active = library; }

const GraphicsLibrary* activeGraphicsLibrary() { return active; }

}  // namespace vn
