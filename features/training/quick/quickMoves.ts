import { hasNextBar, isExitLocked, isSideLocked } from '#packages/core/training/position.ts'
import type { TrainingMessage } from '#packages/core/training/TrainingMessage.ts'
import type { TrainingRun, TrainingSide } from '#packages/core/training/TrainingRun.ts'

/** What it takes to get from the position that is held to the one that is wanted. */
export type QuickMove =
  | { kind: 'open' | 'current' | 'close' | 'reverse' }
  /** A share of the account that joins the position, or the share of the position that is closed. */
  | { kind: 'add' | 'reduce'; fraction: number }

const SIZE_TOLERANCE = 0.0005

/** A share of the account in percent: positive for a long, negative for a short, 0 for none. */
export type Direction = number

export function sideOf(direction: Direction): TrainingSide | null {
  return direction === 0 ? null : direction > 0 ? 'long' : 'short'
}

export function directionOf({ status, position }: TrainingRun): Direction {
  if (status !== 'active' || !position) return 0
  return Math.round(position.size * 100) * (position.side === 'long' ? 1 : -1)
}

export function classifyQuickMove(run: TrainingRun, side: TrainingSide | null, percent: number): QuickMove {
  const position = run.status === 'active' ? run.position : null
  if (!position) return { kind: side ? 'open' : 'current' }
  if (!side) return { kind: 'close' }
  if (side !== position.side) return { kind: 'reverse' }
  const change = percent / 100 - position.size
  if (Math.abs(change) < SIZE_TOLERANCE) return { kind: 'current' }
  return change > 0 ? { kind: 'add', fraction: change } : { kind: 'reduce', fraction: -change / position.size }
}

export interface QuickActionState {
  move: QuickMove
  isDisabled: boolean
  /** Why the move cannot be made now. */
  reason: TrainingMessage | null
}

export function quickActionState(run: TrainingRun, direction: Direction): QuickActionState {
  const side = sideOf(direction)
  const move = classifyQuickMove(run, side, Math.abs(direction))
  const reason = reasonAgainst(move, run, side)
  return { move, isDisabled: move.kind === 'current' || reason !== null, reason }
}

function reasonAgainst({ kind }: QuickMove, run: TrainingRun, side: TrainingSide | null): TrainingMessage | null {
  if (kind === 'current') return null
  const locked = { key: 'trainingQuickUi.err.locked' }
  const isClosing = kind === 'reduce' || kind === 'close' || kind === 'reverse'
  if (isClosing && isExitLocked(run)) return locked
  if (kind === 'reduce' || kind === 'close') return null
  if (!hasNextBar(run)) return { key: 'miscUi.training.outcome.noNextDetail' }
  return side && isSideLocked(run, side) ? locked : null
}
