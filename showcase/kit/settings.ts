/*
 * Keeps the page's display settings in a store that starts from the address and writes each change
 * back to it. A change goes into the store first, whose subscriber then applies all settings to
 * the document. Nothing is applied until followSettings has been called.
 */
import { create } from 'zustand'
import { localeStore } from '#app/i18n/i18n.ts'
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import { resolveThemeId } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'

/** Each can be given in the address: `?theme=eye-dark&density=compact&lang=ja&accent=ffe9a8&zoom=125&phone=1`. */
const DEFAULTS = { theme: 'classic-dark', density: 'standard', lang: 'en', accent: '', zoom: '100', phone: '0' }

/**
 * All values are strings, as in a query; apply converts them where it needs to.
 */
export type Settings = typeof DEFAULTS

/**
 * The address is spread last, so it wins over the defaults.
 */
export const useSettings = create<Settings>(() => ({
  ...DEFAULTS,
  ...Object.fromEntries(new URLSearchParams(location.search)),
}))

export function changeSetting(name: keyof Settings, value: string): void {
  useSettings.setState({ [name]: value })
  const address = new URL(location.href)
  address.searchParams.set(name, value)
  // Replaces the current history entry, so a change neither reloads the page nor adds a step to
  // the back button.
  history.replaceState(history.state, '', address)
}

/**
 * The promise covers only the first application. Later changes are applied without anyone waiting
 * for them.
 */
export function followSettings(): Promise<void> {
  useSettings.subscribe((settings) => void apply(settings))
  return apply(useSettings.getState())
}

/**
 * Everything before the await runs synchronously, so only the locale can arrive late.
 */
async function apply({ theme, density, lang, accent, zoom, phone }: Settings): Promise<void> {
  const root = document.documentElement
  useThemeStore.getState().setTheme(resolveThemeId(theme))
  applyTheme(theme, {}, { highlight: `#${accent}` })
  root.setAttribute('data-density', density)
  // '125' becomes a zoom of 1.25.
  root.style.zoom = String(Number(zoom) / 100)
  if (phone === '1') root.setAttribute('data-mobile-ui', 'v2')
  else root.removeAttribute('data-mobile-ui')
  // An unsupported language falls back to English.
  const locale = SUPPORTED_LOCALES.find((known) => known === lang) ?? 'en'
  const language = localeStore.getState()
  if (!language.catalogReady || language.locale !== locale) await language.setLocale(locale)
}
