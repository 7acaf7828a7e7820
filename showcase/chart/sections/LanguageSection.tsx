/*
 * Offers the supported languages, starting from the current one, and passes the choice to the
 * locale store without waiting for the result.
 */
import { getLocale, localeStore } from '#app/i18n/i18n.ts'
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { Choice, Section } from '#showcase/chart/controls/controls.tsx'

export function LanguageSection() {
  return (
    <Section title="Texts">
      <Choice
        name="language"
        label="Language"
        options={SUPPORTED_LOCALES}
        initial={getLocale()}
        apply={(locale) => void localeStore.getState().setLocale(locale)}
      />
    </Section>
  )
}
