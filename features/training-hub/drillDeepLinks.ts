/** Links from messages open the page with these. Nothing reads them, so they only go from the address. */
export const DRILL_DEEP_LINK_PARAMS = ['drillOfficial', 'drillReview', 'share', 'drillChallenge']

export function handleDrillDeepLinkOnce(): void {
  const { pathname, search, hash } = location
  // Parsing would write the other parameters anew, and change them.
  const kept = search
    .slice(1)
    .split('&')
    .filter((part) => part && !DRILL_DEEP_LINK_PARAMS.includes(part.split('=')[0]!))
  const query = kept.length > 0 ? `?${kept.join('&')}` : ''
  if (query !== search) history.replaceState(history.state, '', pathname + query + hash)
}
