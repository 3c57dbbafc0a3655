// The inside of the loop, for whoever turns it: modal runs, menus, drags.
#pragma once

#include "platform/loop.h"

class QObject;

namespace platform::loop {

// Handles what is pending; with `wait`, sleeps until there is something. A nested loop is
//   while (!done && !loop::quitting()) loop::turn(true);
void turn(bool wait);
bool turning();
bool quitting();  // every loop is to end

// For the application object alone.
void begin();
void end();
void countEvent(const QObject* receiver);  // each that Qt delivers; runOnce returns after one
void letWait(bool on);                     // postWait; off: nobody turns the loop any more
void watchDescriptors();                   // of FdWait, again after they fired
bool discarding();                         // input is being dropped

// For the driver.
uint64_t events();
int armedTimers();

}  // namespace platform::loop
