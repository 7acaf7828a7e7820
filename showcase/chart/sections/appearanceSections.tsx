/*
 * Offers the choice of theme and of language. A theme is applied twice, to the chart and to the
 * page around it, so that both share their colours.
 */
import { getLocale, localeStore } from '#app/i18n/i18n.ts'
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { THEME_IDS, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { Choice, Section, type SectionProps } from '#showcase/chart/controls/controls.tsx'

/** The built-in themes draw limit bars like any other, so this page gives them colours of their own. */
const LIMIT_COLORS = {
  dark: { limitUp: '#d6a245', limitDown: '#53aec6' },
  light: { limitUp: '#c98500', limitDown: '#265e9f' },
}

export function ThemeSection({ chart }: SectionProps) {
  const applyTheme = (id: ThemeId) => {
    const { name, colors } = THEMES[id]
    // The theme's name picks the limit colours, so it must be a key of `LIMIT_COLORS`. They are
    // spread last to win over the theme's own.
    chart.setTheme({ name, colors: { ...colors, ...LIMIT_COLORS[name] } })
    const { style } = document.documentElement
    style.colorScheme = name
    // The page gets the theme's colours as custom properties, without the limit colours added
    // above.
    for (const [key, color] of Object.entries(colors)) style.setProperty(`--page-${key}`, color)
  }
  return (
    <Section title="Colours">
      <Choice name="theme" label="Theme" options={THEME_IDS} apply={applyTheme} />
    </Section>
  )
}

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
