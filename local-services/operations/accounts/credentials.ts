// How a session travels over HTTP: what a request must show, and what a reply hands out.
import type { Context } from 'hono'
import { deleteCookie, getCookie, setCookie } from 'hono/cookie'
import { readBearer } from '#local-services/http/readRequest.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { SessionMode, SessionReply, SessionTokens } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_HEADERS } from '#packages/core/wire/operationsRoutes.ts'
import type { Grant, Session, Sessions } from './Sessions.ts'
import { toServiceUser, type User } from './Users.ts'

const COOKIE_NAME = 'kestrune_session'
const COOKIE_OPTIONS = { path: OPERATIONS_API_ROOT, httpOnly: true, sameSite: 'Strict' } as const
/** 400 days, the longest that browsers allow. The session's row decides when it really ends. */
const COOKIE_MAX_AGE_SECONDS = 400 * 86_400

/** Returns the session of the request's access token, which must be the one that the request expects. */
export function authenticate(context: Context, sessions: Sessions): Session {
  const session = sessions.checkAccessToken(readBearer(context) ?? '')
  if (!isExpected(context, session)) throw new Failure('IDENTITY_MISMATCH')
  return session
}

/** A client may name the user and the session that it believes to act for. */
export function isExpected({ req }: Context, { id, userId }: Session): boolean {
  return (
    (req.header(OPERATIONS_HEADERS.expectedUserId) ?? userId) === userId &&
    (req.header(OPERATIONS_HEADERS.expectedSessionIdentity) ?? id) === id
  )
}

export function sessionModeOf({ req }: Context): SessionMode {
  return req.header(OPERATIONS_HEADERS.clientType) === 'web' ? 'cookie' : 'bearer'
}

/** The session of the request's cookie, which may have ended. */
export function findCookieGrant(context: Context, sessions: Sessions): Grant | undefined {
  const secret = getCookie(context, COOKIE_NAME) ?? ''
  const session = sessions.findBySecret(secret, 'cookie')
  return session && { session, secret }
}

export function clearCookie(context: Context): void {
  deleteCookie(context, COOKIE_NAME, COOKIE_OPTIONS)
}

/** Opens a session of the kind that the client needs. Call it last in a transaction, because it sets the cookies. */
export function signIn(context: Context, sessions: Sessions, user: User, mode = sessionModeOf(context)): SessionReply {
  const grant = sessions.open(user.id, mode)
  if (grant.session.mode === 'cookie') {
    setCookie(context, COOKIE_NAME, grant.secret, { ...COOKIE_OPTIONS, maxAge: COOKIE_MAX_AGE_SECONDS })
  }
  const browserMarks = sessions.browsers.remember(context, user.id, mode)
  return { ...tokensOf(sessions, grant), user: toServiceUser(user), ...(browserMarks && { browserMarks }) }
}

export function tokensOf(sessions: Sessions, { session, secret }: Grant): SessionTokens {
  const token = sessions.issueAccessToken(session)
  return session.mode === 'cookie'
    ? { sessionMode: 'cookie', token, refreshToken: null }
    : { sessionMode: 'bearer', token, refreshToken: secret }
}

/** New tokens for a session that goes on, so that the other tabs of a browser stay in it. */
export function reissueTokens(sessions: Sessions, session: Session): SessionTokens {
  return tokensOf(sessions, session.mode === 'cookie' ? { session, secret: '' } : sessions.reissueRefreshToken(session))
}
