import { readText } from '#local-services/http/readRequest.ts'
import type { SignedInCall } from './Api.ts'

const KIND = 'answeredRequest'
const MAX_REMEMBERED = 200
const MAX_ID_LENGTH = 100

/**
 * Creates something, unless the caller repeats a request whose answer was lost. Then `read` answers with what there is,
 * or with undefined if it has been deleted since, and it is created anew. Requests without a `requestId` always create.
 */
export function answerOnce<Answer extends { id: string }>(
  { body, docs }: SignedInCall,
  create: () => Answer,
  read: (id: string) => Answer | undefined,
): Answer {
  if (body['requestId'] === undefined) return create()
  const requestId = readText('requestId', body['requestId'], MAX_ID_LENGTH)
  const madeBefore = docs.get<string>(KIND, requestId)?.body
  const found = madeBefore === undefined ? undefined : read(madeBefore)
  if (found) return found
  const made = create()
  docs.put(KIND, requestId, made.id)
  docs.keepNewest(KIND, MAX_REMEMBERED)
  return made
}
