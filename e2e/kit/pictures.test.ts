import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, PHONE, photograph, type PageOptions } from '#e2e/harness/openPage.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'

const WIDE = { viewport: { width: 1920, height: 1080 } }

const PICTURES: { name: string; query: string; options?: PageOptions }[] = [
  ...THEME_IDS.flatMap((theme, index) => [
    { name: `${theme}-1280`, query: `theme=${theme}`, options: { deviceScaleFactor: 2 } },
    { name: `${theme}-1920`, query: `theme=${theme}&lang=${['zh-CN', 'zh-TW', 'ja', 'ko'][index]}`, options: WIDE },
    {
      name: `${theme}-phone`,
      query: `theme=${theme}&phone=1&lang=${['ja', 'en', 'ko', 'zh-CN'][index]}`,
      options: PHONE,
    },
  ]),
  { name: 'compact-pale-accent', query: 'theme=classic-light&density=compact&accent=ffe9a8' },
  { name: 'spacious-dark-accent-125', query: 'density=spacious&accent=10204a&zoom=125', options: WIDE },
]

test.each(PICTURES)('$name: no label is cut and nothing leaves the window', async ({ name, query, options }) => {
  const page = await openShowcase(`kit?${query}`, { reducedMotion: 'reduce', ...options })
  await page.locator('canvas').waitFor()
  await expect.poll(() => page.evaluate(() => document.getAnimations().length), { message: 'moving' }).toBe(0)
  await photograph(page, `kit/${name}`, { fullPage: true })
  expect(await overflowingTexts(page)).toEqual([])
})

function overflowingTexts(page: Page): Promise<string[]> {
  return page
    .locator('html, .kit-section, .ks-btn__label, .ks-segmented__label, .ks-badge__text')
    .evaluateAll((elements) =>
      elements
        // Touch targets and focus rings may reach into the margin.
        .filter((element) => element.scrollWidth > element.clientWidth + (element.matches('.kit-section') ? 8 : 0))
        .map((element) => element.textContent.slice(0, 40)),
    )
}
