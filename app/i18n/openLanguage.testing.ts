import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import { CatalogCache } from './catalog/CatalogCache.ts'
import { formatMessage } from './catalog/lookupMessage.ts'
import { createLocaleStore, type LocaleHost } from './createLocaleStore.ts'
import type { Locale } from './locale.ts'

/** A page's language over catalogues whose one text is their locale. `failures` counts the loads that are still to fail. */
export function openLanguage(failures: Partial<Record<Locale, number>> = {}, host: LocaleHost = {}) {
  const loads: Locale[] = []
  const catalogs = new CatalogCache({
    async loadCatalog(locale, scope): Promise<LocaleCatalog> {
      if (scope !== 'all') {
        // They come late, so that all texts can overtake them.
        await new Promise((resolve) => setTimeout(resolve))
        return { language: `${scope} ${locale}` }
      }
      loads.push(locale)
      if ((failures[locale] = (failures[locale] ?? 0) - 1) >= 0) throw new Error('offline')
      return { language: locale }
    },
    loadLearningCenter: async () => undefined,
  })
  const { getState, subscribe } = createLocaleStore(catalogs, host)
  const spoken = () => formatMessage(catalogs.getCatalogWithFallback(getState().locale), 'language')
  return { catalogs, getState, loads, spoken, subscribe }
}
