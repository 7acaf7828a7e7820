// The language of this page or worker. Free of React, so that engines may use it; screens use `useI18n`.
import { CatalogCache } from './catalog/CatalogCache.ts'
import { catalogLoaders } from './catalog/catalogLoaders.ts'
import { formatMessage, type MessageParams } from './catalog/lookupMessage.ts'
import { createLocaleStore, type LocaleHost } from './createLocaleStore.ts'
import type { Locale } from './locale.ts'

export type Translate = (key: string, params?: MessageParams) => string

const catalogs = new CatalogCache(catalogLoaders)

export const localeStore = createLocaleStore(catalogs, globalThis as LocaleHost)

// A worker has no boot screen that would start the load.
if ('WorkerGlobalScope' in globalThis) void startLocaleCatalogLoad()

export function getLocale(): Locale {
  return localeStore.getState().locale
}

/** The text of a dotted key in the interface language. Before a catalogue has loaded, that is the key itself. */
export function t(key: string, params?: MessageParams): string {
  return translateForLocale(getLocale(), key, params)
}

export function translateForLocale(locale: Locale, key: string, params?: MessageParams): string {
  return formatMessage(catalogs.getCatalogWithFallback(locale), key, params)
}

export function startLocaleCatalogLoad(): Promise<void> {
  return localeStore.getState().startCatalogLoad()
}

/** Makes the keys `learningCenter.*` available, which load apart from the rest. */
export function ensureLearningCenterCatalog(locale: Locale): Promise<void> {
  return catalogs.ensureLearningCenterCatalog(locale)
}
