/*
 * Keeps which sign-in methods the service offers in a store, rebuilt from an unchecked
 * configuration value on each call.
 */
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { SignInMethods } from '#packages/core/wire/identities.ts'

const NONE: SignInMethods = { wechat: false }

/** What the service offers beside passwords and codes. `ApiConfig` reads it with the rest of the configuration. */
export const useSignInMethods = create<SignInMethods>(() => NONE)

storeStartsFresh(useSignInMethods)

export function setSignInMethods(remote: unknown): void {
  const { wechat, google, apple } = isRecord(remote) ? remote : {}
  const googleId = textOf(google, 'clientId')
  const [appleId, redirectUri] = [textOf(apple, 'clientId'), textOf(apple, 'redirectUri')]
  // An empty id leaves its provider out, because spreading an empty string adds nothing. Apple
  // needs both texts.
  const methods: SignInMethods = {
    wechat: wechat === true,
    ...(googleId && { google: { clientId: googleId } }),
    ...(appleId && redirectUri && { apple: { clientId: appleId, redirectUri } }),
  }
  // `true` replaces the whole state. A merge would keep a `google` entry that the new
  // configuration no longer has.
  useSignInMethods.setState(methods, true)
}

function textOf(record: unknown, field: string): string {
  const value = isRecord(record) && record[field]
  return typeof value === 'string' ? value : ''
}
