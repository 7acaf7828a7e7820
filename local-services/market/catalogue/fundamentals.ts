import { hashText, uniform } from '#local-services/market/random.ts'
import type { Instrument } from './Instrument.ts'

interface Fundamentals {
  /** The yearly earnings per share. */
  earnings: number
  sales: number
  bookValue: number
  /** The shares that may be traded, and those of them that no large holder keeps. */
  floatShares: number
  freeShares: number
}

const known = new WeakMap<Instrument, Fundamentals>()

/** Invented like the company itself, and in proportion to its reference price: valuations move with the price. */
export function fundamentalsOf(instrument: Instrument): Fundamentals {
  let fundamentals = known.get(instrument)
  if (!fundamentals) known.set(instrument, (fundamentals = inventFundamentals(instrument)))
  return fundamentals
}

function inventFundamentals({ displaySymbol, model, sharesOutstanding = 0 }: Instrument): Fundamentals {
  const trait = (index: number) => uniform(hashText(`${displaySymbol} accounts`), index)
  const earnings = model.referencePrice / (7 + 55 * trait(0) * trait(0))
  const floatShares = Math.round(sharesOutstanding * (0.6 + 0.4 * trait(3)))
  return {
    earnings,
    sales: earnings / (0.05 + 0.25 * trait(1)),
    bookValue: earnings / (0.06 + 0.14 * trait(2)),
    floatShares,
    freeShares: Math.round(floatShares * (0.5 + 0.4 * trait(4))),
  }
}
