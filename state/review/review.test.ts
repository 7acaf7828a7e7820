/*
 * Runs review tabs against a started test service and checks what reaches the store, the device
 * and the account's other devices. Outages are made by replacing a tab's `network`, which holds
 * until it is replaced again. `ReviewTab.open` without a device stands for another device, which
 * can learn of changes only through the service, while `reload` and `openSibling` go on with the
 * same device's storage. Once the connection is back, `hydrateFromCloud` sends what is owed as
 * well as loading the day, so an empty `outbox` after it shows that the changes have arrived.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { activeWatchItems } from '#packages/core/review/records/watchItems.ts'
import { loseAnswer, offline, ReviewTab } from './review.testing.ts'

/**
 * Registers a new account on each call, so no test finds the records of another. The tab has
 * already read its device's storage when it is returned.
 */
async function openReview() {
  const service = await startTestServices()
  const account = await service.register()
  return { service, account, tab: await ReviewTab.open(service, account) }
}

const share = { symbol: '600519.SH', name: 'Share', market: 'SH' }

// The quantity shows both losses and doubles: 100 + 50 = 150, whereas a missing trade gives less
// and a repeated one more.
test('a trade that was made offline outlasts a crash, and arrives once', async () => {
  const { tab, service, account } = await openReview()
  tab.network = offline
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  const { id, trades } = tab.state.holdings[0]!
  // `trades` stands for the whole list, so the earlier trade has to be passed again. Leaving one
  // out deletes it, as the next test does on purpose.
  tab.state.updateHolding(id, { trades: [...trades, entry('buy 50 @10')] })
  await tab.review.outbox.settle()

  // Reloading blocks any later write of the full record. The 150 must therefore come from what was
  // stored before the tab ended, which includes the small entry that is written at each change.
  const next = await tab.reload()
  expect(next.state.holdings[0]).toMatchObject({ quantity: 150 })
  // The service carries out the request, but the tab hears of a failure and must go on owing the
  // change. The sending after this one is thus a repetition, and the quantity has to stay at 150.
  next.network = loseAnswer
  expect(await next.state.replayOutbox()).toBe(false)
  next.network = (pass) => pass()
  expect(await next.state.hydrateFromCloud()).toBe(true)
  expect(next.state).toMatchObject({ outbox: [], cloudError: null, holdings: [{ id, quantity: 150 }] })

  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()
  expect(other.state.holdings).toEqual(next.state.holdings)
})

test('a trade that a second tab deletes stays deleted, though the clock was set back since it was made', async () => {
  const { tab } = await openReview()
  // A sibling shares the device's storage, so the two tabs can exchange changes while neither
  // reaches the service.
  const second = await tab.openSibling()
  const kept = entry('buy 100 @10')
  tab.state.upsertHolding({ ...share, trades: [kept] })
  await tab.review.outbox.settle()
  for (const each of [tab, second]) each.network = offline
  const { id } = tab.state.holdings[0]!
  tab.state.updateHolding(id, { trades: [kept, entry('buy 7 @10')] })
  // The record is otherwise written only after a pause of seconds. Flushing makes the new trade
  // readable for the second tab at once, and 100 + 7 = 107 proves that it has taken it in.
  await tab.review.storage.flush()
  await second.review.storage.read()
  expect(second.state.holdings).toMatchObject([{ quantity: 107 }])
  // The deletion now bears a time one minute before the trade was made. If the later time simply
  // won, the trade of 7 would return. Without fake timers switched on, this call changes only the
  // date, so timeouts keep running.
  vi.setSystemTime(Date.now() - 60_000)
  onTestFinished(() => void vi.useRealTimers())
  second.state.updateHolding(id, { trades: [kept] })

  second.network = (pass) => pass()
  await second.state.hydrateFromCloud()
  expect(second.state).toMatchObject({ outbox: [], holdings: [{ quantity: 100 }] })
})

test('all that a day says is on the next device as it was written', async () => {
  const { tab, service, account } = await openReview()
  // `write` is a snapshot used for its actions alone. Its data stay as they were here, which is
  // why the holding's id below is read from `tab.state` again.
  const { reviewDate, ...write } = tab.state
  write.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  const holdingId = tab.state.holdings[0]!.id
  const verdict = { decision: 'reduce', conclusion: 'Too heavy', thesisValidity: 'weaker' } as const
  // Each field comes from a control of its own.
  for (const [field, value] of Object.entries(verdict)) write.updateHoldingReview(holdingId, { [field]: value })
  const notes = { market: 'Quiet', plan: 'Wait' }
  for (const [key, text] of Object.entries(notes)) write.updateNote(key as keyof typeof notes, text)
  const plan = { stance: 'core', priceLevel: '10', condition: 'volume', reason: 'trend' } as const
  // Four calls with one field each must build up a single item for the symbol. A call that
  // replaced the item would leave only `reason`.
  for (const [field, value] of Object.entries(plan)) write.upsertBattlePlanItem(share.symbol, { [field]: value })
  write.setBattleMemo('Calm')
  write.toggleMarketCheck('breadth')
  const watched = { ...share, source: 'dragon', sourceLabel: 'List' } as const
  write.upsertWatchItem(watched)
  write.updateWatchItemNote(share.symbol, 'Above 10')
  await tab.review.outbox.settle()

  // A new device starts with empty storage, so everything compared below has travelled through the
  // service.
  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()
  expect(other.state.notesByDate[reviewDate]).toMatchObject(notes)
  expect(other.state.holdingReviewsByDate[reviewDate]).toMatchObject([{ holdingId, ...verdict }])
  expect(other.state.workflowByDate[reviewDate]).toMatchObject({
    watchItems: [{ ...watched, note: 'Above 10', status: 'active' }],
    battlePlanItems: [{ symbol: share.symbol, ...plan }],
    battleMemo: 'Calm',
    marketChecks: { breadth: true },
  })
})

test('a long note that is changed after every reload while offline still arrives', async () => {
  let { tab } = await openReview()
  for (const version of [1, 2, 3, 4]) {
    tab = await tab.reload()
    // Each reload makes a new tab whose network passes requests again, so the outage has to be set
    // anew every time.
    tab.network = offline
    // Only the last digit differs between the four texts, so a long note is owed again and again
    // for a change of one character.
    tab.state.updateNote('plan', `${'x'.repeat(20_000)} ${version}`)
    await tab.review.outbox.settle()
  }
  tab.network = (pass) => pass()
  await tab.state.hydrateFromCloud()
  // Comparing both values in one object shows the error as well when something is still owed.
  expect({ owed: tab.state.outbox.length, error: tab.state.cloudError }).toEqual({ owed: 0, error: null })
})

// The rows differ in what the service knows. With no connection it has seen nothing of the second
// device's edits; with lost answers it has carried them out, and the same edits come to it again
// later.
test.each([
  { connection: 'no connection', network: offline },
  { connection: 'lost answers', network: loseAnswer },
])(
  'with $connection, a tab keeps what is typed there, and brings back no line that another device removes',
  async (row) => {
    const { tab, service, account } = await openReview()
    let second = await ReviewTab.open(service, account)
    // The note and the memo get the same text, because both are merged line by line and must give
    // the same result.
    const write = async ({ state, review }: ReviewTab, text: string) => {
      state.updateNote('plan', text)
      state.setBattleMemo(text)
      await review.outbox.settle()
    }
    await write(tab, 'removed\nput back')
    await second.state.hydrateFromCloud()
    second.network = row.network
    // This removal reaches the service while the second device still has both lines.
    await write(tab, 'put back')
    // The second device takes out "put back" and restores it in the next write. The line must
    // survive its own passing removal, whereas "removed", which was there from the start, must not
    // return just because this device still shows it.
    await write(second, 'removed')
    await write(second, 'removed\nput back\ntyped')
    second = await second.reload()
    second.network = row.network
    // The edit continues after a reload, so "typed" becomes "typed on" on top of changes that an
    // earlier tab left unsent. The result has to hold the newer line alone.
    await write(second, 'removed\nput back\ntyped on')
    second.network = (pass) => pass()
    await second.state.hydrateFromCloud()
    const { notesByDate, workflowByDate, reviewDate } = second.state
    const text = 'put back\ntyped on'
    expect([notesByDate[reviewDate], workflowByDate[reviewDate]]).toMatchObject([{ plan: text }, { battleMemo: text }])
  },
)

test('what is written while unsent changes go out needs nobody’s attention', async () => {
  const { tab } = await openReview()
  tab.network = offline
  tab.state.setInitialCapital(1000)
  await tab.review.outbox.settle()
  // The first request to go out adds capital in the middle of the sending. The check for an empty
  // ledger keeps later requests from adding it again.
  tab.network = async (pass, path) => {
    if (tab.state.capitalLedger.length === 0) tab.state.addCapital(500)
    // The day is read once both have arrived.
    if (path.includes('workspace')) await tab.review.outbox.settle()
    return pass()
  }
  await tab.state.hydrateFromCloud()
  // The late change has left the outbox too, and no error remains that would ask the user to act.
  expect(tab.state).toMatchObject({ outbox: [], cloudError: null, capitalLedger: [{ amount: 500 }] })
})

test('what the service refuses stays with its reason, lets all else pass, and is settled by a correction', async () => {
  const { tab } = await openReview()
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  const { id, trades } = tab.state.holdings[0]!
  // The note of 2001 characters is what the service refuses. The trade keeps its `id` in the
  // correction below, so that one replaces this one instead of adding a third.
  const wrong = entry('buy 1 @1', { note: 'x'.repeat(2001) })
  tab.state.updateHolding(id, { trades: [...trades, wrong] })
  tab.state.updateHolding(id, { thesis: 'sound' })
  await tab.review.outbox.settle()
  // Capital is sent after the refusal and must not be held up by it. It is missing from the outbox
  // below, where only the two changes of the holding remain.
  tab.state.addCapital(500)
  await tab.review.outbox.settle()
  expect(tab.state.cloudError).toContain('note')
  await tab.state.hydrateFromCloud()
  expect(tab.state.outbox.map(({ kind, refusal }) => [kind, refusal !== undefined])).toEqual([
    ['holding', true],
    ['holding', true],
  ])
  // Loading the day must not drop the refused trade from the screen. The empty object matches the
  // first trade whatever it holds.
  expect(tab.state).toMatchObject({ cloudRetryable: false, holdings: [{ trades: [{}, { id: wrong.id }] }] })
  expect(tab.state.cloudError).toContain('note')

  tab.state.updateHolding(id, { trades: [...trades, { ...wrong, note: 'short' }] })
  await tab.review.outbox.settle()
  await tab.state.hydrateFromCloud()
  // The thesis was held back together with the bad trade and arrives with the correction. The
  // quantity is 100 + 1 = 101.
  expect(tab.state).toMatchObject({ outbox: [], cloudError: null, holdings: [{ thesis: 'sound', quantity: 101 }] })
})

test('a full account keeps what it could not take on the device, and takes it once there is room', async () => {
  const { tab, service, account } = await openReview()
  const long = 'x'.repeat(5000)
  tab.state.updateNote('plan', long)
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  await tab.review.outbox.settle()
  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()
  other.network = offline
  // This note is made offline so that it is still owed when the account becomes full.
  other.state.updateNote('market', long)
  await other.review.outbox.settle()

  const fullBytes = 2 ** 31
  // The counter is set directly to 2,147,483,648 bytes, so the limit is met without storing that
  // much.
  service.operations.database.run('UPDATE countedBytes SET bytes = ? WHERE owner = ?', fullBytes, account.id)
  other.network = (pass) => pass()
  await other.state.hydrateFromCloud()
  // The refused entry keeps the full text, which is then the only copy of the note.
  expect(other.state.outbox).toMatchObject([{ kind: 'note', content: long, refusal: expect.stringContaining('2 GB') }])
  expect(other.state.cloudError).toContain('2 GB')

  // A full account must still accept a change that makes a note shorter, here from 5000 characters
  // to 5.
  tab.state.updateNote('plan', 'short')
  await tab.review.outbox.settle()
  expect(tab.state).toMatchObject({ outbox: [], cloudError: null })
  other.state.deleteHolding(other.state.holdings[0]!.id)
  // Nothing hydrates this device again, so the sending set off by the deletion has to take the
  // refused note along. That happens in the background, hence the polling.
  await expect.poll(() => other.state).toMatchObject({ outbox: [], cloudError: null })
})

test('a ledger that was cleared elsewhere takes the offline changes of its records with it', async () => {
  const { tab, service, account } = await openReview()
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  tab.state.setInitialCapital(1000)
  await tab.review.outbox.settle()
  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()

  tab.network = offline
  const [old] = tab.state.holdings
  // This change and the next concern what the clearing removes and must vanish with it. The
  // purchase of 7 after them is new and must stay.
  tab.state.updateHolding(old!.id, { thesis: 'late' })
  tab.state.setInitialCapital(2000)
  tab.state.upsertHolding({ ...share, trades: [entry('buy 7 @10')] })
  // Which of two initial capitals is the newer is decided by their times, and the stamps of one tab run a little ahead.
  vi.setSystemTime(Date.now() + 1000)
  onTestFinished(() => void vi.useRealTimers())
  await other.review.clearLedger()
  expect(other.state).toMatchObject({ holdings: [], initialCapital: 0, capitalLedger: [] })

  tab.network = (pass) => pass()
  await tab.state.hydrateFromCloud()
  // A capital of 2000 would mean that the offline change had outlived the clearing, and a quantity
  // of 107 that the old trade had come back.
  expect(tab.state).toMatchObject({ outbox: [], initialCapital: 0, holdings: [{ quantity: 7 }] })
  await other.state.hydrateFromCloud()
  expect(other.state.holdings).toEqual(tab.state.holdings)
})

test('whoever names a day gets it, whatever else is loaded meanwhile', async () => {
  const { tab, service, account } = await openReview()
  // Both days have the same date and differ only in market, so a mix-up of the two would show in
  // the plans.
  const days = (['US', 'HK'] as const).map((market) => ({ date: tab.state.reviewDate, market }))
  const other = await ReviewTab.open(service, account)
  for (const day of days) other.state.onDay(day).updateNote('plan', day.market)
  await other.review.outbox.settle()

  const named = days.map((day) => tab.state.hydrateFromCloud(day))
  // The first request to come through here restores the plain network before it starts another
  // load. Exactly one load of the shown day therefore runs in between.
  tab.network = async (pass) => {
    tab.network = (next) => next()
    void tab.state.hydrateFromCloud()
    return pass()
  }
  // Neither named load may give way to the other or to the unnamed one.
  expect(await Promise.all(named)).toEqual([true, true])
  expect(days.map((day) => tab.state.onDay(day).notesByDate[day.date]?.plan)).toEqual(['US', 'HK'])
})

test('an answer that comes after the user has changed changes nothing', async () => {
  const { tab } = await openReview()
  let answer = () => {}
  // The request is held back and passed on only when `answer` is called. Each new request replaces
  // `answer`, so it releases the latest one.
  tab.network = (pass) => new Promise((resolve) => (answer = () => resolve(pass())))
  tab.state.upsertHolding({ ...share, trades: [entry('buy 100 @10')] })
  const loading = tab.state.hydrateFromCloud()
  // The reset comes while the load is waiting, so the answer belongs to a user who is no longer
  // there.
  tab.review.reset()
  answer()
  expect(await loading).toBe(false)
  expect(tab.state).toMatchObject({ holdings: [], outbox: [], cloudError: null, cloudLoading: false })
})

// `asked` counts the requests to reopen. Removing the watch items makes the day a draft without
// such a request, while reopening sends one and keeps the items.
test.each([
  { name: 'once its watch items are gone', act: 'removeAllWatchItems', asked: 0, watched: [], carriedFrom: 'cleared' },
  { name: 'when it is opened again', act: 'reopenReview', asked: 1, watched: [share.symbol], carriedFrom: null },
] as const)('a completed day is a draft again $name, on every device', async ({ act, asked, watched, carriedFrom }) => {
  const { tab, service, account } = await openReview()
  tab.state.upsertWatchItem(share)
  // Completing twice gives version 2, whose mutation id is the one that the second call returned.
  const ids = [1, 2].map((completedAt) => tab.state.completeReview({ completedAt }))
  await tab.review.outbox.settle()
  const { reviewDate } = tab.state
  expect(tab.state.snapshotsByDate[reviewDate]).toMatchObject({ version: 2, clientMutationId: ids[1] })
  tab.state[act]()
  await tab.review.outbox.settle()
  expect(tab.sent.filter((path) => path.includes('reopen'))).toHaveLength(asked)

  const other = await ReviewTab.open(service, account)
  await other.state.hydrateFromCloud()
  for (const { state } of [tab, other]) {
    // The day is a draft again, yet its version stays at 2, so the completed snapshots still
    // count.
    expect(state.sessionsByDate[reviewDate]).toMatchObject({ status: 'draft', currentSnapshotVersion: 2 })
    const workflow = state.workflowByDate[reviewDate]!
    expect(workflow).toMatchObject({ completedAt: null, watchCarryFromDate: carriedFrom })
    expect(activeWatchItems(workflow.watchItems).map(({ symbol }) => symbol)).toEqual(watched)
  }
})

test('another market has its own days, and the first one comes back as it was left', async () => {
  const { tab } = await openReview()
  tab.state.updateNote('plan', 'mainland')
  tab.state.setActiveStep('dragon')
  tab.state.setReviewMarket('US')
  // It has no such step.
  expect(tab.state.activeStep).toBe('market')
  tab.state.updateNote('plan', 'America')
  const planOf = () => tab.state.notesByDate[tab.state.reviewDate]?.plan
  expect(planOf()).toBe('America')
  tab.state.setReviewMarket('CN')
  expect(planOf()).toBe('mainland')
  // The cast gets an unknown market past the type check. The store must ignore it and stay with
  // the current one.
  tab.state.setReviewMarket('MARS' as 'CN')
  expect(tab.state.reviewMarket).toBe('CN')
})
