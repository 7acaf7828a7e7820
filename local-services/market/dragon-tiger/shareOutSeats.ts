import { connectTradesOf, isInConnect } from '#local-services/market/days/connectTrades.ts'
import type { ShareDay } from '#local-services/market/days/MarketDays.ts'
import { hashText, mix, uniform } from '#local-services/market/random.ts'
import { ANONYMOUS_SEATS } from '#packages/core/markets/dragonSeats.ts'
import { OTHER_BRANCHES, pick, TRADERS_BRANCHES, type Branch } from './seats.ts'

const SEATS_OF_SIDE = 5
/** What the largest seat trades of its side's money, and each one after it of the one before. */
const LARGEST = { least: 0.05, most: 0.15 }
const NEXT = { least: 0.55, most: 0.9 }
/** Now and then a single buyer takes most of what was bought, and the other seats share what is left. */
const SOLE_BUYER = { chance: 0.12, least: 0.6, most: 0.8 }
/** What a buyer also sells, and a seller also buys, at most. */
const OTHER_SIDE = 0.12
/** Who takes a seat. Branches without a known trader take the rest. */
const CHANCES = { fund: 0.06, institution: 0.18, trader: 0.36 }
/** Few trade back and forth within the day. They give at least half of it back. */
const ROUND_TRIP = { chance: 0.03, least: 0.5 }

/** A desk that traded a listed share, with what it bought and sold in whole yuan. */
export interface Seat {
  kind: 'institution' | 'connect' | 'branch'
  /** As the exchange names it. */
  name: string
  /** Institutions and the connect channel stay anonymous. */
  branch: Branch | undefined
  buy: number
  sell: number
}

/** What a seat trades on its own side of the list, and on the other. */
interface SeatAmounts {
  main: number
  other: number
}

/** Gives the largest seats their parts of a share's turnover, over one day or several. */
export function shareOutSeats(traded: readonly ShareDay[], seed: number): { buyers: Seat[]; sellers: Seat[] } {
  const { share, report } = traded[0]!
  const key = mix(mix(seed, hashText(`${share.displaySymbol} seats`)), report.day)
  const bought = traded.reduce((sum, at) => sum + at.report.boughtTurnover, 0)
  const sold = traded.reduce((sum, at) => sum + at.report.turnover, 0) - bought
  const taken = new Set<Branch>()
  const buyers = amountsBought(bought, mix(key, 1)).map(({ main, other }, i) => ({
    ...occupant(mix(key, 10 + i), taken),
    buy: main,
    sell: other,
  }))
  const sellers = amountsOf(sold, mix(key, 2)).map(({ main, other }, i) => ({
    ...occupant(mix(key, 20 + i), taken),
    buy: other,
    sell: main,
  }))

  // The channel's figures are known from its own reports, so it takes the seat that they earn, or none.
  if (isInConnect(share)) {
    const trades = traded.map(connectTradesOf)
    const [buy, sell] = [trades.reduce((sum, one) => sum + one.buy, 0), trades.reduce((sum, one) => sum + one.sell, 0)]
    const name = share.market === 'SH' ? ANONYMOUS_SEATS.shanghaiConnect : ANONYMOUS_SEATS.shenzhenConnect
    const channel: Seat = { kind: 'connect', name, branch: undefined, buy, sell }
    const [side, amount] = buy >= sell ? ([buyers, 'buy'] as const) : ([sellers, 'sell'] as const)
    if (channel[amount] > side.at(-1)![amount]) side[SEATS_OF_SIDE - 1] = channel
  }
  return { buyers: buyers.sort((a, b) => b.buy - a.buy), sellers: sellers.sort((a, b) => b.sell - a.sell) }
}

function amountsBought(money: number, key: number): SeatAmounts[] {
  const luck = uniform(key, 30)
  if (luck >= SOLE_BUYER.chance) return amountsOf(money, key)
  const part = SOLE_BUYER.least + ((SOLE_BUYER.most - SOLE_BUYER.least) * luck) / SOLE_BUYER.chance
  const largest = Math.round(money * part)
  return [{ main: largest, other: 0 }, ...amountsOf(money - largest, key).slice(0, -1)]
}

function amountsOf(money: number, key: number): SeatAmounts[] {
  let share = LARGEST.least + (LARGEST.most - LARGEST.least) * uniform(key, 0)
  return Array.from({ length: SEATS_OF_SIDE }, (_, i) => {
    const main = Math.round(money * share)
    share *= NEXT.least + (NEXT.most - NEXT.least) * uniform(key, i + 1)
    const part = uniform(key, 10 + i)
    const isRoundTrip = uniform(key, 20 + i) < ROUND_TRIP.chance
    const given = isRoundTrip ? ROUND_TRIP.least + (1 - ROUND_TRIP.least) * part : OTHER_SIDE * part ** 2
    return { main, other: Math.round(main * given) }
  })
}

/** Several institutions may be there, but no branch takes two seats. */
function occupant(key: number, taken: Set<Branch>): Pick<Seat, 'kind' | 'name' | 'branch'> {
  const luck = uniform(key, 0)
  const { fund, institution, trader } = CHANCES
  if (luck < fund + institution) {
    const name = luck < fund ? ANONYMOUS_SEATS.fund : ANONYMOUS_SEATS.institution
    return { kind: 'institution', name, branch: undefined }
  }
  const branches = luck < fund + institution + trader ? TRADERS_BRANCHES : OTHER_BRANCHES
  let attempt = 1
  while (taken.has(pick(branches, key, attempt))) attempt++
  const branch = pick(branches, key, attempt)
  taken.add(branch)
  return { kind: 'branch', name: branch.name, branch }
}
