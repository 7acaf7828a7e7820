/*
 * Checks that a plan written on a Friday evening stays the current one over the weekend and gives
 * way when Monday's session opens. For each market the test writes the plan in a review tab, moves
 * a fake clock, and reads the plan back in two ways: as the tab shows it and as the agent's tool
 * reports it. Both must tell the same stocks. Tab, services and clock are shared by all steps of a
 * case, so their order matters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { NO_CONVERGE_FACTS } from '#features/review/data/convergeFacts.ts'
import { AGENT_TOOLS } from '#local-services/operations/agent/tools/agentTools.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { market as sharedMarket } from '#local-services/data/dataService.testing.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { Turns } from '#local-services/http/turns.ts'
import { resolveReviewCutoff } from '#packages/core/review/resolveReviewCutoff.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { ReviewTab } from '#state/review/review.testing.ts'
import { buildReviewPlan } from './buildReviewPlan.ts'

const FRIDAY = '2026-03-13'

afterEach(() => vi.useRealTimers())

// 09:29 on Monday is the last minute that belongs to Friday's plan and 09:30 the first that
// doesn't. Each time carries the offset of its market, so the result doesn't hang on the zone of
// the machine.
test.each<{ market: ReviewMarket; evening: string; closed: string[]; opened: string }>([
  {
    market: 'CN',
    evening: '2026-03-13T20:00+08:00',
    closed: ['2026-03-14T12:00+08:00', '2026-03-16T09:29+08:00'],
    opened: '2026-03-16T09:30+08:00',
  },
  {
    market: 'US',
    evening: '2026-03-13T20:00-04:00',
    closed: ['2026-03-14T12:00-04:00', '2026-03-16T09:29-04:00'],
    opened: '2026-03-16T09:30-04:00',
  },
])('a plan of $market lasts until the session that it is for opens', async ({ market, evening, closed, opened }) => {
  // Only Date is faked. Timers stay real, so services that wait on them can still go on. The clock
  // is set before anything starts, which makes the first review day the Friday.
  vi.useFakeTimers({ now: Date.parse(evening), toFake: ['Date'] })
  const services = await startTestServices()
  const account = await services.register()
  const tab = await ReviewTab.open(services, account)
  const { state } = tab
  state.setReviewMarket(market)
  state.open('stock')
  const suffix = market === 'CN' ? '.SH' : '.US'
  const watched = ['600519', '600036', '600030'].map((code) => ({ symbol: code + suffix, name: code, market }))
  state.upsertWatchItems(watched)
  state.upsertBattlePlanItem(watched[0]!.symbol, { stance: 'core', priceLevel: '86' })
  state.upsertBattlePlanItem(watched[1]!.symbol, { stance: 'probe' })
  // The second stock has a stance and is then dropped, which shows that a decision alone doesn't
  // keep a stock in the plan.
  state.updateWorkflow((workflow) => ({
    ...workflow,
    watchItems: workflow.watchItems.map((item) => (item.name === '600036' ? { ...item, stage: 'dropped' } : item)),
  }))

  // Reads the mode from the clock and the tab's date at each call, so it must run after both were
  // set. News, quotes and facts are empty, which leaves the plan to the user's own entries.
  const shownPlan = () => {
    const { mode } = resolveReviewCutoff(tab.state.reviewDate, Date.now(), market)
    const plan = buildReviewPlan(tab.state, {
      isPast: mode !== 'realtime',
      t,
      nameOf: ({ name }) => name,
      marketFacts: [],
      news: [],
      quotes: {},
      facts: NO_CONVERGE_FACTS,
      metricsOf: () => undefined,
      boardNameOf: () => undefined,
    })
    // Missing values join as empty text: a stock without stance and price becomes its name and two
    // spaces.
    const told = plan.observationTargets.map(({ name, stance, priceLevel }) => [name, stance, priceLevel].join(' '))
    return { date: tab.state.reviewDate, mode, told }
  }
  // The tool reads the account's documents and not the tab's state, so the outbox is replayed
  // first. The market moment is made anew each time to follow the moved clock. The cast lets the
  // reading hold just the three fields given here.
  const agentPlan = async () => {
    await tab.state.replayOutbox()
    const markets = new MarketMoment(sharedMarket, Date.now())
    const reading = { docs: services.operations.documentsOf(account.id), markets, turns: new Turns() } as Reading
    const { date, plan } = (await AGENT_TOOLS.read_review_workspace.run({ market, date: FRIDAY }, reading)).data
    return { date, told: plan.map(({ name, stance, priceLevel }) => [name, stance, priceLevel].join(' ')) }
  }

  // The order differs from that of the watch list: 600030 was added last and is expected first.
  // 600036 is missing because it was dropped.
  const told = ['600030  ', '600519 core 86']
  for (const moment of [evening, ...closed]) {
    vi.setSystemTime(Date.parse(moment))
    // Closing and opening again makes the tab settle its date under the new time, as a user coming
    // back would.
    state.minimize()
    state.open()
    expect({ moment, ...shownPlan() }).toEqual({ moment, date: FRIDAY, mode: 'realtime', told })
    expect(await agentPlan()).toEqual({ date: FRIDAY, told })
  }
  state.minimize()
  vi.setSystemTime(Date.parse(opened))
  state.open()
  expect(shownPlan()).toEqual({ date: '2026-03-16', mode: 'realtime', told: [] })
  // Going back to Friday by hand finds the same plan, now as history. The new day began empty, so
  // the old plan was neither moved nor lost.
  state.setReviewDate(FRIDAY)
  expect(shownPlan()).toEqual({ date: FRIDAY, mode: 'historical', told })
  expect(await agentPlan()).toEqual({ date: FRIDAY, told })
})
