import type { SignInMethods } from '#packages/core/wire/identities.ts'

type Environment = Record<string, string | undefined>

/** The ways to sign in beside passwords and codes. WeChat itself can't be reached, so test identities stand in for it. */
export function readIdentitySettings(environment: Environment): SignInMethods {
  const setting = (name: string) => environment[name]?.trim() ?? ''
  const googleId = setting('KESTRUNE_GOOGLE_CLIENT_ID')
  const [appleId, redirectUri] = [setting('KESTRUNE_APPLE_CLIENT_ID'), setting('KESTRUNE_APPLE_REDIRECT_URI')]
  return {
    wechat: environment['KESTRUNE_TEST_IDENTITIES'] === '1',
    ...(googleId && { google: { clientId: googleId } }),
    ...(appleId && redirectUri && { apple: { clientId: appleId, redirectUri } }),
  }
}
