// Codes prove that somebody owns an address or a number. A browser that has signed in to the contact's account gets
// codes of its own: a stranger who guesses at others, or has new ones sent, neither spends nor replaces them.
import { readText } from '#local-services/http/readRequest.ts'
import type { Call } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { CodePurpose } from '#packages/core/wire/accounts.ts'
import type { CodeAnswer } from './Secrets.ts'
import type { Contact } from './Users.ts'

type Accounts = Pick<Operations, 'sessions' | 'users'>

/** Under which name the codes for a contact are kept and counted. */
export function codeTargetOf({ sessions, users }: Accounts, { context }: Call, { address }: Contact): string {
  return sessions.browsers.countedAs(address, { context, userId: users.find(address)?.id })
}

export function readCodeAnswer(accounts: Accounts, call: Call, contact: Contact, purpose: CodePurpose): CodeAnswer {
  return { target: codeTargetOf(accounts, call, contact), purpose, code: readText('code', call.body['code']).trim() }
}
