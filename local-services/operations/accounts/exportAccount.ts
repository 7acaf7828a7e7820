import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import type { SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { IMAGE_KIND } from '#local-services/operations/uploads/Images.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { DataExport } from '#packages/core/wire/accounts.ts'
import { toServiceUser } from './Users.ts'

/** Documents are written by many features, so a secret is known by the name of its field. */
const SECRET_FIELD = /(?:secret|password|passwordHash|token)$/i
/** Finds such a name in JSON text, also in JSON that was stored as a string. */
const MAY_HOLD_SECRET = /(?:secret|password|passwordHash|token)\\*"\s*:/i

const log = createLogger('Export')

/** Responds with a `DataExport` of every kind of document that the user has. */
export function exportAccount({ users, now }: Operations, { docs, session, context }: SignedInCall): Response {
  const about = { exportedAt: new Date(now()).toISOString(), profile: toServiceUser(users.get(session.userId)) }
  return replyInPieces(context, writeExport(docs, about))
}

function* writeExport(docs: Documents, about: object): Generator<JsonPiece> {
  const failures: DataExport['failures'] = []
  const { [IMAGE_KIND]: images = [], ...kinds } = Object.fromEntries(docs.keysByKind())
  yield '{"images":['
  yield* writeDocuments(docs, IMAGE_KIND, images, failures)
  yield '],"documents":{'
  for (const [index, [kind, keys]] of Object.entries(kinds).entries()) {
    yield `${index > 0 ? ',' : ''}${JSON.stringify(kind)}:[`
    yield* writeDocuments(docs, kind, keys, failures)
    yield ']'
  }
  const isAccountReadable = !failures.some(({ section }) => section === 'account')
  const legalConsents = (isAccountReadable && docs.get('account', 'legalConsents')?.body) || null
  yield `},${JSON.stringify({ ...about, legalConsents, partial: failures.length > 0, failures }).slice(1)}`
}

/** A kind with a document that cannot be read joins the failures, and its other documents are still written. */
function* writeDocuments(
  docs: Documents,
  kind: string,
  keys: readonly string[],
  failures: DataExport['failures'],
): Generator<JsonPiece> {
  let separator = ''
  for (const key of keys) {
    try {
      const stored = docs.getText(kind, key)
      // It was deleted while the others were being sent.
      if (!stored) continue
      if (!docs.isIntact(kind, key)) throw new Error(`The text of "${key}" is no JSON.`)
      const body = withoutSecrets(stored.json)
      yield `${separator}{"key":${JSON.stringify(key)},"updatedAt":${stored.at},"body":`
      yield body
      yield '}'
      separator = ','
    } catch (error) {
      log.warn(`A document of the kind "${kind}" could not be read`, error)
      if (failures.at(-1)?.section !== kind) failures.push({ section: kind, reason: 'unreadable' })
    }
  }
}

function withoutSecrets(json: Buffer): JsonPiece {
  const text = json.toString()
  return MAY_HOLD_SECRET.test(text) ? JSON.stringify(JSON.parse(text), omitSecret) : json
}

function omitSecret(field: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (SECRET_FIELD.test(field)) return undefined
  const inner = MAY_HOLD_SECRET.test(value) ? parseJson(value) : undefined
  return inner === undefined ? value : JSON.stringify(inner, omitSecret)
}
