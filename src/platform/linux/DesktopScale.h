// Qt draws as large as the desktop's dots per inch say. Some desktops leave those alone where the person has everything drawn
// twice as large, and tell GTK's apps only.
#pragma once

namespace orvane {

class XServer;

// How much larger Qt is to draw than it does by itself.
double scaleUnknownToQt(const XServer& server);

} // namespace orvane
