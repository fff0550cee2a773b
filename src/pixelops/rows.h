// The row operations by name, as the rectangle operations use them. Whoever calls the library from outside finds them
// by number in its table, which the add... functions fill.
#pragma once

#include "display/images/pixelops.h"

namespace vn {

// How the pixels of a row are put down by a blend method: at full opacity or at any, and so that the destination's
// alpha stays ("hold"). The whole copy has no operation.
struct BlendRows {
  row::Plain *full = nullptr, *fullHold = nullptr, *scaled = nullptr, *scaledHold = nullptr;
};
const BlendRows& blendRowsOf(BlendMethod method);  // of the 32 that there are

row::Plain copyColorRow, copyAlphaRow;  // may overlap
row::Fill fillRow, fillColorRow, fillAlphaRow, lowerAlphaRow, alphaFromKeyRow;
row::Color paintRow, paintOntoAlphaRow, paintOntoAddAlphaRow;
row::Matte matteRow;
row::InPlace grayRow, toAddAlphaRow, toStraightAlphaRow;
row::MakeGamma makeGamma;
row::Gamma gammaRow, gammaAddAlphaRow;

// Of the box blur; `weighted` counts colours by their alpha.
row::ColumnSums* columnSums(bool weighted);
row::BoxAverage* boxAverage(bool weighted);

row::Fade* fadeRowOf(AlphaMode mode);
row::RuleTable makeRuleTable;
// `switching`: parts of the rule show one picture as it is.
row::Rule* ruleRowOf(AlphaMode mode, bool switching);

void addBlendRows(RowOperations& rows);       // 27 to 43, 76 to 80, 105 to 136, 171 to 234
void addSampledRows(RowOperations& rows);     // 44 to 75, 81 to 92, 137 to 145
void addTransitionRows(RowOperations& rows);  // 93 to 104
void addPlaneRows(RowOperations& rows);       // 139 to 141, 146 to 170

}  // namespace vn
