#pragma once

// What the pages tell each other about the user's hubs and devices. The home page follows all of it.
namespace home {

inline constexpr auto hubAdded = "ZuvoHasAdded";
inline constexpr auto hubDeleted = "ZuvoHasDeleted";
inline constexpr auto hubPasswordChanged = "modifyZuvoPwd";
inline constexpr auto deviceAdded = "DeviceHasAdded";
inline constexpr auto deviceDeleted = "DeviceDeleted";
inline constexpr auto deviceRenamed = "DeviceAliasHasChange";
inline constexpr auto lastLinkageDeleted = "linkageNameNull";

// A change or deletion of a hub or a device has failed. It may have been done nevertheless, or there may be
// nothing left to be changed: lists read again.
inline constexpr auto changeUnclear = "changeUnclear";

}  // namespace home
