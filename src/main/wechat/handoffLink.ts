import type { DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'

export const WECHAT_HANDOFF_DEEP_LINK_HOST = 'wechat-login'

export const HANDOFF_TOKEN_PATTERN = /^[\w.-]{8,1024}$/

/** Returns the token of a link that hands a sign-in to this program, and undefined for any other text. */
export function parseWechatHandoffDeepLink(
  text: string,
  { deepLinkScheme }: Pick<DesktopEditionConfig, 'deepLinkScheme'>,
): string | undefined {
  const link = text.trim()
  if (!isOwnLink(link, deepLinkScheme) || !URL.canParse(link)) return undefined
  const { protocol, host, searchParams } = new URL(link)
  const token = searchParams.get('token')?.trim() ?? ''
  const isHandoff = protocol === `${deepLinkScheme}:` && host.toLowerCase() === WECHAT_HANDOFF_DEEP_LINK_HOST
  return isHandoff && HANDOFF_TOKEN_PATTERN.test(token) ? token : undefined
}

export function isOwnLink(text: string, scheme: string): boolean {
  return text.startsWith(`${scheme}://`)
}
