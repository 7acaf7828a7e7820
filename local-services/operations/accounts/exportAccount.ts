import { replyInPieces, type Step } from '#local-services/http/replyInPieces.ts'
import type { SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { IMAGE_KIND } from '#local-services/operations/uploads/Images.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { DataExport } from '#packages/core/wire/accounts.ts'
import { mayHoldSecret } from './secretFields.ts'
import { toServiceUser } from './Users.ts'

const log = createLogger('Export')

interface Source {
  docs: Documents
  withoutSecrets: (json: Buffer) => Buffer | Promise<Buffer>
  failures: DataExport['failures']
}

/** Responds with a `DataExport` of every kind of document that the user has, and of what they have published. */
export function exportAccount(operations: Operations, call: SignedInCall): Response {
  const { users, now, texts } = operations
  const { docs, session } = call
  const about = { exportedAt: new Date(now()).toISOString(), profile: toServiceUser(users.get(session.userId)) }
  const withoutSecrets = (json: Buffer) => (mayHoldSecret(json) ? texts.omitSecrets(session.userId, json) : json)
  const published = writePublished(operations, session.userId)
  return replyInPieces(call, writeExport({ docs, withoutSecrets, failures: [] }, published, about))
}

/** The community keeps these, and an account that is deleted takes them along. */
function* writePublished({ community, skills }: Operations, userId: string): Generator<Step> {
  yield '"publishedScripts":['
  const scripts = community.filter(({ authorId }) => authorId === userId)
  for (const [index, { viewers: _viewers, ...script }] of scripts.entries()) {
    yield (index > 0 ? ',' : '') + JSON.stringify({ ...script, code: community.codeOf(script.id) })
  }
  yield `],"sharedSkills":${JSON.stringify(skills.ofAuthor(userId))},`
}

async function* writeExport(source: Source, published: Iterable<Step>, about: object): AsyncGenerator<Step> {
  const { docs, failures } = source
  const { [IMAGE_KIND]: images = [], ...kinds } = Object.fromEntries(docs.keysByKind())
  yield '{'
  yield* published
  yield '"images":['
  yield* writeDocuments(source, IMAGE_KIND, images)
  yield '],"documents":{'
  for (const [index, [kind, keys]] of Object.entries(kinds).entries()) {
    yield `${index > 0 ? ',' : ''}${JSON.stringify(kind)}:[`
    yield* writeDocuments(source, kind, keys)
    yield ']'
  }
  const isAccountReadable = !failures.some(({ section }) => section === 'account')
  const legalConsents = (isAccountReadable && docs.get('account', 'legalConsents')?.body) || null
  yield `},${JSON.stringify({ ...about, legalConsents, partial: failures.length > 0, failures }).slice(1)}`
}

/** A kind with a document that cannot be read joins the failures, and its other documents are still written. */
async function* writeDocuments(
  { docs, withoutSecrets, failures }: Source,
  kind: string,
  keys: readonly string[],
): AsyncGenerator<Step> {
  let separator = ''
  for (const key of keys) {
    try {
      if (docs.isDamaged(kind, key)) throw new Error(`The text of "${key}" is no JSON.`)
      // Checking 4 MiB takes as long as reading them, so each gets a turn.
      yield
      const stored = docs.getText(kind, key)
      // It was deleted while the others were being sent.
      if (!stored) continue
      const body = await withoutSecrets(stored.json)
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
