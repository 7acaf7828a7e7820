/*
 * Puts the auth and review stores into one state per row, opens the details through the button
 * named by the row's label, and compares the texts inside. Both stores are shared by the cases, so
 * each case sets login and sync fields anew before it renders.
 */
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ReviewSyncStatus } from './ReviewSyncStatus.tsx'

/** Whole entries, since the review is stored after a few seconds, and drops what it can't tell apart. */
const OWED = ['A', 'B'].map((name, ts) => ({
  kind: 'deleteHolding' as const,
  holdingId: name,
  id: name,
  ts,
  writeId: name,
  series: name,
}))
const KEPT = 'Everything you write is saved on this device first and then synced to your account.'
const REFUSED = 'The service did not accept a change. It is still on this device.'

beforeEach(async () => {
  await Promise.all([speak('en'), openWorkspace()])
})

// The rows also fix which label wins. A running sync hides the pending count on the button but
// keeps it in the details, and an error that can't be retried beats the count of 2. With an empty
// outbox, the third row has no line about changes.
test.each([
  { state: { outbox: OWED }, label: '2 changes not synced', details: [KEPT, '2 changes not synced', 'Sync now'] },
  {
    state: { outbox: OWED, cloudSyncing: true },
    label: 'Syncing…',
    details: [KEPT, '2 changes not synced', 'Sync now'],
  },
  {
    state: { cloudError: 'Offline.', cloudRetryable: true },
    label: 'Not synced',
    details: [KEPT, 'Offline.', 'Sync now'],
  },
  {
    state: { outbox: OWED, cloudError: 'Refused.', cloudRetryable: false },
    label: 'Sync needs you',
    details: [KEPT, '2 changes not synced', REFUSED, 'Refused.', 'Sync now'],
  },
  {
    state: { outbox: OWED },
    isVisitor: true,
    label: 'Kept on this device',
    details: ['Your review is kept on this device. Sign in to have it on your others, too.', 'Sign in'],
  },
])('“$label” tells in its details what is missing', async ({ state, isVisitor = false, label, details }) => {
  useAuthStore.setState(
    isVisitor ? { isLoggedIn: false, user: null } : { isLoggedIn: true, user: { id: 'u' } as AuthUser },
  )
  // The row's state is spread last, so it overrides these defaults. The rows that leave out
  // cloudRetryable have no error, and without one it changes neither label nor details.
  useReviewWorkspaceStore.setState({
    outbox: [],
    cloudError: null,
    cloudLoading: false,
    cloudSyncing: false,
    // On a slow machine the next automatic try comes during the test.
    hydrateFromCloud: async () => false,
    ...state,
  })
  await render(<ReviewSyncStatus visible />)
  await page.getByRole('button', { name: label }).click()
  const dialog = page.getByRole('dialog', { name: 'Sync details' })
  await expect.element(dialog).toBeVisible()
  // The whole list is compared in document order, so an extra, missing or moved line fails the
  // case, too.
  expect(Array.from(dialog.element().querySelectorAll('p, button'), ({ textContent }) => textContent)).toEqual(details)
})
