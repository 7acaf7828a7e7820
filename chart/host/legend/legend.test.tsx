/*
 * Checks the legend in a real browser on a mounted chart: its values, colours, widths, row
 * actions, volume settings, pointer behaviour and fading edges. A test usually fills the
 * workspace, mounts the chart over the shared bars and then reads the page or the stores. Values
 * and layouts arrive after the mount, so they are polled rather than read once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { applyTheme } from '#app/kit/theme/applyTheme.ts'
import { contrastRatio, TEXT_CONTRAST } from '#app/kit/theme/color/contrast.ts'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { hoverBar, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { parseColorRgb } from '#packages/core/theme/colorText.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartLegendStore } from './ChartLegendStore.ts'

/** Bar i closes at 100 + i, so that an average is easy to tell. */
const BARS = generateBars({ count: 300, intervalMs: DAY_MS }).map((bar, i) => {
  // Closes run from 100 to 399 in steps of 1, so an average over n bars lies (n - 1) / 2 below the
  // newest close.
  const close = 100 + i
  return { ...bar, open: close, high: close + 1, low: close - 1, close }
})

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

const row = (name: string) => page.getByRole('group', { name, exact: true })
/**
 * Gives one array for each row of that name, in page order, which lets a test tell two indicators
 * of the same type apart.
 */
const numbersOf = (name: string) =>
  row(name)
    .elements()
    .map((element) => Array.from(element.querySelectorAll('.legend-number'), ({ textContent }) => Number(textContent)))

/**
 * The row's buttons are called up by the pointer, so the name is hovered before the button is
 * looked for.
 */
async function press(name: string, button: string): Promise<void> {
  await userEvent.hover(row(name).element().querySelector('.legend-row__name')!)
  await page.getByRole('button', { name: button, exact: true }).click()
}

test.each([
  { name: 'in one list', origin: undefined },
  { name: 'in two layers', origin: { layerId: 'a' } },
])('two indicators of one type $name each show their own values, at the bar under the pointer', async ({ origin }) => {
  workspace().addIndicator(createIndicatorInstance('MA', { params: { periods: [3] } }))
  workspace().addIndicator(createIndicatorInstance('MA', { params: { periods: [11] }, origin }))
  const chart = await mountChart(BARS)
  // With no pointer on the chart the last bar counts: the mean of 397 to 399 is 398, and that of
  // the eleven closes from 389 to 399 is 394.
  await expect.poll(() => numbersOf('Moving averages')).toEqual([[398], [394]])
  hoverBar(chart, BARS[280]!.time)
  // Bar 280 closes at 380, so the means are 379 over three bars and 375 over eleven.
  await expect.poll(() => numbersOf('Moving averages')).toEqual([[379], [375]])
})

test.each(['classic-light', 'eye-light', 'classic-dark'] as const)(
  'in %s every value reads on the chart, in the colour of its line',
  async (theme) => {
    applyTheme(theme)
    // The theme applies to the whole page and would carry over into later tests, so it is put back
    // even when this one fails.
    onTestFinished(() => applyTheme('classic-dark'))
    workspace().addIndicator(createIndicatorInstance('MA'))
    workspace().addIndicator(createIndicatorInstance('BOLL'))
    await mountChart(BARS)
    // Colours are read once below, so the values must be on the page before that.
    await expect.poll(() => numbersOf('Moving averages').flat().length).toBeGreaterThan(1)
    const ground = parseColorRgb(readChartTheme().bgCanvas)!
    const colors = [...document.querySelectorAll<HTMLElement>('.legend-number')].map(({ style }) => style.color)
    // A number without a colour of its own has an empty style and cannot be parsed, so it is left
    // out.
    const contrasts = colors.filter(Boolean).map((color) => contrastRatio(parseColorRgb(color)!, ground))
    expect(Math.min(...contrasts)).toBeGreaterThanOrEqual(TEXT_CONTRAST)
    // This also guards the line above: the minimum of an empty list is Infinity and would pass.
    // More than two different entries, of which one at most is the empty string, prove that real
    // colours were compared.
    expect(new Set(colors).size).toBeGreaterThan(2)
  },
)

test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'] as const)(
  'in %s a chart as wide as a phone shows all values of its averages and of the MACD',
  async (locale) => {
    workspace().addIndicator(createIndicatorInstance('MA'))
    workspace().addIndicator(createIndicatorInstance('MACD'))
    const chart = await mountChart(BARS)
    // A width of 390 px is below the 520 px that a roomy chart needs, so the list collapses and
    // has to be opened before its values can be measured.
    chart.controller.getContext().container.closest<HTMLElement>('body > div')!.style.width = '390px'
    await expect.poll(() => document.querySelectorAll('.indicator-panel[data-state="collapsed"]').length).toBe(1)
    // A pointer on a row would call its buttons, which take the room of its values.
    document.querySelector<HTMLElement>('.indicator-panel__header button')!.click()
    // The language changes after the mount, so the open legend has to take up the new texts in
    // place.
    await speak(locale)
    const shown = () =>
      Array.from(document.querySelectorAll('.legend-row__values'), (values) => {
        // A value that wrapped onto a line outside the box begins at or below the box's bottom
        // edge and counts as not shown. The length check is needed because `every` is true for an
        // empty list.
        const { bottom } = values.getBoundingClientRect()
        const numbers = [...values.querySelectorAll('.legend-number')]
        return numbers.length > 0 && numbers.every((number) => number.getBoundingClientRect().top < bottom)
      })
    // One entry belongs to the averages in the list and the other to the MACD in its panel title.
    await expect.poll(shown).toEqual([true, true])
  },
)

test('a panel is removed by its menu; a hidden one moves to the list, from where it is shown again and removed', async () => {
  for (const type of ['MACD', 'RSI']) workspace().addIndicator(createIndicatorInstance(type))
  const { controller, chartId } = await mountChart(BARS)
  // Reads the layout afresh at each call, since panels move when another one is added or removed.
  const panelOf = (type: string) =>
    ChartLegendStore.getState().subPanelLayouts[chartId]?.find((panel) => panel.type === type)
  // The click below needs the panel's top, which is known once the engine has reported the layout.
  await expect.poll(() => panelOf('RSI')).toBeDefined()
  await page
    .elementLocator(controller.getCanvasElements().container)
    .click({ button: 'right', position: { x: 400, y: panelOf('RSI')!.top + 40 } })
  await page.getByRole('menuitem', { name: 'Remove pane' }).click()
  expect(workspace().indicators.map(({ type }) => type)).toEqual(['MACD'])

  // A title's row sits directly in the element that carries the panel type, whereas a row in the
  // list has a parent without it. A missing row gives false too, so the later press on "Show MACD"
  // is what proves that the row moved to the list.
  const isPanelTitle = () => row('MACD').query()?.parentElement?.dataset['panelType'] === 'MACD'
  await expect.poll(isPanelTitle).toBe(true)
  await press('MACD', 'Hide MACD')
  await expect.poll(isPanelTitle).toBe(false)
  await press('MACD', 'Show MACD')
  await expect.poll(isPanelTitle).toBe(true)
  await press('MACD', 'Remove MACD')
  expect(workspace().indicators).toEqual([])
})

test('the volume stores only a period within its limits, does without its average, and its removal is a setting', async () => {
  workspace().updateChartSettings({ showVolume: true })
  const chart = await mountChart(BARS)
  const drawnPeriod = () => chart.controller.getContext().volumeMaPeriod
  await page.getByRole('button', { name: 'Open the settings of Volume' }).click()
  const period = page.getByRole('spinbutton')
  // The first number is within the limits and is stored. The second is beyond them and is ignored
  // while typing, so 50 must remain both in the settings and in the engine.
  await period.fill('50')
  await period.fill('300')
  expect(workspace().chartSettings.volumeMaPeriod).toBe(50)
  await expect.poll(drawnPeriod).toBe(50)
  await page.getByRole('switch', { name: 'Moving average' }).click()
  // The engine is given a period of 0 when the average is off.
  await expect.poll(drawnPeriod).toBe(0)
  // Closes the popover first, so that it does not stand in the way of the row's buttons.
  await userEvent.keyboard('{Escape}')
  await press('Volume', 'Remove Volume')
  expect(workspace().chartSettings.showVolume).toBe(false)
})

test('beside a name the pointer reaches the chart', async () => {
  workspace().addIndicator(createIndicatorInstance('MA'))
  await mountChart(BARS)
  await userEvent.hover(document.querySelector('.chart-container')!)
  await expect.poll(() => numbersOf('Moving averages')[0]?.length).toBeGreaterThan(0)
  // The point lies just inside the first number's box, yet the topmost element there must be the
  // canvas. So the values let the pointer through to the chart.
  const { x, y } = document.querySelector('.legend-number')!.getBoundingClientRect()
  expect(document.elementFromPoint(x + 2, y + 4)?.tagName).toBe('CANVAS')
})

test('a list that does not fit fades out where it has more rows', async () => {
  // Periods 2 to 21 make twenty rows, more than the list has room for.
  for (let period = 2; period < 22; period++) {
    workspace().addIndicator(createIndicatorInstance('MA', { params: { periods: [period] } }))
  }
  await mountChart(BARS)
  const list = () => document.querySelector<HTMLElement>('.indicator-panel__rows')
  // The dataset turns `data-more-below` into `moreBelow`. Comparing all its keys also shows that
  // the opposite edge is not marked.
  const fadedEdges = () => Object.keys(list()?.dataset ?? {})
  await expect.poll(fadedEdges).toEqual(['moreBelow'])
  // The browser limits the position to the furthest possible one, so this scrolls to the very end,
  // where nothing remains below.
  list()!.scrollTop = list()!.scrollHeight
  await expect.poll(fadedEdges).toEqual(['moreAbove'])
})
