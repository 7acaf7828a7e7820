import { randomInt } from 'node:crypto'
import type { Operations } from '#local-services/operations/Operations.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { HANDOFF_FRAGMENT_KEY } from '#packages/core/wire/accounts.ts'
import { hashPassword } from './passwords.ts'

const USERNAME = 'owner'
/** The ending ".example" is reserved, so the address can never be a stranger's. */
const EMAIL = 'owner@kestrune.example'
const LINK_LIFETIME_MINUTES = 15
const PASSWORD_LENGTH = 16
/** The alphabet leaves out characters that are easily confused. */
const PASSWORD_ALPHABET = 'abcdefghijkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789'

const RESET_HINT = `A lost password of "${USERNAME}" is reset with the address ${EMAIL}; codes appear here.`

/**
 * Creates the first account when the service has none, and returns the lines that tell the person at the terminal how
 * to sign in. The password exists nowhere else, so call it only when the services run and the lines will be printed.
 */
export async function offerFirstAccount(operations: Operations, pageOrigin: string): Promise<string[]> {
  const { database, dataFolder, secrets, users } = operations
  if (!users.isEmpty) return users.find(EMAIL)?.username === USERNAME ? [RESET_HINT] : []
  const password = inventPassword()
  const passwordHash = await hashPassword(password, { name: USERNAME, isKnown: true })
  const token = database.transaction(() => {
    const { id } = users.create({ username: USERNAME, contact: { kind: 'email', address: EMAIL }, passwordHash })
    return secrets.issueToken('handoff', LINK_LIFETIME_MINUTES * MINUTE_MS, id)
  })
  return [
    '',
    'Your account is ready. Its password is shown only this once.',
    `  User name: ${USERNAME}`,
    `  Password:  ${password}`,
    `This address signs you in, once and within ${LINK_LIFETIME_MINUTES} minutes:`,
    `  ${pageOrigin}/#${HANDOFF_FRAGMENT_KEY}=${token}`,
    `Everything is stored in ${dataFolder}.`,
    RESET_HINT,
  ]
}

function inventPassword(): string {
  const draw = () => PASSWORD_ALPHABET[randomInt(PASSWORD_ALPHABET.length)]
  const password = Array.from({ length: PASSWORD_LENGTH }, draw).join('')
  return validatePassword(password).valid ? password : inventPassword()
}
