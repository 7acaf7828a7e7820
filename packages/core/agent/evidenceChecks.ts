// The checks of what an answer rests on. A list with a fault is left out of the answer; the rest of it is still shown.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  choiceOf,
  isFilledText,
  isFlag,
  isNullableFiniteNumber,
  isText,
  itemsOf,
  nullable,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guard,
  type Guarded,
} from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { ADJUSTMENTS, isBarRange } from './AgentChartContext.ts'
import { areCitedResearchResults } from './clientResearch.ts'
import { AGENT_SCHEMA_LIMITS } from './schemaLimits.ts'
import { RESEARCH_TOOLS, type DatasetEvidence, type ResearchResult, type Turn, type WebEvidence } from './Turn.ts'

const { Turn: TURN, DatasetEvidence: DATASET, WebEvidence: WEB } = AGENT_SCHEMA_LIMITS

const isNamed = textOf({ pattern: String.raw`\S` })
const hasTargetFields = recordOf({
  instrumentId: isNamed,
  interval: isNamed,
  adjustment: choiceOf({ enum: ADJUSTMENTS }),
  name: isText,
  displaySymbol: isText,
  exchange: isText,
  currency: isText,
  timezone: isText,
  source: choiceOf({ enum: ['current_chart', 'named', 'history'] }),
  rangeKind: choiceOf({ enum: ['visible', 'selected', 'recent', 'dates'] }),
})

const hasResearchFields = recordOf({
  toolName: choiceOf({ enum: RESEARCH_TOOLS }),
  state: choiceOf({ enum: ['succeeded', 'failed', 'rejected'] }),
  target: (value: unknown): value is ResearchResult['target'] => hasTargetFields(value) && isBarRange(value),
  facts: itemsOf(recordOf({ label: isText, value: isText, evidenceId: isText })),
  unknowns: itemsOf(isText),
})

/** The pieces of evidence that one result of a research tool may have. */
export const RESEARCH_EVIDENCE_FIELDS = [
  'evidence',
  'newsEvidence',
  'fundamentalEvidence',
  'companyFinancialEvidence',
  'announcementEvidence',
] as const

/** The context is the turn's own: a result about "the current chart" must be about that one. */
export function validateResearchResults(list: unknown, context: unknown): list is ResearchResult[] | undefined {
  if (list === undefined) return true
  if (!itemsOf(hasResearchFields, TURN.researchResults)(list)) return false
  /** An id names the evidence of one target, so that a reference in the answer can't mean two. */
  const targetOfId = new Map<string, string>()
  return (list as ResearchResult[]).every((result) => {
    const { target, facts, state } = result
    if (target.source === 'current_chart' && !isTargetOf(context, target)) return false
    if (state === 'succeeded' && !result.evidence) return false

    const { instrumentId, interval, adjustment, fromMs, toMs } = target
    const targetKey = JSON.stringify([instrumentId, interval, adjustment, fromMs, toMs])
    const ids = new Set<string>()
    for (const field of RESEARCH_EVIDENCE_FIELDS) {
      const item = result[field]
      if (item === undefined) continue
      if (!isPlainRecord(item) || !isFilledText(item.id) || item.instrumentId !== instrumentId) return false
      if (field === 'evidence' && (item['interval'] !== interval || item['adjustment'] !== adjustment)) return false
      if ((targetOfId.get(item.id) ?? targetKey) !== targetKey) return false
      targetOfId.set(item.id, targetKey)
      ids.add(item.id)
    }
    return facts.every((fact) => ids.has(fact.evidenceId))
  })
}

export function isTargetOf(context: unknown, target: ResearchResult['target']): boolean {
  if (!isPlainRecord(context)) return false
  const { instrumentId, interval, adjustment } = context
  const isSameInstrument = isText(instrumentId) && instrumentId.toLowerCase() === target.instrumentId.toLowerCase()
  return isSameInstrument && interval === target.interval && adjustment === target.adjustment
}

const isDateTime: Guard<string> = (value): value is string => isText(value) && !Number.isNaN(Date.parse(value))
const isTextRecord: Guard<Record<string, string>> = (value): value is Record<string, string> =>
  isPlainRecord(value) && Object.values(value).every(isText)

const hasDatasetFields = recordOf({
  id: isFilledText,
  dataset: isFilledText,
  label: isText,
  source: isText,
  scopeNote: isText,
  retrievedAt: isDateTime,
  cutoffDate: textOf({ pattern: String.raw`^\d{8}$` }),
  instrumentId: optionalOf(isFilledText),
  query: isTextRecord,
  quality: choiceOf({ enum: ['partial', 'unavailable'] }),
  limitReached: isFlag,
  columns: itemsOf(
    recordOf({ key: isFilledText, label: isText, unit: isText, kind: choiceOf({ enum: ['text', 'date', 'number'] }) }),
    DATASET.columns,
  ),
  rows: itemsOf(Array.isArray as Guard<unknown[]>, DATASET.rows),
})

/** Whether a cell may hold the value, by the kind of its column. Any cell may be empty. */
const CELL_CHECKS = {
  text: nullable(isText),
  number: isNullableFiniteNumber,
  date: (value: unknown) => value === null || isText(value) || isFiniteNumber(value),
}

export function isValidDatasetEvidence(list: unknown): list is DatasetEvidence[] | undefined {
  if (list === undefined) return true
  if (!itemsOf(hasDatasetFields, TURN.datasetEvidence)(list)) return false
  const itemOfId = new Map<string, Guarded<typeof hasDatasetFields>>()
  return list.every((item) => {
    const { id, columns, rows } = item
    const sameId = itemOfId.get(id)
    itemOfId.set(id, item)
    return (
      (!sameId || isSameJson(sameId, item)) &&
      new Set(columns.map((column) => column.key)).size === columns.length &&
      rows.every(
        (row) => row.length === columns.length && row.every((cell, index) => CELL_CHECKS[columns[index]!.kind](cell)),
      )
    )
  })
}

const isWebItem = recordOf({
  id: isText,
  source: isText,
  query: isText,
  retrievedAt: isText,
  scopeNote: isText,
  contentKind: choiceOf({ enum: ['search_snippets'] }),
  quality: choiceOf({ enum: ['partial', 'unavailable'] }),
  items: itemsOf(
    recordOf({ id: isText, title: isText, url: isText, snippet: isText, publishedAt: optionalOf(isText) }),
    WEB.items,
  ),
})

export function isValidWebEvidence(list: unknown): list is WebEvidence[] | undefined {
  if (list === undefined) return true
  return itemsOf(isWebItem, TURN.webEvidence)(list) && new Set(list.map((item) => item.id)).size === list.length
}

/** Looks only at how a key level came about. `extractAnswerSections` reads the rest, item by item. */
const isValidAnswerSections = optionalOf(
  recordOf({
    keyLevels: optionalOf(
      itemsOf(recordOf({ sourceType: optionalOf(choiceOf({ enum: ['inference', 'measurement'] })) })),
    ),
  }),
)

/** A row of the evidence kind "realtime_quote". */
export type QuoteRow = Guarded<typeof hasQuoteFields>
const hasQuoteFields = recordOf({
  instrumentId: isFilledText,
  name: textOf({ maxLength: 60 }),
  state: choiceOf({ enum: ['ready', 'stale', 'unavailable', 'unsupported'] }),
  asOfMs: wholeOf({ minimum: 0 }),
  last: isNullableFiniteNumber,
  changePct: isNullableFiniteNumber,
  open: isNullableFiniteNumber,
  high: isNullableFiniteNumber,
  low: isNullableFiniteNumber,
  volume: isNullableFiniteNumber,
  volumeUnit: optionalOf(choiceOf({ enum: ['share', 'lot', 'contract', 'coin'] })),
  currency: optionalOf(textOf({ maxLength: 8 })),
})

/** Only a live or a last known quote carries a price. */
export function isValidQuoteRow(row: unknown): row is QuoteRow {
  return hasQuoteFields(row) && (row.state === 'ready' || row.state === 'stale' || row.last === null)
}

/** The lists that a turn can do without, in the order in which their names are reported. */
const CARD_CHECKS = {
  webEvidence: (turn: Turn) => isValidWebEvidence(turn.webEvidence),
  datasetEvidence: (turn: Turn) => isValidDatasetEvidence(turn.datasetEvidence),
  answerSections: (turn: Turn) => isValidAnswerSections(turn.answerSections),
  researchResults: (turn: Turn) => validateResearchResults(turn.researchResults, turn.context),
  clientResearch: (turn: Turn) => optionalOf(areCitedResearchResults)(turn.clientResearch),
}

/** Names the lists of a turn that fail their check. */
export function findInvalidCards(turn: Turn): (keyof typeof CARD_CHECKS)[] {
  return (Object.keys(CARD_CHECKS) as (keyof typeof CARD_CHECKS)[]).filter((name) => !CARD_CHECKS[name](turn))
}
