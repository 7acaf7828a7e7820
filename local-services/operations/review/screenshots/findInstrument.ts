import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { isHoldingDaySymbol } from '#packages/core/review/records/HoldingDay.ts'

const MAX_CANDIDATES = 5
/** Of a shorter name, too little is left without one of its characters. */
const MIN_FORGIVING_LENGTH = 4
/** What exchanges put before a name on the day of a payout or a listing. It pushes the last characters out. */
const DAY_MARK = /^(?:XD|XR|DR)/

/** An instrument as far as a screenshot can name it. */
export type Listed = Pick<Instrument, 'displaySymbol' | 'names'>

/** What a row of a screenshot says of its instrument. */
export interface ShownInstrument {
  name: string
  code: string
}

export type Finding =
  /** `isSure` is false for a name with a misread character that fits no other. */
  | { instrument: Listed; isSure: boolean }
  /** None of these, or one of them, as the user says. */
  | { candidates: readonly Listed[] }

/** The mainland's stocks and funds, which are what a holding day has. */
export function listedOn(catalogue: Catalogue): readonly Instrument[] {
  return catalogue.instruments.filter(
    ({ type, displaySymbol }) => (type === 'stock' || type === 'etf') && isHoldingDaySymbol(displaySymbol),
  )
}

/** What else a broker's list may hold: the shares of Hong Kong and the United States. */
export function foreignOn(catalogue: Catalogue): readonly Instrument[] {
  return catalogue.instruments.filter(({ type, market }) => type === 'stock' && ['HK', 'US'].includes(market))
}

/** Whether a row that fits nothing of the mainland is a share of Hong Kong or the United States. */
export function isForeignShare(foreign: readonly Listed[], { name, code }: ShownInstrument): boolean {
  if (isHongKongCode(code)) return true
  const text = simplify(name)
  const words = name.split(' ')
  return foreign.some((own) => namesOf(own).includes(text) || words.includes(codeOf(own.displaySymbol)))
}

/** No figure begins with a zero and has no decimals. */
export function isHongKongCode(text: string): boolean {
  return /^0\d{4}$/.test(text)
}

/** Name and code speak for one another. Where they don't, nothing is decided. */
export function findInstrument(instruments: readonly Listed[], { name, code }: ShownInstrument): Finding {
  const text = simplify(name)
  const coded = code ? instruments.filter(({ displaySymbol }) => codeOf(displaySymbol) === code) : []
  const named = text ? instruments.filter((instrument) => namesOf(instrument).includes(text)) : []
  const alike = named.length > 0 ? named : instruments.filter((instrument) => isAlike(instrument, text))
  const both = coded.filter((instrument) => alike.includes(instrument))
  if (both[0]) return { instrument: both[0], isSure: true }
  if (!text && coded.length === 1) return { instrument: coded[0]!, isSure: true }
  const possible = [...alike, ...coded]
  if (coded.length === 0 && possible.length === 1) return { instrument: possible[0]!, isSure: named.length === 1 }
  const misread =
    possible.length === 0 && code ? instruments.filter((own) => differsOnce(codeOf(own.displaySymbol), code)) : []
  return { candidates: [...possible, ...misread].slice(0, MAX_CANDIDATES) }
}

function isAlike(instrument: Listed, text: string): boolean {
  const marked = text.replace(DAY_MARK, '')
  return namesOf(instrument).some((name) => {
    if (marked !== text && marked.length > 1 && name.startsWith(marked)) return true
    return name.length >= MIN_FORGIVING_LENGTH && differsOnce(name, text)
  })
}

function namesOf({ names }: Listed): string[] {
  return [simplify(names.zh), simplify(names.en)]
}

function codeOf(displaySymbol: string): string {
  return displaySymbol.split('.')[0]!
}

function simplify(name: string): string {
  return name
    .normalize('NFKC')
    .toUpperCase()
    .replaceAll(/[^\p{L}\d]/gu, '')
}

/** Whether one character was read as another, was missed, or was added. */
function differsOnce(a: string, b: string): boolean {
  if (Math.abs(a.length - b.length) > 1) return false
  let start = 0
  while (start < a.length && a[start] === b[start]) start++
  const restA = a.slice(start)
  const restB = b.slice(start)
  return restA.slice(1) === restB.slice(1) || restA.slice(1) === restB || restA === restB.slice(1)
}
