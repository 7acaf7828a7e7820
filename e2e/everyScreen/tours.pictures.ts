// Every screen of the tours: each language in a theme and at a width of its own.
import { test } from 'vitest'
import type { ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { takeTour, TOURS } from './tours.ts'

/**
 * Each row opens a page of its own for every tour, so a tour runs in five pages at once.
 */
const SIGHTS: readonly { language: string; theme: ThemeId; width: number }[] = [
  { language: 'en', theme: 'eye-dark', width: 1440 },
  { language: 'zh-CN', theme: 'eye-light', width: 1440 },
  { language: 'ja', theme: 'classic-light', width: 1024 },
  { language: 'ko', theme: 'classic-dark', width: 1280 },
  { language: 'zh-TW', theme: 'eye-light', width: 1680 },
]

test.each(TOURS)('$name', async (tour) => {
  const folder = `tours/${tour.name.replaceAll(/\W+/g, '-')}`
  await Promise.all(
    SIGHTS.map(({ language, theme, width }) => {
      const viewport = { width, height: Math.round(width / 1.6) }
      // Counted per page, so the files of one language sort in the order of its tour.
      let count = 0
      // takeTour lets these options win over the tour's, so a viewport given here would replace
      // that of a phone.
      return takeTour(tour, { language, ...(!tour.options && { viewport }) }, async (page, screen) => {
        await page.evaluate((id) => workspaceState().setTheme(id), theme)
        // Letters of all scripts stay: stop 3, "settings > Chart", becomes "03-settings-Chart".
        const title = `${String(count++).padStart(2, '0')} ${screen}`.replaceAll(/[^\p{L}\p{N}]+/gu, '-')
        await photograph(page, `${folder}/${language}/${title}`, { animations: 'disabled' })
      })
    }),
  )
})
