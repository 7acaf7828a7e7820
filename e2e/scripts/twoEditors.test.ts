/*
 * Edits one script in two tabs of the same account, first by turns and then at the same moment,
 * and checks that neither text is lost. The studio's tab then leaves one unsaved script in the
 * large editor and another in the small one, so that signing out has two texts to save. Signing in
 * again shows whether both were kept.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { openAccountDialog, openTabBeside, expectUser, signIn } from '#e2e/start/visitor.ts'
import { openPicker, openWithScripts, scriptRow, writeCode } from './scriptJourney.ts'
import { closeEditor, openStudio, studioOf } from './studioJourney.ts'

/**
 * The title stays the same, so it remains one script to the user; the plot's name tells the
 * versions apart.
 */
const codeOf = (plot: string) => `indicator("Mine")\nplot(close, "${plot}")`

/** Opens the script "Mine" in the small editor. */
async function writeInPicker(page: Page, plot: string): Promise<void> {
  await scriptRow(page, /^Mine/).getByRole('button', { name: 'Edit Mine' }).click()
  await writeCode(page, codeOf(plot))
}

/** Resolves when the small editor has closed. */
async function saveInPicker(page: Page): Promise<void> {
  await page.keyboard.press('Control+S')
  await page.locator('.script-editor-modal').waitFor({ state: 'detached' })
}

test('a script edited in two tabs, by turns and at the same moment, keeps every text, and the last is saved on signing out', async () => {
  const account = await registerAccount()
  const studio = await openWithScripts(account, { Mine: codeOf('First') })
  // Reads the account's stored scripts as raw text, past the interface, so a version counts
  // wherever in the entry it is kept.
  const storedCodes = () => studio.evaluate((key) => localStorage[key] as string, `kestrune_${account.user.id}:scripts`)
  await openStudio(studio)
  await studio.locator('.studio-bar__actions > button').first().click()
  await studio.getByRole('button', { name: 'My scripts' }).click()
  await studio.getByRole('button', { name: 'Open Mine' }).click()
  const picker = await openTabBeside(studio)
  await openPicker(picker)

  await writeInPicker(picker, 'Second')
  await saveInPicker(picker)
  // Nothing is done in the studio's tab here: the text saved in the other tab must appear by
  // itself.
  await studio.locator('.view-line', { hasText: 'Second' }).waitFor()
  // The studio may save its text by itself before that, and then the picker's is the later one.
  await writeInPicker(picker, 'Third')
  await writeCode(studio, codeOf('Fourth'))
  await Promise.all([saveInPicker(picker), studio.keyboard.press('Control+S')])
  // Which save comes last is not fixed, so both orders are accepted, but neither text may be
  // missing.
  await expect.poll(storedCodes).toMatch(/Third[^]*Fourth|Fourth[^]*Third/)

  await studio.getByRole('button', { name: 'New script' }).click()
  await writeCode(studio, 'indicator("Evening")\nplot(open)')
  await closeEditor(studio)
  await studio.keyboard.press('Alt+P')
  await studioOf(studio).waitFor({ state: 'detached' })
  await openPicker(studio)
  await studio.getByRole('button', { name: 'New script' }).click()
  await writeCode(studio, 'indicator("Night")\nplot(open)')
  // The wait for the question starts before the reload, and the reload is not awaited until the
  // question is answered, since the open question holds it up.
  const question = studio.waitForEvent('dialog')
  const reloading = studio.evaluate(() => location.reload())
  // Dismissing means staying on the page, so the unsaved text survives.
  await (await question).dismiss()
  await reloading

  const dialog = await openAccountDialog(studio)
  await dialog.getByRole('button', { name: 'Sign out' }).click()
  await studio.getByRole('dialog', { name: 'Sign out?' }).getByRole('button', { name: 'Sign out' }).click()
  // Signing out asks twice: first whether to leave, then what to do with the unsaved texts.
  await studio.getByRole('button', { name: 'Save and continue' }).click()
  await expectUser(studio, null)
  await signIn(studio, account)
  await openPicker(studio)
  for (const title of ['Evening', 'Night']) await scriptRow(studio, title).waitFor()
})
