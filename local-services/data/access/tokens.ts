import { createHash, timingSafeEqual } from 'node:crypto'
import type { Context } from 'hono'
import { Refusal } from '#local-services/data/requests/Refusal.ts'

/** Answers the account that a token belongs to, or nothing. The one place where tokens are judged. */
export type TokenCheck = (token: string) => string | undefined | Promise<string | undefined>

const DEVELOPMENT_ACCOUNT = 'developer'

/** Accepts the one token given, and none when none is. */
export function acceptDevelopmentToken(developmentToken: string | undefined): TokenCheck {
  if (!developmentToken) return () => undefined
  const expected = digest(developmentToken)
  return (token) => (timingSafeEqual(digest(token), expected) ? DEVELOPMENT_ACCOUNT : undefined)
}

/** Nothing for a request without a token. One with a bad token is refused, so that its sender gets a fresh one. */
export async function findAccount(context: Context, checkToken: TokenCheck): Promise<string | undefined> {
  const header = context.req.header('Authorization')
  if (header === undefined) return undefined
  const token = /^Bearer +(\S+)$/i.exec(header)?.[1]
  const account = token && (await checkToken(token))
  if (!account) throw new Refusal(401, 'invalid_token', 'The token is not valid.')
  return account
}

export async function requireAccount(context: Context, checkToken: TokenCheck): Promise<string> {
  const account = await findAccount(context, checkToken)
  if (!account) throw loginRequired()
  return account
}

export function loginRequired(): Refusal {
  return new Refusal(401, 'data_kline_login_required', 'Sign in to read this data.')
}

/** Of equal length whatever the token, as a comparison in constant time needs. */
function digest(token: string): Buffer {
  return createHash('sha256').update(token).digest()
}
