// The language of this page or worker. Free of React, so that engines may use it; screens use `useI18n`.
import { importUntilLoaded, importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { CatalogCache } from './catalog/CatalogCache.ts'
import { catalogLoaders, loadCatalogFiles, type CatalogFiles, type TextScope } from './catalog/catalogLoaders.ts'
import { formatMessage, type MessageParams } from './catalog/lookupMessage.ts'
import { createLocaleStore, type LocaleHost } from './createLocaleStore.ts'
import type { Locale } from './locale.ts'

export type Translate = (key: string, params?: MessageParams) => string

/** Words that stay as they are, or a text that is told anew, in whatever language the page has by then. */
export type PageText = string | (() => string)

let onlyFiles: CatalogFiles | undefined

const catalogs = new CatalogCache({
  ...catalogLoaders,
  loadCatalog: (locale, scope) =>
    onlyFiles ? loadCatalogFiles(locale, onlyFiles) : catalogLoaders.loadCatalog(locale, scope),
})

export const localeStore = createLocaleStore(catalogs, globalThis as LocaleHost)

// A worker has no boot screen that would start the load. The microtask lets its entry call `restrictCatalogTo` first.
if ('WorkerGlobalScope' in globalThis) queueMicrotask(() => void (onlyFiles ?? startLocaleCatalogLoad()))

/** For the entry of a worker that needs few texts. Only these files are loaded, and only once a language is set. */
export function restrictCatalogTo(files: CatalogFiles): void {
  onlyFiles = files
}

/** For a page's start, before anything loads a language. The other texts come with `loadTexts`. */
export function beginWithFirstTexts(): void {
  catalogs.beginWithFirstTexts()
}

/** Resolves once these texts can be read in the interface language. It fails like an import when they can't be loaded. */
export function loadTexts(scope: TextScope = 'all'): Promise<void> {
  return catalogs.loadTexts(getLocale(), scope)
}

/** For code that starts unseen after the first bars, and may show a notice as soon as it is there. */
export async function importWithTexts<Module>(load: () => Promise<Module>, scope?: TextScope): Promise<Module> {
  const [module] = await Promise.all([importUntilLoaded(load), importUntilLoaded(() => loadTexts(scope))])
  return module
}

/** For what the user has asked for. It fails like an import when the code or its texts can't be loaded. */
export async function importForUser<Module>(load: () => Promise<Module>): Promise<Module> {
  const [module] = await Promise.all([importWithRecovery(load), loadTexts()])
  return module
}

export function getLocale(): Locale {
  return localeStore.getState().locale
}

export function readText(text: PageText): string {
  return typeof text === 'function' ? text() : text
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
