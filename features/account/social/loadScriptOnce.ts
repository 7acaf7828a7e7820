const loads = new Map<string, Promise<void>>()

/** Loads a provider's script once for the page. A load that failed is tried again by the next call. */
export function loadScriptOnce(url: string, isReady: () => boolean): Promise<void> {
  if (isReady()) return Promise.resolve()
  const known = loads.get(url)
  if (known) return known
  const load = new Promise<void>((resolve, reject) => {
    if (typeof document === 'undefined') throw new Error('document is not available')
    const script = Object.assign(document.createElement('script'), { src: url, async: true })
    script.onload = () => (isReady() ? resolve() : reject(new Error(`SDK not initialised after loading ${url}`)))
    script.onerror = () => reject(new Error(`Failed to load ${url}`))
    document.head.append(script)
  })
  loads.set(url, load)
  load.catch(() => loads.delete(url))
  return load
}
