import type { Context } from 'hono'
import { readBearer } from '#local-services/http/readRequest.ts'
import { Refusal } from '#local-services/http/Refusal.ts'

/** Returns the account that a token belongs to, or nothing. The one place where tokens are judged. */
export type TokenCheck = (token: string) => string | undefined | Promise<string | undefined>

/** Nothing for a request without a token. One with a bad token is refused, so that its sender gets a fresh one. */
export async function findAccount(context: Context, checkToken: TokenCheck): Promise<string | undefined> {
  const token = readBearer(context)
  if (token === undefined) return undefined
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
