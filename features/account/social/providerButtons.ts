// The two providers' own scripts, as far as this page uses them.
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import type { SocialCredential } from '#services/auth/api/sessionCalls.ts'
import { createNonceManager, NonceFetchError, NonceInvalidError } from './createNonceManager.ts'
import { loadScriptOnce } from './loadScriptOnce.ts'

/** The user has closed the provider's window. */
export class SignInCancelledError extends Error {}

interface GoogleIdentity {
  initialize(options: object): void
  renderButton(host: HTMLElement, options: object): void
}

interface AppleAuth {
  init(options: object): void
  signIn(): Promise<unknown>
}

/**
 * Each level is optional, because nothing is there before the provider's script has run.
 */
interface ProviderGlobals {
  google?: { accounts?: { id?: GoogleIdentity } }
  AppleID?: { auth?: AppleAuth }
}

const GOOGLE_SCRIPT = 'https://accounts.google.com/gsi/client'
const APPLE_SCRIPT = 'https://appleid.cdn-apple.com/appleauth/static/jsapi/appleid/1/en_US/appleid.auth.js'
/**
 * Limits for the width in pixels: a host of 120 gets a button of 200, one of 333.4 gets 333 and
 * one of 900 gets 400.
 */
const BUTTON_WIDTH = { min: 200, max: 400 }
/**
 * Typed as unknown so that whatever the provider rejects with can be looked up without a check
 * first.
 */
const CANCELLATIONS = new Set<unknown>(['popup_closed_by_user', 'user_cancelled_authorize'])

const globals = globalThis as ProviderGlobals
/**
 * Looked up on each call, since the script sets the global some time after this module has loaded.
 */
const findGoogle = () => globals.google?.accounts?.id
const findApple = () => globals.AppleID?.auth

interface NonceSource {
  /**
   * Left out, the nonce comes from the service through `requestNonce`.
   */
  fetchNonce?: () => Promise<string>
  onNonceError: (error: unknown) => void
}

interface GoogleOptions extends NonceSource {
  clientId: string
  width: number
  locale: string
  theme: 'outline'
  onCredential: (credential: SocialCredential) => void
}

/** Lets Google draw its button into `host`. Resolves to what removes it again. */
export async function mountGoogleSignInButton(host: HTMLElement, options: GoogleOptions): Promise<() => void> {
  const { clientId, width, locale, theme, fetchNonce = requestNonce, onCredential, onNonceError } = options
  await loadScriptOnce(GOOGLE_SCRIPT, () => findGoogle() !== undefined)
  const google = findGoogle()
  if (!google) throw new Error('Google Identity Services is unavailable')
  let isDisposed = false
  const nonces = createNonceManager({
    fetchNonce,
    // Called for a failed renewal. The button goes, since it was drawn for a nonce that is no
    // longer held. A failure of the first fetch comes out of `start` instead.
    onError: (error) => {
      host.replaceChildren()
      onNonceError(error)
    },
    // Google takes the nonce in `initialize`, so each new one means initializing and drawing the
    // button again.
    onNonce: (nonce) => {
      google.initialize({
        client_id: clientId,
        nonce,
        ux_mode: 'popup',
        auto_select: false,
        cancel_on_tap_outside: true,
        use_fedcm_for_prompt: true,
        callback: take,
      })
      host.replaceChildren()
      google.renderButton(host, {
        type: 'standard',
        theme,
        size: 'large',
        text: 'continue_with',
        shape: 'rectangular',
        logo_alignment: 'left',
        width: Math.min(BUTTON_WIDTH.max, Math.max(BUTTON_WIDTH.min, Math.round(width))),
        locale,
      })
    },
  })

  // Google keeps the callback after the button is gone, hence the check for disposal.
  function take({ credential }: { credential?: string }): void {
    if (isDisposed || !credential) return
    // The token's own nonce goes first. If a renewal came while the window was open, the manager
    // already holds a newer one that does not belong to this token.
    const nonce = nonceIn(credential) || nonces.nonce
    if (!nonce) return
    // `rotate` drops the held nonce at once, so it has to be read before this line.
    void nonces.rotate()
    onCredential({ provider: 'google', idToken: credential, nonce })
  }

  const dispose = () => {
    isDisposed = true
    nonces.dispose()
    host.replaceChildren()
  }
  // The caller gets no function for removal if the start fails, so the cleanup happens here before
  // the error is passed on.
  await nonces.start().catch((error: unknown) => {
    dispose()
    throw error
  })
  return dispose
}

/** The service checks the token. Here only the nonce is read, which tells for which button state it was made. */
function nonceIn(idToken: string): string {
  const payload = idToken.split('.')[1] ?? ''
  try {
    const claims = parseJson(atob(payload.replaceAll('-', '+').replaceAll('_', '/')))
    return trimmedText(isRecord(claims) && claims['nonce'])
  } catch {
    return ''
  }
}

interface AppleOptions extends NonceSource {
  clientId: string
  redirectUri: string
}

export interface AppleSignIn {
  signIn(): Promise<SocialCredential>
  retry(): Promise<void>
  dispose(): void
}

export async function createAppleSignIn(options: AppleOptions): Promise<AppleSignIn> {
  const { clientId, redirectUri, fetchNonce = requestNonce, onNonceError } = options
  await loadScriptOnce(APPLE_SCRIPT, () => findApple() !== undefined)
  const apple = findApple()
  if (!apple) throw new Error("Apple's sign-in script is unavailable")
  /** Apple puts this nonce into its token, whatever has been fetched since. */
  let prepared = { nonce: '', state: '' }
  // While Apple's window is open, a renewed nonce is only held and not given to `init`, so
  // `prepared` still describes the token that is to come.
  let isSigningIn = false
  const nonces = createNonceManager({
    fetchNonce,
    onError: onNonceError,
    onNonce: (nonce) => {
      if (!isSigningIn) prepare(nonce)
    },
  })
  // The first nonce calls `prepare` before this resolves, so `prepared` has to be declared above.
  // A caller who gets the handle can sign in at once.
  await nonces.start()

  // Nonce and state are replaced together, and `init` gets the same pair that is remembered here.
  function prepare(nonce: string): void {
    prepared = { nonce, state: crypto.randomUUID() }
    apple!.init({ clientId, scope: 'name email', redirectURI: redirectUri, ...prepared, usePopup: true })
  }

  async function signIn(): Promise<SocialCredential> {
    // The press fails, but it starts a renewal, so a later one can succeed.
    if (!nonces.nonce) {
      void nonces.refresh()
      throw new NonceInvalidError('No nonce is held.')
    }
    // Kept for this attempt, because `prepare` may replace the pair once the window has closed.
    const { nonce, state } = prepared
    let isCancelled = false
    let answer: unknown
    isSigningIn = true
    try {
      // Nothing is awaited before this call. Browsers allow a pop-up only close to the click that
      // asked for it.
      answer = await apple!.signIn()
    } catch (failure) {
      const code = isRecord(failure) ? failure['error'] : undefined
      isCancelled = CANCELLATIONS.has(code)
      if (isCancelled) throw new SignInCancelledError('The user has cancelled.')
      throw new Error(typeof code === 'string' ? `Apple sign-in failed: ${code}` : 'Apple sign-in failed', {
        cause: failure,
      })
    } finally {
      // Has to fall before the nonce from `rotate` arrives, as `onNonce` would otherwise skip the
      // preparation.
      isSigningIn = false
      // A cancelled attempt keeps nonce and state for the next one, unless a newer nonce has come meanwhile.
      if (!isCancelled) void nonces.rotate()
      else if (nonces.nonce && nonces.nonce !== nonce) prepare(nonces.nonce)
    }
    return credentialOf(answer, nonce, state)
  }

  return { signIn, retry: () => nonces.refresh(), dispose: () => nonces.dispose() }
}

/**
 * An answer of an unexpected shape is treated as an empty object and fails at the missing token. A
 * state that differs from the one of this attempt gives no credential either.
 */
function credentialOf(answer: unknown, nonce: string, expectedState: string): SocialCredential {
  const { authorization, user } = isRecord(answer) ? answer : {}
  const { id_token: idToken, code, state } = isRecord(authorization) ? authorization : {}
  if (typeof idToken !== 'string' || !idToken) throw new Error('Apple did not return an identity token')
  if (state !== undefined && state !== expectedState) throw new Error('Apple sign-in state mismatch')
  const name = isRecord(user) && isRecord(user['name']) ? user['name'] : {}
  // Empty parts are filtered out, so a first name alone leaves no space at its end.
  const fullName = [name['firstName'], name['lastName']].map(trimmedText).filter(Boolean).join(' ')
  const authorizationCode = trimmedText(code)
  // Spreading an empty string adds nothing, so a missing code or name leaves its key out instead
  // of sending it empty.
  return {
    provider: 'apple',
    idToken,
    nonce,
    ...(authorizationCode && { authorizationCode }),
    ...(fullName && { fullName }),
  }
}

/**
 * The wrapping tells the section that the nonce failed and not the script, which decides whether a
 * retry is offered. The original error stays in `cause`.
 */
async function requestNonce(): Promise<string> {
  try {
    return await authApi.getLoginNonce()
  } catch (error) {
    throw new NonceFetchError('The service gave no nonce.', { cause: error })
  }
}
