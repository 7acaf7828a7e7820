import { DEFAULT_LOCALE, type Locale } from '#app/i18n/locale.ts'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { CatalogLoaders } from './catalogLoaders.ts'

const RETRY_DELAY_MS = 300

/**
 * Holds the text catalogues of one page or worker. Each language is loaded once, when it is first needed, and kept.
 * Until then, and after a failed load, lookups use a fallback language.
 *
 * A page calls `beginWithFirstTexts`, so that its first chart doesn't wait for the texts of all screens. It holds only
 * those of its first view until somebody calls `loadAllTexts`.
 */
export class CatalogCache {
  private readonly catalogs = new Map<Locale, LocaleCatalog>()
  private readonly firstLoads = new Map<Locale, Promise<LocaleCatalog>>()
  private readonly loads = new Map<Locale, Promise<LocaleCatalog>>()
  private readonly learningCenterLoads = new Map<Locale, Promise<void>>()
  private readonly listeners = new Set<() => void>()
  /** The languages of which only the first texts are held. */
  private readonly begun = new Set<Locale>()
  private wantsFirstTexts = false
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

  beginWithFirstTexts(): void {
    this.wantsFirstTexts = true
  }

  /** From now on, every language loads whole. It fails when the texts of this one can't be loaded. */
  async loadAllTexts(locale: Locale): Promise<void> {
    this.wantsFirstTexts = false
    await this.loadLocaleCatalog(locale)
  }

  async loadLocaleCatalog(locale: Locale): Promise<LocaleCatalog> {
    const known = this.catalogs.get(locale)
    if (known && (this.wantsFirstTexts || !this.begun.has(locale))) return known
    if (this.wantsFirstTexts) {
      return shareLoad(this.firstLoads, locale, async () => {
        const catalog = await this.loaders.loadFirstTexts(locale)
        // All texts may have come meanwhile.
        if (this.catalogs.has(locale)) return this.catalogs.get(locale)!
        this.begun.add(locale)
        return this.store(locale, catalog)
      })
    }
    return shareLoad(this.loads, locale, async () => {
      const catalog = await this.loaders.loadCatalog(locale)
      this.begun.delete(locale)
      return this.store(locale, catalog)
    })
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
      await this.loadAllTexts(locale)
      const learningCenter = await this.loaders.loadLearningCenter(locale)
      if (!learningCenter) throw new Error('LEARNING_CENTER_UNAVAILABLE')
      this.store(locale, { ...this.catalogs.get(locale), learningCenter })
    })
  }

  private tryToLoad(locale: Locale): Promise<boolean> {
    return this.loadLocaleCatalog(locale).then(
      () => true,
      () => false,
    )
  }

  private store(locale: Locale, catalog: LocaleCatalog): LocaleCatalog {
    this.lastLoaded = locale
    this.catalogs.set(locale, catalog)
    for (const listener of this.listeners) listener()
    return catalog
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
