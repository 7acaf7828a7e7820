/*
 * Checks the WeChat actions on a test page whose service replies are scripted per route, so a test
 * can give any reply, including a refusal or none. The actions share the auth store and marks in
 * the tab's storage, and the tests read both to see what an attempt leaves behind. `openPage` sets
 * the usual replies and loads the page, after which a test overrides the routes it is about.
 * Starting a sign-in, coming back from WeChat, claiming an account, linking and polling a relay
 * are each covered.
 */
import { expect, test, vi } from 'vitest'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { takeLeftAddress } from '#services/auth/leftAddress.ts'
import { isHandoffExpected } from '#services/auth/session/handoffLink.ts'
import { noAnswer, openTestPage, refusal, success } from '#services/page.testing.ts'
import * as wechat from './wechatActions.ts'

const user = { id: 'u1', createdAt: '2026-01-02T00:00:00Z' }
/**
 * The reply of a browser session: the access token is in the body, while `refreshToken` is null in
 * the "cookie" mode.
 */
const SESSION = { sessionMode: 'cookie', token: 'access', refreshToken: null, user }
const WECHAT_URL = 'https://wechat.example/connect'

async function openPage(address?: string) {
  const page = await openTestPage({ address })
  page.answer('users/me', () => success(user))
  page.answer('oauth/wechat/authorize', () => success({ url: WECHAT_URL }))
  // The official flow is refused unless a test says otherwise, so `loginWithWechatOfficial` has to
  // take its fallback.
  page.answer('oauth/wechat/official/authorize', () => refusal(503, 'WECHAT_OFFICIAL_OAUTH_UNAVAILABLE'))
  await page.load()
  return page
}

// "/app/" and 124 more characters make 129, too long to be carried as the state, so "/app/" goes
// instead. "/pricing" lies outside the app and is replaced too. The full address is still kept on
// the page, as the last check shows.
test.each([
  { address: '/app/chart?a=1', state: '/app/chart?a=1' },
  { address: `/app/${'x'.repeat(124)}`, state: '/app/' },
  { address: '/pricing', state: '/app/' },
])('a sign-in from $address falls back to the website flow and returns to $state', async ({ address, state }) => {
  const page = await openPage(address)
  // A mark from an earlier attempt to link, which must be gone at the end, when one entry is left
  // in the tab's storage.
  page.tabStorage.setItem('ks_wechat_link_pending', '1')
  expect(await wechat.loginWithWechatOfficial()).toEqual({ success: true })
  // The last request is the one to look at, because the refused official one comes before it.
  expect(page.requests.at(-1)).toMatchObject({ route: 'oauth/wechat/authorize', query: { state } })
  expect(page.location.assign).toHaveBeenCalledWith(WECHAT_URL)
  // Nothing else is left of an attempt to link. WeChat doesn't carry every address there and back.
  expect([page.tabStorage.entries.size, takeLeftAddress(), isHandoffExpected()]).toEqual([1, address, true])
})

// A relay page is no place to return to, so nothing is kept. The second address resolves to the
// path "//elsewhere.example/page", which a browser would read as another host, so one slash has to
// go.
test.each([
  { address: '/app/auth/wechat/relay?r=1', left: null },
  { address: '/.//elsewhere.example/page', left: '/elsewhere.example/page' },
])('a sign-in from $address does not lead back there', async ({ address, left }) => {
  await openPage(address)
  await wechat.loginWithWechat()
  expect(takeLeftAddress()).toBe(left)
})

test.each([wechat.loginWithWechat, wechat.startWechatLink])(
  'a start that names no web address goes nowhere',
  async (start) => {
    const page = await openPage()
    // Passed to `location.assign`, such an address would run as a script in the page instead of
    // opening a site.
    page.answer('oauth/wechat/authorize', () => success({ url: 'javascript:alert(1)' }))
    expect(await start()).toEqual({ success: false, error: expect.stringContaining('not available') })
    expect(page.location.assign).not.toHaveBeenCalled()
    expect({ markers: page.tabStorage.entries.size, ...useAuthStore.getState() }).toMatchObject({
      markers: 0,
      isLoading: false,
    })
  },
)

test('a pending callback without a session only notes where to return', async () => {
  const page = await openPage()
  // The state starts with a slash but names another host, so "/app/" is noted as the place to
  // return to.
  page.answer('oauth/callback/wechat', () => success({ wechatPending: true, state: '//evil.example' }))
  expect(await wechat.completeWechatLogin('c', 's')).toMatchObject({
    success: true,
    wechatPending: true,
    registered: false,
  })
  expect(useAuthStore.getState()).toMatchObject({ isLoggedIn: false, isLoading: false })
  expect(Object.fromEntries(page.tabStorage.entries)).toEqual({
    ks_wechat_oauth_pending: '1',
    ks_wechat_oauth_return_to: '/app/',
  })
})

test('a new placeholder account is fresh until it claims an existing one', async () => {
  const page = await openPage()
  page.answer('oauth/callback/wechat', () => success({ ...SESSION, wechatPending: true, registered: true }))
  page.answer('oauth/wechat/claim-existing', () => success(SESSION))
  const onBound = vi.fn()
  page.window.addEventListener('ks-wechat-bound', onBound)

  await wechat.completeWechatLogin('c', 's')
  expect(page.tabStorage.getItem('ks_wechat_fresh_account')).toBe('1')
  // The account loses its blanks on the way, but the password must arrive as typed, since blanks
  // may belong to it.
  expect(await wechat.claimExistingWechat(' ada ', { password: ' as typed ' })).toEqual({ success: true })
  // The claim has to carry the placeholder account's token, which the callback's session brought
  // just before.
  const claim = page.requests.find(({ route }) => route.endsWith('claim-existing'))!
  expect({ body: claim.body, bearer: claim.headers.get('Authorization') }).toEqual({
    body: { account: 'ada', password: ' as typed ' },
    bearer: 'Bearer access',
  })
  expect(page.tabStorage.getItem('ks_wechat_fresh_account')).toBeNull()
  expect(onBound).toHaveBeenCalledOnce()
})

test.each(['link', 'login'])('a callback with the intent "%s" is confirmed only if it is a link', async (intent) => {
  const page = await openPage()
  page.answer('oauth/wechat/link/callback', () => success({ wechatPending: true, intent }))
  page.answer('oauth/wechat/link', () => success())
  const { success: isLinked } = await wechat.completeWechatLink('c', 's')
  // `includes` compares whole routes, so the callback's own 'oauth/wechat/link/callback' doesn't
  // count as the confirmation.
  expect([isLinked, page.routes.includes('oauth/wechat/link')]).toEqual([intent === 'link', intent === 'link'])
})

// A status such as "scanned" just means to go on polling. A confirmed relay without a session
// fails for good, and so does a used one, while a missing answer may be tried again.
test.each([
  { answer: () => success({ status: 'scanned' }), result: { status: 'pending' } },
  { answer: () => success({ status: 'expired' }), result: { status: 'expired' } },
  { answer: () => success({ status: 'confirmed', ...SESSION }), result: { status: 'confirmed' } },
  { answer: () => success({ status: 'confirmed' }), result: { status: 'failed', retryable: false } },
  { answer: () => refusal(400, 'WECHAT_RELAY_USED'), result: { status: 'failed', retryable: false } },
  { answer: noAnswer, result: { status: 'failed', retryable: true } },
])('a relay poll ends as $result', async ({ answer, result }) => {
  const page = await openPage()
  page.answer('oauth/wechat/relay/poll', answer)
  expect(await wechat.pollWechatRelayLogin('relay', 'poll')).toMatchObject(result)
  expect(useAuthStore.getState().isLoggedIn).toBe(result.status === 'confirmed')
})
