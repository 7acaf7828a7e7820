import { DEFAULT_LOCALE, type Locale } from '#app/i18n/locale.ts'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { CatalogLoaders, TextScope } from './catalogLoaders.ts'

const RETRY_DELAY_MS = 300

/** Each has the texts of those before it. */
const SCOPES: readonly (TextScope | undefined)[] = [undefined, 'first', 'frame', 'view', 'all']

/**
 * Holds the text catalogues of one page or worker. Each language is loaded once, when it is first needed, and kept.
 * Until then, and after a failed load, lookups use a fallback language.
 *
 * A page calls `beginWithFirstTexts`, so that its first chart doesn't wait for the texts of all screens. It holds only
 * those of its first view until somebody calls `loadTexts`.
 */
export class CatalogCache {
  private readonly catalogs = new Map<Locale, LocaleCatalog>()
  private readonly scopes = new Map<Locale, TextScope>()
  private readonly loads = new Map<string, Promise<void>>()
  private readonly learningCenterLoads = new Map<string, Promise<void>>()
  private readonly listeners = new Set<() => void>()
  /** How much of each language is loaded from now on. */
  private wanted: TextScope = 'all'
  private lastLoaded: Locale | undefined

  constructor(private readonly loaders: CatalogLoaders) {}

  onChange(listener: () => void): Release {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /**
   * The language of which the most texts are here, since a missing one would show as its bare key. The global edition never
   * falls back to a language that its user may not be able to read.
   */
  getCatalogWithFallback(locale: Locale): LocaleCatalog | undefined {
    const known = [locale, DEFAULT_LOCALE, ...(EDITION === 'cn' && this.lastLoaded ? [this.lastLoaded] : [])]
    const fullest = known.reduce((best, next) => {
      return covers(this.scopes.get(best), this.scopes.get(next)) ? best : next
    })
    return this.catalogs.get(fullest)
  }

  beginWithFirstTexts(): void {
    this.wanted = 'first'
  }

  /** From now on, every language loads at least this much. It fails when the texts of this one can't be loaded. */
  async loadTexts(locale: Locale, scope: TextScope): Promise<void> {
    if (!covers(this.wanted, scope)) this.wanted = scope
    await this.loadLocaleCatalog(locale, scope)
  }

  /** Never fails: without the catalogue, lookups fall back, and the next call tries again. */
  async ensureLocaleCatalog(locale: Locale): Promise<void> {
    const needsFallback = EDITION === 'global' && locale !== DEFAULT_LOCALE
    if (needsFallback) void this.tryToLoad(DEFAULT_LOCALE)
    if (await this.tryToLoad(locale)) return
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))
    if (!(await this.tryToLoad(locale)) && needsFallback) await this.tryToLoad(DEFAULT_LOCALE)
  }

  async ensureLearningCenterCatalog(locale: Locale): Promise<void> {
    if (this.catalogs.get(locale)?.['learningCenter']) return
    return shareLoad(this.learningCenterLoads, locale, async () => {
      await this.loadTexts(locale, 'all')
      const learningCenter = await this.loaders.loadLearningCenter(locale)
      if (!learningCenter) throw new Error('LEARNING_CENTER_UNAVAILABLE')
      this.store(locale, { ...this.catalogs.get(locale), learningCenter })
    })
  }

  private async loadLocaleCatalog(locale: Locale, scope = this.wanted): Promise<void> {
    if (covers(this.scopes.get(locale), scope)) return
    await shareLoad(this.loads, `${locale} ${scope}`, async () => {
      const catalog = await this.loaders.loadCatalog(locale, scope)
      // More texts may have come meanwhile.
      if (covers(this.scopes.get(locale), scope)) return
      this.scopes.set(locale, scope)
      this.store(locale, catalog)
    })
  }

  private tryToLoad(locale: Locale): Promise<boolean> {
    return this.loadLocaleCatalog(locale).then(
      () => true,
      () => false,
    )
  }

  private store(locale: Locale, catalog: LocaleCatalog): void {
    this.lastLoaded = locale
    this.catalogs.set(locale, catalog)
    for (const listener of this.listeners) listener()
  }
}

function covers(scope: TextScope | undefined, wanted: TextScope | undefined): boolean {
  return SCOPES.indexOf(scope) >= SCOPES.indexOf(wanted)
}

function shareLoad(inFlight: Map<string, Promise<void>>, key: string, load: () => Promise<void>): Promise<void> {
  const pending = inFlight.get(key) ?? load().finally(() => inFlight.delete(key))
  inFlight.set(key, pending)
  return pending
}
