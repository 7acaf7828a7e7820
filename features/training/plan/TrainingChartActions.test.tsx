/*
 * Mounts the chart actions and the floating training capsule over a real ChartController in a
 * browser, and checks what the user reads there. openTraining prepares the replay, the dock and
 * the chart, and registers their disposal for the end of the test. The tests then send commands to
 * the dock or click in the page, and poll the DOM because it changes some time after the action.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cleanup, render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { miscoloredIn } from '#agent/answers/blocks/blocks.testing.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { HostedChartContext, type HostedChart } from '#chart/host/HostedChart.ts'
import { FloatingTraining } from '#features/training/dock/FloatingTraining.tsx'
import { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { useTrainingDock } from '#features/training/dock/trainingDocks.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { openTestRun } from '#packages/core/training/training.testing.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { distanceText } from './PlanLines.tsx'
import { TrainingChartActions } from './TrainingChartActions.tsx'

/** Training on a chart whose price rises from 10 to 11 on the third bar, with the capsule over it. */
async function openTraining(): Promise<TrainingDock> {
  // Each bar is flat, with the same price four times, so a fill or a close on a bar can have only
  // one value.
  const { symbol, candles } = openTestRun([10, 10, 11, 11].map((price) => [price, price, price, price])).source
  workspace().setReplayMode(true)
  workspace().setReplayTrainingMode(true)
  const facts = { chartId: 'chart-0', timeframe: '1d', authority: null, noMoreHistory: true, cursorIndex: 0 }
  setReplaySnapshotFromTraining({ symbol, candles, ...facts })
  const dock = new TrainingDock('manual')
  useTrainingDock.setState({ dock })
  onTestFinished(() => dock.dispose())
  const container = document.createElement('div')
  // The fixed size gives the chart room to lay out a plot, and the pointer position used in a
  // later test falls inside it.
  container.style.cssText = 'position: relative; width: 900px; height: 500px'
  document.body.append(container)
  onTestFinished(() => container.remove())
  const controller = new ChartController({ container, theme: CLASSIC_DARK_THEME, showVolume: false })
  // Callbacks of onTestFinished run in reverse order, so the controller is disposed while its
  // container is still in the document.
  onTestFinished(() => controller.dispose())
  controller.setCandles(candles)
  await render(
    <HostedChartContext value={{ controller, container } as unknown as HostedChart}>
      <TrainingChartActions />
      <FloatingTraining />
    </HostedChartContext>,
  )
  return dock
}

/**
 * Joins the name, price and detail of each line. A line without a detail, such as the entry, would
 * end in a space, hence the trim.
 */
const lines = () =>
  Array.from(document.querySelectorAll('.training-line'), (line) =>
    Array.from(line.querySelectorAll('span'), ({ textContent }) => textContent)
      .join(' ')
      .trim(),
  )

beforeEach(() => Promise.all([speak('en'), openWorkspace()]))

test('the chart names what a trade has cost, its exits and its orders, and the capsule what it is worth', async () => {
  const dock = await openTraining()
  // For a short the stop lies above the entry and the target below: 1200 / 1000 - 1 is +20% and
  // 800 / 1000 - 1 is -20%.
  const plan = { side: 'short', entryCents: 1000, stopCents: 1200, targetCents: 800, size: 0.5 } as const
  dock.runTrainingCommand({ type: 'set_plan', plan: { ...plan, entryMode: 'next_open' } })
  await expect.poll(lines).toEqual(['Next open 10.00', 'Stop 12.00 +20.00%', 'Target 8.00 −20.00%'])
  const forward = page.getByRole('button', { name: 'Step forward' })
  // The second bar opens at 10, so the waiting entry fills there and its label changes from the
  // next open to a cost of 10.00.
  await forward.click()
  await expect.poll(() => dock.run?.position).toMatchObject({ side: 'short' })
  dock.runTrainingCommand({ type: 'place_scale_order', scale: 'add', priceCents: 1150, fraction: 0.1 })
  // Reducing by 0.5 of a position of size 0.5 is labelled 25%, while the added 0.1 is labelled
  // 10%.
  dock.runTrainingCommand({ type: 'place_scale_order', scale: 'reduce', priceCents: 900, fraction: 0.5 })
  await expect
    .poll(lines)
    .toEqual(['Cost 10.00', 'Stop 12.00 +20.00%', 'Target 8.00 −20.00%', 'Add 11.50 10%', 'Reduce 9.00 25%'])
  // The third bar stands at 11, which costs a short from 10 a tenth: -10.00%. Neither the add at
  // 11.50 nor the reduction at 9.00 is reached.
  await forward.click()
  const capsule = page.getByRole('region', { name: 'Training' })
  await expect.element(capsule).toHaveTextContent('Short−10.00%Close position')
  expect(miscoloredIn(capsule.element())).toEqual([])
  await userEvent.hover(page.getByRole('button', { name: 'Close position' }))
  await expect.element(page.getByRole('tooltip')).toHaveTextContent("Buy back at this bar's close")
})

test('at the pointer stands the price that a click would take, with its distance from the entry', async () => {
  const dock = await openTraining()
  dock.plan.chooseTradeStyle('plan')
  // Answering the entry moves the question on to the stop, which is why the tip reads "Set stop".
  dock.plan.setPrice('entry', 1000)
  const tip = () => document.querySelector<HTMLElement>('.training-pick-tip:not([hidden])')?.innerText.split(/\s+/)
  const canvas = document.querySelector('canvas')!
  const { left, top } = canvas.getBoundingClientRect()
  // Sends a new pointer move on each poll, so the tip can still appear if the chart was not ready
  // for an earlier one.
  const isShown = () => {
    const place = { clientX: left + 200, clientY: top + 150, pointerType: 'mouse', bubbles: true }
    canvas.dispatchEvent(new PointerEvent('pointermove', place))
    return tip()?.slice(0, 2)
  }
  await expect.poll(isShown).toEqual(['Set', 'stop'])
  const [price, distance] = tip()!.slice(2)
  // Rounding is needed because decimal prices do not multiply exactly: 1.15 * 100 gives
  // 114.99999999999999. The expected text comes from the same distanceText that labels the lines.
  expect(distance).toBe(distanceText(Math.round(Number(price) * 100), 1000))
})

test('the keys of a question stay folded away for the next one', async () => {
  // Test files share the browser's storage, and another may empty it meanwhile.
  const stored = new Map<string, string>()
  // One map serves both openings of the training below, so what the first stores is there for the
  // second.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  })
  // Registered before openTraining, so it runs last and the stub outlasts the disposal of the
  // docks and charts.
  onTestFinished(() => void vi.unstubAllGlobals())
  await openTraining()
  const coach = () => document.querySelector<HTMLElement>('.training-coach')!.innerText.replaceAll(/\s+/g, ' ')
  await expect.poll(coach).toBe('Space Play → Next bar Shift ←→ Move chart')
  await page.getByRole('button', { name: 'Fold' }).click()
  // Unmounts the first page, so the folded state cannot survive in its components.
  await cleanup()
  await openTraining()
  // This button has to be there on the fresh page without another fold, which shows that the state
  // was kept.
  await page.getByRole('button', { name: 'Show the keys' }).click()
  await expect.poll(coach).toMatch(/Play/)
})
