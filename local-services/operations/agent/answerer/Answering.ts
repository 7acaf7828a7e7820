import { Turns } from '#local-services/http/turns.ts'
import type { TurnEvent } from '#local-services/operations/agent/turns/LiveTurn.ts'
import {
  ToolRefusal,
  type AgentTool,
  type EvidenceList,
  type Reading,
} from '#local-services/operations/agent/tools/AgentTool.ts'
import type {
  AgentTools,
  ToolArguments,
  ToolData,
  ToolName,
} from '#local-services/operations/agent/tools/agentTools.ts'
import { MAX_DELTA_LENGTH } from '#packages/core/agent/AgentStreamEvent.ts'
import { EVIDENCE_ID_PREFIX } from '#packages/core/agent/contract.ts'
import type {
  AnswerFact,
  AnswerSections,
  KeyLevel,
  TargetClarification,
  ToolStep,
  Turn,
} from '#packages/core/agent/Turn.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const log = createLogger('Agent')

/** Writes the answer to one question. It ends by returning; a `Failure` that it throws is the turn's. */
export type Answerer = (answering: Answering) => Promise<void>

/**
 * One answer while it is written. Whatever the answerer puts here is seen by the user at once, and is kept when the
 * turn is stopped.
 */
export class Answering {
  text = ''
  readonly facts: AnswerFact[] = []
  readonly unknowns: string[] = []
  sections: AnswerSections | undefined
  followUps: string[] = []
  readonly clarifications: TargetClarification[] = []
  readonly evidence: Pick<Turn, EvidenceList> = {}
  readonly steps: ToolStep[] = []
  /** Whether a tool has read anything that other people wrote. */
  hasOthersWords = false
  readonly reading: Reading
  private pieceCount = 0
  private evidenceCount = 0

  constructor(
    reading: Omit<Reading, 'newEvidenceId' | 'turns'>,
    private readonly tools: AgentTools,
    private readonly live: { emit(event: TurnEvent): void; signal: AbortSignal },
  ) {
    const newEvidenceId = () => `${EVIDENCE_ID_PREFIX}${++this.evidenceCount}`
    this.reading = { ...reading, newEvidenceId, turns: new Turns(live.signal) }
  }

  /** Adds to the text, which is markdown. */
  write(text: string): void {
    this.live.signal.throwIfAborted()
    this.text += text
    for (let start = 0; start < text.length; start += MAX_DELTA_LENGTH) {
      const piece = text.slice(start, start + MAX_DELTA_LENGTH)
      this.live.emit({ type: 'answer_delta', text: piece, deltaSeq: ++this.pieceCount })
    }
  }

  /** Runs a tool as a step that the user sees. Its evidence joins the answer. Undefined when the tool could not do it. */
  async use<Name extends ToolName>(name: Name, args: ToolArguments<Name>): Promise<ToolData<Name> | undefined> {
    const { signal } = this.live
    signal.throwIfAborted()
    this.live.emit({ type: 'tool_started', toolName: name })
    try {
      const data = await this.run(this.tools[name], args)
      signal.throwIfAborted()
      this.finish({ name, state: 'succeeded' })
      return data as ToolData<Name>
    } catch (error) {
      signal.throwIfAborted()
      const refusal = error instanceof ToolRefusal ? error.code : undefined
      if (!refusal) log.error(`The tool ${name} failed`, error)
      this.finish({ name, state: refusal ? 'rejected' : 'failed', errorCode: refusal ?? 'tool_failed' })
      return undefined
    }
  }

  addLevels(levels: KeyLevel[]): void {
    const { keyLevels } = (this.sections ??= { conclusion: '', keyLevels: [], basis: [], risks: [], sources: [] })
    keyLevels.push(...levels)
  }

  private async run(tool: AgentTool, args: unknown): Promise<unknown> {
    const { gives, hasOthersWords } = tool
    const checked = tool.args.safeParse(args)
    if (!checked.success) throw new ToolRefusal('invalid_arguments')
    const { data, evidence = [], clarifications = [] } = await tool.run(checked.data, this.reading)
    if (gives) (this.evidence[gives] as unknown[] | undefined) = [...(this.evidence[gives] ?? []), ...evidence]
    this.clarifications.push(...clarifications)
    this.hasOthersWords ||= hasOthersWords
    return data
  }

  private finish(step: ToolStep): void {
    const { name: toolName, state, errorCode } = step
    this.steps.push(step)
    this.live.emit({ type: 'tool_finished', toolName, state, errorCode })
  }
}
