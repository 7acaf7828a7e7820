import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import type { BriefSession } from '#packages/core/wire/dailyBriefs.ts'
import { DailyBriefDialog } from './DailyBriefDialog.tsx'

const briefOf = (briefDate: string, session: BriefSession) => {
  return { id: `${briefDate} ${session}`, briefDate, session, title: 'Map', imageUrl: '/brand/logo.svg' }
}

test('the picture is that of the chosen day and edition, which is kept from day to day, and the newest counts as seen', async () => {
  await speak('en')
  const items = [briefOf('2026-03-06', 'close'), briefOf('2026-03-06', 'noon'), briefOf('2026-03-05', 'close')]
  const older = [briefOf('2026-03-05', 'noon'), briefOf('2026-03-04', 'close')]
  const answer = { success: true, data: { items: [...items, ...older], page: 1, totalPages: 1 } }
  vi.stubGlobal('fetch', async () => Response.json(answer))
  onTestFinished(() => void vi.unstubAllGlobals())
  const seen: string[] = []
  await render(<DailyBriefDialog open onClose={() => {}} onViewed={(id) => seen.push(id)} />)
  const shows = (edition: string) =>
    expect.element(page.getByRole('img', { name: `Market map of ${edition}` })).toBeVisible()
  await shows('2026-03-06, Close')
  for (const [choice, edition] of [
    ['Noon', '2026-03-06, Noon'],
    ['Thu 3/5', '2026-03-05, Noon'],
    ['Wed 3/4', '2026-03-04, Close'],
    ['Fri 3/6', '2026-03-06, Noon'],
  ] as const) {
    await page.getByRole('radio', { name: choice }).click()
    await shows(edition)
  }
  expect(seen).toEqual(['2026-03-06 close'])
})
