// The official series. A figure is there from the hour of its release on, and the schedule also tells the coming ones.
import { compactDate } from '#local-services/data/dates.ts'
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import { releasesIn, releasesUntil, type Release } from '#local-services/market/macro/releases.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { dateOfDay, twoDigits } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

const MONTH = /^(\d{4})(0[1-9]|1[0-2])$/

const TITLES = byEdition({
  cn: { prices: '居民消费价格指数', output: '国内生产总值', issuer: '国家统计局（模拟）' },
  global: { prices: 'Consumer prices', output: 'Gross domestic product', issuer: 'Statistics office (simulated)' },
})

/** Values are in 亿元 since the start of the year, and changes from the year before in percent. */
export const outputSeries: Dataset = ({ nowMs }) => ({
  rows: releasesUntil(nowMs).flatMap((release) => {
    if (release.kind !== 'output') return []
    const { year, quarter, total, sectors } = release.figures
    return {
      quarter: `${year}Q${quarter}`,
      gdp: total.value,
      gdp_yoy: total.yearly,
      pi: sectors.pi.value,
      pi_yoy: sectors.pi.yearly,
      si: sectors.si.value,
      si_yoy: sectors.si.yearly,
      ti: sectors.ti.value,
      ti_yoy: sectors.ti.yearly,
    }
  }),
})

/** Changes in percent. The simulation tells no difference between town and country. */
export const priceSeries: Dataset = ({ nowMs }) => ({
  rows: releasesUntil(nowMs).flatMap((release) => {
    if (release.kind !== 'prices') return []
    const { year, month, yearly, monthly, thisYear } = release.figures
    return {
      month: `${year}${twoDigits(month)}`,
      nt_yoy: yearly,
      nt_mom: monthly,
      nt_accu: thisYear,
      town_yoy: yearly,
      cnt_yoy: yearly,
    }
  }),
})

/** Takes `m`, a month written YYYYMM; without it, this month and the next. */
export const releaseSchedule: Dataset = ({ query, nowMs }) => {
  const [, year, month] = MONTH.exec(query['m'] ?? '') ?? []
  if (query['m'] && !year) throw invalid('m must be a month, written YYYYMM.')
  const today = dateOfDay(zonedDay(nowMs, BEIJING_TIME_ZONE))
  const next = today.month === 12 ? { year: today.year + 1, month: 1 } : { year: today.year, month: today.month + 1 }
  const months = year ? [{ year: Number(year), month: Number(month) }] : [today, next]
  return { rows: months.flatMap((one) => releasesIn(one.year, one.month)).map(toScheduleRow) }
}

function toScheduleRow({ kind, atMs }: Release) {
  const day = zonedDay(atMs, BEIJING_TIME_ZONE)
  return {
    month: compactDate(day).slice(0, 6),
    publish_date: compactDate(day),
    title: TITLES[kind],
    issuing_org: TITLES.issuer,
    data_api: kind === 'prices' ? 'cn_cpi' : 'cn_gdp',
  }
}
