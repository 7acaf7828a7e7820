/*
 * Checks the brief routes over running services: which briefs the list holds at a given time,
 * which queries it refuses, and what a picture shows. `openBriefs` stops the clock at a time in
 * Beijing, and the tests move it by hand to step across the moments of publication.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import type { DailyBriefPage } from '#packages/core/wire/dailyBriefs.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const ROOT = OPERATIONS_ROUTES.dailyBriefs

async function openBriefs(time: string) {
  const services = await startTestServices()
  // Speed 0 keeps the time still between calls, so a test can stand one second before a brief is
  // out.
  const setTime = (text: string) => services.clock.set({ startMs: Date.parse(`${text}+08:00`), speed: 0 })
  setTime(time)
  const list = (query = '') => services.call<DailyBriefPage>(`${ROOT}${query}`)
  return { services, setTime, list, ids: async (query?: string) => (await list(query)).items.map(({ id }) => id) }
}

test('a brief is there from the moment that it shows, for every trading day since the start of the year before', async () => {
  const { setTime, list, ids } = await openBriefs('2026-03-06T11:29:59')
  expect((await ids('?limit=3'))[0]).toBe('2026-03-05-close')
  setTime('2026-03-06T11:30:00')
  expect((await ids('?limit=2'))[0]).toBe('2026-03-06-noon')
  setTime('2026-03-08T12:00:00')
  // 8 March 2026 is a Sunday, so Friday's briefs are still the newest.
  expect(await ids('?limit=3')).toEqual(['2026-03-06-close', '2026-03-06-noon', '2026-03-05-close'])

  const { totalPages } = await list('?limit=100')
  // The list runs from new to old with the close before the noon, so the oldest brief is the noon
  // of 2025's first trading day.
  expect((await ids(`?limit=100&page=${totalPages}`)).at(-1)).toBe('2025-01-02-noon')
  expect(await ids(`?limit=100&page=${totalPages + 1}`)).toEqual([])
  expect(await ids('?session=close&startDate=2026-03-04&endDate=2026-03-05')).toEqual([
    '2026-03-05-close',
    '2026-03-04-close',
  ])
  // A Saturday is a valid date without briefs, hence an empty list and no refusal.
  expect(await ids('?date=2026-03-07')).toEqual([])
})

test.each(['session=evening', 'date=2026-02-30', 'endDate=yesterday', 'limit=101', 'page=0'])(
  'the list refuses %s',
  async (query) => {
    const { services } = await openBriefs('2026-03-06T12:00:00')
    expect(await services.outcome(`${ROOT}?${query}`)).toBe('400 INVALID_REQUEST')
  },
)

test('a picture shows each share once, in the words of the page, and stays the same', async () => {
  const { services, setTime } = await openBriefs('2026-03-06T12:00:00')
  const draw = async (language: string) => {
    const response = await services.ask(`${ROOT}/2026-03-06-noon.svg?lang=${language}`)
    expect(response.headers.get('Content-Type')).toMatch('image/svg+xml')
    expect(response.headers.get('Cache-Control')).toMatch('immutable')
    return response.text()
  }
  const english = await draw('en')
  expect(english).toMatch('A-share market map')
  expect(english).toMatch('Simulated')
  expect(await draw('zh-CN')).toMatch('模拟行情')
  // The label of an industry is drawn before its shares, so the order in the pattern holds.
  expect(await draw('zh-TW')).toMatch(/>食品飲料<.*>嵐川酒業</s)
  // By now the close is out as well, but the noon picture must still be drawn from the prices of
  // 11:30.
  setTime('2026-03-06T15:00:00')
  expect(await draw('en')).toBe(english)

  // In turn: a Monday still to come, a Saturday, an unknown session, and no id at all.
  for (const name of ['2026-03-09-noon.svg', '2026-03-07-noon.svg', '2026-03-06-evening.svg', 'x.svg']) {
    expect(await services.outcome(`${ROOT}/${name}`)).toBe('404 NOT_FOUND')
  }
})
