#include <UlvoUnitTesting/TestRunner.h>

int main(int inArgumentCount, char** inArguments)
{
    return Ulvo::RunTestProgram(inArgumentCount, inArguments);
}
