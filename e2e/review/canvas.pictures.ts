// The review's canvases with one block, twelve and 300 stocks, in the four themes and five languages.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { ReviewCanvas, ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { REVIEW_CANVASES_ROOT as ROOT } from '#packages/core/wire/reviewCanvases.ts'
import { DRAFTS } from './canvasDrafts.ts'

/**
 * The stage's clock stands here for the five rounds, so that the runs and the pages tell of the
 * same evening.
 */
const EVENING = Date.parse('2026-12-16T19:40:00+08:00')

// The canvases are made and run once, through the wire and in English. The five pages below then
// open the same account, so they show the same runs under different labels. Seven pictures a round
// make 35 in all.
test('themes and languages', async () => {
  const stage = await OwnStage.open({ timeMs: EVENING })
  const account = await stage.registerAccount()
  const client = operationsClient(stage.address)
  const { token } = await client.signIn(account)
  for (const draft of Object.values(DRAFTS)) {
    const body = { requestId: crypto.randomUUID(), source: 'draft', presetId: null, draft }
    const { id, version } = await client.call<ReviewCanvas>(ROOT, { token, body })
    // The run names the version that the creation has just answered with.
    const start = { token, headers: { 'Accept-Language': 'en' }, body: { requestId: 'r', version } }
    const run = await client.call<ReviewCanvasRun>(`${ROOT}/${id}:run`, start)
    const statusNow = async () => (await client.call<ReviewCanvasRun>(`${ROOT}/${id}/runs/${run.id}`, { token })).status
    // A run goes on after its start has been answered, so its status is asked for again until it
    // has left 'running', for a minute at most. Without that wait a picture could show a
    // half-filled result.
    await expect.poll(statusNow, { timeout: 60_000 }).not.toBe('running')
  }
  // The language is part of the picture's name and the theme is not. As classic-dark comes twice,
  // with 'en' and with 'zh-TW', the names still differ.
  for (const [theme, language] of [
    ['classic-dark', 'en'],
    ['classic-light', 'zh-CN'],
    ['eye-dark', 'ja'],
    ['eye-light', 'ko'],
    ['classic-dark', 'zh-TW'],
  ] as const) {
    const page = await openWorkbench('/', { account, language }, (path, options) => stage.openProduct(path, options))
    // The theme goes in as an argument, because the function runs in the page and can't reach
    // variables of the test.
    await page.evaluate((wanted: ThemeId) => workspaceState().setTheme(wanted), theme)
    await photographCanvases(page, (name) => photograph(page, `review/canvas-${language}-${name}`))
    await page.close()
  }
})

/**
 * The way through the window goes by classes, roles, positions and the drafts' own names. A
 * button's label would differ from language to language.
 */
async function photographCanvases(page: Page, shoot: (name: string) => Promise<void>): Promise<void> {
  const review = page.locator('#review-floating-window')
  // The name must match exactly, so that a card which merely contains these words isn't taken.
  const cardOf = (name: string) => review.locator('.canvas-card').filter({ has: page.getByText(name, { exact: true }) })
  const toList = () => review.getByRole('tab').first().click()
  await page.locator('[data-row="review"]').click()
  await cardOf('Twelve blocks').waitFor()
  // The smallest size, at which everything must still fit.
  await review.locator('.review-header__actions [aria-pressed="true"]').click()
  await cardOf('Twelve blocks').hover()
  await shoot('home')
  for (const [key, { name }] of Object.entries(DRAFTS)) {
    await cardOf(name).locator('.canvas-card__name').click()
    await review.locator('.canvas-result__line').waitFor()
    const more = review.locator('.canvas-list [aria-expanded="false"]')
    // Visibility is asked for once, without waiting, so a result that has nothing folded just goes
    // on.
    if (await more.isVisible()) await more.click()
    await shoot(`${key}-result`)
    // The next round looks for its card in the list, and so do the steps after the last round.
    await toList()
  }
  await cardOf('Twelve blocks').hover()
  await cardOf('Twelve blocks').locator('.canvas-card__more button').first().click()
  // Counted from zero, this is the second of the twelve blocks: the filter with every kind of
  // condition.
  await review.locator('.canvas-block__body').nth(1).click()
  await review.locator('.canvas-funnel:not([data-stale])').waitFor()
  await shoot('twelve-editor')
  await review.locator('.canvas-panel__foot button').last().click()
  // A digit is awaited, since the words around it depend on the language.
  await review.locator('.condition__count', { hasText: /\d/ }).first().waitFor()
  await shoot('conditions')
}
