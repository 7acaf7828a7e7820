// Tables that the agent has read, and quotes.
import { isScreenResultHeader } from '#packages/core/screen/ScreenAnswer.ts'
import { isValidQuoteRow } from '#packages/core/agent/evidenceChecks.ts'
import { EVIDENCE_QUALITIES } from '#packages/core/agent/Turn.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFlag,
  isNullableFiniteNumber,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { EVIDENCE_FIELDS, exactly, filledTextOf, hasDistinct, isDateText } from './evidenceFields.ts'

/** The service cuts what it reads to these, and says how much there was. */
export const REFERENCE_LIMITS = {
  sections: { minItems: 1, maxItems: 8 },
  metrics: { maxItems: 24 },
  columns: { maxItems: 12 },
  rows: { maxItems: 60 },
  cell: { maxLength: 500 },
} as const

const isCellText = textOf(REFERENCE_LIMITS.cell)

/** What a cell may hold, by the kind of its column. Any cell may also be empty, which is null. */
const CELL_CHECKS = {
  number: isFiniteNumber,
  /** 5 is 5 %. */
  percent: isFiniteNumber,
  /** An ISO time, or a date. */
  datetime: isCellText,
  /** An instrument's id. */
  instrument: textOf({ maxLength: 191 }),
  url: isCellText,
  text: (value: unknown): value is string | number => isCellText(value) || isFiniteNumber(value),
} satisfies Record<string, Guard<string | number>>

export type ReferenceCell = string | number | null

export type ReferenceColumn = Guarded<typeof isColumn>
const isColumn = recordOf({
  key: textOf({ pattern: String.raw`^\w{1,40}$` }),
  label: textOf({ maxLength: 60 }),
  kind: choiceOf({ enum: Object.keys(CELL_CHECKS) as (keyof typeof CELL_CHECKS)[] }),
  unit: optionalOf(textOf({ maxLength: 20 })),
})

const isMetric = recordOf({
  key: textOf({ pattern: String.raw`^\w{1,40}$` }),
  label: textOf({ maxLength: 60 }),
  value: (value: unknown): value is ReferenceCell => isNullableFiniteNumber(value) || isCellText(value),
  unit: textOf({ maxLength: 20 }),
  asOf: optionalOf(textOf({ maxLength: 40 })),
})

export type ReferenceSection = Guarded<typeof hasSectionFields>
const hasSectionFields = recordOf({
  id: filledTextOf(40),
  title: textOf({ maxLength: 60 }),
  quality: optionalOf(choiceOf({ enum: EVIDENCE_QUALITIES })),
  /** Why there is nothing to show. */
  errorCode: optionalOf(textOf({ maxLength: 40 })),
  note: optionalOf(textOf({ maxLength: 200 })),
  /** How many rows the source has. `rows` may hold fewer. */
  totalRows: wholeOf({ minimum: 0 }),
  metrics: itemsOf(isMetric, REFERENCE_LIMITS.metrics),
  columns: itemsOf(isColumn, REFERENCE_LIMITS.columns),
  /** One cell for each column. */
  rows: itemsOf(Array.isArray as Guard<unknown> as Guard<ReferenceCell[]>, REFERENCE_LIMITS.rows),
})

export function isValidReferenceSection(section: unknown): section is ReferenceSection {
  if (!hasSectionFields(section)) return false
  const { columns, rows } = section
  return (
    hasDistinct(columns.map(({ key }) => key)) &&
    rows.every(
      (row) =>
        row.length === columns.length &&
        row.every((cell, index) => cell === null || CELL_CHECKS[columns[index]!.kind](cell)),
    )
  )
}

/** Prices that stand together are written with the same decimals. The service names them "price" or "…_price". */
export function namesPrice(key: string): boolean {
  return /(?:^|_)price$/.test(key)
}

export type ReferenceEvidence = Guarded<typeof hasReferenceFields>
const hasReferenceFields = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('reference'),
  /** What the tables are about: "limit_pool". */
  topic: textOf({ pattern: String.raw`^[a-z][\da-z_]{0,39}$` }),
  title: filledTextOf(60),
  asOf: isDateText,
  window: optionalOf(recordOf({ from: isDateText, to: isDateText })),
  /** The moment of a snapshot. */
  asOfMs: optionalOf((value: unknown): value is number => isFiniteNumber(value) && value >= 0),
  instrumentId: optionalOf(isText),
  retrievedAt: isText,
  scopeNote: isText,
  /** Whether other people have written texts in it. */
  untrustedText: isFlag,
  sections: itemsOf(isValidReferenceSection, REFERENCE_LIMITS.sections),
  /** The search whose result the first table is. */
  screen: optionalOf(isScreenResultHeader),
})

export function isValidReferenceEvidence(item: unknown): item is ReferenceEvidence {
  return hasReferenceFields(item) && hasDistinct(item.sections.map(({ id }) => id))
}

const SESSION_STATES = ['pre_open', 'trading', 'midday_break', 'closed', 'non_trading_day', 'unknown'] as const
export type SessionState = (typeof SESSION_STATES)[number]

export type RealtimeQuoteEvidence = Guarded<typeof isValidRealtimeQuoteEvidence>
export const isValidRealtimeQuoteEvidence = recordOf({
  ...EVIDENCE_FIELDS,
  kind: exactly('realtime_quote'),
  quotes: itemsOf(isValidQuoteRow, { minItems: 1, maxItems: 60 }),
  sessionState: choiceOf({ enum: SESSION_STATES }),
  retrievedAt: isText,
})
