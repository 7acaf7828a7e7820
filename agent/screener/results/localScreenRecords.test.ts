/*
 * Checks that screen results outlive the page and stay apart where they must: by conversation, and
 * for a chat not yet begun, by tab. Both tests save through one call and read back through
 * another, and they pick the user or the tab on the shared `persistenceManager` first, since the
 * storage calls name neither.
 */
import { expect, test } from 'vitest'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { TestDevice } from '#state/persistence/storage.testing.ts'
import {
  loadLocalScreenResults,
  moveLocalScreenResults,
  NEW_CONVERSATION,
  saveLocalScreenResults,
  type LocalScreenRecord,
} from './localScreenRecords.ts'

const recordOf = (id: string, createdAt: number): LocalScreenRecord => {
  return { id, createdAt, spec: {}, specHash: '0123456789abcdef', tradeDate: '2026-03-06', afterTurnId: null }
}

test('two tabs keep what each has found in one conversation', async () => {
  persistenceManager.setNamespace('ada')
  const [here, there] = [recordOf('here', 1), recordOf('there', 2)]
  // Neither save knows of the other's record, so both survive only if a save adds to what is
  // stored.
  await Promise.all([saveLocalScreenResults('talk', [here]), saveLocalScreenResults('talk', [there])])
  expect(await loadLocalScreenResults('talk')).toEqual([here, there])
  const edited = { ...here, edited: true }
  // The third argument is what this tab held before. A record in it that is absent from the second
  // argument is removed, as happens to `there` next.
  await saveLocalScreenResults('talk', [edited], [here])
  await saveLocalScreenResults('talk', [], [there])
  expect(await loadLocalScreenResults('talk')).toEqual([edited])
})

test('a chat without a question keeps its screens in its own tab, until its conversation has them', async () => {
  const device = new TestDevice()
  device.recordUser('ada')
  const tab = device.openTab()
  persistenceManager.open(tab)
  const screens = [recordOf('screen', 1)]
  await saveLocalScreenResults(NEW_CONVERSATION, screens)
  persistenceManager.open(device.openTab())
  expect(await loadLocalScreenResults(NEW_CONVERSATION)).toEqual([])

  // A tab opened on the same session store sees the screens again, as after a reload.
  persistenceManager.open(device.openTab(tab.sessionStore))
  expect(await loadLocalScreenResults(NEW_CONVERSATION)).toEqual(screens)
  // Not awaited on purpose: the reads that follow at once must already see the move.
  void moveLocalScreenResults('talk')
  const [next, talk] = await Promise.all([NEW_CONVERSATION, 'talk'].map(loadLocalScreenResults))
  expect({ next, talk }).toEqual({ next: [], talk: screens })
})
