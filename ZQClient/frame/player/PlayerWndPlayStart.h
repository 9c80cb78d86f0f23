#pragma once

#include "ZQClient/data/channel/DownloadTask.h"
#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/data/local/PlaceQuestion.h"
#include "ZQClient/frame/player/PlayerWndPlayCtrl.h"
#include "ZQClient/ui/player/PlayerSkipTip.h"

// From a click to the engine. A new wish makes the answers to the one before void.
//
//     PlayWish          ends what plays; the window shows what comes
//     AskWhereStopped   asks for the viewer's newest place, on whatever device
//     RequestDetail     asks for the album with its episodes, unless they are there
//     StartEpisode      finds the episode and the place to begin at; for a file, StartFile does
//     RequestAddress    asks for the stream, in a quality that the viewer may have
//     GiveToEngine      CPlayerWndPlaying hears what becomes of it
class CPlayerWndPlayStart : public CPlayerWndPlayCtrl {
public:
    // ---- CPlayerInterface
    void DoBeforePlayLocalEpisode(const std::wstring& path, const std::wstring& title) override;
    bool PlayUrl(const std::wstring& title, const std::string& url, const PlaySourceInfo& source) override;
    bool PlayEpisode(const std::string& drama_id, int category, const std::string& episode_id, const std::string& uuid,
                     const PlaySourceInfo& source, int start_ms, float rate, const std::string& definition) override;
    bool Play(const std::string& drama_id, int category, const std::string& uuid, const PlaySourceInfo& source,
              int flag) override;
    bool PlayEpisodeOfDrama(const std::string& drama_id, int category, int episode_index, const std::string& uuid,
                            const PlaySourceInfo& source, int start_ms, float rate,
                            const std::string& definition) override;
    bool PlayFromHistory(const std::string& drama_id, int category, const std::string& episode_id,
                         const std::string& uuid, const PlaySourceInfo& source, int start_ms, float rate,
                         const std::string& definition) override;
    std::function<void()> GetWayBack() override;

    bool Start() override;
    bool Stop(int flag) override;

protected:
    // Ends what plays and begins with another film or episode. Of a file the details may be known already.
    void PlayWish(Wish wish, const channel::DramaDetailStruct& known = {});

    void PlayAgain(int state) override;
    void BeginThere() override;
    void GiveToEngine();
    void OnEngineIncomplete() override { StopWithNotice(L"STRID_ENGINE_INCOMPLETE"); }
    void RetryStart(); // the step that failed last
    // A film that has stood for long goes on where the viewer has watched on elsewhere meanwhile, else as is given. So
    // does one that was held back from strangers, for whoever has signed in then.
    void GoOn(const std::function<void()>& here, bool was_held_back);

    // What kept an episode from starting or going on. The layer above decides about another try.
    enum Fault { FAULT_DETAIL = 1, FAULT_ADDRESS = 2, FAULT_STREAM = 6, FAULT_STALL = 9 };
    virtual void OnPlayFault(Fault fault, const std::string& errors) = 0;
    virtual void OnStreamStarting() = 0; // the engine is about to get its address
    virtual void OnKeptBack() = 0;       // the service keeps the address from this viewer
    void StopEngine();
    void OnAddress(const std::string& definition, const std::string& answer); // that was asked for

    // Covers the picture when nothing can be played, and offers another try.
    void ShowInvalidPanel(bool show);
    void StopWithNotice(const std::wstring& text_id); // where another try would not help
    CPlayerSkipTip::Marks GetSkipMarks() const;
    bool NeedsOnlyLogin() const; // the episode is free, but nobody is signed in
    const channel::EpisodeStruct* FindEpisode(const std::string& id) const; // of the album that is loaded
    std::string ChooseDefinition(const channel::EpisodeStruct& episode) const;
    void AskForAddress(const std::string& definition, std::function<void(const std::string& answer)> callback);

    channel::PlayInfoStruct play_info_;
    bool is_refused_ = false;         // the service has answered, but gives no film
    bool is_away_ = false;            // the service does not answer, something else answers for it, or it has a fault
    nbase::WeakCallbackFlag request_; // what is waited for; only the last thing counts
    PlaceQuestion question_;          // where the film begins or goes on
    bool has_stream_ = false;         // the engine has one, though that may have broken off

private:
    void CompleteWish(Wish& wish, bool is_same_album) const;
    void Prepare(Wish wish, const channel::DramaDetailStruct& known = {});
    void ForgetAlbum(const std::wstring& title);
    bool HasAlbumOf(const Wish& wish) const;
    void AskWhereStopped();
    void Begin(); // as soon as the album and the place where the viewer stopped are there
    void StartFile();
    void StartAddress(const std::string& url); // none: the file is missing
    void RequestDetail();
    void OnDetail(const std::string& answer);
    void StartEpisode(); // the wish's, of the album that is loaded
    void RequestAddress();
    void GoOnAt(const channel::HistoryAlbumStruct& place);

    bool may_have_grown_ = false; // the album, since its episodes were loaded
};
