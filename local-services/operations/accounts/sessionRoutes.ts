// What keeps a session going, ends it, or hands it to another window.
import type { Context } from 'hono'
import { readBearer, readText } from '#local-services/http/readRequest.ts'
import type { Api, Call } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { isDiskFull } from '#local-services/operations/storage/Database.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { DataTicket, HandoffReply, SessionReply, SessionTokens } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  authenticate,
  clearCookie,
  findCookieGrant,
  isExpected,
  sessionModeOf,
  signIn,
  tokensOf,
} from './credentials.ts'
import type { Grant, Session, Sessions } from './Sessions.ts'

/**
 * Kept in seconds because the replies report it as `expiresIn`; `issue` multiplies it by SECOND_MS
 * for the store.
 */
const TOKEN_LIFETIME_SECONDS = 60

export function addSessionRoutes(api: Api, operations: Operations): void {
  const { secrets, sessions } = operations
  // The user's id goes in as the token's owner, which is how exchangeHandoff later knows whom to
  // sign in.
  const issue = (kind: 'handoff' | 'dataTicket', { userId }: Session) =>
    secrets.issueToken(kind, TOKEN_LIFETIME_SECONDS * SECOND_MS, userId)

  api.open('POST', ROUTES.refresh, (call) => refresh(operations, call))
  api.open('POST', ROUTES.logout, ({ context }) => signOut(sessions, context))
  api.open('POST', ROUTES.ssoHandoff, ({ context }): HandoffReply => ({
    token: issue('handoff', authenticateByTokenOrCookie(context, sessions)),
    expiresIn: TOKEN_LIFETIME_SECONDS,
  }))
  api.open('POST', ROUTES.ssoExchange, ({ context }) => exchangeHandoff(operations, context))
  api.signedIn('POST', ROUTES.dataTicket, ({ session }): DataTicket => ({
    ticket: issue('dataTicket', session),
    expiresIn: TOKEN_LIFETIME_SECONDS,
  }))
}

function refresh({ database, sessions }: Operations, call: Call): SessionTokens {
  const grant = findGrant(sessions, call)
  if (!grant) throw new Failure('SESSION_REVOKED')
  // Checked before anything is renewed, so a tab that expects another user or session is refused
  // while the session stays as it was.
  if (!isExpected(call.context, grant.session)) throw new Failure('SESSION_CONFLICT')
  try {
    return tokensOf(
      sessions,
      database.transaction(() => sessions.refresh(grant)),
    )
  } catch (error) {
    // A cookie's refresh stores only the later expiry. Without a new token, a full disk would also stop every chart.
    if (isDiskFull(error) && grant.session.mode === 'cookie') return tokensOf(sessions, grant)
    // A bearer session fails on a full disk too: its refresh hands out a new refresh token, which
    // is worth nothing unless it was stored.
    throw error
  }
}

function findGrant(sessions: Sessions, { body, context }: Call): Grant | undefined {
  if (sessionModeOf(context) === 'cookie') return findCookieGrant(context, sessions)
  const secret = readText('refreshToken', body['refreshToken'] ?? '')
  const session = sessions.findBySecret(secret, 'bearer')
  // A secret that fits no session may be one that was already replaced. Showing such a secret
  // again ends its session, while a merely invented one ends nothing.
  if (!session) sessions.endIfReused(secret)
  return session && { session, secret }
}

/** A token decides alone which session ends: the cookie beside it may already be that of the next user. */
function signOut(sessions: Sessions, context: Context): void {
  const token = readBearer(context)
  const ofCookie = findCookieGrant(context, sessions)?.session
  // A token that finds no session does not fall back to the cookie, so the cookie's session goes
  // on.
  const session = token === undefined ? ofCookie : sessions.findByAccessToken(token)
  // Having nothing to end counts as success, and the cookie is left alone.
  if (!session) return
  if (!isExpected(context, session)) throw new Failure('IDENTITY_MISMATCH')
  sessions.end(session.id, 'SESSION_REVOKED')
  // The cookie goes only if its own session was the one ended. Otherwise signing out with an old
  // token would also sign out whoever uses the browser now.
  if (session.id === ofCookie?.id) clearCookie(context)
}

/** The desktop's sign-in window has the cookie of its sign-in, but never saw a token. */
function authenticateByTokenOrCookie(context: Context, sessions: Sessions): Session {
  // The mere presence of a token decides: a bad one fails in `authenticate` instead of being
  // rescued by the cookie.
  if (readBearer(context) !== undefined) return authenticate(context, sessions)
  const session = findCookieGrant(context, sessions)?.session
  if (!session) throw new Failure('UNAUTHORIZED')
  // A cookie can still find a session that has ended, so this call is what refuses it, with the
  // reason for its end.
  sessions.requireLive(session.id)
  if (!isExpected(context, session)) throw new Failure('IDENTITY_MISMATCH')
  return session
}

function exchangeHandoff({ database, secrets, sessions, users }: Operations, context: Context): SessionReply {
  // Taking the token and opening the session share one transaction, so a sign-in that fails does
  // not use up the hand-off.
  return database.transaction(() => {
    const userId = secrets.takeToken('handoff', readBearer(context) ?? '')?.owner
    if (!userId) throw new Failure('HANDOFF_INVALID')
    return signIn(context, sessions, users.get(userId))
  })
}
