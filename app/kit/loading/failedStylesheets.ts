import { askForLostFile } from '#app/platform/importWithRecovery.ts'

/** By address, the links of the stylesheets that did not arrive. */
const failedLinks = new Map<string, HTMLLinkElement>()
/** By address. Screens that ask at the same time share one request. */
const reloads = new Map<string, Promise<unknown>>()

// The bundler's loader asks for a screen's stylesheet only once: a second try would show the screen unstyled.
globalThis.document?.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLLinkElement && isOwnStylesheet(target)) failedLinks.set(target.href, target)
  },
  { capture: true },
)

export function failedStylesheets(): ReadonlySet<string> {
  return new Set(failedLinks.keys())
}

/** Asks again for the page's stylesheets that did not arrive, and fails if one still does not. The `others` may fail. */
export async function reloadFailedStylesheets(others: ReadonlySet<string>): Promise<void> {
  const reloadOne = async (link: HTMLLinkElement) => {
    try {
      await reload(link)
    } catch (failure) {
      if (others.has(link.href)) return
      await askForLostFile(link.href)
      throw failure
    }
  }
  await Promise.all([...failedLinks.values()].map(reloadOne))
}

function isOwnStylesheet(link: HTMLLinkElement): boolean {
  return link.rel === 'stylesheet' && link.href.startsWith(`${location.origin}/`)
}

function reload(failed: HTMLLinkElement): Promise<unknown> {
  const { href } = failed
  const running = reloads.get(href)
  if (running) return running
  const link = failed.cloneNode() as HTMLLinkElement
  const arrival = new Promise((resolve, reject) => {
    link.addEventListener('load', resolve)
    link.addEventListener('error', () => reject(new Error(`Unable to load ${href}`)))
  })
  const reloading = arrival.then(() => failedLinks.delete(href)).finally(() => reloads.delete(href))
  reloads.set(href, reloading)
  failed.replaceWith(link)
  return reloading
}
