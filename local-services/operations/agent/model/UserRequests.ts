import {
  groupOfKind,
  GROUPS_OF_TOOLS,
  groupsOfChange,
  type ChangeGroup,
} from '#local-services/operations/agent/actions/changeGroups.ts'
import type { Proposal } from '#local-services/operations/agent/actions/Proposal.ts'
import { clausesOf } from '#local-services/operations/agent/answerer/requests/clauses.ts'
import {
  isForbiddenIn,
  requestIn,
  withoutQuotations,
} from '#local-services/operations/agent/answerer/requests/requestIn.ts'
import { KEEPS, sortOf } from '#local-services/operations/agent/answerer/requests/spared.ts'
import { changesIn, hasChartVerb } from '#local-services/operations/agent/answerer/requests/verbs.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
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

  static async readFrom({ request, markets, turns }: Reading): Promise<UserRequests> {
    const words = ownWords(request.question, request)
    const clauses = await turns.run(clausesOf(words, request, markets.catalogue))
    return new UserRequests(
      request,
      clauses.map(({ text, guesses }) => {
        const { kind, probability } = guesses[0]!
        const asksForChange = kind !== 'keep' && kind !== 'question' && requestIn(text) !== undefined
        const group = asksForChange && probability >= SURE ? groupOfKind(kind) : undefined
        return {
          text,
          letters: lettersOf(text).letters,
          isQuestion: kind === 'question',
          asksForChange,
          group,
          isPossible: kind !== BY_HAND,
          forbids: kind === 'keep' && probability >= SURE && isAboutPage(text, request),
          isDoneByReading: (group === 'chart' || group === 'indicator') && !hasChartVerb(text),
        }
      }),
    )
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
    const [first] = touched
    if (first && touched.length === 1) this.quoted.add(first)
    // "Switch to weekly. What do you see?"
    const requests = touched.filter(({ isQuestion }) => !isQuestion)
    if (requests.length === 0 || !requests.every(({ asksForChange }) => asksForChange)) return undefined
    const groups = proposal && groupsOfChange(proposal.payload)
    const isForOthers = requests.every(({ group }) => group && groups && !groups.includes(group))
    return isForOthers ? undefined : words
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

/** "Don't use jargon" is only about the answer. */
function isAboutPage(text: string, request: TurnRequest): boolean {
  return (
    sortOf(text, request) !== undefined ||
    changesIn(text).length > 0 ||
    [KEEPS, CHART].some((words) => words.test(text))
  )
}
const CHART = /\bcharts?\b|图|チャート|차트/i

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
