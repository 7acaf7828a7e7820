// The fields of the account routes, checked and brought into their one spelling.
import { readText, type Body } from '#local-services/http/readRequest.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import {
  isEmailAddress,
  isPhoneNumber,
  isValidUsername,
  normalizeAccount,
} from '#packages/core/accounts/accountFields.ts'
import { validatePassword } from '#packages/core/accounts/validatePassword.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { LEGAL_CONSENT_VERSIONS, type LegalConsents } from '#packages/core/wire/accounts.ts'
import { isWechatPlaceholderEmail } from '#packages/core/wire/identities.ts'
import type { Contact } from './Users.ts'

/** Far above the password rule, so that a password that is merely too long gets the rule's message. */
const MAX_PASSWORD_TEXT_LENGTH = 1024

/** With `wanted`, the other kind of contact is refused too. */
export function readContact(body: Body, field: string, wanted?: Contact['kind']): Contact {
  const address = normalizeAccount(readText(field, body[field]))
  const kind = isPhoneNumber(address) ? 'phone' : isEmailAddress(address) ? 'email' : undefined
  // Nobody receives mail at a placeholder's address, so whoever names one is not its owner.
  if (!kind || kind !== (wanted ?? kind) || isWechatPlaceholderEmail(address)) throw new Failure('CONTACT_INVALID')
  return { kind, address }
}

export function readUsername(value: unknown): string {
  const username = readText('username', value).normalize('NFKC').trim()
  if (!isValidUsername(username)) throw new Failure('USERNAME_INVALID')
  return username
}

export function readPassword(body: Body, field: string): string {
  return readText(field, body[field], MAX_PASSWORD_TEXT_LENGTH)
}

export function readNewPassword(body: Body, field: string): string {
  const password = readPassword(body, field)
  if (!validatePassword(password).valid) throw new Failure('PASSWORD_INVALID')
  return password
}

/** Only consent to the texts that the service shows today counts. */
export function readLegalConsents({ legalConsents }: Body): LegalConsents {
  const isGiven =
    isRecord(legalConsents) &&
    Object.entries(LEGAL_CONSENT_VERSIONS).every(([text, version]) => legalConsents[text] === version)
  if (!isGiven) throw new Failure('LEGAL_CONSENT_REQUIRED')
  return LEGAL_CONSENT_VERSIONS
}
