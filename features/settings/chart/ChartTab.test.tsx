/*
 * Runs the chart tab in a real browser against the workspace stores. The tests work the controls
 * as a user would, by role and label, and then read the stores to see what was written. They cover
 * colours, the wiring of the controls and the refusal of bad numbers.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { ChartSettings } from '#packages/core/chart/ChartSettings.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartTab } from './ChartTab.tsx'

// The language is set before the render because the tests find controls by their English names.
beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  await render(<ChartTab />)
})

test('a scheme sets candles and volume, a single colour makes it custom, and a reset returns to the theme', async () => {
  const scheme = page.getByRole('button', { name: /^International/ })
  await scheme.click()
  // The volume colour is #f23645 at half opacity: f2 is 242, 36 is 54 and 45 is 69.
  expect(workspace().themeOverrides).toMatchObject({ bullishFill: '#089981', volumeBearish: 'rgba(242, 54, 69, 0.5)' })
  await expect.element(scheme).toHaveAttribute('aria-pressed', 'true')
  await page.getByRole('button', { name: /^Blue/ }).click()
  expect(workspace().themeOverrides).toMatchObject({ bullishFill: '#5b5ef4', bearishFill: '#f59e0b' })

  // The single colours lie in a section that starts closed, so it must be opened before a field
  // can be filled.
  await page.getByRole('button', { name: /^Single colors/ }).click()
  await page.getByRole('textbox', { name: 'Line hex value' }).fill('#123456')
  await expect.element(page.getByText('Custom', { exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'Reset colors' }).click()
  // toEqual passes over keys that are undefined, so this proves that no override has a value left.
  expect(workspace().themeOverrides).toEqual({})
})

test('each single color changes what its row names', async () => {
  await page.getByRole('button', { name: /^Single colors/ }).click()
  const keys = {
    'Limit up': 'limitUp',
    'Limit down': 'limitDown',
    Line: 'line',
    'Rising volume': 'volumeBullish',
    'Falling volume': 'volumeBearish',
    Grid: 'grid',
    Crosshair: 'crosshair',
  }
  // The index makes the colours distinct, from #000000 for Limit up to #000006 for Crosshair, so
  // two rows with swapped keys would fail. One digit fits after the five zeros, which limits this
  // scheme to ten rows.
  for (const [index, name] of Object.keys(keys).entries())
    await page.getByRole('textbox', { name: `${name} hex value`, exact: true }).fill(`#00000${index}`)
  const colors = Object.values(keys).map((key, index) => [key, `#00000${index}`])
  // A row that wrote a further key would fail here, as toEqual compares the whole object.
  expect(workspace().themeOverrides).toEqual(Object.fromEntries(colors))

  // A candle's colour takes its body and its volume along.
  await page.getByRole('textbox', { name: 'Rising hex value', exact: true }).fill('#00aa00')
  await page.getByRole('textbox', { name: 'Falling hex value', exact: true }).fill('#bb0000')
  expect(workspace().themeOverrides).toMatchObject({
    bullish: '#00aa00',
    bullishFill: '#00aa00',
    volumeBullish: 'rgba(0, 170, 0, 0.5)',
    bearish: '#bb0000',
    bearishFill: '#bb0000',
    volumeBearish: 'rgba(187, 0, 0, 0.5)',
  })
})

// The cases are a hex text that is too short, a colour name and markup. The last has exactly the
// seven characters that the field admits.
test.each(['#12', 'red', '<b>x<b>'])(
  'the colour %s is refused, and leaving the field restores the one before',
  async (text) => {
    await page.getByRole('button', { name: /^Single colors/ }).click()
    const field = page.getByRole('textbox', { name: 'Rising hex value' })
    await field.fill(text)
    await expect.element(page.getByText('Enter a color such as #f23645')).toBeVisible()
    // Leaving the field drops the draft, and the text is taken from the unchanged value again.
    await userEvent.tab()
    await expect.element(field).toHaveValue('#f23645')
    expect(workspace().themeOverrides).toEqual({})
  },
)

// The settings open the modes in which further number rows appear, so that those rows are checked
// too.
test.each<Partial<ChartSettings>>([
  { gridIntervalMode: 'fixed' },
  { chartType: 'renko', renkoBrickSizeMode: 'atr' },
  { chartType: 'renko', renkoBrickSizeMode: 'fixed' },
  { chartType: 'renko', renkoBrickSizeMode: 'percent' },
  { chartType: 'range', rangeBarSizeMode: 'atr' },
  { chartType: 'range', rangeBarSizeMode: 'fixed' },
  { chartType: 'kagi', kagiReversalMode: 'percent' },
  { chartType: 'kagi', kagiReversalMode: 'absolute' },
  { chartType: 'baseline', baselinePriceMode: 'custom' },
  { chartType: 'point_figure', pnfAutoBoxSize: false },
])('with %o, each control changes a setting of its own', async (settings) => {
  workspace().updateChartSettings(settings)
  // Reads the stores anew at each call, so that readings before and after a change can be
  // compared. klineAdjust comes from a store of its own; a control whose setting were missing here
  // could not be seen to change anything.
  const readSettings = () => {
    const { chartSettings, chartSyncEnabled, extendedPinnedTimeframesEnabled } = workspace()
    const { klineAdjust } = useChartPreferencesStore.getState()
    return { ...chartSettings, chartSyncEnabled, extendedPinnedTimeframesEnabled, klineAdjust }
  }
  expect(await findMiswiredControls(document, readSettings)).toEqual([])
})

test('a number out of range is refused with its limits, and no part of it is stored', async () => {
  workspace().updateChartSettings({ chartType: 'line_break' })
  const field = page.getByRole('textbox', { name: 'Lines to break' })
  await field.clear()
  // On the way to 250 the field holds 2 and 25, both within 1 to 100. Storing at each keystroke
  // would leave 25 behind, and the check for 3 would fail.
  await userEvent.keyboard('250{Enter}')
  await expect.element(page.getByText('Enter a whole number from 1 to 100')).toBeVisible()
  expect(workspace().chartSettings.lineBreakCount).toBe(3)
  // The refused text is still in the field, so one Backspace turns 250 into 25, which is in range
  // and is stored.
  await userEvent.keyboard('{Backspace}{Enter}')
  expect(workspace().chartSettings.lineBreakCount).toBe(25)
})
