import type { Answerer, Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { screenArguments } from '#local-services/operations/agent/answerer/market/searchStocks.ts'
import { structureArguments } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import type { ToolArguments, ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { AnswerText } from './AnswerText.ts'
import { ADDITIONS, CallRunner, describeTools } from './callTools.ts'
import { earlierExchanges } from './earlierTalk.ts'
import { ReadFigures } from './facts/figures.ts'
import { finishAnswer, holdAnswer } from './finishAnswer.ts'
import { citesSources } from './facts/holdToFacts.ts'
import type { ModelReply, ModelServer, ToolCall } from './server/ModelServer.ts'
import { encodePictures } from './server/pictures.ts'
import { questionForModel, rulesForModel } from './rulesForModel.ts'
import { composeMessages, readResult, type ReadResult, type Talk } from './talk.ts'
import { UserRequests } from './UserRequests.ts'

const MAX_ROUNDS = 8
const MAX_CALLS = 24
const MAX_ANSWER_LENGTH = 32_000
/** Some servers take no other ids than those of nine letters and digits. */
const ID_LENGTH = 9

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
    const { reading } = answering
    const read = brief?.read ?? new ReadFigures()
    answering.conclude = () => holdAnswer(answering, read)
    answering.usage = { model }
    const requests = await UserRequests.readFrom(answering)
    answering.quoteFor = (quote, proposal) => requests.quoteFor(quote, proposal)

    const runner = new CallRunner(answering, read)
    const talk: Talk = {
      rules: brief?.rules ?? rulesForModel(reading),
      earlier: await earlierExchanges(reading),
      question: brief?.question ?? questionForModel(reading),
      found: await readBefore(reading.request, runner),
      pictures: await encodePictures(await reading.pictures(), reading.turns),
      rounds: [],
    }
    // What the model can't take in leaves the talk here. Only figures of the rest count as read, also when the user soon stops.
    composeMessages(talk, bytesOfTools(answering))
    for (const { figures } of talk.earlier) read.know(figures)

    const finishing = { runner, requests: brief ? undefined : requests }
    const writing = new Writing(answering, read)
    const ids = new Set<string>()
    const ask = (options: AskOptions) => askModel(server, model, { answering, talk, writing, ...options })

    let callsLeft = MAX_CALLS
    for (let round = 1; ; round++) {
      const mustAnswer = round > MAX_ROUNDS || callsLeft <= 0
      answering.think(round, mustAnswer ? 'answering' : round === 1 ? 'planning' : 'analyzing')
      let reply = await ask({ mustAnswer, hasTools: true })
      // Some servers let their models call tools all the same.
      if (mustAnswer && reply.calls.length > 0) reply = await ask({ mustAnswer, hasTools: false })
      if (reply.calls.length === 0 || mustAnswer) {
        // Small models sometimes think, and forget to answer.
        const isSilent = writing.isUnanswered && answering.proposals.length === 0 && !answering.draft
        if (isSilent && !mustAnswer && !reply.isCutOff) reply = await ask({ mustAnswer: true, hasTools: true })
        writing.end()
        return finishAnswer(answering, reply, finishing)
      }
      const proposedBefore = answering.proposals.length
      // What an earlier round has missed, the model may have found by another name since.
      answering.clarifications.length = 0
      const calls = reply.calls.map((call) => withOwnId(call, ids))
      const results: ReadResult[] = []
      for (const call of calls) {
        const isWithinLimit = callsLeft-- > 0
        results.push(readResult(isWithinLimit ? await runner.run(call) : { error: 'The limit of calls is reached.' }))
      }
      const { text, thoughts } = reply
      talk.rounds.push({ text, thoughts, calls, results })
      // Whoever has written an answer and added to it is done.
      const otherCalls = calls.filter(({ name }) => name !== ADDITIONS)
      if (text && otherCalls.length === 0) {
        writing.end()
        return finishAnswer(answering, reply, finishing)
      }
      // An answer that came with its marks on the chart is complete. What was written before a reading only announces it.
      const hasOnlyProposed = otherCalls.length === answering.proposals.length - proposedBefore
      writing.startNext({ keeps: text !== '' && hasOnlyProposed })
    }
  }
}

interface AskOptions {
  mustAnswer: boolean
  hasTools: boolean
}

interface Asking extends AskOptions {
  answering: Answering
  talk: Talk
  writing: Writing
}

async function askModel(server: ModelServer, model: string, asking: Asking): Promise<ModelReply> {
  const { answering, talk, writing, mustAnswer, hasTools } = asking
  const tools = hasTools ? describeTools(answering.tools) : undefined
  const messages = composeMessages(talk, tools ? bytesOfTools(answering) : 0, { mustAnswer })
  const isThinking = answering.reading.request.thinking === 'on'
  writing.restart()
  const reply = await server.ask(
    { model, messages, tools, mustAnswer, isThinking },
    { signal: answering.signal, onRestart: () => writing.restart(), onText: (piece) => writing.add(piece) },
  )
  writing.pause()
  addTokens(answering, reply.tokens)
  return reply
}

function bytesOfTools({ tools }: Answering): number {
  return Buffer.byteLength(describeTools(tools).json)
}

/** Puts the replies of a model into the answer. The next one takes the place of the one before, unless that is complete. */
class Writing {
  /** What stays above the next reply. */
  private kept = ''
  private isFirst = true
  private text = new AnswerText((piece) => this.write(piece))
  /** The answer as it stood after each earlier reply. */
  private readonly earlier: string[] = []

  constructor(
    private readonly answering: Answering,
    private readonly read: ReadFigures,
  ) {}

  /** Whether the latest reply says nothing, and none before it was an answer. */
  get isUnanswered(): boolean {
    return this.isFirst && !this.kept && !citesSources(this.answering.text, this.read)
  }

  restart(): void {
    this.isFirst = true
    this.text = new AnswerText((piece) => this.write(piece))
  }

  /** Returns false when the answer is as long as it may be. */
  add(piece: string): boolean {
    // A server that doesn't stream sends its answer in one piece.
    const written = this.isFirst ? this.kept.length : this.answering.text.length
    this.text.add(piece.slice(0, MAX_ANSWER_LENGTH - written))
    return this.answering.text.length < MAX_ANSWER_LENGTH
  }

  pause(): void {
    this.text.end()
  }

  startNext({ keeps }: { keeps: boolean }): void {
    const text = this.answering.text.trimEnd()
    this.earlier.push(text)
    if (keeps) this.kept = `${text}\n\n`
  }

  /**
   * Some models write their answer, look at one thing more, and end with "That is all." The answer then still counts. Most
   * of what is written between calls only announces the next one.
   */
  end(): void {
    const { text } = this.answering
    if (this.isFirst || citesSources(text, this.read)) return
    const answers = this.earlier.filter((other) => other.length > text.length && citesSources(other, this.read))
    const answer = answers.at(-1)
    if (!answer) return
    const rest = answer.startsWith(this.kept.trimEnd()) ? text.slice(this.kept.length) : text
    this.answering.write(`${answer}\n\n${rest}`, { replaces: true })
  }

  private write(piece: string): void {
    this.answering.write(this.isFirst ? this.kept + piece : piece, { replaces: this.isFirst })
    this.isFirst = false
  }
}

/**
 * What is read before the model is asked: the data that came with the question, and what the user has chosen for it,
 * such as the timeframes of a structure analysis. The model could leave a choice out, or take the data for the user's
 * own words.
 */
async function readBefore(request: TurnRequest, runner: CallRunner): Promise<Talk['found']> {
  const { entry, refineDraftId, pineFix, preset, presetTarget, structure, checkupGroupId, screenSpec } = request
  const calls: { [Name in ToolName]?: ToolArguments<Name> } = {}
  if (entry?.data) calls.read_entry_context = {}
  if (refineDraftId ?? pineFix?.draftTurnId) calls.read_pine_draft = {}
  if (preset === TURN_PRESETS.checkup) calls.watchlist_snapshot = { groupId: checkupGroupId }
  else if (preset === TURN_PRESETS.structure) {
    calls.analyze_structure = structureArguments(presetTarget?.instrumentId, structure)
  } else if (screenSpec) calls.screen_stocks = screenArguments(screenSpec)
  const found: Talk['found'][number][] = []
  for (const [name, args] of Object.entries(calls)) {
    found.push({ name, result: readResult(await runner.run({ name, arguments: JSON.stringify(args) })) })
  }
  return found
}

/** Each result names its call, so a server that gives no ids, or one of them twice, gets new ones. */
function withOwnId(call: ToolCall, known: Set<string>): ToolCall {
  const id = call.id && !known.has(call.id) ? call.id : crypto.randomUUID().replaceAll('-', '').slice(0, ID_LENGTH)
  known.add(id)
  return { ...call, id }
}

function addTokens({ usage }: Answering, tokens: ModelReply['tokens']): void {
  if (!tokens) return
  const { inputTokens = 0, outputTokens = 0 } = usage as { inputTokens?: number; outputTokens?: number }
  Object.assign(usage, { inputTokens: inputTokens + tokens.read, outputTokens: outputTokens + tokens.written })
}
