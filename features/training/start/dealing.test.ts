/*
 * Covers how a question gets started: going on or dealing anew, which stocks come into question,
 * how failures are worded and which lengths are allowed. Service calls are replaced by spies and
 * the dock by a bare object, so the decisions run without a chart or a network. The docks and
 * events are shared by the page, so the test that sets them also puts them back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { useTrainingDock } from '#features/training/dock/trainingDocks.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { finishLeftQuestion } from '#features/training/session/drillQueue.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { requestTrainingQuestion } from './dealing.ts'
import { filterTrainingBoard, trainingStockCandidates } from './startLocalQuestion.ts'
import { TrainingPickError, trainingStartFailureMessage } from './startFailures.ts'
import { startServerDrill } from './startServerDrill.ts'
import { isValidQuestionBars, type TrainingBoard } from './trainingSettings.ts'

// The spies sit on the shared API object and would otherwise reach into later tests.
afterEach(() => vi.restoreAllMocks())

test('a start right after leaving deals a new question, and does not go on with the one that was left', async () => {
  const left = { id: 'left' } as DrillSessionView
  // Stands for the service's memory: it names the old question as active until finishing has gone
  // through.
  let unfinished: DrillSessionView | null = left
  vi.spyOn(drillApi, 'active').mockImplementation(async () => unfinished)
  vi.spyOn(drillApi, 'start').mockResolvedValue({ id: 'new' } as DrillSessionView)
  vi.spyOn(drillApi, 'finish').mockImplementation(async () => {
    // Finishing takes a turn of the event loop, so a start that didn't wait for it would still
    // find the old question active.
    await new Promise(setImmediate)
    unfinished = null
    return left
  })
  // Deliberately not awaited, since the start has to cope with a finish that is still under way.
  finishLeftQuestion('left')
  const wish = { adjust: 'none', questionBars: 20, questionDays: 20, board: 'random' } as const
  expect((await startServerDrill(wish, new AbortController().signal)).id).toBe('new')
})

test.each([
  { name: 'a start while a question is traded on goes on with it', mode: 'random', opens: false },
  { name: 'a start while one that has ended is practised deals a new one', mode: 'practice', opens: true },
])('$name', async ({ mode, opens }) => {
  const dispose = vi.fn()
  const open = vi.fn()
  // The dock's mode is 'random' in both cases. Only the run's mode differs, and 'practice' there
  // means the question no longer counts as being traded on.
  const dock = { mode: 'random', run: { mode }, isOver: false, dispose } as unknown as TrainingDock
  useTrainingDock.setState({ dock })
  // The listener only counts. Training mode stays off, so the request that emits the event gives
  // up right after it and returns false, while going on returns true without emitting.
  const release = eventBus.on('open-training', open)
  // Nobody brings training onto a chart here.
  expect(await requestTrainingQuestion()).toBe(!opens)
  // Number turns the flag into the expected count, 0 or 1.
  expect(open).toHaveBeenCalledTimes(Number(opens))
  expect(dispose).not.toHaveBeenCalled()
  release()
  useTrainingDock.setState({ dock: null })
})

test('a question is dealt from the chosen board, and never about the stock on the chart', () => {
  const stocks = ['600000', '688001', '300001', '600519'].map((code): StockInfo => {
    return { code, name: code, market: code.startsWith('3') ? 'SZ' : 'SH', type: 'stock' }
  })
  // The first stock is passed twice and the last is the one on the chart. Of five entries three
  // remain, so both the duplicate and the charted stock are dropped.
  const candidates = trainingStockCandidates([...stocks, stocks[0]!], stocks[3]!)
  const codesOf = (board: TrainingBoard) => filterTrainingBoard(candidates, board).map(({ code }) => code)
  expect({ random: codesOf('random'), main: codesOf('main'), star: codesOf('star') }).toEqual({
    random: ['600000', '688001', '300001'],
    main: ['600000'],
    star: ['688001'],
  })
})

test('why no question has begun is told by what can be done about it', async () => {
  // The language has to be in place before the texts are read, as they are compared word for word.
  await speak('en')
  // Takes any thrown value, as the start does, and goes through the same message key to the final
  // text.
  const reasonOf = (failure: unknown) => t(trainingStartFailureMessage(failure))
  expect({
    network: reasonOf(new TrainingPickError('network')),
    empty: reasonOf(new TrainingPickError('empty')),
    other: reasonOf(new Error('unknown')),
  }).toEqual({
    network: 'No question could be loaded. Check the connection and try again.',
    empty: 'No stock fits these settings. Choose another board or a shorter question.',
    other: 'No question could be opened. Try again later.',
  })
})

test('the shortest and the longest question can be chosen', () => {
  // Both limits, 5 and 500, are allowed themselves. Their outer neighbours fail, and so does 20.5,
  // which is within the range but not whole.
  expect([4, 5, 500, 501, 20.5].map(isValidQuestionBars)).toEqual([false, true, true, false, false])
})
