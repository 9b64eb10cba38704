/*
 * Paints the dots row by row as one grey byte each, 0 for black and 255 for white, lets zbar scan
 * them and returns the texts in zbar's order.
 */
#pragma once

#include <zbar.h>

#include <string>
#include <vector>

/// The barcodes that a reader finds on a sheet; isBlack(x, y) tells its dots.
template <class IsBlack>
std::vector<std::string> ReadBarcodes(int width, int height, IsBlack isBlack) {
    std::string greys;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) greys += isBlack(x, y) ? '\0' : '\xFF';
    zbar::ImageScanner scanner;
    scanner.set_config(zbar::ZBAR_NONE, zbar::ZBAR_CFG_ENABLE, 1);
    // The image only points into greys, which therefore has to stay unchanged until the scan is
    // over.
    zbar::Image image(static_cast<unsigned>(width), static_cast<unsigned>(height), "Y800", greys.data(), greys.size());
    scanner.scan(image);
    std::vector<std::string> found;
    for (auto symbol = image.symbol_begin(); symbol != image.symbol_end(); ++symbol)
        found.push_back(symbol->get_data());
    return found;
}
