// The paths and requests of the canvas service. What it answers is in `packages/core/canvas/ReviewCanvas.ts`.
import type { CanvasBlock, CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import type { FieldRef } from '#packages/core/canvas/conditions.ts'
import type { CanvasProblem, ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'

export const REVIEW_CANVASES_ROOT = '/api/v1/review/canvases'

export interface CreateCanvas {
  /** A repeat answers the first canvas again. */
  requestId: string
  source: 'blank' | 'preset' | 'draft'
  presetId: string | null
  draft: CanvasDraft | null
}

export interface UpdateCanvas extends CanvasDraft {
  /** The version that the change was made from. */
  baseVersion: number
}

export interface RunCanvas {
  requestId: string
  version: number
}

export interface SampleFilter {
  canvasId: string
  /** Up to and including the filter. */
  blocks: CanvasBlock[]
  /** Of the filter. */
  uid: string
  distributions: FieldRef[]
}

export interface CompileFilter {
  requestId: string
  text: string
  canvasId: string
  blockUid: string
}

/** What a refusal tells in the `details` of its error. */
export interface CanvasFailureDetails {
  /** With REVIEW_WORKFLOW_CONFLICT: the canvas as it is stored. */
  current?: ReviewCanvas
  /** With REVIEW_WORKFLOW_BAD_INPUT. */
  problems?: CanvasProblem[]
  /** With REVIEW_WORKFLOW_RUN_IN_PROGRESS. */
  runId?: string
}
