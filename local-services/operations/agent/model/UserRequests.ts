import { clausesOf } from '#local-services/operations/agent/answerer/requests/clauses.ts'
import {
  isForbiddenIn,
  requestIn,
  withoutQuotations,
} from '#local-services/operations/agent/answerer/requests/requestIn.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'

/**
 * What the question itself asks to be done. A language model names the words that ask for a change, and may be wrong: they
 * may only ask about it, or stand in an article that the user quotes.
 */
export class UserRequests {
  private constructor(
    private readonly request: TurnRequest,
    private readonly clauses: readonly { text: string; asksForChange: boolean }[],
  ) {}

  static async readFrom({ request, markets, turns }: Reading): Promise<UserRequests> {
    const words = ownWords(request.question, request)
    const clauses = await turns.run(clausesOf(words, request, markets.catalogue))
    return new UserRequests(
      request,
      clauses.map(({ text, guesses }) => {
        const { kind } = guesses[0]!
        const asksForChange = kind !== 'keep' && kind !== 'question' && requestIn(text) !== undefined
        return { text: text.trim(), asksForChange }
      }),
    )
  }

  /**
   * Returns the quote if each clause that it touches is a request. Words that forbid the change are returned too, so that
   * it waits for a click even where it would be a mere mark on the chart.
   */
  quoteFor(quote: string): string | undefined {
    if (isForbiddenIn(this.request.question, quote)) return quote
    const words = ownWords(quote, this.request)
    const touched = words ? this.clauses.filter(({ text }) => text.includes(words) || words.includes(text)) : []
    return touched.length > 0 && touched.every(({ asksForChange }) => asksForChange) ? quote : undefined
  }
}

/** Without passages in quotation marks and the names behind "@", which others may have chosen. */
function ownWords(text: string, { mentions = [] }: TurnRequest): string {
  const unnamed = mentions.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), text)
  return withoutQuotations(unnamed).replaceAll(/\s+/g, ' ').trim()
}
