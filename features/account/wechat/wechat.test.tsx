/*
 * Renders the WeChat pages and dialogs in a real browser and compares the text they show with what
 * a user should read. Each test sets the address, the signed-in user and the service's answers
 * first, then renders, since the pages read the address on their first render. Answers are keyed
 * by method and route, and a test may replace one halfway to play a change on the service's side.
 * Where a page waits on timers, the test fakes just the timers it wants to move by hand.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { contentsOf, prepareAnswers, signInAnn } from '#features/account/account.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { WechatOAuthCallbackPage } from './callbackPages.tsx'
import { WechatRelayConfirmPage } from './relay/WechatRelayConfirmPage.tsx'
import { WechatRelayLoginSheet } from './relay/WechatRelayLoginSheet.tsx'
import { WechatClaimExistingModal } from './WechatClaimExistingModal.tsx'
import { closeWechatFollow, openWechatFollow, useWechatDialogs } from './wechatDialogs.ts'
import { WechatLinkPage } from './WechatLinkPage.tsx'
import { WechatOfficialFollowModal } from './WechatOfficialFollowModal.tsx'

const RELAY = `${ROUTES.wechat}/relay`
/**
 * Exactly 32 word characters, the shortest and longest id that isRelayId accepts. Any other length
 * would show the invalid page and send no request.
 */
const RELAY_ID = 'r'.repeat(32)

let answers: Awaited<ReturnType<typeof prepareAnswers>>

// Runs before every test, so answers that one test has replaced don't reach the next. A test that
// needs another user signs in again over this one.
beforeEach(async () => {
  answers = await prepareAnswers()
  signInAnn({ email: 'ann@kestrune.example' })
})

/**
 * Changes the address without loading the page, which would end the test run. The old address is
 * read first and put back when the test finishes, even if it fails.
 */
function visit(query: string): void {
  const { href } = location
  onTestFinished(() => history.replaceState(null, '', href))
  history.replaceState(null, '', query)
}

/**
 * An exact name is needed, as a loose one also matches any button whose name merely contains it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * The card's mark comes first, then the contents of the main element, so one comparison covers the
 * phase's sign, title, text and buttons in order.
 */
const card = () => [
  document.querySelector('.auth-card__mark')!.textContent,
  ...contentsOf(document.querySelector('main')!),
]

/**
 * The part that both pending cases share. They differ only in the hint about the network.
 */
const QUESTION = ['→', 'Confirm the sign-in', 'Sign Safari · iPhone in as ann@kestrune.example?']

test.each<[string, object, string[]]>([
  [
    'on this network',
    { status: 'pending', sameNetwork: true },
    [...QUESTION, 'Only confirm a QR code that you have opened yourself.', 'Confirm', 'Cancel'],
  ],
  [
    'on another network',
    { status: 'pending', sameNetwork: false },
    [...QUESTION, 'That device is on another network. If this was not you, cancel.', 'Confirm', 'Cancel'],
  ],
  ['that is signed in', { status: 'confirmed' }, ['✓', 'Confirm the sign-in', 'This QR code has been used.']],
  [
    'that waited too long',
    { status: 'expired' },
    ['!', 'Confirm the sign-in', 'The QR code has expired. Get a new one on the other device.'],
  ],
])('the question about a device %s', async (_, found, contents) => {
  visit(`?r=${RELAY_ID}`)
  // The device is the same in each case, and the status decides what the page makes of it. Only
  // pending leads to buttons.
  answers[`POST ${RELAY}/inspect`] = { device: 'Safari · iPhone', ...found }
  await render(<WechatRelayConfirmPage />)
  // Polled, because the first render shows the checking text until the inspection is answered.
  await expect.poll(card).toEqual(contents)
})

test.each<{ answer: string; button: string; path: string; reply: unknown; contents: string[] }>([
  {
    answer: 'yes',
    button: 'Confirm',
    path: 'confirm',
    reply: null,
    contents: ['✓', 'Confirmed', 'Safari · iPhone is signed in now. You can close this page.'],
  },
  {
    answer: 'no',
    button: 'Cancel',
    path: 'cancel',
    reply: null,
    contents: ['→', 'Confirm the sign-in', 'Canceled. The other device is not signed in.'],
  },
  {
    answer: 'yes, for the second time',
    button: 'Confirm',
    path: 'confirm',
    reply: new HttpError('Used', { status: 400, code: 'WECHAT_RELAY_USED' }),
    contents: ['✓', 'Confirm the sign-in', 'This QR code has been used.'],
  },
])('the question is answered with $answer', async ({ button, path, reply, contents }) => {
  visit(`?r=${RELAY_ID}`)
  answers[`POST ${RELAY}/inspect`] = { device: 'Safari · iPhone', sameNetwork: true, status: 'pending' }
  // An HttpError as the reply makes the request fail. Its code WECHAT_RELAY_USED leads the page to
  // used, where another failure would bring the question back.
  answers[`POST ${RELAY}/${path}`] = reply
  await render(<WechatRelayConfirmPage />)
  await press(button)
  await expect.poll(card).toEqual(contents)
})

test('while a request is refused, the other button waits under its own name', async () => {
  visit(`?r=${RELAY_ID}`)
  answers[`POST ${RELAY}/inspect`] = { device: 'Safari · iPhone', sameNetwork: true, status: 'pending' }
  // A promise that never settles holds the page in cancelling, so the disabled state can be looked
  // at without a race.
  answers[`POST ${RELAY}/cancel`] = new Promise(() => {})
  await render(<WechatRelayConfirmPage />)
  await press('Cancel')
  // Looks for the name Confirm, which would be missing if both buttons changed their text whenever
  // one of them was busy.
  await expect.element(page.getByRole('button', { name: 'Confirm', exact: true })).toBeDisabled()
})

test.each([
  [
    '',
    { wechatBound: false, phone: '13800138000' },
    [
      '→',
      'Link WeChat',
      'Link WeChat to the account 13800138000. You can then sign in with it.',
      'If this WeChat already has an account of its own, sign in with WeChat instead and claim this account there.',
      'Go to WeChat',
      'Back to the workspace',
    ],
  ],
  ['', { wechatBound: true }, ['✓', 'Link WeChat', 'This account has a linked WeChat.', 'Back to the workspace']],
  ['?done=1', {}, ['✓', 'WeChat is linked', 'Next time you can sign in with WeChat.', 'Back to the workspace']],
])('the page that links WeChat, at "%s" with %o', async (query, user, contents) => {
  // An empty address would leave the current query in place, so the bare path is used to drop it.
  visit(query || location.pathname)
  signInAnn({ email: 'ann@kestrune.example', ...user })
  await render(<WechatLinkPage />)
  expect(card()).toEqual(contents)
})

test('a phone without WeChat says that the line is weak, and offers a new code after the old one', async () => {
  // Only intervals are faked, so the test decides when the sheet polls. Timeouts and the clock
  // stay real, which means that moving the intervals on by 2000 ms doesn't bring the ticket nearer
  // to its end.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const confirmPath = `/app/auth/wechat/relay?r=${RELAY_ID}`
  answers[`POST ${RELAY}/create`] = { relayId: RELAY_ID, pollToken: 'p', confirmPath, expiresIn: 300 }
  // Neither a scheme nor a web link, so the sheet settles on none and shows the QR code with its
  // steps.
  answers[`POST ${RELAY}/links`] = {}
  // The test relies on this failure counting as one worth another try. A final one would end the
  // attempt at the first poll.
  answers[`POST ${RELAY}/poll`] = new HttpError('Slow', { status: 408 })
  await render(<WechatRelayLoginSheet onClose={() => {}} />)
  const status = page.getByRole('status')
  await expect.element(status).toHaveTextContent('Waiting')
  // Read once, since a later look at the clock would mend a wrong start.
  expect(status.element().textContent).toMatch(/^Waiting for you to confirm, (5:00|4:\d\d) left$/)
  // Both ways of copying have to fail before the sheet writes the address out for copying by hand.
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('Forbidden'))
  const copyTheOldWay = vi.spyOn(document, 'execCommand').mockReturnValue(false)
  onTestFinished(() => [copy, copyTheOldWay].forEach((one) => one.mockRestore()))
  const byHand = page.getByText(location.origin + confirmPath)
  await press('Copy link')
  await expect.element(byHand).toBeVisible()
  expect(contentsOf(page.getByRole('list').element())).toEqual([
    'Save the QR code or take a screenshot',
    'Scan it in WeChat',
    'Confirm the sign-in',
    'Come back to this page',
  ])
  // The same button now succeeds, which must also take the written address away again.
  copy.mockResolvedValue()
  await press('Copy link')
  await expect.element(page.getByRole('button', { name: 'Copied' })).toBeVisible()
  expect(byHand.query()).toBeNull()
  // Each try moves the interval on by one poll and reads the status. The text changes after three
  // failures in a row, so it takes several rounds, with real time between them for the replies to
  // arrive.
  await expect
    .poll(() => {
      vi.advanceTimersByTime(2000)
      return status.element().textContent
    })
    .toBe('The connection is weak. Trying again…')
  // The service now reports the end itself, since the 300 s of the ticket are far from over on the
  // real clock.
  answers[`POST ${RELAY}/poll`] = { status: 'expired' }
  vi.advanceTimersByTime(2000)
  await expect.element(page.getByRole('alert')).toHaveTextContent('The QR code has expired')
  // A page that gets the focus looks at once.
  answers[`POST ${RELAY}/poll`] = { status: 'pending' }
  // Mounts a new attempt, which creates its relay from the same answer as the first one.
  await press('New QR code')
  await expect.element(page.getByRole('img', { name: 'QR code to confirm the sign-in' })).toBeVisible()
})

test('somebody who follows the official account is told so, and gets no code', async () => {
  // Timeouts are faked as well, so the dialog can't look at the status before the test lets it.
  // That makes the check for the missing text below reliable.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const guide = `GET ${ROUTES.wechatOfficial}/subscribe-qr`
  // Locators search anew at each use, so these two serve both openings of the dialog.
  const code = page.getByRole('img', { name: 'QR code to follow the official account' })
  const told = page.getByText('You follow the account.')
  answers[guide] = { subscribed: false, qrCodeUrl: 'https://weixin.example/follow' }
  // The guide still says no while the status already says yes, so the dialog has to learn of the
  // change by looking again.
  answers[`GET ${ROUTES.wechatOfficial}/subscribe-status`] = { subscribed: true }
  openWechatFollow()
  await render(<WechatOfficialFollowModal />)
  await expect.element(code).toBeVisible()
  await expect.element(told).not.toBeInTheDocument()
  // The page begins to look some time after it shows the code.
  await expect.poll(() => told.query() ?? vi.advanceTimersByTime(3000)).toBeInstanceOf(HTMLElement)
  await expect.element(code).not.toBeInTheDocument()
  vi.useRealTimers()

  closeWechatFollow()
  await expect.element(told).not.toBeInTheDocument()
  // This time the guide itself reports a follower, so the text must appear with no code before it.
  answers[guide] = { subscribed: true }
  openWechatFollow()
  await expect.element(told).toBeVisible()
  expect(code.query()).toBeNull()
})

test('a browser that WeChat sends back with too little is told to begin again', async () => {
  // The address carries a state and nothing else, which is too little to complete a sign-in.
  visit('?state=x')
  await render(<WechatOAuthCallbackPage />)
  await expect
    .poll(card)
    .toEqual([
      '!',
      'The sign-in is not complete',
      'WeChat sent back too little. Start the sign-in again.',
      'Back to sign-in',
    ])
})

test('the owner of a fresh account shows by password or by code that another one is theirs', async () => {
  // Opens the dialog straight through the store, so the test needs neither the stored flag nor the
  // window event.
  useWechatDialogs.setState({ isClaimOpen: true })
  await render(<WechatClaimExistingModal />)
  const account = page.getByLabelText('Account', { exact: true })
  await expect.element(account).toHaveAttribute('placeholder', 'Username, phone or email')
  await expect.element(page.getByLabelText('Password', { exact: true })).toBeVisible()
  await page.getByRole('radio', { name: 'Code' }).click()
  // The placeholder tells the two ways apart: a code can be sent to a phone or an email, but not
  // to a username.
  await expect.element(account).toHaveAttribute('placeholder', 'Phone or email')
  await account.fill('13800138000')
  await press('Send code')
  // Matched by a pattern, as the seconds run down while the test looks.
  await expect.element(page.getByRole('button', { name: /^Resend in \d+ s$/ })).toBeDisabled()
  // Set just before the claim is sent. The error's own message is what the dialog has to show.
  answers[`POST ${ROUTES.wechat}/claim-existing`] = new HttpError('The code is wrong')
  await page.getByLabelText('Verification code').fill('123456')
  await press('Use this account')
  await expect.element(page.getByText('The code is wrong')).toBeVisible()
})
