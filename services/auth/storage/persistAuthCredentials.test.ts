/*
 * Checks how a token pair reaches the host's storage through authSessionCommit, and what is
 * reported when it does not. Most desktop cases script the host's replies and move a fake clock,
 * so that retries run without real waiting. A direct write tells its outcome in its result and by
 * an event, while the background retry tells it through callbacks. Both must give way once a newer
 * operation or token has replaced theirs.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { adoptCredentials, beginAuthOperation, setRefreshToken } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { createGate, openTestPage } from '#services/page.testing.ts'
import {
  persistAuthCredentials,
  readStoredAuthSession,
  retryPersistAuthCredentialsInBackground,
  storeRefreshToken,
} from './persistAuthCredentials.ts'

const PAIR = { accessToken: 'access', refreshToken: 'refresh' }

async function openDesktop() {
  const page = await openTestPage({ shell: 'desktop' })
  vi.useFakeTimers()
  const reports: string[] = []
  onTestFinished(
    eventBus.on('auth:token-persist-failed', (event) => reports.push(`${event.operation} ${event.reason}`)),
  )
  // The spy calls the real test bridge unless a reply is queued, so a commit after the scripted
  // failures does store the pair.
  const commit = vi.fn(page.bridge.authSessionCommit)
  page.bridge.authSessionCommit = commit
  return { page, reports, commit }
}

test('a browser stores nothing', async () => {
  const page = await openTestPage()
  expect(await persistAuthCredentials('access', 'refresh')).toEqual({ ok: true, stage: 'skipped' })
  expect(page.storage.entries.size).toBe(0)
})

test.each(['desktop', 'phone'] as const)('a %s keeps whole pairs only', async (shell) => {
  await openTestPage({ shell })
  expect(await storeRefreshToken('next')).toMatchObject({ errorCode: 'ACCESS_TOKEN_REQUIRED' })
  await persistAuthCredentials(' access ', 'refresh')
  // A blank refresh token makes the pair incomplete. The write is refused and the earlier pair
  // survives, as the final read shows with its trimmed "access".
  expect(await persistAuthCredentials('other', ' ')).toMatchObject({ errorCode: 'INCOMPLETE_AUTH_SESSION' })
  await storeRefreshToken('next')
  expect(await readStoredAuthSession()).toEqual({ accessToken: 'access', refreshToken: 'next' })
})

// Each case has two replies, and the second decides: an error followed by true is a success
// without a report. A returned error ends in stage "write", a rejected call in stage "ipc".
test.each([
  { replies: [{ error: 'locked' }, true], result: { ok: true }, reported: [] },
  {
    replies: [false, { error: 'locked' }],
    result: { stage: 'write', errorCode: 'locked' },
    reported: ['storeSet locked'],
  },
  { replies: [false, new Error('gone')], result: { stage: 'ipc', errorCode: 'gone' }, reported: ['storeSet gone'] },
])('a commit answered $replies ends as $result', async ({ replies, result, reported }) => {
  const { reports, commit } = await openDesktop()
  for (const reply of replies) {
    if (reply instanceof Error) commit.mockRejectedValueOnce(reply)
    else commit.mockResolvedValueOnce(reply)
  }
  const written = persistAuthCredentials('access', 'refresh')
  // The second attempt waits on a timer, so the write would never settle unless the fake clock is
  // moved on.
  await vi.advanceTimersByTimeAsync(400)
  expect(await written).toMatchObject(result)
  expect(reports).toEqual(reported)
})

test('a write that is superseded while it runs takes its token back from the host, unreported', async () => {
  const { page, reports, commit } = await openDesktop()
  const gate = createGate()
  commit.mockImplementationOnce(() => gate.wait().then(() => true))
  const written = persistAuthCredentials('access', 'refresh', beginAuthOperation('login'))
  await gate.reached
  // The sign-out begins while the commit is still open, so the write finds itself stale although
  // the host answered true.
  beginAuthOperation('logout')
  gate.release()
  expect(await written).toMatchObject({ ok: false, errorCode: 'AUTH_OPERATION_STALE' })
  expect({ hostToken: page.vault.get('hostToken'), reports }).toEqual({ hostToken: undefined, reports: [] })
})

// The host would accept the commit at once in the last two cases, so an empty vault shows that the
// retry stopped by itself. With 99 failures it runs out of attempts before the replies do.
test.each([
  { course: 'recovers', failures: 3, meanwhile: () => {}, stored: PAIR, told: ['recovered'] },
  { course: 'gives up', failures: 99, meanwhile: () => {}, stored: undefined, told: ['gave up'] },
  { course: 'stops at a sign-out', failures: 0, meanwhile: () => beginAuthOperation('logout'), told: [] },
  { course: 'stops at a refresh', failures: 0, meanwhile: () => setRefreshToken('newer'), told: [] },
])('the background retry $course', async ({ failures, meanwhile, stored, told }) => {
  const { page, commit } = await openDesktop()
  for (let count = 0; count < failures; count++) commit.mockResolvedValueOnce({ error: 'locked' })
  const heard: string[] = []
  // The retry's tokens are made the current ones first, so that "newer" counts as a change.
  adoptCredentials('ada', 'access', 'refresh')
  retryPersistAuthCredentialsInBackground('access', 'refresh', beginAuthOperation('login'), {
    onRecovered: () => heard.push('recovered'),
    onGiveUp: () => heard.push('gave up'),
  })
  // Runs before any timer has fired, so the change is in place by the time a delayed attempt wakes
  // up.
  meanwhile()
  await vi.runAllTimersAsync()
  expect({ stored: page.vault.get('session'), told: heard }).toEqual({ stored, told })
})
