/*
 * Checks what the main process lets its pages do: the policy they run under, the headers of their
 * service requests and answers, and which addresses count as own pages or may open in the system's
 * browser. The first tests call the policy and header code directly with made-up origins, while
 * the later ones go through a host from openTestHost. Tests that need a header object or a host
 * create their own, so no tab id or blocked-link notice carries over from one to the next.
 */
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'
import { getDesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { getProductionCSP } from './csp.ts'
import { resolveTrustedApiOrigins, TrustedApiHeaders } from './trustedApiHeaders.ts'

const SERVICE = 'http://127.0.0.1:8030'

test('the policy of installed windows runs no inline script and reaches the site and both services', () => {
  // The API lies outside the site's domain and has a port, so it must appear as two extra sources,
  // both with 8443.
  const edition = {
    ...getDesktopEditionConfig('global'),
    siteDomain: 'site.example',
    apiOrigin: 'https://api.example:8443',
  }
  // Comparing the split list also pins the order of the directives. There is no frame-src or
  // report-uri, because the preset sets neither.
  expect(getProductionCSP([SERVICE], edition).split('; ')).toEqual([
    "default-src 'self'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: https: ${SERVICE}`,
    "font-src 'self' data:",
    `connect-src 'self' https://site.example https://*.site.example wss://site.example wss://*.site.example https://api.example:8443 wss://api.example:8443 ${SERVICE}`,
    "media-src 'self' https://site.example https://*.site.example blob:",
    "object-src 'none'",
    "worker-src 'self' blob:",
    "manifest-src 'self'",
    "base-uri 'self'",
    "form-action 'self'",
  ])
})

/**
 * Only the origin of a base address counts: the path /api/ is dropped, so every path of the
 * service is trusted. The desktop address parses but is left out for its scheme.
 */
const createHeaders = () =>
  new TrustedApiHeaders(resolveTrustedApiOrigins([`${SERVICE}/api/`, 'kestrune://desktop', '']), {
    clientVersion: '1.2.3',
    clientPlatform: 'linux',
  })

test('the services hear who asks from the host, whatever the page has written', () => {
  const headers = createHeaders()
  // The odd spelling is deliberate. The origin must be trimmed and lowercased before it equals
  // "null", and the two forbidden headers must be found whatever their case.
  const prepare = (pageId: number, method = 'GET') =>
    headers.prepareTrustedApiRequestHeaders({
      url: `${SERVICE}/api/v1/users/me`,
      method,
      pageId,
      headers: { origin: ' NULL ', 'x-trace-id': 'mine', 'X-KESTRUNE-User-Name': 'root', Authorization: 'Bearer 1' },
    })
  const first = prepare(7)
  // An exact match, so the user name must be gone without a replacement, and the old lowercase
  // origin and trace id may not remain beside the new ones.
  expect(first).toEqual({
    Authorization: 'Bearer 1',
    Origin: 'kestrune://desktop',
    'X-Client-Type': 'electron',
    'X-Client-Version': '1.2.3',
    'X-Client-Platform': 'linux',
    'X-Trace-Id': expect.stringMatching(/^trace_electron_[\da-f-]{36}$/),
    'X-Request-Id': expect.stringMatching(/^request_electron_[\da-f-]{36}$/),
    'X-Tab-Id': expect.stringMatching(/^tab_[\da-f-]{36}$/),
  })
  // The tab id is stored under the page id at its first request, so page 7 gets the same one again
  // and page 8 a new one.
  expect(prepare(7)['X-Tab-Id']).toBe(first['X-Tab-Id'])
  expect(prepare(8)['X-Tab-Id']).not.toBe(first['X-Tab-Id'])
  // A preflight, recognized in lowercase too, returns before the client headers are added, but
  // after the page's own have been removed and the origin replaced.
  expect(prepare(7, 'options')).toEqual({ Authorization: 'Bearer 1', Origin: 'kestrune://desktop' })
})

test('other addresses keep their headers, and only an answer for the desktop is translated', () => {
  const headers = createHeaders()
  const own = { Origin: 'null', 'X-Trace-Id': 'mine' }
  const request = { url: 'http://127.0.0.1:9999/', method: 'GET', headers: own, pageId: 1 }
  // The port alone makes this a foreign origin. toBe asks for the very same object, so not even
  // the "null" origin is touched.
  expect(headers.prepareTrustedApiRequestHeaders(request)).toBe(own)
  const allow = (url: string, origin: string) =>
    headers.prepareTrustedApiResponseHeaders({
      url,
      method: 'GET',
      status: 200,
      pageId: 1,
      headers: { 'access-control-allow-origin': [origin] },
    })
  // Only the first answer meets both conditions, a trusted address and the desktop origin as the
  // allowed one. The wildcard fails the second, port 9999 the first.
  expect([
    allow(SERVICE, 'kestrune://desktop'),
    allow(SERVICE, '*'),
    allow('http://127.0.0.1:9999', 'kestrune://desktop'),
  ]).toEqual([
    { 'Access-Control-Allow-Origin': ['null'] },
    { 'access-control-allow-origin': ['*'] },
    { 'access-control-allow-origin': ['kestrune://desktop'] },
  ])
})

test('a chart window borrows the token for a few readings of the data service, and nobody else does', async () => {
  const { shell, openMainWindow, openChartWindow } = openTestHost()
  const [main, chart] = [await openMainWindow(), await openChartWindow()]
  const tokenOf = ({ pageId }: { pageId: number }, method: string, path: string, headers = {}, port = 8020) =>
    shell.hooks!.request({ url: `http://127.0.0.1:${port}${path}`, method, headers, pageId })['Authorization']
  // toEqual treats an undefined property as a missing one, so the four cases absent from the
  // expected object are those that must get no token. They fail by method, path, port and window
  // in turn, and a header that the page brings itself is kept.
  expect({
    quotes: tokenOf(chart, 'POST', '/v5/k/quotes'),
    reference: tokenOf(chart, 'GET', '/v5/k/reference/trade_cal?exchange=SSE'),
    own: tokenOf(chart, 'POST', '/v5/k/quotes', { Authorization: 'Bearer mine' }),
    preflight: tokenOf(chart, 'OPTIONS', '/v5/k/quotes'),
    bars: tokenOf(chart, 'GET', '/v5/k/bars'),
    operations: tokenOf(chart, 'POST', '/v5/k/quotes', {}, 8030),
    ofMainWindow: tokenOf(main, 'POST', '/v5/k/quotes'),
  }).toEqual({ quotes: 'Bearer lent', reference: 'Bearer lent', own: 'Bearer mine' })
})

test('only the program’s own pages are trusted', () => {
  const { navigation, shell } = openTestHost()
  const page = (path: string) => pathToFileURL(join(shell.rendererFolder, path)).href
  // A query and a fragment do not matter, and "..hidden" is an ordinary name inside the folder,
  // although it begins like a step out of it.
  const trusted = [page('index.html') + '?mode=chart#x', page('..hidden/a.js')]
  // join has already resolved the dots, so the first two are plain addresses outside the folder.
  // The encoded slash and the unparsable text must give false and not throw.
  const foreign = [
    page('../settings.json'),
    page('../renderer-other/index.html'),
    'http://127.0.0.1:5173/',
    'file://server/index.html',
    `${page('a')}%2Fb`,
    '',
  ]
  // Filtering for the wrongly judged addresses makes a failure show which ones they are.
  expect(trusted.filter((url) => !navigation.isTrustedRendererUrl(url))).toEqual([])
  expect(foreign.filter((url) => navigation.isTrustedRendererUrl(url))).toEqual([])
  expect(openTestHost({ isDevelopment: true }).navigation.isTrustedRendererUrl('http://127.0.0.1:5173/')).toBe(true)
})

// A user name in the address blocks the link for the news host but not for the host in the fourth
// row. Plain localhost depends on packaged, while other schemes stay blocked even in an unpackaged
// host.
test.each([
  { url: 'https://news.example/a', packaged: true, opens: true },
  { url: 'http://news.example/a', packaged: true, opens: true },
  { url: 'https://user@news.example/', packaged: true, opens: false },
  { url: 'https://user@www.cn.kestrune.example/', packaged: true, opens: true },
  { url: 'http://localhost:8080/', packaged: true, opens: false },
  { url: 'http://localhost:8080/', packaged: false, opens: true },
  { url: 'mailto:a@b.example', packaged: false, opens: false },
  { url: 'javascript:alert(1)', packaged: false, opens: false },
  { url: 'file:///etc/passwd', packaged: false, opens: false },
  { url: 'no address', packaged: false, opens: false },
])('$url in the system’s browser (packaged: $packaged): $opens', ({ url, packaged, opens }) => {
  const { navigation, shell } = openTestHost()
  // This is set after the host was created, so the check has to read it at each call: the two
  // localhost rows differ in nothing else.
  shell.packaged = packaged
  expect(navigation.isSystemBrowserUrl(url)).toBe(opens)
})

test('a link leads to the user’s browser, and a blocked one to one notice in a while', async () => {
  const host = openTestHost()
  const { shell } = host
  host.navigation.registerNavigationGuards()
  const window = await host.openMainWindow()
  for (const url of ['https://news.example/', 'mailto:a@b.example', 'nonsense']) shell.emit('open-link', window, url)
  expect(shell.openedLinks).toEqual(['https://news.example/'])
  // Two of the three links are blocked in quick succession, but only the first, the mailto one,
  // gets a box.
  expect(shell.boxes).toEqual([
    {
      message: '已拦截一个无法打开的链接',
      detail: '出于安全考虑，澈屿只在系统浏览器中打开 http/https 网页链接，mailto: 类型的链接已被拦截。',
      button: '知道了',
    },
  ])
})
