/*
 * Gives an object a message station on first demand and posts to it. GetStationID registers the
 * station, PostMessageToUIThread drops messages while there is none, and the destructor disposes
 * of it.
 */
#include <Core/Node.h>
#include <UlvoFoundation/CriticalSection.h>
#include <UlvoMessaging/Station.h>
#include <string>
#include <string_view>

namespace CV {

static constinit Ulvo::CriticalSection sStationLock; // guards the station IDs of all objects

NotificationImpl::~NotificationImpl()
{
    if (!mStationID.empty()) Ulvo::StationRegistry::DisposeStation(mStationID);
}

ImmutableString NotificationImpl::GetStationID()
{
    static UInt32 sNextStation = 1;
    // Also guards sNextStation, which all objects count up.
    const Ulvo::CriticalSectionLock lock(sStationLock);
    if (mStationID.empty()) {
        const std::string_view inBaseStationName = mBaseStationName;
        QELCORE_REQUIRE(!inBaseStationName.empty());
        const auto stationID =
            ImmutableString::CreateDynamic(mBaseStationName + (".Station." + std::to_string(sNextStation++)));
        Ulvo::StationRegistry::RegisterStation(stationID);
        // Set only after registering, so if that throws, the next call tries again with a new
        // number.
        mStationID = stationID;
    }
    return mStationID;
}

bool NotificationImpl::HasStation() const
{
    const Ulvo::CriticalSectionLock lock(sStationLock);
    return !mStationID.empty();
}

void NotificationImpl::PostMessageToUIThread(const Message& inMessage)
{
    Ulvo::CriticalSectionLock lock(sStationLock);
    const ImmutableString stationID = mStationID;
    // Posting uses the copied ID, outside the lock that all objects share.
    lock.Unlock();
    if (!stationID.empty()) Ulvo::StationUtils::PostMessageToUIThread(stationID, inMessage);
}

}
