/*
 * Checks how a `CanvasDocument` saves edits, retries, and settles conflicts, against a small
 * service that counts versions in memory. Most tests go through `openCanvas`, which hands its own
 * `get` and `update` to the document, and then move fake time past the pause or the retry.
 * `service.sent` records the base version of every request, which shows how many saves went out
 * and on what each was built. One test uses `openDocument` instead, because it needs the shared
 * registry and the change of user.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newBlock, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { CanvasDocument } from './CanvasDocument.ts'
import { openDocument } from './useCanvasAutosave.ts'

type Answer = 'stores' | 'loses its answer' | 'refuses'

beforeEach(() => {
  // The pause before a save and the waits between retries are timers, so a test passes them by
  // advancing the clock. This must come before a document is made, or its timers would be real.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
})

/** A canvas at a service that behaves as told, once for each entry of `answers`. */
async function openCanvas(...answers: Answer[]) {
  const blocks = [newBlock([], 'market'), newBlock([], 'prompt')]
  const service = { stored: canvasOf({ name: 'Leads', blocks }, 1), sent: [] as number[] }
  const update = vi.fn(async (_id: string, { baseVersion, ...draft }: CanvasDraft & { baseVersion: number }) => {
    service.sent.push(baseVersion)
    // Once the given answers are used up, each later request is stored, so a retry can succeed.
    const answer = answers.shift() ?? 'stores'
    if (answer === 'refuses') throw new HttpError('unavailable', { status: 503, code: 'REVIEW_WORKFLOW_UNAVAILABLE' })
    // Comes after the refusal, so a refused request never reports a conflict, and before the
    // store, so an outdated one changes nothing.
    if (baseVersion !== service.stored.version) throw conflictWith(service.stored)
    // The clone keeps the stored blocks apart from those in the editor's draft.
    service.stored = canvasOf(structuredClone(draft), baseVersion + 1)
    // Thrown after storing: the service has moved on to the next version, but the document still
    // knows the former one.
    if (answer === 'loses its answer') throw new HttpError('network', { status: 0 })
    return service.stored
  })
  const get = vi.fn(() => Promise.resolve(service.stored))
  const document = new CanvasDocument('c', { get, update })
  await document.load()
  const rename = (name: string) => document.edit((draft) => ({ ...draft, name }))
  const look = () => {
    const { draft, saveState, conflict } = document.store.getState()
    return { name: draft?.name, saveState, asks: conflict !== null }
  }
  return { document, service, get, rename, look }
}

test('edits within a pause are saved together, and those made during a save follow it', async () => {
  const { service, rename, look } = await openCanvas()
  rename('Evening')
  rename('Evening leads')
  await vi.advanceTimersByTimeAsync(1000)
  // Both renames fall within one pause of 800 ms, since the second restarts the timer, so one
  // request carries the last name.
  expect(service.sent).toEqual([1])
  rename('Late leads')
  expect(look().saveState).toBe('dirty')
  await vi.advanceTimersByTimeAsync(1000)
  expect({ sent: service.sent, stored: service.stored.name, ...look() }).toEqual({
    sent: [1, 2],
    stored: 'Late leads',
    name: 'Late leads',
    saveState: 'saved',
    asks: false,
  })
})

test.each([
  { name: 'a refused save is tried again', answer: 'refuses' as const, sent: [1, 1] },
  { name: 'a save whose answer was lost asks nothing', answer: 'loses its answer' as const, sent: [1, 1, 2] },
])('$name', async ({ answer, sent }) => {
  const { service, rename, look } = await openCanvas(answer)
  rename('Evening leads')
  await vi.advanceTimersByTimeAsync(1000)
  expect(look().saveState).toBe('error')
  if (answer === 'loses its answer') rename('Late leads')
  // The first retry is due 3000 ms after the failure, and a new edit replaces that wait with the
  // usual pause. Both fit in this time.
  await vi.advanceTimersByTimeAsync(10_000)
  expect({ sent: service.sent, stored: service.stored.name, ...look() }).toEqual({
    sent,
    stored: look().name,
    name: answer === 'refuses' ? 'Evening leads' : 'Late leads',
    saveState: 'saved',
    asks: false,
  })
})

test.each([
  { choice: 'mine' as const, name: 'Mine', version: 6 },
  { choice: 'theirs' as const, name: 'Theirs', version: 5 },
])('when another device has changed the canvas, the user takes $choice', async ({ choice, name, version }) => {
  const { document, service, rename, look } = await openCanvas()
  service.stored = { ...service.stored, name: 'Theirs', version: 5 }
  rename('Mine')
  // Saves at once, without waiting for the pause. The base version is 1 but the service is at 5,
  // so it answers with a conflict.
  expect(await document.save()).toBeNull()
  expect({ ...look(), why: document.lastFailure() }).toEqual({
    name: 'Mine',
    saveState: 'dirty',
    asks: true,
    why: 'conflict',
  })
  document.resolve(choice)
  await vi.advanceTimersByTimeAsync(0)
  expect({ ...look(), stored: service.stored.name, version: service.stored.version }).toEqual({
    name,
    saveState: 'saved',
    asks: false,
    stored: name,
    version,
  })
})

test('a save that fails after its user has left leaves no unsaved work behind, which nobody could save', async () => {
  const canvas = canvasOf({ name: 'Leads', blocks: [newBlock([], 'market')] }, 1)
  let fail = () => {}
  // The executor runs at once, so `fail` is already the rejecting function when the test calls it.
  const sending = new Promise<ReviewCanvas>((_, reject) => {
    fail = () => reject(new HttpError('network', { status: 0 }))
  })
  // `openDocument` passes no api of its own, so the shared one has to be replaced.
  vi.spyOn(reviewCanvasApi, 'get').mockResolvedValue(canvas)
  vi.spyOn(reviewCanvasApi, 'update').mockReturnValue(sending)
  const document = openDocument('c')
  await vi.advanceTimersByTimeAsync(0)
  document.edit((draft) => ({ ...draft, name: 'Evening' }))
  await vi.advanceTimersByTimeAsync(1000)
  const before = unsavedContentRegistry.hasAny()
  // The change of user must come before the failure: it ends the document's subscription, and the
  // failing save can then no longer register its draft as unsaved work.
  persistenceManager.setNamespace('bob')
  fail()
  await vi.advanceTimersByTimeAsync(0)
  expect({ before, after: unsavedContentRegistry.hasAny() }).toEqual({ before: true, after: false })
})

test('another device that has made the same change is no conflict', async () => {
  const { service, rename, look } = await openCanvas()
  service.stored = { ...service.stored, name: 'Evening leads', version: 5 }
  rename('Evening leads')
  await vi.advanceTimersByTimeAsync(1000)
  // The single request is refused as a conflict, but the service's version equals the draft that
  // was sent, so it is taken over without a second save.
  expect({ sent: service.sent, ...look() }).toEqual({
    sent: [1],
    name: 'Evening leads',
    saveState: 'saved',
    asks: false,
  })
})

test('reading the canvas again takes neither the edits made meanwhile nor, when it fails, the canvas itself', async () => {
  const { document, get, service, rename, look } = await openCanvas()
  const reading = document.refresh()
  // Must happen before the reading is awaited. `load` compares the draft with the one it started
  // from and drops the answer when they differ.
  rename('Mine')
  await reading
  expect(look().name).toBe('Mine')
  await vi.advanceTimersByTimeAsync(1000)
  expect(service.stored.name).toBe('Mine')
  get.mockRejectedValueOnce(new HttpError('network', { status: 0 }))
  await document.refresh()
  expect(document.store.getState().loadError).toBeNull()
})

function canvasOf(draft: CanvasDraft, version: number): ReviewCanvas {
  return { ...draft, id: 'c', version, problems: [], presetId: null, lastRun: null }
}

/**
 * Has the shape that `CanvasDocument` looks for: the service's canvas under `details.current`,
 * with the conflict code.
 */
function conflictWith(current: ReviewCanvas): HttpError {
  const code = 'REVIEW_WORKFLOW_CONFLICT'
  return new HttpError('conflict', { status: 409, code, body: { error: { code, details: { current } } } })
}
