/*
 * Sums the bytes in use in malloc and in Ulvo's allocator.
 */
#pragma once
#include <UlvoFoundation/Allocator.h>
#include <cstddef>
#include <malloc.h>

inline std::size_t GetUsedMemory() { return mallinfo2().uordblks + Ulvo::Allocator::GetUsedSize(); }
