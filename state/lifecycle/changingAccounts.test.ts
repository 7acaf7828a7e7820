/*
 * Changes the signed-in account while one service call is held, and checks that the second user
 * sees nothing of the first and that the first one's edits are all kept. The loop repeats the
 * scenario with a new first user, holding the first call, then the second, and so on, until a
 * round has no call of that number.
 */
import { setImmediate as nextTask } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { createGate, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { commitDrawingsForKey, useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import { cloudSync } from '#state/sync/CloudSync.ts'
import { whenEditsSettled } from '#state/watchlist/WatchlistEdit.ts'
import { usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { quickenClock } from '#tools/testing/quickClock.ts'
import { syncOnVisibility } from './userStoreLifecycle.ts'

const ROUTES = ['users/sync', 'watchlist', 'watchlist/OLD', 'drawings', 'drawings/AAPL']

const world = useRealService()
const drawings = useDrawingsStore.getState

/**
 * Joins what the service holds for the account into one text, so that a pattern finds a stray
 * entry wherever it lies.
 */
async function atService({ token }: TestAccount): Promise<string> {
  const paths = [OPERATIONS_ROUTES.sync, OPERATIONS_ROUTES.watchlist, OPERATIONS_ROUTES.drawings]
  return JSON.stringify(await Promise.all(paths.map((path) => world.service.call(path, { token }))))
}

async function exchangeAll(): Promise<void> {
  await Promise.all([whenEditsSettled(), cloudSync.pushToCloud(), syncOnVisibility()])
}

test.each(['before', 'after'])(
  'the account changes %s the service handles each call: nothing crosses over, and nothing is lost',
  async (moment) => {
    quickenClock()
    const page = await openCloudPage(world.service)
    // Bob stays the same through the rounds, so whatever leaked into his account in an earlier one
    // would still be found.
    const bob = await world.service.register('mobile')
    let calls = 0
    let heldCall = 0
    for (let call = 1; ; call++) {
      const ann = await world.service.register('mobile')
      // OLD is in the account before the page signs in, which makes its removal below an edit that
      // could get lost.
      await world.service.call(OPERATIONS_ROUTES.watchlist, {
        token: ann.token,
        body: { symbol: 'OLD', stockName: 'Old Inc.', stockMarket: 'US', stockType: 'stock' },
      })
      await page.reload(new TestDevice())
      await page.signIn(ann)
      await exchangeAll()

      // Counting starts only here, after the sign-in and its exchange, so number 1 is the first
      // call that the edits below cause.
      const gate = createGate()
      ;[calls, heldCall] = [0, call]
      for (const route of ROUTES) {
        page.answer(route, async (_, pass) => {
          if (++calls !== heldCall) return pass()
          // With 'after', the service has already handled the request and only the answer comes
          // late. With 'before', the request itself arrives after the account has changed.
          const response = moment === 'after' ? await pass() : undefined
          await gate.wait()
          return response ?? pass()
        })
      }
      workspace().addWatchlistGroup('ANN_GROUP')
      workspace().addToWatchlist(usStock('ANN_ITEM'))
      workspace().removeFromWatchlist('OLD')
      commitDrawingsForKey('AAPL', [{ id: 'ANN_LINE', type: 'trendLine', points: [{ time: 0, price: 1 }] }])
      const exchanged = exchangeAll()
      // If the exchange ends without reaching the gate, there is no call of this number and the
      // loop has tried them all.
      if (await Promise.race([exchanged.then(() => true), gate.reached])) break

      // Nobody can sign out within the very task in which they edit.
      await nextTask()
      await page.signOut()
      const signedIn = page.signIn(bob)
      await until(() => workspace().isCloudSyncDone)
      gate.release()
      await Promise.all([signedIn, exchanged])
      await exchangeAll()
      expect(JSON.stringify([workspace(), drawings()]) + (await atService(bob)), `call ${call}`).not.toMatch(/ANN_|OLD/)

      await page.signOut()
      await page.signIn(ann)
      await exchangeAll()
      await until(() => drawings().pendingDrawingSyncKeys.length === 0)
      // The set drops repeats and keeps the order of first appearance. An OLD in it would mean
      // that the removal was lost.
      const kept = new Set((await atService(ann)).match(/ANN_\w+|OLD/g))
      expect([...kept], `call ${call}`).toEqual(['ANN_GROUP', 'ANN_ITEM', 'ANN_LINE'])
      await page.signOut()
    }
    // The last round held nothing, so `calls` is the full number for these edits. Without this
    // check, a loop that ended at once would pass.
    expect(calls).toBeGreaterThan(5)
  },
)
