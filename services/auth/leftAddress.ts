// The page's address while its user is at WeChat, which carries only short ones there and back.
import { tabStore } from '#app/platform/browserStores.ts'

const KEY = 'ks_wechat_left_address'

/** What the page has taken out of its address, and still has to do after a sign-in. */
export const paramsToReturnWith = new Map<string, string>()

export function keepLeftAddress(): void {
  const { pathname, searchParams, hash } = new URL(location.href)
  for (const [name, value] of paramsToReturnWith) searchParams.set(name, value)
  const query = searchParams.size > 0 ? `?${searchParams}` : ''
  tabStore.set(KEY, pathname + query + hash)
}

export function takeLeftAddress(): string | null {
  const address = tabStore.get(KEY)
  tabStore.remove(KEY)
  return address
}
