/*
 * Holds the table of spoken lines, each tying a name to a speaker and to the syllables to be said,
 * and hands it out as a read-only view. Nothing is computed here: main.cpp turns each entry into
 * one piece of work, which passes speaker and syllables to speak and saves the result under the
 * entry's name.
 */
#include "voices.h"

namespace vn::demo {

namespace {

// The name becomes the file, so "NAGI_01" ends up as VOICE/NAGI_01.OGG, and it is also the word
// that picks this line on the command line. It must be unique, or two threads could write the same
// file. The order of the entries only sets the order in which work is handed out, so numbers may
// stand out of sequence. Syllables and marks are separated by spaces, and a syllabic "n" stands
// alone.
constexpr VoiceItem kAll[] = {
    {"NAGI_01", &kGirl, "a !"},
    {"NAGI_02", &kGirl, "ka sa . so no ka sa mi se te !"},
    {"NAGI_03", &kGirl, "o ji i cha - n . na na ba n !"},
    {"NAGI_04", &kGirl, "ni ba n wa ne . ke ko n shi ki"},
    {"NAGI_05", &kGirl, "kyu ba n wa . ki te !"},
    {"NAGI_06", &kGirl, "na na ba n da ke . sa n ju ne n"},
    {"NAGI_07", &kGirl, "da ka ra . o ji i cha n . ma i ba n"},
    {"NAGI_08", &kGirl, "ne - . do n na hi to ?"},
    {"NAGI_09", &kGirl, "he n na no !"},
    {"NAGI_10", &kGirl, "wa - -"},
    {"NAGI_11", &kGirl, "mi te ru yo . i i se ki de"},
    {"NAGI_12", &kGirl, "o ji i cha n ne . ta bu n"},
    {"NAGI_13", &kGirl, "ge n ki na hi to wa . ku ru mo n"},
    {"NAGI_14", &kGirl, "da ka ra . ko n do wa"},
    {"NAGI_15", &kGirl, "a me ja na ku te mo . i i ka ra !"},
    {"NAGI_16", &kGirl, "so no ba n . se n da i sa n wa ?"},
    {"NAGI_17", &kGirl, "ha na yo me sa n ga ne . na ga gu tsu"},
    {"NAGI_18", &kGirl, "a me . to ku ni . ya n de ta n da yo !"},
    {"NAGI_19", &kGirl, "a ya ma ri ni . ki ta no"},
    {"NAGI_20", &kGirl, "u u n . hi to ri de . ho ne wo !"},
    {"NAGI_21", &kGirl, "i pi ki wa . ma da . i ru yo"},
    {"NAGI_22", &kGirl, "zu bu nu re . da ta no !"},
    {"NAGI_23", &kGirl, "da ka ra . i tsu mo . o ji i cha n ga"},
    {"NAGI_24", &kGirl, "ma ta ne - !"},
    {"MASTER_01", &kOldMan, "ka shi ga sa . de su yo"},
    {"MASTER_02", &kOldMan, "i tsu de mo . i i"},
    {"MASTER_03", &kOldMan, "ko ra . na gi !"},
    {"MASTER_04", &kOldMan, "yo ku . fu ru ba n"},
    {"MASTER_05", &kOldMan, "wa ka i hi to . hi to ri"},
    {"MASTER_06", &kOldMan, "ki no ki i ta . ko to wa"},
    {"MASTER_07", &kOldMan, "i tsu de mo i i . a ka ri wa"},
    {"MASTER_08", &kOldMan, "o ka a sa n wa . . ge n ki ?"},
    {"MASTER_09", &kOldMan, "so - de su ka"},
    {"MASTER_10", &kOldMan, "sa n ju - ne n . mo"},
    {"MASTER_11", &kOldMan, "so - de su ka . so - de su ka"},
    {"MASTER_12", &kOldMan, "yo ka ta"},
    {"MASTER_13", &kOldMan, "i i ya . i i ka sa wa"},
    {"MASTER_14", &kOldMan, "de wa . sho - to - de su"},
    {"MASTER_15", &kOldMan, "o ne ga i . i i de su ka ?"},
    {"MASTER_16", &kOldMan, "ya ko - chu - da"},
    {"MASTER_17", &kOldMan, "a ka ri wo . tsu ke te"},
    {"MASTER_18", &kOldMan, "ko re wa . ma da"},
    {"MASTER_19", &kOldMan, "hi za ga . yo ku na ta ra"},
    {"MASTER_21", &kOldMan, "e e . ma te i ta hi to ga"},
    {"MASTER_20", &kOldMan, "a ka ri wa . tsu ke te"},
    {"MASTER_22", &kOldMan, "i chi ba n wa . se n da i no"},
    {"MASTER_23", &kOldMan, "ko no . na ga i su ni"},
    {"MASTER_24", &kOldMan, "shi ro i . ri bo n wo"},
    {"MASTER_25", &kOldMan, "ka sa wa . i po n"},
    {"MASTER_26", &kOldMan, "yo ku . to ri chi ga e"},
    {"MASTER_27", &kOldMan, "sa a . do re mo"},
    {"MASTER_28", &kOldMan, "ro ku ba n wa . tsu ri bi to ni"},
    {"MASTER_29", &kOldMan, "ha chi ba n wa . sa ba ku ma de"},
    {"MASTER_30", &kOldMan, "a me no . ha na shi wo"},
    {"MASTER_31", &kOldMan, "o to do ke mo no wo"},
    {"MASTER_33", &kOldMan, "to na ri ni . o na ma e wo"},
    {"MASTER_34", &kOldMan, "n - . sa n"},
    {"MASTER_32", &kOldMan, "ko re wa . ma da . da re ni mo"},
};

}  // namespace

// The view points into a table that lives as long as the program, so callers may keep it, and the
// pointers in copied entries stay good on other threads. A new entry in the table needs no change
// here.
std::span<const VoiceItem> voices() { return kAll; }

}  // namespace vn::demo
