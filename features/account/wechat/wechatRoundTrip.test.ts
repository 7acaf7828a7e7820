/*
 * Checks, case by case, that a sign-in lands on its own return path only when that is a short path
 * of this app or the desktop client's, and otherwise on /app/.
 */
import { expect, test } from 'vitest'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { resolveWechatCallbackLanding } from './wechatRoundTrip.ts'

const OWN_PAGE = '/app/?symbol=AAPL#chart'

// The long case is five characters of /app/ plus 124 letters: 129, one past the limit of 128.
test.each([
  { returnPath: OWN_PAGE, landing: OWN_PAGE },
  { returnPath: OWN_PAGE, isPending: true, landing: '/app/' },
  { returnPath: WECHAT_PATHS.desktop, isPending: true, landing: WECHAT_PATHS.desktop },
  { returnPath: '/terms', landing: '/app/' },
  { returnPath: '//stranger.example', landing: '/app/' },
  { returnPath: '/\\stranger.example', landing: '/app/' },
  { returnPath: 'https://stranger.example', landing: '/app/' },
  { returnPath: '/app/\n', landing: '/app/' },
  { returnPath: '/app/a\nb', landing: '/app/' },
  { returnPath: `/app/${'a'.repeat(124)}`, landing: '/app/' },
  { returnPath: null, landing: '/app/' },
])('$returnPath leads to $landing', ({ returnPath, isPending = false, landing }) => {
  expect(resolveWechatCallbackLanding(returnPath, isPending)).toBe(landing)
})
