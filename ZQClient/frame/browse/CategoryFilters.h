#pragma once

#include <map>
#include <string>
#include <vector>

#include "ZQClient/data/channel/DramaFilterStruct.h"
#include "ZQClient/data/http/DataCenterStruct.h"

// The filters that the service offers, and what the viewer has chosen of them. Each channel keeps its own choices.
class CCategoryFilters {
public:
    using Channel = channel::DramaFilterChannelStruct;
    using Item = channel::DramaFilterItemStruct;

    // Choices that are still on offer stay; for the others, the first of their group counts.
    void SetChannels(std::vector<Channel> channels);
    const std::vector<Channel>& GetChannels() const { return channels_; }
    const Channel& GetChannel() const; // the chosen one, or one that has nothing

    void ChooseChannel(int id) { channel_id_ = id; }
    void Choose(const Item& item) { choices_[GetChannel().id][item.screeningType] = item.params; }
    const Item* GetChosen(const std::string& screening_type) const;

    CategoryFilterQuery MakeQuery() const; // for the first page
    std::string GetSummary() const;        // "Series·Japan·2025"

private:
    std::vector<Channel> channels_;
    int channel_id_ = 0;
    std::map<int, std::map<std::string, std::string>> choices_; // params, by channel and screening type
};
