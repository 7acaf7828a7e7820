import { EDITION } from '#packages/core/markets/edition.ts'
import type { Edition } from '#packages/core/markets/parseEdition.ts'

interface DesktopEditionSettings {
  displayName: string
  /** The name under which Windows groups the program's windows. */
  appId: string
  /** The site of the edition. It and its subdomains count as the product's own. */
  siteDomain: string
  /** The services of an installed program that is told nothing else. */
  apiOrigin: string
  deepLinkScheme: string
  updateFeedUrl: string
  updaterCacheDirName: string
  /** Who may have signed an installer for Windows: common names, or attributes such as "CN=…, O=…". */
  publisherNames: string[]
  /** The mainland edition has a translated text of its own instead. */
  trayTooltip: string
  aboutLegalLine: string
  crashProductName: string
  crashCompanyName: string
}

export interface DesktopEditionConfig extends DesktopEditionSettings {
  edition: Edition
}

/** The ending ".example" is reserved, so nothing ever goes to a stranger's host. */
const DESKTOP_EDITIONS: Record<Edition, DesktopEditionSettings> = {
  cn: {
    displayName: '澈屿',
    appId: 'example.kestrune.cn.desktop',
    siteDomain: 'cn.kestrune.example',
    apiOrigin: 'https://api.cn.kestrune.example',
    deepLinkScheme: 'lanqisou',
    updateFeedUrl: 'https://cn.kestrune.example/updates/',
    updaterCacheDirName: 'kestrune-cn-updater',
    publisherNames: ['Kestrune'],
    trayTooltip: '澈屿 — 盯盘中',
    aboutLegalLine: '行情与分析仅供参考，不构成投资建议。',
    crashProductName: 'Kestrune CN',
    crashCompanyName: 'Kestrune',
  },
  global: {
    displayName: 'Kestrune',
    appId: 'example.kestrune.desktop',
    siteDomain: 'kestrune.example',
    apiOrigin: 'https://api.kestrune.example',
    deepLinkScheme: 'kestrune',
    updateFeedUrl: 'https://kestrune.example/updates/',
    updaterCacheDirName: 'kestrune-updater',
    publisherNames: ['Kestrune'],
    trayTooltip: 'Kestrune — watching the market',
    aboutLegalLine: 'Market data and analysis are for information only, not investment advice.',
    crashProductName: 'Kestrune',
    crashCompanyName: 'Kestrune',
  },
}

export const DESKTOP_EDITION = getDesktopEditionConfig(EDITION)

export function getDesktopEditionConfig(edition: Edition): DesktopEditionConfig {
  return { ...DESKTOP_EDITIONS[edition], edition }
}

export function isSiteHost(hostName: string, { siteDomain }: DesktopEditionConfig): boolean {
  const name = hostName.toLowerCase()
  return name === siteDomain || name.endsWith(`.${siteDomain}`)
}
