/*
 * Picks the colours of the price series out of a theme, and derives the type of the result from
 * the function itself.
 */
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/** The colours of the price series, whatever its chart type. */
export type CandleRenderStyle = Readonly<ReturnType<typeof candleStyleOf>>

export function candleStyleOf({ colors }: ThemeConfig) {
  // A theme without limit colours shows limits in its plain bullish and bearish ones.
  const limitUp = colors.limitUp ?? colors.bullish
  const limitDown = colors.limitDown ?? colors.bearish
  return {
    bullishColor: colors.bullish,
    bearishColor: colors.bearish,
    bullishWickColor: colors.bullish,
    bearishWickColor: colors.bearish,
    bullishFillColor: colors.bullishFill,
    bearishFillColor: colors.bearishFill,
    limitUpColor: limitUp,
    limitDownColor: limitDown,
    limitUpWickColor: limitUp,
    limitDownWickColor: limitDown,
    lineColor: colors.line ?? colors.bullish,
  }
}
