import { isRecord } from '#packages/core/records/isRecord.ts'
import { DEFAULT_LOCALE, isLocale, type Locale } from './locale.ts'

/** The desktop host reads this entry too, for its menus: key and form are shared with it. */
export const LOCALE_PREFERENCE_KEY = 'ks_locale_preference'

export interface LocalePreference {
  locale: Locale
  followSystem: boolean
}

interface PreferenceStorage {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
}

/** A worker has no storage, and in a locked-down page even asking for it throws. */
export interface PreferenceHost {
  readonly localStorage?: PreferenceStorage
}

export function readStoredLocalePreference(host: PreferenceHost): LocalePreference | undefined {
  try {
    const stored: unknown = JSON.parse(host.localStorage?.getItem(LOCALE_PREFERENCE_KEY) ?? 'null')
    if (!isRecord(stored)) return undefined
    return {
      locale: isLocale(stored['locale']) ? stored['locale'] : DEFAULT_LOCALE,
      followSystem: stored['followSystem'] === true,
    }
  } catch {
    return undefined
  }
}

export function storeLocalePreference(host: PreferenceHost, { locale, followSystem }: LocalePreference): void {
  try {
    host.localStorage?.setItem(LOCALE_PREFERENCE_KEY, JSON.stringify({ locale, followSystem }))
  } catch {
    // Without storage the choice lasts as long as the page.
  }
}
