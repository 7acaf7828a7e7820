import { Failure } from '#local-services/operations/api/failures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewCanvasRun, ReviewRunSummary } from '#packages/core/canvas/ReviewCanvas.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { inLanguage } from './library/presets.ts'

const CANVAS = 'reviewCanvas'
/** The summaries of a canvas's runs, newest first, so that a list of canvases reads no answers. */
const RUNS = 'reviewCanvasRuns'
/** Which canvas a request has made. */
const REQUEST = 'reviewCanvasRequest'
/** Which run a request has started. */
const RUN_REQUEST = 'reviewCanvasRunRequest'
/** Stands once the account has got its first canvases. */
const [WELCOME, DONE] = ['reviewCanvasWelcome', 'done']

const MAX_CANVASES = 50
export const MAX_RUNS = 20
const MAX_REQUESTS = 200

export interface StoredCanvas extends CanvasDraft {
  version: number
  presetId: string | null
}

export type StoredSummary = ReviewRunSummary & { stepsTotal: number; stepsDone: number }

/** A user's canvases with their runs. */
export class StoredCanvases {
  /** Official canvases that nobody has changed are told in `language`, or else as they were made. */
  constructor(
    private readonly docs: Documents,
    private readonly language?: Language,
  ) {}

  /** An account that is new to canvases gets these. Deleted ones don't come back by themselves. */
  welcome(drafts: () => readonly Omit<StoredCanvas, 'version'>[]): void {
    if (this.docs.get(WELCOME, DONE)) return
    this.docs.put(WELCOME, DONE, true)
    for (const draft of drafts()) this.docs.put<StoredCanvas>(CANVAS, crypto.randomUUID(), { ...draft, version: 1 })
  }

  /** In the order in which they were made. */
  ids(): string[] {
    return this.docs.keys(CANVAS)
  }

  find(id: string): StoredCanvas | undefined {
    const canvas = this.docs.get<StoredCanvas>(CANVAS, id)?.body
    return canvas && this.language ? inLanguage(canvas, this.language) : canvas
  }

  get(id: string): StoredCanvas {
    const canvas = this.find(id)
    if (!canvas) throw new Failure('REVIEW_WORKFLOW_NOT_FOUND')
    return canvas
  }

  /** Returns the id. A repeated request gets that of its first canvas, unless that has been deleted since. */
  create(requestId: string, canvas: Omit<StoredCanvas, 'version'>): string {
    const made = this.docs.get<string>(REQUEST, requestId)?.body
    if (made && this.find(made)) return made
    if (this.ids().length >= MAX_CANVASES) {
      throw new Failure('REVIEW_WORKFLOW_CANVAS_LIMIT', { details: { max: MAX_CANVASES } })
    }
    const id = crypto.randomUUID()
    this.docs.put<StoredCanvas>(CANVAS, id, { ...canvas, version: 1 })
    this.remember(REQUEST, requestId, id)
    return id
  }

  /** The version stays when nothing has changed, so that no result looks older than its canvas. */
  update(id: string, { name, blocks }: CanvasDraft): void {
    const known = this.get(id)
    if (known.name === name && isSameJson(known.blocks, blocks)) return
    this.docs.put<StoredCanvas>(CANVAS, id, { ...known, name, blocks, version: known.version + 1 })
  }

  /** Together with its runs. */
  remove(id: string): void {
    if (!this.docs.remove(CANVAS, id)) throw new Failure('REVIEW_WORKFLOW_NOT_FOUND')
    this.docs.keepNewest(runKindOf(id), 0)
    this.docs.remove(RUNS, id)
  }

  /** Newest first. */
  runsOf(canvasId: string): StoredSummary[] {
    return this.docs.get<StoredSummary[]>(RUNS, canvasId)?.body ?? []
  }

  run(canvasId: string, runId: string): ReviewCanvasRun {
    const run = this.docs.get<ReviewCanvasRun>(runKindOf(canvasId), runId)?.body
    if (!run) throw new Failure('REVIEW_WORKFLOW_NOT_FOUND')
    return run
  }

  runText(canvasId: string, runId: string): Buffer | undefined {
    return this.docs.getText(runKindOf(canvasId), runId)?.json
  }

  /** The run that a repeated request has started before. */
  runOfRequest(canvasId: string, requestId: string): string | undefined {
    return this.docs.get<string>(RUN_REQUEST, `${canvasId} ${requestId}`)?.body
  }

  addRun(canvasId: string, requestId: string, run: ReviewCanvasRun): void {
    this.remember(RUN_REQUEST, `${canvasId} ${requestId}`, run.id)
    this.docs.put(RUNS, canvasId, [summaryOf(run), ...this.runsOf(canvasId)].slice(0, MAX_RUNS))
    this.docs.put(runKindOf(canvasId), run.id, run)
    this.docs.keepNewest(runKindOf(canvasId), MAX_RUNS)
  }

  /** Does nothing once the run has been deleted. */
  saveRun(canvasId: string, run: ReviewCanvasRun): void {
    if (!this.docs.get(runKindOf(canvasId), run.id)) return
    const others = this.runsOf(canvasId)
    this.docs.put(
      RUNS,
      canvasId,
      others.map((other) => (other.id === run.id ? summaryOf(run) : other)),
    )
    this.docs.put(runKindOf(canvasId), run.id, run)
  }

  private remember(kind: string, requestId: string, id: string): void {
    this.docs.put(kind, requestId, id)
    this.docs.keepNewest(kind, MAX_REQUESTS)
  }
}

function runKindOf(canvasId: string): string {
  return `reviewCanvasRun:${canvasId}`
}

function summaryOf({ id, status, date, startedAt, finishedAt, headline, steps }: ReviewCanvasRun): StoredSummary {
  const stepsDone = steps.filter((step) => step.status !== 'pending' && step.status !== 'running').length
  return { id, status, date, startedAt, finishedAt, headline, stepsTotal: steps.length, stepsDone }
}
