/*
 * Reads the trading hours table of the showcase at a fixed moment and compares whole rows with
 * expected texts. Each test picks an instant at which markets differ, and the viewer's language
 * and time zone decide how the times are written.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openShowcase, photograph, type PageOptions } from '#e2e/harness/openPage.ts'

/**
 * The time is set in `prepare`, and Date then stands still, so the rows don't depend on when the
 * test runs.
 */
function atTime(utc: string): PageOptions {
  return { prepare: (page) => page.clock.setFixedTime(utc) }
}

/** A profile's cells from the status on: status, closes, opens next, last hour bar, last daily bar. */
async function readRow(page: Page, profile: string): Promise<string[]> {
  const row = page.getByRole('row').filter({ hasText: profile })
  await row.waitFor()
  // Reading the cells does not wait for them, hence the wait for the row above. The first two
  // cells are dropped.
  return (await row.getByRole('cell').allInnerTexts()).slice(2)
}

test('the cn edition on a Friday night in Beijing', async () => {
  const page = await openShowcase('markets', { language: 'zh-CN', ...atTime('2026-03-06T15:20Z') })
  expect(await readRow(page, 'cn-stock')).toEqual([
    'Closed',
    '--',
    'Mon 03/09 09:30',
    '03/06 15:00 北京时间',
    '2026-03-06',
  ])
  // It is 23:20 in Beijing, yet the hour bar is that of midnight and the daily bar that of Monday,
  // to which the night session counts.
  expect(await readRow(page, 'cn-futures-commodity')).toEqual([
    'Trading',
    'Sat 03/07 01:00',
    'Mon 03/09 09:00',
    '03/07 00:00 北京时间',
    '2026-03-09',
  ])
  // The same instant is 10:20 in New York. The bar's 09:30 there is 22:30 in Beijing, given on a
  // second line.
  expect(await readRow(page, 'us-stock-rth')).toEqual([
    'Trading',
    'Fri 03/06 16:00',
    'Mon 03/09 09:30',
    '03/06 09:30 纽约时间\n北京时间 03/06 22:30',
    '2026-03-06',
  ])
  await photograph(page, 'markets/cn', { fullPage: true })
})

test('the global edition on a Japanese holiday, seen from Kolkata', async () => {
  const page = await openShowcase('markets', {
    edition: 'global',
    language: 'en',
    timezoneId: 'Asia/Kolkata',
    colorScheme: 'dark',
    ...atTime('2026-02-11T04:10Z'),
  })
  expect(await readRow(page, 'jp-stock-rth')).toEqual([
    'Holiday',
    '--',
    'Thu 02/12 09:00',
    '02/10 14:30 Tokyo time\nLocal time 02/10 11:00',
    '2026-02-10',
  ])
  // It is 09:40 in Kolkata. The market shares the viewer's time zone, so the second line with the
  // local time is absent.
  expect(await readRow(page, 'in-stock-rth')).toEqual([
    'Trading',
    'Wed 02/11 15:30',
    'Thu 02/12 09:15',
    '02/11 09:15 India time',
    '2026-02-11',
  ])
  await photograph(page, 'markets/global', { fullPage: true })
})
