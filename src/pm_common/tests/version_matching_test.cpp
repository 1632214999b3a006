#include "pm_common/version_matching.h"

#include <gtest/gtest.h>

TEST(VersionMatching, BothColumnsMustMatch) {
    const struct {
        std::string version;
        int id;
        std::string ids, pattern;
        bool fits;
    } cases[] = {
        {"V2.1.10", 3, "", "", true},
        {"V2.1.10", 3, "-1", "-1", true},
        {"V2.1.10", 3, "", ".*", true},
        {"V2.1.10", 3, "", "V2\\.1.*", true},
        {"V2.1.10", 3, "", "V2", false}, // the pattern must match the whole version
        {"V2.1.10", 3, "", "V2(.*", false},
        // ids only restrict devices whose id is known
        {"V2.1.10", 3, "1, 3", "V2.*", true},
        {"V2.1.10", 3, "1,2", "V2.*", false},
        {"V2.1.10", 0, "1,2", "V2.*", true},
        {"V2.1.10", -1, "\xFF", "V2.*", true},
        {"V2.1.10", 3, "\xFF", "V2.*", true},
        // a version that could not be read only matches rows for every version
        {".*", 3, "", "", true},
        {".*", 3, "", ".+", false},
        {".*", 3, "", "Section=,9", false},
        // sections compare numbers, not texts
        {"V2.1.10", 3, "", "Section=2.1.9,2.2", true},
        {"V2.1.9", 3, "", "Section=2.1.10,", false},
        {"V2.1.10", 3, "", "Section=2.1.10,2.1.10", true},
        {"V2.2", 3, "", "Section=2.2.0,2.2.0", true},
        {"V2.2.1", 3, "", "Section=,2.2", false},
        {"V800R021C10SPC100", 3, "", "Section=V800R021,", true},
        {"", 3, "", "Section=,9", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(CVersionMatching::isIndiVersionMatching(c.version, c.id, c.ids, c.pattern), c.fits)
            << c.version << " " << c.id << " \"" << c.ids << "\" " << c.pattern;
}
