/*
 * Turns any value into a known theme id, with `classic-dark` for whatever is not in the list, and
 * pairs the ids by brightness, so that toggling twice leads back to the first.
 */
import { THEME_IDS, type ThemeConfig, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'

export type ThemeMode = ThemeConfig['name']

export const OTHER_BRIGHTNESS: Record<ThemeId, ThemeId> = {
  'classic-dark': 'classic-light',
  'classic-light': 'classic-dark',
  'eye-dark': 'eye-light',
  'eye-light': 'eye-dark',
}

export function resolveThemeId(id: unknown): ThemeId {
  return THEME_IDS.find((known) => known === id) ?? 'classic-dark'
}

export function themeModeOf(id: ThemeId): ThemeMode {
  return THEMES[id].name
}
