/*
 * Turns a theme into the looks shared by the crosshair's lines, axis bubbles and information
 * panel. The result holds plain values and is built anew on each call, so a changed theme shows as
 * soon as the style is asked for again.
 */
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { HairlineStyle } from '#chart/engine/series/primitives/beginHairline.ts'
import type { BoxStyle } from '#chart/engine/series/primitives/drawBox.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

const BOX_RADIUS_PX = 4

export interface CrosshairStyle {
  line: HairlineStyle
  label: BoxStyle
  labelText: string
  panel: BoxStyle
  dividerAlpha: number
}

export function crosshairStyle(theme: ThemeConfig): CrosshairStyle {
  const { crosshairLabel, backgroundSecondary, border, borderLight, highlight, text } = theme.colors
  const radius = BOX_RADIUS_PX
  // A light theme writes its labels in the theme's own text colour, a dark one in fixed white.
  if (isLightTheme(theme)) {
    return {
      line: { width: 0.75, dash: [3, 3] },
      label: { radius, fill: crosshairLabel, fillAlpha: 0.98, border, borderWidth: 0.75 },
      labelText: text,
      panel: { radius, fill: backgroundSecondary, fillAlpha: 0.98, border: borderLight, borderWidth: 0.75 },
      dividerAlpha: 0.25,
    }
  }
  // Here the label's border is the highlight colour at a third of its opacity, whereas the panel
  // keeps the theme's light border.
  return {
    line: { width: 0.5, dash: [4, 4] },
    label: { radius, fill: crosshairLabel, fillAlpha: 0.92, border: withAlpha(highlight, 1 / 3), borderWidth: 1 },
    labelText: '#ffffff',
    panel: { radius, fill: backgroundSecondary, fillAlpha: 0.97, border: borderLight, borderWidth: 0.5 },
    dividerAlpha: 0.4,
  }
}
