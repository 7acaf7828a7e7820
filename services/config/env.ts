import { byEdition } from '#packages/core/markets/edition.ts'
import { CONFIGURED_ORIGINS, HOST_ORIGINS, readPageOrigin } from './options.ts'
import {
  getDefaultOfficialSiteUrl,
  resolveDataKlineOrigin,
  resolveDataMarketOrigin,
  resolveMarketDataUrl,
  resolveOperationsOrigin,
  type PageSetting,
} from './resolveOrigins.ts'
import { isDesktopHost, isNativeShell } from './shell.ts'

/** Written in by the build. */
declare const KESTRUNE_VERSION: string

const setting: PageSetting = {
  pageOrigin: readPageOrigin(),
  shell: isNativeShell() ? 'phone' : isDesktopHost() ? 'desktop' : 'browser',
  configured: CONFIGURED_ORIGINS,
}

/** Computed once, from the address that the page had when its code loaded. */
export const env = {
  APP_NAME: byEdition({ cn: '澈屿', global: 'Kestrune' }),
  APP_VERSION: KESTRUNE_VERSION,
  OPERATIONS_API_URL: resolveOperationsOrigin(setting),
  MARKET_DATA_URL: resolveMarketDataUrl(setting),
  /** Empty when the configured origin was refused. */
  DATA_KLINE_URL: HOST_ORIGINS?.data ?? resolveDataKlineOrigin(setting),
  /** Empty when the configured origin was refused. */
  DATA_MARKET_URL: HOST_ORIGINS?.data ?? resolveDataMarketOrigin(setting),
  OFFICIAL_SITE_URL: getDefaultOfficialSiteUrl(setting),
  ENABLE_PUSH_NOTIFICATIONS: true,
  /** The duration in milliseconds. */
  CACHE_DURATION: 300_000,
  /** Milliseconds that an operations request may take. */
  API_TIMEOUT: 30_000,
} as const
