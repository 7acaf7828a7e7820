import { localeStore } from './i18n.ts'
import type { Locale } from './locale.ts'

/** Sets the interface language. Test files share it, so each test that reads texts must call this first. */
export function speak(locale: Locale): Promise<void> {
  return localeStore.getState().setLocale(locale)
}
