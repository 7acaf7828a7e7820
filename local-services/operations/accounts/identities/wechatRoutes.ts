// Signing in with WeChat: the round trip of a browser, and whose account its identity comes to belong to.
import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import { readText, type Query } from '#local-services/http/readRequest.ts'
import { authenticate, signIn } from '#local-services/operations/accounts/credentials.ts'
import { createUser } from '#local-services/operations/accounts/createUser.ts'
import { proveAccount } from '#local-services/operations/accounts/signInRoutes.ts'
import type { User } from '#local-services/operations/accounts/Users.ts'
import type { Api, Call, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import { randomToken } from '#local-services/operations/storage/SigningKey.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { LEGAL_CONSENT_VERSIONS, type SessionReply } from '#packages/core/wire/accounts.ts'
import {
  isDesktopHandoffReturn,
  isWechatPlaceholderEmail,
  WECHAT_PLACEHOLDER_EMAIL_SUFFIX,
} from '#packages/core/wire/identities.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_HEADERS, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { moveAccount } from './moveAccount.ts'
import type { TestWechat, WechatIdentity } from './TestWechat.ts'

const ROOT = OPERATIONS_ROUTES.wechat
const OFFICIAL_ROOT = `${ROOT}/official`
/**
 * Limits three things separately: the browser's cookie, the round trip, and the time a taken
 * identity waits to be bound.
 */
const LIFETIME_MS = 10 * MINUTE_MS
const MAX_RETURN_PATH_LENGTH = 128

/** Tells the browser that begins a round trip from every other one. */
const BROWSER_COOKIE = 'kestrune_sign_in_browser'
const ROUND = 'wechatRound'
/**
 * Anybody can begin a sign-in without an account, and many never finish. The cap keeps these
 * rounds from piling up, at the price that a burst of new ones can push out a round still under
 * way.
 */
const KEPT_ROUNDS = 1000
/**
 * Where takeIdentity leaves the identity for bindTaken, among the user's own documents. The key is
 * fixed, so there is one place per user.
 */
const TAKEN_IDENTITY = ['wechatLink', 'taken'] as const
/** The user doesn't want to be asked again which account is theirs. */
const DISMISSED = ['account', 'wechatPromptDismissed'] as const

/**
 * What the service remembers between begin and takeRound, stored under the random state that
 * travels through WeChat.
 */
interface Round {
  browser: string
  returnPath: string
  /** The user who links WeChat to their account. Absent in a sign-in. */
  linkedBy?: string
}

/**
 * The two flags are either true or absent, never false.
 */
type WechatReply = SessionReply & { state: string; registered?: true; wechatPending?: true }

export function addWechatRoutes(api: Api, operations: Operations): void {
  const { documentsOf, wechat } = operations
  // Without WeChat, the same paths are still registered, so that a caller learns that it is
  // unavailable and doesn't merely find no route.
  if (!wechat) {
    for (const method of ['GET', 'POST'] as const) {
      for (const path of [`${ROOT}/*`, OPERATIONS_ROUTES.wechatCallback, `${OPERATIONS_ROUTES.wechatOfficial}/*`]) {
        api.open(method, path, () => {
          throw new Failure('WECHAT_UNAVAILABLE')
        })
      }
    }
    return
  }
  // Both flows share their handlers. Only begin has to know which one it is, for the address to
  // which it sends the browser.
  for (const isOfficial of [false, true]) {
    const root = isOfficial ? OFFICIAL_ROOT : ROOT
    const callback = isOfficial ? `${OFFICIAL_ROOT}/callback` : OPERATIONS_ROUTES.wechatCallback
    api.open('GET', `${root}/authorize`, (call) => begin(operations, wechat, call, isOfficial))
    api.open('GET', callback, (call) => finishSignIn(operations, wechat, call))
    api.signedIn('GET', `${root}/link/callback`, (call) => takeIdentity(operations, wechat, call))
  }
  api.signedIn('POST', `${ROOT}/link`, (call) => bindTaken(operations, call))
  // Proving the other account has to wait, so claim does that first and returns the function that
  // makes the changes.
  api.signedInWithWait('POST', `${ROOT}/claim-existing`, (call) => claim(operations, call))
  api.signedIn('POST', `${ROOT}/dismiss`, ({ session }) => {
    documentsOf(session.userId).put(...DISMISSED, true)
  })
}

function begin(operations: Operations, wechat: TestWechat, { query, context }: Call, isOfficial: boolean) {
  const isLink = query['intent'] === 'link'
  // A sign-in may end in a new account, and createPlaceholder then records the current consents
  // without asking again. This check is what makes that record true. Linking opens no account and
  // needs none.
  if (!isLink) requireConsents(query)
  // The route is open to everyone, since a sign-in has no session yet. Linking therefore has to
  // authenticate by itself.
  const linkedBy = isLink ? authenticate(context, operations.sessions).userId : undefined
  // A cookie that is already there keeps its value. A fresh one would cut off a round that the
  // same browser has begun in another tab.
  const browser = getCookie(context, BROWSER_COOKIE) ?? randomToken()
  // Cookies count in seconds: ten minutes make 600.
  const maxAge = LIFETIME_MS / 1000
  // Set again at each start, which renews its time. Strict keeps the browser from sending it with
  // requests that come from another site, so such a request can't finish a round.
  setCookie(context, BROWSER_COOKIE, browser, { path: OPERATIONS_API_ROOT, httpOnly: true, sameSite: 'Strict', maxAge })
  // The client's state is where its page wants to return to. It stays in the stored round and
  // comes back as the state of the reply, while WeChat sees only the random one made below.
  const returnPath = readText('state', query['state'], MAX_RETURN_PATH_LENGTH)
  const state = randomToken()
  const docs = operations.documentsOf(SERVICE_OWNER)
  operations.database.transaction(() => {
    docs.put<Round>(ROUND, state, { browser, returnPath, linkedBy })
    docs.keepNewest(ROUND, KEPT_ROUNDS)
  })
  return { url: wechat.addressFor({ origin: new URL(context.req.url).origin, state, isOfficial }) }
}

/**
 * All three versions must match the current ones exactly. A single outdated or absent one refuses
 * the start.
 */
function requireConsents(query: Query): void {
  const isGiven =
    query['termsOfServiceVersion'] === LEGAL_CONSENT_VERSIONS.TERMS_OF_SERVICE &&
    query['privacyPolicyVersion'] === LEGAL_CONSENT_VERSIONS.PRIVACY_POLICY &&
    query['legalDisclaimerVersion'] === LEGAL_CONSENT_VERSIONS.LEGAL_DISCLAIMER
  if (!isGiven) throw new Failure('LEGAL_CONSENT_REQUIRED')
}

/** A request without a client type comes from the desktop's sign-in window, which needs a cookie. */
function finishSignIn(operations: Operations, wechat: TestWechat, call: Call): WechatReply {
  const { database, documentsOf, identities, sessions, users } = operations
  const mode = call.context.req.header(OPERATIONS_HEADERS.clientType) === undefined ? 'cookie' : undefined
  return database.transaction(() => {
    const { identity, round } = takeRound(operations, wechat, call)
    // A round begun for linking must not sign anybody in or open a second account for the
    // identity.
    if (round.linkedBy) throw new Failure('SIGN_IN_OUT_OF_DATE')
    const ownerId = identities.ownerOf('wechat', identity.subject)
    // A first sign-in creates its account at once. If the person already has another, claim can
    // later move everything there.
    const user = ownerId ? users.get(ownerId) : createPlaceholder(operations, identity)
    // The desktop's page would begin again without end if its sign-in stayed pending.
    const isPending =
      ownerId !== undefined &&
      isPlaceholder(user) &&
      !documentsOf(user.id).get(...DISMISSED) &&
      !isDesktopHandoffReturn(round.returnPath)
    // The flags exclude each other. A new identity gets registered, while wechatPending needs an
    // owner from an earlier sign-in whose account is still a placeholder.
    return {
      ...signIn(call.context, sessions, user, mode),
      state: round.returnPath,
      ...(!ownerId && { registered: true }),
      ...(isPending && { wechatPending: true }),
    }
  })
}

function createPlaceholder(operations: Operations, { subject, name }: WechatIdentity): User {
  // The random part keeps the addresses apart, and the suffix is how isPlaceholder recognizes the
  // account later.
  const address = `${randomToken().toLowerCase()}${WECHAT_PLACEHOLDER_EMAIL_SUFFIX}`
  const contact = { kind: 'email', address } as const
  const { id } = createUser(operations, { contact, passwordHash: null }, LEGAL_CONSENT_VERSIONS)
  operations.identities.bind('wechat', subject, id)
  // Returns the user as it is after the name is set, since the one from createUser doesn't have
  // it.
  return operations.users.set(id, 'name', name)
}

/**
 * A phone number is enough to make the account a full one, even though the made-up address stays.
 * So bindPhone ends this state too.
 */
function isPlaceholder({ email, phone }: User): boolean {
  return isWechatPlaceholderEmail(email) && !phone
}

/** Uses up the round trip of this browser and WeChat's code. */
function takeRound({ documentsOf, now }: Operations, wechat: TestWechat, { query, context }: Call) {
  const docs = documentsOf(SERVICE_OWNER)
  const state = readText('state', query['state'])
  const round = docs.get<Round>(ROUND, state)
  // An unknown state fails at the first comparison, so the fallback to 0 never decides. A round
  // begun at 12:00:00 is still good at 12:10:00 exactly, and out of date a millisecond later.
  const isOwn = round?.body.browser === browserOf(context) && now() - (round?.at ?? 0) <= LIFETIME_MS
  if (!round || !isOwn) throw new Failure('SIGN_IN_OUT_OF_DATE')
  // WeChat's code is touched only after the round has proved to be this browser's, so a request
  // from elsewhere doesn't spend it.
  const identity = wechat.identityOf(readText('code', query['code']))
  if (!identity) throw new Failure('SIGN_IN_OUT_OF_DATE')
  // Removed only when both halves are right. A second request with the same state then finds no
  // round.
  docs.remove(ROUND, state)
  return { identity, round: round.body }
}

const browserOf = (context: Context) => getCookie(context, BROWSER_COOKIE) ?? ''

/** Only takes WeChat's code. The page then binds the identity with a request that no link from elsewhere can make. */
function takeIdentity(operations: Operations, wechat: TestWechat, call: SignedInCall) {
  return operations.database.transaction(() => {
    const { identity, round } = takeRound(operations, wechat, call)
    // Refuses a sign-in round, which has no linkedBy, and also one that a different user began in
    // this browser before the session changed.
    if (round.linkedBy !== call.session.userId) throw new Failure('SIGN_IN_OUT_OF_DATE')
    call.docs.put(...TAKEN_IDENTITY, identity)
    // Nothing is bound yet. The reply tells the page to go on with the POST that ends in
    // bindTaken.
    return { wechatPending: true, intent: 'link', state: round.returnPath }
  })
}

function bindTaken({ identities, now }: Operations, { docs, session }: SignedInCall): void {
  const taken = docs.get<WechatIdentity>(...TAKEN_IDENTITY)
  // The ten minutes count from when the identity was taken, not from the start of the round.
  if (!taken || now() - taken.at > LIFETIME_MS) throw new Failure('SIGN_IN_OUT_OF_DATE')
  identities.bind('wechat', taken.body.subject, session.userId)
  // Once bound, the identity is gone from here, so a repeated request fails as out of date.
  docs.remove(...TAKEN_IDENTITY)
}

/** The owner of a placeholder account proves that another one is theirs, which then takes everything over. */
async function claim(operations: Operations, call: SignedInCall): Promise<() => SessionReply> {
  const { identities, sessions, users } = operations
  const { context, session } = call
  const prove = await proveAccount(operations, call)
  return () => {
    // Read only now, after the wait for the proof, because the account may have gained a phone
    // number or an address in the meantime and must then not be merged away.
    const placeholder = users.get(session.userId)
    if (!isPlaceholder(placeholder)) throw new Failure('SIGN_IN_OUT_OF_DATE')
    // Runs before anything moves, so a proof that fails by throwing leaves both accounts as they
    // were.
    const existing = prove()
    identities.move('wechat', placeholder.id, existing.id)
    moveAccount(operations, placeholder.id, existing.id)
    // Read afresh, because the user returned by prove dates from before the move. The caller goes
    // on in the existing account with a new session.
    return signIn(context, sessions, users.get(existing.id))
  }
}
