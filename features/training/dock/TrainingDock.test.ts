/*
 * Drives a real TrainingDock through two kinds of question: one whose answers come from mocks of
 * drillApi that keep a run of their own, and one that the page plays from fixed candles. The tests
 * act through the dock, its plan, its scale and its playback, and compare what it shows with the
 * service's run, the stored archive or the list of unsaved work. Each test loads the language and
 * a workspace before it opens a dock. Both ways of opening end in openTrainingDockFor, which also
 * clears up after the test.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventually } from '#tools/testing/eventually.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { useConfirmStore } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { nameArchivedRounds, trainingArchiveOwner } from '#features/training/archive/trainingArchiveStore.ts'
import { attachDrillFeed } from '#features/training/feed/externalChartFeed.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { waitDrillQueueIdle } from '#features/training/session/drillQueue.ts'
import { applyDrillView, questionSymbol } from '#features/training/session/drillViewStore.ts'
import { advanceTrainingRun, applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { watchReachability } from '#services/http/reachability.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { DrillSessionView, DrillStepResult } from '#packages/core/wire/drills.ts'
import { directionOf } from '#features/training/quick/quickMoves.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { adoptCredentials, announceAuthIdentityChange, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { MemoryKeyValueStore } from '#state/persistence/adapters/PageEntries.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { redoQuestion } from './questionEnd.ts'
import { TrainingDock } from './TrainingDock.ts'

/** Half of the account is long, unless nothing has been traded. Nothing is known here of what the service plays. */
function openDock({ hasTraded = true } = {}) {
  // Nine bars that stand still at 10, which is 1000 at the price scale of 100. What is held then
  // changes through commands and not through the price.
  const bars = Array.from({ length: 9 }, () => [10, 10, 10, 10] as [number, number, number, number])
  const plan = { side: 'long', entryCents: 1000, stopCents: 0, targetCents: 0, entryMode: 'market', size: 0.5 } as const
  // The service's side of the question. The mocks below reassign it, so the dock hears of a change
  // when an answer brings it.
  let run: TrainingRun = hasTraded ? play(openTestRun(bars), { type: 'set_plan', plan }) : openTestRun(bars)
  // Builds the answer when it is called, from the run as it is by then. The bars go from the one
  // asked for up to and including the cursor: from 1 with the cursor at 2 gives bars 1 and 2.
  const viewFrom = (from: number) =>
    ({
      id: 'question',
      status: 'active',
      questionNo: 1,
      market: 'SH',
      assetType: 'stock',
      timeframe: '1d',
      adjust: 'none',
      priceScale: 100,
      startIndex: 0,
      totalBars: bars.length,
      questionDays: 0,
      rounds: [],
      run,
      bars: { from, items: run.source.candles.slice(from, run.cursor + 1) },
    }) as unknown as DrillSessionView
  vi.spyOn(drillApi, 'step').mockImplementation(async (_id, commands, knownBars, _round, _signal, { advance } = {}) => {
    // Throws for an order that was made on another bar.
    for (const command of commands) run = applyTrainingCommand(run, command).run
    // Commands come before the bar, so an order is applied on the bar on which it was given.
    if (advance) run = advanceTrainingRun(run, () => true)
    return { session: viewFrom(knownBars), receipts: [], rounds: [], advanced: advance?.count ?? 0 } as DrillStepResult
  })
  const view = viewFrom(0)
  // The view and the feed are in place before the dock is made in the return below.
  applyDrillView('chart-0', view)
  attachDrillFeed('chart-0', {
    symbol: questionSymbol(view),
    timeframe: '1d',
    candles: view.bars.items,
    cursorIndex: 0,
  })
  vi.spyOn(drillApi, 'state').mockImplementation(async () => viewFrom(0))
  // The dock asks for it as the test ends, and a later test would wait for the network.
  vi.spyOn(drillApi, 'finish').mockImplementation(async () => viewFrom(0))
  // The promise runs its callback at once, so the function is set before it is returned. The
  // exclamation mark tells TypeScript so.
  let beginNextRound!: () => void
  const mayBeginRound = new Promise<void>((resolve) => (beginNextRound = resolve))
  vi.spyOn(drillApi, 'next').mockImplementation(async (_id, knownBars) => {
    // Holds the next round back until the test lets it come, which opens a gap between two rounds
    // in which a test can act.
    await mayBeginRound
    run = continueTrainingRun(run, run.source)!
    return { session: viewFrom(knownBars), receipts: [], rounds: [], advanced: 0 } as unknown as DrillStepResult
  })
  return {
    dock: openTrainingDockFor('random'),
    // A function and not the value, because run is reassigned with each step and a copy would stay
    // at the beginning.
    serviceRun: () => run,
    beginNextRound,
    // Changes the service's run without telling the dock, as another tab would.
    withdrawElsewhere: () => (run = play(run, { type: 'clear_plan' })),
  }
}

function openTrainingDockFor(mode: TrainingDock['mode']): TrainingDock {
  // Gives the page's listeners something to attach to and lets a test dispatch events such as
  // 'online'. It must stand before the dock is made.
  vi.stubGlobal('window', new EventTarget())
  const dock = new TrainingDock(mode)
  // The dock is disposed of first, while drillApi is still mocked and window still stubbed,
  // because ending it uses them.
  onTestFinished(() => {
    dock.dispose()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
  return dock
}

/** A question that the page plays. Its price comes down to 9 on the third bar and each one after it. */
function openOwnDock(mode: TrainingDock['mode'] = 'manual') {
  // The first two bars reach down to 9.5 and the later ones to 9, so an order to buy at 900 cannot
  // be filled before the third bar.
  const { symbol, candles } = openTestRun(
    Array.from({ length: 9 }, (_bar, index): TestBar => [10, 10.5, index < 2 ? 9.5 : 9, 10]),
  ).source
  const { setReplayMode, setReplayTrainingMode } = useAppStore.getState()
  setReplayMode(true)
  setReplayTrainingMode(true)
  const facts = { chartId: 'chart-0', timeframe: '1d', authority: null, noMoreHistory: true, cursorIndex: 0 }
  // The snapshot has to be in the store before the dock is made, which happens in the next
  // statement.
  setReplaySnapshotFromTraining({ symbol, candles, ...facts })
  return openTrainingDockFor(mode)
}

test('an order that is given while steps are under way is made after them', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const { dock, serviceRun } = openDock()
  // Neither step is awaited, so both are still under way when the order is given. The cursor ends
  // at 2, and the fraction is a share of the position: half of 0.5 leaves 0.25.
  dock.playback.stepForward()
  dock.playback.stepForward()
  await dock.act(() => dock.runTrainingCommand({ type: 'reduce', fraction: 0.5 }))
  await waitDrillQueueIdle()
  expect(serviceRun()).toMatchObject({ cursor: 2, position: { size: 0.25 } })
  expect(dock.view.getState().message).toBeNull()
})

test('a trade is said to go on when the order that should end it was lost', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { dock } = openDock()
  // Just the next call fails. Later ones fall back to the mock of openDock, so the dock can read
  // the run again and go on.
  vi.mocked(drillApi.step).mockRejectedValueOnce(new HttpError('away', { status: 0, isNetworkError: true }))
  await dock.abandonTrade()
  await expect.poll(() => dock.hasNextBar).toBe(true)
  expect(dock.view.getState().message).toEqual({ key: 'drillSessionUi.orderLost' })
})

test('after an order was lost with the connection, nothing goes on until the service’s run has been read', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { dock } = openDock()
  const answer = async () => new Response()
  onTestFinished(watchReachability({ data: answer, operations: answer }))
  const away = new HttpError('away', { status: 0, isNetworkError: true })
  let loseConnection!: () => void
  // The answer stays open until loseConnection is called, so that a second order can be given
  // while the first is under way.
  vi.mocked(drillApi.step).mockReturnValueOnce(new Promise((_resolve, reject) => (loseConnection = () => reject(away))))
  // The first attempt to read the run fails too. Otherwise the dock would recover before the state
  // in between could be seen.
  vi.mocked(drillApi.state).mockRejectedValueOnce(away)

  // This resolves before the service has answered. If act waited for the answer, the test would
  // stop here, since the rejection comes two statements later.
  await dock.act(() => dock.runTrainingCommand({ type: 'reduce', fraction: 0.5 }))
  const closing = dock.abandonTrade()
  loseConnection()
  await closing
  // The order to close was queued behind the lost one and is not sent after it.
  expect(drillApi.step).toHaveBeenCalledOnce()
  await expect.poll(() => vi.mocked(drillApi.state).mock.calls.length).toBe(1)
  // Until the run has been read there is no next bar, and a further order is turned down with
  // false.
  expect({
    hasNextBar: dock.hasNextBar,
    isTaken: await dock.act(() => dock.runTrainingCommand({ type: 'reduce', fraction: 0.5 })),
  }).toEqual({ hasNextBar: false, isTaken: false })

  // It makes the page ask its services at once.
  window.dispatchEvent(new Event('online'))
  await expect.poll(() => dock.hasNextBar).toBe(true)
  // Half of the account is still long: neither the reduction nor the closing reached the service.
  expect(dock.run).toMatchObject({ position: { size: 0.5 } })
  expect(dock.view.getState().message).toEqual({ key: 'drillSessionUi.orderLost' })
})

test('a plan that another tab has withdrawn is not placed again', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const { dock, serviceRun, withdrawElsewhere } = openDock({ hasTraded: false })
  const { plan } = dock
  plan.chooseTradeStyle('plan')
  // The bars stand at 1000, so an entry at 900 waits and the plan is still open when it is
  // withdrawn.
  const prices = { entry: 900, stop: 800, target: 1200 }
  for (const [kind, cents] of Object.entries(prices)) plan.setPrice(kind as keyof typeof prices, cents)
  await eventually(() => expect(serviceRun().plan).toMatchObject({ entryCents: 900, targetCents: 1200 }))
  // Whatever the plan has sent must have arrived first, or a late order could place it again and
  // hide what is tested.
  await waitDrillQueueIdle()
  withdrawElsewhere()
  dock.playback.stepForward()
  await eventually(() => expect(dock.run?.cursor).toBe(1))
  // Waits once more after the step, so that an order sent in answer to the news would be seen
  // below.
  await waitDrillQueueIdle()
  expect({ placed: serviceRun().plan, shown: plan.shown().prices }).toEqual({
    placed: null,
    shown: { entry: null, stop: null, target: null },
  })
})

test.each([{ isWhole: false }, { isWhole: true }])(
  'a plan begun before the next round has arrived belongs to that round (whole: $isWhole)',
  async ({ isWhole }) => {
    await Promise.all([speak('en'), openWorkspace()])
    const { dock, serviceRun, beginNextRound } = openDock()
    const { plan } = dock
    // Not awaited: closing goes on into the next round, which beginNextRound lets come further
    // down. Waiting here would hang.
    const closing = dock.quickClose()
    // The old round is finished and the new one is held back. The picks that follow fall into this
    // gap.
    await eventually(() => expect(dock.run?.status).toBe('finished'))
    plan.chooseTradeStyle('plan')
    plan.applyPick('entry', 900)
    plan.applyPick('stop', 800)
    if (isWhole) plan.applyPick('target', 1200)
    beginNextRound()
    await closing
    await waitDrillQueueIdle()
    expect(dock.run?.status).toBe('active')
    // With a stop but no target, the plan goes on asking for the target in the new round and
    // places nothing. With the three prices it is placed as soon as the round is there.
    expect({ asked: plan.view.getState().pickMode, prices: plan.shown().prices, placed: serviceRun().plan }).toEqual({
      asked: isWhole ? null : 'target',
      prices: { entry: 900, stop: 800, target: isWhole ? 1200 : null },
      placed: isWhole ? expect.objectContaining({ entryCents: 900, targetCents: 1200 }) : null,
    })
  },
)

test.each([
  {
    name: 'ended',
    end: async (dock: TrainingDock) => {
      const isEnded = dock.endDrillQuestion()
      // The call waits for a confirmation, so the test answers the question in the dialog before
      // it awaits the end.
      await eventually(() => expect(useConfirmStore.getState().questions).toHaveLength(1))
      useConfirmStore.getState().questions[0]!.resolve(true)
      await isEnded
    },
  },
  {
    name: 'played to its last bar',
    end: async (dock: TrainingDock) => {
      // Works without awaiting because a question that the page plays moves on within the call.
      // The service's steps would need the event loop.
      while (dock.hasNextBar) dock.playback.stepForward()
    },
  },
])("a visitor's question that is $name asks for no more prices of a plan", async ({ end }) => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock('random')
  dock.plan.chooseTradeStyle('plan')
  // One price of three, so the plan is still asking when the question ends.
  dock.plan.applyPick('entry', 900)
  await end(dock)
  expect({ asked: dock.plan.view.getState().pickMode, entry: dock.plan.shown().prices.entry }).toEqual({
    asked: null,
    entry: null,
  })
})

test('an order that waits until the last bar keeps nobody on the page, and is no part of the next try', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock('random')
  dock.plan.chooseTradeStyle('plan')
  // The price comes down to 900 at the lowest, so an entry at 500 is still waiting on the last
  // bar.
  dock.plan.applyPick('entry', 500)
  dock.plan.applyPick('stop', 400)
  dock.plan.applyPick('target', 700)
  while (dock.hasNextBar) dock.playback.stepForward()
  // An order that was not filled is no progress, so it gives no reason to hold the user back when
  // leaving.
  expect({ isOver: dock.isOver, hasProgress: dock.hasProgressNow() }).toEqual({ isOver: true, hasProgress: false })
  await redoQuestion(dock)
  expect({ plan: dock.run!.plan, entry: dock.plan.shown().prices.entry }).toEqual({ plan: null, entry: null })
})

test('an open trade counts as unsaved work, until the question is left before a sign-out', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  expect(unsavedContentRegistry.hasAny()).toBe(false)
  await dock.stableQuickTarget(50)
  // The rest is kept to show that one question is registered once.
  const [work, ...others] = unsavedContentRegistry.list()
  expect({ work: work?.description, others }).toEqual({ work: 'A training question that has not ended', others: [] })
  // Saving this work means leaving the question, which disposes of the dock and takes the entry
  // off the list.
  await work!.save!()
  expect({ isLeft: dock.isDisposed, isUnsaved: unsavedContentRegistry.hasAny() }).toEqual({
    isLeft: true,
    isUnsaved: false,
  })
})

test('a round that the end of a session closes belongs to whoever played it', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  // Kept at hand so that the test can list the keys that the archive has written.
  const entries = new MemoryKeyValueStore()
  vi.stubGlobal('localStorage', entries)
  adoptCredentials('ann', null)
  const dock = openOwnDock()
  await dock.stableQuickTarget(50)
  // The credentials go before the change is announced. When the dock closes the round,
  // trainingArchiveOwner would already answer with the guest, so the dock has to have kept who
  // played it.
  clearInMemoryCredentials()
  announceAuthIdentityChange('signed out')
  // The name after the version in the key is the owner: 'kestrune:training-archive:v1:ann' gives
  // 'ann'. Other keys give undefined and are filtered out.
  const archives = Array.from({ length: entries.length }, (_, index) => entries.key(index)!.split('archive:v1:')[1])
  expect({ isLeft: dock.isDisposed, owners: archives.filter(Boolean) }).toEqual({ isLeft: true, owners: ['ann'] })
})

test('the trades of a hidden question are archived without a name until it has ended', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const entries = new MemoryKeyValueStore()
  vi.stubGlobal('localStorage', entries)
  const dock = openOwnDock('random')
  const isHidden = () => {
    const texts = Array.from({ length: entries.length }, (_, index) => entries.getItem(entries.key(index)!)!)
    // Looks in the stored text, as a page that is loaded later would find it. If no blind round
    // was archived, this throws and the test fails as well.
    return texts.find((text) => text.includes('"blind":true'))!.includes('"isHidden":true')
  }
  await dock.stableQuickTarget(50)
  await dock.quickClose()
  expect(isHidden()).toBe(true)
  // A question that ends in another tab leaves these names alone.
  nameArchivedRounds(new Set(['its own']), trainingArchiveOwner())
  // The ids given are not those of this round, so it keeps its mark although the archive was
  // written again.
  expect(isHidden()).toBe(true)
  while (dock.hasNextBar) dock.playback.stepForward()
  // Playing the last bar ends the question, and its rounds are archived again without the mark.
  expect(isHidden()).toBe(false)
})

// With waits, a bar passes before the plan is taken back. With nextOpen, the plan enters at the
// next open and not at a price of 900.
test.each<{ name: string; waits?: boolean; nextOpen?: boolean; takeBack: (dock: TrainingDock) => Promise<void> }>([
  { name: 'cleared', takeBack: ({ plan }) => plan.clearPlan() },
  { name: 'cleared after a bar', waits: true, takeBack: ({ plan }) => plan.clearPlan() },
  { name: 'abandoned', waits: true, takeBack: (dock) => dock.abandonTrade() },
  { name: 'turned to the other side', takeBack: ({ plan }) => plan.handleSideChange('short') },
  { name: 'given a price to wait for', nextOpen: true, takeBack: ({ plan }) => plan.handleEntryModeChange('price') },
])('a plan that was $name buys nothing', async ({ name, waits, nextOpen, takeBack }) => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  const { plan, playback } = dock
  plan.chooseTradeStyle('plan')
  if (nextOpen) await plan.handleEntryModeChange('next_open')
  else plan.applyPick('entry', 900)
  plan.applyPick('stop', 800)
  plan.applyPick('target', 1200)
  // Makes sure that an order stood at all, since a plan that was not placed would buy nothing
  // either.
  expect(dock.run?.entryOrder?.kind).toBe(nextOpen ? 'next_open' : 'limit')
  if (waits) playback.stepForward()
  await takeBack(dock)
  // Four bars lead past the third, on which the price reaches 900. An order left behind would have
  // been filled by then.
  for (let bar = 0; bar < 4; bar++) playback.stepForward()
  const { activeRun, roundHistory } = dock.view.getState()
  const bought = activeRun!.events.some(({ kind }) => kind === 'fill')
  // Abandoning ends the round and leaves it in the history, halted by hand. The other ways of
  // taking a plan back leave no such round.
  const abandoned = roundHistory.filter(({ haltReason }) => haltReason === 'manual').length
  expect({ bought, abandoned }).toEqual({ bought: false, abandoned: name === 'abandoned' ? 1 : 0 })
})

test('the last trade is made again from where it began, as practice', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  // The trade begins on bar 1 and not on the first one, so going back to where it began differs
  // from going back to the start of the question.
  dock.playback.stepForward()
  await dock.stableQuickTarget(50)
  dock.playback.stepForward()
  await dock.quickClose()
  dock.redoLastTrade()
  expect(dock.run).toMatchObject({ mode: 'practice', cursor: 1, position: null })
  await dock.stableQuickTarget(50)
  for (let bar = 0; bar < 3; bar++) dock.playback.stepForward()
  await dock.quickClose()
  // Practice went from bar 1 three bars on, to 4. The round after it has the mode of the question
  // again and goes on from there, not from bar 2 where the first trade was closed.
  expect(dock.run).toMatchObject({ mode: 'manual', cursor: 4 })
})

test('a question that is tried again has all its bars, from the one on which it began', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  const { source, startIndex } = dock.run!
  const { time: anchorTime } = source.candles[startIndex]!
  const hidden = { questionNo: 1, anchorTime, symbolCode: source.symbol.code, chartIndex: 0 }
  // Hides the question as a dealt one would be, with its anchor on the bar where it began.
  useTrainingBlindStore.getState().setTrainingBlind({ active: true, ...hidden })
  dock.playback.stepForward()
  await redoQuestion(dock)
  // The cursor is back on the first bar after a step was taken, and the candles are complete,
  // including those behind the cursor.
  expect(dock.run).toMatchObject({ mode: 'practice', cursor: startIndex, source: { candles: source.candles } })
})

test('from whatever is held, the slider leads to the size and the side that it shows', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  // One dock goes through the whole row, so each size starts from the one before. 50 to 80 adds
  // and 80 to 20 reduces; 20 to -40 and -100 to 30 change the side, which means closing one
  // position and opening another.
  for (const wanted of [50, 80, 20, -40, -10, -100, 30]) {
    await dock.stableQuickTarget(wanted)
    const { side, size } = dock.run!.position!
    // Sizes are fractions that sums and differences leave slightly off, so they are rounded to
    // whole percent before the comparison.
    expect({ side, percent: Math.round(100 * size), shown: directionOf(dock.run!) }).toEqual({
      side: wanted > 0 ? 'long' : 'short',
      percent: Math.abs(wanted),
      shown: wanted,
    })
  }
})

test.each([
  { kind: 'add', percent: 80 },
  { kind: 'reduce', percent: 20 },
  { kind: 'reduce', percent: 0 },
] as const)('to $kind to $percent % leaves that much of the account in the trade', async ({ kind, percent }) => {
  await Promise.all([speak('en'), openWorkspace()])
  const dock = openOwnDock()
  await dock.stableQuickTarget(50)
  dock.scale.stableToggleScale(kind)
  // Set after the toggle, which resets the target to null. The slider of the panel would write to
  // the same field.
  dock.scale.view.setState({ scaleTarget: percent })
  await dock.scale.stableSubmitScale()
  // The case of 0 takes the way through quickClose, after which nothing is held and directionOf
  // gives 0.
  expect(directionOf(dock.run!)).toBe(percent)
})
