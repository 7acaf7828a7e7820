import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { CreateCanvas } from '#packages/core/wire/reviewCanvases.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { newReviewRequestId } from '#state/review/model/model.ts'

/** The ids of requests that got no answer, by what they were to make. */
const unanswered = new Map<string, string>()
const forget = () => unanswered.clear()
onUserNamespaceChange(forget)
onStartFresh(forget)

/**
 * Makes a canvas. When the answer is lost, the service may have made it all the same. The next try for the same `purpose`
 * therefore repeats the request, which the service answers with the canvas that it has.
 */
export async function createCanvas(purpose: string, wanted: Omit<CreateCanvas, 'requestId'>): Promise<ReviewCanvas> {
  const repeated = unanswered.get(purpose)
  const requestId = repeated ?? newReviewRequestId()
  unanswered.set(purpose, requestId)
  const canvas = await reviewCanvasApi.create({ requestId, ...wanted })
  unanswered.delete(purpose)
  // The user has found the first canvas in the list and worked on it since, so this is to be another one.
  return repeated && canvas.version > 1 ? createCanvas(purpose, wanted) : canvas
}
