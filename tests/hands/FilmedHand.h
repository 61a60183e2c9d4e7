// A real hand on film: it shows a raised thumb and two fingers by turns. The film says with a small sign what it shows.
#pragma once

#include <QImage>

#include <vector>

namespace orvane::FilmedHand {

// Ten for each second.
std::vector<QImage> film();
// "finger": the index finger is up; "fist".
QImage photograph(const QString& name);

} // namespace orvane::FilmedHand
