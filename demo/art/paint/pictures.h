// Every picture of the game, each painted by one function.
#pragma once

#include "canvas.h"

namespace vn::demo {

constexpr int kWidth = 1280, kHeight = 720;
constexpr int kFigureWidth = 560, kFigureHeight = 700;

// The platform by the sea (platform.cpp).
Canvas platformInRain();
Canvas platformAtNight();  // the rain is over
Canvas platformAtDawn();
Canvas platformLongAgo();
Canvas title();

// The line along the coast, and the sea at night (coast.cpp).
Canvas trainInRain();
Canvas trainAtDawn();
Canvas seaFire();

// Inside (rooms.cpp).
Canvas carriage();
Canvas waitingRoom();
Canvas waitingRoomWithAll();  // the tenth umbrella is back

Canvas endReturned();
Canvas endLent();

// What stands around the text, and how one picture gives way to the next (windows.cpp).
Canvas messageWindow();
Canvas namePlate();
Canvas choices();
Canvas rainRule();
Canvas doorRule();
Canvas seaRule();

// The people (figures.cpp).
Canvas nagiSmiling();
Canvas nagiLaughing();
Canvas nagiSurprised();
Canvas nagiQuiet();
Canvas masterSmiling();
Canvas masterCalm();
Canvas masterQuiet();
Canvas masterWithoutGlasses();
Canvas masterSurprised();

}  // namespace vn::demo
