// What an answer can write into the user's daily review. The user checks every row first, and the page writes it.
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { defineTool, ToolRefusal, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { StoredLedger } from '#local-services/operations/review/StoredLedger.ts'
import {
  hasNumbers,
  HOLDING_NUMBERS,
  REVIEW_OPS,
  REVIEW_TEXT_LIMITS as LIMITS,
  type ReviewInstrument,
  type ReviewOp,
  type SeenHolding,
} from '#packages/core/agent/actions/ReviewChange.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { openHoldingOf } from '#packages/core/review/ledger/openHoldingOf.ts'
import { NOTE_KEYS } from '#packages/core/review/records/ReviewDay.ts'
import { PLAN_STANCES } from '#packages/core/review/records/ReviewWorkflow.ts'
import { REVIEW_MARKETS } from '#packages/core/review/reviewMarkets.ts'
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { quoteArg } from './chartTools.ts'

const MAX_ROWS = 40
/**
 * Bounds the choice that an ambiguous name puts before the user.
 */
const MAX_CANDIDATES = 5
const MAX_THESIS_LENGTH = 500

/**
 * Zero and negative numbers are refused. A field that is not known has to be left out.
 */
const amount = z.number().positive().optional()
/**
 * Trimming comes before the length checks, so a text of blanks counts as empty and is refused.
 */
const text = (maxLength: number) => z.string().trim().min(1).max(maxLength).optional()

/**
 * One shape for all operations. What an operation needs beyond it is checked in requireTexts and
 * toOp.
 */
const rowArgs = z.object({
  op: z.enum(REVIEW_OPS),
  instrument: z.string().max(191).optional().describe('Its instrumentId, symbol or name. Not for memo and notes.'),
  fromPicture: z.boolean().default(false).describe('The row was read from a picture.'),
  quantity: amount.describe('All that is held now, not a single trade.'),
  avgCost: amount.describe('The average cost of one unit of all that is held.'),
  stopLoss: amount,
  targetPrice: amount,
  buyDate: z.iso.date().optional(),
  thesis: text(MAX_THESIS_LENGTH).describe('Why it is held.'),
  note: text(LIMITS.note).describe('For "add_watch".'),
  stance: z
    .enum(PLAN_STANCES)
    .optional()
    .describe('This and the next three: for "set_battle_item", the plan for the next day.'),
  priceLevel: text(LIMITS.priceLevel),
  condition: text(LIMITS.condition),
  reason: text(LIMITS.reason),
  text: text(LIMITS.memo).describe('The whole memo, or the one line that is added to a note.'),
  step: z.enum(NOTE_KEYS).optional().describe('For "append_note": which note.'),
})
type Row = z.output<typeof rowArgs>

const args = z.object({ quote: quoteArg, rows: z.array(rowArgs).min(1).max(MAX_ROWS) })

export const updateReview = defineTool({
  purpose:
    "Writes into the user's daily review: stocks to watch, the plan for the next day, notes, and what the user holds. The user checks each row before it is written.",
  args,
  gives: undefined,
  hasOthersWords: false,
  async run({ quote, rows }: z.output<typeof args>, reading) {
    // One reading of the time serves both the ledger and the trade date below, so the two can't
    // fall on different sides of a change of day.
    const nowMs = reading.markets.read((_market, timeMs) => timeMs)
    const ledger = new StoredLedger(reading.docs, () => nowMs)
    const holdings = (await reading.turns.map(ledger.holdings(), toHeld)).toReversed()
    const ops = rows.map((row) => toOp(row, holdings, reading))
    // Collects the instruments of the rows that touch a position. Rows that are still ambiguous or
    // unresolved have no instrument yet and yield nothing, so they escape the check for doubles.
    const held = ops.flatMap(({ op, instrument }) => (op.endsWith('_holding') && instrument?.instrumentId) || [])
    // Two rows for the same instrument give two ids but a set of one.
    if (new Set(held).size < held.length) {
      throw new ToolRefusal('invalid_arguments', 'A position may have only one row. Put all of its figures there.')
    }
    // The first of the review markets sets the date for all rows, whatever market their
    // instruments belong to.
    const date = latestBegunTradeDate(nowMs, REVIEW_MARKETS[0])
    return {
      data: { proposed: ops, happens: 'after the click of the user, who may correct it' },
      proposal: { type: 'review_change', payload: { reviewChange: { date, ops } }, quote },
    }
  },
})

type Held = ReturnType<typeof toHeld>

/** What the rows need of a holding, whose trades may take a MiB. */
function toHeld({ id, symbol, market, quantity, deletedAt, accountName, revision, trades }: Holding) {
  // The opening entry is not counted as a trade, so one opening and two others give 2.
  const recordedTrades = trades.filter(({ kind }) => kind !== 'opening').length
  return { id, symbol, market, quantity, deletedAt, accountName, revision, recordedTrades }
}

/**
 * A name that can't be settled is no error: the row comes back as ambiguous or unresolved and the
 * other rows survive. A missing text or instrument, or a position that isn't held, throws and so
 * refuses the whole call.
 */
function toOp(row: Row, holdings: readonly Held[], reading: Reading): ReviewOp {
  const { op, instrument: query, fromPicture, ...fields } = row
  requireTexts(row)
  // The answer's claim that a row comes from a picture counts only if the question has an
  // attachment.
  const isFromPicture = fromPicture && (reading.request.attachments ?? []).length > 0
  const base = withoutUndefined<ReviewOp>({
    ...fields,
    op,
    selected: true,
    source: isFromPicture ? 'image' : undefined,
  })
  // These two concern no instrument, so they leave before one is demanded.
  if (op === 'set_battle_memo' || op === 'append_note') return base
  if (!query) throw new ToolRefusal('invalid_arguments', '"instrument" is missing.')

  const matches = findAll(query, reading)
  const isAboutHeld = op === 'update_holding' || op === 'remove_holding'
  const held = matches.filter((instrument) => holdingOf(holdings, instrument))
  // To update or remove, what the user holds settles an unclear name: if it fits three instruments
  // and one of them is held, that one is meant. Other operations have to keep all matches.
  const fitting = isAboutHeld ? held : matches
  if (isAboutHeld && held.length === 0) throw new ToolRefusal('holding_missing', `The user does not hold ${query}.`)
  const named = { ...base, query, ...numbersOf(row, reading) }
  // Goes by the ending of the operation, so it covers more than the two of isAboutHeld if others
  // end alike.
  const seenOf = (instrument: Instrument) => (op.endsWith('_holding') ? seenHolding(holdings, instrument) : {})
  if (fitting.length !== 1) {
    const candidates = fitting
      .slice(0, MAX_CANDIDATES)
      .map((instrument) => ({ ...describe(instrument, reading), ...seenOf(instrument) }))
    return candidates.length > 0
      ? { ...named, resolution: 'ambiguous', candidates }
      : { ...named, resolution: 'unresolved' }
  }
  return { ...named, instrument: describe(fitting[0]!, reading), ...seenOf(fitting[0]!) }
}

function seenHolding(holdings: readonly Held[], instrument: Instrument): SeenHolding {
  const holding = holdingOf(holdings, instrument)
  // Not held is a normal case, for instance for a candidate, and adds no fields.
  if (!holding) return {}
  // The revision goes along as the one that the proposal was based on. A holding without one
  // counts as revision 1.
  const { id: holdingId, accountName, revision: expectedRevision = 1, recordedTrades } = holding
  return { holdingId, ...(accountName && { accountName }), expectedRevision, recordedTrades }
}

function requireTexts({ op, step, text: written = '' }: Row): void {
  const isLine = op === 'append_note'
  if (isLine && !step) throw new ToolRefusal('invalid_arguments', '"step" is missing.')
  // The schema bounds the text by the limit of a memo, as both share the field. A line of a note
  // has its own limit and may not contain a break, so that is checked here.
  if (isLine && (!written || written.includes('\n') || written.length > LIMITS.line)) {
    throw new ToolRefusal('invalid_arguments', `"text" must be one line of at most ${LIMITS.line} characters.`)
  }
}

/** The user may correct the numbers of a position, and has to look at those that stand nowhere in the question. */
function numbersOf(row: Row, { request }: Reading): Partial<ReviewOp> {
  if (!hasNumbers(row)) return {}
  // Full-width digits become plain ones and commas between thousands go, so "1,200 at 35.50"
  // yields 1200 and 35.5. Comparing as numbers makes 35.50 and 35.5 the same.
  const written = (
    request.question
      .normalize('NFKC')
      .replaceAll(/(\d),(?=\d{3})/g, '$1')
      .match(/\d+(?:\.\d+)?/g) ?? []
  ).map(Number)
  // With that question, a row that says 1200 and 36 has its 36 marked as unverified. A number that
  // the answer worked out itself is marked in the same way.
  const unseen = HOLDING_NUMBERS.filter((field) => row[field] !== undefined && !written.includes(row[field]))
  const numbers = Object.fromEntries(unseen.map((field) => [field, 'unverified' as const]))
  return { editable: true, ...(unseen.length > 0 && { numbers }) }
}

/**
 * An exact hit in the catalogue ends the search, so an id or symbol does not become ambiguous
 * through names that resemble it.
 */
function findAll(query: string, { markets }: Reading): readonly Instrument[] {
  const named = markets.catalogue.find(query)
  return named ? [named] : matchName(markets.catalogue, query)
}

/**
 * The ledger is searched by display symbol and market together, not by instrumentId, as a holding
 * here carries no such id.
 */
function holdingOf(holdings: readonly Held[], { displaySymbol, market }: Instrument): Held | null {
  return openHoldingOf(holdings, { code: displaySymbol, market })
}

function describe(instrument: Instrument, { language }: Reading): ReviewInstrument {
  const { instrumentId, displaySymbol } = instrument
  return { instrumentId, displaySymbol, name: nameIn(instrument, language) }
}
