/*
 * Asks a test data service for reference datasets under a clock that the tests set, and checks
 * when a day's rows may be seen. The first test looks at each dataset one second before its rows
 * are due, at that second, and again weeks later, so a row must neither come early nor change
 * afterwards. The second test holds requests that must be answered with status 400.
 */
import { expect, test } from 'vitest'
import { beijing, startDataService, type TestService } from '#local-services/data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'

const rowsOn = async ({ unwrap }: TestService, dataset: string, date: string) => {
  // Some entries carry a query of their own, such as `fut_holding?exchange=DCE`, so the date is
  // then joined with `&`.
  const separator = dataset.includes('?') ? '&' : '?'
  return (await unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/${dataset}${separator}trade_date=${date}`)).rows
}

/** The last minute at which a day's rows are not out yet; they are a minute later. */
test.each([
  [
    '14:59',
    'market_daily daily_info index_weight?index_code=000300.SH fund_nav fut_wsr fut_settle?ts_code=RB9999.SHFE',
  ],
  [
    '14:59',
    'fut_holding?exchange=DCE stk_factor?ts_code=000001.SZ cyq_perf?ts_code=000001.SZ index_daily?ts_code=nhci.nh',
  ],
  ['17:59', 'top_list top_inst hm_detail block_trade'],
  ['18:59', 'moneyflow moneyflow_mkt_dc moneyflow_hsgt hsgt_top10 margin_detail moneyflow_ind_ths'],
])('at %s today has no rows yet in %s, and yesterday has those that it keeps', async (time, datasets) => {
  const service = await startDataService(beijing(`03-03 ${time}:59`))
  for (const dataset of datasets.split(' ')) {
    // The turn before left the clock in April, so each dataset starts by setting it back.
    service.clock.set({ startMs: beijing(`03-03 ${time}:59`) })
    const [yesterday, today] = [await rowsOn(service, dataset, '20260302'), await rowsOn(service, dataset, '20260303')]
    expect({ dataset, isThere: yesterday.length > 0, today }).toEqual({ dataset, isThere: true, today: [] })
    // From 14:59:59 this leads to 15:00:00, the first moment at which today's rows may be there.
    service.clock.set({ startMs: beijing(`03-03 ${time}:59`) + 1000 })
    expect({ dataset, count: (await rowsOn(service, dataset, '20260303')).length }).not.toEqual({ dataset, count: 0 })
    expect({ dataset, rows: await rowsOn(service, dataset, '20260304') }).toEqual({ dataset, rows: [] })
    // Rows of a past day must not depend on when they are asked for.
    service.clock.set({ startMs: beijing('04-15 12:00') })
    expect({ dataset, rows: await rowsOn(service, dataset, '20260302') }).toEqual({ dataset, rows: yesterday })
  }
})

test.each([
  'daily_info?start_date=19960101',
  'moneyflow?start_date=20200101',
  'cyq_perf',
  `cyq_perf?ts_code=${Array.from({ length: 50 }, (_, i) => `${600519 + 7 * i}.SH`).join()}`,
  'news?start_date=20200101',
  'news?limit=501',
  'fut_holding?trade_date=soon',
  'index_member',
  'cn_schedule?m=202613',
])('%s is refused', async (dataset) => {
  const { ask } = await startDataService()
  expect((await ask(`${DATA_ROUTES.reference}/${dataset}`)).status).toBe(400)
})
