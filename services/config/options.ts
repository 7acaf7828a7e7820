import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import { readServiceOrigins, SERVICE_ORIGINS_META } from '#packages/core/desktop/serviceOrigins.ts'
import { httpOriginOf } from './address.ts'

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

/** Where the films lie that are too large for the page's own code. The empty text means the page's own origin. */
export const TEACH_VIDEO_MEDIA_ORIGIN = ''

const LOCAL_DATA_SERVICE = 'http://127.0.0.1:8020'

/** Where the desktop host runs the services of this page. */
export const HOST_ORIGINS = readServiceOrigins(
  globalThis.document?.querySelector?.(`meta[name="${SERVICE_ORIGINS_META}"]`)?.getAttribute('content'),
)

/** Empty for a desktop page, whose address leads nowhere outside its window. */
export function readPageOrigin(): string {
  return HOST_ORIGINS ? '' : httpOriginOf(globalThis.location?.origin ?? '')
}

export const CONFIGURED_ORIGINS: ConfiguredOrigins = {
  // The empty text means the page's own origin.
  operations: HOST_ORIGINS?.operations ?? '',
  marketData: HOST_ORIGINS?.data ?? LOCAL_DATA_SERVICE,
  dataKline: LOCAL_DATA_SERVICE,
  dataMarket: LOCAL_DATA_SERVICE,
  // The operations service also serves the pages of the site.
  officialSite: HOST_ORIGINS?.operations ?? OFFICIAL_SITE_ORIGIN,
  desktopDevelopmentSite: '',
}
