// What the processor says of itself, for the start-up log and the system report.
#pragma once

#include <cstdint>

namespace vn {

class System;

struct ProcessorInfo {
  char vendor[13];
  char brand[49];
  char name[50];
  float clockMhz;  // 0 until measured
  uint32_t level1InstructionKb;
  uint32_t traceCacheOps;  // thousands
  uint32_t level1DataKb, level2Kb, level3Kb;
  uint8_t type, family, model, stepping;  // without their extended parts
  uint8_t fpu, timeStampCounter, cmov;
  uint8_t mmx;  // chooses the pixel rule of operations that have two; settings may clear it
  uint8_t extendedMmx, sse, sse2, sse3;
  uint8_t amdMmx, amd3dNow, amd3dNowExtended, hyperThreading, ia64, longMode;
  uint8_t identified, clockMeasured, hasBrand;
};

// Fills the record; a second call leaves it as it is, with whatever the settings have cleared.
void IdentifyCpu(System& system, ProcessorInfo& info);
// Measures for half a second at the first call. 0 without a time-stamp counter.
float MeasureCpuClockMhz(System& system, ProcessorInfo& info);

}  // namespace vn
