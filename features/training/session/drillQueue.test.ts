/*
 * Runs the real queue and view store against a replaced drillApi.step, and checks what is sent, in
 * which order, and what callers and handlers are told. Service records the steps and settles one
 * when a test calls its answer, so the test decides how long a request stays open. The queue is
 * module state that the tests share: a step left unanswered would keep it flushing, and the orders
 * of the next test would not be sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import type { DrillSessionView, DrillStepRequest, DrillStepResult } from '#packages/core/wire/drills.ts'
import { drillApi } from './drillApi.ts'
import {
  advanceDrill,
  sendDrillCommands,
  setDrillBusyHandler,
  setDrillSyncErrorHandler,
  waitDrillQueueIdle,
} from './drillQueue.ts'
import { applyDrillView, clearDrillView, currentDrillRun, drillViewStore } from './drillViewStore.ts'

const bar = (time: number) => ({ time, open: 1, high: 1, low: 1, close: 1, volume: 0 })
const run = { id: 'r', sequence: 0, events: [], marks: [], receipts: {} }
/**
 * The status must be active, or the queue drops its entries unsent. Two bars and no rounds make
 * the first step name knownBars 2 and expectedRound 1.
 */
const VIEW = { id: 's', status: 'active', rounds: [], run, bars: { from: 0, items: [bar(1), bar(2)] }, totalBars: 9 }
const command = (id: string) => ({ id, expectedSequence: 0, type: 'clear_plan' }) as DrillCommand

type Answer = Partial<DrillStepResult> | Error

/** Holds every step back until the test answers it. */
class Service {
  readonly steps: (DrillStepRequest & { answer: (result?: Answer) => Promise<void> })[] = []
  readonly errors: string[] = []

  constructor() {
    vi.spyOn(drillApi, 'step').mockImplementation(
      (_id, commands, knownBars, expectedRound, _signal, options) =>
        new Promise((resolve, reject) => {
          // With no argument the answer is a whole session, run included, and no new bars, so the
          // store takes it without a delta.
          const answer = async (result: Answer = {}) => {
            if (result instanceof Error) reject(result)
            else
              resolve({ session: { ...VIEW, bars: { from: knownBars, items: [] } }, receipts: [], ...result } as never)
            // Lets the queue take in the answer and send its next step before the test goes on,
            // which then finds that step in the list.
            await vi.advanceTimersByTimeAsync(0)
          }
          this.steps.push({ commands, knownBars, expectedRound, ...options, answer })
        }),
    )
    setDrillSyncErrorHandler((code) => this.errors.push(code))
  }
}

let service: Service

beforeEach(() => {
  vi.useFakeTimers()
  service = new Service()
  applyDrillView('chart-0', VIEW as unknown as DrillSessionView)
})

afterEach(async () => {
  clearDrillView()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The first order leaves at once and so goes alone, while b and c gather behind it. The advance
// ends their batch, and d waits until it is answered.
test('orders that wait travel together, an advance alone, and all in order', async () => {
  void sendDrillCommands([command('a')])
  void sendDrillCommands([command('b')])
  void sendDrillCommands([command('c')])
  void advanceDrill(2)
  void sendDrillCommands([command('d')])
  for (let step = 0; step < 4; step++) await service.steps[step]!.answer()
  await waitDrillQueueIdle()
  expect(service.steps.map(({ commands, advance }) => advance ?? commands.map(({ id }) => id))).toEqual([
    ['a'],
    ['b', 'c'],
    { count: 2 },
    ['d'],
  ])
})

test('an answer that only says what has changed continues the run; one that builds on another is refused', async () => {
  const advanced = advanceDrill(1)
  // A session without its run makes the store rebuild the run from the delta. Bar 3 follows the
  // two at hand.
  const { run: _run, ...session } = { ...VIEW, bars: { from: 2, items: [bar(3)] } }
  const delta = {
    eventsBase: 0,
    marksBase: 0,
    state: { sequence: 1 },
    appendEvents: [{ sequence: 1 }],
    appendMarks: [],
  }
  await service.steps[0]!.answer({ session, delta } as never)
  expect(await advanced).toBeDefined()
  expect(currentDrillRun()).toMatchObject({ sequence: 1, events: [{ sequence: 1 }], source: { sampleLength: 9 } })
  expect(drillViewStore.getState().bars).toHaveLength(3)

  // The same delta still builds on 0 events, but the run now holds one, so nothing is applied.
  const gap = advanceDrill(1)
  await service.steps[1]!.answer({ session, delta } as never)
  expect(await gap).toBeUndefined()
  expect(service.errors).toEqual(['drill_bars_gap'])
})

test('a busy service is asked again; any other failure drops what waits and is told', async () => {
  const busy = vi.fn()
  setDrillBusyHandler(busy)
  const first = sendDrillCommands([command('a')])
  const second = sendDrillCommands([command('b')])
  await service.steps[0]!.answer(new HttpError('busy', { code: 'drill_runtime_busy', retryAfterMs: 200 }))
  // The wait is the retryAfterMs of the failure; without one it would be a second.
  await vi.advanceTimersByTimeAsync(200)
  expect(busy).toHaveBeenCalledOnce()
  // This step is the repeat of a, for b still waits behind it. Its failure drops b as well, and
  // one error is told for both.
  await service.steps[1]!.answer(new HttpError('offline', { isNetworkError: true }))
  expect(await Promise.all([first, second])).toEqual([undefined, undefined])
  expect(service.errors).toEqual(['network'])
})

test('an order that the service refuses has failed, and is told', async () => {
  const refused = sendDrillCommands([command('a')])
  // The session in this answer is still applied; the refusal alone makes the promise resolve with
  // nothing.
  await service.steps[0]!.answer({ rejected: { commandId: 'a', reason: { key: 'miscUi.training.err.outOfDate' } } })
  expect(await refused).toBeUndefined()
  expect(service.errors).toEqual(['drill_rejected'])
})

test('answers for a question that has been left change nothing', async () => {
  const left = advanceDrill(1)
  // Once the answer is in, the queue compares the chart and session shown with those it sent for.
  // They no longer match, so the answer is neither applied nor reported.
  clearDrillView()
  await service.steps[0]!.answer()
  expect(await left).toBeUndefined()
  expect({ errors: service.errors, view: drillViewStore.getState().view }).toEqual({ errors: [], view: null })
})
