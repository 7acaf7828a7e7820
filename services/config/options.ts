import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'

/** An empty text is not configured. */
export interface ConfiguredOrigins {
  operations: string
  marketData: string
  dataKline: string
  dataMarket: string
  officialSite: string
  /** The official site of a desktop window that shows the development page. */
  desktopDevelopmentSite: string
}

export const OFFICIAL_SITE_ORIGIN = `https://${DESKTOP_EDITION.siteDomain}`

const LOCAL_DATA_SERVICE = 'http://127.0.0.1:8020'

export const CONFIGURED_ORIGINS: ConfiguredOrigins = {
  // The empty text means the page's own origin.
  operations: '',
  marketData: LOCAL_DATA_SERVICE,
  dataKline: LOCAL_DATA_SERVICE,
  dataMarket: LOCAL_DATA_SERVICE,
  officialSite: OFFICIAL_SITE_ORIGIN,
  desktopDevelopmentSite: '',
}
