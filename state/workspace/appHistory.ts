// The page's one undo history. Indicators, drawings and scripts record their steps here, and are undone in order.
import { create } from 'zustand'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const MAX_STEPS = 100

interface UndoCommand {
  label: string
  undo: () => void
  redo: () => void
  /** While it returns false, the step is passed over and kept, as one on an instrument that no chart shows. */
  canRun?: (direction: Direction) => boolean
}

type Direction = 'undo' | 'redo'

const log = createLogger('AppHistory')

/** In both lists the last step that can run is the next one. */
export const useAppHistoryStore = create<{ done: UndoCommand[]; undone: UndoCommand[] }>(() => ({
  done: [],
  undone: [],
}))

let pauseDepth = 0
let runningGesture: object | undefined
const gestureOf = new WeakMap<UndoCommand, object>()

onStartFresh(clearAppHistory)

/** Returns what takes the step out again, for one of which nothing is left. */
export function pushAppHistoryAction(command: UndoCommand): Release {
  if (isHistoryPaused()) return () => {}
  const { done } = useAppHistoryStore.getState()
  const last = done.at(-1)
  const continues = last && runningGesture && gestureOf.get(last) === runningGesture
  const step = continues ? { ...command, undo: last.undo } : command
  if (runningGesture) gestureOf.set(step, runningGesture)
  useAppHistoryStore.setState({ done: [...(continues ? done.slice(0, -1) : done), step].slice(-MAX_STEPS), undone: [] })
  return () => useAppHistoryStore.setState(({ done: kept }) => ({ done: without(kept, step) }))
}

/**
 * Runs an action as part of a gesture, such as the drag of a slider, for which any object may stand. Steps of one
 * gesture that follow each other become one, with the first undo and the last redo, so each must restore a whole state.
 */
export function withinGesture(gesture: object, work: () => void): void {
  const outer = runningGesture
  runningGesture = gesture
  try {
    work()
  } finally {
    runningGesture = outer
  }
}

export function nextStep(direction: Direction): UndoCommand | undefined {
  const { done, undone } = useAppHistoryStore.getState()
  return (direction === 'undo' ? done : undone).findLast(({ canRun }) => canRun?.(direction) ?? true)
}

/** Returns the step that was undone, or undefined when there is none. A step that throws stays where it was. */
export function undoAppHistory(): UndoCommand | undefined {
  const command = nextStep('undo')
  if (!command) return undefined
  withoutHistory(command.undo)
  useAppHistoryStore.setState(({ done, undone }) => ({ done: without(done, command), undone: [...undone, command] }))
  return command
}

export function redoAppHistory(): UndoCommand | undefined {
  const command = nextStep('redo')
  if (!command) return undefined
  withoutHistory(command.redo)
  useAppHistoryStore.setState(({ done, undone }) => ({ done: [...done, command], undone: without(undone, command) }))
  return command
}

export function clearAppHistory(): void {
  useAppHistoryStore.setState({ done: [], undone: [] })
}

/** True while an undo, a redo or `withoutHistory` runs. */
function isHistoryPaused(): boolean {
  return pauseDepth > 0
}

/** Runs actions without recording them, for a caller that records one step of its own for all of them. */
function withoutHistory<Result>(work: () => Result): Result {
  pauseDepth++
  try {
    return work()
  } finally {
    pauseDepth--
  }
}

/** Joins commands into one step. When one of them fails, those that had run are taken back before it throws. */
export function composeUndoCommands(label: string, commands: readonly (UndoCommand | null | undefined)[]): UndoCommand {
  const steps = commands.filter((command) => !!command)
  return {
    label,
    undo: () => runAll(steps.toReversed(), 'undo', 'redo'),
    redo: () => runAll(steps, 'redo', 'undo'),
  }
}

function without(steps: UndoCommand[], step: UndoCommand): UndoCommand[] {
  return steps.filter((other) => other !== step)
}

function runAll(steps: UndoCommand[], forward: 'undo' | 'redo', backward: 'undo' | 'redo'): void {
  const finished: UndoCommand[] = []
  try {
    for (const step of steps) {
      step[forward]()
      finished.unshift(step)
    }
  } catch (error) {
    for (const step of finished) {
      try {
        step[backward]()
      } catch (failure) {
        log.warn(`"${step.label}" could not be taken back.`, failure)
      }
    }
    throw error
  }
}
