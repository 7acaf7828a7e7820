import { localeStore } from './i18n.ts'
import type { Locale } from './locale.ts'

/** Test files share the language, so each test that reads texts says which it expects. */
export function speak(locale: Locale): Promise<void> {
  return localeStore.getState().setLocale(locale)
}
