#pragma once

#include <gtest/gtest.h>

#include <QComboBox>
#include <QSpinBox>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/controls/tests/find_control.h"

/// What the windows of devices work with, and an operator who answers.
struct DeviceWindows : testing::Test {
    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, locations, sizes, devices, {}};
};
