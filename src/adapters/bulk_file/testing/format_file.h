/*
 * Puts format files into a test installation, either the shipped ones or a small one with chosen
 * indicators.
 */
#pragma once

#include "dbgate/testing/installation.h"

#include <fstream>

// The format files that are installed.
inline const std::filesystem::path kShippedFormats = PM_BINARY_DIR "/config/installed/common/vivarevevadu/conf";
// Existing files aren't overwritten: the copy throws if one of the same name is there. So call
// this before writeFormat() when a test needs both.
inline void installFormats(const TestInstallation& installation) {
    std::filesystem::copy(kShippedFormats, installation.root / "common/vivarevevadu/conf",
                          std::filesystem::copy_options::recursive);
}

// Defines a kind of northbound file, with a column for each of these indicators.
inline void writeFormat(const TestInstallation& installation, const std::string& file,
                        const std::vector<std::string>& indicators) {
    const auto folder = installation.root / "common/vivarevevadu/conf";
    std::filesystem::create_directories(folder);
    std::ofstream format(folder / file);
    format << R"(<FORMAT><HEADER>
        <FIELD name="FileName" value="FileName" FieldPos="1"/><FIELD name="SupplierID" value="SupplierID" FieldPos="2"/>
        <FIELD name="EmsID" value="EmsID" FieldPos="3"/><FIELD name="DeviceID" value="DeviceID" FieldPos="4"/>
        <FIELD name="FileVersionNum" value="FileVersionNum" FieldPos="5"/>
        <FIELD name="FileCreationTime" value="FileCreationTime" FieldPos="6"/></HEADER><BODYHEADER>
        <COLUMN name="DeviceID" value="DeviceID" ColPos="1"/><COLUMN name="MOID" value="MOID" ColPos="2"/>
        <COLUMN name="MOType" value="MOType" ColPos="3"/>
        <COLUMN name="CollectionEndTime" value="CollectionEndTime" ColPos="4"/></BODYHEADER><ME>)";
    // Positions count from 1 and also form the value, so the second indicator gets the value A2
    // and ColPos 2. The order of the vector is thus the order of the columns. An empty vector
    // leaves the ME element without columns.
    for (std::size_t i = 0; i < indicators.size(); ++i) {
        const std::string position = std::to_string(i + 1);
        format << "<COLUMN name=\"" + indicators[i] + "\" value=\"A" + position + "\" ColPos=\"" + position + "\"/>";
    }
    format << "</ME></FORMAT>";
}
