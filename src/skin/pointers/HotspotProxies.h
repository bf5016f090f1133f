#pragma once

namespace lumora {

class SkinElement;

/// Sets `isProxy`, `isProxyChild` and `proxyList` of an element that has read its properties. A proxy stands in for the
/// hotspots that are built after it, for as long as it lives.
void JoinHotspotProxies(SkinElement& element);

} // namespace lumora
