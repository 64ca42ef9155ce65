; hazards.s: the flame that circles, and the ways of travel that only some levels have.
        .include "macros.inc"
        .include "objects.inc"

; A flame circles around the point where the list put it. The centre moves with the map; SIDE is for it
; what AWAY is for the object. The program's patches look in at two places, for flames that it has
; loaded early: at the first the carry flag must not matter, at the second it may change the zero flag.
        .set    CENTRE_FRACTION, 3
        .set    SIDE, 0x1A
        .set    CENTRE_Y, 0x1E
        .set    CENTRE_X, 0x1F

        place   update_flame
        bit     0, (ix + FLAGS)
        call    z, light_flame
        ld      de, (camera_step)
        ld      a, d                    ; SIDE grows by one with each screen to the left
        rla
        sbc     a, a
        ld      c, a
        ld      l, (ix + CENTRE_FRACTION)
        ld      h, (ix + CENTRE_X)
        or      a
        sbc     hl, de
        ld      (ix + CENTRE_FRACTION), l
        ld      (ix + CENTRE_X), h
        ld      a, c
        adc     a, (ix + SIDE)
        ld      (ix + SIDE), a
        ld      a, (level_flow)
        and     4
        ld      c, 1                    ; the side that the picture leaves behind
        jr      z, flame_scrolled
        ld      c, 0xFF
        at      0x5DEB, flame_scrolled
        inc     (ix + STATE)
        ld      a, (ix + STATE)
        call    circle_offset
        add     a, (ix + CENTRE_Y)
        ld      (ix + Y), a
        ld      a, (ix + SIDE)
        cp      c
        at      0x5E08, flame_behind
        jr      nz, 2f
        ld      a, (ix + CENTRE_X)      ; all of its circle?
        sub     0x28
        cp      0xB0
        jr      nc, 2f
        set     GONE, (ix + FLAGS)
2:      jp      place_flame

        routine light_flame
        set     0, (ix + FLAGS)
        ld      a, (ix + X_FRACTION)
        ld      (ix + CENTRE_FRACTION), a
        ld      a, (ix + X)
        ld      (ix + CENTRE_X), a
        ld      a, (ix + Y)
        ld      (ix + CENTRE_Y), a
        ld      a, (ix + AWAY)
        ld      (ix + SIDE), a
        ld      hl, (camera_step)       ; this frame's step is in X already
        ld      d, (ix + CENTRE_X)
        ld      e, (ix + CENTRE_FRACTION)
        add     hl, de
        ld      (ix + CENTRE_FRACTION), l
        ld      (ix + CENTRE_X), h
        ret

        routine place_flame
        ld      a, (ix + STATE)
        add     a, 16
        call    circle_offset
        ld      l, a
        rla
        sbc     a, a
        ld      h, a
        ld      e, (ix + CENTRE_X)
        xor     a
        sub     (ix + SIDE)
        ld      d, a
        add     hl, de
        ld      (ix + X), l
        xor     a
        sub     h
        ld      (ix + AWAY), a
        jp      hurt_hero

        routine circle_offset           ; A = how far down at angle A, in 64ths of a round
        and     0x3F
        ld      e, a
        ld      d, 0
        ld      hl, circle
        add     hl, de
        ld      a, (hl)
        ret

; 28 times the sine of 64 steps round the circle
        routine circle
        .byte   0, 3, 5, 8, 11, 13, 16, 18, 20, 22, 23, 25, 26, 27, 27, 28
        .byte   28, 28, 27, 27, 26, 25, 23, 22, 20, 18, 16, 13, 11, 8, 5, 3
        .byte   0, -3, -5, -8, -11, -13, -16, -18, -20, -22, -23, -25, -26, -27, -27, -28
        .byte   -28, -28, -27, -27, -26, -25, -23, -22, -20, -18, -16, -13, -11, -8, -5, -3
