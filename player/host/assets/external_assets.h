// The assets of sprite icons. An icon names the type of its asset by a symbol, under which a plug-in has registered a
// class; the asset is made when it is first needed and stays until the run is released. Its properties lie in the
// icon's data, its media in a record of the icon's file or in a file that the icon is linked to.
//
// Media that no sprite shows and that have not changed may be purged, the longest unused first; they are read again
// for the next sprite.
#pragma once

#include <string>
#include <vector>

#include "player/host/assets/modlet_asset.h"

namespace player {

// --- The icons' assets ---
// kWrongState: the icon names no type; kNoAssetType: no plug-in has it.
ZelError FindOrCreateAsset(NodeId icon, ModletAssetPtr& out);
ModletAssetPtr LookupAsset(NodeId icon);  // null until it has been made
std::vector<ModletAssetPtr> AllAssets();  // in the order of their icons
void RemoveAsset(NodeId icon);            // unless a sprite shows it
void FreeAssetTable();                    // with those that are shown: the run ends, or begins anew
std::string AssetTypeOf(NodeId icon);

// --- Memory ---
int64_t AssetMemoryInUse();          // by loaded media, as their plug-ins tell
int64_t PurgeAssets(int64_t bytes);  // how many were freed

// --- An icon's file ---
void SetIconFile(NodeId icon, std::string_view path);  // for the rest of the run, in place of the author's

// --- The types: read from the registry when the session starts ---
void StartAssetTypes();
void StopAssetTypes();
std::string AssetTypesText();  // for people who look for a fault: symbol, name and file of each

}  // namespace player
