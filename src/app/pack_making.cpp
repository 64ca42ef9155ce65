#include "app/pack_making.h"

#include <algorithm>
#include <cassert>
#include <exception>

#include "text/msgtext.h"

void PackMaking::start(std::vector<uint8_t> rom) {
    assert(!making_);
    making_ = true;
    pack_done_ = false;
    pack_made_ = false;
    pack_error_.clear();
    pack_progress_.done = 0;
    pack_progress_.total = 1;
    pack_progress_.cancel = false;
    msgtext::hold_english(true);  // or the pack would hold the letters of the player's language
    try {
        pack_thread_ = std::thread(&PackMaking::run, this, std::move(rom));
    } catch (const std::exception& failure) {
        pack_error_ = failure.what();
        pack_done_ = true;
    }
}

void PackMaking::run(const std::vector<uint8_t>& rom) {
    packgen::Options options;
    options.threads = std::clamp(int(std::thread::hardware_concurrency()), 2, 8);
    options.verbose = true;
    try {
        pack_made_ = generator(rom, pack_path, pack_progress_, options, &pack_error_);
    } catch (const std::exception& failure) {
        pack_error_ = failure.what();
    }
    pack_done_ = true;
}

float PackMaking::share_done() const {
    return std::clamp(float(pack_progress_.done) / float(std::max(pack_progress_.total.load(), 1)),
                      0.0f, 1.0f);
}

bool PackMaking::finish(std::string* error) {
    if (pack_thread_.joinable()) pack_thread_.join();
    making_ = false;
    msgtext::hold_english(false);
    *error = pack_error_;
    return pack_made_;
}

bool PackMaking::cancel() {
    if (!making_) return false;
    pack_progress_.cancel = true;
    std::string error;
    return finish(&error);
}
