/*
 * Works out from a landing's path, query and referrer where a visit came from. Campaign parameters
 * decide first, then a missing referrer, then the search engines, and last whether the referrer is
 * the page's own host. `knownSourceOf` only names a known site, and it adds the social sites,
 * which the classification itself counts as plain referrals.
 */
import { parseAddress } from '#services/config/address.ts'

export const CAMPAIGN_PARAMETERS = ['utm_source', 'utm_medium', 'utm_campaign', 'channel']
const MAX_FIRST_PATH_LENGTH = 200

/** Each name with its hosts, sub-domains included. The first row that matches decides. */
type SiteTable = Record<string, string[]>

const SEARCH_ENGINES: SiteTable = {
  baidu: ['baidu.com'],
  google: ['google.com', 'google.com.hk', 'google.com.tw', 'google.co.jp', 'google.co.kr'],
  bing: ['bing.com'],
  sogou: ['sogou.com'],
  so: ['so.com'],
  yahoo: ['yahoo.com', 'yahoo.co.jp'],
  naver: ['naver.com'],
  duckduckgo: ['duckduckgo.com'],
}

const SOCIAL_SITES: SiteTable = {
  wechat: ['weixin.qq.com'],
  weibo: ['weibo.com'],
  zhihu: ['zhihu.com'],
  bilibili: ['bilibili.com'],
  douyin: ['douyin.com'],
  youtube: ['youtube.com'],
}

interface LandingRecord {
  firstLandingPath: string
  seoTrafficType: 'direct' | 'campaign' | 'search-referrer' | 'referral'
  seoSearchEngine?: string
}

export function classifyTrafficSource(path: string, query: string, referrer: string, pageHost: string): LandingRecord {
  const firstLandingPath = cleanLandingPath(path, MAX_FIRST_PATH_LENGTH)
  const parameters = new URLSearchParams(query)
  // `get` returns an empty string for `?utm_source=`, so a parameter without a value makes no
  // campaign.
  if (CAMPAIGN_PARAMETERS.some((name) => parameters.get(name))) return { firstLandingPath, seoTrafficType: 'campaign' }

  const address = parseAddress(referrer)
  if (!address) return { firstLandingPath, seoTrafficType: 'direct' }
  const seoSearchEngine = findSite(SEARCH_ENGINES, address.hostname)
  if (seoSearchEngine) {
    // Baidu sends the clicks on its advertisements through this one path.
    const isPaid = seoSearchEngine === 'baidu' && address.pathname === '/baidu.php'
    return { firstLandingPath, seoTrafficType: isPaid ? 'campaign' : 'search-referrer', seoSearchEngine }
  }
  const isSameSite = withoutWww(address.hostname) === withoutWww(pageHost.toLowerCase())
  return { firstLandingPath, seoTrafficType: isSameSite ? 'direct' : 'referral' }
}

export function knownSourceOf(referrer: string): string | undefined {
  // An unreadable referrer becomes an empty host, which matches no row.
  return findSite({ ...SEARCH_ENGINES, ...SOCIAL_SITES }, parseAddress(referrer)?.hostname ?? '')
}

export function cleanLandingPath(path: string, maxLength: number): string {
  // Characters are removed before the cut, so the limit counts only those that are kept. A path
  // with nothing left becomes `/`.
  return path.replaceAll(/[^\w/.%~-]/g, '').slice(0, maxLength) || '/'
}

function findSite(sites: SiteTable, host: string): string | undefined {
  // The leading dots make the match respect label borders: `.m.baidu.com` and `.baidu.com` end
  // with `.baidu.com`, but `.notbaidu.com` does not.
  return Object.entries(sites).find(([, hosts]) => hosts.some((known) => `.${host}`.endsWith(`.${known}`)))?.[0]
}

function withoutWww(host: string): string {
  return host.replace(/^www\./, '')
}
