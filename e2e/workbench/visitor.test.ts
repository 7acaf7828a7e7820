/*
 * Walks through screens without an account, in two editions, and gathers the lines in which they
 * speak of a failure. One walk goes through the review by market and step, while the tours of the
 * frame run beside it on other pages. All of them add to one set, which must be empty at the end,
 * so a failing run lists its findings together.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { openProduct } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { openWorkbench } from './openWorkbench.ts'
import { takeTour, TOURS } from '#e2e/everyScreen/tours.ts'

/** What the screens say when figures can't be had. For a visitor nothing has failed: only the account is missing. */
const FAILURES =
  /[^\n]*(?:could not be loaded|failed to load|sign in again|retrying automatically|not available now)[^\n]*/gi
const FRAME_TOURS = ['title bar, rail and status bar', 'toolbar']
const TIMEOUT_MS = 1_200_000

const globalFolder = buildProbedProduct('probe.ts', 'global')

async function openEdition(edition: Edition): Promise<typeof openProduct> {
  // The first edition uses the shared product. The other needs a stage of its own, started from
  // the folder built above.
  if (edition === 'cn') return openProduct
  const stage = await OwnStage.open({ workingFolder: globalFolder })
  return (path, options) => stage.openProduct(path, options)
}

test.each(['cn', 'global'] as const)(
  'no screen of the edition %s calls a visitor’s missing account a failure',
  {
    timeout: TIMEOUT_MS,
  },
  async (edition) => {
    const open = await openEdition(edition)
    const failures = new Set<string>()
    const examine = async (page: Page, screen: string) => {
      const text = await page.locator('body').innerText()
      // The pattern reaches to both ends of the line, so the report quotes the whole sentence and
      // the screen it stood on.
      for (const [line] of text.matchAll(FAILURES)) failures.add(`${line} (${screen})`)
    }
    const walkReview = async () => {
      const page = await openWorkbench('/', { account: undefined }, open)
      await page.locator('[data-row="review"]').click()
      const review = page.locator('#review-floating-window')
      // The other editions have the daily review alone, without the canvases beside it.
      if (edition === 'cn') await review.getByRole('radio').first().click()
      // `all()` does not wait for elements, so the stops must be there before the markets and
      // steps are listed.
      await review.locator('.review-nav__stop').first().waitFor()
      for (const market of await review.locator('.review-markets [role="tab"]').all()) {
        await market.click()
        for (const step of await review.locator('.review-nav__stop').all()) {
          await step.click()
          // While placeholders stand, the text of a failure may still be on its way, and reading
          // now would miss it.
          await expect.poll(() => review.locator('[class*="ks-skeleton"]').count()).toBe(0)
          await examine(page, `review > ${await market.textContent()} > ${await step.textContent()}`)
        }
      }
    }
    const tours = TOURS.filter(({ name }) => FRAME_TOURS.includes(name))
    await Promise.all([walkReview(), ...tours.map((tour) => takeTour(tour, { account: undefined }, examine, open))])
    expect([...failures]).toEqual([])
  },
)
