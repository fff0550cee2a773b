// Every picture of the game, each painted by one function.
#pragma once

#include <functional>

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
// What stands before the rain in these pictures, cut out of them, and the rain.
Canvas platformFront();
Canvas longAgoFront();
Canvas titleFront();
Canvas farRain();
Canvas nearRain();

// What is told in the waiting room, and its wall from near by (memories.cpp).
Canvas bridge();
Canvas flyingUmbrella();
Canvas umbrellaWall();
template <int number>
Canvas lent();  // the umbrellas 1 to 10 on it
Canvas ribbon();
Canvas slip();
Canvas photograph();
Canvas photographBack();
Canvas card();
Canvas emptyCard();
Canvas sheet();
Canvas ledger();
Canvas plainWall();

// The title's menu (tags.cpp).
Canvas tagBegin();
Canvas tagGoOn();
Canvas tagPictures();
Canvas tagSettings();
Canvas tagEnd();
// Of the other screens: back, write, texts, sound, what is on or off, and what has a measure.
Canvas tagBack();
Canvas tagWrite();
Canvas tagText();
Canvas tagSound();
Canvas checkBox();
Canvas ruler();
Canvas rulerKnob();

// The line along the coast, and the sea at night (coast.cpp).
Canvas trainInRain();
Canvas trainAtDawn();
// The same for a train that moves: an empty coast, two strips of land, and the train.
Canvas coastInRain();
Canvas hillsInRain();
Canvas landInRain();
Canvas nearTrainInRain();
Canvas coastAtDawn();
Canvas hillsAtDawn();
Canvas landAtDawn();
Canvas nearTrainAtDawn();
Canvas slantingRain();

// What moves in the rooms (rooms.cpp): panes without rain, what passes them, and what stands before that.
Canvas carriagePane();
Canvas carriageShore();
Canvas carriagePoles();
Canvas carriageRain();
Canvas carriageFront();
Canvas roomPane();
Canvas roomRain();
Canvas roomPaneFront();
Canvas roomAir();  // the wall behind the steam
Canvas steam();
Canvas fireLight();

Canvas seaFire();
// The same in motion, from the horizon down: all pictures of ten seconds that can be repeated.
constexpr int kSeaFilmTop = 300;
void filmSea(const std::function<void(const Canvas&)>& add);

// Inside (rooms.cpp).
Canvas carriage();
Canvas waitingRoom();
Canvas waitingRoomWithAll();  // the tenth umbrella is back

Canvas endReturned();
Canvas endLent();
Canvas dusk();  // behind the staff roll

// What stands around the text, and how one picture gives way to the next (windows.cpp).
Canvas messageWindow();
Canvas namePlate();
Canvas choices();
Canvas grain();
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
