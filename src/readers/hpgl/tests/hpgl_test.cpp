/*
 * Loads a drawing from a path that doesn't exist and expects a refusal with a reason.
 */
#include <gtest/gtest.h>

#include "readers/hpgl/hpgl2_reader.h"

TEST(Hpgl, MissingFileIsTold) {
    CHPGL2 reader;
    loadParamBlk_t params;
    EXPECT_FALSE(reader.LoadFile("/nowhere/drawing.plt", params));
    EXPECT_FALSE(reader.Failure().empty());
}
