/*
 * Starting and cancelling an offline render do nothing; no callback is called.
 */
#include "instrument/core/velmora.h"

void Velmora::StartOfflineRender(float, float, const std::string&, std::function<void(float)>,
                                 std::function<void(bool)>, bool) {}
void Velmora::CancelOfflineRender(bool) {}
