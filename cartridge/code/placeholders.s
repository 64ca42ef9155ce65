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
