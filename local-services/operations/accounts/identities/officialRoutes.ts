// Following the official account, through which alone WeChat messages can be sent.
import { readText } from '#local-services/http/readRequest.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { WechatSubscribeReply } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { FOLLOW_PATH } from './testPages.ts'

const ROOT = OPERATIONS_ROUTES.wechatOfficial
/**
 * Used for the token and for `expiresAt`, so the time that the reply names is the one the token
 * lives.
 */
const SCENE_LIFETIME_MS = 10 * MINUTE_MS
const MAX_MESSAGE_LENGTH = 2000

export function addOfficialRoutes(api: Api, { now, secrets, wechat }: Operations): void {
  // Without WeChat none of these routes is added here.
  if (!wechat) return
  api.signedIn('GET', `${ROOT}/subscribe-qr`, ({ context, session }): WechatSubscribeReply => {
    // The token is issued for the user who asks. Whoever opens the code's address needs no session
    // there, as the scene in it leads back to this user.
    const sceneToken = secrets.issueToken('wechatScene', SCENE_LIFETIME_MS, session.userId)
    const { origin } = new URL(context.req.url)
    return {
      subscribed: wechat.isFollowedBy(session.userId),
      sceneToken,
      qrCodeUrl: `${origin}${FOLLOW_PATH}?scene=${sceneToken}`,
      expiresAt: new Date(now() + SCENE_LIFETIME_MS).toISOString(),
    }
  })
  api.signedIn('GET', `${ROOT}/subscribe-status`, ({ session }) => ({
    subscribed: wechat.isFollowedBy(session.userId),
  }))
  // Text that `readText` refuses is never sent. For a user who doesn't follow, `delivered` is
  // false and the request still succeeds.
  api.signedIn('POST', `${ROOT}/messages`, ({ body, session }) => ({
    delivered: wechat.send(session.userId, readText('content', body['content'], MAX_MESSAGE_LENGTH)),
  }))
}
