        .include "macros.inc"
        place   boot
        di
        im      1
        ld      sp, 0xDFF0
        jr      .
        routine revision_byte           ; tells the two images apart
        .byte   revision
