import { DEFAULT_LOCALE, type Locale } from '#app/i18n/locale.ts'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { CatalogLoaders } from './catalogLoaders.ts'

const RETRY_DELAY_MS = 300

/**
 * Holds the text catalogues of one page or worker. Each language is loaded once, when it is first needed, and kept.
 * Until then, and after a failed load, lookups use a fallback language.
 */
export class CatalogCache {
  private readonly catalogs = new Map<Locale, LocaleCatalog>()
  private readonly loads = new Map<Locale, Promise<LocaleCatalog>>()
  private readonly learningCenterLoads = new Map<Locale, Promise<void>>()
  private readonly listeners = new Set<() => void>()
  private lastLoaded: Locale | undefined

  constructor(private readonly loaders: CatalogLoaders) {}

  onChange(listener: () => void): Release {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** The global edition never falls back to a language that its user may not be able to read. */
  getCatalogWithFallback(locale: Locale): LocaleCatalog | undefined {
    const catalog = this.catalogs.get(locale) ?? this.catalogs.get(DEFAULT_LOCALE)
    return catalog ?? (EDITION === 'cn' && this.lastLoaded ? this.catalogs.get(this.lastLoaded) : undefined)
  }

  async loadLocaleCatalog(locale: Locale): Promise<LocaleCatalog> {
    return (
      this.catalogs.get(locale) ??
      shareLoad(this.loads, locale, async () => {
        const catalog = await this.loaders.loadCatalog(locale)
        this.lastLoaded = locale
        this.store(locale, catalog)
        return catalog
      })
    )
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
      const catalog = await this.loadLocaleCatalog(locale)
      const learningCenter = await this.loaders.loadLearningCenter(locale)
      if (!learningCenter) throw new Error('LEARNING_CENTER_UNAVAILABLE')
      this.store(locale, { ...catalog, learningCenter })
    })
  }

  private tryToLoad(locale: Locale): Promise<boolean> {
    return this.loadLocaleCatalog(locale).then(
      () => true,
      () => false,
    )
  }

  private store(locale: Locale, catalog: LocaleCatalog): void {
    this.catalogs.set(locale, catalog)
    for (const listener of this.listeners) listener()
  }
}

function shareLoad<Result>(
  inFlight: Map<Locale, Promise<Result>>,
  locale: Locale,
  load: () => Promise<Result>,
): Promise<Result> {
  const pending = inFlight.get(locale) ?? load().finally(() => inFlight.delete(locale))
  inFlight.set(locale, pending)
  return pending
}
