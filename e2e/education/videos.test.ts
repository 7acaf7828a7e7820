/*
 * Checks the dialog of teaching videos from two sides. One test watches the page's requests and
 * the video element while films are chosen from the list and from a menu; the other replaces the
 * server's list with unusable answers and looks at which cards and play buttons remain.
 */
import { expect, test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { chooseFromMenu, openWorkbench } from '#e2e/workbench/openWorkbench.ts'

/**
 * A video that was told to play but has not begun is no longer paused, yet still stands at 0.
 */
const isPlaying = (video: HTMLVideoElement) => !video.paused && video.currentTime > 0

test('films wait in a list, one plays at a time, and a place of the workbench shows its own at once', async () => {
  const page = await openWorkbench()
  const loaded: string[] = []
  // Listens before the dialog opens, so that nothing it loads is missed.
  page.on('request', (request) => request.url().includes('/teachvideo/') && loaded.push(request.url()))
  await page.locator('[data-row="teachVideo"]').click()
  const dialog = page.getByRole('dialog', { name: 'Teaching videos' })
  await dialog.getByRole('button', { name: 'Play Add indicators' }).waitFor()
  // Other files of the folder may load with the list, but no film before it is chosen.
  expect(loaded.filter((url) => url.endsWith('.mp4'))).toEqual([])
  await photograph(page, 'videos/list')

  await dialog.getByRole('button', { name: 'Play Replay the past' }).click()
  const film = page.locator('video.film')
  await expect.poll(() => film.evaluate(isPlaying)).toBe(true)
  // Without ranges the player could not jump.
  await film.evaluate((video: HTMLVideoElement) => void (video.currentTime = video.duration - 1))
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.ended)).toBe(true)
  await page.getByRole('button', { name: 'All videos' }).click()
  await film.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')

  await chooseFromMenu(page, 'strategy', 'Video: backtest a strategy')
  await page.getByRole('dialog', { name: 'Backtest a strategy' }).waitFor()
  // `film` is looked up again here. The earlier element was detached, so this is a new player,
  // which started without a press on a play button.
  await expect.poll(() => film.evaluate(isPlaying)).toBe(true)
})

test('the films of the page outlast a broken list, and nothing in a list runs', async () => {
  const page = await openWorkbench()
  // Playwright asks the route added last first, so a second call replaces the answer of the first.
  const answer = (body: string) =>
    page.route(`**${OPERATIONS_ROUTES.helpVideos}`, (route) =>
      route.fulfill({ status: 200, contentType: 'application/json', body }),
    )
  // Announced as JSON but not parsable as such.
  await answer('<html></html>')
  await page.locator('[data-row="teachVideo"]').click()
  await page.getByText('There are no more videos yet.').waitFor()
  const cards = page.locator('.teach-videos h3')
  expect(await cards.allTextContents()).toEqual(['Backtest a strategy', 'Meet the Agent'])

  const rubbish = [
    {
      id: 'a',
      title: '<img src=x onerror=alert(1)>',
      videoUrl: 'javascript:alert(1)',
      coverUrl: 'javascript:alert(1)',
    },
    { id: 'b' },
    ...Array.from({ length: 10_000 }, (_, index) => ({ id: `c${index}`, title: `Film ${index}`, videoUrl: ' ' })),
  ]
  await answer(JSON.stringify({ success: true, data: rubbish }))
  await page.getByRole('button', { name: 'Try again' }).click()
  // Found by its text, so the title was shown as letters and not turned into an image.
  await page.getByText('<img src=x onerror=alert(1)>').waitFor()
  // Of more than 10,000 entries, at most 201 cards may appear, the page's own two included.
  expect(await cards.count()).toBeLessThan(202)
  // As many as the page's own films: entries with a script, a blank or no address get no play
  // button.
  expect(await page.getByRole('button', { name: /^Play/ }).count()).toBe(2)
})
