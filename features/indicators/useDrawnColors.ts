import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { indicatorColors } from '#chart/engine/color/indicatorColors.ts'
import { currentChartTheme } from '#chart/host/controller/followWorkspace.ts'
import { parseRgba, toHex } from '#packages/core/theme/colorText.ts'

/** Returns a function that gives the colours in which the chart draws an indicator's stored ones, in this theme. */
export function useDrawnColors(): (type: string, colors: readonly string[]) => string[] {
  // This renders the component again when the theme changes.
  useChartTheme()
  const theme = currentChartTheme()
  return (type, colors) => indicatorColors(type, colors, theme).map(opaqueAsHex)
}

/** Swatches compare colours by their text. */
function opaqueAsHex(color: string): string {
  const rgba = parseRgba(color)
  return rgba?.a === 1 ? toHex([rgba.r, rgba.g, rgba.b]) : color
}
