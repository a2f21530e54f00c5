/*
 * Holds the matrix that says which outputs each channel goes to, and hands it to the renderer that
 * applies it. The matrix changes through an action whose step swaps it with the one in the
 * component, so doing and undoing are the same move. Each swap notifies, and AppendHash makes the
 * hash depend on the matrix.
 */
#include <CV/Audio/IAudioChannelMatrix.h>
#include <CV/Core/ClassIDs.h>
#include <Component/AudioComponentImpl.h>
#include <Core/Action.h>
#include <Core/CreatableClass.h>
#include <Utils/ExpectVersion.h>
#include <Utils/MakeCopy.h>

namespace CV {

class AudioChannelMatrix final : public IAudioChannelMatrix,
                                 public IAudioProcessor,
                                 public ISerializeable,
                                 public AudioComponentImpl {
    ULVO_OBJECT(AudioChannelMatrix, IAudioChannelMatrix, IAudioProcessor, ISerializeable, AudioComponentImpl)
public:
    AudioChannelMatrix() : AudioComponentImpl(kAudioComponentType_ChannelMatrix) {}
    using AudioComponentImpl::CopyInit;
    IComponentRef Clone() const override { return MakeCopy(*this); }

    // Refers to the live matrix, which a later SwapMatrix changes. Copy it to keep the former one.
    const ChannelMatrix& GetMatrix() const override { return mMatrix; }
    IActionRef CreateSetMatrixAction(const ChannelMatrix& inMatrix) override;
    // Leaves the former matrix in ioMatrix, which is what lets the step undo itself.
    void SwapMatrix(ChannelMatrix& ioMatrix)
    {
        mMatrix.swap(ioMatrix);
        NotifyChanged(); // so that no file of the former sound is played on
    }

    SInt32 GetDelay() const override { return 0; }
    Result CreateRenderer(const SN::IAudioRenderContextRef& inContext, SN::IAudioProcessorRef& outProcessor) override
    {
        return SN::SonariumFactory::CreateAudioChannelMatrixRenderer(inContext, GetFrameRate(), mMatrix, outProcessor);
    }
    void AppendHash(AudioHashAccumulator& ioHash, bool inForce) override;

    static constexpr StoredClass kStored{"AudioChannelMatrix", kAudioChannelMatrixClassID, 1};
    const StoredClass& GetStoredClass() const override { return kStored; }
    void Serialize(StoredPart& ioPart) override
    {
        ExpectVersion(ioPart.GetVersion(), GetVersion());
        AudioComponentImpl::Serialize(ioPart);
    }

private:
    ChannelMatrix mMatrix;
};

CV_CREATABLE_CLASS(AudioChannelMatrix)

namespace {
struct ComponentSetMatrix {
    struct SetMatrix {
        InterfaceRef<AudioChannelMatrix> mComponent;
        // Always the matrix that is not in use. With A in the component and B here, Do puts B into
        // the component and A here, and Undo swaps them back.
        ChannelMatrix mOtherMatrix;
        void Do() { mComponent->SwapMatrix(mOtherMatrix); }
        void Undo() { Do(); }
    };
    SetMatrix mStep;
    void Commit(const ITransactionRef& inTransaction) const { AddStep(inTransaction, mStep); }
};
}

IActionRef AudioChannelMatrix::CreateSetMatrixAction(const ChannelMatrix& inMatrix)
{
    // The step holds its own copy of inMatrix, and the component stays as it is until the step is
    // done.
    return CreateAction(ComponentSetMatrix{{this, inMatrix}});
}

void AudioChannelMatrix::AppendHash(AudioHashAccumulator& ioHash, bool inForce)
{
    // Adds each channel ahead of its outputs, so both the keys and the routing count.
    for (const auto& [channel, outputs] : mMatrix) {
        ioHash.AddValue(channel);
        for (const UInt32 output : outputs) ioHash.AddValue(output);
    }
}

}
