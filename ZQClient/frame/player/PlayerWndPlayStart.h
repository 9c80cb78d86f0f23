#pragma once

#include <optional>

#include "ZQClient/data/channel/PlayInfoStruct.h"
#include "ZQClient/frame/player/PlayerWndPlayCtrl.h"

// From a click to the stream. A request has a uuid, and every answer that comes for another one is dropped.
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

protected:
    // What is to play. An empty episode id takes the index, without that the first episode.
    struct Wish {
        std::string drama_id;
        int category = 0;
        std::string episode_id;
        int episode_index = -1; // as lists show it
        std::string uuid;
        PlaySourceInfo source;
        int start_ms = -1; // below 0: where the viewer stopped
        float rate = 0;
        std::string definition;
        bool is_continuous = false; // follows another episode without a click
    };
    void PlayWish(Wish wish);
    // An episode of the album that is loaded.
    void StartEpisode(const Wish& wish);

    void PlayAgainAt(int position_ms, const std::string& definition, int state) override;
    bool IsRecovering() const override { return is_recovering_; }

    void DoClosePlayer(bool by_viewer) override;

    // What kept an episode from starting. The layer above decides about another try.
    enum Fault { FAULT_DETAIL = 1, FAULT_ADDRESS = 2, FAULT_STREAM = 6 };
    virtual void OnPlayFault(Fault fault, const std::string& errors) = 0;
    virtual void OnStreamStarting() {} // the address was handed to the engine
    void RetryStart();                 // the step that failed last

    const channel::EpisodeStruct* FindEpisode(const std::string& episode_id) const;
    bool IsAlbumLoaded() const { return !drama_detail_.episodeVo.empty(); }
    void ShowInvalidPanel(bool show);

    Wish wish_;
    channel::PlayInfoStruct play_info_;

private:
    void RequestDetail();
    void OnDetail(const std::string& uuid, const std::string& answer);
    void RequestAddress();
    void OnAddress(int number, const std::string& answer);
    void GiveToEngine(const std::string& url, int start_ms);
    void ShowAlbum();
    std::string ChooseDefinition(const channel::EpisodeStruct& episode, const std::string& wanted) const;

    int request_number_ = 0; // of the address that is waited for
    int start_ms_ = 0;
    std::string requested_definition_;
    bool is_recovering_ = false;
};
