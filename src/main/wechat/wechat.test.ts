/*
 * Runs the link parser, the popup rules, DeepLinks and WechatLoginWindow against a test host whose
 * windows record what they are sent and told to load. Most tests wire the parts together through
 * the real IPC handler, and play the system by emitting window events and calling mayLoad by hand.
 * Exchange and trace go on in the background, so their results are polled for.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import { registerWechatHandler } from '#src/main/ipc/wechatHandler.ts'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { DeepLinks } from './DeepLinks.ts'
import { parseWechatHandoffDeepLink } from './handoffLink.ts'
import { buildWechatPopupUserAgent, isAllowedWechatPopupUrl } from './popupRules.ts'
import { WechatLoginWindow } from './WechatLoginWindow.ts'

/**
 * A plain http address on a local host passes the popup rules only while the program isn't
 * packaged, so these tests need a test host that isn't.
 */
const SITE = 'http://127.0.0.1:8030'
const START = `${SITE}/app/auth/wechat/desktop`
const CALLBACK = `${SITE}/app/auth/wechat/callback?code=c-1&state=s-1`

async function open() {
  const host = openTestHost()
  const { shell, gate, mainWindow, edition, locale } = host
  const deepLinks = new DeepLinks({ edition, mainWindow })
  registerWechatHandler({ gate, mainWindow, deepLinks, wechatLogin: new WechatLoginWindow({ shell, locale, edition }) })
  const linkWith = (token: string) => `${edition.deepLinkScheme}://wechat-login?token=${token}`
  return { ...host, deepLinks, linkWith }
}

// The lengths 8 and 1024 are the outermost that pass, and 7 and 1025 fail. The host may be in
// capitals and the text may have spaces around it. %2B is decoded to a plus sign before the
// pattern sees it, and the pattern has no plus.
test.each([
  { text: 'app://wechat-login?token=12345678', token: '12345678' },
  { text: ' app://WECHAT-LOGIN/x?a=1&token=a.b_c-d9 ', token: 'a.b_c-d9' },
  { text: `app://wechat-login?token=${'a'.repeat(1024)}`, token: 'a'.repeat(1024) },
  { text: 'app://wechat-login?token=1234567', token: undefined },
  { text: `app://wechat-login?token=${'a'.repeat(1025)}`, token: undefined },
  { text: 'app://wechat-login?token=1234%2B5678', token: undefined },
  { text: 'app://elsewhere?token=12345678', token: undefined },
  { text: 'other://wechat-login?token=12345678', token: undefined },
])('$text hands over $token', ({ text, token }) => {
  expect(parseWechatHandoffDeepLink(text, { deepLinkScheme: 'app' })).toBe(token)
})

test('a link waits for the page, the newest alone, and later ones arrive at once', async () => {
  const { deepLinks, linkWith, openMainWindow, logged } = await open()
  // The path of the program isn't a link of its own and is skipped without a word. The last token
  // has five characters, so it is logged and doesn't push out the second one.
  deepLinks.handleDeepLinkUrls(['/usr/bin/node', linkWith('first-token'), linkWith('second-token'), linkWith('short')])
  expect(logged.join()).toContain('[DeepLink] Ignored unsupported deep link')
  const window = await openMainWindow()
  deepLinks.followWindow(window)
  const tokens = () =>
    window.sent.filter(({ channel }) => channel === IPC_CHANNELS.WECHAT_DESKTOP_HANDOFF).flatMap(({ args }) => args)
  // The window exists and is followed, but its page hasn't loaded, so the token is still held
  // back.
  expect(tokens()).toEqual([])
  window.emit('loaded')
  expect(tokens()).toEqual(['second-token'])
  deepLinks.handleDeepLinkUrls([linkWith('third-token')])
  // From here the page is being replaced and can't listen. The third token went out before that,
  // and the fourth has to wait for the next load.
  window.emit('navigated', '')
  deepLinks.handleDeepLinkUrls([linkWith('fourth-token')])
  expect(tokens()).toEqual(['second-token', 'third-token'])
  window.emit('loaded')
  expect(tokens()).toEqual(['second-token', 'third-token', 'fourth-token'])
})

test('the login window finishes the sign-in itself, and lets the page do it when that fails', async () => {
  const { shell, deepLinks, openMainWindow } = await open()
  const main = await openMainWindow()
  deepLinks.followWindow(main)
  // Without this the main window wouldn't count as listening, and the token would stay pending in
  // DeepLinks.
  main.emit('loaded')
  const openPopup = () => shell.invoke(main, IPC_CHANNELS.WECHAT_LOGIN_POPUP_OPEN, START)
  // Keyed by how the requested address ends, which also checks that code and state reach the query
  // in this order.
  const replies: Record<string, object> = {
    'callback/wechat?code=c-1&state=s-1': {},
    'sso-handoff': { token: 'a-new-token' },
  }
  // Anything but 200 makes the exchange fail at its first request. The mock reads the variable at
  // each call, so changing it later lets the same mock succeed.
  let status = 201
  shell.fetch = vi.fn((url) => {
    const data = Object.entries(replies).find(([end]) => String(url).endsWith(end))?.[1]
    return Promise.resolve(Response.json({ data }, { status }))
  })
  // The second call comes while the first window is opening. It waits for that one and focuses it,
  // hence one window and one focus.
  expect(await Promise.all([openPopup(), openPopup()])).toEqual([true, true])
  const [popup] = shell.webWindows
  expect({ windows: shell.webWindows.length, focused: popup!.focusCount }).toEqual({ windows: 1, focused: 1 })
  // It lies over the middle of the main window.
  expect(popup!.options.bounds).toEqual({ x: 430, y: 90, width: 440, height: 640 })

  expect(popup!.options.mayLoad(CALLBACK, false)).toBe(false)
  // The guard refused the callback, the exchange failed on 201, and the fallback then loaded the
  // same address into the popup.
  await expect.poll(() => popup!.loaded).toEqual([START, CALLBACK])
  status = 200
  const closed = vi.fn()
  popup!.on('closed', closed)
  popup!.options.mayLoad(CALLBACK, false)
  // The token passes from the exchange through the popup's onHandoff to the main window, which is
  // listening since its loaded event.
  await expect
    .poll(() => main.sent.at(-1))
    .toEqual({ channel: IPC_CHANNELS.WECHAT_DESKTOP_HANDOFF, args: ['a-new-token'] })
  expect(closed).toHaveBeenCalledOnce()
})

test('the login window stays on the site, and says so when that leads in a circle', async () => {
  const { shell, locale, openMainWindow } = await open()
  const main = await openMainWindow()
  const openPopup = (url: unknown) => shell.invoke(main, IPC_CHANNELS.WECHAT_LOGIN_POPUP_OPEN, url)
  // The popup rules look at protocol and host alone and would let the long address pass, so its
  // refusal has to come from the handler before them.
  for (const url of ['https://stranger.example/', `${START}?${'a'.repeat(2048)}`, 7])
    expect(await openPopup(url)).toBe(false)
  await openPopup(START)
  const popup = shell.webWindows[0]!
  const { mayLoad } = popup.options
  expect([mayLoad('https://stranger.example/', false), mayLoad('file:///etc/passwd', true)]).toEqual([false, false])
  // The cap is 2, so the third return is refused and the hint is loaded in its place.
  expect([1, 2, 3].map(() => mayLoad(START, false))).toEqual([true, true, false])
  const hint = decodeURIComponent(popup.loaded.at(-1)!)
  expect(hint).toContain(locale.mt('wechat.hintHeading', { brand: `<b>${locale.mainBrand()}</b>` }))
  expect(hint).toContain(locale.mt('wechat.hintBody'))
})

test('the trace tells how the sign-in went, without what would let somebody else in', async () => {
  const { shell, openMainWindow } = await open()
  // Other sign-ins write to the same file.
  const id = randomUUID()
  const startUrl = `${SITE}/${id}`
  // The query must not show up in the trace: the line expected for the opening ends before the
  // question mark.
  await shell.invoke(await openMainWindow(), IPC_CHANNELS.WECHAT_LOGIN_POPUP_OPEN, `${startUrl}?state=secret`)
  const popup = shell.webWindows[0]!
  popup.options.userAgent(`${id} KestruneDesktop/3.2.39`)
  popup.emit('request-ended', `${SITE}/api/v1/oauth/${id}?state=secret`, 200)
  popup.emit('request-ended', `${SITE}/api/v1/oauth/${id}`, 'net::ERR_FAILED')
  // Neither this request nor the next is traced: the first has no sign-in path, and the second
  // goes to a host that is not the site's.
  popup.emit('request-ended', `${SITE}/assets/${id}.js`, 404)
  popup.emit('request-ended', `https://${id}.example/api/v1/oauth/`, 200)
  const lines = () => {
    const text = readFileSync(join(tmpdir(), 'kestrune-wechat-popup-trace.log'), 'utf8')
    // Keeps the lines with this run's id and cuts each after its first space, which drops the
    // time.
    return text.split('\n').flatMap((line) => (line.includes(id) ? line.slice(line.indexOf(' ') + 1) : []))
  }
  await expect
    .poll(() => lines().toSorted())
    .toEqual([
      `api 200 ${SITE}/api/v1/oauth/${id}`,
      `api ERROR net::ERR_FAILED ${SITE}/api/v1/oauth/${id}`,
      `open start=${startUrl}`,
      `ua stripped=ok "${id}"`,
    ])
})

test('a packaged program opens no page of this machine, and its window names no program', () => {
  const { edition } = openTestHost()
  // The same address opens in the tests above, so the packaged flag alone makes the difference.
  expect(isAllowedWechatPopupUrl(START, { packaged: true, edition })).toBe(false)
  expect(isAllowedWechatPopupUrl(`https://${edition.siteDomain}/`, { packaged: true, edition })).toBe(true)
  expect(buildWechatPopupUserAgent('Mozilla/5.0 Chrome/140.0 KestruneDesktop/3.2.39 Safari/537.36')).toBe(
    'Mozilla/5.0 Chrome/140.0 Safari/537.36',
  )
})
