/** How browsers name the file of a failed `import()`. Those that name none do not remember the failure either. */
const FAILED_FILE = /dynamically imported module:? (\S+)/
const PROBE = { method: 'HEAD', cache: 'no-store' } as const

/** Spelt out, because Node processes reach this file through the texts and have no DOM types. */
interface RequestEntry {
  startTime: number
  initiatorType?: string
}

/** The file is there, but this page cannot load it any more. A reloaded page can. */
export class UnrecoverableImportError extends Error {}

/** By the file's true address. There is never a second copy, so a module's state exists once. */
const copies = new Map<string, Promise<unknown>>()
let copyCount = 0

/**
 * Runs an `import()` so that calling again is a real second try. Many browsers remember a failed address and fail
 * again without a request; for those the file is loaded under a new address. `load` must answer the whole module.
 */
export async function importWithRecovery<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load()
  } catch (failure) {
    const address = failedAddress(failure)
    if (!address || !(copies.has(address) || (await isServed(address)))) throw failure
    return loadAgainOrCopy(load, address)
  }
}

/** A browser that does ask again must never get a copy: it would later import the true address as a second instance. */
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

/** Failed requests are reported too. A remembered failure makes none. */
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

/** Servers answer for a missing file with the start page, so the status alone says little. */
async function isServed(address: string): Promise<boolean> {
  const response = await fetch(address, PROBE).catch(() => undefined)
  return response?.ok === true && /javascript/.test(response.headers.get('content-type') ?? '')
}

function importCopy(address: string): Promise<unknown> {
  const known = copies.get(address)
  if (known) return known
  const copyAddress = new URL(address)
  copyAddress.searchParams.set('retry', String(++copyCount))
  const copy = import(/* @vite-ignore */ copyAddress.href).catch((cause: unknown) => {
    // A copy that ran and threw stays, for it may have left state behind.
    if (!failedAddress(cause)) throw cause
    copies.delete(address)
    // What failed is a file that this one imports, and that address is written into it.
    throw new UnrecoverableImportError(`${address} needs a file that did not load`, { cause })
  })
  copies.set(address, copy)
  return copy
}
