// What a user reads and changes of their own account.
import type { Context } from 'hono'
import { callerOf } from '#local-services/http/callerOf.ts'
import { readText, type Body } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, Call, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { NICKNAME_MAX_LENGTH, normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import type { SessionReply, SignedInUser } from '#packages/core/wire/accounts.ts'
import type { DistributorCentreInfo } from '#packages/core/wire/distributor.ts'
import { ownEmailOf } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { reissueTokens } from './credentials.ts'
import { exportAccount } from './exportAccount.ts'
import { hashPassword, isPasswordOf } from './passwords.ts'
import { readContact, readNewPassword, readPassword } from './readAccountFields.ts'
import type { Session } from './Sessions.ts'
import { toServiceUser, type User } from './Users.ts'
import { readCodeAnswer } from './verificationCodes.ts'

/**
 * The routes with a wait do their checks and slow hashing first and return a function that makes
 * the changes. resetPassword is an open route without that second step, so it runs its own
 * transaction.
 */
export function addProfileRoutes(api: Api, operations: Operations): void {
  const { users } = operations
  api.signedIn('GET', ROUTES.me, ({ session }) => toSignedInUser(users.get(session.userId), session))
  api.signedIn('PATCH', ROUTES.me, ({ session, body }) =>
    toSignedInUser(users.set(session.userId, 'name', readNickname(body)), session),
  )
  // The centre always reports itself as disabled, and the next line refuses everything below its
  // path.
  api.signedIn('GET', ROUTES.distributor, (): DistributorCentreInfo => ({ status: 'disabled' }))
  api.refuseBelow(ROUTES.distributor, 'DISTRIBUTOR_DISABLED')
  api.signedIn('POST', ROUTES.dataExport, (call) => exportAccount(operations, call))
  api.signedInWithWait('POST', ROUTES.bindPhone, (call) => bindPhone(operations, call))
  api.signedInWithWait('PUT', ROUTES.password, (call) => changePassword(operations, call))
  api.open('POST', ROUTES.resetPassword, (call) => resetPassword(operations, call))
}

function toSignedInUser(user: User, session: Session): SignedInUser {
  return { ...toServiceUser(user), sessionIdentity: session.id }
}

function readNickname(body: Body): string {
  const name = readText('name', body['name']).trim()
  // Array.from counts code points, so a simple emoji is one character where length would say two.
  // Spaces alone are trimmed to nothing and refused, as is a tab or line break inside the name.
  if (name && Array.from(name).length <= NICKNAME_MAX_LENGTH && !/\p{Cc}/u.test(name)) return name
  throw new InvalidField('name', `must have 1 to ${NICKNAME_MAX_LENGTH} printable characters`)
}

function bindPhone(operations: Operations, call: SignedInCall): () => SessionReply {
  const { secrets, sessions, users } = operations
  const { body, session } = call
  const contact = readContact(body, 'phone', 'phone')
  const answer = readCodeAnswer(operations, call, contact, 'register')
  // Checks the code without using it up. That happens in the returned function, together with the
  // change it pays for.
  secrets.checkCode(answer)
  return () => {
    const holder = users.find(contact.address)
    // The user's own number passes, so binding it again is no error. The check precedes useCode,
    // so a number that belongs to somebody else is refused before the code is spent.
    if (holder && holder.id !== session.userId) throw new Failure('PHONE_ALREADY_BOUND')
    secrets.useCode(answer)
    const user = users.set(session.userId, 'phone', contact.address)
    // The session goes on with new tokens, so the client has to replace the ones it holds.
    return { ...reissueTokens(sessions, session), user: toServiceUser(user) }
  }
}

async function changePassword(operations: Operations, { body, session, context }: SignedInCall): Promise<() => void> {
  const { secrets, sessions, users } = operations
  const { userId } = session
  const user = users.get(userId)
  const { username, passwordHash: oldHash } = user
  // The first password is set with a code, which needs a way to its owner.
  if (oldHash === null) throw new Failure(user.phone || ownEmailOf(user) ? 'PASSWORD_NOT_SET' : 'PASSWORD_NEEDS_PHONE')
  // Both hashes below wait under this one name, and passwords.ts runs hashes for one name one
  // after the other. The signed-in user counts as known and isn't held up by a flood of invented
  // names.
  const asker = { name: normalizeAccount(username), isKnown: true, hangUp: callerOf(context).hangUp }
  const currentPassword = readPassword(body, 'currentPassword')
  const newPassword = readNewPassword(body, 'newPassword')
  // Counted before the slow hash, not after its outcome, so that many guesses sent at once can't
  // all slip in before the first is counted. The fields are read earlier, so a malformed request
  // costs no attempt.
  secrets.countAttempt('passwordAttempts', sessions.browsers.countedAs(userId, { context, userId }))
  const isRight = await isPasswordOf(currentPassword, oldHash, asker)
  if (!isRight) throw new Failure('CURRENT_PASSWORD_WRONG')
  // Only a right password leads to this second hash, so a wrong guess costs one hash and not two.
  const passwordHash = await hashPassword(newPassword, asker)
  // Nothing is written until this function runs. The session that makes the change is spared, so
  // the user stays signed in here.
  return () => replacePassword(operations, context, { userId, passwordHash, sparedSessionId: session.id })
}

async function resetPassword(operations: Operations, call: Call): Promise<void> {
  const { database, secrets, users } = operations
  const { body, context } = call
  const contact = readContact(body, 'account')
  const answer = readCodeAnswer(operations, call, contact, 'reset_password')
  const newPassword = readNewPassword(body, 'newPassword')
  // A wrong code is refused before the costly hash. The code is used only in the transaction,
  // since another request may have spent it during the wait.
  secrets.checkCode(answer)
  const asker = { name: contact.address, isKnown: true, hangUp: callerOf(context).hangUp }
  const passwordHash = await hashPassword(newPassword, asker)
  database.transaction(() => {
    secrets.useCode(answer)
    const user = users.find(contact.address)
    // Whoever gets this answer has already shown a right code for the address, so it doesn't tell
    // strangers which accounts exist.
    if (!user) throw new Failure('ACCOUNT_NOT_FOUND')
    // No session is spared here, because the request comes without one. The user has to sign in
    // with the new password.
    replacePassword(operations, context, { userId: user.id, passwordHash })
  })
}

/** Whoever knew the old password loses every way in: their sessions, and links that would sign them in again. */
function replacePassword(
  { secrets, sessions, users }: Operations,
  context: Context,
  { userId, passwordHash, sparedSessionId }: { userId: string; passwordHash: string; sparedSessionId?: string },
): void {
  users.set(userId, 'passwordHash', passwordHash)
  // Without a spared session, this ends every session of the user.
  sessions.endAllOf(userId, 'PASSWORD_CHANGED', sparedSessionId)
  secrets.revokeTokensOf(userId)
  secrets.forgetAttempts('passwordAttempts', userId)
  // changePassword counts its attempts under this second key, which depends on the browser. Both
  // counts are cleared, so wrong guesses at the old password don't hold back whoever has the new
  // one.
  secrets.forgetAttempts('passwordAttempts', sessions.browsers.countedAs(userId, { context, userId }))
}
