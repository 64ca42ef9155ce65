// statistics.h: the log's lines on how the loop runs. They are what a player sends in when the game
// stutters, so they are always written.
#pragma once

#include "app/tuning/measures.h"

struct App;

// Every 5 seconds. It takes the worker's timing.
void log_stretch(App& app, const Situation& situation);
// For an iteration that the player has felt; only the first few.
void log_slow_frame(const Iteration& iteration);
