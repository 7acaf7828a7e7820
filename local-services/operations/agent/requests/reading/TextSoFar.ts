// What is known of a text while its clauses are read, one after the other.
import type { ChartMeant, RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Spoken } from './things/AskedThing.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import type { Word } from './words/Word.ts'

/** The last clause, or the last answer. A clause that lacks a verb or a thing has them from here: "make it red". */
export interface Memory {
  verb: string | undefined
  /** What "it" can be. */
  things: readonly ClauseThing[]
}

export interface TextSoFar {
  readonly text: string
  readonly clauses: readonly Clause[]
  /** "And BOLL", RSIも: a thing alone has the verb of the last answer. */
  readonly goesOn: boolean
  /** By clause. */
  readonly done: { actions: readonly RequestedAction[]; clause: Clause }[]
  readonly mayAsk: string[]
  /** Words that stand in no table, and others that make no sense together. */
  readonly unknown: string[]
  readonly unclear: string[]
  /** "No, the MACD", "make it red" */
  restsOnBefore: boolean
  /** It ends in "?", and nobody can tell whether it asks or requests. */
  isDoubted: boolean
  readonly spoken: Spoken
  memory: Memory
  /** The other chart that the last answer has changed. "Make it weekly" is about that one. */
  readonly chartBefore: string | undefined
  /** Then "delete them all" may be about what was spoken of, and not about the whole chart. */
  readonly hasBegun: boolean
  /** "It" was to join the watchlist or leave it, and nobody knows what it is. */
  readonly isListOpen: boolean
  /** Those that were named last hold for what follows. */
  charts: readonly ChartMeant[] | undefined
}

export function chartMeant({ role, value }: Pick<Word, 'role' | 'value'>): ChartMeant {
  if (role === 'instrument') return { showing: value }
  return /^\d$/.test(value) ? { number: Number(value) } : (value as ChartMeant)
}

export const NO_THING = { value: '.', isOld: false, details: [], start: 0, end: 0 }

export function textOf(text: string, words: readonly Word[]): string {
  return text.slice(words[0]!.start, words.at(-1)!.end).trim()
}
