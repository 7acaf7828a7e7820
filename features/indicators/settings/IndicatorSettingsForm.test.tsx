/*
 * Runs the indicator settings in a real browser against a mounted chart and the real workspace
 * store, and checks what ends up in the store. Most tests follow one path: mount the host, add an
 * indicator and open its settings, work the controls by role and name, then compare the
 * indicator's record. They rely on a single indicator being on the chart, because the helper for
 * parameters reads the first one. Changes made outside the browser helpers are wrapped in
 * flushSync, so that the page is up to date on the next line.
 */
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { HostedChartContext } from '#chart/host/HostedChart.ts'
import { mountChart } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { normalizeIndicatorParams } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { closeIndicatorSettings, openIndicatorSettings } from '#features/indicators/indicatorScreens.ts'
import { runIndicatorOptimization } from '#features/indicators/optimizer/runIndicatorOptimization.ts'
import { CATALOG_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { IndicatorUserPresets, MAX_PRESETS_PER_TYPE } from '#state/indicators/IndicatorUserPresets.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { IndicatorSettingsDialogHost } from './IndicatorSettingsDialogHost.tsx'

const workspace = useAppStore.getState
/**
 * Reads anew on each call, so it gives the parameters of the moment. It throws when no indicator
 * is on the chart.
 */
const paramsOnChart = () => workspace().indicators[0]!.params
/**
 * Confined to the settings, so that nothing else on the page is matched. It returns a real array,
 * in document order, which the tests pair with parameters by position.
 */
const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(`.indicator-settings ${selector}`)]

/**
 * The 300 bars matter to the test of periods that are too long, which expects that number in its
 * message.
 */
async function mountHost() {
  const chart = await mountChart(generateBars({ count: 300 }))
  await render(
    <HostedChartContext value={chart}>
      <IndicatorSettingsDialogHost />
    </HostedChartContext>,
  )
  return chart
}

/**
 * The host draws nothing until the workspace holds an indicator of the type being edited. The
 * three tabs are the sign that the settings have been drawn.
 */
async function open(type: string): Promise<void> {
  workspace().addIndicator(createIndicatorInstance(type))
  openIndicatorSettings(type)
  await expect.poll(() => all('[role="tab"]').length, { interval: 5 }).toBe(3)
}

/**
 * Calls the prototype's setter with the slider as receiver. React puts a setter of its own on the
 * element to track the value, and a plain assignment would go through it, so React would take the
 * input event for no change and call no handler.
 */
function slide(slider: HTMLElement, value: number): void {
  Reflect.set(HTMLInputElement.prototype, 'value', value, slider)
  flushSync(() => slider.dispatchEvent(new Event('input', { bubbles: true })))
}

test('every indicator takes both limits of each parameter and each of its presets', async () => {
  await mountHost()
  for (const { type, paramsMeta, presets = [] } of CATALOG_INDICATORS) {
    await open(type)
    // Unfolds the advanced parameters where there are any. Without this their sliders would be
    // missing from the rows below.
    flushSync(() => all('.indicator-settings__more')[0]?.click())
    const numbers = paramsMeta.filter((meta) => meta.type === 'number')
    // The advanced parameters come after the others on the page. The sort is stable, so with flags
    // of true, false, false the rows show the second, the third and then the first parameter.
    const inRowOrder = numbers.toSorted((a, b) => Number(!!a.advanced) - Number(!!b.advanced))
    for (const limit of ['min', 'max'] as const) {
      all('[type="range"]').forEach((slider, row) => slide(slider, inRowOrder[row]![limit]))
      // A slider ends at the last step, which may lie just short of the limit.
      const missed = numbers.filter(
        (meta) =>
          Math.abs(Number(paramsOnChart()[meta.key]) - meta[limit]) >
          (Number.isInteger(meta.step) ? 0 : meta.step * 1.01),
      )
      // Whole-number steps must hit the limit exactly. Others may miss it by one step and a
      // hundredth for rounding, so a step of 0.1 allows 0.101. Comparing with an empty list makes
      // a failure print the parameters that missed.
      expect(missed, type).toEqual([])
    }
    // An indicator without parameters shows no presets, even if its catalogue entry has some.
    const offered = paramsMeta.length > 0 ? presets : []
    offered.forEach(({ params }, position) => {
      const chip = all('.indicator-presets > button')[position]!
      flushSync(() => chip.click())
      // Presets are normalised on their way to the chart, so the raw ones may differ. A preset may
      // also set just some of the parameters, hence the partial match.
      expect(paramsOnChart(), type).toMatchObject(normalizeIndicatorParams(type, params))
      expect(chip.ariaPressed, type).toBe('true')
    })
    // Clears the chart for the next round, in which `paramsOnChart` has to find the new indicator
    // first. It also shows that the settings vanish along with their indicator.
    flushSync(() => workspace().removeIndicator(type))
    expect(all('*')).toEqual([])
  }
})

test('the source, the sight and the timeframes are set apart, and the defaults bring back the whole record', async () => {
  await mountHost()
  await open('RSI')
  // The whole record as it was created, against which both the changes and the restored state are
  // compared.
  const [before] = workspace().indicators
  await page.getByRole('combobox', { name: 'Source' }).selectOptions('high')
  await page.getByRole('tab', { name: 'Visibility' }).click()
  expect(all('.indicator-settings__timeframes label').map(({ textContent }) => textContent)).toEqual(
    'Intraday,1 min,5 min,15 min,30 min,1 h,2 h,4 h,6 h,8 h,12 h,Daily,Weekly,Monthly,Quarterly,Yearly'.split(','),
  )
  await page.getByRole('checkbox', { name: 'Show this indicator' }).click()
  // Takes the tick off all timeframes, so that the click on Weekly leaves exactly '1w'.
  await page.getByRole('checkbox', { name: 'All timeframes' }).click()
  await page.getByRole('checkbox', { name: 'Weekly' }).click()
  expect(workspace().indicators).toEqual([{ ...before, source: 'high', visible: false, visibleTimeframes: ['1w'] }])
  // Pressed while the Visibility tab is open, yet the source, which was set on another tab, has to
  // go back as well.
  await page.getByRole('button', { name: 'Restore defaults' }).click()
  expect(workspace().indicators).toEqual([before])
})

test('each line has a look of its own, and a manual parameter comes and goes', async () => {
  await mountHost()
  await open('BOLL')
  const params = paramsOnChart()
  const name = page.getByRole('textbox', { name: 'Parameter name' })
  // A name with a space is refused on adding. Typing another name is enough to clear the alert,
  // before the button is pressed again.
  await name.fill('my offset')
  await page.getByRole('button', { name: 'Add the manual parameter' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await name.fill('offset')
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  await page.getByRole('textbox', { name: 'Parameter value' }).fill('7.5')
  await page.getByRole('button', { name: 'Add the manual parameter' }).click()
  // The text is stored as the number 7.5, while its new field shows it with two decimals.
  expect(paramsOnChart()).toEqual({ ...params, offset: 7.5 })
  await expect.element(page.getByRole('textbox', { name: 'Offset' })).toHaveValue('7.50')
  await page.getByRole('button', { name: 'Remove the parameter offset' }).click()
  expect(paramsOnChart()).toEqual(params)

  await page.getByRole('tab', { name: 'Style' }).click()
  const lower = page.getByRole('group', { name: 'Lower' })
  await lower.getByRole('radio', { name: 'Dotted' }).click()
  await lower.getByRole('radio', { name: 'Line width 3px' }).click()
  await page.getByRole('checkbox', { name: 'Middle' }).click()
  // The entries stand in the order of the lines. Middle is the first and Lower the third, so each
  // change must touch its own position and leave the neighbours alone.
  expect(workspace().indicators[0]!.style).toMatchObject({
    lineStyles: ['solid', 'solid', 'dotted'],
    lineWidths: [1, 1, 3],
    lineVisibility: [false, true, true],
  })
  // The small samples beside the lines must show the same look as the record. A hidden line keeps
  // its sample, so there are still three.
  const samples = all('.indicator-line__stroke > svg line').map((line) => [
    line.getAttribute('stroke-width'),
    line.getAttribute('stroke-dasharray') !== null,
  ])
  expect(samples).toEqual([
    ['1', false],
    ['1', false],
    ['3', true],
  ])
})

test("the sheet gives its indicator's panel room, and takes it back", async () => {
  // Remembered and put back at the end, since the size of the viewport would otherwise carry over
  // to the tests that follow.
  const { innerWidth: width, innerHeight: height } = window
  onTestFinished(() => page.viewport(width, height))
  await page.viewport(400, 800)
  const { controller } = await mountHost()
  // Copies the ratios, so that `before` stays a snapshot even if the chart changes its object in
  // place.
  const ratios = () => ({ ...controller.getContext().subPanelHeightRatios })
  const before = ratios()
  await open('RSI')
  expect(ratios()).toEqual({ ...before, RSI: 0.45 })
  closeIndicatorSettings()
  // Polled, because the panel gets its old height back some time after the call that closes the
  // settings.
  await expect.poll(ratios).toEqual(before)
})

test('of the saved presets, each deletes itself', async () => {
  const { savePreset } = IndicatorUserPresets.getState()
  for (const [name, period] of Object.entries({ Quick: 5, Calm: 40 })) savePreset('RSI', name, { period })
  // Belongs to another type, so it must neither appear among the presets of RSI nor be lost when
  // one of those is deleted.
  savePreset('SMA', 'Of another', { period: 5 })
  await mountHost()
  await open('RSI')
  expect(all('.indicator-presets__own').map(({ innerText }) => innerText)).toEqual(['Quick', 'Calm'])
  await page.getByRole('button', { name: 'Delete the preset Calm' }).click()
  // Needs the exact name, because the button that deletes this preset has the word in its name
  // too.
  await page.getByRole('button', { name: 'Quick', exact: true }).click()
  expect(paramsOnChart()).toMatchObject({ period: 5 })
  expect(IndicatorUserPresets.getState().presets.map(({ name }) => name)).toEqual(['Quick', 'Of another'])
})

test('a text that is no value is not applied, and the open settings follow the language', async () => {
  await mountHost()
  await open('RSI')
  const field = page.getByRole('textbox', { name: 'Period' })
  // The comma is read as a decimal point and the period rounded, so 12,6 becomes 13. Emptying the
  // field then changes nothing, and no alert appears while the user is still typing.
  await field.fill('12,6')
  await field.fill('')
  expect(all('[role="alert"]')).toEqual([])
  // Moves the focus away from the period. Only then does the alert say which value was kept.
  await page.getByRole('textbox', { name: 'Parameter name' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Kept 13. The range is 1 to 200.')
  await page.getByRole('button', { name: 'Increase Period' }).click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  // The keys of the object arrive as strings, which is what `fill` takes. At 1 just the button for
  // less is disabled, and at 200 just the one for more.
  for (const [value, end] of Object.entries({ 1: 'Decrease', 200: 'Increase' })) {
    await field.fill(value)
    const steps = all('.indicator-param button:disabled').map(({ ariaLabel }) => ariaLabel)
    expect(steps).toEqual([`${end} Period`])
  }
  // The field is found under its Korean name with its value intact, so the open settings were
  // translated without being reset.
  await speak('ko')
  await expect.element(page.getByRole('textbox', { name: '기간' })).toHaveValue('200')
})

test('periods longer than the chart are named, and so is why a preset is not saved', async () => {
  await mountHost()
  await open('MA')
  await page.getByRole('textbox', { name: 'Period 4' }).fill('400')
  await expect.element(page.getByRole('status')).toHaveTextContent('Bars loaded: 300. That is too few for 400.')
  // `nth` counts from zero, so this removes the second of four periods and leaves 5, 20 and 400.
  await page.getByRole('button', { name: 'Remove this period' }).nth(1).click()
  expect(paramsOnChart()['periods']).toEqual([5, 20, 400])

  const error = vi.spyOn(notify, 'error')
  onTestFinished(() => void vi.restoreAllMocks())
  const { savePreset } = IndicatorUserPresets.getState()
  // A preset of another type must not count towards the limit for MA.
  savePreset('SMA', 'Of another', { period: 5 })
  // Starts at 1 and stops below the limit, so with room for 12 it saves 11 and leaves one place
  // free.
  for (let index = 1; index < MAX_PRESETS_PER_TYPE; index++) savePreset('MA', `Mine ${index}`, { periods: [index] })
  const save = page.getByRole('button', { name: 'Save as preset' })
  await save.click()
  // The first name is taken, so it is refused and the field stays open for the second, which fills
  // the last place.
  for (const name of ['Mine 1', 'Last']) {
    await page.getByRole('textbox', { name: 'Preset name' }).fill(name)
    // Leaving the field saves too.
    await userEvent.keyboard(name === 'Last' ? '{Tab}' : '{Enter}')
  }
  // All 12 places are now taken, so this press is refused at once, without asking for a name.
  await save.click()
  expect(error.mock.calls).toEqual([
    ['That name is in use. Enter another.'],
    ['An indicator has room for 12 presets. Delete some first.'],
  ])
  await page.getByRole('button', { name: 'Delete the preset Mine 2' }).click()
  await expect.element(page.getByRole('button', { name: 'Mine 2', exact: true })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Mine 3', exact: true }).click()
  expect(paramsOnChart()['periods']).toEqual([3])
})

// Each case invalidates a running search in a different way. In the last one the indicator stays
// on the chart, so its parameters can still be compared.
test.each([
  { name: 'a parameter changes', disturb: () => workspace().updateIndicator('MACD', { params: { fast: 3 } }) },
  { name: 'the timeframe changes', disturb: () => workspace().setTimeframe('1h') },
  { name: 'the settings close', disturb: closeIndicatorSettings },
])("the optimiser's result is dropped when $name", async ({ disturb }) => {
  await mountHost()
  await open('MACD')
  const success = vi.spyOn(notify, 'success')
  onTestFinished(() => void vi.restoreAllMocks())
  const [button] = all('.indicator-settings__actions > :last-child')
  flushSync(() => button!.click())
  // Follows the click with no await between them, so the disturbance comes while the search is
  // still under way.
  flushSync(disturb)
  const disturbed = paramsOnChart()
  // A dropped result leaves no trace. Searches take turns, so it is over once two more have run.
  for (const seed of [1, 2]) await runIndicatorOptimization('MACD', randomWalk(500, seed), {})
  // Compares identity and not content, so even writing back equal values would fail the test.
  expect(paramsOnChart()).toBe(disturbed)
  expect(success).not.toHaveBeenCalled()
})
