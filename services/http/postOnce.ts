import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** By what is created, the last request that has not succeeded. */
const unanswered = new Map<string, { content: string; requestId: string }>()
onStartFresh(() => unanswered.clear())

/**
 * Sends what creates something, such as a comment. The service may have created it although its answer was lost, so the
 * same content goes out again with the same id, and the service answers with what it has. `purpose` names the place where
 * the thing is created.
 */
export async function postOnce<Reply>(
  purpose: string,
  body: object,
  post: (body: object) => Promise<Reply>,
): Promise<Reply> {
  const content = JSON.stringify(body)
  const before = unanswered.get(purpose)
  const request = before?.content === content ? before : { content, requestId: crypto.randomUUID() }
  unanswered.set(purpose, request)
  const reply = await post({ ...body, requestId: request.requestId })
  if (unanswered.get(purpose) === request) unanswered.delete(purpose)
  return reply
}
