// The scripts. The backdrops are cut from the dumps of certain frames, so every press must stay at
// its frame.
#include "packgen/capture/jobs.h"

#include "console/pad.h"
#include "game_data/levels.h"
#include "game_data/ram.h"

namespace packgen {
namespace {

namespace pad = sms::pad;

constexpr int kShopLevel = 10;
constexpr int kGiftFrame = 700;  // when a job puts items into the inventory
constexpr Press kOpenPauseMap{.first = 800, .count = 1, .pause = true};

// Past the title and the map into the level, then `more`.
std::vector<Press> start_game_and(std::initializer_list<Press> more) {
    std::vector<Press> presses = {
        {200, 5, pad::kButton1}, {400, 5, pad::kButton1}, {600, 5, pad::kButton2}};
    presses.insert(presses.end(), more);
    return presses;
}

// Runs to the right, punching and jumping all the way.
Job level_job(int level) {
    Job job{.name = level_group(level),
            .level = level,
            .frames = 2001,
            .presses = start_game_and({{640, 1400, pad::kRight}}),
            .dump_map = true};
    for (int frame = 240; frame < job.frames; frame += 20) job.dump_frames.push_back(frame);
    for (int frame = 660; frame < job.frames; frame += 12)
        job.presses.push_back({frame, 3, pad::kButton1});
    for (int frame = 680; frame < job.frames; frame += 45)
        job.presses.push_back({frame, 14, pad::kButton2});
    return job;
}

Job shop_job() {
    return {.name = kShopGroup,
            .level = kShopLevel,
            .frames = 1000,
            .dump_frames = {800, 850, 900, 950, 999},
            .presses = start_game_and({{640, 40, pad::kRight}, {700, 300, pad::kUp}})};
}

// Picks the stone on the pause map.
Job tablet_job() {
    return {
        .name = kTabletGroup,
        .level = 1,
        .frames = kTabletFrame + 1,
        .dump_frames = {kTabletFrame},
        .presses = start_game_and({kOpenPauseMap, {850, 22, pad::kRight}, {900, 3, pad::kButton1}}),
        .pokes = {{kGiftFrame, 1, game::ram::kZenboStone, 1}}};
}

// The pause map with everything owned.
Job items_job() {
    Job job{.name = kItemsGroup,
            .level = 1,
            .frames = 901,
            .dump_frames = {900},
            .presses = start_game_and({kOpenPauseMap})};
    for (int item = 0; item < game::ram::kInventoryItems; item++) {
        job.pokes.push_back({kGiftFrame, 1, uint16_t(game::ram::kInventory + item), 1});
    }
    return job;
}

}  // namespace

std::vector<Job> make16_jobs() {
    std::vector<Job> jobs;
    for (int level = 1; level <= game::level::kLast; level++) jobs.push_back(level_job(level));
    jobs.insert(jobs.end(), {shop_job(), tablet_job(), items_job()});
    return jobs;
}

}  // namespace packgen
