/*
 * Turns the code and state of WeChat's callback into a handoff token with two requests, one after
 * the other. Both go to the callback's origin with the popup's cookies. A token that passes the
 * rules for links goes to onHandoff, and a failure on the way leads to fallbackToPage.
 */
import type { DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { parseWechatHandoffDeepLink, WECHAT_HANDOFF_DEEP_LINK_HOST } from './handoffLink.ts'
import type { WechatCallback } from './popupRules.ts'
import { trace } from './trace.ts'

interface Exchange {
  edition: DesktopEditionConfig
  /** Sends requests with the cookies of the login window, which hold the state of the sign-in. */
  partition: { fetch: (url: string, init?: RequestInit) => Promise<Response> }
  callback: WechatCallback
  onHandoff: (token: string) => void
  /** Lets the site's own page finish the sign-in. */
  fallbackToPage: () => void
}

/** Finishes a sign-in without showing the site's callback page, which would take another second. */
export async function runMainSideWechatExchange(exchange: Exchange): Promise<void> {
  const { edition, partition, callback, onHandoff, fallbackToPage } = exchange
  const { origin, code, state } = callback
  const ask = async (name: string, path: string, method: 'GET' | 'POST') => {
    const response = await partition.fetch(origin + path, { method, headers: { Accept: 'application/json' } })
    trace(`main-side ${name} ${response.status}`)
    // Other successful statuses, such as 201, count as failures too.
    if (response.status !== 200) throw new Error(`${name} http ${response.status}`)
    // A body that isn't JSON, or has no data record, becomes an empty record and is no error by
    // itself.
    const body: unknown = await response.json().catch(() => undefined)
    return isRecord(body) && isRecord(body['data']) ? body['data'] : {}
  }
  try {
    const query = new URLSearchParams({ code, state })
    const session = await ask('exchange', `${OPERATIONS_ROUTES.wechatCallback}?${query}`, 'GET')
    // A new account changes nothing in what follows.
    if (session['wechatPending'] === true) trace('main-side exchange provisioned a new account')
    const token = trimmedText((await ask('sso-handoff', OPERATIONS_ROUTES.ssoHandoff, 'POST'))['token'])
    // The link is built just to put the token through the parser's rules. Without the encoding,
    // 12345678&x would be cut to 12345678 and pass, while onHandoff got the uncut text.
    const link = `${edition.deepLinkScheme}://${WECHAT_HANDOFF_DEEP_LINK_HOST}?token=${encodeURIComponent(token)}`
    if (!parseWechatHandoffDeepLink(link, edition)) throw new Error('sso-handoff token invalid')
    onHandoff(token)
    trace('main-side handoff dispatched')
  } catch (error) {
    // The popup doesn't wait for this promise, so failures are dealt with here and not passed on.
    trace(`main-side exchange failed: ${messageOf(error)}`)
    fallbackToPage()
  }
}
