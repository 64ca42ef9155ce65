#include "game/food.h"

#include <gtest/gtest.h>

#include <random>

#include "game/icons.h"
#include "game/rom.h"
#include "game_data/tiles.h"
#include "support/damage.h"
#include "support/playing.h"
#include "support/temp_folder.h"

namespace food = game::food;

namespace {

// A ROM with nothing but the food at a level's end: the code that loads it, its three tiles (in
// bank 3) and their layout. Of the 64 further tiles that the game unpacks, all but two are blank.
std::vector<uint8_t> rom_with_food(uint8_t colour) {
    std::vector<uint8_t> rom(0x20000);
    const auto put = [&](size_t at, std::initializer_list<int> bytes) {
        for (const int byte : bytes) rom[at++] = uint8_t(byte);
    };
    put(0x0100, {0x21, 0x10, 0x80, 0x11, 0xA0, 0x61, 0x01, 0x60, 0x00, 0xCD, 0, 0});
    put(0x0200, {0x3E, 0x84, 0x32, 0xFF, 0xFF, 0x21, 0x00, 0x90, 0x11, 0x00, 0x6C, 0xCD, 0, 0});
    put(0x8300, {0x03, 0x64, 0x00, 0x08, 0x08, 0x05, 0x0D, 0x02, 0x0E, 0x0A, 0x0F});
    for (int tile = 0; tile < 3; tile++) {
        game::TilePixels pixels{};
        for (int i = 16; i < 48; i++) pixels[i] = colour;
        pixels[tile] = 6;
        game::pack_pixels(pixels, &rom[0xC010 + 32 * tile]);
    }
    // Fills tile 11 with colour 1 and tile 12 with colour 6. The planes are packed one by one, and
    // a tile has 8 bytes in each.
    size_t at = 0x11000;
    for (const auto& [first, second] :
         {std::pair{0xFF, 0x00}, {0x00, 0xFF}, {0x00, 0xFF}, {0x00, 0x00}}) {
        put(at, {88, 0, 0x80 | 16});
        for (int i = 0; i < 16; i++) rom[at + 3 + i] = uint8_t(i < 8 ? first : second);
        at += 20;  // 19 bytes of commands, and the 0 that ends the plane
    }
    return rom;
}

food::Set set_of(const std::vector<uint8_t>& rom) {
    food::Set set;
    EXPECT_TRUE(food::read_set(rom, set));
    return set;
}

int count_colour(const uint8_t* tile, uint8_t colour) {
    const auto pixels = game::planar_pixels(tile);
    return int(std::count(pixels.begin(), pixels.end(), colour));
}

}  // namespace

TEST(Food, IsFoundInAROM) {
    const food::Set rice = set_of(rom_with_food(1));
    EXPECT_FALSE(food::is_hamburger(rice));
    EXPECT_EQ(rice.top_x, 5);
    EXPECT_EQ(rice.top_x_at, 0x8305u);
    ASSERT_EQ(rice.extra.size(), food::kExtraSize);
    EXPECT_EQ(count_colour(&rice.extra[11 * 32], 1), 64);
    EXPECT_EQ(count_colour(&rice.extra[12 * 32], 6), 64);
    EXPECT_EQ(count_colour(&rice.extra[13 * 32], 0), 64);
    EXPECT_TRUE(food::is_hamburger(set_of(rom_with_food(15))));

    food::Set none;
    auto blank = rom_with_food(1);
    std::fill_n(&blank[0xC010], 32, 0);
    EXPECT_FALSE(food::read_set(blank, none)) << "blank tiles in every bank";
    EXPECT_FALSE(food::read_set({1, 2, 3}, none));
}

// Each place that looks like the unpacking code costs a try at unpacking, and a file may have
// thousands of them.
TEST(Food, SearchGivesUpAfterAFewFalsePlaces) {
    const auto with_false_places = [](size_t count) {
        constexpr size_t kCode = 0x0200, kCodeSize = 12;
        std::vector<uint8_t> rom = rom_with_food(1);
        const std::vector<uint8_t> code(&rom[kCode], &rom[kCode + kCodeSize]);
        for (size_t i = 0; i <= count; i++) {
            std::ranges::copy(code, &rom[kCode + i * kCodeSize]);
            if (i < count) rom[kCode + i * kCodeSize + 1] = 0x0F;  // a bank that isn't there
        }
        return rom;
    };
    EXPECT_EQ(set_of(with_false_places(3)).extra.size(), food::kExtraSize);
    EXPECT_TRUE(set_of(with_false_places(2000)).extra.empty());
}

TEST(Food, OfTheOtherKindIsDrawn) {
    const food::Set rice = set_of(rom_with_food(1));
    const food::Set drawn = food::drawn_hamburger(rice);
    EXPECT_TRUE(food::is_hamburger(drawn));
    // Of 64 white pixels every seventh stays white, from the third on: sesame.
    EXPECT_EQ(count_colour(&drawn.extra[11 * 32], 1), 9);
    EXPECT_EQ(count_colour(&drawn.extra[11 * 32], 15), 55);

    int offsets[3];
    food::centred(drawn, offsets);
    EXPECT_EQ(offsets[2] - offsets[1], 8);
    EXPECT_EQ(offsets[1], 2);
    food::centred(food::Set{}, offsets);
    EXPECT_EQ(offsets[0], 4) << "nothing drawn, nothing to centre";
}

TEST(Food, IsKeptInFiles) {
    const TempFolder folder;
    const food::Set set = set_of(rom_with_food(15));
    food::Set read;
    ASSERT_TRUE(food::save_set(folder.path("food"), set));
    const auto file = folder.read("food");
    EXPECT_EQ(file.size(), 109 + set.extra.size());
    ASSERT_TRUE(food::load_set(folder.path("food"), read));
    EXPECT_EQ(food::block(read), food::block(set));

    auto older = file;
    older[6] = '1';
    older.pop_back();
    ASSERT_TRUE(food::load_set(folder.write("older", older), read));
    EXPECT_EQ(read.top_x, 4);

    auto too_long = file;
    too_long[104] = 1;  // 2,049 bytes of unpacked tiles
    too_long.push_back(0);
    for (const auto& bad :
         {too_long, {file.begin(), file.end() - 1}, {file.begin(), file.begin() + 50}}) {
        EXPECT_FALSE(food::load_set(folder.write("bad", bad), read));
        EXPECT_FALSE(read.valid);
    }

    std::mt19937 random(4);
    for (int i = 0, count = damaged_files(300); i < count; i++) {
        if (food::load_set(folder.write("bad", damaged(file, random)), read))
            food::swaps(set, read);
        food::read_set(damaged(rom_with_food(1), random), read);
    }
}

TEST(Food, OpensOnlyWithTheOtherReleasesFood) {
    const food::Set rice = set_of(rom_with_food(1)), burger = set_of(rom_with_food(15));
    const auto sealed_burger = open_sealed(food::block(burger).data(), 2145, food::block(rice));
    const auto sealed_rice = open_sealed(food::block(rice).data(), 2145, food::block(burger));
    const std::string burger_check = tagged_sha1(kCheckTag, food::block(burger));
    const std::string rice_check = tagged_sha1(kCheckTag, food::block(rice));
    const food::SealedSets sealed = {.hamburger = {sealed_burger, burger_check},
                                     .rice_ball = {sealed_rice, rice_check}};

    food::Set other;
    ASSERT_TRUE(food::unseal(rice, other, sealed));
    EXPECT_EQ(food::block(other), food::block(burger));
    ASSERT_TRUE(food::unseal(burger, other, sealed));
    EXPECT_EQ(food::block(other), food::block(rice));
    EXPECT_FALSE(food::unseal(set_of(rom_with_food(3)), other, sealed))
        << "a food of neither release";
    EXPECT_FALSE(food::unseal(rice, other)) << "this build carries none";
}

// Whatever food was shown, video memory must come back as the game left it.
TEST(FoodSwaps, LeaveNoTraceWhenUndone) {
    const food::Set rice = set_of(rom_with_food(1));
    food::Set shown = food::drawn_hamburger(rice);
    std::fill_n(&shown.extra[12 * 32], 32, 0);  // blank, as in a food kept from some other ROM
    const auto swaps = food::swaps(rice, shown);
    ASSERT_EQ(swaps.size(), 4u) << "three item tiles and one unpacked one: never to a blank tile";

    auto machine = std::make_unique<sms::Machine>();
    auto& vram = machine->vdp.vram;
    std::copy_n(rice.tiles, 96, &vram[0x21A0]);
    std::copy(rice.extra.begin(), rice.extra.end(), &vram[0x2C00]);
    std::vector<food::Held> held;
    food::apply(*machine, swaps, held);
    EXPECT_TRUE(std::equal(shown.tiles, shown.tiles + 96, &vram[0x21A0]));
    EXPECT_EQ(held.size(), 4u);

    // The game redraws half of a replaced tile. Then the whole tile must be replaced again.
    std::copy_n(rice.tiles, 16, &vram[0x21A0]);
    food::apply(*machine, swaps, held);
    EXPECT_TRUE(std::equal(shown.tiles, shown.tiles + 96, &vram[0x21A0]));

    food::apply(*machine, food::reversed(swaps), held);
    auto expected = std::make_unique<sms::Machine>();
    std::copy_n(rice.tiles, 96, &expected->vdp.vram[0x21A0]);
    std::copy(rice.extra.begin(), rice.extra.end(), &expected->vdp.vram[0x2C00]);
    EXPECT_TRUE(vram == expected->vdp.vram);
}

// Shows the hamburger for a while in the cartridge's first level, and saves a state meanwhile.
TEST(FoodChoice, CanBeTakenBackInTheRunningGame) {
    const auto plain = game_in_level();
    const auto changed = game_in_level();
    std::vector<uint8_t> state;
    for (int frame = 0; frame < 200; frame++) {
        plain->frame(lively_pad(frame), 0, false);
        changed->food_choice = frame >= 20 && frame < 150 ? food::kHamburger : food::kRiceBall;
        changed->frame(lively_pad(frame), 0, false);
        const bool same = changed->machine.vdp.vram == plain->machine.vdp.vram;
        ASSERT_EQ(same, changed->food_choice == food::kRiceBall) << frame;
        EXPECT_EQ(changed->options.food_tiles == nullptr, same);
        if (frame == 100) {
            changed->snapshot(state);
            const auto vram = changed->machine.vdp.vram;
            ASSERT_TRUE(changed->restore(state, nullptr));
            EXPECT_TRUE(changed->machine.vdp.vram == vram) << "the next picture shows the old food";
        }
    }
    const auto elsewhere = new_game();
    ASSERT_TRUE(elsewhere->restore(state, nullptr));
    elsewhere->frame(0, 0, false);
    food::Set rice;
    ASSERT_TRUE(food::read_set(cartridge_image(), rice));
    EXPECT_TRUE(
        std::equal(rice.tiles, rice.tiles + food::kItemSize, &elsewhere->machine.vdp.vram[0x21A0]))
        << "the state was saved with the other food";
}

TEST(FoodChoice, TheGamesThatMakeAnArtPackLeaveTheKeptFoodsIcon) {
    const TempFolder folder;
    const auto game = new_game();
    game->data_dir = folder.path();
    ASSERT_TRUE(game->load(cartridge_image(), nullptr));
    game->frame(0, 0, false);
    const uint32_t* drawn = icons::get(icons::kHamburger);
    ASSERT_TRUE(game->keep_food(rom_with_food(15), nullptr));
    const uint32_t* kept = icons::get(icons::kHamburger);
    ASSERT_NE(kept, drawn);

    new_game();
    EXPECT_EQ(icons::get(icons::kHamburger), kept);
}

TEST(FoodChoice, KeepsTheFoodOfAnotherRom) {
    const TempFolder folder;
    const auto game = new_game();
    bool is_hamburger = false;
    EXPECT_FALSE(game->keep_food(rom_with_food(15), &is_hamburger)) << "no folder to keep it in";
    game->data_dir = folder.path();
    game->make_food_icons(game->rom_copy);
    game->frame(0, 0, false);
    constexpr int kHamburgerIcon = 14;
    const std::vector<uint32_t> drawn(icons::get(kHamburgerIcon), icons::get(kHamburgerIcon) + 256);
    EXPECT_TRUE(game->keep_food(rom_with_food(15), &is_hamburger));
    EXPECT_TRUE(is_hamburger);
    EXPECT_FALSE(std::equal(drawn.begin(), drawn.end(), icons::get(kHamburgerIcon)))
        << "the menu shows the kept hamburger at once";
    EXPECT_FALSE(game->keep_food(rom_with_food(15), &is_hamburger)) << "known already";

    game->food_choice = food::kHamburger;
    game->frame(0, 0, false);
    const food::Set kept = set_of(rom_with_food(15));
    ASSERT_NE(game->options.food_tiles, nullptr);
    EXPECT_TRUE(std::equal(kept.tiles, kept.tiles + food::kItemSize, game->options.food_tiles));
}
