import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { changeText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import { fillText, type Language } from '#local-services/operations/api/languages.ts'
import type { AnswerFormat, AnswerTableData } from '#packages/core/agent/blocks/answerData.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import {
  REFERENCE_LIMITS,
  type ReferenceColumn,
  type ReferenceSection,
} from '#packages/core/agent/evidence/referenceEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { formatPlainNumber, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { cutText, draftBlock, tableText, type BlockDraft } from './draftBlock.ts'

const LABEL_LENGTH = AGENT_SCHEMA_LIMITS.AnswerTableData.columns.items.properties.label.maxLength
const MAX_TEXT_LENGTH = AGENT_SCHEMA_LIMITS.AnswerBlock.fallbackText.maxLength
/** Ends a text that has not all rows. */
const ROWS_SHOWN = {
  'zh-CN': '显示 {shown} 行，共 {total} 行',
  'zh-TW': '顯示 {shown} 筆，共 {total} 筆',
  en: 'Showing {shown} of {total} rows',
  ja: '{total}件中{shown}件を表示',
  ko: '{total}개 중 {shown}개 표시',
} satisfies Record<Language, string>

/** What the cells of a column are. Percentages are percentages: 5 is 5 %. */
type Form =
  | 'text'
  | 'instrument'
  | 'date'
  | 'time'
  | 'price'
  | 'percent'
  | 'change'
  | 'amount'
  | 'count'
  | 'number'
  | 'decimal'

interface FormTraits {
  block: AnswerTableData['columns'][number]['kind']
  format?: AnswerFormat
  section: ReferenceColumn['kind']
}

const FORMS: Record<Form, FormTraits> = {
  text: { block: 'text', section: 'text' },
  instrument: { block: 'instrument', section: 'instrument' },
  date: { block: 'date', section: 'datetime' },
  time: { block: 'text', section: 'datetime' },
  price: { block: 'number', format: { style: 'price' }, section: 'number' },
  // The page colours the cells of a "percent" column as changes.
  percent: { block: 'number', format: { style: 'percent', digits: 2 }, section: 'number' },
  change: {
    block: 'number',
    format: { style: 'percent', digits: 2, signed: true, tone: 'sign' },
    section: 'percent',
  },
  amount: { block: 'number', format: { style: 'amount' }, section: 'number' },
  count: { block: 'number', format: { style: 'count' }, section: 'number' },
  number: { block: 'number', format: { style: 'plain' }, section: 'number' },
  decimal: { block: 'number', format: { style: 'plain', digits: 2 }, section: 'number' },
}

export interface MarketColumn {
  key: string
  label: Term | { text: string }
  form: Form
}

/** An instrument stands in a column of that form. The row can then open it. */
export type MarketCell = string | number | null | undefined | Instrument

/** Rows that an answer shows as a block, and gives as its evidence. */
export interface MarketTable {
  /** Whose prices these are, where no row names its own instrument. */
  about?: Instrument
  columns: readonly MarketColumn[]
  rows: readonly (readonly MarketCell[])[]
  /** How many rows there were, when these are not all of them. */
  total?: number
}

interface TableBlock {
  title: string
  sources: BlockDraft['sources']
  language: Language
  notes?: AnswerBlock['serverNotes']
}

export function tableBlock(
  { about, columns, rows, total = rows.length }: MarketTable,
  { title, sources, language, notes = [] }: TableBlock,
): BlockDraft {
  const labels = columns.map(({ label }) => labelText(label, language))
  // People know an instrument by its name, and its code tells apart those that share one.
  const isNamed = (column: number) => columns[column]!.form === 'instrument'
  const table: AnswerTableData = {
    columns: columns.flatMap(({ key, form }, i) => {
      const { block: kind, format } = FORMS[form]
      const label = cutText(labels[i]!, LABEL_LENGTH)
      if (!isNamed(i)) return { key, label, kind, ...(format && { format }) }
      return [
        { key, label, kind: 'text' as const },
        { key: `${key}_code`, label: term('code', language), kind },
      ]
    }),
    rows: rows.map((row) =>
      row.flatMap((cell, i) => {
        if (!isNamed(i)) return plainCell(cell)
        return isInstrument(cell) ? [nameIn(cell, language), cell.displaySymbol] : [plainCell(cell), null]
      }),
    ),
    instruments: rows.map((row) => row.find(isInstrument)?.instrumentId ?? null),
    rowsTotal: total,
  }
  const hasInstruments = table.instruments.some(Boolean)
  return draftBlock({
    type: 'table',
    title,
    sources,
    components: [
      {
        component: 'DataTable',
        data: { path: '/table' },
        // Sorted by another column, the first rows of a longer table would pass for the first of all.
        sortable: rows.length > 1 && total <= rows.length,
        rowAction: hasInstruments ? 'open_instrument' : 'none',
      },
    ],
    data: { table },
    text: fittingText(
      labels,
      rows.map((row) =>
        row.map((cell, i) => cellText(cell, columns[i]!.form, row.find(isInstrument) ?? about, language)),
      ),
      total,
      language,
    ),
    notes: [
      ...notes,
      ...(total > rows.length ? [{ code: 'rows_truncated' as const, rowsShown: rows.length, rowsTotal: total }] : []),
    ],
  })
}

/** As many rows as a block's text holds, and how many there are when some are left out. */
function fittingText(
  labels: readonly string[],
  rows: readonly (readonly string[])[],
  total: number,
  language: Language,
): string {
  const whole = tableText(labels, rows)
  if (whole.length <= MAX_TEXT_LENGTH && total === rows.length) return whole
  const restOf = (shown: number) => `\n\n${fillText(ROWS_SHOWN[language], { shown, total })}`
  // The names of the columns and the line below them.
  const headLines = 2
  const longest = MAX_TEXT_LENGTH - restOf(total).length
  const lines = whole.slice(0, whole.length <= longest ? undefined : whole.lastIndexOf('\n', longest)).split('\n')
  return lines.join('\n') + restOf(lines.length - headLines)
}

/** The same rows as a part of reference evidence. */
export function tableSection(
  { columns, rows, total = rows.length }: MarketTable,
  { id, title, language }: { id: string; title: string; language: Language },
): ReferenceSection {
  return {
    id,
    title,
    totalRows: total,
    metrics: [],
    columns: columns.map(({ key, label, form }) => ({
      // The page finds the prices by this, and writes them with as many decimals as they need.
      key: form === 'price' && !key.endsWith('price') ? `${key}_price` : key,
      label: form === 'percent' ? `${labelText(label, language)} (%)` : labelText(label, language),
      kind: FORMS[form].section,
      ...(FORMS[form].section === 'percent' && { unit: '%' }),
    })),
    rows: rows.slice(0, REFERENCE_LIMITS.rows.maxItems).map((row) =>
      row.map((cell) => {
        const plain = plainCell(cell)
        return typeof plain === 'string' ? cutText(plain, REFERENCE_LIMITS.cell.maxLength) : plain
      }),
    ),
  }
}

function labelText(label: MarketColumn['label'], language: Language): string {
  return typeof label === 'string' ? term(label, language) : label.text
}

function plainCell(cell: MarketCell): string | number | null {
  if (isInstrument(cell)) return cell.instrumentId
  if (typeof cell === 'number') return Number.isFinite(cell) ? cell : null
  return cell ?? null
}

function cellText(cell: MarketCell, form: Form, instrument: Instrument | undefined, language: Language): string {
  if (isInstrument(cell)) return `${nameIn(cell, language)} ${cell.displaySymbol}`
  if (typeof cell === 'string') return cell
  if (cell === null || cell === undefined || !Number.isFinite(cell)) return '—'
  switch (form) {
    case 'price':
      return instrument ? priceText(instrument, cell) : formatPlainNumber(cell, 2)
    case 'change':
      return changeText(cell)
    case 'percent':
      return `${formatPlainNumber(cell, 2)}%`
    case 'amount':
      return withRealMinus(formatMagnitude(cell, language))
    default:
      return withRealMinus(formatPlainNumber(cell, 2))
  }
}

function isInstrument(cell: MarketCell): cell is Instrument {
  return isRecord(cell)
}
