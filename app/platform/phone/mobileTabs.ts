/**
 * Finds the tab for a path, and then the tab whose button stands for it: `/indicator/macd` gives
 * `indicator`, which normalizes to `chart`.
 */
export type MobileTab = 'watchlist' | 'chart' | 'indicator' | 'ai' | 'education' | 'me' | 'market'

const TAB_BY_PREFIX: [prefix: string, MobileTab][] = [
  ['/home', 'watchlist'],
  ['/chart', 'chart'],
  ['/watchlist', 'watchlist'],
  ['/indicator', 'indicator'],
  ['/ai', 'ai'],
  ['/education', 'education'],
  ['/me', 'me'],
]

/** These have no button of their own in the tab bar. */
const PARENT_TAB: Partial<Record<MobileTab, MobileTab>> = { education: 'me', indicator: 'chart', market: 'chart' }

export function mobileTabForPath(path: string): MobileTab | undefined {
  // `/` is compared whole, since every path starts with it. The first matching prefix wins.
  return path === '/' ? 'watchlist' : TAB_BY_PREFIX.find(([prefix]) => path.startsWith(prefix))?.[1]
}

export function normalizeMobileTab(tab: MobileTab): MobileTab {
  return PARENT_TAB[tab] ?? tab
}
