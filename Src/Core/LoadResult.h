#pragma once
#include <CV/Core/SerializationErrors.h>
#include <CV/Core/Types.h>
#include <Core/OneOwner.h>
#include <new>

namespace CV {
// Makes a result of what ends a load: classes throw what they like at a damaged document, and no caller has to know it.
template <class Load> Result MakeLoadResult(Load inLoad)
{
    const CopyAllowance copies;
    try {
        return inLoad();
    } catch (const exIncomingObjectVersionTooOld&) {
        return kResult_ObjectVersionTooOld;
    } catch (const exIncomingObjectVersionTooNew&) {
        return kResult_ObjectVersionTooNew;
    } catch (const exIncomingObjectVersionUnsupported&) {
        return kResult_ObjectVersionUnsupported;
    } catch (const exOperationCanceled&) {
        return kResult_Canceled;
    } catch (const std::bad_alloc&) {
        return Ulvo::kResult_OutOfMemory;
    } catch (...) {
        return kResult_DocumentUnreadable;
    }
}
}
