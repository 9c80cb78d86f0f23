#include "ZQClient/frame/player/TryWatchEndWindow.h"

#include "ZQClient/data/pay/VipPayStruct.h"

void CZimZimTryWatchEndWindow::InitWindow() {}
void CZimZimTryWatchEndWindow::ShowLoginEntry(bool) {}
void CZimZimTryWatchEndWindow::SetDiscountInfo(const pay::VipDiscountGoods&) {}
