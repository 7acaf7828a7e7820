// A canvas service in the page itself, for tests of the screens. It counts by rules of thumb and answers at once.
import { onTestFinished } from 'vitest'
import { newBlock, type CanvasBlock, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import { resetOperands, type ConditionLeaf, type ConditionOp } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT, isGroup, leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { CatalogField, FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { HUNDRED_MILLIONS } from '#packages/core/numbers/magnitudes.ts'
import type {
  ConditionSample,
  ReviewCanvas,
  ReviewCanvasLibrary,
  ReviewCanvasRun,
  ReviewFact,
  ReviewRunAnswer,
  ReviewRunList,
} from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT } from '#packages/core/wire/reviewCanvases.ts'

/**
 * The base of all counts here. The tests expect it on screen as "5,204".
 */
const ALL_STOCKS = 5204
/**
 * The comparisons that a field offers unless it names its own, as those with yes or no, options or
 * a coming date do.
 */
const NUMERIC: ConditionOp[] = ['gt', 'gte', 'lt', 'lte', 'between', 'outside', 'crossUp', 'crossDown']

/**
 * Fills in a complete, ready, numeric field, so that an entry below names only what is different
 * about it. "more" is spread last and therefore wins over the defaults.
 */
function field(id: string, name: string, group: string, more: Partial<CatalogField> = {}): CatalogField {
  return {
    id,
    name,
    numberedName: '',
    initials: name.toLowerCase().slice(0, 2),
    aliases: [],
    group,
    subgroup: group,
    marketLevel: false,
    unit: '',
    ops: NUMERIC,
    states: [],
    options: [],
    rankable: true,
    sortable: true,
    adjusted: false,
    status: 'ready',
    note: '',
    unavailableReason: '',
    approx: '',
    params: [],
    maxN: null,
    timeframes: [],
    ...more,
  }
}

const PERIOD = { type: 'num', label: 'Period', default: 20, min: 1, max: 250 } as const
/**
 * The entries differ on purpose: with and without periods, with options, not sortable, still
 * pending, and about the whole market instead of one stock.
 */
const FIELDS = [
  field('turnover', 'Turnover rate', 'price', { unit: '%', aliases: ['activity'] }),
  field('close', 'Close', 'tech', { unit: 'CNY', adjusted: true, timeframes: ['1h', '1d', '1w', '1mo'] }),
  field('ma', 'MA', 'tech', { unit: 'CNY', params: [PERIOD], timeframes: ['1h', '1d', '1w', '1mo'] }),
  field('changeOver', 'Period change', 'price', { unit: '%', numberedName: '{n}-day change', params: [PERIOD] }),
  field('volume', 'Volume', 'price', { timeframes: ['1d', '1w'] }),
  field('limitUp', 'Limit-up today', 'limit', { ops: ['isTrue', 'isFalse'], rankable: false, sortable: false }),
  field('industry', 'Industry', 'board', {
    ops: ['in', 'notIn'],
    options: ['Semiconductors', 'Banks', 'Spirits'].map((label) => ({ value: label, label })),
    sortable: false,
  }),
  field('unlocks', 'Share unlock', 'board', { status: 'pending', ops: ['withinNext'] }),
  field('worth', 'Market value', 'price', { unit: HUNDRED_MILLIONS }),
  field('rising', 'Stocks rising', 'market', { marketLevel: true }),
]

/**
 * leafOf is declared further down but can be called here already, because function declarations
 * are hoisted.
 */
export const CATALOG: FieldCatalog = {
  groups: ['tech', 'price', 'limit', 'board'].map((id) => ({ id, name: id, subgroups: [{ id, name: id }] })),
  fields: FIELDS,
  quick: [
    { id: 'limitUp', label: 'Limit-up today', leaf: leafOf('q1', 'limitUp', 'isTrue') },
    { id: 'active', label: 'Turnover above 5%', leaf: leafOf('q2', 'turnover', 'gt', { value: 5 }) },
  ],
}

/**
 * A sector's value is its label in lower case, such as "spirits" for "Spirits". The options of "s"
 * are empty, so the names of sectors come from the list of sectors.
 */
export const LIBRARY: ReviewCanvasLibrary = {
  presets: [
    { id: 'my-holdings', name: 'My holdings' },
    { id: 'strong-leads', name: 'Strong leads' },
  ],
  limits: { blocks: 12, prompts: 4, promptRunes: 2000 },
  sectors: ['Semiconductors', 'Spirits', 'Banks'].map((label) => ({ value: label.toLowerCase(), label })),
  kinds: {
    group: { params: [{ key: 'g', options: [{ value: 'fav', label: 'Favourites' }] }] },
    market: { params: [] },
    sector: { params: [{ key: 's', options: [] }] },
    pick: { params: [] },
    filter: { params: [] },
    sort: {
      params: [
        {
          key: 'by',
          options: [
            { value: 'turnover', label: 'Turnover rate' },
            { value: 'volume', label: 'Volume' },
          ],
        },
      ],
    },
    prompt: {
      params: [],
      prompt: {
        maxLength: 2000,
        starters: [{ id: 'common', name: 'Common ground', text: 'What do they have in common?', mode: 'answer' }],
      },
    },
  },
  officialPrompts: ['What do they have in common?'],
  slowModels: [],
  modelInstead: null,
}

export function leafOf(id: string, fieldId: string, op: ConditionOp, more: Partial<ConditionLeaf> = {}): ConditionLeaf {
  // The operands are first reset to what the operator needs and then overridden by "more". In the
  // opposite order the reset could wipe a value that was passed, such as the 3 in "turnover gt 3".
  return { id, field: { id: fieldId, args: [] }, op, ...resetOperands(undefined, op), disabled: false, ...more }
}

/** "Whole market", a filter of two conditions, a sort and a question. */
export function sampleDraft(): CanvasDraft {
  const source = newBlock([], 'market')
  // The first condition compares with the number 3. The second compares the close with the MA of
  // 20, so its value is null and the other side is in rhs.
  const filter: CanvasBlock = {
    ...newBlock([], 'filter'),
    where: {
      ...EMPTY_ROOT,
      children: [
        leafOf('c1', 'turnover', 'gt', { value: 3 }),
        leafOf('c2', 'close', 'gt', {
          value: null,
          rhs: { mode: 'field', field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 },
        }),
      ],
    },
  }
  // Keeps 10, the same number that runOf assumes by default, so the steps of a run agree with the
  // sort.
  const sort = newBlock([], 'sort', { by: { token: 'turnover', order: 'desc' }, keep: 10 })
  const prompt = {
    ...newBlock([], 'prompt', { mode: 'answer', name: 'Common ground' }),
    prompt: 'What do they share, and what could end it?',
  }
  return { name: 'Evening leads', blocks: [source, filter, sort, prompt] }
}

/** Answers the page's calls about canvases until the test ends, and lets all others fail. */
export function openCanvasService(canvases: readonly CanvasDraft[] = [], stocksLeft = 10) {
  // Ids follow the position, so the first draft is c1. Tests rely on this to find a canvas.
  const stored = new Map(canvases.map((draft, index) => [`c${index + 1}`, canvasOf(`c${index + 1}`, draft)]))
  // The order of insertion matters: the list of runs is served in reverse, the last one added
  // first.
  const runs = new Map<string, ReviewCanvasRun>()
  const calls: string[] = []
  /** Which canvas a request has made. */
  const made = new Map<string, string>()
  let refusal: { status: number; code: string } | undefined
  let isAnswerLost = false
  // Kept both for passing on the calls that are not about canvases and for putting it back when
  // the test ends.
  const realFetch = window.fetch
  window.fetch = async (input, init) => {
    const { pathname } = new URL(input instanceof Request ? input.url : input, location.href)
    const method = init?.method ?? 'GET'
    if (!pathname.startsWith(REVIEW_CANVASES_ROOT)) return realFetch(input, init)
    const path = decodeURIComponent(pathname.slice(REVIEW_CANVASES_ROOT.length))
    // Noted before anything can refuse, delay or lose the call, so the log holds every attempt.
    // The list is "GET " with nothing behind the space.
    calls.push(`${method} ${path}`)
    const refuse = (status: number, code: string) =>
      Response.json({ success: false, error: { code, message: code } }, { status })
    if (refusal) return refuse(refusal.status, refusal.code)
    // A read that is sent right after a write may overtake it.
    if (method !== 'GET') await new Promise((resolve) => setTimeout(resolve, 50))
    // Needs digits after the "c", so "/catalog" is not taken for a canvas. An id that is no longer
    // stored gets a 404, which is what a repeated DELETE meets.
    const id = /^\/(c\d+)/.exec(path)?.[1]
    if (id && !stored.has(id)) return refuse(404, 'REVIEW_WORKFLOW_NOT_FOUND')
    // The work is done before the answer may be lost. A lost answer therefore leaves the change in
    // place, as when a connection breaks after the server has finished.
    const data = answer(method, path, typeof init?.body === 'string' ? JSON.parse(init.body) : undefined)
    if (isAnswerLost && method !== 'GET') {
      // Reset before the throw, so that just one write is hit and the repetition succeeds. The
      // TypeError is the kind of error with which fetch reports a failed connection.
      isAnswerLost = false
      throw new TypeError('Failed to fetch')
    }
    return Response.json({ success: true, data })
  }
  // onTestFinished works only while a test is running, so the service has to be opened inside a
  // test and not at the top of a file.
  onTestFinished(() => void (window.fetch = realFetch))

  // oxlint-disable-next-line typescript/no-explicit-any -- The bodies are those of the page's own client.
  function answer(method: string, path: string, body: any): unknown {
    // The fixed paths come before the general split below, which would read "/catalog:sample" as a
    // canvas with the id "catalog".
    if (path === '' && method === 'GET') return { items: [...stored.values()] }
    if (path === '/library') return LIBRARY
    if (path === '/catalog') return CATALOG
    if (path === '/catalog:sample') return sampleOf(body.blocks)
    if (path === '/catalog:compile') {
      const root = { ...EMPTY_ROOT, children: [leafOf('n1', 'turnover', 'gt', { value: 3 })] }
      return { root, unmatched: ['with good news'] }
    }
    if (path === '') {
      // A request id that was seen before gets the same canvas id again, so a repeated request
      // overwrites its canvas instead of adding one. With one canvas stored, a new request makes
      // c2.
      const id = made.get(body.requestId) ?? `c${stored.size + 1}`
      made.set(body.requestId, id)
      const draft = body.draft ?? { name: 'New canvas', blocks: [newBlock([], 'group'), newBlock([], 'prompt')] }
      stored.set(id, canvasOf(id, draft))
      return stored.get(id)
    }
    // Splits at slashes and colons alike: "/c1:run" gives the id c1 and the action "run", and
    // "/c1/runs/run1" gives the run id as well.
    const [, id = '', action = '', runId = ''] = path.split(/[/:]/)
    const canvas = stored.get(id)!
    // The run is finished at once, so the canvas notes all of its steps as done.
    if (action === 'run') {
      const run = runOf(canvas, stocksLeft)
      runs.set(run.id, run)
      stored.set(id, { ...canvas, lastRun: { ...run, stepsTotal: run.steps.length, stepsDone: run.steps.length } })
      return run
    }
    if (action === 'runs') return runId ? runs.get(runId) : [...runs.values()].toReversed()
    if (method === 'DELETE') return stored.delete(id)
    // The version goes up with each save. As it is part of a run's id, a run after an edit is a
    // new one, while a second run without an edit replaces the first.
    if (method === 'PUT') {
      stored.set(id, { ...canvas, name: body.name, blocks: body.blocks, version: canvas.version + 1 })
    }
    return stored.get(id)
  }
  // Stays in force for all later calls about canvases, unlike a lost answer, which happens once.
  const failWith = (status: number, code: string) => void (refusal = { status, code })
  /** The service does what the next request asks for, and the page never hears of it. */
  const loseAnswer = () => void (isAnswerLost = true)
  return { stored, runs, calls, failWith, loseAnswer }
}

function canvasOf(id: string, draft: CanvasDraft): ReviewCanvas {
  // The draft is spread first, so what the service assigns wins over anything of the same name in
  // the draft.
  return { ...draft, id, version: 1, problems: [], presetId: null, lastRun: null }
}

/** Each condition lets a third of the stocks through. */
function sampleOf(blocks: readonly CanvasBlock[]): ConditionSample {
  // Looks at the last block alone, which must exist and have conditions. Disabled ones and those
  // that are mere columns let all stocks through and are left out of the count.
  const leaves = leavesOf(blocks.at(-1)!.where).filter(({ disabled, role }) => !disabled && role !== 'column')
  // One condition leaves 5204 / 3 = 1735 stocks after rounding, two leave 5204 / 9 = 578.
  const left = (passed: number) => Math.round(ALL_STOCKS / 3 ** passed)
  // A running count is given only to conditions directly under the root. Those inside a group get
  // null, as they do not narrow the list one after another.
  return {
    in: ALL_STOCKS,
    out: left(leaves.length),
    conds: leaves.map(({ id }, index) => ({
      id,
      status: 'ok',
      alone: left(1),
      cumulative: blocks.at(-1)!.where!.children.some((child) => !isGroup(child) && child.id === id)
        ? left(index + 1)
        : null,
      missing: 7,
      note: '',
    })),
    distributions: leaves.map((leaf) => ({ field: leaf.field, p10: 0.4, p50: 1.6, p90: 6.8, unit: '%' })),
  }
}

function fact(text: string, more: Partial<ReviewFact> = {}): ReviewFact {
  // parseFloat reads the number at the start and ignores the rest: "2.3 times" becomes 2.3 and
  // "+6.00%" becomes 6. A text that does not begin with a number would give NaN.
  return { text, value: Number.parseFloat(text), source: 'Daily bars, 15 December', tone: null, ...more }
}

export function runOf({ blocks, version }: Pick<ReviewCanvas, 'blocks' | 'version'>, count = 10): ReviewCanvasRun {
  // What leaves each block of the sample: all stocks, 578 after its two conditions, as sampleOf
  // counts them, then what the sort keeps, which the question passes on. Each step takes in what
  // the one before let out, the first takes in null, and blocks after the fourth fall back to
  // count.
  const counts = [ALL_STOCKS, 578, count, count]
  return {
    id: `run${version}`,
    status: 'done',
    version,
    date: '2026-12-15',
    session: null,
    startedAt: '2026-12-15T19:41:00+08:00',
    finishedAt: '2026-12-15T19:42:00+08:00',
    headline: '4 of 10 make semiconductors',
    steps: blocks.map(({ uid }, index) => ({
      uid,
      status: 'done',
      in: index === 0 ? null : (counts[index - 1] ?? count),
      out: counts[index] ?? count,
      note: null,
    })),
    answers: blocks.filter(({ kind }) => kind === 'prompt').map(({ uid }) => answerOf(uid)),
    list: listOf(count),
    blocks,
    layout: null,
    failure: null,
    disclaimer: 'Past prices promise nothing about future ones.',
  }
}

/**
 * The placeholders {0} and {1} stand for the facts of the same index, so the first paragraph reads
 * "4 of 10 ... in the last 5 days".
 */
function answerOf(uid: string): ReviewRunAnswer {
  return {
    uid,
    title: 'Common ground',
    by: 'member',
    mode: 'answer',
    layout: null,
    headline: null,
    paragraphs: [
      {
        text: '{0} of 10 make semiconductors, and most of the gain came in the last {1}',
        facts: [fact('4'), fact('5 days')],
      },
      { text: 'What they share is volume: {0} its 5-day average.', facts: [fact('2.3 times')] },
    ],
    table: null,
    views: [],
    notes: ['The ledger has no holdings yet · Record holdings'],
    picks: null,
    kept: null,
    removed: null,
    covers: null,
  }
}

function listOf(count: number): ReviewRunList {
  // A cell has the same form as a paragraph: a placeholder and the one fact that fills it.
  const number = (text: string, tone: ReviewFact['tone'] = null) => ({ text: '{0}', facts: [fact(text, { tone })] })
  // The rows are computed from their index, so a test can work out any of them. The remainders
  // keep change between 1.00 and 10.00 and turnover between 1.84 and 9.84 however long the list
  // is. Only index 4 is held, so a list of fewer than five rows has no holding.
  return {
    items: Array.from({ length: count }, (_, index) => ({
      name: `${['Yize', 'Tangheng', 'Shaolin', 'Hanwan'][index % 4]} ${['Semiconductor', 'Machinery'][index % 2]}`,
      symbol: `${600_500 + index}.SH`,
      held: index === 4,
      cells: {
        close: number((86.24 - index / 10).toFixed(2)),
        change: number(`+${(10 - (index % 10)).toFixed(2)}%`, 'up'),
        turnover: number(`${(9.84 - (index % 9)).toFixed(2)}%`),
      },
    })),
    columns: [
      { key: 'close', label: 'Last', align: 'right' },
      { key: 'change', label: 'Change', align: 'right' },
      { key: 'turnover', label: 'Turnover rate', align: 'right' },
    ],
    listed: count,
    total: count,
  }
}
