/*
 * Records a trade in the real store, starts a run right after it, and notes how many entries the
 * outbox holds at the moment `run` is called. A spy stands in for `run`, so no canvas is needed.
 */
import { expect, test, vi } from 'vitest'
import { runOf, sampleDraft } from '#features/review/canvas/canvases.testing.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { startOrJoin } from './useRunLauncher.ts'

const world = useRealService()

test('a run starts once the service knows the trade that was recorded a moment before', async () => {
  await world.openPage('browser', await world.service.register())
  const review = useReviewWorkspaceStore.getState
  const owed: number[] = []
  vi.spyOn(reviewCanvasApi, 'run').mockImplementation(async () => {
    owed.push(review().outbox.length)
    return runOf({ ...sampleDraft(), version: 1 })
  })
  const trades = [entry('buy 100 @1500')]
  review().upsertHolding({ symbol: '600519.SH', name: '600519', market: 'SH', trades })
  await startOrJoin('canvas', 1)
  // One zero says two things: the run was asked for once, and the outbox was empty by then.
  expect(owed).toEqual([0])
})
