// The buttons below a request that was refused.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { contextOf } from './reading/contextOf.ts'
import { takesAway } from './reading/kept.ts'
import { readRequest } from './reading/readRequest.ts'
import { segmentsOf } from './reading/segments.ts'
import type { ActionKind, RequestedAction, RequestReading } from './RequestedAction.ts'
import { surelyAsks } from './partKind.ts'

export const MAX_OFFERS = 3

const OF_ALL = new Set<ActionKind>(['theme', 'priceColors', 'type', 'scale', 'volume', 'display', 'newCharts'])

/** All charts share their indicators, but "a Foobar RSI" is another one. */
const OF_ALL_ONCE_WHOLE = new Set<ActionKind>(['addIndicator', 'setIndicator', 'removeIndicator', 'hideIndicator'])

const JOINTS = new Set<string>(['and', 'link', 'object', 'space'])

/**
 * The user's own words for each part that was understood, as long as they ask for the same when they stand alone. An unknown
 * word beside them may name another instrument or another day, on which only the looks of the page don't turn.
 */
export function offersOf(answering: Answering, read: RequestReading): string[] {
  const { question } = answering
  const context = contextOf(answering)
  const unclear = read.isUnderstood ? [] : read.unclear
  const parts = segmentsOf(question, { atVerbs: true }).map(({ text }) => text.trim())
  const told = (some: readonly RequestedAction[]) => JSON.stringify(some.map((action) => ({ ...action, quote: '' })))
  const offers = [...new Set(read.actions.map(({ quote }) => quote))].flatMap((quote) => {
    const actions = read.actions.filter((action) => action.quote === quote)
    const part = parts.find((one) => one.includes(quote)) ?? quote
    const isWhole = !unclear.some((word) => part.includes(word) || word.includes(quote))
    // "Find Foobar, and show the hourly chart" wants that of Foobar.
    const isOfUnknown = unclear.some((word) => question.indexOf(word) < question.indexOf(quote))
    const isOfAll = actions.every(({ kind }) => OF_ALL.has(kind) || (isWhole && OF_ALL_ONCE_WHOLE.has(kind)))
    if ((!isWhole || isOfUnknown) && !isOfAll) return []
    const asksAlike = (one: string) => {
      const alone = readRequest(one, context)
      // "AAPL too" says little on a button.
      return alone.isUnderstood && !alone.isFollowUp && told(alone.actions) === told(actions)
    }
    // A quote may go on into the next part: "hide the grid, it's" of "hide the grid, it's so noisy".
    const found = [...parts, quote].find(asksAlike)
    const text = found && [withoutJoint(found), found].find(asksAlike)
    if (!text || isTorn(question, text, unclear)) return []
    // The rest may spare some: "Delete all alerts, not the weekly ones".
    if (unclear.length > 0 && actions.some(takesAll)) return []
    return surelyAsks(answering, text) ? [] : text
  })
  return [...new Set(offers)].slice(0, MAX_OFFERS).map((text) => answering.quoteFor(text) ?? text)
}

function takesAll(action: RequestedAction): boolean {
  return takesAway(action) && (action.kind.endsWith('Indicators') || ('howMany' in action && action.howMany === 'all'))
}

/** Of 加了布林带也看不懂 ("I don't get the bands"), the unknown end may turn the rest into something else. */
function isTorn(question: string, text: string, unclear: readonly string[]): boolean {
  const rest = question.slice(question.indexOf(text) + text.length)
  return unclear.some((word) => rest.startsWith(word))
}

/** "and delete the RSI" has lost what it was joined to. */
function withoutJoint(text: string): string {
  const [first] = segmentsOf(text)
  const begins = first?.words.find(({ role }) => !JOINTS.has(role))
  return begins ? text.slice(begins.start) : text
}
