import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { loseAnswer, offline, ReviewTab } from './review.testing.ts'

async function openReview() {
  const service = await startTestServices()
  const account = await service.register()
  return { service, account, tab: await ReviewTab.open(service, account) }
}

const share = { symbol: '600519.SH', name: 'Share', market: 'SH' }

test('a trade that was made offline outlasts a crash, and arrives once', async () => {
  const { tab, service, account } = await openReview()
  tab.network = offline
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  const { id, trades } = tab.state.holdings[0]!
  tab.state.updateHolding(id, { trades: [...trades, entry('buy 50 @10')] })
  await tab.review.outbox.settle()

  const next = await tab.reload()
  expect(next.state.holdings[0]).toMatchObject({ quantity: 150 })
  next.network = loseAnswer
  expect(await next.state.replayOutbox()).toBe(false)
  next.network = (pass) => pass()
  expect(await next.state.hydrateFromCloud()).toBe(true)
  expect(next.state).toMatchObject({ outbox: [], cloudError: null, holdings: [{ id, quantity: 150 }] })

  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()
  expect(other.state.holdings).toEqual(next.state.holdings)
})
