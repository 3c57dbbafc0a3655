// Internal functions of the event loop, for code that runs nested loops: modal runs, menus and drags.
#pragma once

#include "platform/loop.h"

class QObject;

namespace platform::loop {

// Handles pending events. With `wait`, sleeps until there are some. A nested loop looks like this:
//   while (!done && !loop::quitting()) loop::turn(true);
void turn(bool wait);
bool turning();
bool quitting();  // true if all loops have to end

// Only for the application object.
void begin();
void end();
void countEvent(const QObject* receiver);  // called for each event that Qt delivers; runOnce returns after one
void letWait(bool on);                     // whether postWait may wait; off when the loop doesn't run any more
void watchDescriptors();  // watches the descriptors of FdWait; necessary again after one of them was ready
bool discarding();        // true while discardInput drops input
void displayLost();       // ends the program, if there is a LastChance to save its data

// For the test driver.
uint64_t events();
int armedTimers();

}  // namespace platform::loop
