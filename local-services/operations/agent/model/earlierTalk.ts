// What a language model is told of the conversation so far, and which of its figures count as read.
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { cleanModelText } from './AnswerText.ts'
import { figuresIn, ReadFigures, type Figure } from './facts/figures.ts'
import { unreadIn } from './facts/unreadFigures.ts'

/** A question of the conversation, and what came of it. */
export interface EarlierExchange {
  question: string
  /** Empty where the answer has only changed something. */
  answer: string
  /** A line for each change that the answer has proposed. */
  changes: string
  /** What an answer of today may repeat without reading it again. */
  figures: readonly Figure[]
}

/** The oldest first. */
export async function earlierExchanges(reading: Reading): Promise<EarlierExchange[]> {
  const isOfToday = todayOf(reading)
  const exchanges: EarlierExchange[] = []
  for (const turn of reading.earlierTurns()) {
    const { question, attachments = [], answer } = turn
    const pictures = attachments.length > 0 ? ` (It came with ${attachments.length} picture(s), which are gone.)` : ''
    const changes = turnActions(turn)
      .map((action) => tellChange(action, turn, reading))
      .join('\n')
    exchanges.push({
      question: question + pictures,
      answer: answer.interpretation.trim(),
      changes,
      figures: isOfToday(turn) ? [...figuresOf(turn), ...readPricesIn(changes, turn)] : [],
    })
    // The figures of a long answer take some milliseconds to find.
    if (reading.turns.isOver) await reading.turns.next()
  }
  return exchanges
}

/** An old price must not pass as today's. In a replay, "today" is the day that the chart has reached. */
function todayOf({ request, markets, retrievedAt }: Reading): (turn: Turn) => boolean {
  const instrument = markets.catalogue.find(request.context?.instrumentId ?? '')
  const zone = instrument?.schedule.profile.timezone ?? 'UTC'
  const dayOf = ({ context, createdAt }: Pick<Turn, 'context' | 'createdAt'>) => {
    return zonedDay(context?.replayCutoffMs ?? Date.parse(createdAt), zone)
  }
  const today = dayOf({ context: request.context, createdAt: retrievedAt })
  return (turn) => dayOf(turn) === today
}

function figuresOf({ question, answer }: Turn): Figure[] {
  const { values, isFull } = unreadIn(answer.unknowns)
  const told = isFull ? [] : figuresIn(cleanModelText(answer.interpretation))
  return [...figuresIn(question), ...told.filter(({ value }) => !values.has(value))]
}

/** An answer may have read a price and drawn it without a word. One that it has only drawn counts as unread. */
function readPricesIn(changes: string, turn: Turn): Figure[] {
  const prices = figuresIn((changes.match(PRICE) ?? []).join(' '))
  if (prices.length === 0) return []
  const { researchResults, analysisEvidence, datasetEvidence, clientResearch } = turn
  const read = new ReadFigures()
  read.add([researchResults, analysisEvidence, datasetEvidence, clientResearch], undefined)
  return prices.filter((price) => read.sourcesOf(price))
}

/** What an action says of itself, beside what it does. */
const ABOUT_ITSELF = new Set<string>([
  'type',
  'id',
  'state',
  'contextHash',
  'requiresConfirmation',
  'expiresAt',
  'undoable',
  'authority',
  'itemResults',
  'objectIds',
  'errorCode',
  'chartOpResults',
  'pineRunResult',
] satisfies (keyof AgentAction)[])
/** Other people may have chosen these, or the answer may have taken them over from their words. */
const CHOSEN_WORDS = /name|title|text|label|subject|content|author|params|rev$|sha256|hash/i
/** In the JSON of a change. */
const PRICE = /"price":[\d.]+/g
/** Ids, codes and choices. */
const PLAIN_WORD = /^[\w.:#/+-]{1,80}$/

function tellChange(action: AgentAction, { context }: Turn, reading: Reading): string {
  const about = Object.entries(action).filter(([key]) => !ABOUT_ITSELF.has(key))
  // By now, the chart may show another instrument.
  const place = action.chartOps && !action.chartTarget ? { instrumentId: context?.instrumentId } : {}
  const what = withoutChosenWords({ ...place, ...Object.fromEntries(about) })
  return `(In reply, you proposed ${action.type}, and ${outcomeOf(action, reading)}: ${JSON.stringify(what)})`
}

function outcomeOf({ state, requiresConfirmation, expiresAt }: AgentAction, { retrievedAt }: Reading): string {
  switch (state) {
    case 'pending':
      if (expiresAt && expiresAt < retrievedAt) return 'the user has not confirmed it in time'
      return requiresConfirmation ? "it still waits for the user's click" : 'it is not done yet'
    case 'applied':
      return 'it was done'
    case 'failed':
      return 'it has failed'
    case 'cancelled':
      return 'it was cancelled'
    case 'undone':
      return 'it was done, and taken back since'
  }
}

function withoutChosenWords(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutChosenWords)
  if (!isPlainRecord(value)) return value
  const kept = Object.entries(value).filter(([key, item]) => {
    return !CHOSEN_WORDS.test(key) && (typeof item !== 'string' || PLAIN_WORD.test(item))
  })
  return Object.fromEntries(kept.map(([key, item]) => [key, withoutChosenWords(item)]))
}
