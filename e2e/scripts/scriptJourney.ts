/*
 * Shared steps for tests that work with indicator scripts: opening the picker, finding a script's
 * row, starting with scripts already saved, replacing the code and reading which plots are drawn.
 * Saved scripts are put into the browser's storage before the page's code runs, so the workbench
 * finds them as if the user had left them there.
 */
import type { Page } from 'playwright'
import { openProduct, type PageOptions } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { TestAccount } from '#local-services/operations/client.testing.ts'

export async function openPicker(page: Page): Promise<void> {
  await page.locator('[data-row="indicators"]').click()
  await page.locator('.script-list').waitFor()
}

/**
 * A string matches as part of the row's text, whatever the case, so "Alpha" also finds "Alpha 2".
 * A regular expression can be stricter.
 */
export function scriptRow(page: Page, title: string | RegExp) {
  return page.locator('.script-row').filter({ hasText: title })
}

/** Opens the workbench with these scripts saved and switched on, by their titles. */
export function openWithScripts(
  account: TestAccount,
  scripts: Record<string, string>,
  { prepare: prepareMore, ...options }: PageOptions = {},
  open = openProduct,
) {
  // The ids follow the order of the record: the first script is s0, the second s1. Every one of
  // them is also listed as active.
  const saved = Object.entries(scripts).map(([title, code], index) => ({
    id: `s${index}`,
    title,
    code,
    kind: 'indicator',
  }))
  const entries = { scripts: saved, activeScriptIds: saved.map(({ id }) => id) }
  // The caller's own preparation is kept and awaited first, not replaced.
  const prepare = async (page: Page) => {
    await prepareMore?.(page)
    await page.addInitScript(
      ({ userId, values }) => {
        // This runs in the browser, where the test's variables do not exist, so the id and the
        // values come in as an argument. `??=` leaves a stored value alone, so a reload does not
        // bring back scripts that were changed or switched off.
        for (const [key, value] of Object.entries(values))
          localStorage[`kestrune_${userId}:${key}`] ??= JSON.stringify(value)
      },
      { userId: account.user.id, values: entries },
    )
  }
  return openWorkbench('/', { ...options, account, prepare }, open)
}

/** Replaces the editor's text, as pasting does. */
export async function writeCode(page: Page, code: string): Promise<void> {
  // The click gives the editor the focus that Control+A needs. `insertText` puts in the whole text
  // without key presses, so line breaks in the code are not handled as typed Enter keys.
  await page.locator('.monaco-editor .view-lines').click()
  await page.keyboard.press('Control+A')
  await page.keyboard.insertText(code)
}

/** The titles of the plots that the main chart draws. */
export function drawnPlots(page: Page): Promise<string[]> {
  // Reads the chart once, overlays first and then the panels below, and does not wait for a script
  // to finish. A test that has just changed something has to poll it.
  return page.evaluate(() => {
    const { scriptPlotOverlays, scriptPlotSubPanels } = hostedChart.controller.getContext()
    return [...scriptPlotOverlays, ...scriptPlotSubPanels.map(({ plot }) => plot)].map(({ title }) => title)
  })
}
