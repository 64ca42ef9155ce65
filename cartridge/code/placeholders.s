; placeholders.s: the plainest data that the code runs with. Each paragraph goes when `pack` makes it.
        .include "macros.inc"

        place   level_start_points
        .byte   40, 72
        .rept   9
        .byte   40, 136
        .endr
        .byte   40, 152
        .rept   6
        .byte   40, 136
        .endr

        place   level_music
        .fill   17, 1, 0x81

        place   level_rides
        .fill   17, 1, 0

        place   level_classes
        .fill   17, 1, 0

        place   level_tiles
        .rept   17
        .word   plain_tiles
        .endr

        place   level_palettes
        .rept   17
        .word   plain_palette
        .endr

        place   level_sprite_tiles
        .rept   17
        .word   plain_sprites
        .endr

        place   level_headers
        .word   shaft_header
        .rept   9
        .word   plain_header
        .endr
        .word   castle_header
        .rept   7
        .word   plain_header
        .endr

        place   level_enemies
        .rept   18
        .word   enemy_lists
        .endr

        place   enemy_lists
        .rept   16
        .word   plain_list
        .endr
        .word end_list
plain_list: .byte 2, 0x3E, 144, 120, 0, 0x20, 60, 200, 0
end_list: .byte 0x84, 0x44, 144, 200, 0, 0

        routine plain_header
        .byte   0x83
        .word   plain_rows, plain_rows
        .byte   1, 0, 5, 0, 0
        .word   common_blocks

        in_bank 3, plain_rows
        .word   plain_row
        .word   plain_end
plain_row: .word plain_screen, plain_screen_2, plain_screen, plain_screen_2, plain_screen, plain_screen
plain_end:
plain_screen:
        .byte   112, 0, 0x84, 0, 0, 0x23, 0x02, 28, 0, 16, 0, 16, 0x20, 16, 0x21, 0
plain_screen_2:
        .byte   80, 0, 0x86, 0, 0x0A, 0x0A, 0, 0x10, 0x01, 10, 0, 16, 0, 16, 0, 0x84, 0, 0, 0x20, 0x20, 12, 0, 6, 0x20, 3, 0, 7, 0x20, 6, 0x21, 3, 0, 7, 0x21, 0

        place   common_blocks
        .word   empty_block
        .word   box1_block
        .word   box2_block
        .word   box3_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   bag_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   rock_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   ground_block
        .word   fill_block
        .word   empty_block
        .word   brick_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block
        .word   empty_block

        in_bank 5, bag_block
        .word   16386, 16386, 16386, 16386

        in_bank 5, rock_block
        .word   49155, 49155, 49155, 49155

        in_bank 5, ground_block
        .word   32769, 32769, 32769, 32769

        in_bank 5, fill_block
        .word   32772, 32772, 32772, 32772

        in_bank 5, brick_block
        .word   49155, 49155, 49155, 49155

        in_bank 5, box1_block
        .word   57349, 57349, 57349, 57349

        in_bank 5, box2_block
        .word   57350, 57350, 57350, 57350

        in_bank 5, box3_block
        .word   57351, 57351, 57351, 57351

        place   empty_block
        .word   0, 0, 0, 0

        routine plain_tiles
        .byte   0x87
        .word   plain_tile_data, VRAM_WRITE
        .byte   0
        in_bank 7, plain_tile_data
        .byte   8, 255, 9, 0, 7, 127, 9, 0, 7, 127, 9, 0, 7, 127, 8, 0, 0, 9, 0, 7, 127, 1, 0, 7
        .byte   127, 17, 0, 7, 127, 1, 0, 7, 127, 8, 0, 0, 25, 0, 7, 127, 1, 0, 7, 127, 1, 0, 7, 127
        .byte   1, 0, 7, 127, 8, 0, 0, 57, 0, 7, 127, 0

        routine plain_sprites
        .byte   0x87
        .word   plain_sprite_data, VRAM_WRITE + vram_creatures
        .byte   0
        in_bank 7, plain_sprite_data
        .byte   1, 0, 7, 127, 9, 0, 7, 127, 9, 0, 7, 127, 9, 0, 7, 127, 8, 0, 0, 9, 0, 7, 127, 1
        .byte   0, 7, 127, 17, 0, 7, 127, 1, 0, 7, 127, 8, 0, 0, 25, 0, 7, 127, 1, 0, 7, 127, 1, 0
        .byte   7, 127, 1, 0, 7, 127, 8, 0, 0, 57, 0, 7, 127, 0

        routine plain_palette
        .byte   0x30,0x30,0x0C,0x0F,0x06,0x04,0x3F,0x0F,0x2A, 0,0,0,0,0,0,0
        .byte   0x00,0x03,0x0F,0x3F,0x33,0x0C,0x2A,0x15,0x3C,0,0,0,0,0,0,0

        routine title_picture
        .word   text_palette, plain_tiles
        .byte   0x86
        .word   plain_names
        routine map_pictures
        .rept   17
        .word   title_picture
        .endr
        in_bank 6, plain_names
        .byte   127, 1, 127, 2, 127, 3, 127, 4, 127, 5, 127, 6, 127, 7, 7, 0, 0
        .byte   127, 0, 127, 0, 127, 0, 127, 0, 127, 0, 127, 0, 127, 0, 7, 0, 0

        place   font
        .rept 59
        .byte 0,0x7E,0x42,0x42,0x42,0x42,0x7E,0
        .endr

        place   crouch_left_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   crouch_right_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   punch_left_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   punch_right_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   air_left_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   air_right_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   stand_left_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   stand_right_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5

        place   walk_left_poses
        .rept 4
        .word stand_left_pose
        .endr

        place   walk_right_poses
        .rept 4
        .word stand_right_pose
        .endr

        place   knockout_poses
        .byte   4
        .rept 4
        .word stand_right_pose
        .endr

        place   hero_tile_sets
        .rept   128
        .word   plain_set - 0x8000
        .endr
        in_bank 4, plain_set
        .byte   6
        .rept   6
        .word   plain_set_tile - 0x8000
        .endr
plain_set_tile:
        .rept   8
        .byte   0xFF, 0x81, 0
        .endr

        routine thing_kinds
        .byte   0x3E, 1, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x20, 2, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x44, 7, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x02, 8, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x04, 9, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x05, 10, 16, 16
        .word   plain_animation, plain_animation
        .byte   0x06, 8, 16, 16
        .word   plain_animation, plain_animation
        .byte   0
        in_bank 2, plain_animation
        .byte   2
        .word   plain_frame, plain_frame
plain_frame:
        .byte   4, 0, 0, 0, 8, 8, 0, 31, 8, 32, 0, 33, 8, 34

        .macro  tune number, record, channel, notes:vararg
        in_bank 2, song_\number
        .byte   \record, \channel * 0x20
        .word   1f
        .byte   0xFF
1:      .byte   \notes
        .endm
        in_bank 2, song_00
        .byte   0xFF
        tune    01, 0, 0, 0xF1, 3, 0xF0, 2, 0x8C, 24, 28, 31, 36, 31, 28, 24, 28, 31, 36, 40, 36, 31, 28, 0xFF
        tune    02, 0, 0, 0xF1, 3, 0xF0, 2, 0x8C, 24, 28, 31, 36, 31, 28, 24, 28, 31, 36, 40, 36, 31, 28, 0xFF
        tune    03, 0, 0, 0xF1, 3, 0xF0, 2, 0x8C, 24, 28, 31, 36, 31, 28, 24, 28, 31, 36, 40, 36, 31, 28, 0xFF
        tune    04, 4, 2, 0xF1, 3, 0x84, 34, 41, 0xF7, 0xFC, 46, 0xFF
        tune    05, 4, 2, 0xF1, 3, 0x84, 35, 42, 0xF7, 0xFC, 47, 0xFF
        tune    06, 4, 2, 0xF1, 3, 0x84, 36, 43, 0xF7, 0xFC, 48, 0xFF
        tune    07, 4, 2, 0xF1, 3, 0x84, 37, 44, 0xF7, 0xFC, 49, 0xFF
        tune    08, 4, 2, 0xF1, 3, 0x84, 38, 45, 0xF7, 0xFC, 50, 0xFF
        tune    09, 4, 2, 0xF1, 3, 0x84, 39, 46, 0xF7, 0xFC, 51, 0xFF
        tune    0A, 4, 2, 0xF1, 3, 0x84, 40, 47, 0xF7, 0xFC, 52, 0xFF
        tune    0B, 4, 2, 0xF1, 3, 0x84, 41, 48, 0xF7, 0xFC, 53, 0xFF
        tune    0C, 4, 2, 0xF1, 3, 0x84, 42, 49, 0xF7, 0xFC, 54, 0xFF
        tune    0D, 4, 2, 0xF1, 3, 0x84, 43, 50, 0xF7, 0xFC, 55, 0xFF
        tune    0E, 4, 2, 0xF1, 3, 0x84, 44, 51, 0xF7, 0xFC, 56, 0xFF
        tune    0F, 4, 2, 0xF1, 3, 0x84, 45, 52, 0xF7, 0xFC, 57, 0xFF
        tune    10, 4, 2, 0xF1, 3, 0x84, 46, 53, 0xF7, 0xFC, 58, 0xFF
        tune    11, 4, 2, 0xF1, 3, 0x84, 47, 54, 0xF7, 0xFC, 59, 0xFF
        tune    12, 4, 2, 0xF1, 3, 0x84, 48, 55, 0xF7, 0xFC, 60, 0xFF
        tune    13, 4, 2, 0xF1, 3, 0x84, 49, 56, 0xF7, 0xFC, 61, 0xFF
        tune    14, 4, 2, 0xF1, 3, 0x84, 50, 57, 0xF7, 0xFC, 62, 0xFF
        tune    15, 4, 2, 0xF1, 3, 0x84, 51, 58, 0xF7, 0xFC, 63, 0xFF
        tune    16, 4, 2, 0xF1, 3, 0x84, 52, 59, 0xF7, 0xFC, 64, 0xFF
        tune    17, 4, 2, 0xF1, 3, 0x84, 53, 60, 0xF7, 0xFC, 65, 0xFF
        tune    18, 4, 2, 0xF1, 3, 0x84, 30, 37, 0xF7, 0xFC, 42, 0xFF
        tune    19, 4, 2, 0xF1, 3, 0x84, 31, 38, 0xF7, 0xFC, 43, 0xFF
        tune    1A, 4, 2, 0xF1, 3, 0x84, 32, 39, 0xF7, 0xFC, 44, 0xFF
        tune    1B, 4, 2, 0xF1, 3, 0x84, 33, 40, 0xF7, 0xFC, 45, 0xFF
        tune    1C, 4, 2, 0xF1, 3, 0x84, 34, 41, 0xF7, 0xFC, 46, 0xFF
        tune    1D, 4, 2, 0xF1, 3, 0x84, 35, 42, 0xF7, 0xFC, 47, 0xFF
        tune    1E, 4, 2, 0xF1, 3, 0x84, 36, 43, 0xF7, 0xFC, 48, 0xFF
        tune    1F, 4, 2, 0xF1, 3, 0x84, 37, 44, 0xF7, 0xFC, 49, 0xFF
        tune    20, 4, 2, 0xF1, 3, 0x84, 38, 45, 0xF7, 0xFC, 50, 0xFF
        tune    21, 4, 2, 0xF1, 3, 0x84, 39, 46, 0xF7, 0xFC, 51, 0xFF
        tune    22, 4, 2, 0xF1, 3, 0x84, 40, 47, 0xF7, 0xFC, 52, 0xFF
        tune    23, 4, 2, 0xF1, 3, 0x84, 41, 48, 0xF7, 0xFC, 53, 0xFF
        tune    24, 4, 2, 0xF1, 3, 0x84, 42, 49, 0xF7, 0xFC, 54, 0xFF
        tune    25, 4, 2, 0xF1, 3, 0x84, 43, 50, 0xF7, 0xFC, 55, 0xFF
        tune    26, 4, 2, 0xF1, 3, 0x84, 44, 51, 0xF7, 0xFC, 56, 0xFF
        tune    27, 4, 2, 0xF1, 3, 0x84, 45, 52, 0xF7, 0xFC, 57, 0xFF
        tune    28, 4, 2, 0xF1, 3, 0x84, 46, 53, 0xF7, 0xFC, 58, 0xFF
        tune    29, 4, 2, 0xF1, 3, 0x84, 47, 54, 0xF7, 0xFC, 59, 0xFF
        tune    2A, 4, 2, 0xF1, 3, 0x84, 48, 55, 0xF7, 0xFC, 60, 0xFF
        tune    2B, 4, 2, 0xF1, 3, 0x84, 49, 56, 0xF7, 0xFC, 61, 0xFF
        tune    2C, 4, 2, 0xF1, 3, 0x84, 50, 57, 0xF7, 0xFC, 62, 0xFF
        tune    2D, 4, 2, 0xF1, 3, 0x84, 51, 58, 0xF7, 0xFC, 63, 0xFF
        tune    2E, 4, 2, 0xF1, 3, 0x84, 52, 59, 0xF7, 0xFC, 64, 0xFF
        tune    2F, 0, 0, 0xF1, 3, 0xF0, 2, 0x8C, 24, 28, 31, 36, 31, 28, 24, 28, 31, 36, 40, 36, 31, 28, 0xFF
        tune    30, 4, 2, 0xF1, 3, 0x84, 30, 37, 0xF7, 0xFC, 42, 0xFF
        tune    31, 4, 2, 0xF1, 3, 0x84, 31, 38, 0xF7, 0xFC, 43, 0xFF
        tune    32, 4, 2, 0xF1, 3, 0x84, 32, 39, 0xF7, 0xFC, 44, 0xFF
        tune    33, 4, 2, 0xF1, 3, 0x84, 33, 40, 0xF7, 0xFC, 45, 0xFF
        tune    34, 4, 2, 0xF1, 3, 0x84, 34, 41, 0xF7, 0xFC, 46, 0xFF
        tune    35, 4, 2, 0xF1, 3, 0x84, 35, 42, 0xF7, 0xFC, 47, 0xFF
        tune    36, 4, 2, 0xF1, 3, 0x84, 36, 43, 0xF7, 0xFC, 48, 0xFF
        tune    37, 4, 2, 0xF1, 3, 0x84, 37, 44, 0xF7, 0xFC, 49, 0xFF
        tune    38, 4, 2, 0xF1, 3, 0x84, 38, 45, 0xF7, 0xFC, 50, 0xFF
        tune    39, 4, 2, 0xF1, 3, 0x84, 39, 46, 0xF7, 0xFC, 51, 0xFF
        tune    3A, 4, 2, 0xF1, 3, 0x84, 40, 47, 0xF7, 0xFC, 52, 0xFF
        tune    3B, 4, 2, 0xF1, 3, 0x84, 41, 48, 0xF7, 0xFC, 53, 0xFF
        tune    3C, 4, 2, 0xF1, 3, 0x84, 42, 49, 0xF7, 0xFC, 54, 0xFF
        tune    3D, 4, 2, 0xF1, 3, 0x84, 43, 50, 0xF7, 0xFC, 55, 0xFF
        tune    3E, 4, 2, 0xF1, 3, 0x84, 44, 51, 0xF7, 0xFC, 56, 0xFF
        tune    3F, 4, 2, 0xF1, 3, 0x84, 45, 52, 0xF7, 0xFC, 57, 0xFF
        routine pause_picture
        .word   text_palette, plain_tiles
        .byte   0x86
        .word   plain_names
        routine shop_picture
        .word   text_palette, plain_tiles
        .byte   0x86
        .word   plain_names
        routine closeup_picture
        .word   text_palette, plain_tiles
        .byte   0x86
        .word   plain_names
        routine shaft_header
        .byte   0x83
        .word   shaft_rows, shaft_columns
        .byte   1, 0, 2, 9, 0
        .word   common_blocks
        in_bank 3, shaft_rows
        .word   shaft_r0, shaft_r1
shaft_columns: .word shaft_c0, shaft_c1, shaft_c1
shaft_r0: .word sh3, sh4, sh4
shaft_r1: .word sh1, sh1, sh2
shaft_c0: .word sh1, sh2, sh2, sh2, sh1, sh2, sh2, sh1, sh2, sh3
shaft_c1: .rept 10
        .word shz
        .endr
shz: .byte 0
sh1:        .byte   1, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 4, 32, 10, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 5, 0, 3, 32, 6, 0, 2, 33, 14, 0, 2, 33, 14, 0, 1, 33, 0
sh2:        .byte   1, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 9, 0, 5, 32, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 5, 32, 2, 0, 2, 10, 5, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 7, 0, 4, 32, 3, 0, 1, 33, 0
sh3:        .byte   1, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 15, 0, 1, 33, 15, 0, 1, 33, 15, 0, 1, 33, 15, 0, 1, 33, 15, 32, 16, 33, 0
sh4:        .byte   100, 0, 60, 0, 16, 32, 16, 33, 0

        routine castle_header
        .byte   0x83
        .word   castle_rows, castle_columns
        .byte   1, 0, 2, 2, 0x80
        .word   common_blocks
        in_bank 3, castle_rows
        .word   cr0, cr1, cr2
castle_columns: .word cr0, cr0, cr0
cr0: .word ro1, ro2, rock
cr1: .word ro1, ro3, rock
cr2: .word rock, rock, rock
ro1:        .byte   17, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 1, 33, 48, 0, 16, 32, 0
ro2:        .byte   17, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 4, 0, 2, 35, 2, 0, 1, 2, 5, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 1, 33, 48, 0, 5, 32, 6, 0, 5, 32, 0
ro3:        .byte   5, 33, 6, 0, 6, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 2, 33, 14, 0, 1, 33, 48, 0, 16, 32, 0
rock:        .byte   100, 33, 92, 33, 0

        place   level_animations
        .fill   17, 2, 0
        place   water_tiles
        .space  256
        place   swamp_tiles
        .space  256
        place   lava_tiles
        .space  384
        place   pool_tiles
        .space  384
        place   deep_lava_tiles
        .space  384
        routine lake_pictures
        .word   title_picture, title_picture
        routine story_picture
        .word   text_palette, plain_tiles
        .byte   0x86
        .word   plain_names
        place   boat_pose
        .byte   1, 6, 0, 0, 0, 8, 8, 16, 16, 0, 0, 8, 1, 0, 2, 8, 3, 0, 4, 8, 5
        place   trap_block_pictures
        .space  40
