#pragma once
#include <CV/CV.h>
#include <UlvoFoundation/Path.h>
#include <filesystem>
#include <fstream>
#include <string>

// The library opens no media file itself: an importer of the host describes each one. This one reads two kinds.
//
//     Sea.wav      a sound file, through the library's own reader
//     Beach.take   stands for a film, which would need a decoder. It is a text with the frames a second and the number of
//                  frames, "25 500". The sound file beside it, Beach.wav, is its sound

/// The picture of a take. A host that renders has it answer an interface of its own too, which gives the frames.
class TakePicture : public CV::IVideoSource, public ZB::ISource {
    ULVO_OBJECT(TakePicture, CV::IVideoSource, ZB::ISource)
public:
    TakePicture(double inFramesPerSecond, CV::SInt64 inFrameCount)
        : mFrameRate(inFramesPerSecond), mDuration(inFrameCount, mFrameRate)
    {
    }
    CV::FrameRate GetFrameRate() const override { return mFrameRate; }
    CV::ParamRect GetFrameRect() const override { return {0, 0, 1920, 1080}; }
    CV::TickTime GetDuration(double inRateFactor) const override { return mDuration * inRateFactor; }

private:
    const CV::FrameRate mFrameRate;
    const CV::TickTime mDuration;
};

/// A file with a picture, a sound or both. It answers IMediaFile too, or it would count as generated and lose its frame
/// rate. One that has a timecode or markers also answers IMediaMetaData.
class MediaFile : public CV::IMediaInfo, public CV::IMediaFile {
    ULVO_OBJECT(MediaFile, CV::IMediaInfo, CV::IMediaFile)
public:
    MediaFile(const CV::UTF16String& inPath, const ZB::ISourceRef& inPicture, const ZB::ISourceRef& inSound)
        : mPath(inPath), mPicture(inPicture), mSound(inSound)
    {
    }
    CV::UInt32 GetStreamCount(const CV::Guid& inMediaType) const override
    {
        return GetStreamSource(inMediaType, /*inIndex=*/0) ? 1 : 0;
    }
    ZB::ISourceRef GetStreamSource(const CV::Guid& inMediaType, CV::SInt32) const override
    {
        return inMediaType == CV::kMediaType_Video ? mPicture : mSound;
    }
    CV::Guid GetImplementationID() const override { return CV::Guid("0B0D2C5E-6A0F-4C39-9D5B-5A1E7C1F2A64"); }
    CV::UTF16String GetFilePath() const override { return mPath; }
    CV::UTF16String GetTitle(CV::UInt32) const override { return Ulvo::PathUtils::GetFilePart(mPath); }
    bool IsVideoFile() const override { return bool(mPicture); }
    CV::BinaryData GetModificationState() const override
    {
        std::error_code error; // the file may be gone by now
        const auto time = std::filesystem::last_write_time(Ulvo::PathUtils::ToNativePath(mPath), error);
        const std::string state = Ulvo::MakeStdString(mPath) + std::to_string(time.time_since_epoch().count());
        return {state.data(), state.size()};
    }
    CV::Result Clone(const CV::BinaryData&, CV::IMediaInfoRef& outMediaInfo) const override
    {
        outMediaInfo = CV::MakeObject<MediaFile>(mPath, mPicture, mSound);
        return CV::kResult_Success;
    }

private:
    const CV::UTF16String mPath;
    const ZB::ISourceRef mPicture, mSound; // one of them may be empty
};

/// Opens the files that the user imports, and those of a project when it is opened.
class Importer : public CV::IMediaInfoProvider {
    ULVO_OBJECT(Importer, CV::IMediaInfoProvider)
public:
    CV::Result FindMediaInfo(CV::MediaDescription& ioDescription, CV::IMediaInfoRef& outMediaInfo) override
    {
        std::filesystem::path path = Ulvo::PathUtils::ToNativePath(ioDescription.mFilePath);
        if (!exists(path)) return CV::kResult_MediaFileNotFound;
        ZB::ISourceRef picture;
        if (path.extension() == ".take") {
            double framesPerSecond = 0;
            CV::SInt64 frameCount = 0;
            std::ifstream(path) >> framesPerSecond >> frameCount;
            if (framesPerSecond <= 0 || frameCount <= 0) return CV::kResult_FileUnreadable;
            picture = CV::MakeObject<TakePicture>(framesPerSecond, frameCount);
            path.replace_extension(".wav");
        }
        const ZB::ISourceRef sound(SN::OpenAudioFile(Ulvo::MakeString(path.native())));
        if (!picture && !sound) return CV::kResult_MediaNotSupported;
        outMediaInfo = CV::MakeObject<MediaFile>(ioDescription.mFilePath, picture, sound);
        return CV::kResult_Success;
    }
};
