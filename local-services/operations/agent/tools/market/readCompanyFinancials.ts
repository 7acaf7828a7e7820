import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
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
const MAX_QUARTERS = 40

/** One quarter by itself, or a whole year. Parts and growth are in percent. */
export interface QuarterReading {
  /** 2025Q4, or 2025. */
  period: string
  endDate: string
  announcedDate: string
  revenue: number
  revenueGrowth: number | null
  netIncome: number
  netMargin: number
  earningsPerShare: number
}

export interface CompanyReading {
  instrument: Instrument
  /** The newest first. When a year was asked for: that year, then its quarters. */
  quarters: QuarterReading[]
  evidenceId: string
}

const METRICS: { key: keyof QuarterReading & Term; unit: (currency: string) => string }[] = [
  { key: 'revenue', unit: (currency) => currency },
  { key: 'revenueGrowth', unit: () => '%' },
  { key: 'netIncome', unit: (currency) => currency },
  { key: 'netMargin', unit: () => '%' },
  { key: 'earningsPerShare', unit: (currency) => currency },
]

const args = z.object({
  instrumentId: z.string().max(191).optional().describe("A company's id. Without it: the chart's."),
  year: z.int().min(1900).max(2999).optional().describe('A whole year that has been reported.'),
})

export const readCompanyFinancials = defineTool({
  purpose: "A listed company's last quarters: revenue, net income and earnings per share, as they were reported.",
  args,
  gives: 'researchResults',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const { instrument } = chooseSeries(wanted, reading)
    const { language } = reading
    const { year } = wanted
    const query = { ts_code: instrument.displaySymbol, limit: String(year ? MAX_QUARTERS : QUARTERS) }
    const [income, ratios] = [
      await readDataset('income', query, reading),
      await readDataset('fina_indicator', query, reading),
    ]
    const reported = income.map((row, i) => toQuarter(row, ratios[i]!))
    const quarters = year ? yearOf(reported, year) : reported
    const [latest] = quarters
    if (!latest) throw new ToolRefusal('no_data')

    const range = {
      fromMs: instrument.schedule.dailyBarTime(dayOfDateKey(quarters.at(-1)!.endDate)),
      toMs: instrument.schedule.dailyBarTime(dayOfDateKey(latest.endDate) + 1),
    }
    const subject = { source: SOURCE, range, rangeKind: year ? 'dates' : 'recent' } as const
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

/** A year with its quarters; empty unless all four are out. */
function yearOf(reported: QuarterReading[], year: number): QuarterReading[] {
  const [quarters, before] = [year, year - 1].map((one) =>
    reported.filter(({ period }) => period.startsWith(`${one}Q`)),
  )
  if (quarters?.length !== 4) return []
  const sumOf = (key: 'revenue' | 'netIncome' | 'earningsPerShare', list = quarters) =>
    list.reduce((sum, quarter) => sum + quarter[key], 0)
  const [revenue, netIncome] = [sumOf('revenue'), sumOf('netIncome')]
  const total = {
    ...quarters[0]!,
    period: String(year),
    revenue,
    revenueGrowth: before?.length === 4 ? 100 * (revenue / sumOf('revenue', before) - 1) : null,
    netIncome,
    netMargin: (100 * netIncome) / revenue,
    earningsPerShare: roundTo(sumOf('earningsPerShare'), 4),
  }
  return [total, ...quarters]
}

function toQuarter(income: ReferenceRow, ratios: ReferenceRow): QuarterReading {
  const dateOf = (column: string) => dateKeyOfDay(dayOfDateKey(String(income[column])))
  const endDate = dateOf('end_date')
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
