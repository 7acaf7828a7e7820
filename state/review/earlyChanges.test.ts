// What is done before the stored review has been read, as on a slow device.
import { expect, onTestFinished, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { registerNoteEditFlush } from './pendingNoteEdits.ts'
import { loseAnswer, offline, ReviewTab } from './review.testing.ts'

/**
 * A fixed past date, so it differs from the present one that opening the window picks.
 */
const OLD_DATE = '2026-03-02'

/** A guest, who has the only copy, last looked at an old date. The window opens while that is still being read. */
async function openWhileReading() {
  const tab = await ReviewTab.open(await startTestServices(), null)
  const today = tab.state.reviewDate
  tab.state.updateNote('plan', 'of today')
  tab.state.updateWorkflow((workflow) => ({ ...workflow, positionPct: 30 }))
  tab.state.setReviewDate(OLD_DATE)
  tab.state.setActiveStep('stock')
  tab.state.updateNote('plan', 'of old')
  // The reset forgets what is in memory, so all of it has to be stored first.
  await tab.review.storage.flush()
  tab.review.reset()
  // The read is begun but not awaited, so the window opens in the middle of it. Callers get the
  // promise and decide what happens before it ends.
  const reading = tab.review.storage.read()
  tab.state.open()
  return { tab, today, reading }
}

test('a note that is being typed stays with its day, beside what the day and the last one shown had', async () => {
  const { tab, today, reading } = await openWhileReading()
  // Emptied once handed over, so a further flush doesn't write the same text again.
  let draft = 'typed'
  const release = registerNoteEditFlush(() => {
    if (draft) tab.state.updateNote('plan', draft)
    draft = ''
  })
  // Releases the registration even when an expectation fails, so it can't reach into another test.
  onTestFinished(release)
  await reading
  const { notesByDate, reviewDate } = tab.state
  // The old day was the last one shown in storage, but the draft belongs to the present day, where
  // it is added below the stored note.
  expect({ reviewDate, old: notesByDate[OLD_DATE]?.plan, today: notesByDate[today]?.plan }).toEqual({
    reviewDate: today,
    old: 'of old',
    today: 'of today\ntyped',
  })
})

test('a mark that is set early leaves the rest of the day as it was stored', async () => {
  const { tab, today, reading } = await openWhileReading()
  // Set before the stored workflow is there. The stored position of 30 shows that the early change
  // was merged into that day and did not replace it.
  tab.state.toggleMarketCheck('breadth')
  await reading
  expect(tab.state.workflowByDate[today]).toMatchObject({ marketChecks: { breadth: true }, positionPct: 30 })
})

test.each(['a guest', 'an account'])('a memo that is typed early stands below the stored one, for %s', async (user) => {
  const service = await startTestServices()
  const tab = await ReviewTab.open(service, user === 'a guest' ? null : await service.register())
  const memo = () => tab.state.workflowByDate[tab.state.reviewDate]?.battleMemo
  tab.state.setBattleMemo('stored')
  // The outbox is settled before the flush, so the stored state already reflects the answers of
  // the service.
  await tab.review.outbox.settle()
  await tab.review.storage.flush()
  tab.review.reset()
  const reading = tab.review.storage.read()
  tab.state.setBattleMemo('typed')
  await reading
  expect(memo()).toBe('stored\ntyped')
  // The second look comes after a load from the service, which must neither drop a line nor add
  // one twice.
  await tab.state.hydrateFromCloud()
  expect(memo()).toBe('stored\ntyped')
})

test.each([
  { connection: 'no connection', network: offline },
  { connection: 'lost answers', network: loseAnswer },
])('with $connection, a stored line that is removed after early typing stays removed', async ({ network }) => {
  const service = await startTestServices()
  const tab = await ReviewTab.open(service, await service.register())
  // Writes one text as both memo and note, since both have to follow the same rule, and waits
  // until the outbox has settled.
  const write = async (text: string) => {
    tab.state.setBattleMemo(text)
    tab.state.updateNote('plan', text)
    await tab.review.outbox.settle()
  }
  await write('stored')
  await tab.review.storage.flush()
  tab.review.reset()
  const reading = tab.review.storage.read()
  // The connection changes after "stored" has reached the service, so the service holds a line
  // that the user is about to remove.
  tab.network = network
  // write sets its texts synchronously when it is called, so they are there before the read ends.
  await Promise.all([write('typed'), reading])
  // By now the early text stands below the stored one. Writing "typed" alone therefore removes the
  // stored line, as a user would by deleting it.
  await write('typed')
  // With the connection back, the load must not bring the removed line in again from the service.
  tab.network = (pass) => pass()
  await tab.state.hydrateFromCloud()
  const { workflowByDate, notesByDate, reviewDate } = tab.state
  expect({ memo: workflowByDate[reviewDate]?.battleMemo, note: notesByDate[reviewDate]?.plan }).toEqual({
    memo: 'typed',
    note: 'typed',
  })
})

test.each(['a guest', 'an account'])(
  'a stock that is added early keeps its stored remark and stage, for %s',
  async (user) => {
    const service = await startTestServices()
    const tab = await ReviewTab.open(service, user === 'a guest' ? null : await service.register())
    const stock = { symbol: '600519.SH', name: 'Share', market: 'SH' }
    const watched = () => tab.state.workflowByDate[tab.state.reviewDate]?.watchItems
    tab.state.upsertWatchItem(stock)
    tab.state.updateWatchItemNote(stock.symbol, 'stored')
    // Sets the stage directly, so the check covers a second stored field beside the remark.
    tab.state.updateWorkflow(({ watchItems, ...workflow }) => ({
      ...workflow,
      watchItems: watchItems.map((item) => ({ ...item, stage: 'kept', addedAt: 1 })),
    }))
    await tab.review.outbox.settle()
    await tab.review.storage.flush()
    tab.review.reset()
    const reading = tab.review.storage.read()
    // Adds the same symbol again while the stored item is still unknown to this tab.
    tab.state.upsertWatchItem(stock)
    await reading
    // A match on arrays also compares their length, so a doubled stock would fail here.
    const kept = [{ symbol: stock.symbol, note: 'stored', stage: 'kept', status: 'active' }]
    expect(watched()).toMatchObject(kept)
    await tab.state.hydrateFromCloud()
    expect(watched()).toMatchObject(kept)
  },
)

test('a device that has not read the day changes of a watched stock only what the user sets there', async () => {
  const service = await startTestServices()
  const account = await service.register()
  // Both devices open before anything is written, so the second one doesn't know what the first
  // adds later.
  const [first, second] = [await ReviewTab.open(service, account), await ReviewTab.open(service, account)]
  const stock = { symbol: '600519.SH', name: 'Share', market: 'SH' }
  // Looks through the first device: the second must have sent its changes before the first one
  // loads them.
  const stored = async () => {
    await second.review.outbox.settle()
    await first.state.hydrateFromCloud()
    return first.state.workflowByDate[first.state.reviewDate]?.watchItems[0]
  }
  first.state.upsertWatchItem(stock)
  first.state.updateWatchItemNote(stock.symbol, 'theirs')
  await first.review.outbox.settle()

  second.state.upsertWatchItem(stock)
  // Removing changes the status alone. The remark of the first device stays, although the second
  // has never seen it.
  second.state.removeWatchItem(stock.symbol)
  expect(await stored()).toMatchObject({ note: 'theirs', status: 'removed' })
  second.state.updateWatchItemNote(stock.symbol, 'mine')
  expect(await stored()).toMatchObject({ note: 'mine' })
  // An emptied remark is taken away as a field and doesn't stay as an empty text.
  second.state.updateWatchItemNote(stock.symbol, '')
  expect(await stored()).not.toHaveProperty('note')
})

test('a plan that is begun on a device that has not read the day adds to the stored one', async () => {
  const service = await startTestServices()
  const account = await service.register()
  const [first, second] = [await ReviewTab.open(service, account), await ReviewTab.open(service, account)]
  const stored = async () => {
    await second.review.outbox.settle()
    await first.state.hydrateFromCloud()
    return first.state.workflowByDate[first.state.reviewDate]?.battlePlanItems
  }
  first.state.upsertBattlePlanItem('600519.SH', { stance: 'core', reason: 'theirs', condition: 'theirs' })
  await first.review.outbox.settle()
  // Names the condition alone, so the stance and reason from the other device have to survive.
  second.state.upsertBattlePlanItem('600519.SH', { condition: 'mine' })
  expect(await stored()).toMatchObject([{ stance: 'core', reason: 'theirs', condition: 'mine' }])
  second.state.upsertBattlePlanItem('600519.SH', { condition: '' })
  expect(await stored()).toMatchObject([{ stance: 'core', reason: 'theirs' }])
  second.state.removeBattlePlanItem('600519.SH')
  // After a removal the plan starts anew: the stance is "observe" and no longer the stored "core".
  second.state.upsertBattlePlanItem('600519.SH', { priceLevel: '9' })
  expect(await stored()).toMatchObject([{ stance: 'observe', priceLevel: '9' }])
})

test('the date that is chosen early stays, also when it is chosen back', async () => {
  const chosen = await openWhileReading()
  chosen.tab.state.setReviewDate('2026-03-05')
  await chosen.reading
  expect(chosen.tab.state).toMatchObject({ reviewDate: '2026-03-05', notesDate: '2026-03-05' })

  const back = await openWhileReading()
  // Choosing back ends on the very date that opening had set, so the date alone doesn't show that
  // the user chose it. Still, the stored old date must not replace it.
  back.tab.state.setReviewDate('2026-03-05')
  back.tab.state.setReviewDate(back.today)
  await back.reading
  expect(back.tab.state.reviewDate).toBe(back.today)
})

test('the step that is chosen early stays, whichever the window was opened on or has shown last', async () => {
  const { tab, reading } = await openWhileReading()
  // Three steps compete: the stored "stock", the "news" the window is opened on and the "market"
  // chosen last. The last choice wins.
  tab.state.open('news')
  tab.state.setActiveStep('market')
  await reading
  expect(tab.state.activeStep).toBe('market')
})

test.each([
  { act: 'close', isOpen: false, isMinimized: false },
  { act: 'minimize', isOpen: true, isMinimized: true },
] as const)('after an early "$act", the window does not come back by itself', async ({ act, ...left }) => {
  // The window is already open and waits for the read, whose end must not undo what the user does
  // meanwhile. After closing, open gives up its remaining work. After minimizing, it fills the day
  // but leaves the window put away.
  const { tab, reading } = await openWhileReading()
  tab.state[act]()
  await reading
  expect(tab.state).toMatchObject(left)
})
