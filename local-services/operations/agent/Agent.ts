import { every } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { isDiskFull } from '#local-services/operations/storage/Database.ts'
import { OPERATIONS_ERROR_STATUS, type OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { BUILT_IN_MODEL_ID, FRAMES_KEPT_MS, LONGEST_TURN_MS } from '#packages/core/agent/contract.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnMode, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { executeServiceAction, undoServiceAction } from './actions/carryOut.ts'
import type { Acting } from './actions/ServiceAction.ts'
import { cancelActions, settleAction } from './actions/settleAction.ts'
import { Answering, type Answerer, type EarlierTurn } from './answerer/Answering.ts'
import { AgentModels } from './model/AgentModels.ts'
import type { ModelBrief } from './model/answerByModel.ts'
import type { ModelSettings } from './model/server/ModelSettings.ts'
import { BacktestThread } from './backtest/BacktestThread.ts'
import { ModelConsent } from './ModelConsent.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { IMAGE_KIND } from '#local-services/operations/uploads/Images.ts'
import type { Picture } from './tools/AgentTool.ts'
import type { AgentTools, ToolName } from './tools/agentTools.ts'
import { MarketMoment } from './tools/MarketMoment.ts'
import { withPlainWidth } from '#packages/core/records/trimmedText.ts'
import { composeTurn } from './turns/composeTurn.ts'
import { Screener } from './screener/Screener.ts'
import { framesOfStored, LiveTurn, type TurnEvent, type TurnFrames } from './turns/LiveTurn.ts'
import { plainQuestion } from './readTurnRequest.ts'
import { Expiry } from './turns/Expiry.ts'
import { SERVICE_ENDED, turnIdOf, TurnStore, type StoredTurn, type TurnTicket } from './turns/TurnStore.ts'

const MAX_RUNNING_TURNS = 3
/** In Unicode code points. */
const TITLE_LENGTH = 40
/** The frames of a long answer take megabytes, and an account may get many answers within `FRAMES_KEPT_MS`. */
const MAX_KEPT_TURNS = 20
/** What an answerer may look back on. */
const MAX_EARLIER_TURNS = 20

export interface AgentOptions {
  market: SimulatedMarket
  clock: MarketClock
  /** Takes the place of the built-in answerer in a test. */
  answerer?: Answerer
  /** The language models that may answer. */
  model?: ModelSettings
}

/** What an answer is made with. */
interface Means {
  tools: AgentTools
  /** What the buttons of an answer ask for. It needs no model, whichever is chosen. */
  direct: { [Mode in TurnMode | 'card']?: Answerer }
  answererOf(modelId: string): Answerer
}

/** A checked request, and how to answer it. */
interface Question {
  request: TurnRequest
  /** Tells whether a key comes again with the same request. */
  requestHash: string
  language: Language
  means: Means
}

interface ApartRequest extends ModelBrief {
  owner: string
  modelId: string
  language: Language
  atMs: number
  signal: AbortSignal
  toolNames: readonly ToolName[]
}

interface Running {
  live: LiveTurn
  answering: Answering
  request: TurnRequest
  createdAt: string
}

/** After these the same request may be sent again, with the same key. */
const KEY_FREEING: readonly OperationsErrorCode[] = ['CHART_AGENT_UNAVAILABLE', 'CHART_AGENT_MODEL_INPUT_BUDGET']

const log = createLogger('Agent')

const OUT_OF_TIME: Texts = {
  'zh-CN': '回答不完整：已达到时间上限',
  'zh-TW': '回答不完整：已達到時間上限',
  en: 'The answer is incomplete: its time had run out',
  ja: '回答は途中までです：制限時間に達しました',
  ko: '답변이 완전하지 않습니다: 제한 시간에 도달했습니다',
}

/**
 * Answers questions about charts. A turn belongs to its user: it goes on when every client that follows it has left, and
 * its frames can be read again for a while. Each way to its end (an answer, a failure, a stop) is one synchronous step,
 * so that no two can happen to one turn.
 */
export class Agent extends Owner {
  readonly store: TurnStore
  readonly consent: ModelConsent
  readonly expiry: Expiry
  readonly screener: Screener
  readonly models: AgentModels
  private readonly backtests = this.own(new BacktestThread())
  private readonly running = new Map<string, Running>()
  /** Turns that ended a short time ago, the oldest first, for clients that are still reading. */
  private readonly ended = new Map<string, { live: LiveTurn; atMs: number }>()
  private means: Means | undefined

  constructor(
    private readonly operations: Operations,
    private readonly options: AgentOptions,
  ) {
    super()
    this.store = new TurnStore(operations)
    this.expiry = this.own(new Expiry(operations, this.store))
    this.screener = new Screener(options.market, () => options.clock.now())
    this.consent = new ModelConsent(options.model?.url)
    this.models = new AgentModels(options.model)
    this.own(every(MINUTE_MS, () => this.dropOldFrames()))
    this.own(() => this.running.forEach(({ live }) => live.end()))
  }

  get isAnswering(): boolean {
    return this.running.size > 0
  }

  /** Settles what was running when the service ended last. */
  start(): void {
    this.store.failInterrupted()
    this.expiry.start()
  }

  /**
   * The tools' arguments are checked by a library that takes 0.3 s to load, so a service that nobody asks never does. After
   * a failure, the next question tries again.
   */
  async load(): Promise<Means> {
    return (this.means ??= await this.loadMeans())
  }

  /**
   * Starts the turn of a request, or finds the one that the same request has started before. Inside a transaction the
   * turn begins once that is on disk.
   */
  ask(owner: string, question: Question): TurnFrames {
    const { request, requestHash } = question
    const { idempotencyKey, conversationId } = request
    const id = turnIdOf(owner, idempotencyKey)
    const known = this.store.find(owner, id)
    if (known && known.requestHash !== requestHash) throw new Failure('CHART_AGENT_IDEMPOTENCY_CONFLICT')
    if (known)
      return this.running.get(id)?.live ?? framesOfStored({ type: 'completed', turn: this.read(owner, id) }, id)

    if (this.store.isKeyRefused(owner, idempotencyKey)) throw new Failure('CHART_AGENT_TURN_STOPPED')
    if (conversationId !== undefined && !this.store.conversations.find(owner, conversationId)) {
      throw new Failure('CHART_AGENT_CONVERSATION_NOT_FOUND')
    }
    const docs = this.operations.documentsOf(owner)
    const modelId = this.models.choose(docs, request.modelId)
    // The built-in rules answer here, so nothing leaves this machine.
    const isLeaving = modelId !== BUILT_IN_MODEL_ID && !directAnswererOf(question.means, request)
    this.refusePictures(docs, request, modelId)
    if (isLeaving && this.consent.isMissing(docs)) throw new Failure('CHART_AGENT_CONSENT_REQUIRED')
    this.refuseCrowd(owner, conversationId)
    const ticket = {
      id,
      owner,
      conversationId: conversationId ?? crypto.randomUUID(),
      requestHash,
      origin: { title: titleOf(request), projectId: request.projectId, entryKey: request.entry?.key },
    }
    const live = new LiveTurn(ticket)
    this.store.admit(ticket)
    this.operations.database.afterCommit(() => this.begin(live, question, modelId))
    return live
  }

  /**
   * Lets a language model write for another part of the service, outside any conversation. It sees the markets at a past
   * moment, and the tools that it gets should only read.
   */
  async writeApart({ owner, modelId, language, atMs, signal, toolNames, ...brief }: ApartRequest): Promise<Answering> {
    const { tools } = await this.load()
    const { answerByModel } = await import('./model/answerByModel.ts')
    const { documentsOf, community, now } = this.operations
    const docs = documentsOf(owner)
    const { thinking } = this.models.readPreferences(docs)
    const none = () => undefined
    const nothing = { earlierTurns: () => [], spokenOfIn: none, draftTurn: none, sourceTurn: none }
    const id = crypto.randomUUID()
    const request: TurnRequest = {
      idempotencyKey: id,
      mode: 'auto',
      question: brief.question,
      context: null,
      thinking,
      clientVersion: '',
    }
    const reading = {
      ...nothing,
      turnId: id,
      owner,
      request,
      language,
      docs,
      markets: new MarketMoment(this.options.market, atMs),
      pictures: () => Promise.resolve([]),
      community,
      hasModel: this.options.model !== undefined,
      nameOfUser: (userId: string) => this.nameOfUser(userId),
      backtests: this.backtests,
      screener: this.screener,
      retrievedAt: new Date(now()).toISOString(),
    }
    const given = Object.fromEntries(toolNames.map((name) => [name, tools[name]])) as unknown as AgentTools
    const answering = new Answering(reading, given, { emit() {}, signal })
    await answerByModel(await this.models.openServer(), modelId, brief)(answering)
    return answering
  }

  /** The frames of a turn for a client that has the first `after` of them. */
  follow(owner: string, id: string, after: number, language: Language): TurnFrames {
    const live = this.running.get(id)?.live ?? this.ended.get(id)?.live
    const stored = this.find(owner, id)
    if (live && after < live.frameCount) return live
    if (stored.state === 'answered') return framesOfStored({ type: 'completed', turn: this.read(owner, id) }, id)
    if (stored.failure) return framesOfStored(toEvent(failureOf(stored.failure), language), id)
    if (live && after === live.frameCount) return live
    throw new Failure('CHART_AGENT_TURN_EVENTS_UNAVAILABLE')
  }

  read(owner: string, id: string): Turn {
    const { state, failure = SERVICE_ENDED } = this.find(owner, id)
    if (this.running.has(id)) throw new Failure('CHART_AGENT_IN_PROGRESS')
    // A turn that is stored as running, but isn't, has ended with the service.
    if (state !== 'answered') throw failureOf(failure)
    return this.store.readAnswer(owner, id)
  }

  /** Ends a running turn with what has been written. Stopping it again returns the same turn. */
  stop(owner: string, id: string): Turn {
    const { state } = this.find(owner, id)
    const running = this.running.get(id)
    if (running) return this.complete(running, { isStopped: true })
    const turn = state === 'answered' ? this.store.readAnswer(owner, id) : undefined
    if (turn?.stopped) return turn
    throw new Failure('CHART_AGENT_ACTION_CONFLICT')
  }

  /** Ends a running turn, or the actions of a finished one that still wait: all, or what a failed step has left of a plan. */
  cancel(owner: string, id: string, failedActionId?: string): Turn {
    if (this.running.has(id)) return this.stop(owner, id)
    const turn = this.read(owner, id)
    const cancelled = cancelActions(turn, failedActionId)
    if (cancelled) this.store.putOutcome(owner, cancelled)
    // Whoever cancels once more gets the same answer.
    else if (!turnActions(turn).some(({ state }) => state === 'cancelled')) return this.stop(owner, id)
    return cancelled ?? turn
  }

  /** Stores how an action has ended on the user's device. Nothing happens here because of it. */
  settle(owner: string, id: string, receipt: unknown): Turn {
    const turn = this.read(owner, id)
    const settled = settleAction(turn, receipt, this.find(owner, id).receipts ?? {})
    if (settled.turn !== turn) this.store.putOutcome(owner, settled.turn, settled.accepted)
    return settled.turn
  }

  /** Carries out an action on what the service keeps, or takes it back. The answer tells at the same moment. */
  act(acting: Omit<Acting, 'operations'>, id: string, command: 'execute' | 'undo', body: unknown): Turn {
    const { owner } = acting
    const turn = this.read(owner, id)
    const run = command === 'execute' ? executeServiceAction : undoServiceAction
    const next = run(turn, body, { ...acting, operations: this.operations })
    if (next !== turn) this.store.putOutcome(owner, next)
    return next
  }

  /** Like `stop`, for a client that has not heard of its turn yet. A request that is still on its way is refused. */
  stopKey(owner: string, idempotencyKey: string): { started: boolean; turn?: Turn } {
    const id = turnIdOf(owner, idempotencyKey)
    if (this.store.find(owner, id)) return { started: true, turn: this.stop(owner, id) }
    this.store.refuseKey(owner, idempotencyKey)
    return { started: false }
  }

  /** A change to a conversation would get lost under an answer that is being written into it. */
  refuseBusy(owner: string, conversationId: string): void {
    const isBusy = [...this.running.values()].some(({ live: { ticket } }) => {
      return ticket.owner === owner && ticket.conversationId === conversationId
    })
    if (isBusy) throw new Failure('CHART_AGENT_CONVERSATION_BUSY')
  }

  private async loadMeans(): Promise<Means> {
    const { AGENT_TOOLS: tools } = await import('./tools/agentTools.ts')
    const { answerByRules } = await import('./answerer/answerByRules.ts')
    const { alertAtLevel, markKeyLevels, runPineDraft } = await import('./answerer/answerButtons.ts')
    const direct = { mark_key_levels: markKeyLevels, pine_run: runPineDraft, card: alertAtLevel }
    const { answerer, model } = this.options
    if (answerer || !model) return { tools, direct, answererOf: () => answerer ?? answerByRules }
    const { answerByModel } = await import('./model/answerByModel.ts')
    const server = await this.models.openServer()
    return {
      tools,
      direct,
      answererOf: (id) => (id === BUILT_IN_MODEL_ID ? answerByRules : answerByModel(server, id)),
    }
  }

  private find(owner: string, id: string): StoredTurn {
    const stored = this.store.find(owner, id)
    if (!stored) throw new Failure('CHART_AGENT_TURN_NOT_FOUND')
    return stored
  }

  /** An answer without the picture would look as if the model had seen it. */
  private refusePictures(docs: Documents, { attachments = [] }: TurnRequest, modelId: string): void {
    if (attachments.length === 0) return
    if (!this.models.readsImages(modelId)) throw new Failure('CHART_AGENT_IMAGE_UNSUPPORTED')
    const { images } = this.operations
    if (!attachments.every(({ objectKey }) => images.isOwn(docs, objectKey))) {
      throw new Failure('CHART_AGENT_IMAGE_INVALID')
    }
    // Its question isn't stored with its pictures before the answer, and they must outlast it.
    for (const { objectKey } of attachments) docs.touch(IMAGE_KIND, objectKey)
  }

  private async readPictures(docs: Documents, { attachments = [] }: TurnRequest): Promise<Picture[]> {
    const { images } = this.operations
    const pictures = await Promise.all(attachments.map(({ objectKey }) => images.readOwn(docs, objectKey)))
    return pictures.map((picture) => {
      if (!picture) throw new Failure('CHART_AGENT_IMAGE_INVALID')
      return picture
    })
  }

  private refuseCrowd(owner: string, conversationId: string | undefined): void {
    const others = [...this.running.values()].map(({ live }) => live.ticket).filter((ticket) => ticket.owner === owner)
    if (others.some((ticket) => ticket.conversationId === conversationId)) {
      throw new Failure('CHART_AGENT_CONVERSATION_BUSY')
    }
    if (others.length >= MAX_RUNNING_TURNS) {
      throw new Failure('CHART_AGENT_TOO_MANY_ACTIVE_TURNS', { details: { limit: MAX_RUNNING_TURNS } })
    }
  }

  private begin(live: LiveTurn, { request, language, means }: Question, modelId: string): void {
    const { market, clock } = this.options
    const { documentsOf, now } = this.operations
    const createdAt = new Date(now()).toISOString()
    const docs = documentsOf(live.ticket.owner)
    const reading = {
      turnId: live.ticket.id,
      owner: live.ticket.owner,
      request: withPlainWords(request),
      language,
      markets: new MarketMoment(market, clock.now(), request.context?.replayCutoffMs),
      earlierTurns: () => this.readEarlierTurns(live.ticket, request.context?.replayCutoffMs),
      spokenOfIn: ({ id }: Turn) => this.store.find(live.ticket.owner, id)?.spokenOf,
      docs,
      pictures: () => this.readPictures(docs, request),
      sourceTurn: () =>
        this.readNamedTurn(live.ticket, request, request.sourceTurnId ?? request.directAction?.turnId)?.turn,
      draftTurn: () => this.readNamedTurn(live.ticket, request, draftTurnIdOf(request)),
      community: this.operations.community,
      hasModel: this.options.model !== undefined,
      nameOfUser: (userId: string) => this.nameOfUser(userId),
      backtests: this.backtests,
      screener: this.screener,
      retrievedAt: createdAt,
    }
    const running = { live, answering: new Answering(reading, means.tools, live), request, createdAt }
    this.running.set(live.ticket.id, running)
    live.emit({ type: 'accepted' })
    void this.answer(running, directAnswererOf(means, request) ?? means.answererOf(modelId))
  }

  private async answer(running: Running, answerer: Answerer): Promise<void> {
    const { live, answering } = running
    const timeLimit = setTimeout(() => this.timeOut(running), LONGEST_TURN_MS)
    // An answerer may go on after a stop, and its time must not run out on a turn that has ended.
    live.signal.addEventListener('abort', () => clearTimeout(timeLimit))
    try {
      await answerer(answering)
      // Storing the answer holds the thread for some milliseconds. Its text goes out before that.
      await answering.reading.turns.next()
      live.emit({ type: 'answer_ready' })
      this.complete(running)
    } catch (error) {
      // Whatever was still at work when the turn ended fails, and nobody waits for it.
      if (live.signal.aborted) return
      if (!(error instanceof Failure)) log.error('A question could not be answered', error)
      this.fail(running, toFailure(error))
    }
  }

  /** What was written by then stays, and does nothing, since the rest of it is missing. */
  private timeOut(running: Running): void {
    const { text, unknowns, proposals, reading } = running.answering
    if (!text.trim()) return this.fail(running, failureOf('timed_out'))
    unknowns.push(OUT_OF_TIME[reading.language])
    proposals.splice(0)
    try {
      this.complete(running)
    } catch (error) {
      log.error('An unfinished answer could not be stored', error)
      this.fail(running, toFailure(error))
    }
  }

  private readEarlierTurns({ owner, conversationId, id }: TurnTicket, cutoffMs = Infinity) {
    const { turnIds = [] } = this.store.conversations.find(owner, conversationId) ?? {}
    return turnIds.slice(-MAX_EARLIER_TURNS - 1).flatMap((other) => {
      const stored = other === id ? undefined : this.store.find(owner, other)
      if (stored?.state !== 'answered') return []
      const turn = this.store.readAnswer(owner, other)
      return isKnownAt(turn, cutoffMs) ? [{ turn, hasOthersWords: stored.hasOthersWords === true }] : []
    })
  }

  private readNamedTurn({ owner }: TurnTicket, { context }: TurnRequest, id = ''): EarlierTurn | undefined {
    const stored = this.store.find(owner, id)
    if (stored?.state !== 'answered') return undefined
    const turn = this.store.readAnswer(owner, id)
    return isKnownAt(turn, context?.replayCutoffMs)
      ? { turn, hasOthersWords: stored.hasOthersWords === true }
      : undefined
  }

  private nameOfUser(userId: string): string {
    const { name, username } = this.operations.users.get(userId)
    return name ?? username
  }

  private complete(running: Running, { isStopped = false } = {}): Turn {
    const { live, answering } = running
    const turn = composeTurn(live.ticket, running, { isStopped, endedMs: this.operations.now() })
    this.store.answer(live.ticket, turn, answering)
    this.operations.database.afterCommit(() => this.end(running, { type: 'completed', turn }))
    return turn
  }

  private fail(running: Running, failure: Failure): void {
    const { ticket } = running.live
    try {
      if (KEY_FREEING.includes(failure.code)) this.store.forget(ticket)
      else this.store.fail(ticket, failure.reason ?? failure.code.toLowerCase())
    } catch (error) {
      // The record goes on saying that the turn runs. Since it does not, it counts as failed all the same.
      log.error('A failed turn could not be stored', error)
    }
    this.end(running, toEvent(failure, running.answering.reading.language))
  }

  private end({ live }: Running, event: TurnEvent): void {
    const { id, owner } = live.ticket
    this.running.delete(id)
    this.ended.set(id, { live, atMs: this.operations.now() })
    live.end(event)
    const kept = [...this.ended.values()].map((ended) => ended.live.ticket).filter((ticket) => ticket.owner === owner)
    for (const ticket of kept.slice(0, -MAX_KEPT_TURNS)) this.ended.delete(ticket.id)
  }

  private dropOldFrames(): void {
    const untilMs = this.operations.now() - FRAMES_KEPT_MS
    for (const [id, { atMs }] of this.ended) if (atMs < untilMs) this.ended.delete(id)
  }
}

function draftTurnIdOf({ pineDraftTurnId, refineDraftId, pineFix }: TurnRequest): string | undefined {
  return pineDraftTurnId ?? refineDraftId ?? pineFix?.draftTurnId
}

/** During a replay, an answer that was given at a later moment would tell what comes. */
function isKnownAt({ context, createdAt }: Turn, cutoffMs = Infinity): boolean {
  return (context?.replayCutoffMs ?? Date.parse(createdAt)) <= cutoffMs
}

/** The first question, without markers of the text and its line breaks. Joiners stay: an emoji may consist of several. */
function titleOf({ question }: TurnRequest): string {
  const text = question.replaceAll(/(?:(?![\u200C\u200D])[\p{Cc}\p{Cf}\s*_`#[\]])+/gu, ' ').trim()
  return cutText(text, TITLE_LENGTH)
}

function failureOf(reason: string): Failure {
  return new Failure('CHART_AGENT_RETRY_NEW_KEY', { reason })
}

function toFailure(error: unknown): Failure {
  if (error instanceof Failure) return error
  return isDiskFull(error) ? new Failure('CHART_AGENT_UNAVAILABLE') : failureOf('internal_error')
}

function toEvent(failure: Failure, language: Language): TurnEvent {
  const { code, message, reason } = failure.describe(language)
  return { type: 'failed', error: { status: OPERATIONS_ERROR_STATUS[code], code, message, reason } }
}

function directAnswererOf({ direct }: Means, { mode, directAction }: TurnRequest): Answerer | undefined {
  return direct[directAction ? 'card' : mode]
}

/** What is read of a request. It is stored as it was typed. */
function withPlainWords(request: TurnRequest): TurnRequest {
  const mentions = request.mentions?.map((mention) => ({ ...mention, name: withPlainWidth(mention.name) }))
  return { ...request, question: plainQuestion(request.question), ...(mentions && { mentions }) }
}
