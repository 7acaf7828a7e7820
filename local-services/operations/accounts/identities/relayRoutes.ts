// Signs a device in that can't open WeChat: another one, which can, confirms it there.
import { randomBytes } from 'node:crypto'
import { readText } from '#local-services/http/readRequest.ts'
import { signIn } from '#local-services/operations/accounts/credentials.ts'
import type { Api, Call } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { SessionReply } from '#packages/core/wire/accounts.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const ROOT = `${OPERATIONS_ROUTES.wechat}/relay`
/**
 * Limits both the poll token and the relay's record, and is told to the page in seconds: 5 minutes
 * become 300.
 */
const LIFETIME_MS = 5 * MINUTE_MS
const KIND = 'wechatRelay'
const KEPT_RELAYS = 1000
/** The page accepts ids of 32 characters only. */
const ID_BYTES = 24

/**
 * Begins as 'pending' and changes once, to 'confirmed' or 'cancelled'. `userId` is set only by
 * confirming.
 */
interface Relay {
  device: string
  status: 'pending' | 'confirmed' | 'cancelled'
  createdAt: number
  userId?: string
}

export function addRelayRoutes(api: Api, operations: Operations): void {
  // Without WeChat, the refusal of `wechatRoutes.ts` answers.
  if (!operations.wechat) return
  api.open('POST', `${ROOT}/create`, (call) => create(operations, call))
  api.open('POST', `${ROOT}/links`, () => ({}))
  api.open('POST', `${ROOT}/poll`, (call) => poll(operations, call))
  api.open('POST', `${ROOT}/inspect`, ({ body }) => {
    // An unknown or outdated relay reads as 'expired' with an empty device, so the page gets an
    // answer it can show instead of a failure.
    const { device, status } = find(operations, body['reference']) ?? { device: '', status: 'expired' }
    return { device, sameNetwork: true, status }
  })
  api.signedIn('POST', `${ROOT}/confirm`, ({ body, session }) =>
    answer(operations, body['reference'], { status: 'confirmed', userId: session.userId }),
  )
  api.signedIn('POST', `${ROOT}/cancel`, ({ body }) => answer(operations, body['reference'], { status: 'cancelled' }))
}

function create({ database, documentsOf, now, secrets }: Operations, { context }: Call) {
  // 24 bytes are 192 bits, at 6 bits a character exactly 32 characters, without padding.
  const relayId = randomBytes(ID_BYTES).toString('base64url')
  const docs = documentsOf(SERVICE_OWNER)
  const device = nameDevice(context.req.header('User-Agent') ?? '')
  // Record and poll token are made together. The id goes into the address that the other device
  // opens, while the token is returned only to the device that began.
  const pollToken = database.transaction(() => {
    docs.put<Relay>(KIND, relayId, { device, status: 'pending', createdAt: now() })
    docs.keepNewest(KIND, KEPT_RELAYS)
    return secrets.issueToken('wechatRelay', LIFETIME_MS, relayId)
  })
  return { relayId, pollToken, confirmPath: `${WECHAT_PATHS.relay}?r=${relayId}`, expiresIn: LIFETIME_MS / SECOND_MS }
}

/** A confirmed relay gives one session, to whoever holds its poll token. */
function poll(
  operations: Operations,
  { body, context }: Call,
): { status: string } | (SessionReply & { status: string }) {
  const { database, secrets, sessions, users } = operations
  const relayId = readText('relayId', body['relayId'])
  const pollToken = readText('pollToken', body['pollToken'])
  // The token has to belong to this very relay; one from another relay gives 'expired', like an
  // unknown one.
  const relay = secrets.findTokenOwner('wechatRelay', pollToken) === relayId ? find(operations, relayId) : undefined
  if (!relay || relay.status === 'cancelled') return { status: 'expired' }
  if (relay.status === 'pending') return { status: 'pending' }
  // Taking the token is what makes the session a single one: the record stays 'confirmed', but the
  // next poll finds no owner for the token and gets 'expired'.
  return database.transaction(() => {
    secrets.takeToken('wechatRelay', pollToken)
    return { status: 'confirmed', ...signIn(context, sessions, users.get(relay.userId!)) }
  })
}

function answer(operations: Operations, reference: unknown, change: Pick<Relay, 'status' | 'userId'>): void {
  const relayId = readText('reference', reference)
  const relay = find(operations, relayId)
  if (!relay) throw new Failure('WECHAT_RELAY_EXPIRED')
  // Only a pending relay can be answered, so a confirmed one can be neither cancelled nor taken
  // over by another user.
  if (relay.status !== 'pending') throw new Failure('WECHAT_RELAY_USED')
  // `createdAt` is kept, so an answer doesn't prolong the relay.
  operations.documentsOf(SERVICE_OWNER).put<Relay>(KIND, relayId, { ...relay, ...change })
}

/** Undefined for one that is unknown or too old. */
function find({ documentsOf, now }: Operations, reference: unknown): Relay | undefined {
  // At exactly five minutes a relay is already too old. The record may still be stored then, so
  // callers must come through here.
  const relay = documentsOf(SERVICE_OWNER).get<Relay>(KIND, readText('reference', reference))?.body
  return relay && now() - relay.createdAt < LIFETIME_MS ? relay : undefined
}

/** In this order, since Android's name stands beside Linux's, and Chrome's beside Safari's. */
const SYSTEMS = ['iPhone', 'iPad', 'Android', 'Windows', 'Macintosh', 'Linux']
/**
 * The first match wins. Edge has to lead, because it also names Chrome and Safari.
 */
const BROWSERS: [RegExp, string][] = [
  [/Edg/, 'Edge'],
  [/Firefox|FxiOS/, 'Firefox'],
  [/Chrome|CriOS/, 'Chrome'],
  [/Safari/, 'Safari'],
]

/** Such as "Chrome · Android"; empty for a program that names neither. */
function nameDevice(userAgent: string): string {
  const browser = BROWSERS.find(([pattern]) => pattern.test(userAgent))?.[1]
  const system = SYSTEMS.find((name) => userAgent.includes(name))?.replace('Macintosh', 'Mac')
  // Drops whichever name wasn't found, so a lone browser or system stands without the dot.
  return [browser, system].filter(Boolean).join(' · ')
}
