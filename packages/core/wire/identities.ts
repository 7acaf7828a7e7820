// Signing in with an identity from elsewhere: WeChat, Google or Apple. The paths are the page's own, below its origin.

export const WECHAT_PATHS = {
  /** WeChat sends the browser back to one of these two, with a code and the state of the round trip. */
  callback: '/app/auth/wechat/callback',
  officialCallback: '/app/auth/wechat/official/callback',
  /** Begins a sign-in in a browser that ends in the desktop client. */
  desktop: '/app/auth/wechat/desktop',
  /** Links WeChat to the signed-in account. */
  link: '/app/auth/wechat/link',
  /** Asks on a second device whether the first one may sign in. */
  relay: '/app/auth/wechat/relay',
} as const

/** An account that a WeChat sign-in has made has an address of this domain, at which nobody can be reached. */
export const WECHAT_PLACEHOLDER_EMAIL_SUFFIX = '@wechat-sign-in.kestrune.example'

/** No value counts as an address that isn't one. */
export function isWechatPlaceholderEmail(email: string | null | undefined): boolean {
  return (email ?? '').trim().toLowerCase().endsWith(WECHAT_PLACEHOLDER_EMAIL_SUFFIX)
}

/** The address as its owner knows it. Empty for an invented one. */
export function ownEmailOf({ email }: { email?: string | null | undefined }): string {
  return isWechatPlaceholderEmail(email) ? '' : (email ?? '')
}

/** Whether a sign-in started there, so that it has to end in the desktop client. */
export function isDesktopHandoffReturn(returnPath: string): boolean {
  return returnPath.split(/[?#]/, 1)[0] === WECHAT_PATHS.desktop
}

/** What the service offers beside passwords and codes, as the field `sign_in` of its configuration. */
export interface SignInMethods {
  wechat: boolean
  google?: { clientId: string }
  apple?: { clientId: string; redirectUri: string }
}

/** GET `subscribe-qr`: the way to the official account, whose messages bring alerts. */
export interface WechatSubscribeReply {
  subscribed: boolean
  sceneToken: string
  /** The address that the QR code holds. */
  qrCodeUrl: string
  /** The time is in ISO 8601 format. */
  expiresAt: string
}
