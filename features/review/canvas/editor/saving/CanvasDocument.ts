import { createStore } from 'zustand/vanilla'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { readCanvasBlocks } from '#packages/core/canvas/readCanvasBlocks.ts'
import type { CanvasProblem, ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { isJsonObject } from '#packages/core/records/readFields.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { isRetryableReviewError, parseReviewApiError } from '#state/review/model/reviewErrors.ts'

/** A pause in the edits that is long enough to save them. */
const SAVE_DELAY_MS = 800
const FIRST_RETRY_MS = 3000
const LONGEST_RETRY_MS = 60_000
/** A browser lets no larger request outlive its page. */
const MOST_KEEPALIVE_BYTES = 60_000

export type SaveState = 'saved' | 'dirty' | 'saving' | 'error'

/** Two versions of which the user must choose one. */
export interface CanvasConflict {
  mine: CanvasDraft
  theirs: ReviewCanvas
}

interface DocumentState {
  /** As the service returned it last. */
  canvas: ReviewCanvas | null
  draft: CanvasDraft | null
  problems: readonly CanvasProblem[]
  loadError: string | null
  saveState: SaveState
  conflict: CanvasConflict | null
}

const UNREAD: DocumentState = {
  canvas: null,
  draft: null,
  problems: [],
  loadError: null,
  saveState: 'saved',
  conflict: null,
}

type Api = Pick<typeof reviewCanvasApi, 'get' | 'update'>

/**
 * A canvas that is being edited. Every change is saved after a short pause, one save at a time, and each says on which
 * version it builds. What can't be saved now is tried again for as long as the page is open, also after the editor has
 * closed.
 */
export class CanvasDocument {
  readonly store = createStore<DocumentState>(() => UNREAD)
  private isDirty = false
  private failure: 'conflict' | 'error' | null = null
  private saving: Promise<ReviewCanvas | null> = Promise.resolve(null)
  private timer: ReturnType<typeof setTimeout> | undefined
  private retries = 0
  private isStopped = false
  /** What was sent without an answer. The service may hold it all the same. */
  private unanswered: CanvasDraft[] = []

  constructor(
    private readonly id: string,
    private readonly api: Api = reviewCanvasApi,
  ) {}

  /** Whether the user's last word is not yet with the service. */
  get isUnsaved(): boolean {
    return this.isDirty || this.store.getState().saveState === 'saving'
  }

  /** For an editor that opens. What was read for an earlier one may be long out of date, such as its last run. */
  async open(): Promise<void> {
    if (this.isUnsaved) return
    this.store.setState(UNREAD)
    await this.load()
  }

  /** Resolves when no save is under way. */
  whenSaved(): Promise<unknown> {
    return this.saving
  }

  /** Takes the service's version over what has been saved, but never over what hasn't. */
  async refresh(): Promise<void> {
    if (!this.isUnsaved) await this.load()
  }

  async load(): Promise<void> {
    const { draft } = this.store.getState()
    this.store.setState({ loadError: null })
    try {
      const canvas = await this.api.get(this.id)
      // An edit that was made meanwhile, or the answer to its save, is newer.
      if (this.store.getState().draft === draft) this.adopt(canvas)
    } catch (failure) {
      const { code } = parseReviewApiError(failure)
      // The canvas at hand stays in the editor, unless it has been deleted.
      if (!draft || code === 'REVIEW_WORKFLOW_NOT_FOUND') this.store.setState({ loadError: code || 'unknown' })
    }
  }

  edit(update: (draft: CanvasDraft) => CanvasDraft): void {
    const { draft, conflict } = this.store.getState()
    const changed = draft && update(draft)
    if (!changed || changed === draft) return
    this.isDirty = true
    this.store.setState({ draft: changed, saveState: 'dirty' })
    if (!conflict) this.saveAfter(SAVE_DELAY_MS)
  }

  /** Resolves to the saved canvas, or to null when `lastFailure` says why not. */
  save({ isLeaving = false } = {}): Promise<ReviewCanvas | null> {
    clearTimeout(this.timer)
    this.saving = this.saving.then(() => this.saveNow(isLeaving))
    return this.saving
  }

  lastFailure(): 'conflict' | 'error' | null {
    return this.failure
  }

  resolve(choice: 'theirs' | 'mine'): void {
    const { conflict } = this.store.getState()
    if (!conflict) return
    if (choice === 'theirs') {
      this.adopt(conflict.theirs)
    } else {
      this.store.setState({ canvas: conflict.theirs, conflict: null })
      this.isDirty = true
      void this.save()
    }
  }

  /** Returns to what the service holds. */
  discard(): void {
    const { canvas } = this.store.getState()
    clearTimeout(this.timer)
    if (canvas) this.adopt(canvas)
  }

  /** Ends the waiting. Whatever is on its way still arrives. */
  stop(): void {
    this.isStopped = true
    clearTimeout(this.timer)
  }

  private adopt(canvas: ReviewCanvas): void {
    this.isDirty = false
    this.unanswered = []
    this.store.setState({
      canvas,
      draft: draftOf(canvas),
      problems: canvas.problems,
      saveState: 'saved',
      conflict: null,
    })
  }

  private async saveNow(isLeaving: boolean): Promise<ReviewCanvas | null> {
    const { canvas, draft, conflict } = this.store.getState()
    if (!canvas || !draft || this.isStopped) return null
    if (conflict) {
      this.failure = 'conflict'
      return null
    }
    if (!this.isDirty) {
      this.failure = null
      return canvas
    }
    this.isDirty = false
    this.store.setState({ saveState: 'saving' })
    const body = { baseVersion: canvas.version, ...draft }
    try {
      const keepalive = isLeaving && jsonBytes(body) <= MOST_KEEPALIVE_BYTES
      this.accept(await this.api.update(this.id, body, { keepalive }), draft)
    } catch (failure) {
      this.isDirty = true
      if (!this.takesOwnVersion(failure, draft)) {
        this.refuse(failure, draft)
        return null
      }
    }
    // The user has gone on meanwhile.
    return this.isDirty ? this.saveNow(isLeaving) : this.store.getState().canvas
  }

  /** The draft stays when the user has gone on since it was `sent`. */
  private accept(canvas: ReviewCanvas, sent?: CanvasDraft): void {
    this.failure = null
    this.retries = 0
    this.unanswered = []
    const { draft } = this.store.getState()
    this.store.setState({
      canvas,
      problems: canvas.problems,
      ...(draft === sent && { draft: draftOf(canvas) }),
      saveState: this.isDirty ? 'dirty' : 'saved',
    })
  }

  /** The service has what this page sent: its answer was lost, or another device has made the same change. */
  private takesOwnVersion(failure: unknown, sent: CanvasDraft): boolean {
    const current = currentCanvasOf(failure)
    if (!current || ![...this.unanswered, sent].some((draft) => isSameDraft(draft, current))) return false
    this.isDirty = !isSameDraft(this.store.getState().draft ?? sent, current)
    this.accept(current)
    return true
  }

  private refuse(failure: unknown, sent: CanvasDraft): void {
    const theirs = currentCanvasOf(failure)
    if (theirs) {
      this.failure = 'conflict'
      this.store.setState(({ draft }) => ({ conflict: { mine: draft ?? sent, theirs }, saveState: 'dirty' }))
      return
    }
    const error = parseReviewApiError(failure)
    // Another device has deleted the canvas.
    if (error.code === 'REVIEW_WORKFLOW_NOT_FOUND') {
      this.isDirty = false
      this.store.setState({ loadError: error.code, saveState: 'error' })
      return
    }
    const problems = error.code === 'REVIEW_WORKFLOW_BAD_INPUT' ? error.details?.['problems'] : undefined
    this.failure = 'error'
    this.store.setState({
      saveState: 'error',
      ...(Array.isArray(problems) && { problems: problems as CanvasProblem[] }),
    })
    if (!isRetryableReviewError(error)) return
    this.unanswered.push(sent)
    this.saveAfter(Math.max(error.retryAfterMs, Math.min(FIRST_RETRY_MS * 2 ** this.retries++, LONGEST_RETRY_MS)))
  }

  private saveAfter(delayMs: number): void {
    clearTimeout(this.timer)
    if (!this.isStopped) this.timer = setTimeout(() => void this.save(), delayMs)
  }
}

function draftOf({ name, blocks }: ReviewCanvas): CanvasDraft {
  return { name, blocks }
}

/** The version that the service holds, if that is why it refused. */
function currentCanvasOf(failure: unknown): ReviewCanvas | undefined {
  const { code, details } = parseReviewApiError(failure)
  const current = code === 'REVIEW_WORKFLOW_CONFLICT' ? details?.['current'] : undefined
  return isJsonObject(current) ? (current as unknown as ReviewCanvas) : undefined
}

/** The service stores blocks as it reads them, which drops what they don't need. */
function isSameDraft(one: CanvasDraft, other: CanvasDraft): boolean {
  return one.name === other.name && isSameJson(readCanvasBlocks(one.blocks), readCanvasBlocks(other.blocks))
}
