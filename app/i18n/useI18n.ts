import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { LocaleState } from './createLocaleStore.ts'
import { localeStore, translateForLocale, type Translate } from './i18n.ts'
import type { Locale } from './locale.ts'

export function useLocaleStore<Selected>(select: (state: LocaleState) => Selected): Selected {
  return useStore(localeStore, select)
}

/** `t` is a new function whenever the texts change, so that memos which depend on it follow. */
export function useI18n(): { t: Translate; locale: Locale } {
  const locale = useLocaleStore((state) => state.locale)
  const catalogVersion = useLocaleStore((state) => state.catalogVersion)
  return useMemo(
    () => ({ t: (key, params) => translateForLocale(locale, key, params), locale, catalogVersion }),
    [locale, catalogVersion],
  )
}
