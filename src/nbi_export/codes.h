#pragma once

#include "common/result_codes.h"

// Result codes that only the northbound writers return.
namespace rc {
enum : u32 {
    NoFileHandle = 0x3D000301,
    FileNotWritten = 0x3D000401,
    DataSetGivenUp = 0x3D000403, // by the caller
    FileInTheWay = 0x3D000405,
    PathRefused = 0x39000A1A,
    FolderNotMade = 0x39000A1E,
    NoSpaceLeft = 0x39000B50,
    NoFolder = 9999,
    NoOldArchive = 21061989, // that could be deleted when the disk is full
};
}
