const MIN_LENGTH = 8
const MAX_LENGTH = 128
const STRONG_LENGTH = 12

/** The first rule that fails decides the message. Lengths count code points, so an emoji is one character. */
const RULES = [
  { message: 'stateUi.auth.passwordMinLength', holds: (password: string) => lengthOf(password) >= MIN_LENGTH },
  { message: 'stateUi.auth.passwordMaxLength', holds: (password: string) => lengthOf(password) <= MAX_LENGTH },
  { message: 'stateUi.auth.passwordWhitespace', holds: (password: string) => !/[\s\u0085]/.test(password) },
  { message: 'stateUi.auth.passwordNeedsLetter', holds: (password: string) => /[A-Za-z]/.test(password) },
  { message: 'stateUi.auth.passwordNeedsDigit', holds: (password: string) => /\d/.test(password) },
] as const

type PasswordMessageKey = (typeof RULES)[number]['message']

export type PasswordCheck =
  | { valid: true; message?: undefined; strength: 'medium' | 'strong' }
  | { valid: false; message: PasswordMessageKey; strength: 'weak' }

/** Judges a new password. The page asks before it sends one, and the service asks again. */
export function validatePassword(password: string): PasswordCheck {
  const broken = RULES.find((rule) => !rule.holds(password))
  if (broken) return { valid: false, message: broken.message, strength: 'weak' }
  const isStrong = lengthOf(password) >= STRONG_LENGTH || /[^A-Za-z0-9]/.test(password)
  return { valid: true, strength: isStrong ? 'strong' : 'medium' }
}

function lengthOf(text: string): number {
  return Array.from(text).length
}
