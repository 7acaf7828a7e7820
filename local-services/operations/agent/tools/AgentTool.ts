import type { z } from 'zod'
import type { Turns } from '#local-services/http/turns.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { Community } from '#local-services/operations/community/Community.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { PineDraft } from '#packages/core/agent/pineDraft.ts'
import type { TargetClarification, Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { BacktestThread } from '#local-services/operations/agent/backtest/BacktestThread.ts'
import type { BlockDraft } from '#local-services/operations/agent/blocks/draftBlock.ts'
import type { Screener } from '#local-services/operations/agent/screener/Screener.ts'
import type { Proposal } from '#local-services/operations/agent/actions/Proposal.ts'
import type { MarketMoment } from './MarketMoment.ts'

/** The lists of a turn that hold what its answer rests on. */
export type EvidenceList = 'researchResults' | 'datasetEvidence' | 'analysisEvidence' | 'clientResearch'

/** Something that reads for an answer. Each tool is a row of `agentTools.ts`, under the name by which it is called. */
export interface AgentTool<Arguments = unknown, Data = unknown, List extends EvidenceList = EvidenceList> {
  /** What it is good for, in the words that a language model reads. */
  purpose: string
  /** Checks the arguments, and describes them to a language model. */
  args: z.ZodType<Arguments>
  /** The list of the turn that its evidence joins. Undefined for a tool that gives none. */
  gives: List | undefined
  /** Whether other people have written parts of what it returns. What an answer may do is judged by that. */
  hasOthersWords: boolean
  /** What a language model reads of the data. Without it: the evidence, or the data of a tool that gives none. */
  digest?(data: Data): unknown
  /** Throws a `ToolRefusal` when it can't do what the arguments ask for. */
  run(args: Arguments, reading: Reading): Finding<Data, List> | Promise<Finding<Data, List>>
}

export interface Finding<Data, List extends EvidenceList = EvidenceList> {
  data: Data
  evidence?: NonNullable<Turn[List]>[number][]
  /** Tables and charts of what was read. The answerer chooses their place in the text. */
  blocks?: BlockDraft[]
  /** What the page is asked to do. Nothing has happened yet. */
  proposal?: Proposal
  /** The script that the answer gives its user. A later one takes its place. */
  draft?: PineDraft
  /** True when this result holds words of other people, though the tool's results usually don't. */
  hasOthersWords?: boolean
  /** Names in the question that fit no instrument, or several. The user is asked which one was meant. */
  clarifications?: TargetClarification[]
}

export interface Picture {
  /** The media type. */
  type: string
  content: Buffer
}

/** A script that an answer has written, and the turn that holds it. */
export interface TurnDraft {
  turnId: string
  draft: PineDraft
}

export interface EarlierAction {
  action: AgentAction
  instrumentId: string | undefined
  interval: string | undefined
}

/** What a tool may read, and for whom. */
export interface Reading {
  request: TurnRequest
  /** The language of the answer. */
  language: Language
  /** Whether a language model could have answered in place of the built-in rules. */
  hasModel: boolean
  markets: MarketMoment
  /** The answered turns of the conversation before this one, the oldest first. During a replay only those that know no more. */
  earlierTurns(): Turn[]
  /** See `StoredTurn.spokenOf`. */
  spokenOfIn(turn: Turn): string | undefined
  /**
   * Whether the answer has read anything that other people wrote: through a tool, with the question, or in an earlier
   * turn. Any of it may hold a request, so nothing may then happen that the user has not confirmed.
   */
  hasOthersWords(): boolean
  /** The signed-in user's own documents. */
  docs: Documents
  /** Returns the pictures that came with the question. */
  pictures(): Promise<Picture[]>
  /** What users have published. */
  community: Community
  /** The name under which other users know somebody. */
  nameOfUser(userId: string): string
  /** Runs strategies apart from everything else. */
  backtests: Pick<BacktestThread, 'run'>
  /** Searches whole markets. */
  screener: Pick<Screener, 'run'>
  /** For work that takes longer than a few milliseconds. */
  turns: Turns
  /** When something was read, as evidence states it. */
  retrievedAt: string
  /** The turn from which a button has asked. */
  sourceTurn(): Turn | undefined
  /** The script that the question is about: the one that it names, else the last one of the conversation. */
  draft(): TurnDraft | undefined
  /**
   * What earlier answers have done, and what the chart showed when they were asked for. Unlike their texts, it holds
   * nobody's words.
   */
  earlierActions(): EarlierAction[]
  /** What this answer has proposed so far. */
  proposals(): readonly Proposal[]
  /** Each piece of evidence has an id of its own within its turn. */
  newEvidenceId(): string
  /** So has each shape that the agent draws, and each note on an indicator. */
  newShapeId(): string
}

/** What would do instead, for refusals that say no more than their code. */
const HINTS: Record<string, string> = {
  dataset_unavailable: 'This data is not offered here. Say so, or use another tool.',
  no_bars: 'There are no bars for this time and timeframe. Try another range, or 1d.',
  no_data: 'There is no data for this. Another tool or instrument may have some.',
  replay_unavailable: "The chart replays the past, and these are today's figures. Use a tool that reads bars.",
  unknown_indicator: 'There is no such indicator. Others are MA, EMA, BOLL, MACD, RSI and KDJ.',
  unknown_instrument: 'There is no such instrument. Find it by its name first, with find_instruments.',
  unsupported_timeframe: 'There is no such timeframe here. These will do: 15m, 1h, 1d, 1w.',
}

/** Ends a tool whose arguments name something that does not exist or can't be read. The code is shown to the user. */
export class ToolRefusal extends Error {
  constructor(
    readonly code: string,
    /** What a language model should do otherwise. */
    readonly problem: string | undefined = HINTS[code],
  ) {
    super(code)
  }
}

/** Lets the compiler work out the types of a row from its `args`. */
export function defineTool<Arguments, Data, List extends EvidenceList>(
  tool: AgentTool<Arguments, Data, List>,
): AgentTool<Arguments, Data, List> {
  return tool
}
