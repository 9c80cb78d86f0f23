#pragma once

#include "ZQClient/data/channel/AlbumStruct.h"

// What a card shows of the records of other lists.
namespace channel {

struct FilteredDramaStruct;
struct FollowingDramaStruct;
struct SingleFollowingRelateDrama;

AlbumStruct ToAlbumStruct(const FilteredDramaStruct& drama);  // an id or score that is no number gives 0
AlbumStruct ToAlbumStruct(const FollowingDramaStruct& drama); // with its landscape picture
AlbumStruct ToAlbumStruct(const SingleFollowingRelateDrama& drama);

} // namespace channel
