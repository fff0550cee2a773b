// Loads the graphics-operations library and says which one the surfaces draw with. The application owns the binding
// from the start to the end; nothing may draw once it is gone.
#pragma once

#include <memory>
#include <string>

#include "display/images/pixelops.h"

namespace vn {

class Library;
class System;

class GraphicsLibraryBinding {
 public:
  GraphicsLibraryBinding(std::unique_ptr<Library> module, std::unique_ptr<GraphicsLibrary> table);
  ~GraphicsLibraryBinding();  // no library is active afterwards, if this one was

  const GraphicsLibrary& operations() const { return *table_; }

 private:
  std::unique_ptr<Library> module_;
  std::unique_ptr<GraphicsLibrary> table_;
};

// Null, with a line in the log, when the library is missing or is none: the engine then draws with its own routines.
std::unique_ptr<GraphicsLibraryBinding> LoadGraphicsLibrary(System& system, const std::string& name = "pixelops");

// The library that all surfaces draw with; null: none. Set before the first picture is drawn.
void SetActiveGraphicsLibrary(const GraphicsLibrary* library);
const GraphicsLibrary* activeGraphicsLibrary();

}  // namespace vn
