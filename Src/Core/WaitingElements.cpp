/*
 * Flattens an element with all its parts into a run of packed lines and builds the tree again from
 * them. Pack writes a start line, the values, the references, the parts and an end line; Unpack
 * reads them back in one pass, with a recursion for each part. Packed lines and rebuilt elements
 * lie in separate arenas, so rewinding the second leaves the first alone.
 */
#include <Core/WaitingElements.h>

namespace CV {

PackedLines WaitingElements::Keep(const Object& inElement)
{
    Pack(inElement);
    return mLines.MoveTo(mPacked);
}

void WaitingElements::Pack(const Object& inElement)
{
    mLines.AddStart(inElement.mClassName, inElement.mIndex, inElement.mVersion, inElement.mIDs);
    for (const Object::Value* value = inElement.mFirstValue; value; value = value->mNext)
        mLines.Add(value->mIsOtherKind ? kLine_Binary : kLine_Text, value->mName, -1, value->GetText());
    for (const Object::Value* reference = inElement.mFirstReference; reference; reference = reference->mNext)
        mLines.Add(reference->mIsOtherKind ? kLine_UniqueReference : kLine_Reference, reference->mName,
                   reference->mIndex, reference->GetText());
    for (const Object* part = inElement.mFirstObject; part; part = part->mNext) Pack(*part);
    mLines.Add(kLine_End, inElement.mClassName);
}

Object& WaitingElements::Unpack(PackedLine& ioLine) // from its start to its end
{
    Object& element = mUnpacked.Make<Object>(mUnpacked, mNames[ioLine.mName]);
    element.SetHeader(ioLine.GetVersion(), ioLine.mNumber,
                      ioLine.HasIDs() ? &mUnpacked.Make<StoredIDs>(ioLine.GetIDs()) : nullptr);
    // Each nested call stops at the end line of its own part, so the end line seen here is that of
    // this element.
    while (ioLine.ReadNext() && ioLine.mKind != kLine_End) {
        const LineKind kind = ioLine.mKind;
        if (kind == kLine_Start) element.AddObject(Unpack(ioLine));
        else if (kind == kLine_Text || kind == kLine_Binary)
            element.AddValue(mNames[ioLine.mName], ioLine.mText, kind == kLine_Binary);
        else element.AddReference(mNames[ioLine.mName], ioLine.mNumber, ioLine.mText, kind == kLine_UniqueReference);
    }
    return element;
}

WaitingElements::Unpacked::Unpacked(WaitingElements& ioElements, PackedLines inLines)
    : mArena(ioElements.mUnpacked), mStart(mArena.GetMark())
{
    PackedLine line(inLines);
    // Unpack expects to stand on the start line already, as it does when it calls itself for a
    // part.
    line.ReadNext();
    mElement = &ioElements.Unpack(line);
}

}
