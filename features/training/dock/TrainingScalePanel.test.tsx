import { expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { createStore, useStore } from 'zustand'
import { speak } from '#app/i18n/speak.testing.ts'
import { findMiswiredControls } from '#app/kit/form/findMiswiredControls.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { continueTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import { openTestRun, play } from '#packages/core/training/training.testing.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { TrainingPlanCard } from '#features/training/plan/TrainingPlanCard.tsx'
import { TrainingShadeDialog } from '#features/training/plan/TrainingShadeDialog.tsx'
import { updateTrainingShades } from '#features/training/plan/trainingShades.ts'
import { TrainingQuickPanel } from '#features/training/quick/TrainingQuickPanel.tsx'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { TrainingQuestionSetup, useQuestionDraft } from '#features/training/start/TrainingQuestionSetup.tsx'
import { loadTrainingQuestionPrefs } from '#features/training/start/trainingSettings.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ScaleOperations } from './ScaleOperations.ts'
import { TrainingBottomDock } from './TrainingBottomDock.tsx'
import { TrainingDock } from './TrainingDock.ts'
import { TrainingScalePanel } from './TrainingScalePanel.tsx'

type Order = Parameters<typeof play>[1]

/**
 * Open, high, low and close are all 10, so a position entered at 1000 cents neither gains nor
 * loses and its share of the account stays a round number.
 */
const FLAT_BARS = [1, 2, 3].map(() => [10, 10, 10, 10] as [number, number, number, number])

/**
 * The whole name must match, as a plain string would otherwise also find longer names that contain
 * it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

/** A long position of half the account, with these orders. */
function holdHalf(...orders: Order[]) {
  // A market entry fills without an advance, so the returned run already has the position that the
  // scale panel needs.
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  return play(openTestRun(FLAT_BARS), { type: 'set_plan', plan }, ...orders)
}

/** The panel on that position, whose dock only plays the orders. */
function openPanel(...orders: Order[]) {
  const view = createStore(() => ({ activeRun: holdHalf(...orders) }))
  // The cast hides from the type checker which members exist here. A panel or an operation that
  // starts to use another member of the dock fails only when the test runs.
  const dock = {
    view,
    // A getter, because the store gets another run with every command. A plain property would keep
    // the run from before the first order.
    get run() {
      return view.getState().activeRun
    },
    playback: { hold() {}, release() {} },
    say() {},
    // The order runs at once and the comma expression then yields true, so the caller sees an
    // order that went through.
    act: async (order: () => unknown) => (order(), true),
    runTrainingCommand: (action: Order) => view.setState(({ activeRun }) => ({ activeRun: play(activeRun, action) })),
  } as unknown as TrainingDock
  // The operations take the dock in their constructor, so they can be attached only once the dock
  // object exists.
  Object.assign(dock, { scale: new ScaleOperations(dock) })
  function Panel() {
    const { activeRun } = useStore(view)
    // The assertion on the position holds as long as the orders played here leave it open. An
    // order that closes it would hand the panel no position.
    return <TrainingScalePanel dock={dock} run={activeRun} position={activeRun.position!} isActing={false} />
  }
  return render(<Panel />)
}

test('by keyboard, an order at a price is placed and cancelled without losing the place', async () => {
  await speak('en')
  await openPanel()
  ;(button('Reduce').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  // Keys go to whatever has the focus, so the number of Tabs pins the order of the controls. One
  // more tab stop before the price would send 12.5 to the wrong control.
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('{ArrowRight}')
  await userEvent.tab()
  await userEvent.keyboard('12.5')
  await userEvent.tab()
  await userEvent.keyboard('{PageDown}')
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Reduce at 12.50 · 25%')).toBeVisible()
  // Focus must return to the button that began the order. If it were left on a control that
  // disappears, a keyboard user would have to start again from the top of the page.
  await expect.element(button('Reduce')).toHaveFocus()
  ;(button('Cancel').element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(button('Cancel')).not.toBeInTheDocument()
  await expect.element(button('Reduce')).toHaveFocus()
})

test('each order names its kind, price and share of the account, and is cancelled alone', async () => {
  await speak('en')
  await openPanel(
    { type: 'place_scale_order', scale: 'add', priceCents: 980, fraction: 0.1 },
    { type: 'place_scale_order', scale: 'reduce', priceCents: 1100, fraction: 0.5 },
  )
  // The two fractions have different bases. Adding 0.1 counts against the account and reads 10%,
  // while reducing 0.5 counts against the position: half of 50% reads 25%.
  const adding = page.getByText('Add at 9.80 · 10%')
  await expect.element(adding).toBeVisible()
  await button('Cancel').first().click()
  await expect.element(adding).not.toBeInTheDocument()
  await expect.element(page.getByText('Reduce at 11.00 · 25%')).toBeVisible()
  await userEvent.hover(button('Close position'))
  await expect.element(page.getByRole('tooltip')).toHaveTextContent("Sell at this bar's close")
})

test('the quick button says what it would do to the position', async () => {
  await speak('en')
  await render(<TrainingQuickPanel run={holdHalf()} isActing={false} onTarget={() => {}} onClose={() => {}} />)
  ;(page.getByRole('slider').element() as HTMLElement).focus()
  const captions: (string | null)[] = []
  // PageDown moves the target by 25 points. End gives 100, three repeats of a held key give 25,
  // the next press gives 0, which closes, and the last gives -25, which is a short.
  for (const keys of ['{End}', '{PageDown>3/}', '{PageDown}', '{PageDown}']) {
    await userEvent.keyboard(keys)
    captions.push(document.querySelector('.training-quick__buttons button')!.textContent)
  }
  expect(captions).toEqual(['Buy up to 100%', 'Sell down to 25%', 'Close position', 'Reverse to short 25%'])
})

test('a size that is chosen while a trade is being closed stays, and can be bought once the next round has begun', async () => {
  await speak('en')
  const bought: number[] = []
  const panel = (run: TrainingRun, isActing: boolean) => (
    <TrainingQuickPanel run={run} isActing={isActing} onTarget={(size) => bought.push(size)} onClose={() => {}} />
  )
  const held = holdHalf({ type: 'advance' })
  const ended = play(held, { type: 'finish' })
  const { rerender } = await render(panel(held, true))
  ;(page.getByRole('slider').element() as HTMLElement).focus()
  await userEvent.keyboard('{End}')
  // With the position gone, the caption turns from "Buy up to 100%" into "Buy 100%", but the
  // button stays disabled while the order is still running.
  await rerender(panel(ended, true))
  const buy = button('Buy 100%')
  await expect.element(buy).toHaveAttribute('aria-disabled', 'true')
  const next = continueTrainingRun(ended, ended.source)!
  await rerender(panel(next, true))
  // The new round arrives first and the end of the order in a render of its own, so the chosen
  // size has to survive both changes. The callback gets it in percent, 100 and not 1.
  await rerender(panel(next, false))
  await buy.click()
  expect(bought).toEqual([100])
})

test('a size that is chosen while an order runs outlives that order, but not the position that it led to', async () => {
  await speak('en')
  const panel = (run: TrainingRun, isActing: boolean) => (
    <TrainingQuickPanel run={run} isActing={isActing} onTarget={() => {}} onClose={() => {}} />
  )
  const { rerender } = await render(panel(openTestRun(FLAT_BARS), true))
  const slider = page.getByRole('slider')
  ;(slider.element() as HTMLElement).focus()
  await userEvent.keyboard('{End}')
  // The position and the end of its order may arrive together.
  await rerender(panel(holdHalf(), false))
  // The slider keeps the chosen 100 and does not jump to the 50 that the position holds.
  await expect.element(slider).toHaveAttribute('aria-valuenow', '100')
  await rerender(panel(holdHalf({ type: 'advance' }, { type: 'finish' }), true))
  // This choice was made before the position existed, so it goes when that position is closed. A
  // choice made during the closing, as in the test above, stays.
  await expect.element(slider).toHaveAttribute('aria-valuenow', '0')
})

test('at the lower limit, a long position can only grow', async () => {
  await speak('en')
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  const run = play(openTestRun([[10, 10, 10, 10], -9, -8]), { type: 'set_plan', plan }, { type: 'advance' })
  await render(<TrainingQuickPanel run={run} isActing={false} onTarget={() => {}} onClose={() => {}} />)
  await userEvent.hover(button('Close position'))
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Locked at the daily limit')
  ;(page.getByRole('slider').element() as HTMLElement).focus()
  await userEvent.keyboard('{End}')
  // The limit blocks selling only: End asks for more of the long position and stays enabled, while
  // Home asks for a sale and shows the reason as its caption.
  await expect.element(button('Buy up to 100%')).toHaveAttribute('aria-disabled', 'false')
  await userEvent.keyboard('{Home}')
  await expect.element(button('Locked at the daily limit')).toHaveAttribute('aria-disabled', 'true')
})

test('a waiting plan tells how far its exits lie from the entry, and the entry from the market', async () => {
  await speak('en')
  const plan = { side: 'long', entryCents: 950, stopCents: 900, targetCents: 1140, size: 0.5 } as const
  const run = play(openTestRun(FLAT_BARS), { type: 'set_plan', plan })
  const shown = {
    side: 'long',
    prices: { entry: 950, stop: 900, target: 1140 },
    entryMode: 'price',
    entryIsCost: false,
    conflicts: {},
    editable: { entry: false, stop: false, target: false },
  } as const
  const { container } = await render(<TrainingPlanCard dock={{} as TrainingDock} run={run} shown={shown} />)
  // From an entry of 9.50, the stop is 0.50 away, or 5.26%, and the target 1.90, or 20%, which
  // makes 1:3.8. The entry itself lies 5% below the market at 10.00. Labels and figures touch
  // because textContent puts nothing between elements.
  for (const text of ['Long · Entry 9.50 · 50%', 'Stop9.00−5.26%', 'Target11.40+20.00%', '1:3.8', '−5.00%'])
    expect(container.textContent).toContain(text)
})

test('each shade over the chart has its own slider', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  updateTrainingShades({})
  await render(<TrainingShadeDialog isOpen anchorRef={{ current: document.body }} onClose={() => {}} />)
  await expect.element(page.getByRole('slider').first()).toBeVisible()
  // The stored value is passed as a function so that it can be read afresh after a control has
  // moved. An empty list means that no control was reported.
  expect(await findMiswiredControls(document, () => readStoredJson('training-shades') as object)).toEqual([])
})

test('a plan is typed, held within its other prices, played, and told with its result', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const { symbol, candles } = openTestRun(
    [10, 10, 10.5, 10, 9.5, 9.5].map((price) => [price, price, price, price]),
  ).source
  workspace().setReplayMode(true)
  workspace().setReplayTrainingMode(true)
  const facts = { chartId: 'chart-0', timeframe: '1d', authority: null, noMoreHistory: true, cursorIndex: 0 }
  setReplaySnapshotFromTraining({ symbol, candles, ...facts })
  const dock = new TrainingDock('manual')
  // Registered right after creation, so the dock's listeners and timers are released even when an
  // assertion below fails.
  onTestFinished(() => dock.dispose())
  const { container } = await render(<TrainingBottomDock dock={dock} onFold={() => {}} />)
  await page.getByRole('radio', { name: 'Plan' }).click()
  await page.getByRole('radio', { name: 'Short' }).click()
  const type = async (kind: string, price: string) => {
    // The name must go on with a digit or a hyphen after the kind, which keeps a button such as
    // "Target at 1:2" from matching.
    await page.getByRole('button', { name: new RegExp(`^${kind} [\\d-]`) }).click()
    await page.getByRole('textbox', { name: `Price: ${kind}` }).fill(price)
    await userEvent.keyboard('{Enter}')
  }
  await type('Entry', '10.5')
  await type('Stop', '9')
  // A short needs its stop above the entry, so 9 is refused. The field stays open, which is why
  // the next line fills it without clicking the price again.
  await expect.element(page.getByText('Enter a price above 10.50')).toBeVisible()
  await page.getByRole('textbox', { name: 'Price: Stop' }).fill('11')
  await userEvent.keyboard('{Enter}')
  await button('Target at 1:2').click()
  // The risk is 11.00 − 10.50 = 0.50, so a target at 1:2 lies 1.00 below the entry, at 9.50.
  await expect
    .poll(() => dock.run?.plan)
    .toMatchObject({
      side: 'short',
      entryCents: 1050,
      stopCents: 1100,
      targetCents: 950,
    })
  // Four steps lead from the first bar to the fifth. The third bar, at 10.50, fills the entry and
  // the fifth, at 9.50, reaches the target.
  for (let bar = 0; bar < 4; bar++) {
    await expect.element(button('Step forward')).toHaveAttribute('aria-disabled', 'false')
    await button('Step forward').click()
  }
  await expect.element(page.getByRole('group', { name: 'Last trade' })).toHaveTextContent(/Target reached/)
  // A gain of 1.00 on 10.50 is 9.52%, and twice the risk of 0.50 is 2R. The entry and exit bars
  // both count towards the 3 days, and the price never rises above the entry, so the drawdown is
  // zero.
  expect(container.querySelector('.training-trade')).toHaveTextContent(
    'ReturnQuickPlan+9.52% · +2RAccount +9.52%Short · Reward to risk 1:2 · Held 3 days · Drawdown 0.00%',
  )
})

/**
 * The draft comes from a hook and so needs a component around it. Unmounting that component
 * discards the draft.
 */
function Setup({ onStart }: { onStart: () => void }) {
  return <TrainingQuestionSetup busy={false} draft={useQuestionDraft()} onStart={onStart} />
}

test('a question is asked for as it was chosen, and a length that cannot be played is refused', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const asked: object[] = []
  // The settings are read from storage inside the callback, so the test also requires them to be
  // saved before onStart is called.
  const open = () => render(<Setup onStart={() => asked.push(loadTrainingQuestionPrefs())} />)
  const setup = await open()
  await button('STAR').click()
  await button('60 bars').click()
  await button('Start').click()
  const length = page.getByRole('textbox', { name: 'Number of bars' })
  await length.fill('4')
  await expect.element(page.getByText('Enter 5 to 500 bars')).toBeVisible()
  await expect.element(button('Start')).toBeDisabled()
  await length.fill('33')
  await button('Start').click()
  await setup.unmount()
  await open()
  // The length comes back after a fresh mount, so it was stored. It shows as the placeholder and
  // leaves the field empty.
  await expect.element(length).toHaveAttribute('placeholder', '33')
  await button('60 bars').click()
  await button('Start').click()
  // Matching an array also compares its length, so exactly three starts took place and the refused
  // length of 4 began nothing. The board was chosen once and carried over to the later questions.
  expect(asked).toMatchObject([
    { board: 'star', bars: 60 },
    { board: 'star', bars: 33 },
    { board: 'star', bars: 60 },
  ])
})
