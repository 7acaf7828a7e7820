import { expect, test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'

const THEMES = THEME_IDS.map((theme) => ({ name: theme, settings: `theme=${theme}` }))
/** Three rows of five charts. A picture of the whole sheet would be too large to look at. */
const VIEWPORT = { width: 2000, height: 1320 }

// Every theme at both pixel ratios and in both editions, from two loads of the page.
test.each([
  { edition: 'cn', ratio: 2, sheets: THEMES },
  { edition: 'global', ratio: 1, sheets: [...THEMES, { name: 'inverted', settings: 'invert=on' }] },
] as const)('the sheets of all indicators: $edition at pixel ratio $ratio', async ({ edition, ratio, sheets }) => {
  // A frame that fails is logged, not thrown.
  const complaints: string[] = []
  const page = await openShowcase('indicators', {
    edition,
    deviceScaleFactor: ratio,
    viewport: VIEWPORT,
    prepare: async (opened) =>
      opened.on('console', (message) => message.type() === 'error' && complaints.push(message.text())),
  })
  for (const { name, settings } of sheets) {
    await page.goto(new URL(`#${settings}`, page.url()).href)
    await page.locator(`body[data-settings="${settings}"]`).waitFor()
    const height = await page.evaluate(() => document.body.scrollHeight)
    for (let part = 0; part * VIEWPORT.height < height; part++) {
      await page.evaluate((top) => scrollTo(0, top), part * VIEWPORT.height)
      await photograph(page, `indicators/${edition}-${name}-${ratio}x-${part + 1}`)
    }
  }
  expect(complaints).toEqual([])
})
