/*
 * Photographs the layers of marks on the chart in several themes and languages, each with one mark
 * clicked and hovered. The chart has to finish its panels and marks first, because the position to
 * click is read from the hit areas that drawing leaves behind.
 */
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChartPage } from './openChartPage.ts'

const LAYERS = [
  'providerMarks',
  'resonance',
  'divergences',
  'patterns',
  'wyckoff',
  'annotations',
  'notes',
  'gaps',
  'volumeProfile',
]
/**
 * Turns names into settings: `on('gaps', 'notes')` gives both the value 'on'.
 */
const on = (...names: string[]) => Object.fromEntries(names.map((name) => [name, 'on']))

test.each([
  ['all-dark', { ...on(...LAYERS), indicators: 'MA,MACD,RSI', language: 'en' }],
  ['all-light-inverted', { ...on(...LAYERS, 'invert'), theme: 'eye-light', language: 'zh-CN' }],
  ['divergences', { ...on('divergences', 'notes', 'resonance', 'volumeProfile'), language: 'zh-CN' }],
  ['structures', { ...on('patterns', 'wyckoff', 'providerMarks'), theme: 'classic-light', language: 'en' }],
  [
    'annotations',
    { ...on('annotations', 'gaps'), sample: 'a-share', timeframe: '1d', theme: 'eye-dark', language: 'en' },
  ],
])('marks: %s', async (name, settings) => {
  const { page, chart, canvas, drawn } = await openChartPage(
    { indicators: 'MACD,RSI', prepared: 'on', ...settings },
    { deviceScaleFactor: name === 'annotations' ? 1 : 2 },
  )
  // Two panels are expected in each case, for MACD and RSI; the MA of 'all-dark' does not count
  // among them.
  await page.waitForFunction(
    'chart.getContext().subIndicators.length === 2 && chart.getContext().renderers.marksRenderer?.isIdle() === false',
  )
  await page.getByRole('button', { name: 'Find in this view' }).click()
  await drawn()
  const hovered = await chart.evaluate((chart) => {
    const { divergenceHoverTargets, annotationHitAreas, barMarkHitAreas } = chart.getContext()
    const line = annotationHitAreas.find(({ annotation }) => annotation.kind === 'hline')
    // Takes a horizontal line if there is one, then a divergence target that has a rectangle, then
    // the first bar mark.
    return (line ?? divergenceHoverTargets.find((target) => 'rect' in target) ?? barMarkHitAreas[0])!.rect
  })
  await canvas.click({ position: { x: hovered.x + 8, y: hovered.y + 6 } })
  await drawn()
  // One pixel further than the click, so the pointer really moves and the picture shows the mark
  // both clicked and hovered.
  await canvas.hover({ position: { x: hovered.x + 9, y: hovered.y + 6 } })
  await drawn()
  await photograph(canvas, `marks-${name}`)
})
