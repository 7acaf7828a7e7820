/*
 * Runs the desktop app as a process and checks what survives a restart, a sign-in that goes
 * through a second window, and the hint of an update. createDesktop points the app at the stage
 * the tests share and closes it when the test ends. The sign-in needs a stage with a setting of
 * its own, so that test builds its process itself. After a first start the language is set to
 * English, because the elements are then found by their English texts.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, inject, onTestFinished, test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { expectUser, openAccountDialog, signIn } from '#e2e/start/visitor.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { pickInstrument } from '#e2e/workbench/openWorkbench.ts'
import { DesktopProcess, showInLanguage } from './DesktopProcess.ts'

/**
 * The given settings are spread last, so they can replace the addresses of the stage as well as
 * add to them. It must be called while a test runs, since onTestFinished belongs to the current
 * test.
 */
function createDesktop(settings = {}): DesktopProcess {
  const { productOrigin, dataOrigin } = inject('stage')
  const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin, ...settings })
  onTestFinished(() => desktop.close())
  return desktop
}

test('account, workspace and language are back after a restart', async () => {
  const account = await registerAccount()
  const desktop = createDesktop()
  const first = await desktop.start()
  await showInLanguage(first, 'en')
  await signIn(first, account)
  await pickInstrument(first.locator('.instrument-button'), '00700')
  // The catalogue is asked before the chart changes.
  await first.locator('.instrument-button', { hasText: 'Tinggu Software' }).waitFor()
  await first.getByRole('button', { name: '1h', exact: true }).click()
  // This second start is made while the first is still running, and has to give 0. The app is
  // stopped only afterwards.
  expect(await desktop.startAgain()).toBe(0)
  await desktop.stop()

  const second = await desktop.start()
  // Nothing is chosen again after the restart: user, instrument and timeframe have to come from
  // what the first run kept.
  await expectUser(second, account.username)
  await second.locator('.instrument-button', { hasText: 'Tinggu Software' }).waitFor()
  // The pattern is anchored at both ends, so a longer label that contains 1h doesn't match.
  await second.locator('.timeframes [aria-current=true]', { hasText: /^1h$/ }).waitFor()
})

test('somebody signs in with WeChat in a window of its own', async () => {
  const stage = await OwnStage.open({ settings: { KESTRUNE_TEST_IDENTITIES: '1' } })
  const { productOrigin, dataOrigin } = stage.address
  const desktop = new DesktopProcess({ OPERATIONS_API_URL: productOrigin, KS_DATA_MARKET_URL: dataOrigin })
  onTestFinished(() => desktop.close())
  const page = await desktop.start()
  await showInLanguage(page, 'en')
  const dialog = await openAccountDialog(page)
  await dialog.getByRole('button', { name: 'Continue with WeChat' }).click()
  // The page has its address before it has its links.
  const chooseFirst = `{
    const timer = setInterval(() => {
      const link = document.querySelector('a')
      if (!link) return
      clearInterval(timer)
      link.click()
    }, 20)
  }`
  // The script goes over as text and runs in the window with this path. It looks for a link every
  // 20 ms and stops its timer before the click, so it clicks once.
  await desktop.evaluateInWebWindow('/test-sign-in/', chooseFirst)
  await expectUser(page, 'Test 1')
})

test('the title bar tells of a newer version on the update feed', async () => {
  const files = [{ url: 'new.tar', size: 1, sha512: 'x' }]
  const latest = JSON.stringify({ version: '99.0.0', releaseDate: '2027-01-01', files })
  // The feed gives the same answer to each request, whichever path the app asks for.
  const feed = createServer((_request, response) => void response.end(latest))
  // Port 0 lets the system pick a free port. It is known only once the server listens, so the
  // desktop, which needs it in its settings, is created after this.
  await new Promise<void>((resolve) => feed.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void feed.close())
  const { port } = feed.address() as AddressInfo
  const desktop = createDesktop({ KS_ENABLE_DEV_UPDATER: 'true', KS_UPDATE_FEED_URL: `http://127.0.0.1:${port}/` })
  const page = await desktop.start()
  await showInLanguage(page, 'en')
  await page.locator('.update-hint', { hasText: 'Version 99.0.0 is available' }).waitFor()
})
