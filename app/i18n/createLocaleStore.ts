import { createStore, type StoreApi } from 'zustand/vanilla'
import type { CatalogCache } from './catalog/CatalogCache.ts'
import {
  DEFAULT_LOCALE,
  detectSystemLocale,
  LOCALE_LANGUAGE_TAGS,
  type Locale,
  type SystemLanguages,
} from './locale.ts'
import {
  readStoredLocalePreference,
  storeLocalePreference,
  type LocalePreference,
  type PreferenceHost,
} from './localePreference.ts'

/** The global object of a page or a worker, as far as the language needs it. */
export interface LocaleHost extends PreferenceHost {
  readonly navigator?: SystemLanguages
  readonly document?: { documentElement: { lang: string; dataset: Record<string, string | undefined> } }
}

/** The promises of the actions never reject. They resolve once the catalogue has loaded or has failed to. */
export interface LocaleState {
  preference: LocalePreference
  systemLocale: Locale
  /** The language that the interface speaks. */
  locale: Locale
  /**
   * Becomes true after the first load and stays so, even if that load failed: the boot screen must not wait for ever.
   */
  catalogReady: boolean
  /** Rises whenever the texts may have changed. */
  catalogVersion: number
  setLocale: (locale: Locale) => Promise<void>
  setFollowSystem: (isOn: boolean) => Promise<void>
  refreshSystemLocale: () => Promise<void>
  /** For a choice that was made in another window. */
  followStoredPreference: () => Promise<void>
  startCatalogLoad: () => Promise<void>
}

export function createLocaleStore(catalogs: CatalogCache, host: LocaleHost): StoreApi<LocaleState> {
  return createStore<LocaleState>((set, get) => {
    const announceTexts = () =>
      set(({ catalogVersion }) => ({ catalogReady: true, catalogVersion: catalogVersion + 1 }))
    const startCatalogLoad = async () => {
      await catalogs.ensureLocaleCatalog(get().locale)
      // Texts that have come are announced already. To announce them again would draw every screen twice.
      if (!get().catalogReady) announceTexts()
    }
    const choose = (preference: LocalePreference, systemLocale = get().systemLocale) => {
      set(({ catalogVersion }) => ({
        ...applyLocalePreference(host, preference, systemLocale),
        catalogVersion: catalogVersion + 1,
      }))
      return startCatalogLoad()
    }
    catalogs.onChange(announceTexts)

    const stored = readStoredLocalePreference(host) ?? { locale: DEFAULT_LOCALE, followSystem: false }
    return {
      ...applyLocalePreference(host, stored, detectSystemLocale(host.navigator)),
      catalogReady: false,
      catalogVersion: 0,
      setLocale: (locale) => choose({ locale, followSystem: false }),
      setFollowSystem: (isOn) =>
        choose({ locale: isOn ? get().systemLocale : get().preference.locale, followSystem: isOn }),
      refreshSystemLocale: () => choose(get().preference, detectSystemLocale(host.navigator)),
      followStoredPreference: () => choose(readStoredLocalePreference(host) ?? get().preference),
      startCatalogLoad,
    }
  })
}

function applyLocalePreference(host: LocaleHost, preference: LocalePreference, systemLocale: Locale) {
  const locale = preference.followSystem ? systemLocale : preference.locale
  storeLocalePreference(host, preference)
  const root = host.document?.documentElement
  if (root) {
    // Without the document's language, the browser draws Japanese text with Chinese glyphs.
    root.lang = LOCALE_LANGUAGE_TAGS[locale]
    root.dataset['locale'] = locale
  }
  return { preference, systemLocale, locale }
}
