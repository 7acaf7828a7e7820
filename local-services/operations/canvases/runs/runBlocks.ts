/*
 * Runs the blocks of a canvas one after another and records in the run what each step took in, let
 * out or wrote. The stocks pass from block to block: a source brings them in, filters and sorts
 * narrow or order them, and prompts answer or choose. A failure ends the loop but is written into
 * the run instead of thrown. At the end `finish` adds the list of stocks and a headline. The run
 * object is changed in place throughout, so `save` can keep each state as it comes.
 */
import { Failure } from '#local-services/operations/api/failures.ts'
import { fillText, text, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { Asking } from '#local-services/operations/canvases/answers/Asking.ts'
import { plainTell, plainTextOf } from '#local-services/operations/canvases/answers/facts.ts'
import { listStocks } from '#local-services/operations/canvases/answers/listStocks.ts'
import { describedField } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { filterStocks } from '#local-services/operations/canvases/filter/filterStocks.ts'
import { groupOf, isSource, promptModeOf, promptNameOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { CanvasProblem, ReviewCanvasRun, ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { enterStocks, sortStocks } from './selectStocks.ts'

/**
 * `satisfies` checks each entry but keeps the exact keys, which `tellNothing` needs to choose a
 * text by name.
 */
const TEXTS = {
  leftOut: text(
    '另有 {count} 只不是 A 股，未纳入',
    '另有 {count} 檔不是 A 股，未納入',
    'Left out because they are no A-shares: {count}',
    'ほか{count}銘柄はA株ではないため除外',
    '다른 {count}개는 A주가 아니어서 제외',
  ),
  closed: text(
    '大盘没有满足条件「{condition}」，今天不选股',
    '大盤沒有符合條件「{condition}」，今天不選股',
    'The market does not meet "{condition}", so no stock was chosen',
    '市場が条件「{condition}」を満たさないため、銘柄は選ばれません',
    "시장이 '{condition}' 조건을 충족하지 않아 종목을 고르지 않았습니다",
  ),
  noHoldings: text(
    '账本里还没有持仓',
    '帳本裡還沒有持股',
    'Your ledger has no holdings yet',
    '台帳に保有銘柄がまだありません',
    '장부에 아직 보유 종목이 없습니다',
  ),
  allHidden: text(
    '账本里的持仓都已隐藏',
    '帳本裡的持股都已隱藏',
    'All holdings of your ledger are hidden',
    '台帳の保有銘柄はすべて非表示です',
    '장부의 보유 종목이 모두 숨겨져 있습니다',
  ),
  nothing: text(
    '没有股票符合条件',
    '沒有股票符合條件',
    'No stock meets the conditions',
    '条件に合う銘柄はありません',
    '조건에 맞는 종목이 없습니다',
  ),
  onlyForeign: text(
    '列表里没有 A 股',
    '清單裡沒有 A 股',
    'The list has no A-shares',
    'リストにA株がありません',
    '목록에 A주가 없습니다',
  ),
  emptyList: text(
    '列表里还没有股票',
    '清單裡還沒有股票',
    'The list has no stocks yet',
    'リストにまだ銘柄がありません',
    '목록에 아직 종목이 없습니다',
  ),
  found: text(
    '找到 {count} 只股票',
    '找到 {count} 檔股票',
    'Stocks found: {count}',
    '{count}銘柄が見つかりました',
    '{count}개 종목을 찾았습니다',
  ),
  failed: text(
    '这一步出错了，请重新运行',
    '這一步出錯了，請重新執行',
    'This step failed. Run the canvas again.',
    'このステップで失敗しました。もう一度実行してください。',
    '이 단계에서 실패했습니다. 다시 실행하세요.',
  ),
} satisfies Record<string, Texts>

/** Writes the answer to a prompt block, or chooses by it. It may throw a `Failure` that is meant for the user. */
export type AnswerPrompt = (
  block: CanvasBlock,
  asking: Asking,
) => Promise<{ answer: ReviewRunAnswer; kept: readonly number[] }>

interface Running {
  /**
   * Changed in place. Its `steps` must match its `blocks` by position.
   */
  run: ReviewCanvasRun
  /** What keeps a block from its work. Its step fails with that. */
  problems: readonly CanvasProblem[]
  answerPrompt: AnswerPrompt
  /** Keeps what the run has come to after each step. */
  save: () => void
}

const log = createLogger('Canvases')

export function newRun(
  blocks: CanvasBlock[],
  facts: Pick<ReviewCanvasRun, 'version' | 'date' | 'session' | 'startedAt' | 'disclaimer'>,
): ReviewCanvasRun {
  // One step per block, in the same order, since later code finds a step by the place of its
  // block.
  return {
    id: crypto.randomUUID(),
    status: 'running',
    ...facts,
    finishedAt: null,
    steps: blocks.map(({ uid }) => ({ uid, status: 'pending', in: null, out: null, note: null })),
    answers: [],
    list: null,
    blocks,
    layout: null,
    failure: null,
    headline: null,
  }
}

/** Takes the stocks from block to block, and writes into the run what each has done. It throws nothing, and ends no run. */
export async function runBlocks({ run, problems, answerPrompt, save }: Running, ground: Omit<Asking, 'entering'>) {
  const { language } = ground
  let entering: readonly number[] = []
  // The first reason or answer to set it stands, except that a closed gate and a failure replace
  // what was there.
  let headline: string | null = null
  for (const [place, block] of run.blocks.entries()) {
    const step = run.steps[place]!
    // Without stocks there is nothing to ask about. A source that found none is told as such.
    if (place > 0 && entering.length === 0) {
      // Has no effect if a closed gate has already told why there are no stocks.
      headline ??= tellNothing(run, ground)
      // Such a block is passed over before its problems are looked at, so a blank question behind
      // an empty list does not fail the run.
      Object.assign(step, { status: 'skipped', in: 0, out: 0 })
      continue
    }
    step.status = 'running'
    // A source takes nothing in, which null tells apart from 0.
    step.in = isSource(block) ? null : entering.length
    try {
      // Thrown inside the `try`, so that a known problem ends the step in the same way as an
      // unexpected one. The blocks before it have done their work by then.
      const problem = problems.find(({ uid }) => uid === block.uid)
      if (problem) throw new StepFailure(problem.text)
      // Compares counts, not stocks: if 12 holdings entered and a filter passes all 12, it is
      // still the whole ledger, but with 11 it is not. At the source itself `out` is still null,
      // so this is false.
      const isWholeLedger = isLedger(run.blocks[0]!) && entering.length === run.steps[0]!.out
      const asking = { ...ground, entering, isWholeLedger }
      if (isSource(block)) {
        const { stocks, leftOut } = enterStocks(block, ground)
        entering = stocks
        // `tellNothing` reads this note later to tell a list without A-shares from an empty one.
        if (leftOut > 0) step.note = fillText(TEXTS.leftOut[language], { count: leftOut })
      } else if (block.kind === 'filter') {
        const { passing, closedBy } = await filterStocks(block, asking)
        entering = passing
        if (closedBy) {
          const condition = describedField(closedBy.field.id, language)?.name ?? closedBy.field.id
          // The user's own label goes first, then the name in the catalogue, then the bare id. It
          // is assigned outright, since a closed gate explains the result better than an earlier
          // answer.
          headline = fillText(TEXTS.closed[language], { condition: closedBy.label ?? condition })
        }
      } else if (block.kind === 'sort') entering = await sortStocks(block, asking)
      else {
        const { answer, kept } = await answerPrompt(block, asking)
        // The answer is kept even if the prompt lets no stock through.
        run.answers.push(answer)
        entering = kept
        // Only a prompt that answers can give the headline. If it has none, this stays null and a
        // later one may fill it.
        headline ??= answer.mode === 'answer' && answer.headline ? plainTextOf(answer.headline) : null
      }
      // A question leaves the stocks as they are, and its step has written rather than counted.
      const hasCounted = block.kind !== 'prompt' || promptModeOf(block) === 'filter'
      step.out = hasCounted ? entering.length : null
      step.status = 'done'
    } catch (error) {
      // An aborted run is left as it stands: no failure is written, and `finish` is not reached.
      if (ground.signal.aborted) return
      const message = tellFailure(error, language)
      Object.assign(step, { status: 'failed', note: message })
      // Their `in` and `out` stay null, unlike those of steps skipped for want of stocks, which
      // have 0.
      for (const later of run.steps.slice(place + 1)) later.status = 'skipped'
      run.failure = { message }
      headline = message
      break
    }
    await ground.turns.next()
    save()
  }
  await ground.turns.next()
  // `entering` now holds what the last completed block let through. Its `status` and `finishedAt`
  // are left to the caller.
  await finish(run, { ...ground, entering }, headline)
}

async function finish(run: ReviewCanvasRun, asking: Asking, headline: string | null): Promise<void> {
  const { entering, language } = asking
  const questions = run.blocks.filter(({ kind }) => kind === 'prompt')
  // Needed when the stocks ran out before the first question. With a failure, or with any answer
  // already there, the user has something to read.
  if (entering.length === 0 && headline !== null && !run.failure && run.answers.length === 0 && questions[0]) {
    run.answers.push(explainNothing(questions, headline))
  }
  // Behind a filter or a sort that has failed, the stocks before it would pass for its result.
  const hasResult = run.steps.every(({ status }, place) => status !== 'failed' || run.blocks[place]!.kind === 'prompt')
  try {
    // A failed question takes nothing from the stocks, so they are still listed after it.
    if (entering.length > 0 && hasResult) run.list = await listStocks(run.blocks, asking)
  } catch (error) {
    log.error('The stocks of a run could not be listed', error)
    // An earlier failure is the cause that matters, so it is not replaced.
    run.failure ??= { message: TEXTS.failed[language] }
  }
  // If nothing has set a headline, the count of stocks serves, or the reason why there are none.
  run.headline =
    headline ??
    (entering.length > 0 ? fillText(TEXTS.found[language], { count: entering.length }) : tellNothing(run, asking))
}

/** A page without any answer would leave the user to guess. */
function explainNothing(questions: readonly CanvasBlock[], reason: string): ReviewRunAnswer {
  // One answer stands for all questions: it takes the `uid` and name of the first, and `covers`
  // names each of them.
  return {
    uid: questions[0]!.uid,
    title: promptNameOf(questions[0]!),
    by: 'platform',
    mode: 'answer',
    layout: null,
    headline: null,
    paragraphs: [plainTell(reason)],
    table: null,
    views: [],
    notes: [],
    picks: null,
    kept: null,
    removed: null,
    covers: questions.map(({ uid }) => uid),
  }
}

/** Ends a step with a reason that the user can read. */
export class StepFailure extends Error {}

function tellFailure(error: unknown, language: Language): string {
  // The first two kinds carry words meant for the user. Anything else goes to the log, and the
  // user gets a general text without its details.
  if (error instanceof StepFailure) return error.message
  if (error instanceof Failure) return error.describe(language).message
  log.error('A step of a canvas failed', error)
  return TEXTS.failed[language]
}

function tellNothing({ blocks, steps }: ReviewCanvasRun, { member, language }: Omit<Asking, 'entering'>): string {
  // The first step tells which case it is, so this needs at least one block.
  const [source, step] = [blocks[0]!, steps[0]!]
  // The source did find stocks, so a later block has dropped them all.
  if (step.out !== 0) return TEXTS.nothing[language]
  // Of the steps, a source gets a note when it leaves stocks out. With 3 foreign stocks and no
  // other, `out` is 0 and the note is set.
  if (step.note) return TEXTS.onlyForeign[language]
  // Hidden holdings are told apart from an empty ledger, so that the user does not look for
  // entries that are already there.
  return TEXTS[!isLedger(source) ? 'emptyList' : member.hiddenHoldings > 0 ? 'allHidden' : 'noHoldings'][language]
}

function isLedger(source: CanvasBlock): boolean {
  // The choice of holdings together with the watchlist does not count, as it has more in it than
  // the ledger.
  return source.kind === 'group' && groupOf(source) === 'hold'
}
