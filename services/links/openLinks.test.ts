/*
 * Checks how links leave the page: plain external addresses, site links and signed-in hand-offs.
 * Each test first builds a fake page, whose blank window and desktop bridge write to one shared
 * list, `happened`. A link clicked in a browser window is noted as its address and rel, an address
 * given to the desktop host as the bare address, and a closed window as 'closed'. One comparison
 * therefore shows what was opened, in which way, and that nothing else happened.
 */
import { expect, test, vi } from 'vitest'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { noAnswer, openTestPage, success } from '#services/page.testing.ts'
import { openExternalUrl, openLinkWithFallback } from './openLinks.ts'
import { openWithSsoHandoff } from './openWithSsoHandoff.ts'

const SITE = env.OFFICIAL_SITE_URL

/** A signed-in page at another origin than the site's, whose new windows note what happens to them. */
async function openPage(shell?: 'desktop') {
  const page = await openTestPage({ shell, address: 'https://app.example/' })
  adoptCredentials('ada', 'access')
  page.answer('users/sso-handoff', () => success({ token: 'one-time.token' }))
  const happened: string[] = []
  // `click` reads `this`, because the code under test sets `href` and `rel` on the element after
  // it was created.
  const createElement = () => ({
    href: '',
    rel: '',
    click() {
      happened.push(`${this.href} ${this.rel}`)
    },
  })
  const document = { createElement, head: { append() {} }, body: { append() {} } }
  const blank = { document, opener: page.window, close: () => happened.push('closed') }
  const open = vi.fn((): typeof blank | null => blank)
  Object.assign(page.window, { open })
  // The promise gives undefined, which counts as opened: failure is `false` or an IPC error reply.
  page.bridge.openExternal = async (address) => void happened.push(address)
  return { page, open, blank, happened }
}

test('an address opens in a window that knows neither opener nor referrer', async () => {
  const { blank, happened } = await openPage()
  expect(await openExternalUrl('https://news.example/a')).toBe(true)
  expect({ happened, opener: blank.opener }).toEqual({
    happened: ['https://news.example/a noreferrer noopener'],
    opener: null,
  })
})

// URL parsing trims the leading space, drops the tab and ignores case, so the second address is a
// `javascript:` one too.
test.each(['javascript:alert(1)', ' JaVa\tScript:alert(1)', 'data:text/html,x', 'file:///etc/passwd'])(
  '%s opens nowhere, not even by the fallback',
  async (address) => {
    const { page, open } = await openPage()
    expect(await openExternalUrl(address)).toBe(false)
    await openLinkWithFallback(address)
    expect([open.mock.calls, page.location.assign.mock.calls]).toEqual([[], []])
  },
)

test('inside WeChat no window opens, and a site link leads the page itself there', async () => {
  const { page, open } = await openPage()
  page.navigator.userAgent = 'MicroMessenger/8'
  await openLinkWithFallback('/terms')
  expect([open.mock.calls, page.location.assign.mock.calls]).toEqual([[], [[`${SITE}/terms?lang=en`]]])
})

// An existing fragment stays, and the token joins it with "&". In a browser '/terms' is no account
// page and gets no token, while the desktop asks for one for either. The last two targets resolve
// to another host, since a backslash counts as a slash, and so get neither language nor token.
test.each([
  {
    shell: undefined,
    target: '/account#plan',
    opened: `${SITE}/account?lang=en#plan&handoff=one-time.token noreferrer noopener`,
  },
  { shell: undefined, target: '/terms', opened: `${SITE}/terms?lang=en noreferrer noopener` },
  { shell: 'desktop', target: '/terms', opened: `${SITE}/terms?lang=en#handoff=one-time.token` },
  { shell: 'desktop', target: '//evil.example/account', opened: 'https://evil.example/account' },
  { shell: 'desktop', target: '/\\evil.example/account', opened: 'https://evil.example/account' },
] as const)('a hand-off to $target opens $opened', async ({ shell, target, opened }) => {
  const { happened } = await openPage(shell)
  expect(await openWithSsoHandoff(target)).toBe(true)
  expect(happened).toEqual([opened])
})

test('a hand-off whose window is blocked fetches no token', async () => {
  const { page, open } = await openPage()
  open.mockReturnValue(null)
  expect(await openWithSsoHandoff('/account')).toBe(false)
  expect(page.requests).toEqual([])
})

// The second answer signs the user out before it yields a valid token, so the session epoch noted
// before the request no longer matches.
test.each([
  { mishap: 'gets no token', answer: noAnswer },
  { mishap: 'is overtaken by a sign-out', answer: () => (clearInMemoryCredentials(), success({ token: 'one-time' })) },
])('a hand-off that $mishap closes its blank window', async ({ answer }) => {
  const { page, happened } = await openPage()
  page.answer('users/sso-handoff', answer)
  expect(await openWithSsoHandoff('/account')).toBe(false)
  expect(happened).toEqual(['closed'])
})
