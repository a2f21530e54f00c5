// A host program in small: what it does to load the library and drive it, and what a person sees of it.
#include <Plinth/ApplicationInfo.h>
#include <iostream>

int main()
{
    Plinth::SetApplicationInfo({Plinth::kApplicationType_Default, "EditProject", "1.0"});
    std::cout << Plinth::GetApplicationName() << " " << Plinth::GetVelquorVersionName() << '\n';
}
