/*
 * Greets the user with a title, a description and one chip per supported language. A picked chip
 * goes to the locale store, and the texts and the marked chip follow from `useI18n`.
 */
import { ChartCandlestick } from 'lucide-react'
import { LOCALE_NAMES, SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import './Welcome.css'

/**
 * Each name carries its own `lang`, so a screen reader need not read it by the rules of the page's
 * language.
 */
const LANGUAGES = SUPPORTED_LOCALES.map((value) => ({ value, label: <span lang={value}>{LOCALE_NAMES[value]}</span> }))

export function Welcome() {
  const { t, locale } = useI18n()
  const isReady = useLocaleStore((state) => state.catalogReady)
  const setLocale = useLocaleStore((state) => state.setLocale)
  // The hooks stand above this return, because React needs the same hooks in every render.
  if (!isReady) return null
  return (
    <main className="welcome">
      <Icon icon={ChartCandlestick} size="lg" />
      <h1 className="welcome__title">{t('shellUi.welcome.title')}</h1>
      <p className="welcome__description">{t('shellUi.welcome.description')}</p>
      <FilterChips
        className="welcome__languages"
        aria-label={t('shellUi.welcome.language')}
        size="md"
        options={LANGUAGES}
        value={locale}
        onChange={(choice) => void setLocale(choice)}
      />
    </main>
  )
}
