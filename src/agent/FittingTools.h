// Which tools a request needs, by its words: the understanding may have left them out.
#pragma once

#include "agent/HonestyFilter.h"

namespace orvane {

// Few, or none. `orders`: what is still to do; without them it is a question, which needs no tool that changes something.
std::vector<ToolPointer> fittingTools(const std::vector<ToolPointer>& all, const QString& request,
                                      const HonestyFilter::Wish& wish, const std::vector<Order>& orders);

} // namespace orvane
