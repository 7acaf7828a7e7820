/*
 * Shows each available indicator on a small chart and records the colours that reach the canvas
 * through strokes, fills and text. The legend's values are then checked against that record, once
 * per theme. A value fails when its hue was not drawn or when its colour is too transparent,
 * unless it is listed as having no line.
 */
import { expect, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { openIndicatorChart } from './openIndicatorChart.testing.ts'

failOnLeaks()

/** Values that are read out, but have no line. */
const UNDRAWN = new Set(['ADR.adrPct', 'NVI_PVI.nviEma', 'NVI_PVI.pviEma', 'VR.mavr'])

function hueOf(color: unknown): string {
  // Alpha is left out, so a translucent fill matches an opaque readout. A colour that cannot be
  // parsed becomes ",,".
  const { r, g, b } = parseRgba(String(color)) ?? {}
  return [r, g, b].join()
}

// The readouts cannot import the painters and so repeat their colours. This test keeps the two in step.
test.each(['classic-dark', 'eye-light'] as const)(
  'every value is read out legibly, in a colour that is drawn, on %s',
  (id) => {
    const bars = generateBars({ count: 700, intervalMs: 3_600_000, volatility: 0.02 })
    const { chart, context, show } = openIndicatorChart({
      theme: THEMES[id],
      bars,
      width: 400,
      height: 300,
      showVolume: false,
    })
    const { ctx } = context
    const drawn = new Set<string>()
    // The style is read at the moment of the call, because the painter may change it before the
    // next stroke.
    vi.spyOn(ctx, 'stroke').mockImplementation(() => drawn.add(hueOf(ctx.strokeStyle)))
    for (const fill of ['fill', 'fillRect', 'fillText'] as const)
      vi.spyOn(ctx, fill).mockImplementation(() => drawn.add(hueOf(ctx.fillStyle)))

    const strays = AVAILABLE_INDICATORS.flatMap(({ type }) => {
      // Without this, a colour drawn by the previous indicator would count for the next one.
      drawn.clear()
      show(type)
      const { values } = chart.getIndicatorLegendSnapshot().items[0]!
      return values
        .filter(({ color }) => !drawn.has(hueOf(color)) || parseRgba(color)!.a < 0.5)
        .map(({ key }) => `${type}.${key}`)
    })
    expect(strays.filter((name) => !UNDRAWN.has(name))).toEqual([])
  },
)
