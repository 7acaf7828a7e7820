import { randomBytes } from 'node:crypto'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { LegalConsents } from '#packages/core/wire/accounts.ts'
import type { NewUser, User } from './Users.ts'

/** Every account begins with the legal texts that its owner has agreed to. Without a user name it gets an invented one. */
export function createUser(
  { users, documentsOf }: Pick<Operations, 'users' | 'documentsOf'>,
  { username = inventUsername(), ...newUser }: Omit<NewUser, 'username'> & { username?: string },
  consents: LegalConsents,
): User {
  const user = users.create({ username, ...newUser })
  documentsOf(user.id).put('account', 'legalConsents', consents)
  return user
}

/** Others may see a user name, so it is not made from the phone number or the address. */
function inventUsername(): string {
  return `user_${randomBytes(5).toString('hex')}`
}
