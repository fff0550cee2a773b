/*
 * Holds the library's entry points: GetLibrary makes a table and lets each add... function enter
 * its operations, while the two config functions pass copy kernels on to setCopyKernels.
 */
#include "display/images/pixelops.h"

#include <new>

#include "pixelops/operations.h"
#include "pixelops/rows.h"

int pixelopsConfig(vn::CopyKernelRecord kernels) { return vn::setCopyKernels(kernels); }

// A null record changes nothing and returns 1.
int pixelopsConfig2(const vn::CopyKernelRecord* kernels) { return kernels ? vn::setCopyKernels(*kernels) : 1; }

// Each call allocates a new table and keeps no pointer to it, so it belongs to the caller; null
// when memory runs out.
vn::GraphicsLibrary* GetLibrary() {
  auto* const library = new (std::nothrow) vn::GraphicsLibrary;
  if (!library) return nullptr;
  vn::addFills(*library);
  vn::addCopies(*library);
  vn::addStretches(*library);
  vn::addAffine(*library);
  vn::addBlur(*library);
  vn::addChanges(*library);
  vn::addTransitions(*library);
  vn::addBlendRows(library->rows);
  vn::addSampledRows(library->rows);
  vn::addTransitionRows(library->rows);
  vn::addPlaneRows(library->rows);
  return library;
}
