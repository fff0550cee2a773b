// The row operations as the rectangle operations use them.
#pragma once

#include "pixelops/pixelops.h"

namespace vn {

extern const RowOperations rowOperations;

void addBlendRows(RowOperations& rows);       // 27 to 43, 76 to 80, 105 to 136, 171 to 234
void addSampledRows(RowOperations& rows);     // 44 to 75, 81 to 92, 137 to 145
void addTransitionRows(RowOperations& rows);  // 93 to 104
void addPlaneRows(RowOperations& rows);       // 146 to 170

}  // namespace vn
