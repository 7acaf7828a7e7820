/*
 * Chooses the origin of each service from the page's own origin, the shell and the configured
 * values. The operations origin is the fallback for market data, and the bar origin for the data
 * market. The two data origins pass a strict check that can refuse them with an empty text,
 * whereas the others fall back to another origin. Nothing is stored, so the same setting gives the
 * same result.
 */
import { httpOriginOf, isLocalHostName, parseAddress, withoutTrailingSlashes } from './address.ts'
import { OFFICIAL_SITE_ORIGIN, type ConfiguredOrigins } from './options.ts'

const DEVELOPMENT_PORTS = ['3000', '5173', '5174', '5175', '5176', '8080', '4173', '4174']
const DATA_SERVICE_PORT = '8020'

/** Describes where the page is running. */
export interface PageSetting {
  /** Empty for a page that was not loaded over http(s), as on the desktop. */
  pageOrigin: string
  shell: 'browser' | 'desktop' | 'phone'
  configured: ConfiguredOrigins
}

export function resolveOperationsOrigin({ pageOrigin, configured }: PageSetting): string {
  const origin = configured.operations.trim()
  if (isMixedContent(origin, pageOrigin)) return pageOrigin
  // The development server passes the calls on.
  if (isDevelopmentPage(pageOrigin) && isRemote(origin)) return pageOrigin
  return origin || pageOrigin || OFFICIAL_SITE_ORIGIN
}

export function resolveMarketDataUrl(setting: PageSetting): string {
  const { pageOrigin, shell, configured } = setting
  const origin = configured.marketData.trim()
  if (origin) return isMixedContent(origin, pageOrigin) ? pageOrigin : withoutTrailingSlashes(origin)
  // A phone skips its page origin and takes the operations origin.
  return (shell !== 'phone' && pageOrigin) || withoutTrailingSlashes(resolveOperationsOrigin(setting))
}

/** The data service gets the user's token, so its origin is taken in a strict form only; empty when refused. */
export function resolvePublicDataKlineOrigin(value: string, pageOrigin: string): string {
  if (!value.trim()) return httpOriginOf(pageOrigin)
  const address = parseAddress(value.trim())
  if (!address || isMixedContent(address.origin, pageOrigin)) return ''
  if (address.port && address.port !== DATA_SERVICE_PORT) return ''
  if (address.username || address.password || address.pathname !== '/' || address.search || address.hash) return ''
  return httpOriginOf(address.href)
}

export function resolveDataKlineOrigin({ pageOrigin, configured }: PageSetting): string {
  return resolvePublicDataKlineOrigin(configured.dataKline, pageOrigin)
}

export function resolveDataMarketOrigin(setting: PageSetting): string {
  const origin = resolvePublicDataKlineOrigin(setting.configured.dataMarket, setting.pageOrigin)
  return setting.configured.dataMarket.trim() ? origin : origin || resolveDataKlineOrigin(setting)
}

export function getDefaultOfficialSiteUrl({ pageOrigin, shell, configured }: PageSetting): string {
  const site = configured.officialSite.trim() || pageOrigin || OFFICIAL_SITE_ORIGIN
  const override = configured.desktopDevelopmentSite.trim()
  if (shell === 'phone') return withoutTrailingSlashes(site)
  if (shell === 'desktop' && isDevelopmentPage(pageOrigin) && isRemote(override)) return httpOriginOf(override)
  return pageOrigin || httpOriginOf(site) || OFFICIAL_SITE_ORIGIN
}

function isMixedContent(origin: string, pageOrigin: string): boolean {
  return pageOrigin.startsWith('https://') && /^http:\/\//i.test(origin)
}

function isDevelopmentPage(pageOrigin: string): boolean {
  const page = parseAddress(pageOrigin)
  return page !== undefined && isLocalHostName(page.hostname) && DEVELOPMENT_PORTS.includes(page.port)
}

/**
 * The first test must stay first: it is false for text that does not parse, on which `new URL`
 * would throw.
 */
function isRemote(origin: string): boolean {
  return httpOriginOf(origin) !== '' && !isLocalHostName(new URL(origin).hostname)
}
