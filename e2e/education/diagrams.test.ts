/*
 * Opens the showcase's lessons once for each of five languages and measures the texts of every
 * drawing, so that a translation too long for its place is noticed. The measuring runs inside the
 * page and returns sentences, so a failure names the drawing and the words.
 */
import { expect, test } from 'vitest'
import { openShowcase, photograph } from '#e2e/harness/openPage.ts'

const LANGUAGES = ['en', 'zh-CN', 'zh-TW', 'ja', 'ko']

test.each(LANGUAGES)('every word of a lesson’s drawing has its place: %s', async (lang) => {
  const page = await openShowcase(`lessons?still=1&lang=${lang}`)
  await page.locator('main svg').first().waitFor()
  await photograph(page, `lessons-${lang}`, { fullPage: true })
  const faults = await page.evaluate(() => {
    /** In units of the drawing. */
    const SIDE = 8
    return [...document.querySelectorAll('main svg')].flatMap((drawing) => {
      const { height } = (drawing as SVGSVGElement).viewBox.baseVal
      const words = [...drawing.querySelectorAll('text')].map((word) => ({ word, box: word.getBBox() }))
      const name = drawing.getAttribute('aria-label')
      // A box may begin at x = 7 and must end by x = 273; top and bottom have no margin.
      const outside = words.filter(
        ({ box }) => box.x < SIDE - 1 || box.x + box.width > 281 - SIDE || box.y < 0 || box.y + box.height > height,
      )
      // Pairing each word only with later ones reports a meeting once. Boxes that overlap by up to
      // 2 units in height still pass.
      const meeting = words.flatMap(({ word, box: a }, index) =>
        words
          .slice(index + 1)
          .filter(
            ({ box: b }) =>
              a.x < b.x + b.width && b.x < a.x + a.width && a.y + 2 < b.y + b.height && b.y + 2 < a.y + a.height,
          )
          .map((other) => `${name}: "${word.textContent}" meets "${other.word.textContent}"`),
      )
      return [...outside.map(({ word }) => `${name}: "${word.textContent}" leaves the drawing`), ...meeting]
    })
  })
  expect(faults).toEqual([])
})
