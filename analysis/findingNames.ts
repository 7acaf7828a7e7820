import { loadCatalogFiles, type CatalogFiles } from '#app/i18n/catalog/catalogLoaders.ts'
import { formatMessage } from '#app/i18n/catalog/lookupMessage.ts'
import type { Locale } from '#app/i18n/locale.ts'

const FILES = import.meta.glob('/locales/chartUi/{patterns,wyckoff}/*.ts', { import: 'default' }) as CatalogFiles

type Names = (key: string) => string

const names = new Map<Locale, Promise<Names>>()

/** What the chart calls the patterns and structures that are found, for a process that has no catalogue of its own. */
export function loadFindingNames(locale: Locale): Promise<Names> {
  let loading = names.get(locale)
  if (!loading) {
    loading = loadCatalogFiles(locale, FILES).then((catalog) => (key) => formatMessage(catalog, key))
    names.set(locale, loading)
  }
  return loading
}
