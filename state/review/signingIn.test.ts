/*
 * Signs users in and out of one page and checks whose review each change ends up in. What a guest
 * writes joins the account that signs in next, and what an account writes stays with it. Unlike
 * separate tabs, all users here pass through the page's single store, so each change of user must
 * empty it and fill it again. The joined state is checked right after `signIn`, and again after
 * `hydrateFromCloud` has exchanged it with the service.
 */
import { expect, onTestFinished, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { registerNoteEditFlush } from './pendingNoteEdits.ts'
import { OWED_KEY } from './storage/reviewKeys.ts'
import { useReviewWorkspaceStore } from './useReviewWorkspaceStore.ts'

/**
 * Reads the store afresh on each call, since a state kept from before a sign-in would show the
 * earlier user.
 */
const review = () => useReviewWorkspaceStore.getState()
const share = { name: 'Share', market: 'SH' }

test("a guest's ledger moves into the account that signs in, and into no other", async () => {
  const service = await startTestServices()
  const [ann, bob] = [await service.register(), await service.register()]
  const page = await openCloudPage(service, ann)
  review().upsertHolding({ ...share, symbol: '600519.SH', trades: [entry('buy 100 @10')] })
  review().setInitialCapital(5000)
  // Sends Ann's ledger before she leaves, and the guest then has to start from an empty one.
  await review().hydrateFromCloud()
  await page.signOut()
  expect(review()).toMatchObject({ holdings: [], initialCapital: 0 })

  const countSent = () => page.requests.filter(({ route }) => route.startsWith('review')).length
  const sent = countSent()
  review().upsertHolding({ ...share, symbol: '000001.SZ', trades: [entry('buy 7 @10')] })
  review().updateHolding(review().holdings[0]!.id, { thesis: 'as a guest' })
  // The service hears of the removal first, which the guest has taken back.
  const { id } = review().holdings[0]!
  review().deleteHolding(id)
  // Clearing `deletedAt` restores the same holding under its old id, so the account must end up
  // with it present.
  review().updateHolding(id, { deletedAt: null })
  review().setInitialCapital(300)
  review().updateNote('plan', 'guest')
  // A guest has no account to send to, so none of these changes may cause a review request.
  expect(countSent()).toBe(sent)

  await page.signIn(ann)
  // An account can have only one initial capital. Ann's 5000 stands, and the guest's 300 is kept
  // as a deposit beside it.
  const joined = { initialCapital: 5000, capitalLedger: [{ type: 'deposit', amount: 300 }] }
  const holdings = [{ symbol: '000001.SZ', thesis: 'as a guest', deletedAt: null }, { symbol: '600519.SH' }]
  expect(review()).toMatchObject({ ...joined, holdings })
  // By this, the page tells the service also when nobody opens the review.
  expect(readStoredJson(OWED_KEY)).toBe(true)
  expect(await review().hydrateFromCloud()).toBe(true)
  expect(review()).toMatchObject({ ...joined, holdings, outbox: [] })
  expect(readStoredJson(OWED_KEY)).toBeUndefined()
  expect(review().notesByDate[review().reviewDate]).toMatchObject({ plan: 'guest' })

  await page.signOut()
  expect(review().holdings).toEqual([])
  await page.signIn(bob)
  await review().hydrateFromCloud()
  // Bob signs in on the same page and must find neither Ann's records nor the guest's.
  expect(review()).toMatchObject({ holdings: [], initialCapital: 0, capitalLedger: [] })
})

test("what a guest decides about a day joins the account's own decisions as soon as they sign in", async () => {
  const service = await startTestServices()
  const ann = await service.register()
  const page = await openCloudPage(service, ann)
  const day = () => review().workflowByDate[review().reviewDate]
  review().updateWorkflow((workflow) => ({ ...workflow, positionPct: 30, battleMemo: 'as Ann' }))
  await review().hydrateFromCloud()
  await page.signOut()
  review().setBattleMemo('as a guest')
  await page.signIn(ann)
  // The position is Ann's, as the guest set none. The two memos are joined line by line, hers
  // first.
  const joined = { positionPct: 30, battleMemo: 'as Ann\nas a guest' }
  expect(day()).toMatchObject(joined)
  await review().hydrateFromCloud()
  // Loading from the service must not append the guest's line a second time.
  expect(day()).toMatchObject(joined)
})

test('a note that is still being typed at a sign-out stays with its account', async () => {
  const service = await startTestServices()
  const [ann, bob] = [await service.register(), await service.register()]
  const page = await openCloudPage(service, ann)
  let draft = 'typed by Ann'
  // The flush writes the draft to whichever user the store holds at that moment, so it has to run
  // before the store changes hands. Emptying the draft keeps later flushes from writing it again
  // for the next user.
  const release = registerNoteEditFlush(() => {
    if (draft) review().updateNote('plan', draft)
    draft = ''
  })
  // The registration outlives the test unless it is released.
  onTestFinished(release)
  const plan = () => review().notesByDate[review().reviewDate]?.plan ?? ''

  await page.signOut()
  const asGuest = plan()
  await page.signIn(bob)
  await review().hydrateFromCloud()
  const asBob = plan()
  await page.signOut()
  await page.signIn(ann)
  await review().hydrateFromCloud()
  // The three plans are compared together, so a failure shows at once which user received the
  // text.
  expect({ asGuest, asBob, asAnn: plan() }).toEqual({ asGuest: '', asBob: '', asAnn: 'typed by Ann' })
})
