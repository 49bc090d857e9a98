#pragma once
#include "host/op.h"

// PDF objects of an open document.

struct ObxTable {
  static constexpr const char* name = "Obx";
  static constexpr unsigned top = 57;
};

template <unsigned Selector, class Signature>
using ObxOp = HostOp<ObxTable, Selector, Signature>;

/// Gets each entry of a container; answering 0 stops. May raise: the error ends the enumeration and arrives
/// at the caller's frame. For an array the key is the null object.
using HostObjEnumProc = HostBool (*)(ObxObj key, ObxObj value, void* data);

inline constexpr ObxOp<1, HostBool(ObxObj, ObxObj)> HostObjEqual{};
inline constexpr ObxOp<2, std::int32_t(ObxObj)> HostObjGetType{};
inline constexpr ObxOp<3, HostBool(ObxObj)> HostObjIsIndirect{};
inline constexpr ObxOp<4, HostBool(ObxObj container, HostObjEnumProc, void* data)> HostObjEnum{};
inline constexpr ObxOp<5, HostObjDoc(ObxObj)> HostObjGetDoc{};
inline constexpr ObxOp<6, ObxObj()> HostObjNewNull{};
inline constexpr ObxOp<7, ObxObj(HostObjDoc, HostBool indirect, std::int32_t)> HostObjNewInteger{};
inline constexpr ObxOp<8, ObxObj(HostObjDoc, HostBool indirect, HostFixed)> HostObjNewFixed{};
inline constexpr ObxOp<9, ObxObj(HostObjDoc, HostBool indirect, HostBool)> HostObjNewBoolean{};
inline constexpr ObxOp<10, ObxObj(HostObjDoc, HostBool indirect, HostAtom)> HostObjNewName{};
inline constexpr ObxOp<11, ObxObj(HostObjDoc, HostBool indirect, const char* bytes, std::int32_t length)>
    HostObjNewString{};
inline constexpr ObxOp<12, ObxObj(HostObjDoc, HostBool indirect, std::int32_t room)> HostObjNewArray{};
inline constexpr ObxOp<13, ObxObj(HostObjDoc, HostBool indirect, std::int32_t room)> HostObjNewDict{};
/// The data are taken at once; with encode set they are stored with FlateDecode. Length -1: to the end.
inline constexpr ObxOp<14, ObxObj(HostObjDoc, HostBool indirect, HostStream source, std::int32_t start,
                                  HostBool encode, ObxObj attributes, ObxObj parameters, std::int32_t length)>
    HostObjNewStream{};
inline constexpr ObxOp<15, void(ObxObj)> HostObjDestroy{};
inline constexpr ObxOp<16, std::int32_t(ObxObj)> HostObjGetInteger{};
inline constexpr ObxOp<17, HostFixed(ObxObj)> HostObjGetFixed{};
inline constexpr ObxOp<18, HostBool(ObxObj)> HostObjGetBoolean{};
inline constexpr ObxOp<19, HostAtom(ObxObj)> HostObjGetName{};
/// The host keeps the bytes until the document closes; null for anything but a string.
inline constexpr ObxOp<20, const char*(ObxObj, std::int32_t* length)> HostObjGetString{};
/// The null object when absent; reads a stream's dictionary too.
inline constexpr ObxOp<21, ObxObj(ObxObj dict, HostAtom key)> HostDictGet{};
/// A direct value is shared, not copied; a value of another document is copied; the null object removes the
/// key.
inline constexpr ObxOp<22, void(ObxObj dict, HostAtom key, ObxObj value)> HostDictPut{};
inline constexpr ObxOp<23, void(ObxObj dict, HostAtom key)> HostDictRemove{};
inline constexpr ObxOp<24, HostBool(ObxObj dict, HostAtom key)> HostDictKnown{};
inline constexpr ObxOp<25, ObxObj(ObxObj array, std::int32_t index)> HostArrayGet{};
/// Replaces; an index at or beyond the end extends the array.
inline constexpr ObxOp<26, void(ObxObj array, std::int32_t index, ObxObj value)> HostArrayPut{};
/// Inserts before the index; every index beyond the end appends.
inline constexpr ObxOp<27, void(ObxObj array, std::int32_t index, ObxObj value)> HostArrayInsert{};
/// Removes the first equal element.
inline constexpr ObxOp<28, void(ObxObj array, ObxObj value)> HostArrayRemove{};
inline constexpr ObxOp<29, std::int32_t(ObxObj array)> HostArrayGetLength{};
inline constexpr ObxOp<31, ObxObj(ObxObj stream)> HostStreamGetDict{};
inline constexpr ObxOp<32, HostStream(ObxObj stream, std::int32_t mode)> HostStreamOpenDecoded{};
inline constexpr ObxOp<34, ObxObj(HostObjDoc)> HostObjDocGetRoot{};
inline constexpr ObxOp<43, std::int32_t(ObxObj)> HostObjGetID{};
inline constexpr ObxOp<45, ObxObj(HostObjDoc, std::int32_t number)> HostObjDocGetObjByID{};
inline constexpr ObxOp<51, ObxObj(ObxObj, HostObjDoc target, HostBool deep)> HostObjCopy{};
inline constexpr ObxOp<52, void(ObxObj array, std::int32_t index)> HostArrayRemoveNth{};
/// A copy that the caller frees with HostMemFree.
inline constexpr ObxOp<57, char*(ObxObj, std::int32_t* length)> HostObjCopyString{};

inline constexpr std::int32_t kHostStreamDecoded = 2;  ///< The one mode of HostStreamOpenDecoded.
inline constexpr std::int32_t kHostArrayEnd = 0x7FFFFFFE;
