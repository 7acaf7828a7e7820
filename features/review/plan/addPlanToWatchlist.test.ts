/*
 * Checks which message follows from each result of adding stocks in bulk. The store's action is
 * replaced by one that returns the given counts, while the group is a real one, since its name is
 * looked up.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { addPlanToWatchlist } from './addPlanToWatchlist.ts'

afterEach(() => void vi.restoreAllMocks())

const NONE = { success: 0, duplicate: 0, grouped: 0, noData: 0, failed: 0 }

// In the second row noData and failed make up the "not added 2". The duplicate is in neither
// number.
test.each([
  { outcome: { success: 1, grouped: 2 }, told: 'Added to "Plan": 3' },
  { outcome: { success: 1, duplicate: 1, noData: 1, failed: 1 }, told: 'Added 1, not added 2' },
  { outcome: { duplicate: 3 }, told: 'All are in "Plan" already' },
])('the user hears "$told"', async ({ outcome, told }) => {
  await speak('en')
  await openWorkspace()
  workspace().addWatchlistGroup('Plan')
  useAppStore.setState({ addManyToWatchlist: async () => ({ ...NONE, ...outcome }) })
  const heard: string[] = []
  for (const kind of ['success', 'info', 'warning'] as const) {
    vi.spyOn(queuedToast, kind).mockImplementation((title) => String(heard.push(String(title))))
  }
  // The id must belong to an existing group, or the function returns before it adds or says
  // anything.
  await addPlanToWatchlist([usStock('A')], workspace().watchlistGroups[0]!.id)
  expect(heard).toEqual([told])
})
