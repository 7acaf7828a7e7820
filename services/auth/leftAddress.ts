// The page's address while its user is at WeChat, which carries only short ones there and back.
import { tabStore } from '#app/platform/browserStores.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'

const KEY = 'ks_wechat_left_address'

/** What the page has taken out of its address, and still has to do after a sign-in. */
export const paramsToReturnWith = new Map<string, string>()

export function keepLeftAddress(): void {
  const { pathname, searchParams, hash } = new URL(location.href)
  // The pages of a sign-in know by themselves where it leads, and would ask again for what is done.
  if (Object.values<string>(WECHAT_PATHS).includes(pathname)) return void tabStore.remove(KEY)
  for (const [name, value] of paramsToReturnWith) searchParams.set(name, value)
  const query = searchParams.size > 0 ? `?${searchParams}` : ''
  // A path that begins with two slashes would lead to another site.
  tabStore.set(KEY, pathname.replace(/^\/+/, '/') + query + hash)
}

export function takeLeftAddress(): string | null {
  const address = tabStore.get(KEY)
  tabStore.remove(KEY)
  return address
}
