#pragma once

/// Texts of the string table that several places need; a text of one place has its number there.
enum TextId {
    kTextName = 107,
    kTextTitle = 115,  // the program's
    kTextJob = 120,
    kTextProperties = 122,
    kTextSelectJob = 138,
    kTextAddingFiles = 141,
    kTextSelectAttachmentsFolder = 145,
    kTextFileNotAccessible = 176,
    kTextSelectFiles = 305,
    kTextOpenJobFailed = 308,
    kTextReady = 319,
    kTextCustom = 321,
    kTextPortrait = 481,
    kTextLandscape = 482,
    kTextNone = 576,
    kTextProcessing = 582,
    kTextLoadJob = 1030,
    kTextAddFiles = 1035
};
