; messages.s: the texts of the message box, of the ending's story too. A line has at most 20 letters,
; "/" begins the next one. There are only capitals, digits and the signs from blank to "/", ":" to "?".
        .include "macros.inc"

        routine messages                ; by message_number: the data byte of a sign in the enemy lists
        .word   message_0, message_1, message_2, message_3, message_4, message_5, message_6, message_7

        .macro  message number, text
        in_bank 6, message_\number
        .asciz  "\text"
        .endm

        message 0, "BUTTON 1 JUMPS,/BUTTON 2 PUNCHES."
        message 1, "BREAK THE BOXES!/BUT BEWARE OF SKULLS."
        message 2, "A SHOP! STAND IN THE/DOOR AND PRESS UP."
        message 3, "DEEP WATER AHEAD./TAKE A GOOD RUN-UP."
        message 4, "PAUSE SHOWS THE MAP/AND WHAT YOU CARRY."
        message 5, "THE CASTLE LISTENS./SOFT STEPS ARE WISE."
        message 6, "YOU ARE CLOSE NOW./DON'T LOOK DOWN."
        message 7, "THANK YOU, TRAVELLER!/TAKE THIS WITH YOU."
