// What the patterns draw between nothing and the whole picture, family by family. `progress` is 1 to 255. The other
// numbers tell the members of a family apart.
#pragma once

#include "base/random.h"
#include "effects/patterns/pattern_pieces.h"

namespace vn::patterns {

// A generator of the patterns' own, since scripts rely on the sequence that they have seeded.
SubtractiveRandom& generator();
inline uint32_t randomNumber() { return static_cast<uint32_t>(generator().next()); }

enum Edge : int32_t { kFromLeft, kFromRight, kFromTop, kFromBottom, kFromCentre };
enum Direction : int32_t { kColumns, kRows };

// --- Lines and strips (strip_patterns.cpp).

void MirrorFlip(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t);
void CosineBulge(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t);
void RowJitter(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void RowWave(PatternPieces& pieces, int32_t progress, int32_t firstAngle, int32_t anglePerRow);
void CombWipe(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t phases);
void TornEdgeWipe(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t);
void InterleavedLines(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t cell);
void SlantedSegments(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t);
void StaggeredStrips(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t strip);
void SmearWipe(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t);
void SlideInHalves(PatternPieces& pieces, int32_t progress, int32_t direction, int32_t);

// --- Shapes that grow (shape_patterns.cpp). Corners count from the top left in rows; 4 is the centre.

void GrowingSquare(PatternPieces& pieces, int32_t progress, int32_t corner, int32_t);
void GrowingDisc(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t);
void SweepingArms(PatternPieces& pieces, int32_t progress, int32_t clockwise, int32_t);

// --- Blocks that appear in their places (reveal_patterns.cpp).

void BlockScatter(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void BlockDissolve(PatternPieces& pieces, int32_t progress, int32_t edge,
                   int32_t);  // from the centre: everywhere alike
void RadialDissolve(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void SquareGrid(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t);
void SpiralDither(PatternPieces& pieces, int32_t progress, int32_t block, int32_t outward);
void RisingCells(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t);

// --- Blocks that come together from all around (gathering_patterns.cpp).

void RandomConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void RadialConverge(PatternPieces& pieces, int32_t progress, int32_t blockWidth, int32_t);
void SwirlConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void WaveConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void StretchConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t);
void JitterConverge(PatternPieces& pieces, int32_t progress, int32_t downward, int32_t);
void RotateBlocks(PatternPieces& pieces, int32_t progress, int32_t block, int32_t);
void RotateConverge(PatternPieces& pieces, int32_t progress, int32_t, int32_t);

}  // namespace vn::patterns
