#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "ZQClient/core/GrowingPause.h"
#include "platform/nbase/WeakCallback.h"

// Brings pictures from the network into the cache folders, each once however many ask for it. What lies at a
// picture's path is always whole. UI thread.
//
//     wanted_poster_ = PictureCachePath(album.imageUrl);
//     GetPictureLoader().Load(album.imageUrl + BuildImageThumbnailSuffix("jpg", 382, 534), wanted_poster_,
//                             ToWeakCallback([this, path = wanted_poster_](bool ok) {
//                                 if (ok && path == wanted_poster_)
//                                     ShowPoster(path);
//                             }));
class PictureLoader {
public:
    using Callback = std::function<void(bool ok)>;
    // How far from the viewer's eye the picture will be, in pixels: 0 in view. It is asked each time that a picture is
    // chosen to be fetched, because the viewer scrolls on meanwhile.
    using Distance = std::function<int()>;

    // Calls back once: before it returns when this run has had the file already, else later. A picture is tried six
    // times, and once each time when it has been missing before: who still wants it asks again (CWantedPicture does).
    // It is not fetched when the owners of all its callbacks are gone. The nearest comes first, and of several that are
    // equally near the one that was asked for first.
    void Load(const std::string& url, const std::wstring& path, Callback callback, Distance distance = {});
    // For a file of this loader's that does not decode: drops it, and fetches it again unless it has just done so.
    void Replace(const std::wstring& path, Callback callback);
    // What came was no picture: for a while it is refused at once.
    bool IsResting(const std::wstring& path) const;
    // Calls when it is time to ask again for a picture that did not come, and has been missed so often before. While
    // none at all comes from the network, one is tried for all that are missing, the newest first and ever less; once
    // it comes, the others are asked for at once.
    void TryLater(std::function<void()> ask, int times_missed);

private:
    struct Wish {
        Callback callback;
        Distance distance;
    };

    struct Picture {
        std::string url;
        std::vector<Wish> waiting;
        int failures = 0;
        std::uint64_t try_began = 0;
        bool is_aside = false; // while it is fetched

        bool IsForgotten() const;
        int GetDistance() const;
    };

    struct Source { // of a file that has been handed out
        std::string url;
        bool was_replaced = false;
    };

    struct LateTry {
        std::function<void()> ask;
        int times_missed = 0;
        std::uint64_t due = 0;
    };

    void LookFor(const std::wstring& path);
    bool GoesAside(const std::wstring& path) const;
    bool MustWait(const std::wstring& path) const;
    void FetchNext();
    void OnFetched(const std::wstring& path, bool ok, bool was_refused);
    void Finish(const std::wstring& path, bool ok);
    void Rest(const std::wstring& path);
    void ScheduleLate();
    void TryLate();

    std::map<std::wstring, Picture> wanted_; // by path
    std::map<std::wstring, Source> sources_;
    std::deque<std::wstring> queue_;
    int fetching_ = 0;
    int fetching_aside_ = 0;
    std::set<std::string> servers_;                 // that have brought some
    std::map<std::wstring, std::uint64_t> resting_; // until when
    std::set<std::wstring> missing_;                // those that have failed, until they come
    std::set<std::wstring> silent_;                 // those that have kept their thread in vain
    std::map<std::string, std::uint64_t> kept_by_;  // when one of a server's has last done so

    std::vector<LateTry> late_; // who has been missed least often first, then the newest
    nbase::WeakCallbackFlag next_late_;
    bool is_cut_off_ = false; // none has come since one failed
    std::uint64_t next_probe_ = 0;
    GrowingPause between_probes_{std::chrono::seconds(1), std::chrono::seconds(1)};
};

PictureLoader& GetPictureLoader();

// The cache file of a picture: made of its address without a thumbnail suffix, and of a mark where the same picture is
// kept in several sizes. Empty for an address without a picture's extension. In the folder for albums unless another
// is given.
std::wstring PictureCachePath(const std::string& url, const std::string& size_mark = {},
                              const std::wstring& folder = {});
