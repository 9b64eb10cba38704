#pragma once

#include <QIcon>

/// The picture of a file type by its code: a sheet with the sign of vector, raster, document or stamp in the colour of
/// the format.
QIcon FileTypeIcon(int fileType);
