#include <CV/Corvel/Corvel.h>

namespace CV {

Ulvo::CriticalSection& GetCorvelLock()
{
    // Never destroyed: objects that outlive the process's end take it.
    static Ulvo::CriticalSection& sLock = *new Ulvo::CriticalSection;
    return sLock;
}

}
