import { LOCALE_NAMES, SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { useI18n, useLocaleStore } from '#app/i18n/useI18n.ts'

export function Welcome() {
  const { t, locale } = useI18n()
  const isReady = useLocaleStore((state) => state.catalogReady)
  const setLocale = useLocaleStore((state) => state.setLocale)
  if (!isReady) return null
  return (
    <main className="welcome">
      <h1>{t('shellUi.welcome.title')}</h1>
      <p>{t('shellUi.welcome.description')}</p>
      <div role="group" aria-label={t('shellUi.welcome.language')}>
        {SUPPORTED_LOCALES.map((choice) => (
          <button key={choice} lang={choice} aria-pressed={choice === locale} onClick={() => void setLocale(choice)}>
            {LOCALE_NAMES[choice]}
          </button>
        ))}
      </div>
    </main>
  )
}
