/*
 * Compares quoting the shares and drawing their map with quoting alone, over the briefs published
 * by a fixed moment.
 */
import type { Steps } from '#local-services/market/days/MarketDays.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { briefsBetween, quoteForBrief } from './briefs.ts'
import { drawMarketMap } from './drawMarketMap.ts'

const market = new SimulatedMarket()
const briefs = briefsBetween(-Infinity, Infinity, Date.parse('2026-03-06T12:00:00+08:00'))
/** A page asks for each picture once, and mostly for one that nobody has just read the prices of. */
let count = 0
/**
 * Subject and baseline share the counter, so each run takes the next brief and starts over after
 * the last.
 */
const nextBrief = () => briefs[count++ % briefs.length]!

// This first quote is taken before measuring, so its cost counts for neither side.
finish(quoteForBrief(market, nextBrief()))
await compareSpeed({
  name: 'the market map of all A-shares, against reading their quotes of that moment',
  goal: 3,
  subject() {
    const brief = nextBrief()
    return drawMarketMap(brief, finish(quoteForBrief(market, brief)), 'zh-CN')
  },
  baseline: () => finish(quoteForBrief(market, nextBrief())),
})

/**
 * The result comes with the step that is done; earlier steps are dropped.
 */
function finish<Result>(steps: Steps<Result>): Result {
  for (let step = steps.next(); ; step = steps.next()) if (step.done) return step.value
}
