/*
 * Writes the Content-Security-Policy text for the application's windows. Two presets, for
 * installed windows and for the development server, hand their extra sources to one generator,
 * which sets them behind fixed defaults and joins the directives. The site's addresses are derived
 * from the edition, which is DESKTOP_EDITION unless the caller passes another.
 */
import { DESKTOP_EDITION, isSiteHost, type DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'

/**
 * Most lists extend the generator's own sources. But defaultSrc, objectSrc and frameSrc are taken
 * as they are, so a caller that sets one must name 'self' itself.
 */
interface PolicyConfig {
  defaultSrc?: readonly string[]
  scriptSrc?: readonly string[]
  styleSrc?: readonly string[]
  imgSrc?: readonly string[]
  fontSrc?: readonly string[]
  connectSrc?: readonly string[]
  mediaSrc?: readonly string[]
  objectSrc?: readonly string[]
  frameSrc?: readonly string[]
  workerSrc?: readonly string[]
  allowInlineScript?: boolean
  allowInlineStyle?: boolean
  allowEval?: boolean
  reportUri?: string
}

const SELF = "'self'"
const INLINE = "'unsafe-inline'"
const LOCAL_SOURCES = ['http://localhost:*', 'ws://localhost:*', 'http://127.0.0.1:*', 'ws://127.0.0.1:*']

/** The policy of installed windows. Besides the site they reach the two services, also for pictures. */
export function getProductionCSP(serviceOrigins: readonly string[], edition = DESKTOP_EDITION): string {
  // The source https: covers pictures from every https host but no plain http address, so the
  // service origins have to be named beside it.
  return generateCSP({
    allowInlineStyle: true,
    imgSrc: ['https:', ...serviceOrigins],
    connectSrc: [...siteConnectSources(edition), ...serviceOrigins],
    mediaSrc: [...siteMediaSources(edition), 'blob:'],
  })
}

/** The development server writes inline scripts, and its page talks to whatever runs on this machine. */
export function getDefaultCSP(edition = DESKTOP_EDITION): string {
  return generateCSP({
    allowInlineScript: true,
    allowInlineStyle: true,
    imgSrc: ['https:'],
    connectSrc: [...LOCAL_SOURCES, ...siteConnectSources(edition)],
    mediaSrc: [...siteMediaSources(edition), 'blob:'],
  })
}

/** Returns the value of the header "Content-Security-Policy". */
export function generateCSP(config: PolicyConfig): string {
  const { scriptSrc = [], styleSrc = [], imgSrc = [], fontSrc = [] } = config
  const { connectSrc = [], mediaSrc = [], workerSrc = [], frameSrc, reportUri } = config
  const scripts = [...when(config.allowInlineScript, INLINE), ...scriptSrc, ...when(config.allowEval, "'unsafe-eval'")]
  const directives: Record<string, readonly string[] | undefined> = {
    'default-src': config.defaultSrc ?? [SELF],
    'script-src': [SELF, ...scripts],
    'style-src': [SELF, ...when(config.allowInlineStyle, INLINE), ...styleSrc],
    'img-src': [SELF, 'data:', 'blob:', ...imgSrc],
    'font-src': [SELF, 'data:', ...fontSrc],
    'connect-src': [SELF, ...connectSrc],
    'media-src': [SELF, ...mediaSrc],
    'object-src': config.objectSrc ?? ["'none'"],
    'frame-src': frameSrc,
    'worker-src': [SELF, 'blob:', ...workerSrc],
    'manifest-src': [SELF],
    'base-uri': [SELF],
    'form-action': [SELF],
    'report-uri': reportUri === undefined ? undefined : [reportUri],
  }
  // An undefined list leaves its directive out, and frame-src then falls back to default-src. An
  // empty list is truthy and leaves the bare directive name, which allows nothing.
  return Object.entries(directives)
    .flatMap(([directive, sources]) => (sources ? [[directive, ...sources].join(' ')] : []))
    .join('; ')
}

function siteConnectSources(edition: DesktopEditionConfig): string[] {
  const { siteDomain, apiOrigin } = edition
  // A wildcard matches subdomains only, so the bare domain needs a source of its own in both
  // schemes.
  const site = ['https', 'wss'].flatMap((scheme) => [`${scheme}://${siteDomain}`, `${scheme}://*.${siteDomain}`])
  const api = URL.canParse(apiOrigin) ? new URL(apiOrigin) : undefined
  // An apiOrigin that does not parse leaves api undefined and ends here too, as does a host that
  // the site's sources already cover.
  if (api?.protocol !== 'https:' || isSiteHost(api.hostname, edition)) return site
  // Taking host and not hostname keeps the port: an API on port 8443 gets its wss source on 8443
  // as well.
  return [...site, apiOrigin, `wss://${api.host}`]
}

function siteMediaSources({ siteDomain }: DesktopEditionConfig): string[] {
  return [`https://${siteDomain}`, `https://*.${siteDomain}`]
}

function when(isAllowed: boolean | undefined, source: string): string[] {
  return isAllowed ? [source] : []
}
