/*
 * Compares building and ranking the dragon-tiger lists of a 60-day range with reading the same
 * days of all A-shares from the market.
 */
import { MarketDays, tradingDaysBack, type Steps } from '#local-services/market/days/MarketDays.ts'
import { DragonLists } from '#local-services/market/dragon-tiger/DragonLists.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { branchRanking } from './rankSeats.ts'

const nowMs = Date.parse('2026-12-22T20:00:00+08:00')
const market = new SimulatedMarket()
const { instruments, day: today } = market.catalogueAt(nowMs)
const shares = instruments.filter(({ assetClass }) => assetClass === 'cn-stock')
/**
 * Both ends count, so 59 days back makes 60 calendar days, of which the trading days are kept.
 */
const days = tradingDaysBack(today - 59, today)

/**
 * Runs the steps to their end without pausing between them.
 */
function finish<Result>(steps: Steps<Result>): Result {
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}

await compareSpeed({
  name: 'the branches of 60 days, ranked, against reading those days of all shares',
  goal: 3,
  subject: () => {
    // New lists for each run, so that none are left over from the run before.
    const lists = new DragonLists(new MarketDays(market), market.seed)
    return branchRanking(days.flatMap((day) => finish(lists.on(day, nowMs))))
  },
  baseline: () => days.map((day) => shares.map((share) => market.day(share, day, nowMs))),
})
