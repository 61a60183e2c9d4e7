#include "agent/Wording.h"

#include <gtest/gtest.h>

namespace orvane {

TEST(Wording, refusesAPatternThatIsWrittenWrong) {
    EXPECT_DEATH(Wording("open(", "mở"), "broken wording.*open\\(");
    // Together with what is put around it, it would be a pattern.
    EXPECT_DEATH(Wording("open", "mở)|(đóng"), "broken wording");
}

} // namespace orvane
