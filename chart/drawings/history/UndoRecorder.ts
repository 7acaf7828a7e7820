import { t } from '#app/i18n/i18n.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { Snapshot } from './rebaseHistorySnapshot.ts'

/** Edits of one kind that follow each other this closely, as from a slider, are one step. */
const FOLD_WINDOW_MS = 600

const log = createLogger('DrawingManager')

export interface StepName {
  label: string
  folds?: boolean
}

/** A list and whose it is, for an undo history that outlasts a change of instrument. */
export interface InstrumentSnapshot {
  instrumentKey: string
  drawings: Snapshot
}

/** The list before a step, and after it. `after` follows the edits that are folded into the step later. */
export interface RecordedStep extends InstrumentSnapshot {
  after: Snapshot
  /** What the step has changed beside the list, such as the default of a tool. */
  settings?: SettingChange
  /** Called when nothing is left of the step, for the history that keeps it. */
  drop?: () => void
}

interface SettingChange {
  undo: () => void
  redo: () => void
}

interface Transaction {
  wantsStep: boolean
  settings?: SettingChange
}

interface RecordedList {
  instrumentKey: string
  serialize(): Snapshot
  /** With `rebuild`, no live drawing is trusted to be what its record says. */
  restore(snapshot: Snapshot, options?: { rebuild: boolean }): void
}

/** `name` is a key of "renderUi.drawing.history". */
export function step(name: string, { folds = false } = {}): StepName {
  return { label: t(`renderUi.drawing.history.${name}`), folds }
}

/**
 * Decides what is one undo step: it folds quick edits of one kind, and joins those of a transaction. It keeps no history:
 * the listener that takes a step can put its lists back with `restoreGlobalHistorySnapshot`.
 */
export class UndoRecorder {
  readonly stepListeners = new Listeners<[label: string, step: RecordedStep]>('history', log)
  private transaction: Transaction | undefined
  private lastStep: RecordedStep | undefined
  private foldedRun: { label: string; atMs: number } | undefined
  private isWithinGesture = false

  constructor(
    private readonly list: RecordedList,
    private readonly now: () => number,
  ) {}

  /** Until the gesture ends or the next one begins, edits of one kind are one step, however slowly they follow. */
  beginGesture(): void {
    this.foldedRun = undefined
    this.isWithinGesture = true
  }

  endGesture(): void {
    this.isWithinGesture = false
  }

  /** `before` is the list as it was before the change. */
  record({ label, folds }: StepName, before: Snapshot): void {
    if (this.transaction) {
      this.transaction.wantsStep = true
      return
    }
    const run = this.foldedRun
    this.foldedRun = folds ? { label, atMs: this.now() } : undefined
    const isOngoing = run && (this.isWithinGesture || this.now() - run.atMs <= FOLD_WINDOW_MS)
    if (folds && isOngoing && run.label === label) return this.extendLastStep()
    this.lastStep = { instrumentKey: this.list.instrumentKey, drawings: before, after: this.list.serialize() }
    this.stepListeners.emit(label, this.lastStep)
  }

  /** Lets a setting that was changed along with the drawings count to their step. */
  recordSetting(change: SettingChange): void {
    const step = this.transaction ?? this.lastStep
    if (step) step.settings = { undo: step.settings?.undo ?? change.undo, redo: change.redo }
  }

  /**
   * Records at most one step for all that `work` does; with a null label it counts to the last step. When it throws,
   * the list is put back.
   */
  runTransaction<Result>(label: string | null, work: () => Result): Result {
    if (this.transaction) return work()
    const before = this.list.serialize()
    const transaction: Transaction = (this.transaction = { wantsStep: false })
    let result: Result
    try {
      result = work()
    } catch (error) {
      this.list.restore(before, { rebuild: true })
      throw error
    } finally {
      this.transaction = undefined
    }
    if (label === null) this.amendLastStep()
    else if (transaction.wantsStep && !isSameJson(before, this.list.serialize())) this.record({ label }, before)
    if (transaction.settings) this.recordSetting(transaction.settings)
    return result
  }

  /** Call this when the list is replaced. No later edit then counts to the last step. */
  endStep(): void {
    this.foldedRun = this.lastStep = undefined
  }

  /** A step goes when what counts to it has taken all of it back, as a new text that stays empty does. */
  private amendLastStep(): void {
    this.extendLastStep()
    const { lastStep } = this
    if (!lastStep || !isSameJson(lastStep.drawings, lastStep.after)) return
    this.lastStep = undefined
    lastStep.drop?.()
  }

  private extendLastStep(): void {
    if (this.lastStep) this.lastStep.after = this.list.serialize()
  }
}
