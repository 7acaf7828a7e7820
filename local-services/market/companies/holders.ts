import { inventName } from '#local-services/market/catalogue/companies.ts'
import type { Instrument, Names } from '#local-services/market/catalogue/Instrument.ts'
import { hashText, mix, uniform, wave } from '#local-services/market/random.ts'
import type { Books } from './Books.ts'
import { lastDayOfQuarter } from './Quarter.ts'

/** What one of the ten largest holders had at the end of a quarter. */
export interface Holding {
  name: Names
  type: string
  shares: number
  /** Those of them that may be traded. */
  floating: number
  /** The part of the change since the quarter before that was bought, or sold when negative. */
  traded: number
}

/** How the ten share what large holders keep of the float. */
const PARTS = [0.54, 0.13, 0.08, 0.06, 0.05, 0.04, 0.03, 0.03, 0.02, 0.02]
/** What large holders keep beside the ten. */
const OTHERS = 0.05
/** How far a holder's part may lie from its usual one. Each finds a new part once a year, and never all at once. */
const TRADED = { swing: 0.05, quarters: 4 }
/** What a small holder has of a share that costs little. A dear one has fewer holders. */
const SMALL_HOLDING = { value: 180_000, dearPrice: 60, swing: 0.15, span: 7 }

const KINDS = {
  group: { trade: { zh: '控股集团', en: 'Holding Group' }, type: '一般企业' },
  partners: { trade: { zh: '投资合伙企业', en: 'Partners' }, type: '有限合伙' },
  fund: { trade: { zh: '成长混合基金', en: 'Growth Fund' }, type: '证券投资基金' },
  insurer: { trade: { zh: '人寿传统产品', en: 'Life Insurance' }, type: '保险产品' },
}
const HOLDERS = (
  ['group', 'partners', 'partners', 'fund', 'insurer', 'fund', 'fund', 'insurer', 'fund', 'fund'] as const
).map((kind) => KINDS[kind])

const SYLLABLE_PAIRS = 667

/** To which of the ten the locked shares belong, in the order of the books' unlocks. */
export function ownerOfUnlock(index: number): number {
  return index === 0 ? 2 : index === 1 ? 0 : 1
}

/** The name of one of the ten, which it always keeps. */
export function holderName({ displaySymbol }: Instrument, index: number): Names {
  const number = Math.floor(SYLLABLE_PAIRS * uniform(hashText(`${displaySymbol} holders`), index + 10))
  return inventName(number, HOLDERS[index]!)
}

/** In the holders' own order, which is not that of their holdings. */
export function holdingsAt(books: Books, number: number): Holding[] {
  const { company, unlocks } = books
  const key = hashText(`${company.displaySymbol} holders`)
  const day = lastDayOfQuarter(number)
  const { total, float, free } = books.sharesOn(day)
  return HOLDERS.map(({ type }, i) => {
    const usual = (float - free) * (1 - OTHERS) * PARTS[i]!
    const luckAt = (at: number) => 2 * uniform(mix(key, i), Math.floor((at + i) / TRADED.quarters)) - 1
    const floatingAt = (at: number) => Math.floor(usual * (1 + TRADED.swing * luckAt(at)))
    const locked = unlocks.reduce(
      (sum, unlock, at) => (unlock.day > day && ownerOfUnlock(at) === i ? sum + unlock.part : sum),
      0,
    )
    const floating = floatingAt(number)
    return {
      name: holderName(company, i),
      type,
      shares: floating + Math.floor(total * locked),
      floating,
      traded: books.quarter(number - 1) ? floating - floatingAt(number - 1) : 0,
    }
  })
}

/** All holders, the small ones among them. */
export function holderCountAt(books: Books, number: number): number {
  const { displaySymbol, sharesOutstanding = 0, model } = books.company
  const { total, free } = books.sharesOn(lastDayOfQuarter(number))
  const { value, dearPrice, swing, span } = SMALL_HOLDING
  const price = model.referencePrice
  const level = 1 + swing * wave(hashText(`${displaySymbol} holder count`), number, span)
  return (
    Math.round(((sharesOutstanding * price * free) / total / (value * (1 + price / dearPrice))) * level) +
    HOLDERS.length
  )
}
