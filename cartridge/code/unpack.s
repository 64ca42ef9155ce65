; unpack.s: unpacks tiles straight into video memory. pack/packing.h describes the stream.
        .include "macros.inc"

        var     copied_tiles, 256

; HL = packed tiles, DE = video command to write. Changes all registers, and BC too.
        routine unpack_tiles
        call    set_address_for_sure
        ld      c, 0x80                 ; bits not yet used, with a 1 behind the last of them
        label   unpack_next
        call    next_bit
        jr      c, unpack_repeat
        ld      a, (hl)
        inc     hl
        out     (VDP_DATA), a
        inc     de
        jr      unpack_next

        label   next_bit                ; carry = the bit
        sla     c
        ret     nz
        ld      c, (hl)
        inc     hl
        rl      c
        ret

        label   unpack_repeat
        ld      b, 1
1:      call    next_bit
        jr      nc, 2f
        call    next_bit
        rl      b
        jr      1b
2:      inc     b
        ld      a, (hl)                 ; how far back
        inc     hl
        or      a
        ret     z
        push    bc
        ld      c, a
        ld      b, 0
        jp      p, 3f
        and     0x3F
        ld      b, a
        ld      c, (hl)
        inc     hl
3:      ex      (sp), hl                ; HL = length and bits, the stream waits on the stack
        push    hl
        ld      h, d
        ld      l, e
        or      a
        sbc     hl, bc
        pop     bc
        push    de
        ld      d, h
        ld      e, l
        res     6, d                    ; read
        call    set_address_for_sure
        pop     de
        push    bc
        ld      hl, copied_tiles
        ld      c, VDP_DATA
        inir
        pop     bc
        call    set_address_for_sure
        push    bc
        ld      hl, copied_tiles
        ld      c, VDP_DATA
        otir
        pop     bc
        ld      a, e
        add     a, b
        ld      e, a
        jr      nc, 4f
        inc     d
4:      pop     hl
        jr      unpack_next

; An interrupt between the two bytes of a command would leave a wrong address. It clears
; interrupt_work, whose bit 7 asks for nothing. Then the chip still waits for a second byte, until
; somebody reads data.
        label   set_address_for_sure
        in      a, (VDP_DATA)
        ld      a, 0x80
        ld      (interrupt_work), a
        rst     0x08
        ld      a, (interrupt_work)
        or      a
        jr      z, set_address_for_sure
        ret

; What stands in every level: the food, and the things one finds. The program looks for exactly these
; instructions in the image, to learn where the tiles of the food lie.
        routine load_found_things
        ld      a, 0x87                 ; the map puts the food into bank 7
        ld      (BANK), a
        call    wait_frame
        ld      hl, food_tiles
        ld      de, VRAM_WRITE + vram_food
        ld      bc, 3 * 32
        call    copy_bytes_to_vram
        call    wait_frame
        ld      hl, ridden_bike_tiles
        ld      de, VRAM_WRITE + vram_ridden_bike
        ld      bc, 14 * 32
        call    copy_bytes_to_vram
        ld      a, bank_of_items_sheet
        ld      (BANK), a
        ld      hl, items_sheet
        ld      de, VRAM_WRITE + vram_items
        call    decompress_tiles
        ret
