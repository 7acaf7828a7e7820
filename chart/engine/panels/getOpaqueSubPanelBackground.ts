import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/** Panels cover what the price pane draws past its edge, so their ground must not shine through. */
export function getOpaqueSubPanelBackground(theme: ThemeConfig): string {
  const { background, backgroundSecondary } = theme.colors
  const opaque = [background, backgroundSecondary].find((color) => !/^\s*rgba?\(/i.test(color))
  return opaque ?? (isLightTheme(theme) ? '#ffffff' : '#0f0f0f')
}
