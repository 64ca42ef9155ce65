; placeholders.s: what `pack` doesn't make yet. Delete a line when the real thing comes.
        .include "macros.inc"

        place   trap_block_pictures
        .space  40
