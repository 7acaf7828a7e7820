// Which canvas is open, and on which of its pages. The tab remembers it for each user until it closes.
import { tabStore } from '#app/platform/browserStores.ts'
import { isFilledText } from '#packages/core/records/guards.ts'

export interface CanvasView {
  page: 'list' | 'edit' | 'result'
  canvasId: string | null
  /** As last known. */
  canvasName: string
  /** The newest run when null. */
  runId: string | null
  /** The canvas has a result to show. */
  hasResult: boolean
  /** The block that the editor begins with. */
  focusUid: string | null
  /** Grows each time the editor is asked to run the canvas. */
  runToken?: number | undefined
}

export interface StoredCanvasView {
  page: 'edit' | 'result'
  canvasId: string
  runId: string | null
}

export const LIST_VIEW: CanvasView = {
  page: 'list',
  canvasId: null,
  canvasName: '',
  runId: null,
  hasResult: false,
  focusUid: null,
}

export function readCanvasView(userId: string | undefined): StoredCanvasView | null {
  const { page, canvasId, runId } = tabStore.getRecord(keyOf(userId)) ?? {}
  if ((page !== 'edit' && page !== 'result') || !isFilledText(canvasId)) return null
  return { page, canvasId, runId: isFilledText(runId) ? runId : null }
}

export function writeCanvasView(userId: string | undefined, { page, canvasId, runId }: StoredCanvasView): void {
  tabStore.set(keyOf(userId), JSON.stringify({ page, canvasId, runId }))
}

export function clearCanvasView(userId: string | undefined): void {
  tabStore.remove(keyOf(userId))
}

function keyOf(userId = 'anon'): string {
  return `ks.aicanvas.view.${userId}`
}
