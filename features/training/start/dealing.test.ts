import { afterEach, expect, test, vi } from 'vitest'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { useTrainingDock } from '#features/training/dock/trainingDocks.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { finishLeftQuestion } from '#features/training/session/drillQueue.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import { requestTrainingQuestion } from './dealing.ts'
import { startServerDrill } from './startServerDrill.ts'

afterEach(() => vi.restoreAllMocks())

test('a start right after leaving deals a new question, and does not go on with the one that was left', async () => {
  const left = { id: 'left' } as DrillSessionView
  let unfinished: DrillSessionView | null = left
  vi.spyOn(drillApi, 'active').mockImplementation(async () => unfinished)
  vi.spyOn(drillApi, 'start').mockResolvedValue({ id: 'new' } as DrillSessionView)
  vi.spyOn(drillApi, 'finish').mockImplementation(async () => {
    await new Promise(setImmediate)
    unfinished = null
    return left
  })
  finishLeftQuestion('left')
  const wish = { adjust: 'none', questionBars: 20, questionDays: 20, board: 'random' } as const
  expect((await startServerDrill(wish, new AbortController().signal)).id).toBe('new')
})

test('a start while a question is traded on leaves it alone', async () => {
  const dispose = vi.fn()
  const dock = { mode: 'random', isOver: false, dispose } as unknown as TrainingDock
  useTrainingDock.setState({ dock })
  expect(await requestTrainingQuestion()).toBe(true)
  expect(dispose).not.toHaveBeenCalled()
  useTrainingDock.setState({ dock: null })
})
