// The page's service worker, served as `/sw.js`. It keeps the files of `/assets/` as they are used, asks the network
// first for everything else of the page, and leaves the services alone. Without a network, every address of the app
// gets the page that was kept last. It is built by itself, so it imports only types.
//
// Each build has a cache of its own. Earlier caches stay as long as a page lives that was open when this worker took
// over, because the server keeps the files of one earlier build only.
import type { ServiceWorkerMessage } from '#packages/core/wire/serviceWorker.ts'

declare const self: ServiceWorkerGlobalScope
/** Written in by the build: the path of the page's first script, whose hash covers every other file. */
declare const KESTRUNE_ENTRY: string

const CACHE_PREFIX = 'kestrune:'
const CACHE_NAME = CACHE_PREFIX + KESTRUNE_ENTRY
/** A worker is stopped whenever it is idle, so the ids of those pages are kept in its cache. */
const EARLIER_PAGES = '/earlier-pages'
/** The key of the app's page, which is the same at all its addresses. */
const APP_PAGE = '/'
const ASSET_PATHS = /\/assets\/[^"'\s]+/g

self.addEventListener('message', (event) => {
  const message = event.data as ServiceWorkerMessage
  if (message === 'tell-entry') event.ports[0]?.postMessage(KESTRUNE_ENTRY)
  if (message === 'take-over') event.waitUntil(self.skipWaiting())
  if (typeof message === 'object') event.waitUntil(Promise.all([keepPage(event), keepFiles(message.keep)]))
})

self.addEventListener('activate', (event) => event.waitUntil(takeOver()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const { origin, pathname } = new URL(request.url)
  if (request.method !== 'GET' || origin !== self.location.origin || pathname.startsWith('/api/')) return
  // A video is read in ranges, which a cache cannot hold.
  if (request.headers.has('Range')) return
  if (request.mode === 'navigate') event.respondWith(fetchPage(event, request).catch(() => findPage(pathname)))
  else if (pathname.startsWith('/assets/')) event.respondWith(fromCacheFirst(event, pathname))
  else event.respondWith(fromNetworkFirst(event, pathname))
  if (request.mode === 'navigate') event.waitUntil(dropUnusedCaches())
})

/** A page on Android has its notifications shown by this worker. */
self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(bringPageBack())
})

async function bringPageBack(): Promise<void> {
  const [lastUsed] = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  await (lastUsed ? lastUsed.focus() : self.clients.openWindow(APP_PAGE))
}

async function takeOver(): Promise<void> {
  await self.clients.claim()
  await (await caches.open(CACHE_NAME)).put(EARLIER_PAGES, Response.json(await listPageIds()))
}

/**
 * The page comes with the files that it names, or not at all: a newer build's page would stay blank if the service ended
 * before its first script had come.
 */
async function fetchPage(event: ExtendableEvent, request: RequestInfo): Promise<Response> {
  const response = await fetch(request)
  if (response.status !== 200 || response.redirected) return response
  const text = await response.clone().text()
  const files = text.match(ASSET_PATHS) ?? []
  if (!text.includes(KESTRUNE_ENTRY)) await keepFiles(files)
  const key = files.length > 0 ? APP_PAGE : new URL(response.url).pathname
  event.waitUntil(keep(key, response.clone()))
  return response
}

/** The visit's own page came before the worker did. */
async function keepPage(event: ExtendableEvent): Promise<void> {
  if (!(await caches.match(APP_PAGE, { cacheName: CACHE_NAME }))) await fetchPage(event, APP_PAGE)
}

async function findPage(path: string): Promise<Response> {
  return (await findKept(path)) ?? (await findKept(APP_PAGE)) ?? Response.error()
}

/** The browser still has most of them, and asks the network only for the rest. */
async function keepFiles(paths: readonly string[]): Promise<void> {
  await Promise.all(
    paths.map(async (path) => {
      if (await findKept(path)) return
      const response = await fetch(path)
      if (response.status !== 200) throw new Error(`${path} answered ${response.status}`)
      await keep(path, response)
    }),
  )
}

async function keep(path: string, response: Response): Promise<void> {
  await (await caches.open(CACHE_NAME)).put(path, response)
}

async function fromCacheFirst(event: FetchEvent, path: string): Promise<Response> {
  return (await findKept(path)) ?? fetchAndKeep(event, path)
}

async function fromNetworkFirst(event: FetchEvent, path: string): Promise<Response> {
  return fetchAndKeep(event, path).catch(async () => (await findKept(path)) ?? Response.error())
}

/** The query is left out of the key: it tells the page what to show, and changes no file. */
async function fetchAndKeep(event: FetchEvent, path: string): Promise<Response> {
  const response = await fetch(event.request)
  if (response.status === 200 && !response.redirected) {
    event.waitUntil(keep(path, response.clone()))
  }
  return response
}

/** A storage that fails must not keep the page from the network. */
async function findKept(path: string): Promise<Response | undefined> {
  try {
    return (await caches.match(path, { cacheName: CACHE_NAME })) ?? (await caches.match(path))
  } catch {
    return undefined
  }
}

async function dropUnusedCaches(): Promise<void> {
  const earlier = (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX) && name !== CACHE_NAME)
  const record = earlier.length > 0 ? await caches.match(EARLIER_PAGES, { cacheName: CACHE_NAME }) : undefined
  if (!record) return
  const [earlierIds, liveIds] = [(await record.json()) as string[], await listPageIds()]
  if (!earlierIds.some((id) => liveIds.includes(id))) await Promise.all(earlier.map((name) => caches.delete(name)))
}

async function listPageIds(): Promise<string[]> {
  return (await self.clients.matchAll({ includeUncontrolled: true })).map(({ id }) => id)
}
