import type { Release } from '#packages/core/lifetime/Owner.ts'
import { applyTheme } from './applyTheme.ts'
import type { ThemeOverrides } from './themeVariables.ts'
import { useThemeStore, type ThemeState } from './useThemeStore.ts'

/** Applies the chosen theme now and on every change. When the overrides change, release it and follow anew. */
export function followTheme(overrides?: ThemeOverrides): Release {
  const apply = ({ currentTheme, customColors }: ThemeState) => applyTheme(currentTheme, customColors, overrides)
  apply(useThemeStore.getState())
  return useThemeStore.subscribe(apply)
}
