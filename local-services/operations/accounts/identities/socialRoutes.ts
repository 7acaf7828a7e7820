// Signing in with a token that Google or Apple has signed for this service.
import { createRemoteJWKSet, errors, jwtVerify, type JWTPayload, type JWTVerifyGetKey } from 'jose'
import { readText } from '#local-services/http/readRequest.ts'
import { createUser } from '#local-services/operations/accounts/createUser.ts'
import { signIn } from '#local-services/operations/accounts/credentials.ts'
import { readLegalConsents } from '#local-services/operations/accounts/readAccountFields.ts'
import type { Contact, User } from '#local-services/operations/accounts/Users.ts'
import type { Api, Call } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { isEmailAddress, normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { LegalConsents, SessionReply } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** The published keys by which each provider's tokens are checked. */
export type IdentityKeys = Record<SocialProvider, JWTVerifyGetKey>

type SocialProvider = 'google' | 'apple'

/**
 * jwtVerify accepts a token whose issuer is any one in the list, and Google's tokens may name
 * theirs with or without the scheme. The Record type makes a new member of SocialProvider fail to
 * compile until it has an entry here and a key source in PUBLISHED_KEYS.
 */
const PROVIDERS: Record<SocialProvider, { issuer: string[]; keys: string }> = {
  google: {
    issuer: ['https://accounts.google.com', 'accounts.google.com'],
    keys: 'https://www.googleapis.com/oauth2/v3/certs',
  },
  apple: { issuer: ['https://appleid.apple.com'], keys: 'https://appleid.apple.com/auth/keys' },
}

/**
 * Has to cover the sign-in at the provider and, for a newcomer, the refusal for missing consent
 * and the repeat with the same nonce.
 */
const NONCE_LIFETIME_MS = 10 * MINUTE_MS
const MAX_TOKEN_LENGTH = 8192

const log = createLogger('SocialSignIn')

/** Reads a provider's keys with the first token, and keeps them. */
export const PUBLISHED_KEYS: IdentityKeys = {
  google: createRemoteJWKSet(new URL(PROVIDERS.google.keys)),
  apple: createRemoteJWKSet(new URL(PROVIDERS.apple.keys)),
}

export function addSocialRoutes(api: Api, operations: Operations): void {
  api.open('POST', ROUTES.loginNonce, () => {
    // One configured provider is enough. The nonce isn't tied to either, so signInWithToken still
    // checks the provider it is asked for.
    const { google, apple } = operations.signInMethods
    if (!google && !apple) throw new Failure('SOCIAL_LOGIN_UNAVAILABLE')
    return { nonce: operations.secrets.issueToken('loginNonce', NONCE_LIFETIME_MS) }
  })
  api.open('POST', `${ROUTES.login}/google`, (call) => signInWithToken(operations, 'google', call))
  api.open('POST', `${ROUTES.login}/apple`, (call) => signInWithToken(operations, 'apple', call))
}

/** A newcomer is asked for consent first. Until then, token and nonce stay good for the repeat. */
async function signInWithToken(operations: Operations, provider: SocialProvider, call: Call): Promise<SessionReply> {
  const { database, identities, secrets, sessions, users } = operations
  const { body, context } = call
  // The client ID becomes the audience that the token must name, so a token that the provider
  // signed for another application is refused.
  const audience = operations.signInMethods[provider]?.clientId
  if (!audience) throw new Failure('SOCIAL_LOGIN_UNAVAILABLE')
  const nonce = readText('nonce', body['nonce'])
  // Awaited ahead of the transaction, because the check may have to fetch keys over the network,
  // while the transaction's callback is synchronous.
  const claims = await verify(operations, provider, readText('idToken', body['idToken'], MAX_TOKEN_LENGTH), audience)
  const subject = claims.sub
  // This only compares the token with the request. Whether the service issued that nonce, and
  // whether it is still unused, shows at takeToken below.
  if (!subject || claims['nonce'] !== nonce) throw new Failure('SOCIAL_TOKEN_INVALID')
  return database.transaction(() => {
    const ownerId = identities.ownerOf(provider, subject)
    // Consents are read only when nobody owns the identity. If they are missing, the throw comes
    // before takeToken is reached, which is what keeps the nonce for the repeat.
    const user = ownerId ? users.get(ownerId) : openAccount(operations, claims, readLegalConsents(body))
    // Comes after the account is opened, so a failure here relies on the transaction to undo that
    // account.
    if (!secrets.takeToken('loginNonce', nonce)) throw new Failure('SOCIAL_TOKEN_INVALID')
    identities.bind(provider, subject, user.id)
    return signIn(context, sessions, user)
  })
}

async function verify(
  { identityKeys, now }: Operations,
  provider: SocialProvider,
  token: string,
  audience: string,
): Promise<JWTPayload> {
  const { issuer } = PROVIDERS[provider]
  try {
    // Expiry is measured by the clock of the operations, not by the system's, so both have to
    // agree with the times in the token.
    const options = { issuer, audience, algorithms: ['RS256', 'ES256'], currentDate: new Date(now()) }
    // jose checks an expiry only if the token has one. Requiring exp refuses a token that would
    // otherwise hold for ever.
    return (await jwtVerify(token, identityKeys[provider], { ...options, requiredClaims: ['exp', 'sub'] })).payload
  } catch (error) {
    // A bad signature, a wrong audience or an unknown key counts against the token. A timeout,
    // jose's generic error (such as a key server that doesn't answer with 200) and errors from
    // outside jose, such as a failed connection, count against the keys, and the user may try
    // again with the same token.
    const isTokensFault =
      error instanceof errors.JOSEError && !(error instanceof errors.JWKSTimeout) && error.code !== 'ERR_JOSE_GENERIC'
    if (isTokensFault) throw new Failure('SOCIAL_TOKEN_INVALID')
    log.warn(`The keys of ${provider} could not be read`, error)
    throw new Failure('SOCIAL_KEYS_UNAVAILABLE')
  }
}

/** An address never leads into the account that has it. It is only taken over where it is proved and free. */
function openAccount(operations: Operations, claims: JWTPayload, consents: LegalConsents): User {
  const address = normalizeAccount(typeof claims['email'] === 'string' ? claims['email'] : '')
  // Apple writes its truth values as texts.
  const isProved = [true, 'true'].includes(claims['email_verified'] as boolean | string)
  // The account is looked up only for a proved, well-formed address. With email_verified 'true'
  // and an address that another account has, isFree is false, and the new account starts without a
  // contact, reachable through the bound identity.
  const isFree = isProved && isEmailAddress(address) && !operations.users.find(address)
  const contact: Contact | undefined = isFree ? { kind: 'email', address } : undefined
  return createUser(operations, { contact, passwordHash: null }, consents)
}
