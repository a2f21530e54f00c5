/*
 * Helps tests to make markers and records in few words, to read lists as text, and to have a film
 * file whose XMP packet lies in memory. TestMarkerFile keeps packet and content state in a Disk
 * that several objects can share, so that one file can be had by two paths. Outside changes and
 * finished writes both go through Store, which replaces packet and state, and then usually through
 * SendChange, which tells the objects of that file. Switches let a test delay writes, make reads
 * fail or hide the packet.
 */
#pragma once
#include <CV/Marker/IMarkers.h>
#include <CV/Media/IMedia.h>
#include <Marker/MarkerFile.h>
#include <Media/TestMediaInfo.h>
#include <UlvoFoundation/String.h>
#include <deque>
#include <mutex>
#include <sstream>
#include <stdexcept>
#include <string>

// Markers in short words. Names are ASCII, times seconds.

inline CV::IMarkerRef MakeMarker(const std::string& inName, double inStart, double inDuration = 0,
                                 const CV::UTF16String& inType = u"Comment")
{
    // The speed of 1.0 makes the given times native ones.
    return CV::MarkerFactory::CreateMarker(Ulvo::MakeString(inName), CV::TickTime(inStart), CV::TickTime(inDuration),
                                           1.0, {}, {}, inType);
}

/// Its name is its marker ID too.
inline qeltemporalxmp::MarkerRef MakeRecord(const std::string& inName, double inStart)
{
    const auto record = std::make_shared<qeltemporalxmp::Marker>(inName);
    record->SetName(Ulvo::MakeString(inName));
    record->SetStartTime(CV::TickTime(inStart));
    return record;
}

template <class Owner> CV::IMarkersRef GetMarkers(const Owner& inOwner)
{
    return CV::IMarkerOwnerRef(inOwner)->GetMarkers();
}

/// "a@1 b@2.5", of markers or of records.
template <class Ref> std::string Describe(const std::vector<Ref>& inMarkers)
{
    // tellp is above 0 from the second marker on, so spaces stand only between entries, and an
    // empty list gives an empty text.
    std::ostringstream text;
    for (const Ref& marker : inMarkers)
        text << (text.tellp() > 0 ? " " : "") << Ulvo::MakeStdString(marker->GetName()) << '@'
             << marker->GetStartTime().ToSeconds();
    return text.str();
}
inline std::string Describe(const CV::IMarkersRef& inMarkers)
{
    CV::MarkerList markers;
    inMarkers->GetMarkersOfType(markers);
    return Describe(markers);
}

/// A film of 100 seconds whose packet lies in memory. Each new packet gives it a new state. Any thread may use it.
class TestMarkerFile : public TestMediaInfo {
public:
    using Ref = CV::InterfaceRef<TestMarkerFile>;
    using Records = std::vector<qeltemporalxmp::MarkerRef>;
    enum class Notice { kSend, kKeepBack };

    explicit TestMarkerFile(const CV::UTF16String& inFilePath = u"/films/beach.mov", const Records& inRecords = {})
    {
        const TestMediaInfo::Ref film = CreateFilm(2500);
        mVideo = film->mVideo;
        mAudio = film->mAudio;
        mFilePath = inFilePath;
        mTitle = u"Beach";
        TXMPMeta meta;
        // Something in the packet besides markers, by which a test can see whether an edit of the
        // markers leaves the rest alone.
        meta.SetProperty("urn:other", "o", "title", {"Beach", {}, {}});
        qeltemporalxmp::WriteAllMarkers(inRecords, meta);
        // Nothing is sent while the object is still being made.
        SetPacket(Serialize(meta), Notice::kKeepBack);
        mDisk->mStations.insert(GetStationID());
    }

    /// The same file by another path.
    TestMarkerFile(const CV::UTF16String& inFilePath, const Ref& inFile) : TestMarkerFile(inFilePath)
    {
        // The delegated constructor has made a disk of its own. It is given up here for the shared
        // one, where this object has to register its station again to be told of changes.
        mDisk = inFile->mDisk;
        mDisk->mStations.insert(GetStationID());
    }
    ~TestMarkerFile() override { mDisk->mStations.erase(GetStationID()); }

    /// Changes as other programs make them.
    void SetPacket(const std::string& inPacket, Notice inNotice = Notice::kSend)
    {
        Store(CV::BinaryData(inPacket.data(), inPacket.size()));
        if (inNotice == Notice::kSend) SendChange(0);
    }
    void SetRecords(const Records& inRecords, Notice inNotice = Notice::kSend)
    {
        // Starts from the present packet, so that what isn't a marker, like the title, is kept.
        TXMPMeta meta = GetMeta();
        qeltemporalxmp::WriteAllMarkers(inRecords, meta);
        SetPacket(Serialize(meta), inNotice);
    }
    void AddRecord(const qeltemporalxmp::MarkerRef& inRecord, Notice inNotice = Notice::kSend)
    {
        Records records = GetRecords();
        records.push_back(inRecord);
        SetRecords(records, inNotice);
    }
    /// Some programs do that at each save.
    void RenewMarkerIDs(Notice inNotice = Notice::kSend)
    {
        Records records = GetRecords();
        for (auto& record : records) record = CV::WithID(record, qeltemporalxmp::Marker());
        SetRecords(records, inNotice);
    }

    std::string GetPacket() const
    {
        const std::lock_guard lock(mDisk->mLock);
        return {reinterpret_cast<const char*>(mDisk->mPacket.GetData()), mDisk->mPacket.GetSize()};
    }
    Records GetRecords() const
    {
        Records records;
        qeltemporalxmp::ReadAllMarkers(GetMeta(), records);
        return records;
    }

    bool IsWriting()
    {
        const std::lock_guard lock(mLock);
        return !mWrites.empty();
    }
    /// Ends the oldest of the writes that wait because of mWritesLater.
    void EndWrite(CV::Result inResult = 0)
    {
        std::unique_lock lock(mLock);
        // Throws if no write is waiting. The entry is copied, since it leaves the queue on the
        // next line.
        const auto [id, packet] = mWrites.at(0);
        mWrites.pop_front();
        // Whoever hears the messages below may call IsWriting or WriteXMPPacket in reply, which
        // take this lock, and it isn't recursive.
        lock.unlock();
        // A failed write leaves packet and state alone and sends no change, just the message with
        // its result.
        if (Ulvo::ResultSucceeded(inResult)) {
            Store(packet);
            SendChange(id);
        }
        if (!mPadsAtOnce) Send(CV::MediaMetaDataWriteCompleteMessage(id, mFilePath, inResult));
    }

    CV::Result Clone(const CV::BinaryData&, CV::IMediaInfoRef& outMediaInfo) const override
    {
        // The clone is this object itself, so that the switches and counters a test holds work for
        // it too.
        outMediaInfo = const_cast<TestMarkerFile*>(this);
        return 0;
    }
    CV::Guid GetContentState() const override
    {
        const std::lock_guard lock(mDisk->mLock);
        return mHasNewStateEachTime ? CV::Guid::CreateUnique() : mDisk->mState;
    }
    CV::BinaryData GetXMPPacket() override
    {
        // Failed reads count as well.
        ++mReadCount;
        if (mFailsToRead || (mLocksWhileWriting && IsWriting())) throw std::runtime_error("The file can't be opened.");
        const std::lock_guard lock(mDisk->mLock);
        return mHidesPacket ? CV::BinaryData() : mDisk->mPacket;
    }
    bool CanWriteXMPPacket() const override { return mIsWritable; }
    CV::UInt32 WriteXMPPacket(const CV::BinaryData& inPacket) override
    {
        std::unique_lock lock(mLock);
        const CV::UInt32 id = ++mLastWrite;
        mWrites.emplace_back(id, inPacket);
        lock.unlock();
        ++mWriteCount;
        // Ends the oldest waiting write, which is this one if none waited before, and sends its
        // messages before the caller has the ID.
        if (!mWritesLater) EndWrite();
        return id;
    }

    std::atomic<int> mReadCount{0}, mWriteCount{0};
    std::atomic<bool> mIsWritable{true}, mWritesLater{false}, mFailsToRead{false}, mHidesPacket{false};
    std::atomic<bool> mHasNewStateEachTime{false}, mLocksWhileWriting{false};
    std::atomic<bool> mPadsAtOnce{false}; // it adds spaces to each packet, and tells of no write's end

private:
    static std::string Serialize(const TXMPMeta& inMeta)
    {
        std::string text;
        inMeta.SerializeToBuffer(&text);
        return text;
    }
    TXMPMeta GetMeta() const
    {
        const std::string packet = GetPacket();
        TXMPMeta meta;
        meta.ParseFromBuffer(packet.data(), static_cast<XMP_StringLen>(packet.size()));
        return meta;
    }
    void SendChange(CV::UInt32 inWriteID) const
    {
        // Only the object that wrote is told the ID; the others get 0, as for a change made from
        // outside.
        for (const auto& station : mDisk->mStations)
            Ulvo::StationUtils::BroadcastMessage(
                station, CV::MediaMetaDataChangedMessage({}, station == GetStationID() ? inWriteID : 0));
    }
    // The state is renewed even if the packet is the same. With mPadsAtOnce the packet read back
    // is 2000 spaces longer than the one written.
    void Store(const CV::BinaryData& inPacket)
    {
        const std::string text(reinterpret_cast<const char*>(inPacket.GetData()), inPacket.GetSize());
        const std::string padded = text + std::string(mPadsAtOnce ? 2000 : 0, ' ');
        const std::lock_guard lock(mDisk->mLock);
        mDisk->mPacket = CV::BinaryData(padded.data(), padded.size());
        mDisk->mState = CV::Guid::CreateUnique();
    }

    // What the objects of one file share. Its lock guards packet and state, while the lock of
    // TestMarkerFile guards that object's own queue of writes.
    struct Disk {
        std::mutex mLock;
        CV::BinaryData mPacket;
        CV::Guid mState;
        std::set<CV::ImmutableString> mStations; // of all that have the file
    };
    std::shared_ptr<Disk> mDisk = std::make_shared<Disk>();
    std::mutex mLock;
    std::deque<std::pair<CV::UInt32, CV::BinaryData>> mWrites;
};
