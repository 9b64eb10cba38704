/*
 * Looks up length factors by source row and target column; a pixel is 1/400 inch, hence 25.4 / 400
 * = 0.0635 millimetres.
 */
#include "drawing/units.h"

double GetUnitFactor(int fromUnit, int toUnit) {
    static constexpr double kFactors[4][4] = {
        {1, 25.4, 254, 400},
        {0.0394, 1, 10, 15.748031496062993},
        {0.00394, 0.1, 1, 1.5748031496062993},
        {0.0025, 0.0635, 0.635, 1},
    };
    if (fromUnit < 0 || fromUnit > 3 || toUnit < 0 || toUnit > 3) return 0;
    return kFactors[fromUnit][toUnit];
}
