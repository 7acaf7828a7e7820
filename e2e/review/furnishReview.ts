/*
 * Fills an account with a ledger and two days of review, by sending to the service what a browser
 * would otherwise have to enter. Workflow, notes and holding review go through the same `write`,
 * which builds the address and the marks of a write from one path. Friday gets a workflow, three
 * notes and a decision on a holding, and Thursday just a note on the market. The dates are fixed,
 * so the stage's clock has to suit them.
 */
import { furnishLedger } from '#e2e/holdings/furnishLedger.ts'
import { changeBetween, namesOfChange } from '#packages/core/records/partialChange.ts'
import {
  EMPTY_REVIEW_WORKFLOW,
  normalizeReviewWorkflow,
  WORKFLOW_PLAN,
  type BattlePlanItem,
} from '#packages/core/review/records/ReviewWorkflow.ts'
import type { ReviewNotes } from '#packages/core/review/records/ReviewDay.ts'
import type { WatchItem } from '#packages/core/review/records/watchItems.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** The newest trading day, and the one before. */
const [FRIDAY, THURSDAY] = ['2026-03-06', '2026-03-05']

/**
 * The symbol serves as the name too, and its last two characters give the market: '600519.SH'
 * becomes 'SH'. `more` is spread last, so it can replace any of these fields as well as add to
 * them.
 */
export const watched = (
  symbol: string,
  stage: WatchItem['stage'],
  source: WatchItem['source'],
  more: Partial<WatchItem> = {},
) => {
  return { symbol, name: symbol, market: symbol.slice(-2), stage, source, addedAt: 1, ...more }
}
/** Some rose and some fell, one is at its limit, and some are held. */
const WATCHED = [
  watched('600869.SH', 'kept', 'dragon', { note: 'At its limit twice' }),
  watched('600519.SH', 'kept', 'watchlist', { price: 1990, changePercent: -1.2 }),
  watched('600547.SH', 'kept', 'sector', { sourceLabel: '汽车', carriedFromDate: THURSDAY }),
  watched('600554.SH', 'pool', 'opportunity'),
  watched('600561.SH', 'pool', 'news'),
  watched('600568.SH', 'pool', 'chart'),
  watched('600575.SH', 'pool', 'manual'),
  watched('600582.SH', 'dropped', 'manual'),
  watched('600589.SH', 'dropped', 'sector', { sourceLabel: '非银金融' }),
  watched('600596.SH', 'pool', 'manual'),
  watched('600603.SH', 'pool', 'manual', { status: 'removed' }),
  ...['600610.SH', '600624.SH', '600631.SH', '600638.SH'].map((symbol) => watched(symbol, 'pool', 'manual')),
]
/**
 * These are the three stocks with the stage 'kept' above, in the same order. Market and order are
 * added when the workflow is written.
 */
const PLANNED: Partial<BattlePlanItem>[] = [
  { symbol: '600869.SH', name: 'Yansong', stance: 'core', priceLevel: '24.1', condition: 'Opens above its limit' },
  { symbol: '600519.SH', name: 'Lanchuan', stance: 'probe', priceLevel: '1,990' },
  { symbol: '600547.SH', name: 'Yanhe', stance: 'avoid', condition: 'Falls on volume' },
]
const NOTES: Partial<ReviewNotes> = {
  market: 'Banks held the index.',
  sector: 'Software leads, and media follows.',
  conclusion: 'Wait for volume.',
}

/**
 * Taken from furnishLedger, so that one account fits both and a change there shows up here.
 */
type Account = Parameters<typeof furnishLedger>[0]

/** Writes a part of a day's review, which `path` names. */
function write({ call }: Account, path: string, body: object): Promise<unknown> {
  // The path is also the id of the write and of its series, so writes to different parts stay
  // apart. A second write to the same path would carry the same id and the same ts. These marks
  // come after the spread, and a body can't replace them.
  return call(`${OPERATIONS_ROUTES.review}/days/${path}`, { ...body, writeId: path, series: path, ts: 1 }, 'PUT')
}

/** Gives an account what it did on one day. */
export async function writeWorkflow(account: Account, date: string, fields: object): Promise<void> {
  // Normalizing turns the few fields given into a whole workflow. `changed` then holds the names
  // of what sets it apart from an empty one, so the service receives both the full state and what
  // was touched in it.
  const workflow = normalizeReviewWorkflow(fields)
  const changed = namesOfChange(changeBetween(EMPTY_REVIEW_WORKFLOW, workflow, WORKFLOW_PLAN))
  await write(account, `${date}/workflow`, { workflow, changed })
}

/** Gives an account a ledger, and half a review of Friday. */
export async function furnishReview(account: Account): Promise<void> {
  await furnishLedger(account)
  await writeWorkflow(account, FRIDAY, {
    marketBias: 'offense',
    positionPct: 60,
    sectorMarks: { '881102.TI': 'focus' },
    marketChecks: { breadth: true, riskSignal: true },
    watchItems: WATCHED,
    battlePlanItems: PLANNED.map((item, order) => ({ ...item, market: 'SH', order })),
    battleMemo: 'Two purchases at most.',
  })
  // Each note has a path of its own, such as '2026-03-06/notes/market', and is written after the
  // one before has been answered.
  for (const [key, content] of Object.entries(NOTES)) {
    await write(account, `${FRIDAY}/notes/${key}`, { content, madeFrom: '' })
  }
  await write(account, `${THURSDAY}/notes/market`, { content: 'A quiet day.', madeFrom: '' })
  const review = { id: 'r', conclusion: '', decision: 'reduce', thesisFeedback: null, createdAt: 1, updatedAt: 1 }
  // Just the decision is named as changed; the empty conclusion and the null feedback are there to
  // complete the record.
  await write(account, `${FRIDAY}/holding-reviews/h-motors`, { review, changed: ['decision'] })
}
