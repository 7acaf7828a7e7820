// How long an account with the work of ten years holds up its page and the service, when something in it changes.
import type { Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import type { WorkProbe } from '#e2e/harness/workProbe.ts'
import { isTradeAskable } from '#features/review/asking/buildTradeAskRecord.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptContent } from '#packages/core/wire/scriptSync.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { longestStall } from '#tools/testing/longestStall.ts'

declare const work: WorkProbe

const GOAL = { goal: 100, unit: 'ms' }
/**
 * An odd number, so the median is one of the measured values: of five rounds, two slow ones cannot
 * move it beyond the third.
 */
const ROUNDS = 5
const INSTRUMENTS = 500
const LINES = 10_000
const SCRIPTS = 400
const SCRIPT_LENGTH = 20_000
const ENTRIES = 5000
const QUESTIONS = 10_000

const listOf = <Item>(length: number, itemAt: (index: number) => Item) => Array.from({ length }, (_, i) => itemAt(i))

/**
 * All four figures use this one product. The `finally` below closes it even when a measurement
 * throws.
 */
const product = await openBenchProduct({ probeFile: 'workProbe.ts' })
try {
  const page = await openFilledPage()
  reportFigure({ name: 'draws or moves a line among 10,000', value: await timeEdits(page, 'lines'), ...GOAL })
  reportFigure({ name: 'saves a script among 400, and syncs it', value: await timeEdits(page, 'scripts'), ...GOAL })
  reportFigure({ name: '"Ask AI" in a trade history of 5,000 entries', value: timeAskButtons(), ...GOAL })
  reportFigure({ name: 'training statistics of 10,000 questions', value: await timeStatistics(), ...GOAL })
} finally {
  await product.close()
}

/** The first instrument and all scripts have the names by which `workProbe.ts` finds them. */
function fillWorkspace(docs: Documents): void {
  const line = (id: string): DrawingRecord => ({
    id,
    type: 'trendLine',
    points: [1, 2].map((day) => ({ time: Date.now() - day * DAY_MS, price: 100.25 + day })),
    style: { color: '#2962ff', lineWidth: 2, lineStyle: 'solid', opacity: 1 },
    visible: true,
    locked: false,
    zIndex: 1,
    createdAt: Date.now(),
    updatedAt: Date.now(),
  })
  for (let i = 0; i < INSTRUMENTS; i++) {
    // 10,000 lines over 500 instruments make 20 for each. The instrument's number is part of the
    // id, so no two lines share one.
    const lines = listOf(LINES / INSTRUMENTS, (n) => line(`drawing_${i}_${n}`))
    // Number 0 goes under AAPL, the others under 600001.SH to 600499.SH.
    docs.put('drawings', i === 0 ? 'AAPL' : `${600_000 + i}.SH`, lines)
  }
  for (let i = 0; i < SCRIPTS; i++) {
    // The first line and the length both depend on `i`, so no two scripts are equal: number 0 has
    // 20,000 characters, number 399 has 20,399. `padEnd` cuts the last repetition to fit.
    const code = `// ${i}\n`.padEnd(SCRIPT_LENGTH + i, 'plot(ta.sma(close, 20))\n')
    const kinds = { kind: 'indicator', language: 'pine' } as const
    docs.put<ScriptContent>('script', `script-${i}`, { title: `W${i}`, description: '', code, ...kinds, tags: [] })
  }
}

async function openFilledPage(): Promise<Page> {
  // The documents are stored for the account before the browser context exists, so the page has to
  // fetch all of them itself.
  const storageState = await product.signIn(fillWorkspace)
  const page = await (await product.browser.newContext({ storageState })).newPage()
  await page.goto(product.origin)
  const all = { lines: LINES, scripts: SCRIPTS }
  // Measuring earlier would count the loading as a hold-up. The counts must match exactly, and
  // `'work' in window` keeps the check from throwing before the probe is there.
  await page.waitForFunction(async ({ lines, scripts }) => {
    if (!('work' in window && work.isReady())) return false
    return (await work.list('lines')).length === lines && (await work.list('scripts')).length === scripts
  }, all)
  // This result is thrown away, so what only the first edit of a line costs stays out of the
  // figures. Playwright sends the function's source to the page, so `holdUpOf` can use nothing of
  // this module and holds its own constant.
  await page.evaluate(holdUpOf, ['lines', 0, 1] as const)
  return page
}

async function timeEdits(page: Page, kind: 'lines' | 'scripts'): Promise<number> {
  const holdUps: number[] = []
  // The contents run from 2 to 6, because the unmeasured edit of a line has used 1. Every round
  // thus brings a content that the thing did not have before.
  for (let round = 2; round < 2 + ROUNDS; round++)
    holdUps.push(await page.evaluate(holdUpOf, [kind, 0, round] as const))
  return median(holdUps)
}

/** Runs in the page. Returns its longest task until an edit is stored and synced; 0 for tasks of less than 50 ms. */
async function holdUpOf([kind, serial, content]: readonly ['lines' | 'scripts', number, number]): Promise<number> {
  /** A script is sent two seconds after its change. */
  const SETTLED_MS = 5000
  // The longest task counts, not the sum: tasks of 60 and 80 ms give 80.
  let longestMs = 0
  const observer = new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) longestMs = Math.max(longestMs, duration)
  })
  observer.observe({ type: 'longtask' })
  // What the bench itself runs in the page is no task of the page's.
  await new Promise((resolve) => setTimeout(resolve))
  await work.edit(kind, serial, content)
  // Sending starts after two seconds, which leaves three for the answer and what the page does
  // with it. Five rounds therefore take at least 25 seconds for each kind.
  await new Promise((resolve) => setTimeout(resolve, SETTLED_MS))
  observer.disconnect()
  return longestMs
}

/** What the buttons of a whole history need to know, as the list opens. */
function timeAskButtons(): number {
  // Buying and selling 100 by turns brings the position back to zero after every second entry.
  const trades = listOf(ENTRIES, (i) => entry(`${i % 2 ? 'sell' : 'buy'} 100 @10`))
  const rounds = listOf(ROUNDS, () => {
    // A new array for each round, copied before the clock starts: nothing that is remembered by
    // the array's identity can help the next round. Every entry is then asked about with the whole
    // list, so a scan for each would take 25 million steps.
    const shown = [...trades]
    const startMs = performance.now()
    for (const trade of shown) isTradeAskable(trade, shown)
    return performance.now() - startMs
  })
  return median(rounds)
}

async function timeStatistics(): Promise<number> {
  const { services } = product
  const { id, token } = await services.register()
  // A newly registered account, so the questions do not mix with the work that the page has open.
  const docs = services.operations.documentsOf(id)
  const trade = { returnRate: 0.01, realizedR: 1, holdingBars: 9, size: 1, isBuiltUp: false }
  const path = { value: 1.01, low: 1, high: 1.02, drawdown: 0.01 }
  const question = { startedAt: 1, path, trades: listOf(5, () => trade) }
  // One transaction around 10,000 writes spares a commit for each. Question `i` ends about `i`
  // milliseconds ago, so the endings spread over some ten seconds.
  services.operations.database.transaction(() => {
    for (let i = 0; i < QUESTIONS; i++)
      docs.put('drillResult', `${i}`, { ...question, sessionId: `${i}`, questionNo: i, endedAt: Date.now() - i })
  })
  const looks: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // What counts is the longest stall while the request runs, not how long the answer takes.
    const look = () => services.call(`${OPERATIONS_ROUTES.drills}/me/stats`, { token })
    looks.push((await longestStall(look)).longestMs)
  }
  return median(looks)
}
