// kept.h: pictures that one thread publishes while others still show the old ones.
#pragma once

#include <deque>
#include <mutex>
#include <utility>

// Keeps each different value for the life of the process, so a pointer from keep() never dangles.
// Meant for the few pictures that are made from the player's ROM: loading it again adds nothing.
template <typename T>
class Kept {
  public:
    const T* keep(T value) {
        std::lock_guard lock(mutex_);
        for (const T& known : values_) {
            if (known == value) return &known;
        }
        return &values_.emplace_back(std::move(value));
    }

  private:
    std::mutex mutex_;
    std::deque<T> values_;  // never moves what it holds
};
