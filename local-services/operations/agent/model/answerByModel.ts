import { z } from 'zod'
import type { Answerer, Answering, AnswerWords } from '#local-services/operations/agent/answerer/Answering.ts'
import { screenArguments } from '#local-services/operations/agent/answerer/searchStocks.ts'
import { structureArguments } from '#local-services/operations/agent/answerer/structureTopic.ts'
import type { AgentTools, ToolArguments, ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import { describeProblems } from '#local-services/operations/agent/tools/describeProblems.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { KeyLevel } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { AnswerText, cleanModelText } from './AnswerText.ts'
import { earlierExchanges } from './earlierTalk.ts'
import { ReadFigures } from './figures.ts'
import { holdToFacts } from './holdToFacts.ts'
import type { ModelReply, ModelServer, ToolCall } from './ModelServer.ts'
import { encodePictures } from './pictures.ts'
import { readArguments } from './readArguments.ts'
import { questionForModel, rulesForModel } from './rulesForModel.ts'
import { tellFinding } from './tellFinding.ts'
import { composeMessages, readResult, type ReadResult, type Talk } from './talk.ts'
import { remarkOnUnread } from './unreadFigures.ts'
import { UserRequests } from './UserRequests.ts'

const MAX_ROUNDS = 8
const MAX_CALLS = 24
const MAX_ANSWER_LENGTH = 32_000

const { Turn: TURN } = AGENT_SCHEMA_LIMITS

const CUT_OFF: Texts = {
  'zh-CN': '回答不完整：语言模型没有写完',
  'zh-TW': '回答不完整：語言模型沒有寫完',
  en: 'The answer is incomplete: the language model broke off',
  ja: '回答は途中までです：言語モデルの出力が途切れました',
  ko: '답변이 완전하지 않습니다: 언어 모델의 응답이 중간에 끊겼습니다',
}

/** How the model adds the parts of an answer that aren't text. It reads nothing, so the steps don't show it. */
const ADDITIONS = 'add_to_answer'
const additions = z.object({
  keyLevels: z
    .array(
      z.object({
        price: z.number(),
        label: z.string().min(1).max(80),
        kind: z.enum(['support', 'resistance', 'other']),
      }),
    )
    .max(8)
    .default([])
    .describe('Prices worth watching, each taken from a result. The user can mark them on the chart.'),
  risks: z.array(z.string().min(1).max(300)).max(5).default([]).describe('What speaks against the answer.'),
  followUps: z
    .array(z.string().min(1).max(120))
    .max(TURN.followUps.maxItems)
    .default([])
    .describe('What the user might ask next.'),
})

/** What a caller outside any conversation tells the model in place of the usual. */
export interface ModelBrief {
  rules: string
  question: string
  /** Holds what the question already tells, and takes what the model reads. */
  read: ReadFigures
}

/**
 * Lets a language model answer: it reads through the same tools as the built-in rules, and writes when it has read
 * enough. Which figures its answer rests on is worked out here, whatever the model says about them.
 */
export function answerByModel(server: ModelServer, model: string, brief?: ModelBrief): Answerer {
  return async (answering) => {
    const { reading, signal } = answering
    const { request } = reading
    const read = brief?.read ?? new ReadFigures()
    const talk: Talk = {
      rules: brief?.rules ?? rulesForModel(reading),
      earlier: earlierExchanges(reading),
      question: brief?.question ?? questionForModel(reading),
      pictures: await encodePictures(await reading.pictures(), reading.turns),
      rounds: [],
    }
    const tools = describeTools(answering.tools)
    answering.conclude = () => holdAnswer(answering, read)
    answering.usage = { model }
    const requests = await UserRequests.readFrom(reading)
    answering.quoteFor = (quote) => requests.quoteFor(quote)

    const runner = new CallRunner(answering, read)
    const firstCalls = callsOfRequest(request)
    if (firstCalls.length > 0) {
      const results: ReadResult[] = []
      for (const call of firstCalls) results.push(readResult(await runner.run(call)))
      talk.rounds.push({ text: '', calls: firstCalls, results })
    }

    let callsLeft = MAX_CALLS
    /** What stays above the next reply. */
    let kept = ''
    for (let round = 1; ; round++) {
      const isLast = round > MAX_ROUNDS || callsLeft <= 0
      answering.think(round, isLast ? 'answering' : round === 1 ? 'planning' : 'analyzing')
      let isFirst = true
      const write = (piece: string) => {
        answering.write(isFirst ? kept + piece : piece, { replaces: isFirst })
        isFirst = false
      }
      let text = new AnswerText(write)
      const messages = composeMessages(talk, isLast ? 0 : tools.bytes)
      if (round === 1) talk.earlier.forEach(({ figures }) => read.add(figures, undefined))
      const reply = await server.ask(
        {
          model,
          messages,
          tools: isLast ? undefined : tools.json,
          isThinking: request.thinking === 'on',
        },
        {
          signal,
          onRestart() {
            isFirst = true
            text = new AnswerText(write)
          },
          onText(piece) {
            // A server that doesn't stream sends its answer in one piece.
            const written = isFirst ? kept.length : answering.text.length
            text.add(piece.slice(0, MAX_ANSWER_LENGTH - written))
            return answering.text.length < MAX_ANSWER_LENGTH
          },
        },
      )
      text.end()
      addTokens(answering, reply.tokens)
      if (reply.calls.length === 0 || isLast) return finish(answering, reply)
      const proposedBefore = answering.proposals.length
      // What an earlier round has missed, the model may have found by another name since.
      answering.clarifications.length = 0
      const results: ReadResult[] = []
      for (const call of reply.calls) {
        const isWithinLimit = callsLeft-- > 0
        results.push(readResult(isWithinLimit ? await runner.run(call) : { error: 'The limit of calls is reached.' }))
      }
      talk.rounds.push({ text: reply.text, calls: reply.calls, results })
      // Whoever has written an answer and added to it is done.
      const otherCalls = reply.calls.filter(({ name }) => name !== ADDITIONS)
      if (reply.text && otherCalls.length === 0) return finish(answering, reply)
      // An answer that came with its marks on the chart is complete. What was written before a reading only announces it.
      const hasOnlyProposed = otherCalls.length === answering.proposals.length - proposedBefore
      if (reply.text && hasOnlyProposed) kept = `${answering.text.trimEnd()}\n\n`
    }
  }
}

/**
 * What is read before the model is asked: the data that came with the question, and what the user has chosen for it,
 * such as the timeframes of a structure analysis. The model could leave a choice out, or take the data for the user's
 * own words.
 */
function callsOfRequest(request: TurnRequest): ToolCall[] {
  const { entry, refineDraftId, pineFix, preset, presetTarget, structure, checkupGroupId, screenSpec } = request
  const calls: { [Name in ToolName]?: ToolArguments<Name> } = {}
  if (entry?.data) calls.read_entry_context = {}
  if (refineDraftId ?? pineFix?.draftTurnId) calls.read_pine_draft = {}
  if (preset === TURN_PRESETS.checkup) calls.watchlist_snapshot = { groupId: checkupGroupId }
  else if (preset === TURN_PRESETS.structure) {
    calls.analyze_structure = structureArguments(presetTarget?.instrumentId, structure)
  } else if (screenSpec) calls.screen_stocks = screenArguments(screenSpec)
  return Object.entries(calls).map(([name, args]) => ({ id: name, name, arguments: JSON.stringify(args) }))
}

function finish(answering: Answering, { isCutOff }: ModelReply): void {
  answering.writeBlocks()
  // Some models end after a tool call, or after their reasoning, without a word. What they have done speaks for itself.
  const hasActed = answering.proposals.length > 0 || answering.draft !== undefined
  if (!answering.text.trim() && !hasActed) throw new Failure('CHART_AGENT_RETRY_NEW_KEY', { reason: 'empty_answer' })
  if (isCutOff) answering.unknowns.push(CUT_OFF[answering.reading.language])
}

/** Describing the tools takes longer than all else that the service does for an answer. */
const describedTools = new WeakMap<AgentTools, { json: string; bytes: number }>()

function describeTools(known: AgentTools): { json: string; bytes: number } {
  let described = describedTools.get(known)
  if (described) return described
  const all = Object.entries(known).map(([name, { purpose, args }]) => ({ name, purpose, args: args as z.ZodType }))
  const last = { name: ADDITIONS, purpose: 'Adds key levels, risks and next questions to the answer.', args: additions }
  const tools = [...all, last].map(({ name, purpose, args }) => {
    // Some servers refuse a schema that names its dialect.
    const { $schema: _dialect, ...parameters } = z.toJSONSchema(args, { io: 'input', override: shorten })
    return { type: 'function', function: { name, description: purpose, parameters } }
  })
  const json = JSON.stringify(tools)
  described = { json, bytes: Buffer.byteLength(json) }
  describedTools.set(known, described)
  return described
}

/**
 * The patterns of dates alone would take a tenth of the room that a model has, and their formats say the same. A text that is
 * too long is refused with its limit.
 */
function shorten({ jsonSchema }: { jsonSchema: z.core.JSONSchema.BaseSchema }): void {
  delete jsonSchema.minLength
  delete jsonSchema.maxLength
  if (jsonSchema.format) delete jsonSchema.pattern
  delete jsonSchema.propertyNames
}

/** Runs the calls of one answer. A model may repeat one, and the user would see each step and table again. */
class CallRunner {
  private readonly earlier = new Map<string, { told: unknown; isProposal: boolean }>()

  constructor(
    private readonly answering: Answering,
    private readonly read: ReadFigures,
  ) {}

  /** Returns what the model reads of the result. */
  async run(call: ToolCall): Promise<unknown> {
    const key = `${call.name} ${call.arguments}`
    const earlier = this.earlier.get(key)
    if (earlier) return earlier.isProposal ? { error: 'You have proposed this already.' } : earlier.told
    const { proposals, steps } = this.answering
    const countBefore = proposals.length
    const told = await runCall(this.answering, call, this.read)
    const isDone = steps.at(-1)?.name === call.name && !isOneOf(steps.at(-1)!.state, ['rejected', 'failed'])
    if (isDone) this.earlier.set(key, { told, isProposal: proposals.length > countBefore })
    return told
  }
}

async function runCall(answering: Answering, { name, arguments: text }: ToolCall, read: ReadFigures): Promise<unknown> {
  const args = parseArguments(text)
  if (!args) return { error: 'The arguments are no JSON object.' }
  if (name === ADDITIONS) return addToAnswer(answering, args, read)
  const outcome = await answering.call(name, args, readArguments)
  if (!outcome.ok) return { error: outcome.reason }
  const { evidence = [], proposal } = outcome.finding
  const told = tellFinding(outcome.finding, outcome.digest, answering.reading)
  // What the model would do to the chart is its own word. A price that it draws is known only if it has read it.
  if (proposal) return told
  const ids = evidence.map(idOf)
  read.add(args, undefined)
  evidence.forEach((item, index) => read.add(item, ids[index]))
  // The figures of a long text are only known by their digits, without "million" or "%".
  read.add(typeof told === 'string' ? told.split('\n\n') : told, ids[0])
  return told
}

/** They may be written as JSON twice, and "null" means none. */
function parseArguments(text: string): Record<string, unknown> | undefined {
  const written = parseJson(text.trim() || '{}')
  const args = typeof written === 'string' ? parseJson(written) : written
  if (args === null) return {}
  return isPlainRecord(args) ? args : undefined
}

/** The bars that a research result rests on have the id that stands for the whole of it. */
function idOf(item: object): string | undefined {
  const { id, evidence } = item as { id?: string; evidence?: { id: string } }
  return id ?? evidence?.id
}

function addToAnswer(answering: Answering, args: Record<string, unknown>, read: ReadFigures): object {
  const checked = additions.safeParse(args)
  if (!checked.success) return { error: describeProblems(checked.error) }
  const { keyLevels, risks, followUps } = checked.data
  const levels = keyLevels.flatMap((level): KeyLevel[] => {
    const evidenceIds = read.sourcesOf({ value: level.price, tolerance: 0, isRound: false, isPercent: false })
    const label = cleanModelText(level.label)
    return evidenceIds?.length ? [{ ...level, label, evidenceIds, sourceType: 'measurement' }] : []
  })
  if (levels.length > 0) answering.addLevels(levels)
  if (risks.length > 0) answering.addRisks(risks.map(cleanModelText))
  answering.followUps = followUps.map(cleanModelText)
  const unread = keyLevels.filter(({ price }) => !levels.some((level) => level.price === price))
  return {
    added: { keyLevels: levels.length, risks: risks.length, followUps: followUps.length },
    ...(unread.length > 0 && {
      leftOut: `No result has the price ${unread.map(({ price }) => price).join(', ')}. Give it exactly as it was read.`,
    }),
  }
}

function addTokens({ usage }: Answering, tokens: ModelReply['tokens']): void {
  if (!tokens) return
  const { inputTokens = 0, outputTokens = 0 } = usage as { inputTokens?: number; outputTokens?: number }
  Object.assign(usage, { inputTokens: inputTokens + tokens.read, outputTokens: outputTokens + tokens.written })
}

/** Also runs when the user has stopped the answer: what is kept of it has its sources all the same. */
function holdAnswer(answering: Answering, read: ReadFigures): AnswerWords {
  const { request, language } = answering.reading
  const { text, unfounded } = holdToFacts(answering.text, read, request.question)
  // These stand below the answer, without references.
  const { risks = [], keyLevels = [] } = answering.sections ?? {}
  for (const part of [...risks, ...keyLevels.map(({ label }) => label)]) {
    unfounded.push(...holdToFacts(part, read, request.question).unfounded)
  }
  if (unfounded.length === 0) return { text, unknowns: answering.unknowns }
  return { text, unknowns: [...answering.unknowns, remarkOnUnread(unfounded, language)] }
}
