/*
 * Supplies the surroundings in which a whole project can be built, saved and loaded. The
 * constructor makes media descriptions, keys them by path and installs a provider for them, and
 * the destructor takes the provider away again, so a host must outlive the work done with it.
 * Import turns a description into media, and MakeLoadSupport answers what a load asks for with the
 * same renderer and effects. EveryTypeFilter is the video effect that such a load finds by its
 * match name.
 */
#pragma once
#include <CV/CV.h>
#include <Component/TestFilters.h>
#include <DVD/TestDVDHost.h>
#include <Media/TestMediaInfo.h>
#include <Mixing/TestSourceFactory.h>
#include <Track/TestCutlistFactory.h>
#include <Track/TestTransition.h>

/// A video effect with one parameter of each type.
class EveryTypeFilter : public TestVideoFilter {
public:
    // Names and mDefaults belong together by index, ten of each: "Amount" is at 4 and so is the
    // float. Whoever adds a parameter must add to both at the same place. The false given here
    // does not set the type, since the overrides below answer from mDefaults.
    EveryTypeFilter() : TestVideoFilter("UW.Everything")
    {
        for (const char* const name :
             {"Count", "Choice", "Seed", "Color", "Amount", "Angle", "Invert", "Center", "Text", "Curves"})
            mParams.push_back({name, false});
        // This means "Curves", the binary one, and holds only while that name stays last.
        mParams.back().mControlType = kDataControl;
    }

    CV::IVideoFilterRef Clone() const override { return CV::MakeObject<EveryTypeFilter>(*this); }
    // The type follows from the alternative that the default holds: index 4 holds a float, so the
    // answer is ParamTypeOf<float>. An index past the end throws std::out_of_range, here and in
    // the two methods below.
    CV::SInt32 GetParameterType(CV::UInt32 inIndex) const override
    {
        return std::visit([]<class T>(const T&) { return ZB::ParamTypeOf<T>::value; }, mDefaults.at(inIndex));
    }
    void GetParameterDefaultValue(CV::UInt32 inIndex, ZB::ParamValueBase& outValue) const override
    {
        std::visit([&](const auto& inValue) { Store(outValue, inValue); }, mDefaults.at(inIndex));
    }
    // Numbers get a range, and the point, the text and the binary data leave both outputs as they
    // were. Since bool counts as an integral type, "Invert" runs from false to true.
    void GetParameterRange(CV::UInt32 inIndex, ZB::ParamValueBase& outLower,
                           ZB::ParamValueBase& outUpper) const override
    {
        const auto setRange = [&]<class T>(const T&) {
            if constexpr (std::is_floating_point_v<T>) {
                // T is named because kBound is a float: for the double parameter, deduction would
                // pick ParamValue<float> and write through the wrong type.
                Store<T>(outLower, -kBound);
                Store<T>(outUpper, kBound);
            } else if constexpr (std::is_integral_v<T>) {
                Store(outLower, std::numeric_limits<T>::min());
                Store(outUpper, std::numeric_limits<T>::max());
            }
        };
        std::visit(setRange, mDefaults.at(inIndex));
    }

private:
    using Value = std::variant<CV::SInt32, CV::UInt32, CV::SInt64, CV::UInt64, float, double, bool, Point,
                               CV::UTF16String, ZB::BinaryData>;
    static constexpr CV::SInt32 kDataControl = 9;
    static constexpr float kBound = 1000;

    // The cast is unchecked, so outValue must really be a ParamValue of exactly T. Callers have to
    // make it after the type that GetParameterType gives.
    template <class T> static void Store(ZB::ParamValueBase& outValue, const T& inValue)
    {
        static_cast<ZB::ParamValue<T>&>(outValue).SetValue(inValue);
    }

    // The type of each initialiser picks the alternative, so the casts and suffixes matter: 1.0f
    // becomes a float and 1.0 a double.
    std::vector<Value> mDefaults{CV::SInt32(1),
                                 CV::UInt32(1),
                                 CV::SInt64(1),
                                 CV::UInt64(1),
                                 1.0f,
                                 1.0,
                                 false,
                                 Point{0.5, 0.5},
                                 CV::UTF16String(u"Text"),
                                 ZB::BinaryData("flat", 4)};
};

/// A host that has all that the library can ask for: media, effects, transitions, renderers and a DVD template.
/// Its files lie in a folder of its own, which documents that are kept call "/films".
class WholeHost {
public:
    static constexpr const char* kKeptFolder = "/films";
    // File names are appended directly, so the slash at the end is needed.
    static constexpr const char* kTemplateFolder = "DVD Templates/Travel/Beach/";
    static constexpr const char* kAudioEffect = "Reverb";
    static constexpr CV::SInt32 kAudioEffectDelay = 64; // samples

    WholeHost()
    {
        constexpr CV::SInt64 kFrames = 1500;
        // 60 * 48000 is 2,880,000 samples, a minute at 48000 per second. The 1500 frames above
        // also make a minute at 25 per second.
        constexpr CV::SInt64 kSamples = 60 * 48000;
        const auto makeSound = [&](ZB::AudioChannelType inType) {
            const auto source = CV::MakeObject<TestAudioSource>(kSamples, kTestSampleRate, inType);
            return TestMediaInfo::Create({}, {}, {source});
        };
        // The key must be the very path that GetPath gives, as Import looks it up so. For the
        // preview and the proxy, Write puts a file in the folder and its result is the key.
        mFiles = {{GetPath("beach.mov"), TestMediaInfo::CreateFilm(kFrames)},
                  {GetPath("harbour.mov"), TestMediaInfo::CreateFilm(kFrames)},
                  {GetPath("storm.mov"), TestMediaInfo::CreateFilm(kFrames)},
                  {GetPath("title.mov"), TestMediaInfo::CreateVideo(kFrames)},
                  {GetFolder().Write("preview.mov", "frames"), TestMediaInfo::CreateVideo(kFrames)},
                  {GetFolder().Write("proxy.mov", "frames"), TestMediaInfo::CreateVideo(kFrames)},
                  {GetPath("voice.wav"), makeSound(ZB::kAudioChannelType_Mono)},
                  {GetPath("music.wav"), makeSound(ZB::kAudioChannelType_51)}};
        CV::SetMediaInfoProvider(TestMediaInfoProvider::Create(mFiles));

        // The folder must exist before the two template files are written. They are empty, and
        // AddMenus names them by path.
        std::filesystem::create_directories(GetFolder().GetNative() / kTemplateFolder);
        for (const char* const name : {"a_s_mm.vlx", "a_s_sm.vlx"})
            GetFolder().Write(kTemplateFolder + std::string(name), "");
    }
    // The destructor of a copy would take the provider away while the first host still needs it.
    WholeHost(const WholeHost&) = delete;
    ~WholeHost()
    {
        ReleaseRenderedFiles();
        CV::SetMediaInfoProvider({});
    }

    const TestFolder& GetFolder() const { return mRenderer->mFolder; }
    CV::UTF16String GetPath(const std::string& inName) const { return GetFolder().GetPath(inName); }
    CV::ISourceFactoryRef GetSourceFactory() const { return mRenderer; }
    const TestIntrinsicFactories& GetIntrinsics() const { return mIntrinsics; }

    // Throws std::out_of_range for a name that the constructor did not list. Title and
    // modification state are set on the shared description, always to the same values, so
    // importing a file twice changes nothing.
    CV::IMediaRef Import(const std::string& inName) const
    {
        const TestMediaInfo::Ref file = mFiles.at(GetPath(inName));
        file->mTitle = Ulvo::MakeString(inName);
        file->mModificationState = {"first", 5};
        CV::IMediaRef media;
        CV::MediaFactory::CreateFileMedia(file, {}, {}, kTestSampleRate, /*inIgnoreVideo=*/false,
                                          /*inIgnoreAudio=*/false, /*inSingleAudioChannel=*/-1, 0, media);
        return media;
    }

    // Each call makes a fresh support, with inProject as the project to load into.
    // "UW.NotInstalled" is left out of what is installed here, though AddEffects uses it.
    CV::IProjectLoadSupportRef MakeLoadSupport(const CV::IProjectRef& inProject,
                                               CV::ProjectLoadType inType = CV::kProjectLoadType_Open) const
    {
        const auto support = CV::MakeObject<LoadSupport>(inType, inProject);
        support->mSourceFactory = mRenderer;
        support->InstallVideo("OJ.KVRN Opacity", TestIntrinsicFactory::GetOpacityParams());
        support->InstallVideo("OJ.KVRN Motion", TestIntrinsicFactory::GetMotionParams());
        // Value and delay equal those of WholeProject::MakeReverb, so a loaded reverb meets the
        // one it was saved from.
        support->InstallAudio(kAudioEffect, {0.5f}, kAudioEffectDelay);
        support->InstallAudio("Internal Volume Stereo");
        support->InstallAudio("Internal Channel Volume Stereo", {0.5f, 0.5f});
        return support;
    }

    /// A rendered file holds the sound that it was made of.
    void ReleaseRenderedFiles() const
    {
        mRenderer->ForgetFiles();
        mCutlists->mUpdates.clear();
        TestDVDHost::TakeCalls();
    }

    // A document saved in "/tmp/a" names "/tmp/a/beach.mov" and is kept with "/films/beach.mov".
    // FromKeptDocument turns this back, which is exact only if the text had no "/films" of its
    // own.
    std::string ToKeptDocument(const std::string& inText) const
    {
        return ReplaceAll(inText, GetFolder().GetNative(), kKeptFolder);
    }
    std::string FromKeptDocument(const std::string& inText) const
    {
        return ReplaceAll(inText, kKeptFolder, GetFolder().GetNative());
    }

private:
    struct LoadSupport : TestEffectLoadSupport {
        using TestEffectLoadSupport::TestEffectLoadSupport;
        CV::ISourceFactoryRef GetSourceFactory() override { return mSourceFactory; }
        // A new filter is made for each question, if only to compare its name. Other names go on
        // to the base class, which knows those given to InstallVideo.
        CV::IVideoFilterRef FindVideoFilter(const CV::ImmutableString& inMatchName) override
        {
            const CV::IVideoFilterRef filter = CV::MakeObject<EveryTypeFilter>();
            return inMatchName == filter->GetMatchName() ? filter : TestEffectLoadSupport::FindVideoFilter(inMatchName);
        }
        // Only the wipe is known. Other names get an empty reference without asking the base
        // class.
        CV::ITransitionRef FindTransition(const CV::ImmutableString& inMatchName) override
        {
            const CV::ITransitionRef wipe = CV::MakeObject<TestTransition>();
            return inMatchName == wipe->GetMatchName() ? wipe : CV::ITransitionRef();
        }
        CV::IDVDMenuInfoRef CreateDVDMenuInfo(const CV::UTF16String& inInstanceString) override
        {
            return mMenus->CreateDVDMenuInfo(inInstanceString);
        }
        CV::IDVDMenuItemInfoRef CreateDVDMenuItemInfo(CV::UInt32 inID, CV::UInt32 inType) override
        {
            return mMenus->CreateDVDMenuItemInfo(inID, inType);
        }

        CV::ISourceFactoryRef mSourceFactory;
        // Serves only to make menu and item infos for the two methods above, and so needs no
        // project.
        const CV::IProjectLoadSupportRef mMenus =
            CV::MakeObject<TestDVDHost::DVDLoadSupport>(CV::IProjectRef(), TestDVDHost::DVDLoadSupport::kNothing);
    };

    static std::string ReplaceAll(std::string inText, const std::string& inOld, const std::string& inNew)
    {
        // The search goes on behind the new text, so a replacement that contains the old text is
        // not replaced again: "a" to "aa" in "a" gives "aa" and ends. inOld must not be empty.
        for (auto place = inText.find(inOld); place != inText.npos; place = inText.find(inOld, place + inNew.size()))
            inText.replace(place, inOld.size(), inNew);
        return inText;
    }

    // Owns the folder too, so GetFolder and GetPath work from the start of the constructor's body.
    const CV::InterfaceRef<TestSourceFactory> mRenderer = CV::MakeObject<TestSourceFactory>();
    const TestIntrinsicFactories mIntrinsics;
    const TestCutlistFactory::Installed mCutlists;
    TestMediaInfoProvider::Files mFiles;
};
