#include <CV/Corvel/Corvel.h>
#include <UlvoUnitTesting/TestRunner.h>

// Runs the self-tests that the library carries: all, or those at the paths it is given. --list shows the tree,
// --verbose the times.
int main(int inArgumentCount, char** inArguments)
{
    CV::Initialize();
    const int result = Ulvo::RunTestProgram(inArgumentCount, inArguments);
    CV::Shutdown();
    return result;
}
