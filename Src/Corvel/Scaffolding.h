#pragma once
#include <Core/CreatableClass.h>
#include <UlvoUnitTesting/Test.h>

// What start-up and the central object take from areas that are still to come. Each line goes when its area is there, and the two files with
// the last one.
namespace CV {
Ulvo::TestPtr CreateRootTestSuite();
}
