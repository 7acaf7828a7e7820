// What the seats of a listing tell about it.
import type { DailyEntryView } from './dailyEntries.ts'
import { dragonSeatCategory, isAnonymousSeat } from '#packages/core/markets/dragonSeats.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'

/** A seat that sold at least this part of what it bought, or the reverse, may have traded with itself. */
const OFFSET_SHARE = 0.5
/** The part of a day's turnover from which a single buyer stands out. */
export const STRONG_TOP1 = 0.3

interface SideSummary {
  total: number
  top1: number
  top3: number
  top1Ratio: number | null
  top3Ratio: number | null
}

export interface DragonSignals {
  /** What institutions bought less what they sold. The service's own figure, where it has one. */
  instNet: number | null
  /** The same from the seats at hand. */
  instSeatNet: number | null
  instCount: number
  coreInstCount: number
  quantCount: number
  top1Buy: number
  /** The largest buyer's part of the day's turnover, from 0 to 1. */
  top1Ratio: number | null
  /** How many days in a row the stock has closed at its upper limit. */
  consecutive: number
  concentration: ReturnType<typeof summarizeDragonSeats>
  /** Seats that bought and sold alike, and how much of it cancels out. */
  offset: { seats: readonly DragonSeatRow[]; offsetAmount: number }
}

const signalsByEntry = new WeakMap<DailyEntryView, DragonSignals>()

/** Worked out once for each entry. Sorting and filtering ask for them again and again. */
export function computeDragonSignals(entry: DailyEntryView): DragonSignals {
  let signals = signalsByEntry.get(entry)
  if (!signals) signalsByEntry.set(entry, (signals = readSeats(entry)))
  return signals
}

function readSeats({ insts, list, institutionNetBuy, consecutive }: DailyEntryView): DragonSignals {
  const counts = { inst: 0, core: 0, quant: 0 }
  let instSeatNet: number | null = null
  let top1Buy = 0
  for (const { exalter, buy, netBuy } of insts) {
    const category = dragonSeatCategory(exalter)
    const isInstitution = category === 'inst' || category === 'core-inst'
    if (isInstitution) counts.inst++
    if (category === 'core-inst') counts.core++
    if (category === 'quant') counts.quant++
    if (isFiniteNumber(netBuy)) instSeatNet = (instSeatNet ?? 0) + (isInstitution ? netBuy : 0)
    top1Buy = Math.max(top1Buy, buy)
  }
  const offsetSeats = insts.filter(({ exalter, buy, sell }) => {
    return (
      !isAnonymousSeat(exalter) && Math.min(buy, sell) > 0 && Math.min(buy, sell) >= OFFSET_SHARE * Math.max(buy, sell)
    )
  })
  return {
    instNet: isFiniteNumber(institutionNetBuy) ? institutionNetBuy : instSeatNet,
    instSeatNet,
    instCount: counts.inst,
    coreInstCount: counts.core,
    quantCount: counts.quant,
    top1Buy,
    top1Ratio: top1Buy > 0 && list.amount > 0 ? top1Buy / list.amount : null,
    consecutive,
    concentration: summarizeDragonSeats(insts),
    offset: {
      seats: offsetSeats,
      offsetAmount: offsetSeats.reduce((sum, { buy, sell }) => sum + Math.min(buy, sell), 0),
    },
  }
}

/** How much the largest buyers and sellers stand for, each of their own side. */
export function summarizeDragonSeats(seats: readonly Pick<DragonSeatRow, 'netBuy'>[]) {
  const nets = seats.map(({ netBuy }) => netBuy)
  const buys = summarizeSide(nets.filter((net) => net > 0))
  const sells = summarizeSide(nets.filter((net) => net < 0).map((net) => -net))
  const larger = Math.max(buys.total, sells.total)
  return {
    buyTotal: buys.total,
    buyTop1: buys.top1,
    buyTop3: buys.top3,
    buyTop1Ratio: buys.top1Ratio,
    buyTop3Ratio: buys.top3Ratio,
    sellTotal: sells.total,
    sellTop1: sells.top1,
    sellTop3: sells.top3,
    sellTop1Ratio: sells.top1Ratio,
    sellTop3Ratio: sells.top3Ratio,
    balance: larger > 0 ? Math.min(buys.total, sells.total) / larger : null,
  }
}

function summarizeSide(amounts: number[]): SideSummary {
  const sumOf = (list: readonly number[]) => list.reduce((sum, amount) => sum + amount, 0)
  const [total, top3] = [sumOf(amounts), sumOf(amounts.sort((a, b) => b - a).slice(0, 3))]
  const top1 = amounts[0] ?? 0
  return { total, top1, top3, top1Ratio: total > 0 ? top1 / total : null, top3Ratio: total > 0 ? top3 / total : null }
}
