/*
 * Photographs the settings, the help and the account dialog in four languages, then the upgrade
 * prompt in its two forms. The sweep is one long walk on a single page with a new account, and its
 * screens follow from one another, so a step that is moved changes those after it. Elements are
 * found by class, role or position, as their texts differ from one language to the next. The
 * distributor's answers are prepared ones, so those screens do not depend on a hosted service.
 */
import { expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { openAccountDialog } from '#e2e/start/visitor.ts'
import { openWorkbench, pressRow } from '#e2e/workbench/openWorkbench.ts'
import { prepareHostedAnswers } from './preparedAnswers.ts'

const SWEEP_TIMEOUT_MS = 180_000
/** Long enough for a screen's code, its answers and its motion. */
const SETTLE_MS = 700

// Two languages are shown on a desktop and two on a phone, each with a different theme.
test.each([
  { language: 'en', theme: 'classic-dark', isPhone: false },
  { language: 'zh-CN', theme: 'eye-light', isPhone: false },
  { language: 'ja', theme: 'classic-light', isPhone: true },
  { language: 'ko', theme: 'eye-dark', isPhone: true },
] as const)(
  'settings, account and help in $language',
  async ({ language, theme, isPhone }) => {
    const account = await operationsClient().register()
    // Spreading false adds nothing, so without a phone the usual settings of the page stay.
    const page = await openWorkbench('/', { ...(isPhone && PHONE), language, account, prepare: prepareHostedAnswers })
    await page.evaluate((id) => workspaceState().setTheme(id), theme)
    const shoot = async (name: string) => {
      await page.waitForTimeout(SETTLE_MS)
      await photograph(page, `settings/${language}-${name}`)
    }
    const press = async (rowId: string) => {
      // Closes what the previous screen left open, which could otherwise cover the row.
      await page.keyboard.press('Escape')
      await pressRow(page, rowId)
    }
    const openHelp = async (indexFromEnd: number) => {
      await press('help')
      await shoot('help')
      // Counts from 0 at the start and from -1 at the end: 1 and 2 are the second and third item,
      // -3 and -2 the third and second from the end.
      await page.getByRole('menu').last().getByRole('menuitem').nth(indexFromEnd).click()
    }
    const pressLast = () => page.locator('.ks-dialog__footer button').last().click()

    // The tour is awaited on a desktop only, and ended there before it can stand in the way of the
    // next steps.
    if (!isPhone) {
      await page.locator('.first-minute').waitFor()
      await shoot('tour')
      await page.locator('.first-minute footer button').click()
    }
    const openFirstSteps = () => openHelp(isPhone ? 1 : 2)
    await openFirstSteps()
    await page.locator('.first-steps').waitFor()
    await shoot('first-steps')
    await page.locator('.first-steps__task').last().click()
    await shoot('spotlight')

    if (isPhone) await press('me')
    await press(isPhone ? 'theme' : 'settings')
    await shoot('appearance')
    await page.getByRole('tab').last().click()
    if (!isPhone) await page.locator('.shortcut-row button').nth(3).click()
    if (!isPhone) await page.keyboard.press('Control+p')
    await shoot('last-tab')
    // On a desktop two Escapes come before the next screen, this one and the one that opening the
    // help sends.
    if (!isPhone) await page.keyboard.press('Escape')

    await openHelp(-3)
    await shoot('whats-new')
    await openHelp(-2)
    await pressLast()
    // Goes to whatever has the focus, so it relies on the button before it having led to the
    // subject field.
    await page.keyboard.type('The ruler slips')
    await page.locator('textarea').fill('It ends one bar to the left of the pointer.')
    await page
      .locator('[type=file]')
      .setInputFiles(['features/whats-new/media/dark.jpg', 'features/whats-new/media/light.jpg'])
    await shoot('new-ticket')
    await pressLast()
    await shoot('ticket')
    await page.keyboard.press('Escape')

    const dialog = await openAccountDialog(page)
    await shoot('account')
    await dialog.locator('[aria-haspopup="dialog"]').click()
    await shoot('bind-phone')
    await page.keyboard.press('Escape')
    // More than the 5000 that the prepared answers leave as quota.
    await dialog.locator('[inputmode="decimal"]').fill('6000')
    await shoot('distributor')
    await page.keyboard.press('Escape')

    await openFirstSteps()
    await page.locator('.first-steps footer button').last().click()
    // The survey is photographed from the dialog that appears after this reload, once the first
    // steps have been left by their last button.
    await page.reload()
    await page.locator('.ks-dialog__content').waitFor()
    await shoot('survey')
  },
  SWEEP_TIMEOUT_MS,
)

test('the prompt for an upgrade, normal and forced', async () => {
  const page = await openWorkbench()
  const announce = (more: object) =>
    page.evaluate(
      (payload) =>
        window.dispatchEvent(new CustomEvent('ws:app-message', { detail: { type: 'app:upgrade', payload } })),
      { platform: 'web', version: '99', ...more },
    )
  // An event sent before the page listens is lost, so it is sent again at each try until the
  // prompt is there. Several announcements must still give exactly one prompt.
  await expect.poll(() => announce({}).then(() => page.locator('.update-prompt').count()), { timeout: 20_000 }).toBe(1)
  await photograph(page, 'settings/update-normal')
  // Sent while the normal prompt is still open; the added fields go over the same platform and
  // version.
  await announce({ forced: true, forcedReason: 'The format of stored drawings has changed.' })
  await photograph(page, 'settings/update-forced')
})
