import { Turns } from '#local-services/http/turns.ts'
import type { SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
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

/**
 * Responds with a `DataExport` of every kind of document that the user has. The reply is joined from the JSON of single
 * documents, so that a large account never holds the thread for long.
 */
export async function exportAccount(
  { users, now }: Operations,
  { docs, session, context }: SignedInCall,
): Promise<Response> {
  const turns = Turns.of(context)
  const failures: DataExport['failures'] = []
  const sections = new Map<string, string>()
  for (const [kind, keys] of docs.keysByKind()) {
    const texts = await turns.map(keys, (key) => {
      try {
        const doc = docs.get(kind, key)
        return doc ? [toJsonWithoutSecrets({ key, updatedAt: doc.at, body: doc.body })] : []
      } catch (error) {
        log.warn(`A document of the kind "${kind}" could not be read`, error)
        if (failures.at(-1)?.section !== kind) failures.push({ section: kind, reason: 'unreadable' })
        return []
      }
    })
    sections.set(kind, `[${texts.flat().join()}]`)
  }

  const isAccountReadable = !failures.some(({ section }) => section === 'account')
  const head = JSON.stringify({
    exportedAt: new Date(now()).toISOString(),
    partial: failures.length > 0,
    failures,
    profile: toServiceUser(users.get(session.userId)),
    legalConsents: (isAccountReadable && docs.get('account', 'legalConsents')?.body) || null,
  })
  const images = sections.get(IMAGE_KIND) ?? '[]'
  sections.delete(IMAGE_KIND)
  const documents = Array.from(sections, ([kind, list]) => `${JSON.stringify(kind)}:${list}`).join()
  return new Response(`{"success":true,"data":${head.slice(0, -1)},"images":${images},"documents":{${documents}}}}`, {
    headers: { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' },
  })
}

function toJsonWithoutSecrets(value: unknown): string {
  const text = JSON.stringify(value)
  return MAY_HOLD_SECRET.test(text) ? JSON.stringify(value, omitSecret) : text
}

function omitSecret(field: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (SECRET_FIELD.test(field)) return undefined
  const inner = MAY_HOLD_SECRET.test(value) ? parseJson(value) : undefined
  return inner === undefined ? value : JSON.stringify(inner, omitSecret)
}
