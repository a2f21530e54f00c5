#include "TestFilters.h"
