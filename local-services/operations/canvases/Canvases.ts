import { every, Turns } from '#local-services/http/turns.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { text, type Language } from '#local-services/operations/api/languages.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { StoredLedger } from '#local-services/operations/review/StoredLedger.ts'
import { BUILT_IN_MODEL_ID } from '#packages/core/agent/contract.ts'
import type {
  CanvasProblem,
  CompiledFilter,
  ReviewCanvasRun,
  ReviewRunStep,
} from '#packages/core/canvas/ReviewCanvas.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { dateKeyOfDay, dayOfDateKey, MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { promptAnswerer } from './answers/answerPrompts.ts'
import { chooseAuthor } from './answers/chooseAuthor.ts'
import { CanvasDay, completeDayAt } from './filter/CanvasDay.ts'
import type { Judging } from './filter/judgeLeaf.ts'
import { readMember } from './Member.ts'
import { newRun, runBlocks } from './runs/runBlocks.ts'
import { compileSentence } from './sentences/compileSentence.ts'
import { StoredCanvases, type StoredCanvas, type StoredSummary } from './StoredCanvases.ts'

const INTERRUPTED = text(
  '服务中途停止，请重新运行',
  '服務中途停止，請重新執行',
  'The service ended in the middle. Run the canvas again.',
  'サービスが途中で終了しました。もう一度実行してください。',
  '서비스가 도중에 종료되었습니다. 다시 실행하세요.',
)

const DISCLAIMER = text(
  '数据来自当天收盘后的行情、财报和你的账本，不构成投资建议。',
  '資料來自當天收盤後的行情、財報和你的帳本，不構成投資建議。',
  "From the day's closing data, company reports and your ledger. This is no investment advice.",
  '当日の終値データ、決算、自分の台帳に基づきます。投資助言ではありません。',
  '당일 종가 데이터, 실적, 내 장부를 바탕으로 합니다. 투자 조언이 아닙니다.',
)

const WITHOUT_MODEL = text(
  '语言模型没有给出结果，这是按字段名称识别的',
  '語言模型沒有給出結果，這是按欄位名稱辨識的',
  'The language model gave no result, so this was read by the names of the fields',
  '言語モデルの結果がないため、項目名から読み取りました',
  '언어 모델이 결과를 주지 않아 항목 이름으로 읽었습니다',
)

/** Within the time that the page waits. */
const LONGEST_COMPILATION_MS = 25 * SECOND_MS
const MAX_COMPILED = 200
/** The bars and indicators of a whole market take up to 100 MB. */
const DAY_KEPT_MS = 30 * MINUTE_MS

interface SentenceRequest {
  requestId: string
  sentence: string
  language: Language
}

interface RunRequest {
  owner: string
  canvasId: string
  requestId: string
  canvas: StoredCanvas
  problems: readonly CanvasProblem[]
  language: Language
}

interface RunningCanvas {
  owner: string
  canvasId: string
  run: ReviewCanvasRun
}

const log = createLogger('Canvases')

/**
 * Runs canvases. A run belongs to its user and not to a page: it goes on when the page closes. What it has come to is
 * stored after each step, so a run that the service took down with it can be told from one that is still at work.
 */
export class Canvases extends Owner {
  private readonly running = new Map<string, RunningCanvas>()
  private readonly ending = new AbortController()
  private readonly compiled = new LruMap<string, Promise<CompiledFilter>>(MAX_COMPILED)
  /** All canvases read the same day, until the next one is complete. */
  private day: CanvasDay | undefined
  private dayUsedMs = 0

  constructor(private readonly operations: Operations) {
    super()
    this.own(() => this.ending.abort())
    this.own(
      every(MINUTE_MS, () => {
        if (operations.now() - this.dayUsedMs > DAY_KEPT_MS) this.day = undefined
      }),
    )
  }

  get isWorking(): boolean {
    return this.running.size > 0
  }

  /** A complete day, the newest unless another is named, and the user's own stocks on it. */
  async openWorld(owner: string, turns: Turns, date?: string): Promise<Omit<Judging, 'entering'>> {
    const { documentsOf, now, market } = this.operations
    // Opening a new day takes some 50 ms, which shouldn't add up with what comes before and after.
    await turns.next()
    const day = this.completeDay(date === undefined ? undefined : dayOfDateKey(date))
    await turns.next()
    const docs = documentsOf(owner)
    const catalogue = market.catalogueAt(day.atMs)
    return {
      owner,
      day,
      member: await readMember(docs, new StoredLedger(docs, now), { catalogue, day: day.day, turns }),
    }
  }

  /** Turns a sentence into conditions. A repeated request gets the same ones. */
  compile(owner: string, { requestId, sentence, language }: SentenceRequest): Promise<CompiledFilter> {
    const key = `${owner} ${requestId} ${sentence}`
    let compiled = this.compiled.get(key)
    if (!compiled) {
      compiled = this.compileAnew(owner, sentence, language)
      this.compiled.set(key, compiled)
      compiled.catch(() => this.compiled.delete(key))
    }
    return compiled
  }

  /** Stores the run and begins it once that is on disk. A repeated request gets the run that it has started before. */
  start(request: RunRequest): ReviewCanvasRun {
    const { owner, canvasId, requestId, canvas, language } = request
    const stored = new StoredCanvases(this.operations.documentsOf(owner))
    const before = stored.runOfRequest(canvasId, requestId)
    if (before) return this.read(owner, canvasId, before, language)
    this.refuseRunning(owner, canvasId)
    const { day, session } = completeDayAt(this.operations.marketTime())
    const run = newRun(canvas.blocks, {
      version: canvas.version,
      date: dateKeyOfDay(day),
      session,
      startedAt: new Date(this.operations.now()).toISOString(),
      disclaimer: DISCLAIMER[language],
    })
    stored.addRun(canvasId, requestId, run)
    this.operations.database.afterCommit(() => void this.work(run, request))
    return run
  }

  read(owner: string, canvasId: string, runId: string, language: Language): ReviewCanvasRun {
    const live = this.running.get(runId)
    if (live?.owner === owner && live.canvasId === canvasId) return live.run
    const run = new StoredCanvases(this.operations.documentsOf(owner)).run(canvasId, runId)
    if (run.status !== 'running') return run
    const message = INTERRUPTED[language]
    // Only finished steps are stored, so the first of the others is the one that was at work.
    const reached = run.steps.findIndex(({ status }) => status === 'running' || status === 'pending')
    const steps = run.steps.map((step, place): ReviewRunStep => {
      if (reached < 0 || place < reached) return step
      return place === reached ? { ...step, status: 'failed', note: message } : { ...step, status: 'skipped' }
    })
    return { ...run, steps, status: 'failed', failure: { message }, headline: message }
  }

  /** The JSON text of a run that has ended, which is passed on unread since it may be long. */
  readEnded(owner: string, canvasId: string, runId: string): Buffer | undefined {
    const stored = new StoredCanvases(this.operations.documentsOf(owner))
    const summary = stored.runsOf(canvasId).find(({ id }) => id === runId)
    return summary && summary.status !== 'running' ? stored.runText(canvasId, runId) : undefined
  }

  /** Newest first. */
  listRuns(owner: string, canvasId: string, language: Language): StoredSummary[] {
    const stored = new StoredCanvases(this.operations.documentsOf(owner))
    return stored.runsOf(canvasId).map((summary) => {
      const isGone = summary.status === 'running' && !this.isRunning(summary.id)
      return isGone ? { ...summary, status: 'failed', headline: INTERRUPTED[language] } : summary
    })
  }

  isRunning(runId: string): boolean {
    return this.running.has(runId)
  }

  refuseRunning(owner: string, canvasId: string): void {
    for (const { owner: own, canvasId: id, run } of this.running.values()) {
      if (own === owner && id === canvasId) {
        throw new Failure('REVIEW_WORKFLOW_RUN_IN_PROGRESS', { details: { runId: run.id } })
      }
    }
  }

  private async work(run: ReviewCanvasRun, { owner, canvasId, canvas, problems, language }: RunRequest): Promise<void> {
    const { database, documentsOf, now } = this.operations
    const stored = new StoredCanvases(documentsOf(owner))
    const save = () => database.transaction(() => stored.saveRun(canvasId, run))
    this.running.set(run.id, { owner, canvasId, run })
    try {
      const { signal } = this.ending
      const turns = new Turns(owner, signal)
      const world = await this.openWorld(owner, turns, run.date)
      const ground = { ...world, date: run.date, language, turns, signal }
      const author = await chooseAuthor(this.operations.agent, documentsOf(owner), language)
      const answerPrompt = promptAnswerer(canvas.blocks, author)
      await runBlocks({ run, problems, answerPrompt, save }, ground)
      if (signal.aborted) return
      await turns.next()
      // All in one step: whoever sees that the run is over may begin the next.
      run.layout = run.answers.some(({ layout }) => layout !== null) ? 'composed' : null
      run.finishedAt = new Date(now()).toISOString()
      run.status = run.failure ? 'failed' : 'done'
      save()
    } catch (error) {
      // Its record goes on saying that it runs. Since it doesn't, it counts as failed.
      if (!this.ending.signal.aborted) log.error('A canvas could not be run', error)
    } finally {
      this.running.delete(run.id)
    }
  }

  /** By the language model that the user has chosen, else by the names of the fields. */
  private async compileAnew(owner: string, sentence: string, language: Language): Promise<CompiledFilter> {
    const { agent, documentsOf } = this.operations
    const docs = documentsOf(owner)
    const modelId = agent.models.choose(docs, undefined)
    if (modelId === BUILT_IN_MODEL_ID || agent.consent.isMissing(docs)) return compileSentence(sentence, language)
    try {
      const { compileByModel } = await import('./sentences/compileByModel.ts')
      const signal = AbortSignal.any([this.ending.signal, AbortSignal.timeout(LONGEST_COMPILATION_MS)])
      const compiled = await compileByModel(agent, { modelId, sentence, signal })
      if (compiled) return compiled
    } catch (error) {
      if (this.ending.signal.aborted) throw error
      log.warn('The language model has read no sentence', error)
    }
    return { ...compileSentence(sentence, language), note: WITHOUT_MODEL[language] }
  }

  private completeDay(day = completeDayAt(this.operations.marketTime()).day): CanvasDay {
    this.dayUsedMs = this.operations.now()
    if (this.day?.day !== day) this.day = new CanvasDay(this.operations.market, day)
    return this.day
  }
}
