// What an account's fields may hold. The sign-in form and the service judge by the same rules.

const USERNAME_MIN_LENGTH = 2
const USERNAME_MAX_LENGTH = 20
export const NICKNAME_MAX_LENGTH = 40
export const VERIFICATION_CODE_LENGTH = 6
const EMAIL_MAX_LENGTH = 254

/** A mainland mobile number, or any number with its country code. */
const PHONE = /^(?:1[3-9]\d{9}|\+[1-9]\d{6,14})$/
const EMAIL = /^[^\s@\p{C}]+@(?:[\p{L}\p{N}-]+\.)+[\p{L}\p{N}-]{2,}$/u
const ILLEGAL_USERNAME_CHARACTER = /[^\p{L}\p{N}_-]/u

/** Returns the one spelling under which a phone number, an e-mail address or a user name is looked up. */
export function normalizeAccount(account: string): string {
  const text = account.normalize('NFKC').trim().toLowerCase()
  const phone = text.replaceAll(/[\s-]/g, '').replace(/^\+86(?=1[3-9]\d{9}$)/, '')
  return PHONE.test(phone) ? phone : text
}

export function isPhoneNumber(account: string): boolean {
  return PHONE.test(normalizeAccount(account))
}

export function isEmailAddress(account: string): boolean {
  const address = normalizeAccount(account)
  return address.length <= EMAIL_MAX_LENGTH && EMAIL.test(address)
}

/** Letters of any script, digits, "_" and "-" are legal. */
export function hasIllegalUsernameCharacter(username: string): boolean {
  return ILLEGAL_USERNAME_CHARACTER.test(username)
}

/** A name begins with a letter, so that it can never be taken for somebody else's phone number at sign-in. */
export function isValidUsername(username: string): boolean {
  const { length } = Array.from(username)
  return (
    length >= USERNAME_MIN_LENGTH &&
    length <= USERNAME_MAX_LENGTH &&
    /^\p{L}/u.test(username) &&
    !hasIllegalUsernameCharacter(username)
  )
}

/** A field that uses this has no `maxLength`, which would cut a pasted "123 456" before its blank is removed. */
export function cleanVerificationCode(text: string, length = VERIFICATION_CODE_LENGTH): string {
  return text.normalize('NFKC').replaceAll(/\D/g, '').slice(0, length)
}

export function isVerificationCode(code: string): boolean {
  return code.length === VERIFICATION_CODE_LENGTH && /^\d+$/.test(code)
}
