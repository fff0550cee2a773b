/*
 * Questions the processor through CPUID and turns the answers into a record of vendor, cache
 * sizes, feature flags and a readable name. IdentifyCpu collects the raw registers, splits the
 * signature, then works out the cache sizes and after them the name, because the name table tests
 * those sizes and some of the flags. The table is searched in order, and names that it does not
 * cover are computed from further id numbers. MeasureCpuClockMhz works on the same record and
 * relies on the time-stamp flag found there, so identification has to come first. Both leave a
 * mark in the record, so a repeated call does not do the work again.
 */
#include "framework/processor_info.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/system.h"
#include "platform/threads.h"

namespace vn {

namespace {

// The raw answers are collected once in IdentifyCpu, so that cache reading and naming work from
// the same registers. The extended fields are numbered by the last digit of their leaf: extended5
// holds leaf 0x80000005.
struct Leaves {
  CpuRegisters one, two, extended1, extended5, extended6, extended7;
  // The highest leaf numbers that the processor answers to. While highestExtended is 0, the
  // extended leaves count as absent.
  uint32_t highest = 0, highestExtended = 0;
};

// Holds references, not copies, so it must not outlive the record and the leaves it was built
// from. It sees the record as it stands when a test runs: asked before readCaches, level2() would
// still give 0 and the table would pick other rows.
struct Facts {
  const ProcessorInfo& info;
  const Leaves& leaves;
  // The low byte of EBX in leaf 1. Table rows use it to tell apart processors that share family
  // and model.
  uint8_t brandIndex() const { return leaves.one.b & 0xFF; }
  // Bit 2 of EDX in the power management leaf reports voltage control, which the table takes as
  // the sign of a mobile part.
  bool mobile() const { return leaves.extended7.d >> 2 & 1; }
  // Bit 19 of EDX in leaf 0x80000001 is AMD's multiprocessor flag. It separates the MP rows from
  // the XP rows of the same model.
  bool multi() const { return leaves.extended1.d >> 19 & 1; }
  uint32_t level2() const { return info.level2Kb; }
  // Family or model that the four bits of the old signature can't tell.
  bool modern() const { return (leaves.one.a >> 20 & 0xFF) != 0 || (leaves.one.a >> 16 & 0xF) != 0; }
};

// The first row that fits names the processor: vendor, family, models from and to, and what else must hold.
struct Name {
  // Compared in full with the twelve vendor characters. A vendor also needs an entry in kPrefixes,
  // or its rows are never reached.
  std::string_view vendor;
  // Both ends of the model range belong to it. Family and model are the four-bit values without
  // their extended parts, so a newer processor can fall into an old range unless a row that tests
  // modern() stands before it.
  int family, from, to;
  // Null when vendor, family and model are enough. Otherwise the row fits only if this returns
  // true, so a narrow row must stand before the broader ones of the same model. With extended
  // family 1, for example, modern() is true as well, which is why the McKinley row precedes the
  // general modern row of family 15.
  bool (*when)(const Facts&);
  // Follows the vendor's prefix. An empty text is a valid match too and leaves the prefix alone as
  // the name.
  const char* text;
};

// The largest model number that four bits can hold. It is not a wildcard by itself: a row takes in
// a whole family by running from 0 to kAny.
constexpr int kAny = 15;
// Each is exactly twelve characters long. Trailing spaces count, since the processor reports them
// and the comparison is exact.
constexpr std::string_view kIntel = "GenuineIntel", kAmd = "AuthenticAMD", kUmc = "UMC UMC UMC ",
                           kCyrix = "CyrixInstead", kNexGen = "NexGenDriven", kCentaur = "CentaurHauls",
                           kRise = "RiseRiseRise", kSis = "SiS SiS SiS ", kNsc = "Geode by NSC";

// Doubles as the list of known vendors: composeName answers "Unknown" for one that is not here.
// The prefixes end in a space because the name is joined on directly.
constexpr struct {
  std::string_view vendor;
  const char* prefix;
} kPrefixes[] = {{kIntel, "Intel "},     {kAmd, "AMD "},   {kUmc, "UMC "}, {kCyrix, "Cyrix "}, {kNexGen, "NexGen "},
                 {kCentaur, "Centaur "}, {kRise, "Rise "}, {kSis, "SiS "}, {kNsc, "NSC "}};

// clang-format off
constexpr Name kNames[] = {
    {kIntel, 3, 0, 0, [](const Facts& f) { return f.info.type == 0; }, "386DX"},
    {kIntel, 3, 0, 0, [](const Facts& f) { return f.info.type == 2; }, "386SX/CX/EX"},
    {kIntel, 3, 4, 4, [](const Facts& f) { return f.info.type == 0; }, "RapidCAD coprocessor"},
    {kIntel, 3, 0, kAny, nullptr, ""},
    {kIntel, 4, 0, 1, nullptr, "486DX"},
    {kIntel, 4, 2, 2, nullptr, "486SX"},
    {kIntel, 4, 3, 3, nullptr, "486DX2"},
    {kIntel, 4, 4, 4, nullptr, "486SL"},
    {kIntel, 4, 5, 5, nullptr, "SX2"},
    {kIntel, 4, 7, 7, nullptr, "LightbackEnhanced DX2"},
    {kIntel, 4, 8, 8, nullptr, "DX4"},
    {kIntel, 4, 9, 9, nullptr, "486DX4(WB)"},
    {kIntel, 4, 0, kAny, nullptr, "486 Family(Unknown)"},
    {kIntel, 5, 0, 0, nullptr, "Pentium"},
    {kIntel, 5, 1, 2, [](const Facts& f) { return f.info.type == 1; }, "Pentium ODP"},
    {kIntel, 5, 1, 3, nullptr, "Pentium"},
    {kIntel, 5, 4, 4, [](const Facts& f) { return f.info.type == 1; }, "Pentium MMX ODP"},
    {kIntel, 5, 4, 4, nullptr, "Pentium with MMX(P55C)"},
    {kIntel, 5, 5, 5, nullptr, "Pentium(DX4 ODP)"},
    {kIntel, 5, 6, 6, nullptr, "Pentium(P5 ODP)"},
    {kIntel, 5, 7, 7, nullptr, "Mobile Pentium(P54C)"},
    {kIntel, 5, 8, 8, nullptr, "Mobile Pentium MMX(low voltage P55)"},
    {kIntel, 5, 0, kAny, nullptr, "Pentium Family(Unknown)"},
    {kIntel, 6, 0, kAny, [](const Facts& f) { return f.modern(); }, "P6 Family(Unknown)"},
    {kIntel, 6, 0, 0, nullptr, "Pentium Pro(A-step sample)"},
    {kIntel, 6, 1, 1, nullptr, "Pentium Pro"},
    {kIntel, 6, 3, 3, [](const Facts& f) { return f.info.type == 1; }, "Pentium MMX ODP"},
    {kIntel, 6, 3, 3, nullptr, "Pentium II(Klamath)"},
    {kIntel, 6, 4, 4, nullptr, "ODP"},
    {kIntel, 6, 5, 5, [](const Facts& f) { return f.level2() == 0; }, "Celeron(Convington)"},
    {kIntel, 6, 5, 5, [](const Facts& f) { return f.level2() > 512; }, "Pentium II Xeon(Deschutes)"},
    {kIntel, 6, 5, 5, [](const Facts& f) { return f.level2() == 512 && f.info.type == 1; }, "Pentium II OverDrive"},
    {kIntel, 6, 5, 5, [](const Facts& f) { return f.level2() == 512; }, "Pentium II(Deschutes)"},
    {kIntel, 6, 5, 5, nullptr, "Celeron(Convinton)"},
    {kIntel, 6, 6, 6, [](const Facts& f) { return (f.info.stepping == 10 || f.info.stepping == 13) && f.level2() == 256; }, "Mobile Pentium II(Dixon)"},
    {kIntel, 6, 6, 6, [](const Facts& f) { return (f.info.stepping == 10 || f.info.stepping == 13) && f.level2() == 128; }, "Mobile Celeron(Dixon-128K)"},
    {kIntel, 6, 6, 6, nullptr, "Celeron(Mendocino)"},
    {kIntel, 6, 7, 7, [](const Facts& f) { return f.brandIndex() == 3; }, "Pentium III Xeon(Tanner)"},
    {kIntel, 6, 7, 7, nullptr, "Pentium III(Katmai)"},
    {kIntel, 6, 8, 8, [](const Facts& f) { return f.brandIndex() == 3; }, "Pentium III Xeon(Cascades)"},
    {kIntel, 6, 8, 8, [](const Facts& f) { return f.level2() == 256; }, "Pentium III(Coppermine)"},
    {kIntel, 6, 8, 8, nullptr, "Celeron(Coppermine-128K)"},
    {kIntel, 6, 9, 9, [](const Facts& f) { return f.level2() == 1024; }, "Mobile Pentium M(Banias)"},
    {kIntel, 6, 9, 9, nullptr, "Mobile Celeron(Banias)"},
    {kIntel, 6, 10, 10, nullptr, "Pentium III Xeon(Cascades)"},
    {kIntel, 6, 11, 11, [](const Facts& f) { return f.brandIndex() == 6; }, "Mobile Pentium III-M(Tualatin)"},
    {kIntel, 6, 11, 11, [](const Facts& f) { return f.brandIndex() == 7; }, "Mobile Celeron(Tualatin)"},
    {kIntel, 6, 11, 11, [](const Facts& f) { return f.level2() == 512; }, "Pentium III-S(Tualatin)"},
    {kIntel, 6, 11, 11, [](const Facts& f) { return f.brandIndex() == 4; }, "Pentium III(Tualatin)"},
    {kIntel, 6, 11, 11, nullptr, "Celeron(Tualatin)"},
    {kIntel, 6, 12, 12, nullptr, "Mobile Pentium M(Dothan)"},
    {kIntel, 6, 0, kAny, nullptr, "P6 Family(Unknown)"},
    {kIntel, 7, 0, kAny, nullptr, "Itanium(Merced)"},
    {kIntel, 15, 0, kAny, [](const Facts& f) { return (f.leaves.one.a >> 20 & 0xFF) == 1; }, "Itanium 2(McKinley)"},
    {kIntel, 15, 0, kAny, [](const Facts& f) { return f.modern(); }, "Pentium 4 Family(Unknown)"},
    {kIntel, 15, 0, 1, [](const Facts& f) { return f.brandIndex() == 12; }, "Xeon MP(Foster MP)"},
    {kIntel, 15, 0, 1, [](const Facts& f) { return f.brandIndex() == 14; }, "Xeon(Foster)"},
    {kIntel, 15, 0, 1, [](const Facts& f) { return f.level2() == 512; }, "Pentium 4(Willamette)"},
    {kIntel, 15, 0, 1, nullptr, "Celeron(Willamette-128K)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 12; }, "Xeon MP(Gallatin)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 11 && f.info.level3Kb > 0; }, "Xeon(Gallatin)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 11; }, "Xeon(Prestonia)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 9 && f.info.level3Kb > 0; }, "Pentium 4 Extreme Edition(Gallatin)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 9 && f.info.hyperThreading; }, "Pentium 4 HT(Northwood)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 9; }, "Pentium 4(Northwood)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 14 && f.info.hyperThreading; }, "Mobile Pentium 4 HT(Northwood)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 14; }, "Mobile Pentium 4-M(Northwood)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.level2() == 256; }, "Mobile Celeron(Northwood-256K)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 15 && f.level2() == 512; }, "Mobile Pentium 4-M ES(Northwood)"},
    {kIntel, 15, 2, 2, [](const Facts& f) { return f.brandIndex() == 15; }, "Mobile Celeron(Northwood-128K)"},
    {kIntel, 15, 2, 2, nullptr, "Celeron(Northwood-128K)"},
    {kIntel, 15, 3, 3, nullptr, "Pentium 4 HT(Prescott)"},
    {kIntel, 15, 0, kAny, nullptr, "Pentium 4 Family(Unknown)"},
    {kAmd, 4, 3, 3, nullptr, "486DX2/DX4 (2xWT)"},
    {kAmd, 4, 7, 7, nullptr, "486DX2/DX2 (2xWB)"},
    {kAmd, 4, 8, 8, nullptr, "486DX4/5x86 (3xWT)"},
    {kAmd, 4, 9, 9, nullptr, "486DX4 SV8B (3xWB)"},
    {kAmd, 4, 14, 14, nullptr, "5x86 (4xWT)"},
    {kAmd, 4, 15, 15, nullptr, "5x86 (4xWB)"},
    {kAmd, 4, 0, kAny, nullptr, "486 Family(Unknown)"},
    {kAmd, 5, 0, 3, nullptr, "K5"},
    {kAmd, 5, 6, 7, nullptr, "K6"},
    {kAmd, 5, 8, 8, nullptr, "K6-2(Chompers)"},
    {kAmd, 5, 9, 9, nullptr, "K6-III(Sharptooth)"},
    {kAmd, 5, 13, 13, nullptr, "K6 Family(Unknown)"},
    {kAmd, 5, 0, kAny, nullptr, "K5/K6 Family(Unknown)"},
    {kAmd, 6, 1, 1, nullptr, "Athlon(K7)"},
    {kAmd, 6, 2, 2, nullptr, "Athlon(K75)"},
    {kAmd, 6, 3, 3, nullptr, "Duron(Spitfire)"},
    {kAmd, 6, 4, 4, nullptr, "Athlon(ThunderBird)"},
    {kAmd, 6, 6, 6, [](const Facts& f) { return f.mobile() && f.level2() >= 256; }, "Mobile Athlon 4(Palomino)"},
    {kAmd, 6, 6, 6, [](const Facts& f) { return f.mobile(); }, "Mobile Duron(Palomino)"},
    {kAmd, 6, 6, 6, [](const Facts& f) { return f.level2() < 256; }, "Duron(Palomino)"},
    {kAmd, 6, 6, 6, [](const Facts& f) { return f.multi() && f.info.stepping <= 2; }, "Athlon XP/MP(Palomino)"},
    {kAmd, 6, 6, 6, [](const Facts& f) { return f.multi(); }, "Athlon MP(Palomino)"},
    {kAmd, 6, 6, 6, nullptr, "Athlon XP(Palomino)"},
    {kAmd, 6, 7, 7, [](const Facts& f) { return f.mobile(); }, "Mobile Duron(Morgan)"},
    {kAmd, 6, 7, 7, nullptr, "Duron(Morgan)"},
    {kAmd, 6, 8, 8, [](const Facts& f) { return f.level2() < 256; }, "Duron(Applebred)"},
    {kAmd, 6, 8, 8, [](const Facts& f) { return f.mobile(); }, "Mobile Athlon XP-M(Thoroughbred)"},
    {kAmd, 6, 8, 8, [](const Facts& f) { return f.multi(); }, "Athlon MP(Thoroughbred)"},
    {kAmd, 6, 8, 8, nullptr, "Athlon XP(Thoroughbred)"},
    {kAmd, 6, 10, 10, [](const Facts& f) { return f.level2() < 512; }, "Athlon XP(Thorton)"},
    {kAmd, 6, 10, 10, [](const Facts& f) { return f.mobile(); }, "Mobile Athlon XP-M(Barton)"},
    {kAmd, 6, 10, 10, [](const Facts& f) { return f.multi(); }, "Athlon MP(Barton)"},
    {kAmd, 6, 10, 10, nullptr, "Athlon XP(Barton)"},
    {kAmd, 6, 0, kAny, nullptr, "Athlon Family(Unknown)"},
    {kAmd, 15, 0, kAny, [](const Facts& f) { return f.modern(); }, "Hammer(Unknown)"},
    {kAmd, 15, 0, kAny, [](const Facts& f) { return !f.info.longMode; }, "Athlon XP(Paris)"},
    {kUmc, 4, 1, 1, nullptr, "U5D (486DX)"},
    {kUmc, 4, 2, 2, nullptr, "U5S (486SX)"},
    {kUmc, 4, 0, kAny, nullptr, "486 Family(Unknown)"},
    {kCyrix, 4, 4, 4, nullptr, "MediaGX/GXm/GXi"},
    {kCyrix, 4, 9, 9, nullptr, "5x86"},
    {kCyrix, 4, 0, kAny, nullptr, "5x86 Family(Unknown)"},
    {kCyrix, 5, 0, 0, nullptr, "6x86 / 6x86L"},
    {kCyrix, 5, 2, 2, nullptr, "6x86 / 6x86L"},
    {kCyrix, 5, 4, 4, nullptr, "MediaGX-MMX"},
    {kCyrix, 5, 0, kAny, nullptr, "6x86 Family(Unknown)"},
    {kCyrix, 6, 0, 0, nullptr, "6x86MX / M-II"},
    {kCyrix, 6, 5, 5, nullptr, "VIA Cyrix III(Joshua)"},
    {kCyrix, 6, 0, kAny, nullptr, "6x86MX / M-II Family(Unknown)"},
    {kNexGen, 5, 0, kAny, nullptr, "Nx586"},
    {kNexGen, 6, 0, kAny, nullptr, "Nx686"},
    {kCentaur, 5, 4, 4, nullptr, "WinChip C6"},
    {kCentaur, 5, 8, 8, [](const Facts& f) { return f.info.stepping >= 10; }, "WinChip 2B"},
    {kCentaur, 5, 8, 8, [](const Facts& f) { return f.info.stepping >= 7; }, "WinChip 2A"},
    {kCentaur, 5, 8, 8, nullptr, "WinChip 2"},
    {kCentaur, 5, 9, 9, nullptr, "WinChip 3"},
    {kCentaur, 5, 0, kAny, nullptr, "IDT C6 Family(Unknown)"},
    {kCentaur, 6, 6, 6, nullptr, "VIA Cyrix III(Samuel)"},
    {kCentaur, 6, 7, 7, [](const Facts& f) { return f.info.stepping < 8; }, "VIA C3(Samuel2)"},
    {kCentaur, 6, 7, 7, nullptr, "VIA C3(Ezra)"},
    {kCentaur, 6, 8, 8, nullptr, "VIA C3(Ezra-T)"},
    {kCentaur, 6, 9, 9, nullptr, "VIA C3(Nehemiah)"},
    {kCentaur, 6, 0, kAny, nullptr, "VIA C3 Family(Unknown)"},
    {kRise, 5, 0, 0, nullptr, "mP6(iDragon)"},
    {kRise, 5, 2, 2, nullptr, "mP6(iDragon)"},
    {kRise, 5, 8, 9, nullptr, "mP6(iDragon II)"},
    {kRise, 5, 0, kAny, nullptr, "mP6 Family(Unknown)"},
    {kSis, 5, 0, kAny, nullptr, "55x"},
    {kNsc, 4, 4, 4, nullptr, "Geode GXM/GXLV/GX1"},
    {kNsc, 4, 0, kAny, nullptr, "Geode CPU(Unknown)"},
};
// clang-format on

// The 64-bit processors of that family: the model number lies in the brand id.
std::string hammerName(const Facts& facts) {
  // The low twelve bits split into a four-bit kind and an eight-bit number. For 0x10A the kind is
  // 1 and n is 10, which gives 10 + 22 = 32 and so "Athlon 64 3200+".
  const uint32_t id = facts.leaves.extended1.b & 0xFFF, kind = id >> 8, n = id & 0xFF;
  const auto number = [](uint32_t value) { return std::to_string(value); };
  std::string name;
  switch (kind) {
    case 0:
      name = "Engineering Sample " + number(n);
      break;
    case 1:
      name = "Athlon 64 " + number(n + 22) + "00+";
      break;
    case 2:
      name = "Mobile Athlon 64 " + number(n + 22) + "00+";
      break;
    case 3:
      // The leading digit is fixed text and the sum supplies the other digits. With n = 1 it is 2
      // * 1 + 38 = 40, hence "Opteron UP 140"; the next two kinds work alike.
      name = "Opteron UP 1" + number(2 * n + 38);
      break;
    case 4:
      name = "Opteron DP 2" + number(2 * n + 38);
      break;
    case 5:
      name = "Opteron MP 8" + number(2 * n + 38);
      break;
    case 9:
      name = "Athlon 64 FX-" + number(n + 24);
      break;
    default:
      name = "Hammer";
      break;
  }
  // The core name goes on after the number for the default kind too. Models 0 to 3 and model 5
  // have names; model 4 and those above 5 end in "(Unknown)".
  return name + (facts.info.model < 4 ? "(ClawHammer)" : facts.info.model == 5 ? "(SledgeHammer)" : "(Unknown)");
}

std::string transmetaName(System& system, uint32_t level2) {
  // This vendor has a leaf range of its own, whose first leaf reports the highest one in it.
  // Without leaf 0x80860001 there is no id to decide by.
  if (system.cpu(0x80860000, 0).a < 0x80860001) return "Unknown Family";
  const uint32_t id = system.cpu(0x80860001, 0).b;
  const bool small = level2 == 256;
  // The upper half of the id selects the case and the byte at bits 8 to 15 can refine it. An id of
  // 0x01030000 gives 0x103 with that byte 0, and so takes the first return of that case.
  switch (id >> 16) {
    case 0x101:
      return "Crusoe TM3200";
    case 0x102:
      return "Crusoe TM5400";
    case 0x103:
      if ((id >> 8 & 0xFF) == 0) return small ? "Crusoe TM5500" : "Crusoe TM5800";
      return small ? "Crusoe TM5400" : "Crusoe TM5600";
    case 0x104:
      return small ? "Crusoe TM5500" : level2 == 512 ? "Crusoe TM5800" : "";
    case 0x105:
      return small ? "Crusoe TM5500" : "Crusoe TM5800";
    default:
      return level2 == 1024 ? "Efficeon (Astro, TM8000)" : "Unknown Family";
  }
}

std::string composeName(System& system, const Facts& facts) {
  const ProcessorInfo& info = facts.info;
  const std::string_view vendor = info.vendor;
  // Handled before the prefix list, because this vendor has no entry there and its names come from
  // its own leaves.
  if (vendor == "GenuineTMx86") return "Transmeta " + transmetaName(system, info.level2Kb);
  for (const auto& [known, prefix] : kPrefixes) {
    if (vendor != known) continue;
    // Scans from the top and returns at the first fit. An AMD processor of family 6, model 8, with
    // 256 KB of level 2 cache, not mobile but with the multiprocessor flag, passes over the
    // Applebred and mobile rows and becomes "AMD Athlon MP(Thoroughbred)".
    for (const Name& name : kNames)
      if (name.vendor == vendor && name.family == info.family && info.model >= name.from && info.model <= name.to &&
          (!name.when || name.when(facts)))
        return std::string(prefix) + name.text;
    // Reached when the vendor is known but no row fits. For AMD family 15 that means a processor
    // with long mode and no extended family or model, since the two rows of that family catch the
    // others.
    return prefix + (vendor == kAmd && info.family == 15 ? hammerName(facts) : "Unknown Family");
  }
  return "Unknown";
}

// What one descriptor byte of leaf 2 says: the cache and its size.
struct Descriptor {
  // A pointer to member, so that one loop can fill whichever field a row names.
  uint32_t ProcessorInfo::*cache;
  uint32_t size;
  // One character for each code that means this size. Every code needs its own \x, and a zero byte
  // cannot be listed, as it would end the string.
  std::string_view codes;
};
// No code occurs in two rows, so the order of rows does not matter. Sizes are in KB, except for
// the trace cache, which counts thousands of operations.
constexpr Descriptor kDescriptors[] = {
    {&ProcessorInfo::level1InstructionKb, 8, "\x06"},
    {&ProcessorInfo::level1InstructionKb, 16, "\x08\x15\x77"},
    {&ProcessorInfo::level1InstructionKb, 32, "\x30"},
    {&ProcessorInfo::level1DataKb, 8, "\x0A\x66"},
    {&ProcessorInfo::level1DataKb, 16, "\x0C\x10\x67"},
    {&ProcessorInfo::level1DataKb, 32, "\x2C\x68"},
    {&ProcessorInfo::level2Kb, 96, "\x1A"},
    {&ProcessorInfo::level2Kb, 128, "\x39\x3B\x41\x79\x81"},
    {&ProcessorInfo::level2Kb, 256, "\x3C\x42\x7A\x7E\x82"},
    {&ProcessorInfo::level2Kb, 512, "\x43\x7B\x83\x86"},
    {&ProcessorInfo::level2Kb, 1024, "\x44\x7C\x84\x87"},
    {&ProcessorInfo::level2Kb, 2048, "\x45\x85"},
    {&ProcessorInfo::level3Kb, 512, "\x22"},
    {&ProcessorInfo::level3Kb, 1024, "\x23"},
    {&ProcessorInfo::level3Kb, 2048, "\x25\x88"},
    {&ProcessorInfo::level3Kb, 4096, "\x29\x89"},
    {&ProcessorInfo::level3Kb, 8192, "\x8A"},
    {&ProcessorInfo::level3Kb, 3072, "\x8D"},
    {&ProcessorInfo::traceCacheOps, 12, "\x70"},
    {&ProcessorInfo::traceCacheOps, 16, "\x71"},
    {&ProcessorInfo::traceCacheOps, 32, "\x72"},
};

// Fills in only the caches whose codes turn up; the other fields keep the 0 from the wiped record.
// If two codes name the same cache, the later byte wins.
void readDescriptors(const CpuRegisters& leaf, ProcessorInfo& info) {
  char bytes[16];
  std::memcpy(bytes, &leaf, sizeof bytes);
  // Starts at 1 because the lowest byte of EAX is a count, not a descriptor.
  for (int i = 1; i < 16; ++i) {
    // Code 0x40 reports a missing cache: level 3 in family 15, level 2 elsewhere. It has no row in
    // the table, so it is handled here.
    if (bytes[i] == 0x40) (info.family == 15 ? info.level3Kb : info.level2Kb) = 0;
    // A zero byte is an empty slot and is skipped. A byte of 0x43, for instance, is found in the
    // row that sets level2Kb to 512.
    for (const Descriptor& known : kDescriptors)
      if (bytes[i] && known.codes.find(bytes[i]) != std::string_view::npos) info.*known.cache = known.size;
  }
}

// Later processors list their caches one by one, under one leaf or the other by vendor.
void readCacheList(System& system, uint32_t leaf, ProcessorInfo& info) {
  // The index goes in as the subleaf. A type of 0 normally ends the list; the bound of 16 ends the
  // loop should that never come.
  for (uint32_t i = 0; i < 16; ++i) {
    const CpuRegisters cache = system.cpu(leaf, i);
    const uint32_t type = cache.a & 0x1F, level = cache.a >> 5 & 7;
    if (type == 0) return;
    // Ways, partitions, line size and sets are each stored minus 1, hence the additions. Fields of
    // 7, 0, 63 and 63 give 8 * 1 * 64 * 64 = 32768 bytes, or 32 KB. The first factor is widened so
    // that the whole product is worked out in 64 bits.
    const uint64_t bytes = uint64_t{(cache.b >> 22) + 1} * ((cache.b >> 12 & 0x3FF) + 1) * ((cache.b & 0xFFF) + 1) *
                           (uint64_t{cache.c} + 1);
    const auto size = static_cast<uint32_t>(bytes / 1024);
    // Type 2 is an instruction cache. Any other type at level 1 is entered as data.
    if (level == 1) (type == 2 ? info.level1InstructionKb : info.level1DataKb) = size;
    if (level == 2) info.level2Kb = size;
    if (level == 3) info.level3Kb = size;
  }
}

// Needs vendor, family, model and stepping in the record already, since they choose the source of
// the sizes. The older sources are read first, and for modern processors the cache list then
// overwrites what it knows better.
void readCaches(System& system, const Leaves& leaves, ProcessorInfo& info) {
  const std::string_view vendor = info.vendor;
  const bool intel = vendor == kIntel;
  if (intel) {
    readDescriptors(leaves.two, info);
  } else if (info.family == 5) {
    // Indexed by model, which has four bits and so stays within the 16 entries. The entries after
    // the ninth are 0. Level 2 is left untouched in this branch.
    constexpr uint8_t kSizes[16] = {8, 8, 8, 8, 16, 8, 8, 8, 16};
    info.level1InstructionKb = info.level1DataKb = kSizes[info.model];
  } else {
    // The top byte of each register is the size in KB; the bytes below describe the layout of the
    // cache.
    info.level1DataKb = leaves.extended5.c >> 24;
    info.level1InstructionKb = leaves.extended5.d >> 24;
    // Normally the upper 16 bits are the size in KB: 0x02008140 gives 0x0200, or 512. The
    // conditions that follow pick out models for which that reading is not used: two Centaur
    // models keep the size in the top byte alone, and early steppings of two AMD models get a
    // fixed size.
    const uint32_t size = leaves.extended6.c;
    if (vendor == kCentaur && info.family == 6 && (info.model == 7 || info.model == 8))
      info.level2Kb = size >> 24;
    else if (vendor == kAmd && info.family == 6 && info.model == 3 && info.stepping == 0)
      info.level2Kb = 64;
    else if (vendor == kAmd && info.family == 6 && info.model == 4 && info.stepping <= 1)
      info.level2Kb = 256;
    else
      info.level2Kb = size >> 16;
  }
  if (Facts{info, leaves}.modern()) {
    // Leaf 4 may be asked for only if the processor offers it. What it lists replaces the sizes
    // from the descriptors; a level it does not list keeps them.
    if (intel && leaves.highest >= 4) readCacheList(system, 4, info);
    // Bit 22 of ECX announces the topology extensions, without which leaf 0x8000001D holds no
    // cache list even if its number is in range.
    if (!intel && leaves.highestExtended >= 0x8000001D && (leaves.extended1.c >> 22 & 1))
      readCacheList(system, 0x8000001D, info);
  }
}

// Cuts text that is too long and always ends the field with a zero. The size includes that zero
// and must be at least 1, or size - 1 would wrap around.
void put(char* field, size_t size, std::string_view text) {
  const size_t length = std::min(text.size(), size - 1);
  std::memcpy(field, text.data(), length);
  field[length] = 0;
}

}  // namespace

void IdentifyCpu(System& system, ProcessorInfo& info) {
  if (info.identified) return;
  // Wipes the whole record, a measured clock included, so it has to come before the mark is set.
  // The later steps count on the zeros: for the end of the vendor text, and for caches that nobody
  // reports.
  info = {};
  info.identified = 1;

  Leaves leaves;
  const CpuRegisters zero = system.cpu(0, 0);
  leaves.highest = zero.a;
  // The vendor text lies in EBX, EDX and ECX, in that order. Copying the registers in alphabetical
  // order would swap its last two parts.
  const uint32_t vendor[3] = {zero.b, zero.d, zero.c};
  // Twelve characters without an end; the thirteenth byte of the field is still 0 from the wipe
  // and ends them.
  std::memcpy(info.vendor, vendor, 12);
  if (leaves.highest >= 1) {
    leaves.one = system.cpu(1, 0);
    if (leaves.highest >= 2) leaves.two = system.cpu(2, 0);
    leaves.highestExtended = system.cpu(0x80000000, 0).a;
  }
  // A processor without extended leaves may answer 0x80000000 with unrelated data. An answer below
  // 0x80000000 is therefore taken to mean that there are none, and an empty set of registers
  // stands for the leaf.
  const auto extended = [&](uint32_t leaf) {
    return leaves.highestExtended >= leaf && leaves.highestExtended >= 0x80000000 ? system.cpu(leaf, 0)
                                                                                  : CpuRegisters();
  };
  leaves.extended1 = extended(0x80000001);
  leaves.extended5 = extended(0x80000005);
  leaves.extended6 = extended(0x80000006);
  leaves.extended7 = extended(0x80000007);

  // The signature packs its parts four bits at a time, with two for the type. 0x306C3 gives type
  // 0, family 6, model 12 and stepping 3; the 3 at bits 16 to 19 is the extended model, which is
  // not stored but makes modern() true.
  const uint32_t signature = leaves.one.a;
  info.type = signature >> 12 & 3;
  info.family = signature >> 8 & 15;
  info.model = signature >> 4 & 15;
  info.stepping = signature & 15;

  const auto bit = [](uint32_t word, int n) { return static_cast<uint8_t>(word >> n & 1); };
  const uint32_t d = leaves.one.d, more = leaves.extended1.d;
  // The flag alone is not enough, as it can be set on a processor with a single logical unit. Bits
  // 16 to 23 of EBX must count at least two. This and longMode are set before the name, because
  // table rows test them.
  info.hyperThreading = bit(d, 28) && (leaves.one.b >> 16 & 0xFF) >= 2;
  info.longMode = bit(more, 29);
  readCaches(system, leaves, info);

  // Three leaves of 16 bytes make 48 characters, and the last byte stays 0 to end a text that
  // fills them all.
  char brand[49] = {};
  for (uint32_t i = 0; i < 3; ++i) {
    const CpuRegisters part = leaves.highestExtended >= 0x80000004 ? system.cpu(0x80000002 + i, 0) : CpuRegisters();
    std::memcpy(brand + 16 * i, &part, 16);
  }
  if (brand[0]) {
    const std::string_view text = brand;
    // Some processors pad the text with spaces in front. If it is nothing but spaces, the search
    // finds no position, min turns that into the length, and substr yields an empty text instead
    // of throwing.
    put(info.brand, sizeof info.brand, text.substr(std::min(text.find_first_not_of(' '), text.size())));
    info.hasBrand = 1;
  }
  // Comes after the caches, hyperThreading and longMode, which the table rows read. The Facts made
  // here lasts just for this call.
  put(info.name, sizeof info.name, composeName(system, {info, leaves}));

  info.fpu = bit(d, 0);
  info.timeStampCounter = bit(d, 4);
  info.cmov = bit(d, 15);
  info.mmx = bit(d, 23);
  info.sse = bit(d, 25);
  info.sse2 = bit(d, 26);
  info.sse3 = bit(leaves.one.c, 0);
  info.amdMmx = bit(more, 22);
  // SSE brought the same additions to the MMX instructions that AMD announces with a bit of its
  // own, so either flag will do.
  info.extendedMmx = info.amdMmx | info.sse;
  info.amd3dNow = bit(more, 31);
  info.amd3dNowExtended = bit(more, 30);
  info.ia64 = bit(d, 30);
}

float MeasureCpuClockMhz(System& system, ProcessorInfo& info) {
  // A stored result of 0 is returned as well, so a processor without the counter is not tried
  // again.
  if (info.clockMeasured) return info.clockMhz;
  // Set before the counter is checked, so that the failure is remembered too.
  info.clockMeasured = 1;
  if (!info.timeStampCounter) return 0;
  // The clock is read before the processor's ticks, here and again at the end, so the small delay
  // between the two readings largely cancels out.
  const uint64_t start = counter(), ticks = system.cpuTicks();
  // Blocks the calling thread. The sleep may last longer than asked without harm, since the
  // division below uses the time that really passed.
  sleepFor(500);
  const double seconds = static_cast<double>(counter() - start) / static_cast<double>(counterFrequency());
  // Ticks per second divided by a million: 1,500,000,000 ticks in 0.5 seconds give 3000 MHz. The
  // value is stored for later calls as it is returned.
  return info.clockMhz = static_cast<float>(static_cast<double>(system.cpuTicks() - ticks) / seconds / 1e6);
}

}  // namespace vn
