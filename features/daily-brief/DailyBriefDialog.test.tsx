/*
 * Runs the dialog and the hook behind its buttons in a browser, with `fetch` replaced by prepared
 * answers. The tests thus cover loading, the choice of day and edition, and the mark for a viewed
 * brief together. Each one sets the language first, because elements are found by their English
 * texts. Stubs, spies and the clock are put back when a test finishes.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { getAskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { BriefSession } from '#packages/core/wire/dailyBriefs.ts'
import { useBriefFace } from './briefEntry.ts'
import { DailyBriefDialog } from './DailyBriefDialog.tsx'

/**
 * The id is made of date and session, such as "2026-03-06 noon", so an expected id shows which
 * edition is meant.
 */
const briefOf = (briefDate: string, session: BriefSession) => {
  return { id: `${briefDate} ${session}`, briefDate, session, title: 'Map', imageUrl: '/brand/logo.svg' }
}

/**
 * A test may call this again midway: the new answer holds for the requests that follow. It is the
 * only page, so scrolling has nothing to add.
 */
function serve(items: ReturnType<typeof briefOf>[]): void {
  const answer = { success: true, data: { items, page: 1, totalPages: 1 } }
  vi.stubGlobal('fetch', async () => Response.json(answer))
  onTestFinished(() => void vi.unstubAllGlobals())
}

test('a new brief is announced until its picture has been seen', async () => {
  await speak('en')
  // It has to be today's date, since a brief older than three days is not announced.
  serve([briefOf(new Date().toISOString().slice(0, 10), 'noon')])
  const Face = () => <p>{useBriefFace().tooltip}</p>
  const { rerender } = await render(<Face />)
  await expect.element(page.getByText('A new daily brief is out')).toBeVisible()
  // The dialog is opened by its prop and not through the shared state, so it is the loaded
  // picture, marking the brief as viewed, that brings the plain tooltip back.
  await rerender(
    <>
      <Face />
      <DailyBriefDialog open onClose={() => {}} />
    </>,
  )
  await expect.element(page.getByText('Daily brief: the whole market')).toBeInTheDocument()
})

test('briefs that fail to load can be asked for again, and older ones come at the end of the days', async () => {
  await speak('en')
  // Day 0 is 6 March 2026. Date.UTC carries days below 1 into the month before, so day 6 is 28
  // February.
  const dateOf = (day: number) => new Date(Date.UTC(2026, 2, 6 - day)).toISOString().slice(0, 10)
  let isBroken = true
  vi.stubGlobal('fetch', async (address: string) => {
    if (isBroken) return Response.json({}, { status: 400 })
    const number = Number(new URL(address, location.href).searchParams.get('page'))
    // Page 1 holds days 0 to 29 and page 2 days 30 to 59, so no date comes twice and both together
    // make 60 days.
    const items = Array.from({ length: 30 }, (_, day) => briefOf(dateOf(30 * (number - 1) + day), 'close'))
    return Response.json({ success: true, data: { items, page: number, totalPages: 2 } })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  await render(<DailyBriefDialog open onClose={() => {}} />)
  const again = page.getByRole('button', { name: 'Try again' })
  await expect.element(again).toBeVisible()
  isBroken = false
  await again.click()
  const days = page.getByRole('radiogroup', { name: 'Day' }).getByRole('radio')
  await expect.poll(() => days.elements().length).toBe(30)
  // Each served brief is a close edition, so there is no noon to choose.
  await expect.element(page.getByRole('radio', { name: 'Noon' })).toBeDisabled()
  // The browser stops at the real end of the row, and the scroll event there asks for the next
  // page.
  document.querySelector('.brief-dialog__days')!.scrollTo({ left: 10_000 })
  await expect.poll(() => days.elements().length).toBe(60)
})

test('an open dialog goes on to the next edition when it is out, unless another day was chosen', async () => {
  await speak('en')
  onTestFinished(() => void vi.useRealTimers())
  // Without fake timers this changes the date alone, so real timers and the polling of the
  // assertions go on.
  vi.setSystemTime('2026-03-06T14:59+08:00')
  const [thursday, noon] = [briefOf('2026-03-05', 'close'), briefOf('2026-03-06', 'noon')]
  serve([noon, thursday])
  await render(<DailyBriefDialog open onClose={() => {}} />)
  const shows = (edition: string) =>
    expect.element(page.getByRole('img', { name: `Market map of ${edition}` })).toBeVisible()
  const waitUntil = (time: string) => {
    vi.setSystemTime(time)
    // Setting the clock fires nothing by itself. The event stands for a return to the page, which
    // gives the dialog an occasion to look again.
    document.dispatchEvent(new Event('visibilitychange'))
  }
  await shows('2026-03-06, Noon')
  const close = briefOf('2026-03-06', 'close')
  // The new answer has to be in place before the clock moves on, or the request would still get
  // the old list.
  serve([close, noon, thursday])
  waitUntil('2026-03-06T15:00+08:00')
  await shows('2026-03-06, Close')

  // Thursday is not the newest day, so the choice is held: Monday joins the row of days, but the
  // picture stays.
  await page.getByRole('radio', { name: 'Thu 3/5' }).click()
  serve([briefOf('2026-03-09', 'noon'), close, noon, thursday])
  waitUntil('2026-03-09T11:30+08:00')
  await expect.element(page.getByRole('radio', { name: 'Mon 3/9' })).toBeVisible()
  await shows('2026-03-05, Close')
})

test('the picture is that of the chosen day and edition, which is kept from day to day, and the newest counts as seen', async () => {
  await speak('en')
  const items = [briefOf('2026-03-06', 'close'), briefOf('2026-03-06', 'noon'), briefOf('2026-03-05', 'close')]
  const older = [briefOf('2026-03-05', 'noon'), briefOf('2026-03-04', 'close')]
  serve([...items, ...older])
  const seen: string[] = []
  await render(<DailyBriefDialog open onClose={() => {}} onViewed={(id) => seen.push(id)} />)
  const shows = (edition: string) =>
    expect.element(page.getByRole('img', { name: `Market map of ${edition}` })).toBeVisible()
  await shows('2026-03-06, Close')
  // Noon is kept for Thursday. Wednesday has no noon and shows its close, yet that doesn't
  // overwrite the choice, so Friday is back at noon.
  for (const [choice, edition] of [
    ['Noon', '2026-03-06, Noon'],
    ['Thu 3/5', '2026-03-05, Noon'],
    ['Wed 3/4', '2026-03-04, Close'],
    ['Fri 3/6', '2026-03-06, Noon'],
  ] as const) {
    await page.getByRole('radio', { name: choice }).click()
    await shows(edition)
  }
  // Five pictures were shown, but only that of the newest brief is reported.
  expect(seen).toEqual(['2026-03-06 close'])

  await page.getByTitle('Enlarge the picture').click()
  await page.getByTitle('Fit the picture to the window').click()
  const saved: string[] = []
  // The download is started by a click on a link. Replacing that click keeps the browser from
  // saving a file and records the name it would get.
  const press = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })
  onTestFinished(() => press.mockRestore())
  await page.getByRole('button', { name: 'Download' }).click()
  await expect.poll(() => saved).toEqual(['2026-03-06 Noon Map.svg'])

  const [picture] = document.querySelectorAll('.brief-dialog__picture img')
  expect(picture!.getAttribute('src')).toMatch(/lang=en/)
  // A made-up error event puts the picture into its failed state, and the retry then has to load
  // it anew.
  picture!.dispatchEvent(new Event('error'))
  await page.getByRole('button', { name: 'Try again' }).click()
  await shows('2026-03-06, Noon')
  await page.getByText('Ask AI').click()
  // The values are labels in the language of the page, while the data keeps the plain date and
  // session.
  expect(getAskAiMenuState()).toMatchObject({
    values: { date: 'Fri 3/6', session: 'Noon' },
    data: { briefId: '2026-03-06 noon', date: '2026-03-06', session: 'noon' },
  })
})
