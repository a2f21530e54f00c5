#pragma once

namespace CV::Commands {

/// Offers the library's commands to the debug console. Doing so again changes nothing.
void RegisterAll();

}
