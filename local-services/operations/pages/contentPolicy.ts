import { PORT_SETTINGS } from '#local-services/readSettings.ts'
import type { SignInMethods } from '#packages/core/wire/identities.ts'

/** The page looks for the data service at its standard port only. */
const DATA_ORIGIN = `http://127.0.0.1:${PORT_SETTINGS.dataPort.standard}`

/**
 * What the page may load, call and run; anything that no row allows is refused. A feature that needs more adds it
 * here, as narrowly as it can. Journeys fail when a page breaks these rules; what a worker breaks shows only in the
 * browser's console.
 */
const SOURCES: Record<string, string[]> = {
  'default-src': ["'none'"],
  'script-src': ["'self'"],
  // React and the code editor write style attributes.
  'style-src': ["'self'", "'unsafe-inline'"],
  'img-src': ["'self'", 'data:', 'blob:'],
  'font-src': ["'self'", 'data:'],
  'media-src': ["'self'"],
  'connect-src': ["'self'", DATA_ORIGIN],
  'worker-src': ["'self'", 'blob:'],
  'manifest-src': ["'self'"],
  'base-uri': ["'none'"],
  'form-action': ["'none'"],
  // No other program's page can show the signed-in workspace in a frame and lead the user's clicks.
  'frame-ancestors': ["'none'"],
}

/** What the scripts of the providers need, with which a user signs in. */
const SIGN_IN_SOURCES: Record<'google' | 'apple', Record<string, string>> = {
  google: {
    'script-src': 'https://accounts.google.com/gsi/client',
    'style-src': 'https://accounts.google.com/gsi/style',
    'connect-src': 'https://accounts.google.com/gsi/',
    'frame-src': 'https://accounts.google.com/gsi/',
  },
  apple: {
    'script-src': 'https://appleid.cdn-apple.com/appleauth/static/jsapi/appleid/',
    'connect-src': 'https://appleid.apple.com',
  },
}

/** Returns the value of the header "Content-Security-Policy". */
export function contentPolicyFor({ google, apple }: SignInMethods): string {
  const more = [google && SIGN_IN_SOURCES.google, apple && SIGN_IN_SOURCES.apple].filter((sources) => sources)
  const directives = new Set([...Object.keys(SOURCES), ...more.flatMap((sources) => Object.keys(sources!))])
  return [...directives]
    .map((name) => [name, ...(SOURCES[name] ?? []), ...more.flatMap((sources) => sources![name] ?? [])].join(' '))
    .join('; ')
}
