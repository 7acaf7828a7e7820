const failedLinks = new Set<HTMLLinkElement>()

// The bundler's loader asks for a screen's stylesheet only once: a second try would show the screen unstyled.
globalThis.document?.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLLinkElement && isOwnStylesheet(target)) failedLinks.add(target)
  },
  { capture: true },
)

/** Asks again for the page's stylesheets that did not arrive, and fails if one still does not. */
export async function reloadFailedStylesheets(): Promise<void> {
  await Promise.all([...failedLinks].map(reload))
}

function isOwnStylesheet(link: HTMLLinkElement): boolean {
  return link.rel === 'stylesheet' && link.href.startsWith(`${location.origin}/`)
}

function reload(failed: HTMLLinkElement): Promise<unknown> {
  const link = failed.cloneNode() as HTMLLinkElement
  failedLinks.delete(failed)
  failed.replaceWith(link)
  return new Promise((resolve, reject) => {
    link.addEventListener('load', resolve)
    link.addEventListener('error', () => reject(new Error(`Unable to load ${link.href}`)))
  })
}
