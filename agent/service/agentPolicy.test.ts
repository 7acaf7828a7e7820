/*
 * Checks how the page reads what the agent allows, keeps it in the useAgentPolicy store and
 * decides when to read it again. A user is signed in before each test, and the answers to the
 * capabilities route are scripted, including late, failed and refused ones.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { OPERATIONS_HEADERS } from '#packages/core/wire/operationsRoutes.ts'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { createGate, noAnswer, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import { followPolicy, refreshPolicy, useAgentPolicy } from './agentPolicy.ts'

const ROUTE = 'chart-agent/capabilities'
const inputLimits = { maxRequestBytes: 9000, maxQuestionChars: 90 }
const answer = (changes: object = {}) => success({ enabled: true, allowedModes: ['auto'], features: {}, ...changes })

let page: TestPage

beforeEach(async () => {
  page = await openTestPage()
  page.start()
  adoptCredentials('ada', 'token')
})

test('of two readings the newer one counts, whichever answers first', async () => {
  const gate = createGate()
  page.answerOnce(ROUTE, () => gate.wait().then(() => answer({ enabled: false })))
  const older = refreshPolicy()
  // The first request must have taken its one-time answer before the second is sent. It is then
  // released last, and its enabled: false must not reach the store.
  await gate.reached
  page.answer(ROUTE, () => answer())
  await refreshPolicy()
  gate.release()
  expect(await older).toBeUndefined()
  expect(useAgentPolicy.getState()).toMatchObject({ policy: { enabled: true }, policyState: 'ready' })
})

test('an outage keeps the policy, a refusal ends it, and the limits outlive both', async () => {
  page.answerOnce(ROUTE, () => answer({ inputLimits }))
  await refreshPolicy()
  page.answer(ROUTE, noAnswer)
  await refreshPolicy()
  expect(useAgentPolicy.getState()).toMatchObject({ policyState: 'ready', policyRefused: false })
  page.answer(ROUTE, () => refusal(403, 'CHART_AGENT_DISABLED'))
  await refreshPolicy()
  // The limits came only with the first answer, so finding them here shows that neither failure
  // cleared them.
  expect(useAgentPolicy.getState()).toMatchObject({ policy: undefined, policyState: 'error', inputLimits })
})

test.each([
  { feature: 'projects', opens: 'projectsEnabled' },
  { feature: 'structureAnalysis', opens: 'oneClickEnabled' },
  { feature: 'structureTimeframes', opens: 'timeframesEnabled' },
])('$feature opens its own part of the page and no other', async ({ feature, opens }) => {
  page.answer(ROUTE, () => answer({ features: { [feature]: true } }))
  await refreshPolicy()
  // Picks the store's flags that end in Enabled, except those starting with has. A flag that opens
  // without its feature would show up in this list and fail the test.
  const open = Object.entries(useAgentPolicy.getState()).filter(
    ([name, value]) => /^(?!has).*Enabled$/.test(name) && value,
  )
  expect(open.map(([name]) => name)).toEqual([opens])
})

test('coming back to the page reads again, but neither at once nor during a send', async () => {
  vi.useFakeTimers()
  page.answer(ROUTE, () => answer())
  let isSubmitting = false
  const release = followPolicy(() => isSubmitting)
  // Returns the number of requests so far, not those of this return alone; advancing by 0 lets a
  // reading that has just begun proceed.
  const comeBackAfter = async (seconds: number) => {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    page.window.dispatchEvent(new Event('focus'))
    await vi.advanceTimersByTimeAsync(0)
    return page.requests.length
  }
  expect(await comeBackAfter(10)).toBe(1)
  isSubmitting = true
  expect(await comeBackAfter(60)).toBe(1)
  isSubmitting = false
  // No further time passes: the return turned away during the send must not have started the wait
  // anew.
  expect(await comeBackAfter(0)).toBe(2)
  await speak('ja')
  // The reading on focus went out before the change of language, so the change has to bring a
  // reading of its own.
  expect(page.requests.at(-1)!.headers.get(OPERATIONS_HEADERS.pageLanguage)).toBe('ja')

  adoptCredentials('bob', 'token')
  announceAuthIdentityChange('login')
  // Nothing is awaited after the change of user, so the policy read for ada must be gone at once,
  // before any answer for bob.
  expect(useAgentPolicy.getState()).toMatchObject({ policy: undefined, policyState: 'loading' })
  release()
})
