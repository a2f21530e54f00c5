#pragma once
#include <CV/Core/Results.h>
#include <CV/Core/SerializationErrors.h>
#include <functional>
#include <qelcore/Debug.h>
#include <stdexcept>
#include <utility>

// What a class may throw while it is read, and the result that either road makes of it.
inline const std::pair<std::function<void()>, CV::Result> kErrorsOfReading[] = {
    {[] { throw CV::exIncomingObjectVersionUnsupported("Shape", 3); }, CV::kResult_ObjectVersionUnsupported},
    {[] { throw CV::exOperationCanceled(); }, CV::kResult_Canceled},
    {[] { throw std::bad_alloc(); }, CV::kResult_OutOfMemory},
    {[] { throw CV::exInvalidKey("a b"); }, CV::kResult_DocumentUnreadable},
    {[] { throw CV::exMapInsertionFailure("Markers", 1); }, CV::kResult_DocumentUnreadable},
    {[] { QELCORE_REQUIRE(false); }, CV::kResult_DocumentUnreadable},
    {[] { throw std::out_of_range(""); }, CV::kResult_DocumentUnreadable}};
