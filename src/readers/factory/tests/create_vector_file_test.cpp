/*
 * Pins which file types lead to which reader and which lead to none. The types are written as
 * plain numbers, so a changed value in the enumeration fails here too.
 */
#include "readers/factory/create_vector_file.h"

#include <gtest/gtest.h>

#include "readers/calcomp/calcomp_reader.h"
#include "readers/dwf/dwf_file.h"
#include "readers/hpgl/hpgl2_reader.h"
#include "readers/interplot/inter_plot.h"
#include "readers/pdf/pdf_file_render.h"

TEST(CreateVectorFile, MakesTheReaderOfTheType) {
    // The temporary unique_ptr lives until the end of the full expression, so the cast runs while
    // the reader still exists.
    for (const int type : {2, 3, 17}) EXPECT_NE(dynamic_cast<CHPGL2*>(CreateVectorFile(type).get()), nullptr) << type;
    for (const int type : {5, 16, 27})
        EXPECT_NE(dynamic_cast<CPDFFileRender*>(CreateVectorFile(type).get()), nullptr) << type;
    for (const int type : {8, 9}) EXPECT_NE(dynamic_cast<CCalcomFile*>(CreateVectorFile(type).get()), nullptr) << type;
    EXPECT_NE(dynamic_cast<CDwfFile*>(CreateVectorFile(21).get()), nullptr);
    EXPECT_NE(dynamic_cast<CInterPlot*>(CreateVectorFile(22).get()), nullptr);
    for (const int type : {0, 4, 10, 18, -1}) EXPECT_EQ(CreateVectorFile(type), nullptr) << type;
}

TEST(CreateVectorFile, DrawingsWithoutAReaderAreNotTakenForPictures) {
    for (const int type : {3, 16, 8, 9, 21, 22}) EXPECT_TRUE(IsDrawing(type)) << type;
    for (const int type : {0, 1, 4, 10, 18, 26}) EXPECT_FALSE(IsDrawing(type)) << type;
}
