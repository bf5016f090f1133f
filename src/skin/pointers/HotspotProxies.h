#pragma once

namespace lumora {

class SkinElement;

/// Sets `isProxy`, `isProxyChild` and `proxyList` of an element that has read its properties. A proxy replaces the
/// hotspots that are built after it, for as long as it exists.
void JoinHotspotProxies(SkinElement& element);

} // namespace lumora
