/** Its authority has no "@", because an address that names a user can pretend to lead elsewhere. */
const WEB_ADDRESS = /^https?:\/\/[^/?#@]+(?:[/?#]|$)/i
// eslint-disable-next-line no-control-regex -- control characters are what it looks for
const UNSAFE_CHARACTER = /[\\\s\u0000-\u001f\u007f]/

/** The normalised form of a web address that an answer may link to, or nothing where it is not safe to follow. */
export function sanitizeAnswerLink(address: string): string | undefined {
  if (!WEB_ADDRESS.test(address) || UNSAFE_CHARACTER.test(address) || !URL.canParse(address)) return undefined
  return new URL(address).href
}
