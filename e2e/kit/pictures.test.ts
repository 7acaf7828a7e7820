/*
 * Photographs the showcase in the listed themes, languages and window sizes, and looks for texts
 * wider than their boxes. The rows of one window share a page and run in order, so a row inherits
 * what it does not set. Faults are gathered under the picture's name and compared once at the end,
 * so an early fault does not hide later ones.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'

const WINDOWS = {
  desktop: { query: '', options: { deviceScaleFactor: 2 } },
  phone: { query: '?phone=1', options: PHONE },
}

/** `settings` names the choices in the bar of the page. Each row changes what it names, and keeps the rest. */
const PICTURES: Record<keyof typeof WINDOWS, { name: string; width?: number; settings: Record<string, string> }[]> = {
  desktop: [
    ...THEME_IDS.flatMap((theme, index) => [
      { name: `${theme}-1280`, width: 1280, settings: { Theme: theme, Language: 'en' } },
      {
        name: `${theme}-1920`,
        width: 1920,
        settings: { Theme: theme, Language: ['zh-CN', 'zh-TW', 'ja', 'ko'][index]! },
      },
    ]),
    {
      name: 'compact-pale-accent',
      width: 1280,
      settings: { Theme: 'classic-light', Language: 'en', Density: 'compact', Accent: 'ffe9a8' },
    },
    {
      name: 'spacious-dark-accent-125',
      width: 1920,
      settings: { Theme: 'classic-dark', Density: 'spacious', Accent: '10204a', Zoom: '125' },
    },
  ],
  phone: THEME_IDS.map((theme, index) => ({
    name: `${theme}-phone`,
    settings: { Theme: theme, Language: ['ja', 'en', 'ko', 'zh-CN'][index]! },
  })),
}

test.each(['desktop', 'phone'] as const)('on a %s no label is cut and nothing leaves the window', async (window) => {
  const { query, options } = WINDOWS[window]
  const page = await openShowcase(`kit${query}`, { reducedMotion: 'reduce', ...options })
  await page.locator('canvas').waitFor()
  const faults: Record<string, string[]> = {}
  // The order of rows matters: 'spacious-dark-accent-125' names no language and is taken in
  // English, left by 'compact-pale-accent'.
  for (const { name, width, settings } of PICTURES[window]) {
    // A width of 1280 gives a height of 720, and 1920 gives 1080. Phone rows have no width and
    // keep the viewport of PHONE.
    if (width) await page.setViewportSize({ width, height: (width / 16) * 9 })
    for (const [label, value] of Object.entries(settings))
      await page.getByLabel(label, { exact: true }).selectOption(value)
    // Without this wait the texts of the previous language could be measured and photographed.
    if (settings['Language'])
      await page.locator(`html[data-locale="${settings['Language']}"]`).waitFor({ state: 'attached' })
    await expect.poll(() => page.evaluate(() => document.getAnimations().length), { message: 'moving' }).toBe(0)
    await photograph(page, `kit/${name}`, { fullPage: true })
    const texts = await overflowingTexts(page)
    if (texts.length > 0) faults[name] = texts
  }
  expect(faults).toEqual({})
})

/**
 * A section may exceed its box by 8 pixels: with a clientWidth of 600, a scrollWidth of 608 passes
 * and 609 is reported.
 */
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
