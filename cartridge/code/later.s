; Modes that are still to come.
        .include "macros.inc"
        routine shop_door_mode
        xor     a
        ld      (pause_pressed), a
        ld      a, 0x8A
        ld      (mode), a
        jp      wait_frame
        routine ending_mode
        xor     a
        ld      (mode), a
        jp      wait_frame
        place   interrupt_liquids
        ret
