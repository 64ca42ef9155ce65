; placeholders.s: what `pack` doesn't make yet. Delete a line when the real thing comes.
        .include "macros.inc"

        routine lake_pictures
        .word   pause_picture, pause_picture
        routine story_picture
        .word   text_palette, no_tiles
        .byte   0x86
        .word   no_names
no_tiles: .byte 0
        in_bank 6, no_names
        .byte   127, 0xB0, 127, 0xB0, 127, 0xB0, 127, 0xB0, 127, 0xB0, 127, 0xB0, 127, 0xB0, 7, 0xB0, 0
        .byte   127, 0x10, 127, 0x10, 127, 0x10, 127, 0x10, 127, 0x10, 127, 0x10, 127, 0x10, 7, 0x10, 0
        place   trap_block_pictures
        .space  40
        in_bank 2, map_places           ; x, y of the hero's head for each level
        .byte   20, 50
        .byte   28, 88
        .byte   36, 124
        .byte   69, 140
        .byte   72, 112
        .byte   62, 74
        .byte   104, 34
        .byte   104, 80
        .byte   110, 118
        .byte   140, 146
        .byte   144, 104
        .byte   142, 64
        .byte   142, 24
        .byte   178, 32
        .byte   188, 66
        .byte   212, 108
        .byte   182, 134
