/*
 * Drives the shared ApiConfig instance against a test page that answers `config/api`, and checks
 * when it sends a request, what it holds after a failed load, and how a server flag and a local
 * override combine. Values are read back through `get` and `isFeatureEnabled`, so the path from
 * reply to caller is covered as a whole.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { noAnswer, openTestPage, refusal, success } from '#services/page.testing.ts'
import { ApiConfig } from './ApiConfig.ts'
import { isFeatureEnabled, subscribeFeatureFlags } from './featureFlags.ts'

const config = ApiConfig.getInstance()
const FLAG = 'ws_push_for_watchlist'

test('it is fetched once for each token, and the provider’s token is never given to a signed-out page', async () => {
  const page = await openTestPage()
  page.answer('config/api', () => success({ tushare_token: 'of-ada', tushare_token_configured: '' }))
  // The forced call joins the request already under way, and the third finds the token unchanged,
  // so these three loads send one request. Only the new token below causes the second.
  await Promise.all([config.load(), config.load({ force: true })])
  await config.load()
  adoptCredentials('ada', 'access')
  await config.load()
  expect(page.requests.map(({ headers }) => headers.get('Authorization'))).toEqual([null, 'Bearer access'])
  expect([config.get('tushare_token'), config.get('tushare_token_configured')]).toEqual(['of-ada', 'not_configured'])
  clearInMemoryCredentials()
  expect(config.get('tushare_token')).toBe('')
})

// The last answer has a good status but a body that is not JSON, so it fails while being parsed.
test.each([noAnswer, () => refusal(500, 'INTERNAL_ERROR'), () => new Response('<html>')])(
  'a load that fails ends with the defaults',
  async (answer) => {
    const page = await openTestPage()
    page.answer('config/api', answer)
    await config.load()
    expect({ isLoaded: config.isLoaded(), token: config.get('tushare_token_configured') }).toEqual({
      isLoaded: true,
      token: 'not_configured',
    })
  },
)

// A server value of 'yes' is not a boolean and is dropped, so no change is announced. In the last
// row a real `false` beats the override and is announced once.
test.each([
  { override: '{', server: 'yes', isOn: false, changes: 0 },
  { override: `{"${FLAG}":true}`, server: undefined, isOn: true, changes: 0 },
  { override: `{"${FLAG}":true}`, server: false, isOn: false, changes: 1 },
])(
  'with the override $override and the server flag $server, it is on: $isOn',
  async ({ override, server, ...expected }) => {
    const page = await openTestPage()
    page.storage.setItem('kestrune_feature_flags', override)
    page.answer('config/api', () => success({ feature_flags: { [FLAG]: server } }))
    const onChange = vi.fn()
    onTestFinished(subscribeFeatureFlags(onChange))
    await config.load()
    expect({ isOn: isFeatureEnabled(FLAG), changes: onChange.mock.calls.length }).toEqual(expected)
  },
)
