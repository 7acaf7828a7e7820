// How somebody is known among those who train. Page and service judge by the same rules.

export const BOARD_NAME_MIN = 2
export const BOARD_NAME_MAX = 16
export const BIO_MAX = 160

export interface DrillProfile {
  /** By which others know the user. Absent until there is a name. */
  publicId?: string
  boardName?: string
  bio?: string
  /** Whether the user is ranked. */
  joinBoard: boolean
  /** Whether others see the user's trades, and the instruments of them. */
  showTrades: boolean
  showSymbols: boolean
}

export type DrillProfileChanges = Partial<Omit<DrillProfile, 'publicId'>>

export type BoardNameReason = 'length' | 'email_like' | 'phone_like' | 'charset' | 'reserved'

const RESERVED = ['澈屿', 'kestrune', '官方', '客服', '管理员', 'admin', 'system']
/** The letters are written out, since a search without regard to case would let ſ pass for s. */
const ILLEGAL_CHARACTER = /[^\p{Script=Han}a-zA-Z\d_-]/u
const PHONE_LIKE = /\d{7}/

/** Returns why a name can't be taken, or null. */
export function validateBoardName(text: string): BoardNameReason | null {
  const name = text.trim()
  const { length } = Array.from(name)
  if (length < BOARD_NAME_MIN || length > BOARD_NAME_MAX) return 'length'
  if (name.includes('@')) return 'email_like'
  if (PHONE_LIKE.test(name)) return 'phone_like'
  if (ILLEGAL_CHARACTER.test(name)) return 'charset'
  const lower = boardNameKey(name)
  return RESERVED.some((word) => lower.includes(word)) ? 'reserved' : null
}

/** Names that differ only in case, or in how a Chinese character is encoded, are the same name. */
export function boardNameKey(name: string): string {
  return name.normalize('NFKC').trim().toLowerCase()
}

export type BioReason = 'bio_length' | 'bio_contact'

/** A messenger's name, whatever stands between it and the handle, and the handle. */
const HANDLE =
  /(?:微信|威信|薇信|\b(?:wechat|weixin|whatsapp|telegram|kakao|qq|vx|wx|tg)(?![a-z\d]))[\s:=.号號+_-]*(?:id[\s:=.号號+_-]+)?[a-z\d][a-z\d_-]{4,}/
/** What is also an ordinary word needs a colon before the handle, or a digit in it. */
const HANDLE_AFTER_WORD = /\b(?:line|discord|id)(?![a-z\d])[\s.号號+_-]*(?:[:=]\s*|(?=[a-z_-]*\d))[a-z\d][a-z\d_-]{4,}/
const ADDRESS = /@[\p{L}\d-]+\.|https?:|www\.|[a-z\d]\.(?:com|cn|net|org|io|me)\b/iu
/** With blanks or dots between its digits, too. */
const LONG_NUMBER = /\d(?:[\s.·-]*\d){6,}/g
/** A year, or something shorter than a part of a telephone number. */
const LISTED_NUMBER = /^(?:[1-9]\d{0,2}|(?:19|20)\d\d)$/

const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The form in which a bio is stored. */
export function normalizeDrillBio(text: string): string {
  return text
    .normalize('NFC')
    .replaceAll(/[\p{Cc}\p{Bidi_Control}]+/gu, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim()
}

/** As a reader counts: an emoji of several code points is one character. */
export function countBioCharacters(text: string): number {
  return [...graphemes.segment(normalizeDrillBio(text))].length
}

/** Returns why a bio can't be shown to others, or null. */
export function validateDrillBio(text: string): BioReason | null {
  if (countBioCharacters(text) > BIO_MAX) return 'bio_length'
  const plain = withPlainDigits(normalizeDrillBio(text)).toLowerCase()
  const isContact =
    [HANDLE, HANDLE_AFTER_WORD, ADDRESS].some((contact) => contact.test(plain)) || holdsPhoneNumber(plain)
  return isContact ? 'bio_contact' : null
}

/** Numbers that rise from one to the next are a span of years, or the lengths of moving averages. */
function holdsPhoneNumber(text: string): boolean {
  return (text.match(LONG_NUMBER) ?? []).some((found) => {
    const numbers = found.split(/\D+/)
    const isList = numbers.every(
      (number, index) => LISTED_NUMBER.test(number) && (index === 0 || Number(number) > Number(numbers[index - 1])),
    )
    return !isList
  })
}

/** Digits in circles that Unicode doesn't take for forms of the plain ones, each row from 0 to 9. */
const CIRCLED_DIGITS = new Map(
  ['⓿❶❷❸❹❺❻❼❽❾', '🄋➀➁➂➃➄➅➆➇➈', '🄌➊➋➌➍➎➏➐➑➒', '⓪⓵⓶⓷⓸⓹⓺⓻⓼⓽'].flatMap((row) =>
    Array.from(row, (sign, value) => [sign, String(value)] as const),
  ),
)
/** What makes a key of a digit, as in 1️⃣. */
const KEYCAP = /\u{fe0f}?\u{20e3}/gu

/** Circled, raised and foreign digits say the same as plain ones. */
function withPlainDigits(text: string): string {
  const plain = text.normalize('NFKC').replaceAll(KEYCAP, '')
  const uncircled = plain.replaceAll(/\p{No}/gu, (sign) => CIRCLED_DIGITS.get(sign) ?? sign)
  return uncircled.replaceAll(/\p{Nd}/gu, (digit) => {
    // Each script has its digits in one row, from 0 to 9.
    let value = 0
    while (value < 9 && /\p{Nd}/u.test(String.fromCodePoint(digit.codePointAt(0)! - value - 1))) value++
    return String(value)
  })
}
