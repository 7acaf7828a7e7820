/*
 * Runs changes of the daily review through propose, execute and undo, and compares what then
 * stands in the review store with the outcome told. `openReview` registers an account and hands
 * out two builders, `op` for a row about a catalogue stock and `change` for a whole action, and
 * `look` condenses the store afterwards. In an outcome the first word is the state of the action
 * and the others belong to its rows in order, with an error code in place of the state where a row
 * has one. The table near the end calls `planReviewOp` directly.
 */
import { expect, test } from 'vitest'
import { propose } from '#agent/actions/journal/kit.testing.ts'
import type { ReviewOp } from '#packages/core/agent/actions/ReviewChange.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { planReviewOp } from './planReviewOp.ts'
import { reviewChangeKit } from './reviewChange.ts'
import { HALF_TYPED_DATE } from '#app/kit/form/field/DateInput.tsx'
import { changeReviewDraft, openReviewDrafts } from './reviewDrafts.ts'

const world = useRealService()
/**
 * Kept as a function, because each call gives the state of that moment and a saved result would be
 * stale after the next write.
 */
const review = useReviewWorkspaceStore.getState

/** What stands in the day under review and among the holdings. */
function look() {
  const { workflowByDate, notesByDate, reviewDate, holdings } = review()
  // A day without a workflow reads as empty lists and no memo, so it can be compared with `EMPTY`.
  const { watchItems = [], battlePlanItems = [], battleMemo = null } = workflowByDate[reviewDate] ?? {}
  return {
    watched: watchItems.filter(({ status }) => status === 'active').map(({ symbol }) => symbol),
    plan: battlePlanItems.map(({ symbol, stance }) => `${symbol} ${stance}`),
    memo: battleMemo,
    note: notesByDate[reviewDate]?.conclusion ?? '',
    held: holdings.flatMap(({ symbol, quantity, avgCost, deletedAt }) =>
      deletedAt ? [] : `${symbol} ${quantity} @${avgCost}`,
    ),
  }
}

async function openReview() {
  await openCloudPage(world.service, await world.service.register('mobile'))
  const op = (symbol: string, fields: Partial<ReviewOp> & Pick<ReviewOp, 'op'>): ReviewOp => {
    const { instrumentId, displaySymbol, names } = world.service.operations.catalogue().findBySymbol(symbol)!
    return { selected: true, instrument: { instrumentId, displaySymbol, name: names.en }, ...fields }
  }
  // The default date is the one that `openReview` of the rows accepts as the present day. With
  // another date, rows that write into the day fail.
  const change = (ops: ReviewOp[], date = latestBegunTradeDate()) => {
    return propose(reviewChangeKit, 'review_change', { reviewChange: { date, ops } })
  }
  return { op, change }
}

const EMPTY = { watched: [], plan: [], memo: null, note: '', held: [] }

test('what is ticked is written as the user has corrected it, and goes again', async () => {
  const { op, change } = await openReview()
  // The cost of the first row is unverified, so without a card the whole row would be blocked.
  const { action, execute, undo, outcome } = change([
    op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100, editable: true, numbers: { avgCost: 'unverified' } }),
    op('600519.SH', { op: 'add_watch' }),
    op('00700.HK', { op: 'set_battle_item', stance: 'probe' }),
    { op: 'append_note', selected: true, step: 'conclusion', text: 'Calm day' },
    { op: 'set_battle_memo', selected: true, text: 'Wait' },
  ])
  // Drafts must be opened first, since `changeReviewDraft` does nothing for an action that has
  // none.
  openReviewDrafts(action)
  changeReviewDraft(action, 0, { avgCost: '101.5' })
  changeReviewDraft(action, 1, { selected: false })
  await execute()
  // 00700.HK is watched although no row asked for it, because planning a stock also puts it on the
  // watch list. The unticked 600519.SH stays out.
  expect([look(), outcome()]).toEqual([
    { watched: ['00700.HK'], plan: ['00700.HK probe'], memo: 'Wait', note: 'Calm day', held: ['AAPL 10 @101.5'] },
    'applied applied not_selected applied applied applied',
  ])
  // The two edits fare differently on undo. A memo is one text, so a changed one is refused, while
  // a note only loses the line that the change appended and keeps "More".
  review().setBattleMemo('Wait longer')
  review().appendNote('conclusion', 'More')
  // The review may show anything by now.
  review().setReviewMarket('HK')
  // Undo finds its day in the noted targets, not in the window, so it works while the window is on
  // another market. The switch back is for `look`, which reads the day shown.
  await undo()
  review().setReviewMarket('CN')
  expect([look(), outcome()]).toEqual([
    { ...EMPTY, memo: 'Wait longer', note: 'More' },
    'undone undone not_selected undone undone review_changed',
  ])
})

test('a row whose purchase date is half typed is not written as bought today', async () => {
  const { op, change } = await openReview()
  const row = { op: 'add_holding', quantity: 10, avgCost: 100, buyDate: '2026-01-05', editable: true } as const
  const { action, execute, outcome } = change([op('AAPL', row)])
  openReviewDrafts(action)
  // An emptied date would leave the plan without one, and the ledger would then start the position
  // today. A text that isn't a full date makes `isComplete` fail instead, which blocks the row.
  changeReviewDraft(action, 0, { buyDate: HALF_TYPED_DATE })
  await execute()
  expect({ outcome: outcome(), held: look().held }).toEqual({ outcome: 'failed holding_number_missing', held: [] })
})

test('a position that was traded since the answer keeps its trades', async () => {
  const { op, change } = await openReview()
  await change([op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100 })]).execute()
  const { id: holdingId, revision: expectedRevision } = review().holdings[0]!
  const held = { holdingId, expectedRevision: expectedRevision! }
  // Both changes name the revision of before the edit below, as answers do that were given
  // earlier.
  const more = change([op('AAPL', { op: 'add_holding', quantity: 20, avgCost: 110, ...held })])
  const removal = change([op('AAPL', { op: 'remove_holding', ...held })])
  // Even an edit that leaves the figures alone moves the revision on, and that is enough to refuse
  // both changes.
  review().updateHolding(holdingId, { thesis: 'Mine' })
  for (const late of [more, removal]) {
    await late.execute()
    expect({ outcome: late.outcome(), held: look().held }).toEqual({
      outcome: 'failed review_changed',
      held: ['AAPL 10 @100'],
    })
  }
  const current = { ...held, expectedRevision: review().holdings[0]!.revision! }
  // Both rows are prepared before either is written, so the second is worked out from quantity 10.
  // Written after the first, it would turn 20 back into 10, so a second row for the same stock is
  // refused.
  const twice = change([
    op('AAPL', { op: 'update_holding', quantity: 20, ...current }),
    op('AAPL', { op: 'update_holding', stopLoss: 90, ...current }),
  ])
  await twice.execute()
  expect({ outcome: twice.outcome(), held: look().held }).toEqual({
    outcome: 'applied applied review_changed',
    held: ['AAPL 20 @100'],
  })
  await twice.undo()
  // The revision is read again after the undo, since a row that names any but the present one is
  // refused.
  current.expectedRevision = review().holdings[0]!.revision!
  const last = change([op('AAPL', { op: 'remove_holding', ...current })])
  await last.execute()
  expect(look().held).toEqual([])
  await last.undo()
  // The removed position is kept with `deletedAt` set, which `look` leaves out. Undo clears that
  // mark under the same id.
  expect(look().held).toEqual(['AAPL 10 @100'])
})

test('a purchase date that follows from a recorded purchase is not said to be changed', async () => {
  const { op, change } = await openReview()
  const symbol = { symbol: 'AAPL', name: 'AAPL', market: 'US' }
  // The ledger holds a purchase and no opening entry, so there is nothing that could take a new
  // date. The revision is current, which leaves the date as the only reason to fail.
  review().upsertHolding({ ...symbol, id: 'bought', trades: [entry('buy 10 @100 2026-03-02')] })
  const { revision } = review().holdings[0]!
  const seen = { holdingId: 'bought', expectedRevision: revision! }
  const { execute, outcome } = change([op('AAPL', { op: 'update_holding', buyDate: '2026-02-02', ...seen })])
  await execute()
  expect(outcome()).toBe('failed holding_date_recorded')
})

test('the date of an opening entry can be put right, and back', async () => {
  const { op, change } = await openReview()
  const symbol = { symbol: 'AAPL', name: 'AAPL', market: 'US' }
  review().upsertHolding({ ...symbol, id: 'listed', buyDate: '2026-03-02', trades: [entry('opening 10 @100')] })
  // The second pass restores the first date. Each pass reads the revision anew, because the one
  // before has changed the position.
  for (const buyDate of ['2026-02-02', '2026-03-02']) {
    const seen = { holdingId: 'listed', expectedRevision: review().holdings[0]!.revision! }
    await change([op('AAPL', { op: 'update_holding', buyDate, ...seen })]).execute()
    expect(review().holdings[0]!.trades[0]!.date).toBe(buyDate)
  }
})

test('a removed position does not come back beside one that the user has added again', async () => {
  const { op, change } = await openReview()
  await change([op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100 })]).execute()
  const [{ id: holdingId, revision, ...held }] = review().holdings as [Holding]
  const removal = change([op('AAPL', { op: 'remove_holding', holdingId, expectedRevision: revision! })])
  await removal.execute()
  // The same figures under a new id, in the same currency and account as the removed position.
  review().upsertHolding({ ...held, id: 'again' })
  // The refused row is the only change, and an undo that can take back nothing throws instead of
  // reporting refusals.
  await expect(removal.undo()).rejects.toThrow()
  expect(look().held).toEqual(['AAPL 10 @100'])
  // Another account name makes it another book, so the removed position no longer collides and the
  // same undo goes through.
  review().updateHolding('again', { accountName: 'Savings' })
  await removal.undo()
  expect(look().held).toEqual(['AAPL 10 @100', 'AAPL 10 @100'])
})

test('a position that an earlier answer has written already is no change of the user', async () => {
  const { op, change } = await openReview()
  const asked = () => change([op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100, stopLoss: 90 })])
  // The second question was answered before the first card was confirmed.
  const [first, again] = [asked(), asked()]
  await first.execute()
  // `execute` waits until the review has been sent, so nothing may be left in the outbox.
  expect(review().outbox).toEqual([])
  // This row names no holding, though one exists by now, which would normally be refused. Its
  // figures equal those that stand there, so it counts as applied and writes nothing.
  await again.execute()
  expect({ outcome: again.outcome(), held: look().held }).toEqual({
    outcome: 'applied applied',
    held: ['AAPL 10 @100'],
  })
})

test('a stock that is watched and planned in one change goes back as a whole, and is planned once', async () => {
  const { op, change } = await openReview()
  const plan = op('AAPL', { op: 'set_battle_item', stance: 'probe', priceLevel: '100' })
  const both = change([op('AAPL', { op: 'add_watch' }), plan])
  await both.execute()
  // Watch and plan already match, so this change notes no targets and can't get in the way when
  // the first is undone.
  const again = change([plan])
  await again.execute()
  expect({ outcome: again.outcome(), plan: look().plan }).toEqual({ outcome: 'applied applied', plan: ['AAPL probe'] })
  // Both rows noted the stock as unwatched. The first removal settles it for both, and the second
  // finds nothing left to do.
  await both.undo()
  expect([look(), both.outcome()]).toEqual([EMPTY, 'undone undone undone'])
})

test.each<Pick<ReviewOp, 'op' | 'stance'>>([{ op: 'add_watch' }, { op: 'set_battle_item', stance: 'probe' }])(
  'a stock that the user has planned since stays when $op is undone',
  async (fields) => {
    const { op, change } = await openReview()
    // The memo row can be taken back. Without it every change would be refused and `undo` would
    // throw.
    const { execute, undo } = change([op('AAPL', fields), { op: 'set_battle_memo', selected: true, text: 'Calm' }])
    await execute()
    // The plan shows only watched stocks, so taking the watch item back would hide the user's plan
    // too. Both therefore stay.
    review().upsertBattlePlanItem('AAPL', { stance: 'core' })
    await undo()
    expect(look()).toEqual({ ...EMPTY, watched: ['AAPL'], plan: ['AAPL core'] })
  },
)

test('a plan that the answer has rewritten gets its own words back', async () => {
  const { op, change } = await openReview()
  const planned = () => {
    const items = review().workflowByDate[review().reviewDate]!.battlePlanItems
    return items.map(({ stance, priceLevel, condition, reason }) => [stance, priceLevel, condition, reason])
  }
  await change([op('AAPL', { op: 'set_battle_item', stance: 'probe', priceLevel: '100' })]).execute()
  const words = { stance: 'core', priceLevel: '90', condition: 'After the open', reason: 'Cheap' } as const
  const { execute, undo } = change([op('AAPL', { op: 'set_battle_item', ...words })])
  await execute()
  // The words are listed in the order in which `planned` reads them, as this comparison needs.
  expect(planned()).toEqual([Object.values(words)])
  await undo()
  // The first plan had no condition or reason. Undo hands over empty texts for them, so that the
  // later words don't linger.
  expect(planned()).toEqual([['probe', '100', undefined, undefined]])
})

test('the position that the user picks is compared with what the answer knew of it', async () => {
  const { op, change } = await openReview()
  await change([op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100 })]).execute()
  const { id: holdingId, revision: expectedRevision } = review().holdings[0]!
  const marks = { stopLoss: 90, targetPrice: 120, thesis: 'Cheap' }
  // The row itself has no instrument and no revision. Both sit on the candidate, and the plan
  // takes them from the chosen one.
  const { instrument, ...row } = op('AAPL', { op: 'update_holding', ...marks, resolution: 'ambiguous' })
  const { action, execute, undo, outcome } = change([
    { ...row, candidates: [{ ...instrument!, holdingId, expectedRevision: expectedRevision! }] },
  ])
  openReviewDrafts(action)
  changeReviewDraft(action, 0, { instrumentId: instrument!.instrumentId })
  await execute()
  const marksNow = () => {
    const { stopLoss, targetPrice, thesis } = review().holdings[0]!
    return { stopLoss, targetPrice, thesis }
  }
  expect({ outcome: outcome(), marks: marksNow() }).toEqual({ outcome: 'applied applied', marks })
  await undo()
  // `toEqual` ignores undefined fields, so this also says that stop loss and target price are
  // gone.
  expect(marksNow()).toEqual({ thesis: '' })
})

test('of a share in two accounts, the position that the answer named is changed', async () => {
  const { op, change } = await openReview()
  await change([op('AAPL', { op: 'add_holding', quantity: 10, avgCost: 100 })]).execute()
  const [{ id: holdingId, revision, ...held }] = review().holdings as [Holding]
  // Two open positions now share the stock, and only `holdingId` tells which one is meant.
  review().upsertHolding({ ...held, id: 'savings', accountName: 'Savings' })
  const update = change([op('AAPL', { op: 'update_holding', quantity: 20, holdingId, expectedRevision: revision! })])
  await update.execute()
  expect({ outcome: update.outcome(), held: look().held }).toEqual({
    outcome: 'applied applied',
    held: ['AAPL 10 @100', 'AAPL 20 @100'],
  })
})

test("nothing is written into a day that isn't today's, or is finished", async () => {
  const { op, change } = await openReview()
  const yesterday = change([op('AAPL', { op: 'add_watch' })], '2020-01-02')
  await yesterday.execute()
  // A finished day is closed to writing just as a past one is, and both give the same error code.
  review().completeReview({ completedAt: Date.now() })
  const finished = change([op('AAPL', { op: 'add_watch' })])
  await finished.execute()
  expect([yesterday.outcome(), finished.outcome(), look()]).toEqual([
    'failed review_completed',
    'failed review_completed',
    EMPTY,
  ])
})

// The columns are the name, the fields laid over a sound row, the draft and the expected blocker.
// An undefined draft stands for a card that nobody has opened.
test.each<[string, Partial<ReviewOp>, object | undefined, string | undefined]>([
  ['numbers that nobody has checked', { numbers: { avgCost: 'unverified' } }, undefined, 'holding_number_unverified'],
  ['the same on a card', { numbers: { avgCost: 'unverified' } }, { selected: true }, undefined],
  ['a cost of nothing', {}, { selected: true, avgCost: '0' }, 'holding_number_missing'],
  ['a word for a number', {}, { selected: true, quantity: 'ten' }, 'holding_number_missing'],
  ['a name on two markets', { resolution: 'ambiguous' }, { selected: true }, 'symbol_ambiguous'],
  ['the chosen one of them', { resolution: 'ambiguous' }, { selected: true, instrumentId: 'b' }, undefined],
])('a position with %s', (_name, fields, draft, blocker) => {
  const candidates = ['a', 'b'].map((id) => ({ instrumentId: id, name: id, displaySymbol: id }))
  const op: ReviewOp = { op: 'add_holding', selected: true, quantity: 1, avgCost: 2, candidates, ...fields }
  // With a resolution the plan looks only at the chosen candidate, so an instrument is given just
  // to rows without one.
  const settled = op.resolution ? op : { ...op, instrument: candidates[0]! }
  expect(planReviewOp(settled, draft as never, draft !== undefined).blocker).toBe(blocker)
})

test('nothing is written into a day whose load was cut off', async () => {
  const { change } = await openReview()
  const { execute, outcome } = change([{ op: 'append_note', selected: true, step: 'conclusion', text: 'Calm day' }])
  // Switching the market in the middle of loading makes the load fail, which `loadDay` turns into
  // an error.
  const stopSwitching = useReviewWorkspaceStore.subscribe(({ cloudLoading }) => {
    if (cloudLoading) review().setReviewMarket('HK')
  })
  await expect(execute()).rejects.toThrow('could not be synced')
  stopSwitching()
  review().setReviewMarket('CN')
  // The error came before `begin`, so nothing is noted as started and the same action can be
  // executed again.
  expect([look().note, outcome()]).toEqual(['', 'pending'])
  await execute()
  expect([look().note, outcome()]).toEqual(['Calm day', 'applied applied'])
})
