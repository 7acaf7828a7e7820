/*
 * Checks which origin each service gets for a given page, shell and configuration, and that a
 * request address stays on the operations origin. The resolvers take the setting as an argument,
 * so the rows need no real page or build.
 */
import { expect, test } from 'vitest'
import { OFFICIAL_SITE_ORIGIN, type ConfiguredOrigins } from './options.ts'
import { resolveOperationsUrl } from './resolveOperationsUrl.ts'
import {
  getDefaultOfficialSiteUrl,
  resolveDataMarketOrigin,
  resolveMarketDataUrl,
  resolveOperationsOrigin,
  resolvePublicDataKlineOrigin,
  type PageSetting,
} from './resolveOrigins.ts'

const PAGE = 'https://app.example'
const REMOTE = 'https://ops.example'
const DEVELOPMENT = 'http://localhost:5173'

/**
 * Starts with nothing configured, so that a row names only the origins that decide its result.
 */
function at(
  pageOrigin: string,
  configured: Partial<ConfiguredOrigins> = {},
  shell: PageSetting['shell'] = 'browser',
): PageSetting {
  const nothing = {
    operations: '',
    marketData: '',
    dataKline: '',
    dataMarket: '',
    officialSite: '',
    desktopDevelopmentSite: '',
  }
  return { pageOrigin, shell, configured: { ...nothing, ...configured } }
}

// Each row computes its origin while the table is built; the test body only compares. The
// upper-case scheme shows that configured text is matched before any parsing normalises it, and
// port 9000 shows that a local host alone does not make a development page.
test.each([
  [
    'an https page never calls plain http',
    resolveOperationsOrigin(at(PAGE, { operations: 'HTTP://ops.example' })),
    PAGE,
  ],
  ['nor for market data', resolveMarketDataUrl(at(PAGE, { marketData: 'http://data.example' })), PAGE],
  ['the development page calls itself', resolveOperationsOrigin(at(DEVELOPMENT, { operations: REMOTE })), DEVELOPMENT],
  ['another local page does not', resolveOperationsOrigin(at('http://localhost:9000', { operations: REMOTE })), REMOTE],
  ['a desktop page falls back to the site', resolveOperationsOrigin(at('', {}, 'desktop')), OFFICIAL_SITE_ORIGIN],
  [
    'the phone takes market data from operations',
    resolveMarketDataUrl(at(PAGE, { operations: `${REMOTE}//` }, 'phone')),
    REMOTE,
  ],
  [
    'a refused market origin stays empty',
    resolveDataMarketOrigin(at(PAGE, { dataMarket: 'ftp://x', dataKline: REMOTE })),
    '',
  ],
  ['no market origin means the bar origin', resolveDataMarketOrigin(at('', { dataKline: REMOTE }, 'desktop')), REMOTE],
  ['a browser page is its own site', getDefaultOfficialSiteUrl(at(PAGE, { officialSite: REMOTE })), PAGE],
  ['the phone shell is not', getDefaultOfficialSiteUrl(at(PAGE, { officialSite: `${REMOTE}/` }, 'phone')), REMOTE],
  [
    'desktop development may name one',
    getDefaultOfficialSiteUrl(at(DEVELOPMENT, { desktopDevelopmentSite: `${REMOTE}/x` }, 'desktop')),
    REMOTE,
  ],
])('%s', (_, origin, expected) => {
  expect(origin).toBe(expected)
})

// An accepted value comes back as a bare origin, without its trailing slash or surrounding spaces.
// Empty text means the page's own origin, while a refused value gives an empty result, so the two
// cases stay distinct. Port 8020 is the one explicit port accepted here.
test.each([
  ['https://data.example:8020/', 'https://data.example:8020'],
  [' https://data.example ', 'https://data.example'],
  ['', PAGE],
  ['https://data.example:8021', ''],
  ['https://data.example/v5', ''],
  ['https://data.example/?a', ''],
  ['https://user@data.example', ''],
  ['http://data.example', ''],
  ['data.example', ''],
])('the data origin %j is %j on an https page', (value, origin) => {
  expect(resolvePublicDataKlineOrigin(value, PAGE)).toBe(origin)
})

// A target on the same origin is returned untouched, fragment included. Another host, port or
// scheme keeps only its path and query, which are put on the base. In the address with an `@`, the
// real host is what follows that sign. The address with a space cannot be parsed, so its host is
// cut off as text. The last target has no scheme and counts as a path.
test.each([
  ['users/me', REMOTE, `${REMOTE}/users/me`],
  ['/api/v1/users/me', `${REMOTE}/api/v1/`, `${REMOTE}/api/v1/users/me`],
  ['/api/v1/users/me', `${REMOTE}/api`, `${REMOTE}/api/v1/users/me`],
  [`${REMOTE}/a#b`, REMOTE, `${REMOTE}/a#b`],
  ['https://thief.example/a?b#c', REMOTE, `${REMOTE}/a?b`],
  ['https://ops.example:8443/a', REMOTE, `${REMOTE}/a`],
  ['http://ops.example/a', REMOTE, `${REMOTE}/a`],
  ['https://ops.example@thief.example/a', REMOTE, `${REMOTE}/a`],
  ['https://bad host/a', REMOTE, `${REMOTE}/a`],
  ['//thief.example/a', REMOTE, `${REMOTE}//thief.example/a`],
])('a request for %s on %s goes to %s', (target, base, address) => {
  expect(resolveOperationsUrl(target, base)).toBe(address)
})
