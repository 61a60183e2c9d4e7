// Qt scales by the desktop's dots per inch. Some desktops do not change those when the person doubles the size of everything,
// and tell only GTK apps.
#pragma once

namespace orvane {

class XServer;

// The factor by which Qt must draw larger than it does by itself.
double scaleUnknownToQt(const XServer& server);

} // namespace orvane
