#include <UlvoUnitTesting/TestRegistry.h>
#include <UlvoUnitTesting/TestRunner.h>

// Runs the self-tests that the libraries carry.
int main(int inArgumentCount, char** inArguments)
{
    if (Ulvo::TestRegistry::CreateTests().empty()) return 0; // no library registers any yet
    return Ulvo::RunTestProgram(inArgumentCount, inArguments);
}
