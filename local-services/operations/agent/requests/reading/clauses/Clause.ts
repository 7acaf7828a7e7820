// One clause of a text, as it was read.
import type { Detail } from '#local-services/operations/agent/requests/reading/things/AskedThing.ts'
import type { Said } from './saidIn.ts'
import type { ClauseKind } from './findVerb.ts'
import type { ThingKind, Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

export interface ClauseThing {
  kind: ThingKind
  value: string
  number?: number | undefined
  isPlural?: boolean | undefined
  isOld: boolean
  details: Detail[]
  start: number
  end: number
}

export interface Clause {
  kind: ClauseKind | 'ask' | 'unclear' | 'taken back' | 'named'
  verb: string | undefined
  isVerbLast: boolean
  things: ClauseThing[]
  /** For a thing that was said before: "make it red". */
  details: Detail[]
  /** What an exception names: "all but the RSI". */
  spared: readonly Word[]
  places: readonly Word[]
  words: readonly Said[]
}

export interface ClauseReading {
  /** Of several ways to cut a text, the cheapest one is meant. */
  cost: number
  /** One that lacks a verb or a thing can't be torn from its neighbours, and a lone "undo" stands between pauses. */
  needs: 'another clause' | 'pauses' | undefined
  clause: Clause
}
