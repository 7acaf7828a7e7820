/*
 * Has two devices edit a watchlist, its groups and a chart's drawings while requests fail at
 * random, then checks that nothing is lost and that no removed item returns. One page plays both
 * devices by reloading on either, so the stores show only the device opened last. The route
 * handlers read `outage` at each request, and the loop records what should exist in `kept` and
 * `removed`. After the failures end, both devices are opened in turn until they are at rest, and
 * their views are compared with the cloud.
 */
import { expect, test } from 'vitest'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { DrawingDocument } from '#packages/core/wire/storeSync.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, until } from '#services/page.testing.ts'
import { openCloudPage, type CloudPage } from '#state/cloud.testing.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { whenEditsSettled } from '#state/watchlist/WatchlistEdit.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { syncOnVisibility } from './userStoreLifecycle.ts'

const STEPS = 30
const KEY = 'AAPL'
const SYMBOLS = Array.from({ length: STEPS }, (_, step) => `S${step}`)
/**
 * Each symbol has a route of its own, so each needs its own handler to take part in an outage.
 */
const ROUTES = ['users/sync', 'drawings', `drawings/${KEY}`, 'watchlist', ...SYMBOLS.map((code) => `watchlist/${code}`)]

const world = useRealService()
const drawings = useDrawingsStore.getState

/** The things that people make, each known by a name. */
const KINDS = {
  items: {
    // Items that the test did not add are left out, so they are neither picked for removal nor
    // counted.
    list: () => workspace().watchlist.flatMap(({ code }) => (SYMBOLS.includes(code) ? code : [])),
    add: (name: string) => workspace().addToWatchlist(usStock(name)),
    remove: (name: string) => workspace().removeFromWatchlist(name),
  },
  groups: {
    list: () => workspace().watchlistGroups.map(({ name }) => name),
    add: (name: string) => workspace().addWatchlistGroup(name),
    remove: (name: string) =>
      workspace().removeWatchlistGroup(workspace().watchlistGroups.find((group) => group.name === name)!.id),
  },
  lines: {
    list: () => drawings().drawings.map(({ id }) => id),
    add: (id: string) => drawings().addDrawing({ id, type: 'trendLine', points: [{ time: 0, price: 1 }] }),
    remove: (id: string) => drawings().removeDrawing(id),
  },
}

test.each([1, 2])('two devices lose nothing while the service fails at random (seed %i)', async (seed) => {
  const random = seededRandom(seed)
  const pick = <Value>(values: readonly Value[]) => values[Math.floor(random() * values.length)]
  const account = await world.service.register('mobile')
  const page = await openCloudPage(world.service, account)
  const devices = [page.currentDevice(), new TestDevice()]
  await open(page, devices[1]!)

  let outage: 'before the commit' | 'after the commit' | undefined
  for (const route of ROUTES) {
    // Before the commit, the service never receives the request. After it, the service has made
    // the change and only the answer is lost, so the device cannot tell the two apart.
    page.answer(route, (_, pass) =>
      outage === 'before the commit' ? noAnswer() : outage ? pass().then(noAnswer) : pass(),
    )
  }

  const kept = new Set<string>()
  const removed = new Set<string>()
  for (const name of SYMBOLS) {
    // Three of the five choices are no outage, so about 60% of the steps run undisturbed. The
    // choice comes before the reload below, which can therefore fail as well.
    outage = pick([undefined, undefined, undefined, 'before the commit', 'after the commit'] as const)
    if (random() < 0.3) await open(page, pick(devices)!)
    const kind = pick(Object.values(KINDS))!
    // `pick` gives `undefined` for an empty list, and the step then adds something instead.
    const doomed = random() < 0.35 ? pick(kind.list()) : undefined
    if (doomed) kind.remove(doomed)
    else kind.add(name)
    await whenEditsSettled()
    // In about three steps of ten nothing is pushed here, so changes can still be waiting on a
    // device when the other one is opened.
    if (random() < 0.7) await cloudSync.pushToCloud()
    if (doomed) kept.delete(doomed)
    // A group that is deleted during a conflict may come back, and a line may wait in the other side of one.
    if (doomed && kind === KINDS.items) removed.add(doomed)
    // An addition to the watchlist that fails is taken back before the user's eyes.
    if (kind.list().includes(name)) kept.add(name)
  }

  outage = undefined
  const views = []
  // One round is not enough: what the second device sends in it is seen by the first only when
  // that one opens again. Only the views of the third round are compared.
  for (const device of [...devices, ...devices, ...devices]) {
    await open(page, device)
    await syncOnVisibility()
    await cloudSync.pushToCloud()
    // Drawings in conflict stay pending, so equal counts mean that nothing else is waiting to be
    // sent.
    await until(() => drawings().pendingDrawingSyncKeys.length === drawings().drawingSyncConflicts.length)
    const isInConflict = drawings().drawingSyncConflicts.length > 0
    views.push({ items: KINDS.items.list(), groups: KINDS.groups.list(), lines: KINDS.lines.list(), isInConflict })
  }
  const atRest = views.slice(-devices.length)
  const document = await world.service.call<DrawingDocument<{ id: string }>>(`${OPERATIONS_ROUTES.drawings}/${KEY}`, {
    token: account.token,
  })
  const cloudLines = document.drawings.map(({ id }) => id)
  const existing = new Set([
    ...cloudLines,
    ...atRest.flatMap(({ items, groups, lines }) => [items, groups, lines].flat()),
  ])
  expect({
    lost: [...kept].filter((name) => !existing.has(name)),
    back: [...removed].filter((name) => existing.has(name)),
  }).toEqual({ lost: [], back: [] })
  // Items and groups must agree on both devices. Lines must match the cloud too, except on a
  // device in conflict, which may still show its own side.
  for (const view of atRest) {
    expect(view).toEqual({
      ...atRest[0],
      isInConflict: view.isInConflict,
      lines: view.isInConflict ? view.lines : cloudLines,
    })
  }
})

async function open(page: CloudPage, device: TestDevice): Promise<void> {
  await page.reload(device)
  await until(() => drawings().isLoaded)
  drawings().loadDrawingsForSymbol(KEY, 'US')
}

function seededRandom(seed: number): () => number {
  let state = seed
  // `Math.imul` keeps the low 32 bits and `>>> 0` makes the sum unsigned, so the result is at
  // least 0 and below 1. Seed 1 first gives 1,015,568,748 / 2 ** 32, about 0.236, which picks
  // index 1 of the five outages: none.
  return () => (state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0) / 2 ** 32
}
