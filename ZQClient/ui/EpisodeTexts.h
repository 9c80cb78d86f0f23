#pragma once

#include <string>

// How many episodes an album has, its score and other counts. The texts hold markers, "[KEY]", which a label replaces
// by the words of its language.

enum EpisodeKind { EPISODES_UPDATING = 1, EPISODES_ALL = 2 };
// Empty for another kind and for a count of 0 or less.
std::wstring FormatEpisodeCountText(int kind, int count);

// By the update status of a detail record: 1 coming, 2 and 3 updating, 4 complete; empty for another.
std::wstring FormatAlbumEpisodeStatusText(int status, int count);

std::wstring FormatScore(float score); // one decimal and a point, whatever the locale
// A text id: "9.1", with what a language puts beside it; empty while there is no score.
std::wstring FormatScoreId(float score);

std::wstring GroupDigits(std::wstring number); // "117,278", as the service writes its counts

// Up to 9 characters. What is longer gives -1 and an empty text.
int FormatIntoShortBuffer(wchar_t (&buffer)[10], const wchar_t* format, ...);
