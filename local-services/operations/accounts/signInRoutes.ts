// The ways into an account: registration, password and code, and the proofs that they ask for.
import { callerOf } from '#local-services/http/callerOf.ts'
import { readChoice, readText, type Body } from '#local-services/http/readRequest.ts'
import type { Api, Call } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { CODE_PURPOSES, type SessionReply, type SliderChallenge } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { createUser } from './createUser.ts'
import { signIn } from './credentials.ts'
import { hashPassword, isPasswordOf } from './passwords.ts'
import { readContact, readLegalConsents, readNewPassword, readPassword, readUsername } from './readAccountFields.ts'
import type { Contact, User } from './Users.ts'
import { codeTargetOf, readCodeAnswer } from './verificationCodes.ts'

/** Long enough to fill in the whole registration form beside the slider. */
const CAPTCHA_LIFETIME_MS = 30 * MINUTE_MS

export function addSignInRoutes(api: Api, operations: Operations): void {
  const { secrets, users } = operations
  api.open('POST', ROUTES.registerByPhone, (call) => register(operations, call, 'phone'))
  api.open('POST', ROUTES.registerByEmail, (call) => register(operations, call, 'email'))
  api.open('POST', ROUTES.login, (call) => signInWithPassword(operations, call))
  api.open('POST', ROUTES.loginWithCode, (call) => signInWithCode(operations, call))
  api.open('POST', ROUTES.sendCode, (call) => sendCode(operations, call))
  api.open('POST', ROUTES.verifyCode, (call) => {
    const purpose = readChoice('purpose', call.body['purpose'], CODE_PURPOSES)
    secrets.checkCode(readCodeAnswer(operations, call, readContact(call.body, 'target'), purpose))
  })
  api.open('GET', ROUTES.captcha, (): SliderChallenge => ({
    captchaId: secrets.issueToken('captcha', CAPTCHA_LIFETIME_MS),
  }))
  api.open('GET', ROUTES.checkUsername, ({ query }) => ({ available: !users.find(readUsername(query['username'])) }))
}

async function register(operations: Operations, call: Call, kind: Contact['kind']): Promise<SessionReply> {
  const { database, secrets, sessions } = operations
  const { body, context } = call
  const contact = readContact(body, kind, kind)
  const answer = readCodeAnswer(operations, call, contact, 'register')
  const username = readUsername(body['username'])
  const password = readNewPassword(body, 'password')
  if (body['confirmPassword'] !== password) throw new Failure('PASSWORD_MISMATCH')
  const consents = readLegalConsents(body)
  takeCaptcha(operations, body)
  // The code comes before the question whether the contact is taken, so that only its owner learns the answer.
  secrets.checkCode(answer)
  const passwordHash = await hashPassword(password, { name: username, isKnown: true, hangUp: callerOf(context).hangUp })
  return database.transaction(() => {
    secrets.useCode(answer)
    return signIn(context, sessions, createUser(operations, { username, contact, passwordHash }, consents))
  })
}

async function signInWithPassword(operations: Operations, call: Call): Promise<SessionReply> {
  if (call.body['captchaId'] !== undefined) takeCaptcha(operations, call.body)
  const prove = await provePassword(operations, call)
  return operations.database.transaction(() => signIn(call.context, operations.sessions, prove()))
}

/**
 * Takes an account with its password or a code, as the sign-in does. The returned function belongs into the caller's
 * transaction, and gives the account's owner.
 */
export async function proveAccount(operations: Operations, call: Call): Promise<() => User> {
  const { body } = call
  if (body['code'] === undefined) return provePassword(operations, call)
  const { secrets, users } = operations
  const contact = readContact(body, 'account')
  const answer = readCodeAnswer(operations, call, contact, 'login')
  secrets.checkCode(answer)
  return () => {
    const user = users.find(contact.address)
    if (!user) throw new Failure('ACCOUNT_NOT_FOUND')
    secrets.useCode(answer)
    return user
  }
}

async function provePassword({ secrets, sessions, users }: Operations, { body, context }: Call): Promise<() => User> {
  const account = normalizeAccount(readText('account', body['account']))
  const password = readPassword(body, 'password')
  const found = users.find(account)
  const counted = sessions.browsers.countedAs(found?.id ?? account, { context, userId: found?.id })
  // Writing down hundreds of attempts when they arrive would hold up everybody who signs in meanwhile.
  const admit = () => secrets.countAttempt('passwordAttempts', counted)
  const isKnown = found !== undefined && normalizeAccount(found.username) === account
  const asker = { name: account, isKnown, admit, hangUp: callerOf(context).hangUp }
  const isRight = await isPasswordOf(password, found?.passwordHash, asker)
  if (!found || !isRight) throw new Failure('INVALID_CREDENTIALS')
  return () => {
    const user = users.get(found.id)
    // The password may have been replaced while the old one was being hashed.
    if (user.passwordHash !== found.passwordHash) throw new Failure('INVALID_CREDENTIALS')
    secrets.forgetAttempts('passwordAttempts', counted)
    return user
  }
}

/** An unknown contact becomes an account once the request carries the legal consents. Until then its code stays good. */
function signInWithCode(operations: Operations, call: Call): SessionReply {
  const { database, secrets, sessions, users } = operations
  const { body, context } = call
  const contact = readContact(body, 'account')
  const answer = readCodeAnswer(operations, call, contact, 'login')
  if (body['captchaId'] !== undefined) takeCaptcha(operations, body)
  secrets.checkCode(answer)
  return database.transaction(() => {
    const user =
      users.find(contact.address) ?? createUser(operations, { contact, passwordHash: null }, readLegalConsents(body))
    secrets.useCode(answer)
    return signIn(context, sessions, user)
  })
}

/** The reply can't tell a stranger whether the target has an account. */
function sendCode(operations: Operations, call: Call): void {
  const { database, secrets, deliver } = operations
  const contact = readContact(call.body, 'target')
  const purpose = readChoice('purpose', call.body['purpose'], CODE_PURPOSES)
  const askedBy = codeTargetOf(operations, call, contact)
  const code = database.transaction(() => {
    secrets.countAttempt('codesSent', askedBy)
    return secrets.issueCode(askedBy, purpose)
  })
  deliver({ target: contact.address, purpose, code })
}

/** The slider always reports its maximum, so its position proves nothing. A challenge is good for one attempt. */
function takeCaptcha({ secrets }: Operations, { captchaId }: Body): void {
  if (typeof captchaId !== 'string' || !secrets.takeToken('captcha', captchaId)) throw new Failure('CAPTCHA_REQUIRED')
}
