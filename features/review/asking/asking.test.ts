/*
 * Checks how sales are matched to purchases, what a question about one trade says, and how names
 * from a review become mentions. The ledger entries are written as short texts and read by
 * `entry`. The questions are built in English, so the expected words are literal, and the last
 * test reads the stores that the question and its toasts end up in.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { askAboutReviewNames } from './askAboutReviewNames.ts'
import { buildTradeAskRecord, isTradeAskable } from './buildTradeAskRecord.ts'
import { matchTradeLots } from './matchTradeLots.ts'

test('a sale takes from the oldest purchases first, exactly, and its excess matches nothing', () => {
  const [first, second] = [entry('buy 0.3 @10 2026-01-05'), entry('buy 200 @11 2026-01-06')]
  const sales = [entry('sell 0.1 @12 2026-01-07'), entry('sell 0.2 @12 2026-01-08'), entry('sell 150 @12 2026-01-09')]
  // The entries are given out of order, so the result shows that the dates decide and not the
  // places in the list.
  const { matches, openLots } = matchTradeLots([second, ...sales, first])
  // The first two sales use up 0.3 as 0.1 and 0.2. In plain floating point 0.3 - 0.1 falls just
  // short of 0.2, which would leave a sliver to match the second purchase. The third sale takes
  // 150 of 200, so 50 stay open.
  expect({ matched: matches.map(({ buy, quantity }) => [buy.id, quantity]), openLots }).toEqual({
    matched: [
      [first.id, 0.1],
      [first.id, 0.2],
      [second.id, 150],
    ],
    openLots: [{ trade: second, remaining: 50 }],
  })
  // Extra shares spread the cost: 100 at 100 become 200 at 50, and a sale of 100 leaves 100.
  const [bought, split] = [entry('buy 100 @100 2026-01-05'), entry('more 100 2026-01-06')]
  const afterSplit = matchTradeLots([bought, split, entry('sell 100 @55 2026-01-07')])
  expect({ cost: afterSplit.matches[0]!.buy.price, left: afterSplit.openLots[0]!.remaining }).toEqual({
    cost: 50,
    left: 100,
  })
  // The reverse: 100 at 100 become 50 at 200, and the sale of 50 leaves nothing open.
  const joined = matchTradeLots([bought, entry('less 50 2026-01-06'), entry('sell 50 @210 2026-01-07')])
  expect({ cost: joined.matches[0]!.buy.price, left: joined.openLots }).toEqual({ cost: 200, left: [] })
  // 300 bought and 200 added make 500, which one sale closes completely.
  const bonus = [entry('buy 300 @10 2026-01-05'), entry('more 200 2026-01-06'), entry('sell 500 @9 2026-01-07')]
  expect(matchTradeLots(bonus).openLots).toEqual([])
  // Only 0.3 was bought, so a sale of 5 is matched for 0.3 and the rest stays without a purchase.
  expect(matchTradeLots([first, entry('sell 5 @12 2026-01-07')]).matches.map(({ quantity }) => quantity)).toEqual([0.3])
})

test('a question names what the trade closed, and what is still open', async () => {
  await speak('en')
  const [opening, buy] = [entry('opening 100 @9 2026-01-02'), entry('buy 200 @10 2026-01-05 09:31')]
  const sale = entry('sell 250 @12 2026-01-07')
  const holding = holdingOf([opening, buy, sale], { symbol: 'ZZZZ', market: 'US', name: 'Own name' })
  const ask = (trade: typeof buy, trades = holding.trades) => buildTradeAskRecord(holding, trade, trades).values
  // The sale of 250 closes the opening 100 and then 150 of the purchase, whose other 50 are still
  // held. Given the purchase alone, nothing has been sold and the words say just that.
  expect({ sale: ask(sale), buy: ask(buy), held: ask(buy, [buy])?.['sell'] }).toEqual({
    sale: {
      symbol: 'Own name',
      buy: 'the opening position · 9 × 100, 2026-01-05 09:31 · 10 × 150',
      sell: '2026-01-07 · 12 × 250',
    },
    buy: {
      symbol: 'Own name',
      buy: '2026-01-05 09:31 · 10 × 200',
      sell: '2026-01-07 · 12 × 150, 50 still held',
    },
    held: 'still held',
  })
  // The opening position is no purchase, so it stands in the words alone.
  expect(buildTradeAskRecord(holding, sale, holding.trades).data).toMatchObject({
    date: '2026-01-07',
    trade: { buys: [{ price: 10 }], sells: [{ price: 12 }] },
  })
  // The opening position is left out, though a sale can close it.
  expect(holding.trades!.filter((trade) => isTradeAskable(trade, holding.trades!))).toEqual([buy, sale])
  // Without any purchase in the list, the sale has nothing to match.
  expect(isTradeAskable(sale, [sale])).toBe(false)
})

test('a question about stocks of a review names each once, and says which the agent does not know', async () => {
  await speak('en')
  const reviewDate = '2026-03-06'
  const watchItems = normalizeWatchItems(
    ['600002', '600526'].map((code) => ({ symbol: `${code}.SH`, name: `Share ${code}`, market: 'SH' })),
  )
  useReviewWorkspaceStore.setState({
    reviewDate,
    workflowByDate: { [reviewDate]: { ...EMPTY_REVIEW_WORKFLOW, watchItems } },
  })
  // The name given twice is counted once, and the order of the names is kept. "Nobody" is left out
  // of both the words and the count.
  await askAboutReviewNames(['Share 600526', 'Share 600002', 'Share 600526', 'Nobody'])
  expect(getAskAiMenuState()).toMatchObject({
    values: { symbol: 'Share 600526, Share 600002' },
    data: { date: reviewDate, recap: { count: 2 } },
  })
  expect(await askAboutReviewNames(['Nobody'])).toBe(false)
  // The first toast comes from the question that opened without "Nobody", the second from the call
  // that found no stock at all.
  expect(toastStore.getState().toasts.map(({ title }) => title)).toEqual([
    'Left out of the question: Nobody',
    'The Agent does not know these stocks',
  ])
})
