// Makes the pictures of the README in `screenshots/readme/`. Copy them to `docs/` when the screens have changed.
import type { Page } from 'playwright'
import { test } from 'vitest'
import { ask } from '#e2e/agent/agentJourney.ts'
import { operationsClient, settleIn } from '#e2e/harness/accounts.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { chooseFromMenu, openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** A Friday after the close, so that the pictures tell the same prices. */
const EVENING_MS = Date.parse('2026-12-25T20:00+08:00')
const DESK = { viewport: { width: 1440, height: 900 } }
/** By then everything that moves or loads late stands on the screen. */
const SETTLED_MS = 4000

test('the workbench, the agent and the phone', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING_MS })
  const account = await registerLin(stage)
  const open = async (device: object) => {
    const page = await openWorkbench('/', { ...device, account }, (path, more) => stage.openProduct(path, more))
    await page.evaluate(() => workspaceState().setTheme('classic-dark'))
    return page
  }

  const desk = await open(DESK)
  await chooseFromMenu(desk, 'strategy', 'Script gallery')
  await desk.locator('.gallery-row', { hasText: 'MACD' }).first().getByRole('button').last().click()
  await desk.locator('.studio-script-name', { hasText: 'MACD' }).waitFor()
  await desk.locator('[data-guide-target="run-btn"]').first().click()
  await desk.locator('.ks-dialog__footer [type="submit"]').click()
  await desk.getByTestId('backtest-report').waitFor()
  await take(desk, 'workbench')

  await desk.getByRole('button', { name: 'Close the studio' }).click()
  await askAbout(desk, 'How does it stand, and where are the key levels?')
  await desk.locator('[data-guide-target="mark-levels-btn"]').click()
  // The note of the marking has scrolled the answer away, and leads back to it.
  await desk.locator('.agent-panel').getByRole('button', { name: 'Answer' }).last().click()
  await take(desk, 'agent')

  const phone = await open(PHONE)
  const chart = await shoot(phone)
  await pressRow(phone, 'watchlist')
  await phone.locator('.watchlist').waitFor()
  const watchlist = await shoot(phone)
  await askAbout(phone, 'How does the chart stand?')
  await layOut(desk, [watchlist, chart, await shoot(phone)])
  await photograph(desk, 'readme/phone', { fullPage: true })
})

/** A name that can stand in a picture. */
async function registerLin(stage: OwnStage): Promise<TestAccount> {
  const client = operationsClient(stage.address)
  const form = { ...(await client.fillRegistration()), username: 'lin' }
  await client.call(OPERATIONS_ROUTES.registerByEmail, { body: form })
  return settleIn(client, { ...form, ...(await client.signIn(form)), email: form.username })
}

async function askAbout(page: Page, question: string): Promise<void> {
  await pressRow(page, 'agent')
  await ask(page.locator('.agent-panel'), question)
}

async function take(page: Page, name: string): Promise<void> {
  await page.waitForTimeout(SETTLED_MS)
  await photograph(page, `readme/${name}`)
}

async function shoot(page: Page): Promise<Buffer> {
  await page.waitForTimeout(SETTLED_MS)
  return page.screenshot()
}

/** Puts the phone's screens side by side. */
async function layOut(page: Page, screens: readonly Buffer[]): Promise<void> {
  await page.goto('about:blank')
  const images = screens.map((screen) => `<img width="473" src="data:image/png;base64,${screen.toString('base64')}">`)
  await page.setContent(
    `<body style="display:flex;justify-content:space-between;margin:0;background:#000">${images.join('')}`,
  )
}
