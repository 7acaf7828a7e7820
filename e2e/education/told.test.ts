import type { Locator } from 'playwright'
import { test } from 'vitest'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

/** On the chart of a stock that has traded for years. */
const MOUTAI = '/?symbol=600519'

test('every lesson and film tells what is written down of it, with drawings and what is found on the chart', async () => {
  const { page, hear, hearChoices } = await openAccustomed('e2e/education/told.txt', () => Promise.resolve(), {
    path: MOUTAI,
    hovered: '.education, .teach-videos',
  })
  await page.locator('[data-row="teachVideo"]').click()
  const films = page.locator('.teach-videos')
  await hear('films')
  await hearChoices('films', films)
  await page.keyboard.press('Escape')
  await page.locator('[data-row="agent"]').click()
  await page.getByRole('button', { name: 'Meet the Agent' }).click()
  await hear('the film of the agent')
  await films.getByRole('button', { name: 'All videos' }).click()
  await hear('films, that of the agent first')
  await page.keyboard.press('Escape')

  await page.locator('[data-row="education"]').click()
  const panel = page.locator('.education')
  await panel.locator('.lesson__head').first().waitFor()
  for (const category of await panel.locator('.education__categories [role="radio"]').all()) {
    await category.click()
    await hear(`lessons > ${await category.innerText()}`)
    for (const head of await panel.locator('.lesson__head').all()) {
      await head.click()
      await nameShapes(panel.getByRole('img'))
      const find = panel.getByRole('button', { name: 'Find it on this chart' })
      if (await find.isVisible()) await find.click()
      await hear(`lessons > ${await head.locator('b').innerText()}`)
    }
  }
})

/** Gives a drawing a number that changes with the place and look of any of its shapes. */
function nameShapes(drawing: Locator): Promise<void> {
  return drawing.evaluate((element) => {
    // React numbers the gradients of a page in the order in which they were shown.
    const shapes = element.innerHTML.replaceAll(/(?<=id="|url\(#)[^")]+/g, '')
    let sum = 0
    for (const letter of shapes) sum = (Math.imul(sum, 31) + letter.codePointAt(0)!) >>> 0
    element.setAttribute('title', `drawing ${sum.toString(36)}`)
  })
}
