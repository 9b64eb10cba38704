#pragma once

#include <gtest/gtest.h>

#include <QComboBox>
#include <QSpinBox>

#include "app/controls/frame_parts.h"
#include "app/controls/tests/dialog_driver.h"
#include "app/controls/tests/find_control.h"
#include "app/core/application_database.h"
#include "app/core/ftp_locations.h"
#include "app/core/sheet_sizes.h"
#include "devices/device_manager.h"

/// What the windows of devices work with, and an operator who answers.
struct DeviceWindows : testing::Test {
    AnsweringOperator asked;
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, locations, sizes, devices, {}};
};
