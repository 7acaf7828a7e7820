import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

const RETRY_DELAY_MS = 10_000

/**
 * Matches the file name in the error of a failed `import()`. Browsers that name no file do not cache the failure
 * either.
 */
const FAILED_FILE = /dynamically imported module:? (\S+)/
/** How Safari's engine tells of any file that did not load. */
const UNNAMED_FAILURE = /^Importing a module script failed/
const PROBE = { method: 'HEAD', cache: 'no-store' } as const

const log = createLogger('Import')

/** This type is written out because Node processes import this file through the catalogues, and have no DOM types. */
interface RequestEntry {
  startTime: number
  initiatorType?: string
}

/** This page can load the file no more, or an update has taken it away. A reloaded page has what it needs. */
export class UnrecoverableImportError extends Error {}

/**
 * The modules loaded under a new address, by their original address. Each is loaded only once, so that its state exists
 * once.
 */
const copies = new Map<string, Promise<unknown>>()
let copyCount = 0

/**
 * Runs an `import()` so that calling again is a real second try. Many browsers remember a failed address and fail again
 * without a request; for those the file is loaded under a new address. `load` must return the whole module.
 */
export async function importWithRecovery<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load()
  } catch (failure) {
    if (UNNAMED_FAILURE.test(messageOf(failure))) return loadUnnamed(load, failure)
    const address = failedAddress(failure)
    if (!address || !(copies.has(address) || (await isServed(address)))) throw failure
    return loadAgainOrCopy(load, address)
  }
}

/**
 * Tries until the module is there. It is for code that starts unseen, which no user would ask for again after an outage.
 */
export async function importUntilLoaded<Module>(load: () => Promise<Module>): Promise<Module> {
  for (;;) {
    try {
      return await importWithRecovery(load)
    } catch (failure) {
      log.warn('A part of the page is not loaded yet.', messageOf(failure))
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

/** Nobody can ask the server for a file without a name. When it serves the start page, but not the file, the file is gone. */
async function loadUnnamed<Module>(load: () => Promise<Module>, failure: unknown): Promise<Module> {
  const startPage = await fetch('/', PROBE).catch(() => undefined)
  if (!startPage?.ok) throw failure
  return load().catch((cause: unknown) => {
    throw new UnrecoverableImportError('A file of the page is gone', { cause })
  })
}

/**
 * Retries the original address first. A browser that requests it again must never get a copy, or a later import of the
 * original would create a second instance of the module.
 */
async function loadAgainOrCopy<Module>(load: () => Promise<Module>, address: string): Promise<Module> {
  const requests = watchScriptRequests()
  try {
    return await load()
  } catch (failure) {
    if (failedAddress(failure) !== address) throw failure
    if (!copies.has(address) && requests.hasAny()) throw failure
    return importCopy(address) as Promise<Module>
  } finally {
    requests.stop()
  }
}

/**
 * Watches the page's script requests, failed ones included. An import that fails from the browser's cache makes no
 * request.
 */
function watchScriptRequests() {
  const sinceMs = performance.now()
  const entries: RequestEntry[] = []
  const observer = new PerformanceObserver((list) => entries.push(...list.getEntries()))
  observer.observe({ type: 'resource' })
  const isNewScript = (entry: RequestEntry) => entry.startTime >= sinceMs && entry.initiatorType === 'script'
  return { hasAny: () => [...entries, ...observer.takeRecords()].some(isNewScript), stop: () => observer.disconnect() }
}

function failedAddress(failure: unknown): string | undefined {
  const address = failure instanceof TypeError ? FAILED_FILE.exec(failure.message)?.[1] : undefined
  const { location } = globalThis as { location?: { origin: string } }
  return address?.startsWith(`${location?.origin}/`) ? address : undefined
}

/** Servers may answer for a missing file with the start page, so a good status alone says little. */
async function isServed(address: string): Promise<boolean> {
  const response = await askForLostFile(address)
  return response?.ok === true && /javascript/.test(response.headers.get('content-type') ?? '')
}

/**
 * Asks the server for a file that did not load. Throws an `UnrecoverableImportError` when the file is gone, as it is after
 * the second update of an open page.
 */
export async function askForLostFile(address: string): Promise<Response | undefined> {
  const response = await fetch(address, PROBE).catch(() => undefined)
  if (response?.status === 404) throw new UnrecoverableImportError(`${address} is gone`)
  return response
}

function importCopy(address: string): Promise<unknown> {
  const known = copies.get(address)
  if (known) return known
  const copyAddress = new URL(address)
  copyAddress.searchParams.set('retry', String(++copyCount))
  const copy = import(/* @vite-ignore */ copyAddress.href).catch((cause: unknown) => {
    // A copy that ran and threw is not loaded again, because it may have left state behind.
    if (!failedAddress(cause)) throw cause
    copies.delete(address)
    // The failed file is one that this module imports. Its address is written into the module, so it cannot be changed.
    throw new UnrecoverableImportError(`${address} needs a file that did not load`, { cause })
  })
  copies.set(address, copy)
  return copy
}
