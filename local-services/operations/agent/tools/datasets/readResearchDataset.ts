/*
 * Lets the agent list the research tables and read the newest rows of one. A request is checked
 * against RESEARCH_DATASETS, given an instrument if the table is about a share, and read either
 * from the table itself or, for some tables of companies abroad, from a substitute in ABROAD. Both
 * ways yield raw rows that cellOf turns into cells in the order of the fields. The result leaves
 * twice: as data with whole amounts, and as evidence with amounts divided by YI and a unit to
 * match.
 */
import { z } from 'zod'
import { valueToday } from '#local-services/data/reference/companies/research.ts'
import { compactDate } from '#local-services/data/dates.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { chooseSeries } from '#local-services/operations/agent/tools/chosenSeries.ts'
import { readDataset } from '#local-services/operations/agent/tools/readDataset.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { DatasetEvidence } from '#packages/core/agent/Turn.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import {
  cellOf,
  RESEARCH_DATASETS,
  type DatasetField,
  type ResearchDataset,
  type ResearchDatasetName,
} from './researchDatasets.ts'

/**
 * The evidence schema sets the limit, and the data handed to other callers is cut to the same
 * rows.
 */
export const MAX_ROWS_READ = AGENT_SCHEMA_LIMITS.DatasetEvidence.rows.maxItems
const YI = 1e8
/**
 * Eight digits, the compact form in which days are compared here as plain strings.
 */
const DATE = /^\d{8}$/

const YUAN: Texts = { 'zh-CN': '元', 'zh-TW': '元', en: 'CNY', ja: '元', ko: '위안' }
const YI_YUAN: Texts = { 'zh-CN': '亿元', 'zh-TW': '億元', en: 'CNY 100 m', ja: '億元', ko: '억 위안' }

const YI_OF: Texts = {
  'zh-CN': '亿 {currency}',
  'zh-TW': '億 {currency}',
  en: '{currency} 100 m',
  ja: '億 {currency}',
  ko: '억 {currency}',
}

/** These tables are the mainland's. Of a company abroad another one tells the same, here in the columns of the first. */
const ABROAD: Partial<
  Record<
    ResearchDatasetName,
    { dataset: string; read: (company: Instrument, reading: Reading) => Promise<ReferenceRow[]> | ReferenceRow[] }
  >
> = {
  daily_basic: {
    dataset: 'infoway_statistics',
    // Computes a single row from the present value of the company. Without a number of shares
    // there is none, which ends as a no_data refusal. The market value is divided by WAN because
    // cellOf multiplies total_mv by its scale again. The turnover rate isn't given, so its cell is
    // null.
    read: (company, { markets }) => {
      if (!company.sharesOutstanding) return []
      const value = markets.read((market, nowMs) => valueToday({ company, market, nowMs }))
      return [
        {
          trade_date: compactDate(company.schedule.lastOpenedDay(markets.endMs)),
          pe_ttm: value.priceEarningsTtm,
          pb: value.priceBook,
          dv_ttm: value.dividendYield,
          total_mv: value.marketValue / WAN,
        },
      ]
    },
  },
  dividend: {
    dataset: 'infoway_dividend_payout',
    // Renames the columns of the payouts to those of the dividend table. The fields for new shares
    // and stage find nothing in these rows and become null.
    read: async ({ displaySymbol: symbol }, reading) => {
      const payouts = await readDataset('infoway_dividend_payout', { symbol, period_type: 'fy' }, reading)
      return payouts.map(({ periodDate, amount, exDate }) => {
        return { end_date: periodDate, cash_div_tax: amount, ex_date: exDate }
      })
    },
  },
}

export interface DatasetReading {
  dataset: ResearchDatasetName
  /** Undefined when it is about the whole market. */
  instrument?: Instrument
  /** The newest first, with amounts in yuan. */
  rows: (string | number | null)[][]
  /**
   * Ties the rows to the evidence record made in the same call, so that whoever words them can
   * cite it.
   */
  evidenceId: string
}

export const discoverResearchDatasets = defineTool({
  purpose:
    'The names of further tables: valuation, money flow, holders, dividends, margin trading, the economy and more.',
  args: z.object({}),
  gives: undefined,
  hasOthersWords: false,
  // Labels are in English whatever the reader's language. This call gives no evidence, as it tells
  // no figures.
  run: () => ({
    data: Object.entries(RESEARCH_DATASETS).map(([dataset, { label, about, fields }]) => {
      return { dataset, label: label.en, about, columns: fields.map((field) => field.label.en) }
    }),
  }),
})

const args = z.object({
  dataset: z.string().max(60).describe('A name that discover_research_datasets gives.'),
  instrumentId: z.string().max(191).optional().describe("A share's id. Without it: the chart's."),
})

export const readResearchDataset = defineTool({
  purpose: 'The newest rows of one of the tables that discover_research_datasets names.',
  args,
  gives: 'datasetEvidence',
  hasOthersWords: false,
  async run({ dataset: wanted, instrumentId }: z.output<typeof args>, reading) {
    const { language, markets, retrievedAt } = reading
    // Must come before the lookup below, which relies on the narrowed name.
    if (!isResearchDataset(wanted)) {
      throw new ToolRefusal('dataset_unavailable', 'There is no such table. See discover_research_datasets.')
    }
    const { label, about, fields, days, none }: ResearchDataset = RESEARCH_DATASETS[wanted]
    // For a table about the whole market an instrumentId is ignored, and the evidence names no
    // instrument.
    const instrument = about === 'share' ? chooseSeries({ instrumentId }, reading).instrument : undefined
    const { day } = markets.catalogue
    // A substitute needs both an instrument outside cn-stock and an entry in ABROAD. Any other
    // table is asked for by ts_code, even for a company abroad.
    const abroad = instrument && instrument.assetClass !== 'cn-stock' ? ABROAD[wanted] : undefined
    // This query also goes into the evidence. A table with 14 days is asked from 14 days before
    // the catalogue's day, and one without days gets no start date.
    const query: Record<string, string> = abroad
      ? { symbol: instrument!.displaySymbol }
      : {
          ...(instrument && { ts_code: instrument.displaySymbol }),
          ...(days && { start_date: compactDate(day - days) }),
        }
    const found = abroad ? await abroad.read(instrument!, reading) : await readDataset(wanted, query, reading)
    const read = found.map((row) => fields.map((field) => cellOf(row, field, language)))
    // No rows is an answer for a stock whose table has a text for it, such as a company that never
    // paid a dividend. For other types of instrument, or a table without that text, it is a
    // refusal.
    const isNone = read.length === 0 && none !== undefined && instrument?.type === 'stock'
    if (read.length === 0 && !isNone) throw new ToolRefusal('no_data', 'The table has no rows about this.')
    // The first column tells the time, and not every table begins with the newest.
    const rows = read.toSorted(([a], [b]) => String(b).localeCompare(String(a))).slice(0, MAX_ROWS_READ)

    const today = compactDate(day)
    // Each cell that looks like a day counts, in whichever column. Days after today, such as a
    // coming ex-date, are passed over below: with 20261220 and 20270105 on 20261224, the cutoff is
    // 20261220. Without a usable day it is today.
    const dates = rows.flat().filter((cell): cell is string => typeof cell === 'string' && DATE.test(cell))
    // Amounts are divided by YI here and nowhere else, so 250,000,000 is shown as 2.5 under a unit
    // of a hundred million. limitReached tells that rows were cut off, and is judged before that
    // division matters.
    const evidence: DatasetEvidence = {
      id: reading.newEvidenceId(),
      dataset: wanted,
      label: label[language],
      source: `${DATA_ROUTES.reference}/${abroad?.dataset ?? wanted}`,
      scopeNote: isNone ? none[language] : '',
      retrievedAt,
      cutoffDate:
        dates
          .filter((date) => date <= today)
          .toSorted()
          .at(-1) ?? today,
      ...(instrument && { instrumentId: instrument.instrumentId }),
      query,
      quality: 'partial',
      limitReached: read.length > rows.length,
      columns: fields.map((field) => ({
        key: field.key,
        label: field.label[language],
        unit: unitOf(field.form, instrument?.currency, language),
        kind: field.form === 'text' || field.form === 'date' ? field.form : 'number',
      })),
      rows: rows.map((row) =>
        row.map((cell, i) => (fields[i]!.form === 'amount' && typeof cell === 'number' ? cell / YI : cell)),
      ),
    }
    // These rows keep the undivided amounts, so a caller must not take their figures for those in
    // the evidence.
    const data: DatasetReading = { dataset: wanted, rows, evidenceId: evidence.id, ...(instrument && { instrument }) }
    return { data, evidence: [evidence] }
  },
})

/**
 * A payout is labelled like a price. A table about the market has no currency and falls back to
 * CNY. For USD, an amount becomes "USD 100 m" in English and a price plain "USD", while
 * percentages ignore the currency.
 */
function unitOf(written: DatasetField['form'], currency = 'CNY', language: Language): string {
  const form = written === 'payout' ? 'price' : written
  if (currency !== 'CNY' && form === 'amount') return fillText(YI_OF[language], { currency })
  if (currency !== 'CNY' && form === 'price') return currency
  if (form === 'amount') return YI_YUAN[language]
  if (form === 'price') return YUAN[language]
  return form === 'percent' || form === 'change' ? '%' : ''
}

/**
 * Asks for own keys, so a name that objects inherit, such as "toString", doesn't pass as a table.
 */
function isResearchDataset(name: string): name is ResearchDatasetName {
  return Object.hasOwn(RESEARCH_DATASETS, name)
}
