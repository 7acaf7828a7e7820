import { hashText, uniform } from '#local-services/market/random.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Books } from './Books.ts'
import { addUpQuarters } from './ratios.ts'

export interface Estimate {
  revenue: number
  netIncome: number
}

/** Analysts carry the last year's growth on, within these limits, and stray from it by so much. */
const GROWTH = { least: -0.3, most: 0.4, swing: 0.06 }

/**
 * What analysts expect of a quarter once the one before it has been reported. They know nothing later than that, so the
 * estimate stays the same when the result is out. Undefined for a listing that is too young.
 */
export function estimateQuarter(books: Books, number: number): Estimate | undefined {
  const quarters = Array.from({ length: 8 }, (_, i) => books.quarter(number - 8 + i))
  const [known, yearBefore] = [quarters.filter((quarter) => quarter !== undefined), quarters[4]]
  if (!yearBefore) return undefined
  const growth =
    known.length === 8 ? addUpQuarters(known.slice(4)).revenue / addUpQuarters(known.slice(0, 4)).revenue - 1 : 0
  const key = hashText(`${books.company.displaySymbol} estimates`)
  const strayed = (series: number) => 1 + GROWTH.swing * (2 * uniform(key, 2 * number + series) - 1)
  const expected = 1 + clamp(growth, GROWTH.least, GROWTH.most)
  return {
    revenue: Math.round(yearBefore.revenue * expected * strayed(0)),
    netIncome: Math.round(yearBefore.netIncome * expected * strayed(1)),
  }
}
