/*
 * Answers a question about a listed company's accounts from two reference datasets, one for income
 * and one for ratios. Their rows are merged into quarter readings, newest first, and a requested
 * half year or year is summed from its quarters and put in front of them. The first reading then
 * stands for the whole answer: its figures fill the evidence, while the table lists all the
 * readings. An order other than newest first would break the choice of the last report, the
 * quarters before a requested one and the date range.
 */
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { sourceOf } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { tableBlock } from '#local-services/operations/agent/blocks/MarketTable.ts'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import { chooseSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { researchResult } from './researchResult.ts'

const SOURCE = `${DATA_ROUTES.reference}/income`
/** A year, and the same quarter of the one before. */
const QUARTERS = 5
/** More than any company has reported. */
const MAX_QUARTERS = 200
/**
 * Captures the year, the letter and the number apart: "2025H1" gives 2025, H and 1, while "2025"
 * leaves the last two undefined, which stands for a whole year.
 */
const PERIOD = /^(\d{4})(?:([HQ])([1-4]))?$/
/** The reports that everybody calls by these names, and the quarters they end with. */
const LAST_REPORTS = { annual: { quarter: 4, part: '' }, interim: { quarter: 2, part: 'H1' } }

/** One quarter by itself, a half year or a whole year. Parts and growth are in percent. */
export interface QuarterReading {
  /** 2025Q4, 2025H1 or 2025. */
  period: string
  endDate: string
  /**
   * For a half year or a year, this is the date of its last quarter's report.
   */
  announcedDate: string
  revenue: number
  /**
   * Null when the ratios hold no finite number, or when a summed period lacks a quarter of the
   * year before.
   */
  revenueGrowth: number | null
  netIncome: number
  netMargin: number
  /**
   * Reported for a quarter, but worked out from the share count for a half year or a year.
   */
  earningsPerShare: number
}

export interface CompanyReading {
  instrument: Instrument
  /** The newest first. When a period was asked for: that one, then the quarters in it, or those before it. */
  quarters: QuarterReading[]
  /**
   * The id of the accounts evidence, which the table also cites as its source.
   */
  evidenceId: string
}

/**
 * Each key is both a field of the reading and a term with wording, so one entry gives the value
 * and its label.
 */
const METRICS: { key: keyof QuarterReading & Term; unit: (currency: string) => string }[] = [
  { key: 'revenue', unit: (currency) => currency },
  { key: 'revenueGrowth', unit: () => '%' },
  { key: 'netIncome', unit: (currency) => currency },
  { key: 'netMargin', unit: () => '%' },
  { key: 'earningsPerShare', unit: (currency) => currency },
]

const args = z.object({
  instrumentId: z.string().max(191).optional().describe("A company's id. Without it: the chart's."),
  period: z
    .string()
    .regex(/^(?:\d{4}(?:H[12]|Q[1-4])?|annual|interim)$/)
    .optional()
    .describe(
      'A year, half year or quarter, such as 2025, 2025H1 or 2025Q3; or the last "annual" or "interim" report.',
    ),
})

export const readCompanyFinancials = defineTool({
  purpose: "A listed company's last quarters: revenue, net income and earnings per share, as they were reported.",
  args,
  gives: 'researchResults',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const { instrument } = chooseSeries(wanted, reading)
    const { language } = reading
    const { period } = wanted
    // A requested period may lie far back, and its growth needs the year before too, so the five
    // newest rows wouldn't do.
    const query = { ts_code: instrument.displaySymbol, limit: String(period ? MAX_QUARTERS : QUARTERS) }
    const [income, ratios] = [
      await readDataset('income', query, reading),
      await readDataset('fina_indicator', query, reading),
    ]
    // Rows are paired by position, so row i of both datasets has to be about the same quarter.
    const reported = income.map((row, i) => toQuarter(row, ratios[i]!))
    const quarters = period ? readPeriod(reported, period, instrument) : reported
    const [latest] = quarters
    // An unknown or incomplete period arrives here as an empty list, and the code below needs at
    // least one reading.
    if (!latest) throw new ToolRefusal('no_data')

    // Runs from the end of the oldest quarter to the day after the newest one ends. For 2025 that
    // is from 2025-03-31 to 2026-01-01, since the total in front carries the end date of Q4.
    const range = {
      fromMs: instrument.schedule.dailyBarTime(dayOfDateKey(quarters.at(-1)!.endDate)),
      toMs: instrument.schedule.dailyBarTime(dayOfDateKey(latest.endDate) + 1),
    }
    const subject = { source: SOURCE, range, rangeKind: period ? 'dates' : 'recent' } as const
    const result = researchResult('read_company_financials', instrument, subject, reading)
    const evidence = {
      id: reading.newEvidenceId(),
      instrumentId: instrument.instrumentId,
      reportPeriod: latest.period,
      announcementDate: latest.announcedDate,
      reportCurrency: instrument.currency,
      metrics: METRICS.map(({ key, unit }) => ({
        key,
        label: term(key, language),
        value: latest[key],
        unit: unit(instrument.currency),
      })),
      missing: METRICS.filter(({ key }) => latest[key] === null).map(({ key }) => term(key, language)),
      scopeNote: '',
    }
    const title = `${nameIn(instrument, language)} · ${sourceName('accounts', language)}`
    const table = tableBlock(
      {
        about: instrument,
        columns: [
          { key: 'period', label: 'period', form: 'text' },
          { key: 'revenue', label: 'revenue', form: 'amount' },
          { key: 'revenueGrowth', label: 'revenueGrowth', form: 'change' },
          { key: 'netIncome', label: 'netIncome', form: 'amount' },
          { key: 'earningsPerShare', label: 'earningsPerShare', form: 'number' },
        ],
        rows: quarters.map((one) => [one.period, one.revenue, one.revenueGrowth, one.netIncome, one.earningsPerShare]),
      },
      {
        title,
        sources: [
          sourceOf(
            { id: evidence.id, source: SOURCE, asOf: latest.endDate },
            sourceName('accounts', language),
            reading.retrievedAt,
          ),
        ],
        language,
      },
    )
    const data: CompanyReading = { instrument, quarters, evidenceId: evidence.id }
    return { data, evidence: [{ ...result, companyFinancialEvidence: evidence }], blocks: [table] }
  },
})

/** The period with its quarters, or a quarter with those before it. Empty unless all of it is out. */
function readPeriod(reported: QuarterReading[], wanted: string, company: Instrument): QuarterReading[] {
  const period = wanted in LAST_REPORTS ? lastReport(reported, wanted as keyof typeof LAST_REPORTS) : wanted
  const [, year, part, number] = PERIOD.exec(period) ?? []
  if (part === 'Q') {
    const at = reported.findIndex((one) => one.period === period)
    // The requested quarter comes first, then up to four earlier ones, fewer where the reports
    // begin.
    return at < 0 ? [] : reported.slice(at, at + QUARTERS)
  }
  // H1 gives quarters 2 and 1, H2 gives 4 and 3, and a year gives all four. The newest leads
  // because the total takes its dates from the first.
  const last = part ? 2 * Number(number) : 4
  const numbers = part ? [last, last - 1] : [4, 3, 2, 1]
  const quartersOf = (one: number) => {
    // A quarter that isn't found adds nothing, so a shorter list reveals the gap and no partial
    // sum passes for the whole period.
    const found = numbers.flatMap((quarter) => reported.find((known) => known.period === `${one}Q${quarter}`) ?? [])
    return found.length === numbers.length ? found : undefined
  }
  const quarters = quartersOf(Number(year))
  if (!quarters) return []
  // Missing quarters here cost only the growth, not the answer.
  const before = quartersOf(Number(year) - 1)
  const sumOf = (key: 'revenue' | 'netIncome', list = quarters) => list.reduce((sum, quarter) => sum + quarter[key], 0)
  const [revenue, netIncome] = [sumOf('revenue'), sumOf('netIncome')]
  // The spread supplies the end and announcement dates of the last quarter; the other fields are
  // replaced. Revenue of 120 after 100 gives a growth of 20, and a net income of 15 on it a margin
  // of 12.5.
  const total = {
    ...quarters[0]!,
    period,
    revenue,
    revenueGrowth: before ? 100 * (revenue / sumOf('revenue', before) - 1) : null,
    netIncome,
    netMargin: (100 * netIncome) / revenue,
    // Quarters may have had different numbers of shares.
    earningsPerShare: roundTo(netIncome / booksOf(company).sharesOn(dayOfDateKey(quarters[0]!.endDate)).total, 4),
  }
  return [total, ...quarters]
}

/**
 * Takes the first match, thus the newest. If 2025Q3 is the latest quarter, "annual" becomes 2024
 * and "interim" 2025H1. Without a match the text starts with "undefined", which PERIOD rejects, so
 * readPeriod returns an empty list.
 */
function lastReport(reported: QuarterReading[], name: keyof typeof LAST_REPORTS): string {
  const { quarter, part } = LAST_REPORTS[name]
  const found = reported.find(({ period }) => period.endsWith(`Q${quarter}`))
  return `${found?.period.slice(0, 4)}${part}`
}

function toQuarter(income: ReferenceRow, ratios: ReferenceRow): QuarterReading {
  const dateOf = (column: string) => dateKeyOfDay(dayOfDateKey(String(income[column])))
  const endDate = dateOf('end_date')
  // The quarter follows from the month in which it ends: 2025-09-30 gives 9 / 3, hence 2025Q3.
  // readPeriod finds quarters by exactly this spelling.
  return {
    period: `${endDate.slice(0, 4)}Q${Number(endDate.slice(5, 7)) / 3}`,
    endDate,
    announcedDate: dateOf('ann_date'),
    revenue: Number(income['revenue']),
    revenueGrowth: isFiniteNumber(ratios['or_yoy']) ? ratios['or_yoy'] : null,
    netIncome: Number(income['n_income']),
    netMargin: Number(ratios['netprofit_margin']),
    earningsPerShare: Number(income['basic_eps']),
  }
}
