/*
 * Tests a user's own scripts and the built-in templates on the live chart, from the picker and the
 * editor through to the plots. Most tests open a workbench, act through the interface, and then
 * poll what the chart's controller holds, because scripts deliver their results later. Two of them
 * need more than one page: a second browser of the same account, and a second tab in which the
 * session changes hands. The remaining ones cover scripts that fail beside ones that work, and an
 * editor whose code does not load.
 */
import { expect, test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { openTabBeside, signIn, signOut } from '#e2e/start/visitor.ts'
import { showGrid, NINE_INSTRUMENTS } from '#e2e/workbench/grid.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { drawnPlots, openPicker, openWithScripts, scriptRow, writeCode } from './scriptJourney.ts'

const COIN = '/?symbol=BTC/USDT'

test('templates follow the ticks, the VWAP takes its anchor from a right click, and closing a panel ends its script', async () => {
  const page = await openWorkbench(COIN)
  await page.evaluate(() =>
    workspaceState().setCurrentSymbol({ code: 'BTC/USDT', name: 'Coin', market: 'FX', type: 'crypto' }),
  )
  await openPicker(page)
  // VWAP is added last, which the lookup from the end of the overlays further down relies on.
  for (const title of ['Trailing Stop', 'Stochastic', 'VWAP'])
    await scriptRow(page, title).locator('.indicator-row__toggle').click()
  await page.keyboard.press('Escape')
  // The three plots may come in any order and among others, as each template can draw more than
  // one.
  await expect.poll(() => drawnPlots(page)).toEqual(expect.arrayContaining(['Stop line', '%K', 'Click Anchored VWAP']))

  const lastK = () =>
    page.evaluate(() => hostedChart.controller.getContext().scriptPlotSubPanels[0]?.plot.values.at(-1))
  const before = await lastK()
  // The value before is kept, and the poll waits until a tick has moved the newest one.
  await expect.poll(lastK).not.toBe(before)

  // The position is worked out in the page from its own viewport: with 500 candles, the bar at
  // index 480 would be taken and its x returned with it.
  const { x, index } = await page.evaluate(() => {
    const viewport = hostedChart.controller.getViewport()
    const barIndex = viewport.getAllCandles().length - 20
    return { x: viewport.indexToX(barIndex), index: barIndex }
  })
  await page.locator('.chart-container').click({ button: 'right', position: { x, y: 250 } })
  await page.getByRole('menuitem', { name: 'Anchor VWAP here' }).click()
  // An anchored VWAP has no values before its anchor, so the index of its first finite value is
  // the anchor's bar. It is -1 as long as there is no finite value.
  const firstVwapBar = () =>
    page.evaluate(() =>
      hostedChart.controller.getContext().scriptPlotOverlays.at(-3)!.values.findIndex(Number.isFinite),
    )
  await expect.poll(firstVwapBar).toBe(index)

  // The panel is closed through the chart's own callback. Stochastic is the script with a panel
  // here, so the first one is taken.
  await page.evaluate(() => {
    const { host, scriptSubPanels } = hostedChart.controller.getContext()
    host.onRemoveIndicator!(scriptSubPanels[0]!.type)
  })
  await expect.poll(() => drawnPlots(page)).not.toContain('%K')
  // The plots and the panel on the page are checked separately, since one could go while the other
  // stays.
  await page.getByRole('group', { name: /Stochastic/ }).waitFor({ state: 'detached' })
})

test('an indicator is written, mended and saved, and a second browser has it', async () => {
  const account = await registerAccount()
  const page = await openWorkbench('/', { account })
  await openPicker(page)
  await page.getByRole('button', { name: 'New script' }).click()
  const editor = page.getByRole('dialog', { name: 'New indicator' })
  await editor.getByLabel('Name', { exact: true }).fill('Mine')
  await writeCode(page, 'indicator("x")\nplot(1 +* 2)')
  // The mistake is in the second line of the script, and the message has to name that line.
  await editor.getByText(/^Line 2/).waitFor()
  await editor.locator('.squiggly-error').waitFor()
  // This text is well formed but calls a function that does not exist, a different kind of mistake
  // from the one before.
  await writeCode(page, 'indicator("x")\nplot(ta.smaa(close, 5))')
  await editor.getByText('Unknown function: ta.smaa').waitFor()

  await writeCode(page, 'indicator("x")\nplot(close, "Own line")\n')
  await page.keyboard.type('a = ta.')
  await editor.locator('.suggest-widget.visible').waitFor()
  await page.keyboard.press('Escape')
  // The first Escape closes the suggestions, and the second is meant for the editor. Without this
  // wait both could be spent on the suggestions, and the question answered below would not come.
  await editor.locator('.suggest-widget.visible').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Keep editing' }).click()

  await writeCode(page, 'indicator("x")\nplot(close, "Own line")')
  // The wait is set up before the saving, or a quick answer could be missed. Requests without a
  // body give null, which counts as no match.
  const synced = page.waitForResponse((response) => response.request().postData()?.includes('Own line') ?? false)
  await page.keyboard.press('Control+S')
  await editor.waitFor({ state: 'detached' })
  await expect.poll(() => drawnPlots(page)).toEqual(['Own line'])
  // The second browser is opened once the service has answered; earlier, it might load a list
  // without the script.
  await synced

  const second = await openWorkbench('/', { account })
  await openPicker(second)
  await scriptRow(second, 'Mine').waitFor()
})

test('text that was being typed when the session ended waits for its user, and for nobody else', async () => {
  const [account, other] = await Promise.all([registerAccount(), registerAccount()])
  const page = await openWorkbench('/', { account })
  await openPicker(page)
  await page.getByRole('button', { name: 'New script' }).click()
  await writeCode(page, 'indicator("x")\nplot(evening)')
  // The second tab shares the session, so signing out there ends it for the page with the open
  // editor as well.
  const tab = await openTabBeside(page)
  await signOut(tab)
  const editor = page.locator('.script-editor-modal')
  await editor.waitFor({ state: 'detached' })

  await signIn(tab, other)
  // The page has to show the other user first. Counting editors earlier would prove nothing,
  // because the page might not have noticed the change yet.
  await page.getByText(other.username).waitFor()
  expect(await editor.count()).toBe(0)
  await signOut(tab)
  await signIn(tab, account)
  // The unsaved word is back after its own user signs in again, without the picker being opened.
  await editor.getByText('evening', { exact: true }).waitFor()
  await photograph(page, 'own-scripts/resumed')
})

test('on nine charts, an endless loop and a mistake are named in their rows, and the other scripts go on', async () => {
  // Both loops include their last number, so the inner line would run 10,000 × 10,000 times, a
  // hundred million in all.
  const endless = 'indicator("e", overlay=true)\nx = 0\nfor i = 0 to 9999\n    for j = 0 to 9999\n        x += 1'
  const sound = (title: string) => `indicator("s", overlay=true)\nplot(ta.sma(close, 5), "${title}")`
  const scripts = {
    Endless: endless,
    Wrong: 'indicator("w")\nplot(1 +* 2)',
    Misspelled: 'indicator("m")\nplot(ta.smaa(close, 5))',
    A: sound('A'),
    B: sound('B'),
    C: sound('C'),
  }
  const page = await openWithScripts(await registerAccount(), scripts)
  await page.getByText(/^Line 2: A value is missing after `\+`/).waitFor()
  await page.getByText('Unknown function: ta.smaa').waitFor()
  // Either limit may be reached first, depending on the machine's speed, so both messages are
  // accepted.
  await page.getByText(/ran out of time|limit of iterations/).waitFor()

  await showGrid(page, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  const plotCounts = () =>
    page.evaluate(() => gridCharts.map(({ controller }) => controller.getContext().scriptPlotOverlays.length))
  // A, B and C draw one plot each, and the endless and mistaken scripts none, so every one of the
  // nine charts must hold exactly three.
  await expect.poll(plotCounts).toEqual(NINE_INSTRUMENTS.map(() => 3))
})

test('an editor that cannot be loaded says so, and a second try loads it', async () => {
  const page = await openWorkbench('/', { expectedErrors: /code editor could not be loaded/ })
  // The block is in place before the editor is first asked for, as it cannot stop a file that has
  // already been loaded.
  await page.route(/codeEditorKit.*\.js/, (route) => route.abort())
  await openPicker(page)
  await page.getByRole('button', { name: 'New script' }).click()
  const failure = page.getByRole('alert').filter({ hasText: 'Failed to load the editor' })
  await failure.waitFor()
  // The block has to be lifted before the button in the message is pressed, or the second try
  // would fail like the first.
  await page.unrouteAll()
  await failure.getByRole('button').click()
  await page.locator('.monaco-editor .view-lines').waitFor()
})
