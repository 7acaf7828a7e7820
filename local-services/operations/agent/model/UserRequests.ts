import {
  groupOfKind,
  groupOfRequest,
  GROUPS_OF_TOOLS,
  groupsOfChange,
  type ChangeGroup,
} from '#local-services/operations/agent/actions/changeGroups.ts'
import type { Proposal } from '#local-services/operations/agent/actions/Proposal.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { classifyClause } from '#local-services/operations/agent/classifier/classify.ts'
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import { contextOf } from '#local-services/operations/agent/requests/reading/contextOf.ts'
import { readRequest, type ReadingContext } from '#local-services/operations/agent/requests/reading/readRequest.ts'
import {
  forbids,
  isForbiddenIn,
  segmentsOf,
  type Segment,
} from '#local-services/operations/agent/requests/reading/segments.ts'
import { isThing } from '#local-services/operations/agent/requests/reading/words/Word.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import type { ToolStep } from '#packages/core/agent/Turn.ts'
import { readableQuestion, writtenPart } from '#packages/core/instruments/simplifiedText.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'

/** Below it, the classifier may have taken a clause for another request than it is. */
const SURE = 0.9
/** A comparison is laid over a chart by hand. */
const BY_HAND = 'chart.compare'

interface RequestClause {
  text: string
  letters: string
  isQuestion: boolean
  asksForChange: boolean
  /** What is to change, where that is sure. */
  group: ChangeGroup | undefined
  /** Those that are to change. Undefined where it names none, or all of them. */
  indicatorIds: readonly string[] | undefined
  /** Whether its request can be carried out here. */
  isPossible: boolean
  /** "Don't touch my chart" */
  forbids: boolean
  /** "Analyze the weekly chart" may mean a change of the chart, or only what is read for the answer. */
  isDoneByReading: boolean
}

/**
 * What the question itself asks to be done. A language model names the words that ask for a change, and may be wrong: they
 * may only ask about it, ask for something else, or stand in an article that the user quotes.
 */
export class UserRequests {
  /** Those that a proposal has named by themselves. */
  private readonly quoted = new Set<RequestClause>()

  private constructor(
    private readonly request: TurnRequest,
    private readonly clauses: readonly RequestClause[],
  ) {}

  static async readFrom(answering: Answering): Promise<UserRequests> {
    const { request, markets, turns } = answering.reading
    const context = contextOf(answering)
    const clauses: RequestClause[] = []
    for (const segment of segmentsOf(ownWords(request.question, request))) {
      if (turns.isOver) await turns.next()
      clauses.push(...clausesIn(segment, context, markets.catalogue))
    }
    return new UserRequests(request, clauses)
  }

  /**
   * Returns the words of the question that a model has quoted, if they ask for this change. Words that forbid it are
   * returned too, so that it waits for a click even where it would be a mere mark on the chart. "What is the trend? Don't
   * touch my chart" forbids whatever wasn't asked for.
   */
  quoteFor(quote: string, proposal?: Pick<Proposal, 'payload'>): string | undefined {
    const asked = this.requestQuotedIn(quote, proposal)
    const forbidding = asked === undefined && proposal && this.clauses.find((clause) => clause.forbids)
    return forbidding ? writtenPart(this.request.question, forbidding.text) : asked
  }

  private requestQuotedIn(quote: string, proposal?: Pick<Proposal, 'payload'>): string | undefined {
    const { question, responseLanguage } = this.request
    const read = (text: string) => readableQuestion(text, responseLanguage)
    const words = wordsIn(question, quote)
    if (words === undefined) return undefined
    if (isForbiddenIn(read(question), read(words))) return words
    const letters = lettersOf(ownWords(words, this.request)).letters
    const touched = letters
      ? this.clauses.filter((clause) => clause.letters.includes(letters) || letters.includes(clause.letters))
      : []
    // "Weekly chart with RSI" asks for both in one breath.
    for (const clause of touched) if (touched.length === 1 || clause.isDoneByReading) this.quoted.add(clause)
    // "Switch to weekly. What do you see?"
    const requests = touched.filter(({ isQuestion }) => !isQuestion)
    if (requests.length === 0 || !requests.every(({ asksForChange }) => asksForChange)) return undefined
    const groups = proposal && groupsOfChange(proposal.payload)
    const changed = proposal && this.indicatorIn(proposal)
    const isForOthers = requests.every(({ group, indicatorIds }) => {
      return (
        (group && groups && !groups.includes(group)) || (changed && indicatorIds && !indicatorIds.includes(changed))
      )
    })
    return isForOthers ? undefined : words
  }

  /** "Hide the RSI" doesn't ask for the MACD to go. */
  private indicatorIn({ payload }: Pick<Proposal, 'payload'>): string | undefined {
    const [operation] = payload.chartOps ?? []
    if (operation?.kind !== 'indicator') return undefined
    const { indicatorId } = operation.indicator
    const shown = this.request.indicators?.active.find(({ instanceId }) => instanceId === indicatorId)
    return shown?.id ?? indicatorId
  }

  /** The first requests that nothing has come of: no change was proposed for them, and none refused. */
  unsettled(proposals: readonly Proposal[], steps: readonly ToolStep[], limit: number): string[] {
    const refused = steps.filter(({ state }) => state === 'rejected' || state === 'failed')
    const settled = new Set([
      ...proposals.flatMap(({ payload }) => groupsOfChange(payload) ?? []),
      ...refused.flatMap(({ name }) => GROUPS_OF_TOOLS[name as ToolName] ?? []),
    ])
    const hasRead = steps.some(({ state }) => state === 'succeeded')
    return this.clauses
      .filter((clause) => {
        const { group, isPossible, isDoneByReading } = clause
        if (!group || group === 'settings' || !isPossible || (isDoneByReading && hasRead)) return false
        return !settled.has(group) && !this.quoted.has(clause)
      })
      .slice(0, limit)
      .map(({ text }) => writtenPart(this.request.question, text).replaceAll(/^[\s\p{P}]+|[\s,.;!，。；！、]+$/gu, ''))
  }
}

/** A part of the question may hold several: "Add MACD and alert me at 240". */
function clausesIn({ text, words }: Segment, context: ReadingContext, catalogue: Catalogue): RequestClause[] {
  const read = readRequest(text, context)
  const { kind, probability } = classifyClause(text, catalogue)[0]!
  const isAsking = kind === 'question' || (!read.isUnderstood && read.isAsking === true)
  const areRead = read.isUnderstood && read.actions.length > 0 && !isAsking
  const asksForChange = areRead || !(isAsking || kind === 'keep' || forbids(text))
  const clauseOf = (
    part: string,
    group: ChangeGroup | undefined,
    actions: readonly RequestedAction[] = [],
  ): RequestClause => ({
    text: part,
    letters: lettersOf(part).letters,
    isQuestion: isAsking,
    asksForChange,
    group,
    indicatorIds: indicatorIdsOf(actions),
    isPossible: kind !== BY_HAND,
    // "Don't use jargon" is only about the answer.
    forbids: !asksForChange && !isAsking && words.some((word) => isThing(word)),
    isDoneByReading: (group === 'chart' || group === 'indicator') && !readRequest(part, context).hasVerb,
  })
  // "Weekly chart with RSI" is one request.
  if (!areRead || !read.hasVerb)
    return [clauseOf(text, asksForChange && probability >= SURE ? groupOfKind(kind) : undefined)]
  const quotes = [...new Set(read.actions.map(({ quote }) => quote))]
  return quotes.map((quote) => {
    const actions = read.actions.filter((action) => action.quote === quote)
    return clauseOf(quote, groupOfRequest(actions[0]!), actions)
  })
}

function indicatorIdsOf(actions: readonly RequestedAction[]): string[] | undefined {
  const ids = actions.flatMap((action) => ('indicatorId' in action && action.indicatorId ? action.indicatorId : []))
  return ids.length > 0 && ids.length === actions.length ? ids : undefined
}

/** Without passages in quotation marks and the names behind "@", which others may have chosen. */
function ownWords(text: string, { mentions = [], responseLanguage }: TurnRequest): string {
  const unnamed = mentions.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), text)
  return readableQuestion(withoutQuotations(unnamed).replaceAll(/\s+/g, ' ').trim(), responseLanguage)
}

/** The part of a text that a quote stands for, as it is written there: "remove RSI, please" for "Remove RSI please". */
function wordsIn(text: string, quote: string): string | undefined {
  const wanted = lettersOf(quote).letters
  const { letters, places } = lettersOf(text)
  const start = wanted ? letters.indexOf(wanted) : -1
  return start < 0 ? undefined : text.slice(places[start], places[start + wanted.length - 1]! + 1)
}

/** In lower case, without punctuation and blanks. A point stays within a number. Each letter has its place in the text. */
function lettersOf(text: string): { letters: string; places: number[] } {
  let letters = ''
  const places: number[] = []
  for (const { 0: letter, index } of text.matchAll(/[\p{L}\p{M}\p{N}]|(?<=\d)\.(?=\d)/gu)) {
    const lowerCase = letter.toLowerCase()
    letters += lowerCase
    for (let count = 0; count < lowerCase.length; count++) places.push(index + Math.min(count, letter.length - 1))
  }
  return { letters, places }
}

/** Removes what stands in quotation marks, from the innermost ones on. */
function withoutQuotations(text: string): string {
  const rest = text.replaceAll(/["“「『][^"“「『”」』]*["”」』]/gu, ' ')
  return rest === text ? text : withoutQuotations(rest)
}
