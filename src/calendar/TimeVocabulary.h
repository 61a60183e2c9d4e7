// Words of both languages that more than one reader of times knows.
#pragma once

#include "calendar/TimeWords.h"

namespace orvane::TimeVocabulary {

using Any = TimeWords::Any;

inline const Any halfMore("rưỡi ½"), am("am a"), pm("pm"), article("a an"), the("the"), of("of"),
    couple("couple");
inline const Any minute("phút ph p minute minutes min mins"), hour("tiếng giờ h g hour hours hr hrs");
inline const Any in("in"), sau("sau"), later("nữa later"), from("from"), now("now today");
inline const Any noon("trưa noon midday"), night("đêm khuya night midnight"),
    timeByName("noon midday midnight");
// Without accents they may be "to" and "I" as well.
inline const Any otherWordsToo("sang toi");

} // namespace orvane::TimeVocabulary
