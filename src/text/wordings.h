// wordings.h: the table of all texts, a row for each text and a column for each language.
#pragma once

#include <span>

#include "text/texts.h"

namespace tr {

struct Wording {
    template <class... Words>
    constexpr Wording(text id, Words... words) : id(id), in{words...} {}

    text id;
    const char* in[kLanguages];  // by lang; a missing one is shown in English
};

std::span<const Wording> wordings();

}  // namespace tr
