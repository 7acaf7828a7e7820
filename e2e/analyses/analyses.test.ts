import { expect, test } from 'vitest'
import { showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { addAnalyses, hoverChanLunPoint, openEther } from './analysesJourney.ts'

test('a ChanLun point explains itself, until the timeframe changes', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'ChanLun')
  await hoverChanLunPoint(page)
  expect(await page.locator('.chanlun-explain').innerText()).toMatch(
    /ward turn, type \d[^]*Known since[^]*Why it stands/,
  )

  await page.locator('.chanlun-explain dd', { hasText: '…' }).waitFor({ state: 'detached' })
  await showTimeframe(page, '1h')
  await page.locator('.chanlun-explain').waitFor({ state: 'detached' })
})

test('the lamp follows the votes, keeps its settings through a reload, and goes with its entry', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'Resonance')
  const panel = page.getByRole('region', { name: 'Resonance' })
  await panel.getByText('3 of 3 must agree.').waitFor()
  await panel.getByText('60%').click()
  await panel.getByText('Markers at the bars').locator('..').locator('label').click()
  await page.waitForFunction(
    () => hostedChart.controller.getContext().resonanceBars.at(-1)?.totalEnabledIndicators === 3,
  )

  await page.reload()
  await waitForSeries(page)
  await page.getByRole('meter').waitFor()
  await page.waitForFunction(() => hostedChart.controller.getContext().resonanceThreshold === 0.6)

  await page.evaluate(() => workspaceState().removeIndicator('RESONANCE'))
  await page.getByRole('meter').waitFor({ state: 'detached' })
  await page.waitForFunction(() => hostedChart.controller.getContext().resonanceBars.length === 0)
})

test('Dow theory introduces itself once, and 12 can be typed where the least is 2', async () => {
  const page = await openEther()
  await chooseFromMenu(page, 'research', 'Dow theory')
  for (const name of ['Next', 'Next', 'Show ChanLun'])
    await page.getByRole('dialog').getByRole('button', { name }).click()
  await page.waitForFunction(
    () => hostedChart.controller.getChanLunResult() && hostedChart.controller.getDowTheoryResult(),
  )

  const field = page.getByRole('spinbutton', { name: 'Least bars of a swing' })
  await field.selectText()
  await field.pressSequentially('12')
  await page.waitForFunction(() => hostedChart.controller.getContext().dowTheoryParams.primaryMinBars === 12)
})

test('a replay knows no later bar', async () => {
  const page = await openEther()
  await addAnalyses(page, 'PATTERNS', 'WYCKOFF', 'DIVERGENCE_PANEL')
  await page.waitForFunction(() => {
    const { patternOverlay, wyckoffOverlay } = hostedChart.controller.getContext()
    return patternOverlay && wyckoffOverlay
  })

  const cursor = await page.evaluate(() => {
    const { candles } = hostedChart.session
    const index = candles.length - 80
    workspaceState().setReplayMode(true)
    workspaceState().setReplayIndex(index)
    return { index, time: candles[index]!.time }
  })
  await page.getByText('Not for this timeframe or a replay').waitFor()
  const shown = await page.waitForFunction(() => {
    const { patternOverlay, wyckoffOverlay, divergenceRecords } = hostedChart.controller.getContext()
    return patternOverlay && { patterns: patternOverlay.structures, wyckoffOverlay, divergenceRecords }
  })
  const { patterns, wyckoffOverlay, divergenceRecords } = (await shown.jsonValue())!

  expect({
    wyckoffOverlay,
    patterns: patterns.filter(({ detectedAt, resolvedAt = 0 }) => Math.max(detectedAt, resolvedAt) > cursor.time),
    divergences: divergenceRecords.filter(({ endIndex }) => endIndex > cursor.index),
  }).toEqual({ wyckoffOverlay: null, patterns: [], divergences: [] })
})

test("a click on a pattern's label opens its card", async () => {
  const page = await openEther()
  await addAnalyses(page, 'PATTERNS')
  await page.waitForFunction(() => hostedChart.controller.getContext().patternOverlay)
  const label = await page.waitForFunction(() => {
    const { controller } = hostedChart
    const { barMarkHitAreas, container, patternOverlay, viewport } = controller.getContext()
    const structures = patternOverlay?.structures ?? []
    const area = barMarkHitAreas.find(({ id }) => structures.some((structure) => id?.includes(structure.id)))
    if (!area) return controller.scrollToIndex(viewport.timeToIndex(structures.at(-1)!.endT))
    const { x, y } = container.getBoundingClientRect()
    return { x: x + area.rect.x + area.rect.w / 2, y: y + area.rect.y + area.rect.h / 2 }
  })
  const { x, y } = (await label.jsonValue())!
  await page.mouse.click(x, y)
  await page.getByRole('region', { name: 'Patterns' }).getByText('Known since').waitFor()
})

test('in a narrow window the list offers the analyses, and a held stepper runs down to its bound', async () => {
  const page = await openEther({ viewport: { width: 390, height: 844 } })
  await page.locator('[data-row="indicators"]').click()
  await page.locator('.indicator-list').getByText('Main force', { exact: true }).click()
  await page.waitForFunction(() => hostedChart.controller.getMainForceResult())
  await page.locator('.indicator-list').getByText('Divergences', { exact: true }).click()

  const stepper = page.getByRole('group', { name: 'Opacity' })
  await stepper.getByRole('button', { name: 'Decrease' }).hover()
  await page.mouse.down()
  await stepper.getByText('10%').waitFor()
  await page.mouse.up()
  await page.waitForFunction(() => hostedChart.controller.getContext().divergenceIdleAlpha === 0.1)
})
