#include <CV/Corvel/Corvel.h>

namespace CV {

Ulvo::CriticalSection& GetCorvelLock()
{
    static Ulvo::CriticalSection& sLock =
        *new Ulvo::CriticalSection; // never destroyed: objects that outlive the process's end take it
    return sLock;
}

}
