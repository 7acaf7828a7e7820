/*
 * Draws each catalogue indicator on a test chart and compares pixels, to prove that no style
 * control is offered without effect. A plain picture is the reference; every control of every row
 * is then changed alone through withLineStyle and drawn again. A last comparison checks that
 * writing out whole lists leaves the picture as it was.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import type { IndicatorParams, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { withLineStyle, type LineStyleEntry } from './lineStyles.ts'
import { styleRowsOf } from './styleRows.ts'

/**
 * Each value has to differ from what is drawn at first, or a working control would seem idle.
 */
const CHANGED: LineStyleEntry = { visible: false, color: '#ff00ff', lineWidth: 4, lineStyle: 'dotted' }
/** CSS px that the legend takes, whose values are coloured too. */
const LEGEND_HEIGHT = 60
/** More than a day of one-minute bars. */
const BARS = generateBars({ count: 1700 })
/** With these, the test bars show every line and class. */
const PARAMS: Record<string, IndicatorParams> = { POCKETVOL: { dryFraction: 0.9 }, OPENRANGE: { minutes: 5 } }

test.each(AVAILABLE_INDICATORS)('every style control of $type changes the picture', (entry) => {
  const chart = openIndicatorChart({ showVolume: false, width: 600, height: 360, bars: BARS })
  const computed = chart.compute(entry.type, { params: { ...entry.defaultParams, ...PARAMS[entry.type] } })
  const config = computed.config!
  function pictureWith(style: IndicatorStyle): ImageData {
    chart.show({ ...computed, colors: style.colors, config: { ...config, style } })
    const picture = chart.pixels()
    const top = Math.ceil(chart.context.subPanels[0]?.plotTop ?? LEGEND_HEIGHT)
    // Blanks the rows above the plot, at four bytes a pixel, so that a change in the legend alone
    // doesn't count.
    picture.data.fill(0, 0, top * picture.width * 4)
    return picture
  }

  const plain = pictureWith(config.style)
  const idle = styleRowsOf(entry, config.params, t).flatMap(({ index, controls }) =>
    controls
      .filter((control) => {
        // Starts from the untouched style each time, so changes don't add up.
        const style = withLineStyle(config.style, entry, index, { [control]: CHANGED[control] })
        return countDifferences(plain, pictureWith(style)) === 0
      })
      .map((control) => `${control} of line ${index}`),
  )
  expect(idle).toEqual([])

  // An edit writes a whole list. Its entries for the other lines must draw them as before.
  const spelledOut = withLineStyle(config.style, entry, entry.defaultColors.length, {
    lineStyle: 'solid',
    lineWidth: 1,
  })
  // The edit targets one line past the catalogue's, yet fills the lists for the earlier lines too.
  // A dashed second line missing from that constant would be written as solid.
  const advice = 'A type whose second line is dashed at first belongs in TYPES_WITH_DASHED_SIGNAL of lineStyles.ts'
  expect(countDifferences(plain, pictureWith(spelledOut)), advice).toBe(0)
})
