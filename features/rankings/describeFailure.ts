import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'

const SIGN_IN_WORDS = /401|unauthori[sz]ed|未登录|认证/i

/**
 * What a list says of a failure. One that a sign-in mends keeps the service's own words, which `asksForSignIn` knows. A
 * failure that says nothing gives an empty text.
 */
export function describeFailure(failure: unknown): string {
  const message = messageOf(failure)
  return !message || asksForSignIn(message) ? message : getErrorDetail(failure).message
}

export function asksForSignIn(text: string): boolean {
  return SIGN_IN_WORDS.test(text)
}
