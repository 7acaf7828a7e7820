import { Turns } from '#local-services/http/turns.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { addProposal, isAboutChart, type Proposal } from '#local-services/operations/agent/actions/Proposal.ts'
import { requestBeside, workspaceAfter } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { TurnEvent } from '#local-services/operations/agent/turns/LiveTurn.ts'
import {
  ToolRefusal,
  type AgentTool,
  type EvidenceList,
  type Finding,
  type Reading,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import type {
  AgentTools,
  ToolArguments,
  ToolData,
  ToolName,
} from '#local-services/operations/agent/tools/agentTools.ts'
import type { ReportReading } from '#local-services/operations/agent/tools/readReport.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { describeProblems } from '#local-services/operations/agent/tools/describeProblems.ts'
import { nearestName } from '#local-services/operations/agent/tools/plainValues.ts'
import { shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { MAX_DELTA_LENGTH, type ThinkingPhase } from '#packages/core/agent/AgentStreamEvent.ts'
import { blockSlotOf, isValidAnswerBlock, type AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { parseAnswerSurface } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { BlockDraft } from '#local-services/operations/agent/blocks/draftBlock.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { EVIDENCE_ID_PREFIX } from '#packages/core/agent/contract.ts'
import type { PineDraft } from '#packages/core/agent/pineDraft.ts'
import type {
  AnswerFact,
  AnswerSections,
  KeyLevel,
  TargetClarification,
  ToolStep,
  Turn,
} from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { readableQuestion, writtenPart } from '#packages/core/instruments/simplifiedText.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { QuestionDetails, tellLeftOut } from './QuestionDetails.ts'

const MAX_BLOCKS = AGENT_SCHEMA_LIMITS.Turn.answerBlocks.maxItems

const log = createLogger('Agent')

/** What has become of a call. `digest` is what a language model reads of the finding. */
export type ToolOutcome = { ok: true; finding: Finding<unknown>; digest: unknown } | { ok: false; reason: string }

/** Throws a `ToolRefusal` for arguments that the tool doesn't know. */
type ArgumentReader = (tool: AgentTool, args: unknown, reading: Reading) => unknown

/** What an answer begins with. */
export interface AnsweringGround extends Omit<
  Reading,
  | 'newEvidenceId'
  | 'newShapeId'
  | 'proposals'
  | 'turns'
  | 'hasOthersWords'
  | 'earlierTurns'
  | 'earlierActions'
  | 'draft'
> {
  turnId: string
  /** The account that has asked. */
  owner: string
  earlierTurns(): EarlierTurn[]
  /** The turn whose script the question names. */
  draftTurn(): EarlierTurn | undefined
}

export interface EarlierTurn {
  turn: Turn
  hasOthersWords: boolean
}

/** What an answer says, and what it leaves open. */
export type AnswerWords = Pick<Answering, 'text' | 'unknowns'>

/** Writes the answer to one question. It ends by returning; a `Failure` that it throws is the turn's. */
export type Answerer = (answering: Answering) => Promise<void>

/**
 * One answer while it is written. Whatever the answerer puts here is seen by the user at once, and is kept when the
 * turn is stopped.
 */
export class Answering {
  /** What is being answered: the user's words, without what they ask to be done, and with what they leave out. */
  question: string
  /** What the question says beside its topic. */
  details: QuestionDetails
  text = ''
  readonly facts: AnswerFact[] = []
  readonly unknowns: string[] = []
  sections: AnswerSections | undefined
  /** By the id of another chart that the answer was about for a while. */
  private readonly levelsBeside = new Map<string, KeyLevel[]>()
  /** What the answer has cost, as the page's diagnostics show it. */
  usage: Record<string, unknown> = {}
  /**
   * Returns what is stored in place of `text` and `unknowns`, also when the user has stopped the answer. It changes
   * neither, because it runs again when the answer could not be stored.
   */
  conclude: (() => AnswerWords) | undefined
  followUps: string[] = []
  readonly clarifications: TargetClarification[] = []
  readonly evidence: Pick<Turn, EvidenceList> = {}
  readonly blocks: AnswerBlock[] = []
  readonly steps: ToolStep[] = []
  /** The reports that have been told, by instrument and timeframe. One that could not be read is undefined. See `addReport`. */
  readonly reports = new Map<string, ReportReading | undefined>()
  /** The script that the answer gives. */
  draft: PineDraft | undefined
  /** What the page is asked to do when the answer is there. */
  readonly proposals: Proposal[] = []
  /** Whether the user has pressed a button that says what the answer is to do. */
  isChosen = false
  /** Whether the user has asked for plain words. */
  isPlain = false
  /** See `Proposal.isMeant`. */
  isMeant = false
  /** The words of the question that are carried out at the moment. A proposal without any of its own quotes these. */
  quote = ''
  /** Returns the words that count as the user's request for a proposal. Those that the built-in rules name always do. */
  quoteFor: (quote: string, proposal?: Pick<Proposal, 'payload'>) => string | undefined = (quote) =>
    this.asWritten(quote)
  /** Takes out of the workspace what the user wants to stay as it is while others of its kind are changed. */
  withoutSpared = (workspace: TurnRequest): TurnRequest => workspace
  /** See `StoredTurn.spokenOf`. */
  spokenOf: string | undefined
  /** See `Reading.hasOthersWords`. */
  hasOthersWords: boolean
  readonly reading: Reading
  /** The user's texts that `read` has returned in another script. */
  private readonly written = new Set<string>()
  /** The question with the workspace as the proposals leave it. */
  private workspace: TurnRequest
  private pieceCount = 0
  private placedBlockCount = 0
  private evidenceCount = 0
  private shapeCount = 0

  constructor(
    ground: AnsweringGround,
    readonly tools: AgentTools,
    private readonly live: { emit(event: TurnEvent): void; signal: AbortSignal },
  ) {
    this.question = ground.request.question
    this.workspace = ground.request
    this.details = new QuestionDetails(this.question, ground.markets)
    const newEvidenceId = () => `${EVIDENCE_ID_PREFIX}${++this.evidenceCount}`
    this.hasOthersWords = bringsOthersWords(ground.request)
    this.reading = {
      ...ground,
      newEvidenceId,
      proposals: () => this.proposals,
      newShapeId: () => shapeIdOf(ground.turnId, ++this.shapeCount),
      turns: new Turns(ground.owner, live.signal),
      hasOthersWords: () => this.hasOthersWords,
      earlierTurns: () => {
        const earlier = ground.earlierTurns()
        this.hasOthersWords ||= earlier.some(({ hasOthersWords }) => hasOthersWords)
        return earlier.map(({ turn }) => turn)
      },
      draft: () => {
        if (this.draft) return { turnId: ground.turnId, draft: this.draft }
        const named = ground.draftTurn()
        const holder = named ?? ground.earlierTurns().findLast(({ turn }) => turn.pineDraft)
        this.hasOthersWords ||= holder?.hasOthersWords === true
        return holder?.turn.pineDraft && { turnId: holder.turn.id, draft: holder.turn.pineDraft }
      },
      earlierActions: () =>
        ground.earlierTurns().flatMap(({ turn }) =>
          turnActions(turn).map((action) => {
            const { instrumentId, interval } = action.chartTarget ?? turn.context ?? {}
            return { action, instrumentId, interval }
          }),
        ),
    }
  }

  /** Aborts when the turn ends. */
  get signal(): AbortSignal {
    return this.live.signal
  }

  /** Lets what follows be about another chart of the workspace. Without an id, it is the question's own again. */
  turnTo(chartId?: string): void {
    this.reading.request = this.withoutSpared(requestBeside(this.workspace, chartId ?? this.workspace.context?.chartId))
  }

  /** Adds to the text, which is markdown, or begins it anew. */
  write(text: string, { replaces = false } = {}): void {
    this.signal.throwIfAborted()
    const reset = replaces && this.text !== ''
    this.text = reset ? text : this.text + text
    for (let start = 0; start < text.length; start += MAX_DELTA_LENGTH) {
      const piece = text.slice(start, start + MAX_DELTA_LENGTH)
      const isReset = reset && start === 0
      this.live.emit({
        type: 'answer_delta',
        text: piece,
        deltaSeq: ++this.pieceCount,
        ...(isReset && { reset: true }),
      })
    }
  }

  /** Returns what the user has written in the script in which questions are read. */
  read(text: string): string {
    const readable = readableQuestion(text, this.reading.language)
    if (readable !== text) this.written.add(text)
    return readable
  }

  /** Returns a part of what was read in the user's own characters, for whatever is stored, quoted or asked back. */
  asWritten(part: string): string {
    const texts = [...this.written].map((text) => writtenPart(text, part))
    return texts.find((text) => text !== part) ?? part
  }

  /**
   * Writes a text in the reader's language, with the values in its `{placeholders}`. What holds for two requests in a row is
   * said once.
   */
  say(texts: Texts, values?: Record<string, string | number>): void {
    const text = fillText(texts[this.reading.language], values)
    if (!this.text.endsWith(text)) this.write(text)
  }

  /** Returns the instrument with this id. Without an id, it is the chart's. */
  instrument(id = this.reading.request.context?.instrumentId): Instrument | undefined {
    return id === undefined ? undefined : this.reading.markets.catalogue.find(id)
  }

  /** Names below the answer what it doesn't deal with, in the user's own words. */
  tellLeftOut(parts: readonly string[]): void {
    if (parts.length === 0) return
    const written = parts.map((part) => this.asWritten(part))
    this.startParagraph()
    this.write(tellLeftOut(written, this.reading.language))
  }

  /** Sets what is written next apart from what stands there already. */
  startParagraph(): void {
    if (this.text && !this.text.endsWith('\n\n')) this.write('\n\n')
  }

  startLine(): void {
    if (this.text && !this.text.endsWith('\n')) this.write('\n')
  }

  /** Tells the user that the answerer has begun to reason. Each round has a number, from 1. */
  think(round: number, phase: ThinkingPhase): void {
    this.signal.throwIfAborted()
    this.live.emit({ type: 'thinking', round, phase })
  }

  /** Gives the blocks of the tools that have run since the last call their place: here, below the text so far. */
  writeBlocks(): void {
    const slots = this.blocks.slice(this.placedBlockCount).map(({ slot }) => slot)
    this.placedBlockCount = this.blocks.length
    if (slots.length > 0) this.write(`\n\n${slots.join('\n\n')}`)
  }

  /** Runs a tool as a step that the user sees. Its evidence joins the answer. Undefined when the tool could not do it. */
  async use<Name extends ToolName>(name: Name, args: ToolArguments<Name>): Promise<ToolData<Name> | undefined> {
    const outcome = await this.call(name, args)
    return outcome.ok ? (outcome.finding.data as ToolData<Name>) : undefined
  }

  /**
   * Like `use`, for a caller who may be wrong about the tools: a failure comes with its reason. `readArguments` makes of
   * what the caller has given what the tool takes.
   */
  async call(name: string, args: unknown, readArguments?: ArgumentReader): Promise<ToolOutcome> {
    const { signal, tools } = this
    signal.throwIfAborted()
    if (!Object.hasOwn(tools, name)) {
      const nearest = nearestName(Object.keys(tools), name)
      return { ok: false, reason: `There is no tool "${name}". The nearest one is ${nearest}.` }
    }
    const tool: AgentTool = tools[name as ToolName]
    this.live.emit({ type: 'tool_started', toolName: name })
    try {
      const finding = await this.run(tool, readArguments ? readArguments(tool, args, this.reading) : args)
      signal.throwIfAborted()
      this.finish({ name, state: finding.proposal ? 'pending_action' : 'succeeded' })
      const { data, evidence = [] } = finding
      return { ok: true, finding, digest: tool.digest?.(data) ?? (evidence.length > 0 ? evidence : data) }
    } catch (error) {
      signal.throwIfAborted()
      const refusal = error instanceof ToolRefusal ? error : undefined
      if (!refusal) log.error(`The tool ${name} failed`, error)
      const errorCode = refusal?.code ?? 'tool_failed'
      this.finish({ name, state: refusal ? 'rejected' : 'failed', errorCode })
      return { ok: false, reason: refusal?.problem ?? errorCode }
    }
  }

  /** The levels of the chart that the answer is about at the moment. Those of other charts aren't shown below the answer. */
  levels(): readonly KeyLevel[] {
    const { chartId = '' } = this.reading.request.context ?? {}
    return (this.isTurned() ? this.levelsBeside.get(chartId) : this.sections?.keyLevels) ?? []
  }

  /** The first name of a price stays: the low of the bars is often their most recent extreme, too. */
  addLevels(levels: KeyLevel[]): void {
    const known = this.levels()
    const added = levels.filter(
      ({ price }, at) => ![...known, ...levels.slice(0, at)].some((one) => one.price === price),
    )
    const { chartId = '' } = this.reading.request.context ?? {}
    if (this.isTurned()) this.levelsBeside.set(chartId, [...known, ...added])
    else this.openSections().keyLevels.push(...added)
  }

  private isTurned(): boolean {
    return this.reading.request.context?.chartId !== this.workspace.context?.chartId
  }

  addRisks(risks: string[]): void {
    this.openSections().risks.push(...risks)
  }

  private openSections(): AnswerSections {
    return (this.sections ??= { conclusion: '', keyLevels: [], basis: [], risks: [], sources: [] })
  }

  private async run(tool: AgentTool, args: unknown): Promise<Finding<unknown>> {
    const { gives, hasOthersWords } = tool
    const checked = tool.args.safeParse(args)
    if (!checked.success) throw new ToolRefusal('invalid_arguments', describeProblems(checked.error))
    // Else the tools of several answers would run one after the other, and nobody be served between them.
    const { turns } = this.reading
    if (turns.isOver) await turns.next()
    const finding = await tool.run(checked.data, this.reading)
    const { evidence = [], blocks = [], clarifications = [], proposal, draft } = finding
    if (proposal) {
      // A page that can change its charts tells how they are drawn.
      if (isAboutChart(proposal) && !this.reading.request.chartDisplay) {
        throw new ToolRefusal('chart_unavailable', 'This page changes no charts.')
      }
      this.propose(proposal)
    }
    const sound = gives === 'analysisEvidence' ? evidence.filter(isSoundEvidence) : evidence
    if (gives) (this.evidence[gives] as unknown[] | undefined) = [...(this.evidence[gives] ?? []), ...sound]
    for (const block of blocks) this.addBlock(block)
    if (draft) this.draft = draft
    this.clarifications.push(...clarifications.map((one) => ({ ...one, query: this.asWritten(one.query) })))
    this.hasOthersWords ||= hasOthersWords || finding.hasOthersWords === true
    return finding
  }

  private propose({ quote, ...proposed }: Proposal): void {
    const proposal = { ...proposed, quote: this.quoteFor(quote ?? this.quote, proposed) }
    const { context } = this.reading.request
    const isBeside = context !== null && context.chartId !== this.workspace.context?.chartId
    const placed =
      isBeside && proposal.type === 'chart_ops' && !proposal.chartTarget
        ? {
            ...proposal,
            chartTarget: { chartId: context.chartId, instrumentId: context.instrumentId, interval: context.interval },
          }
        : proposal
    addProposal(this.proposals, {
      ...placed,
      ...(this.isChosen && { isChosen: true }),
      ...(this.isMeant && { isMeant: true }),
    })
    this.workspace = workspaceAfter(this.workspace, { ...placed.payload, chartTarget: placed.chartTarget })
    this.turnTo(context?.chartId)
  }

  /** The page receives a block before the marker that places it. What comes after the last possible one is left out. */
  private addBlock(draft: BlockDraft): void {
    if (this.blocks.length === MAX_BLOCKS) return
    const id = `b${this.blocks.length + 1}`
    const block = { id, slot: blockSlotOf(id), ...draft }
    if (!isValidAnswerBlock(block) || !parseAnswerSurface(block.a2ui)) {
      return log.error(`A block of the type ${draft.blockType} broke its format`)
    }
    this.blocks.push(block)
    this.live.emit({ type: 'answer_block', block })
  }

  private finish(step: ToolStep): void {
    const { name: toolName, state, errorCode } = step
    this.steps.push(step)
    this.live.emit({ type: 'tool_finished', toolName, state, errorCode })
  }
}

/** What another screen has filled in counts also when the user has changed a part of it. */
function bringsOthersWords({ entry, attachments, origin }: TurnRequest): boolean {
  const isFilledIn = origin === 'prefill' || origin === 'edited_prefill' || origin === 'pine_fix'
  return isFilledIn || Boolean(entry?.data) || Boolean(attachments?.length)
}

/** What the page would not show is not stored either. */
function isSoundEvidence(item: unknown): boolean {
  const isSound = isKnownEvidence(item)
  if (!isSound) log.error('A piece of evidence broke its format', { kind: fieldsOf(item)['kind'] })
  return isSound
}
