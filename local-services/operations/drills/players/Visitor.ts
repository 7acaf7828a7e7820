import { readBearer } from '#local-services/http/readRequest.ts'
import { authenticate } from '#local-services/operations/accounts/credentials.ts'
import type { Call } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'

/** A signed-in user who looks at what everybody may see. */
export interface Visitor {
  userId: string
  docs: Documents
}

/** Returns undefined for a request without a token. One with a bad token fails, so that its client gets a new one. */
export function visitorOf({ context }: Call, { sessions, documentsOf }: Operations): Visitor | undefined {
  if (readBearer(context) === undefined) return undefined
  const { userId } = authenticate(context, sessions)
  return { userId, docs: documentsOf(userId) }
}
