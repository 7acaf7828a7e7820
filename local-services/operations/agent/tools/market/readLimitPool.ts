/*
 * Lists the A-shares that ended a trading day at the upper or lower limit, or that touched the
 * upper one and fell back. The day is settled first and must pass two checks, since an empty
 * result alone can't tell a calm day from one without trading. From then on everything comes from
 * one sorted pool: the table, the count, the longest streak and the highest and lowest close.
 */
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock, tableSection, type MarketTable } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { lastPublishedDay, readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { describeReference } from './describeReference.ts'

const DATASET = 'limit_list_d'
const MAX_ROWS = 60

/**
 * Each limit is the value that marks a row's side in the dataset's column of that name. The keys
 * must match the enum of the side argument, which is used as the index.
 */
const SIDES = {
  up: {
    limit: 'U',
    title: { 'zh-CN': '涨停股', 'zh-TW': '漲停股', en: 'Limit-up stocks', ja: 'ストップ高銘柄', ko: '상한가 종목' },
  },
  down: {
    limit: 'D',
    title: { 'zh-CN': '跌停股', 'zh-TW': '跌停股', en: 'Limit-down stocks', ja: 'ストップ安銘柄', ko: '하한가 종목' },
  },
  opened: {
    limit: 'Z',
    title: {
      'zh-CN': '炸板股',
      'zh-TW': '炸板股',
      en: 'Limit-up opened',
      ja: 'ストップ高剥がれ銘柄',
      ko: '상한가 풀림 종목',
    },
  },
} satisfies Record<string, { limit: string; title: Texts }>

const LABELS = {
  streak: { 'zh-CN': '连板天数', 'zh-TW': '連板天數', en: 'Days in a row', ja: '連続日数', ko: '연속 일수' },
  sealed: { 'zh-CN': '封单金额', 'zh-TW': '封單金額', en: 'Sealed orders', ja: '買い注文残', ko: '매수잔량' },
} satisfies Record<string, Texts>

interface LimitShare {
  instrument: Instrument
  close: number
}

export interface LimitPool {
  side: keyof typeof SIDES
  day: Day
  count: number
  /** The longest run of limit days among them. */
  longestStreak: number
  /** Among the prices at which they closed. */
  highest: LimitShare | undefined
  lowest: LimitShare | undefined
  evidenceId: string
}

const args = z.object({
  side: z.enum(['up', 'down', 'opened']).optional().describe('"opened" touched the upper limit and fell back.'),
  date: z.iso.date().optional().describe('Without it: the last closed trading day.'),
})

export const readLimitPool = defineTool({
  purpose: 'The A-shares that closed at their price limit on a trading day, with the days in a row.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ side = 'up', date }: z.output<typeof args>, reading) {
    const { language, markets } = reading
    // The end of Monday's last session stands for the daily close. A later date is pulled back to
    // the last published day, and the day in the answer is the one that was read.
    const lastDay = lastPublishedDay(MAINLAND.profile.weeklySchedule.mon.at(-1)!.endMinute, reading)
    const day = date ? Math.min(dayOfDateKey(date), lastDay) : lastDay
    const rows = await readDataset(DATASET, { trade_date: dateKeyOfDay(day) }, reading)
    // On a calm day none is at its limit, but on any trading day some share was listed.
    const wasTraded = markets.catalogue.instruments.some(
      ({ assetClass, listedDay }) => assetClass === 'cn-stock' && listedDay <= day,
    )
    // Two refusals for two cases: a day before any share in the catalogue was listed, and a day
    // such as a Saturday, which gets a message with its date. After both, an empty pool means that
    // no share was on that side.
    if (!wasTraded) throw new ToolRefusal('no_data')
    if (!MAINLAND.isTradingDay(day)) throw new ToolRefusal('no_data', `${dateKeyOfDay(day)} was no trading day.`)
    const { limit, title } = SIDES[side]
    // The longest streak comes first and the larger sealed amount breaks ties, as a difference of
    // 0 lets || move on. Streaks of 3, 1 and 3 with 50, 90 and 80 sealed end up as 3/80, 3/50,
    // 1/90.
    const pool = rows
      .filter((row) => row['limit'] === limit)
      .toSorted(
        (a, b) =>
          numberOf(b, 'limit_times') - numberOf(a, 'limit_times') ||
          numberOf(b, 'fd_amount') - numberOf(a, 'fd_amount'),
      )
    const table = poolTable(pool, reading)
    const evidence = describeReference(
      {
        topic: 'limit_pool',
        title: title[language],
        source: `${DATA_ROUTES.reference}/${DATASET}`,
        day,
        sections: [tableSection(table, { id: 'stocks', title: title[language], language })],
      },
      reading,
    )
    // Shares that the catalogue lacks are left out here, but they still count in the pool.
    const byPrice = pool
      .flatMap((row) => {
        const instrument = markets.catalogue.findBySymbol(String(row['ts_code']))
        return instrument ? [{ instrument, close: numberOf(row, 'close') }] : []
      })
      .toSorted((a, b) => b.close - a.close)
    const sources = [sourceOf(evidence, sourceName('limits', language), reading.retrievedAt)]
    // The 0 in Math.max is for an empty pool, where the spread alone would give -Infinity; highest
    // and lowest are then undefined. With one share they are the same.
    const data: LimitPool = {
      side,
      day,
      count: pool.length,
      longestStreak: Math.max(0, ...pool.map((row) => numberOf(row, 'limit_times'))),
      highest: byPrice[0],
      lowest: byPrice.at(-1),
      evidenceId: evidence.id,
    }
    return {
      data,
      evidence: [evidence],
      blocks: pool.length > 0 ? [tableBlock(table, { title: title[language], sources, language })] : [],
    }
  },
})

/**
 * Expects the pool already sorted, since only its first 60 rows are shown; total still gives the
 * full number. A null streak or amount stays null, so that the cell doesn't claim a 0.
 */
function poolTable(pool: ReferenceRow[], { markets, language }: Reading): MarketTable {
  return {
    columns: [
      { key: 'instrument', label: 'instrument', form: 'instrument' },
      { key: 'close', label: 'close', form: 'price' },
      { key: 'change', label: 'change', form: 'change' },
      { key: 'streak', label: { text: LABELS.streak[language] }, form: 'count' },
      { key: 'sealed', label: { text: LABELS.sealed[language] }, form: 'amount' },
    ],
    rows: pool
      .slice(0, MAX_ROWS)
      .map((row) => [
        markets.catalogue.findBySymbol(String(row['ts_code'])),
        numberOf(row, 'close'),
        numberOf(row, 'pct_chg'),
        row['limit_times'] === null ? null : numberOf(row, 'limit_times'),
        row['fd_amount'] === null ? null : numberOf(row, 'fd_amount'),
      ]),
    total: pool.length,
  }
}

function numberOf(row: ReferenceRow, column: string): number {
  // A missing or non-finite value becomes 0, which keeps NaN out of the sorting and of Math.max.
  // Where 0 and "not given" must differ, the caller has to test for null first.
  const value = row[column]
  return isFiniteNumber(value) ? value : 0
}
