// Sends the largest valid request of each route, and some odd ones, and prints how long each kept the event loop from
// everybody else. A new route adds its row. The client shares the process, so it prepares first and parses nothing.
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { request, type IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { CHART_AGENT_ROOT, DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { MAX_ALERT_CONDITIONS } from '#packages/core/alerts/Alert.ts'
import { ALERT_TIMEFRAMES } from '#packages/core/alerts/alertIndicators.ts'
import { buildDefaultMountedIndicators } from '#packages/core/analysis/resonance.ts'
import { CANVAS_LIMITS, newBlock, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  CONDITION_LIMITS,
  CONDITION_TIMEFRAMES,
  OPERAND_LIMITS,
  type ConditionLeaf,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import type { ReviewCanvas, ReviewCanvasRun, ReviewRunSummary } from '#packages/core/canvas/ReviewCanvas.ts'
import { DAY_MS, dateKeyOfDay, dayOfDate } from '#packages/core/markets/zones/days.ts'
import type { SignedInUser } from '#packages/core/wire/accounts.ts'
import { MAX_ALERTS_OF_ACCOUNT, MAX_WEBHOOK_SECRET_LENGTH, type CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { MAX_PATTERN_LOOKBACK, MAX_RESONANCE_ITEMS, MAX_RESONANCE_TIMEFRAMES } from '#packages/core/wire/analyses.ts'
import { BAR_INTERVALS, MAX_BARS_PER_PAGE } from '#packages/core/wire/bars.ts'
import { MAX_CATALOG_PAGE_ROWS, MAX_LOOKUPS_PER_REQUEST, MAX_SEARCH_GROUPS } from '#packages/core/wire/catalogue.ts'
import { REVIEW_CANVASES_ROOT } from '#packages/core/wire/reviewCanvases.ts'
import { COMMUNITY_LIMITS, COMMUNITY_ROOT, type CommunityScript } from '#packages/core/wire/community.ts'
import { MAX_SHOT_BYTES } from '#packages/core/wire/holdingDays.ts'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import { MAX_DAILY_CLOSES } from '#packages/core/wire/marketBoards.ts'
import { MAX_QUESTION_DAYS, type DrillSessionView } from '#packages/core/wire/drills.ts'
import { MAX_IMAGE_BYTES, OPERATIONS_ROUTES as OPERATIONS } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_QUOTES_PER_REQUEST } from '#packages/core/wire/quotes.ts'
import { MAX_SCRIPT_LENGTH, MAX_SCRIPTS_OF_ACCOUNT } from '#packages/core/wire/scriptSync.ts'
import { MAX_NOTE_OF_DAY_LENGTH, MAX_TRADES_OF_HOLDING } from '#packages/core/wire/review.ts'
import { MAX_KEYS_PER_UPLOAD } from '#packages/core/wire/storeSync.ts'
import { MAX_WATCHLIST_ENTRIES } from '#packages/core/wire/watchlist.ts'
import { PineLexer } from '#pine/syntax/PineLexer.ts'
import { reportFigure } from '#tools/testing/compareSpeed.ts'
import { longestStall } from '#tools/testing/longestStall.ts'
import { beijing, COIN, SHARE } from './data/dataService.testing.ts'
import type { Body } from './http/readRequest.ts'
import { TICK_MS } from './market/prices/DayPath.ts'
import { SimulatedMarket } from './market/SimulatedMarket.ts'
import { chartOf, question } from './operations/agent/agent.testing.ts'
import { TOPICS } from '#local-services/operations/agent/answerer/topics.ts'
import { readModelSettings } from './operations/agent/model/server/ModelSettings.ts'
import {
  modelEvent,
  TestModelServer,
  type RawReply,
  type ScriptedReply,
} from './operations/agent/modelServer.testing.ts'
import { ruleOf } from './operations/alerts/alerts.testing.ts'
import { condition } from './operations/canvases/library/presets.ts'
import { commentsKindOf } from './operations/community/CommunityVisit.ts'
import { addCrowd, addResult } from './operations/drills/official/crowd.testing.ts'
import { fillSyncedKeys } from './operations/workspace/workspace.testing.ts'
import { TICKET_KIND } from './operations/support/ticketRoutes.ts'
import { IMAGE_KIND } from './operations/uploads/Images.ts'
import type { Settings } from './readSettings.ts'
import { TestServices } from './services.testing.ts'

/**
 * Base64 text. `timeReviewRoutes` decodes it and puts random bytes behind it, so the upload begins
 * with a whole picture.
 */
const SMALLEST_PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * What `time`, `fetchWhole` and `send` take beside a path. Left out altogether, it means a GET
 * with the main account's token and an expected 200.
 */
interface Sending {
  /** A buffer is sent as it is, anything else as JSON. */
  body?: unknown
  /**
   * When absent, a body makes it POST and no body makes it GET. A PUT, a DELETE or a POST without
   * a body must name it.
   */
  method?: string
  /**
   * Laid over the default `Authorization`, so a row that gives its own acts for another account
   * than the one `start` registered.
   */
  headers?: Record<string, string>
  /** 200 unless given. The bench fails on any other, so that a row cannot measure a refusal by mistake. */
  status?: number
}

/**
 * The goal of every figure that `timeStall` reports. The first quote, the latest tick and the heap
 * have goals of their own, as they measure something else.
 */
const STALL_GOAL_MS = 100
/**
 * `start` sets the markets' clock to this, and rows derive names and ranges from it, such as the
 * path of the hot file. The dates written out in the data and holdings rows are literals, so a
 * change here has to be matched there.
 */
const START_MS = beijing('12-22 10:40:07')
const MIB = 2 ** 20
const ACCOUNTS_WITH_COMMENTS = 5

/**
 * `itemAt` gets the index and nothing else, so `String` can be passed as it is: `listOf(3,
 * String)` gives '0', '1', '2'. It runs once for each place, so an object literal in it yields
 * separate objects.
 */
const listOf = <Item>(length: number, itemAt: (index: number) => Item) => Array.from({ length }, (_, i) => itemAt(i))
/**
 * Taken from a market of its own, because asking the one that `start` hands to the services would
 * make it work out its catalogue before the first row is timed.
 */
const instrumentIds = new SimulatedMarket().catalogueAt(START_MS).instruments.map(({ instrumentId }) => instrumentId)

/**
 * 1 September to 30 November 2026 is 30 + 31 + 30 = 91 days, all of them before the day at which
 * the clock starts.
 */
const quarterOf = (dataset: string) => `${DATA.reference}/${dataset}?start_date=20260901&end_date=20261130`
const barsOf = (id: string, interval: string) =>
  `${DATA.bars}?instrument_id=${id}&interval=${interval}&limit=${MAX_BARS_PER_PAGE}`
/**
 * A group holds 49 mentions of the filter and one empty filter, so 50 in all. The 49 are one
 * object in memory, but JSON writes it out each time, so the body grows with the filter's length.
 */
const searchOf = (filter: object) => ({
  limit: MAX_CATALOG_PAGE_ROWS,
  groups: listOf(MAX_SEARCH_GROUPS, (i) => ({ key: `${i}`, filters: [...listOf(49, () => filter), {}] })),
})
/** What a pattern might look for again from every place at which it stands. */
const REPEATED = [
  ' ',
  '\n',
  '1',
  '1 ',
  '1,',
  '2025',
  'a',
  'ﷺ',
  '股票有哪',
  '再表示',
  '换手率大于',
  '对比今天',
  '涨到1800叫我',
]
/**
 * Pairs of a label and a text, 2 starts times 13 repeated pieces, 26 in all. The count of repeats
 * is rounded down, so a text stays within `length`: for 20 and the nine-character start, '2025'
 * fits floor(11 / 4) = 2 times, which gives 9 + 8 = 17 characters.
 */
const longTexts = (length: number) =>
  ['找', '涨幅大于3%的股票'].flatMap((start) =>
    REPEATED.map((text) => {
      // `JSON.stringify` shows a line break as \n and makes blanks visible in the printed name.
      // `timeCanvasRoutes` also sends the label as `requestId`, so labels must stay distinct.
      const what = `${JSON.stringify(text)} behind "${start}"`
      return [what, start + text.repeat(Math.floor((length - start.length) / text.length))] as const
    }),
  )
/**
 * The envelope around the records of an error report. The records go in unchecked, which lets one
 * row pass an array where another passes objects.
 */
const reportOf = (records: unknown[]) => ({ records, environment: 'bench', release: '1', platform: 'web' })

/**
 * `start` replaces both variables, and `send` reads them at the moment of a request, so after a
 * new start the helpers reach the new services without being told.
 */
let services: TestServices
let token: string

// The functions below are hoisted, but the constants above are not, so every constant they use has
// to stand before this first call. The rows run one after another and build on what earlier ones
// left in the database and on the clock.
await start()
await timeWatchlist()
// The watchlist has made this market work out quotes. Fresh services with a fresh market let the
// next rows again measure a first subscribe.
await services!.close()
await start()
await timeSubscriptions()
await timeDataRoutes()
await timeOperationsRoutes()
await timeWorkspaceRoutes()
await timeCommunityRoutes()
await timeTicksUnderLoad()
await timeAlertRoutes()
await timeAgentRoutes()
await timeDrillRoutes()
await timeReviewRoutes()
await timeCanvasRoutes()
// Exists only when Node runs with `--expose-gc`; without it this call throws. Collecting first
// leaves in `heapUsed` what is still held rather than garbage of the rows before.
globalThis.gc!()
/**
 * `heapUsed` leaves out the memory behind buffers and typed arrays, so that goes into the figure's
 * name and does not count towards the goal.
 */
const { heapUsed, arrayBuffers } = process.memoryUsage()
const name = `the heap after all of them (and ${Math.round(arrayBuffers / MIB)} MB in typed arrays)`
reportFigure({ name, value: heapUsed / MIB, goal: 150, unit: 'MB' })
// These two skip 40 and 31 days, after which the token from `start` can no longer be counted on. A
// row that sends it belongs above them.
await timeTrainingHub()
await timeOldPictures()
await services!.close()
// Starts and closes services of its own with a model configured, so the shared ones have to be
// closed before.
await timeModelAnswers()

/** On a market that has worked nothing out yet. */
async function start(settings: Partial<Settings> = {}): Promise<void> {
  services = await TestServices.open(settings, new SimulatedMarket())
  // Speed 0 lets the markets' time stand until a row sets it. `timeTicksUnderLoad` needs that, as
  // it waits for one exact server time.
  services.clock.set({ startMs: START_MS, speed: 0 })
  // The main account. `send` adds this token to a request unless the row gives another.
  token = (await services.register()).token
}

/**
 * Measures the wait until a quote arrives, not a stall, so it reports its figure itself instead of
 * going through `timeStall`.
 */
async function timeWatchlist(): Promise<void> {
  const stream = await openStream()
  // The array is evaluated in order: the time is taken, then the listener is attached, and both
  // happen before the subscribe goes out, so a quick first quote cannot be missed.
  const [startMs, firstQuote] = [performance.now(), stream.until('quote.upsert')]
  // Left unawaited here, because it also waits for the status frame and the whole answer, which
  // would add to the time of the first quote.
  const subscribed = stream.subscribe({ instrumentIds: instrumentIds.slice(0, 500), channels: ['quote'] })
  await firstQuote
  reportFigure({ name: 'the first quote of 500 rows', value: performance.now() - startMs, goal: 1000, unit: 'ms' })
  await subscribed
}

/**
 * The order of the rows matters: the first two meet a market that has worked nothing out for their
 * channels, and the later ones send odd intervals over the same connection.
 */
async function timeSubscriptions(): Promise<void> {
  const stream = await openStream()
  const all = { instrumentIds, channels: ['bar', 'quote'] }
  await timeStall(`a first subscribe of all ${instrumentIds.length} instruments in every interval`, () =>
    stream.subscribe({ ...all, intervals: BAR_INTERVALS }),
  )
  await timeStall('a first subscribe of all of them to trades, books and order flow', () =>
    stream.subscribe({ instrumentIds, channels: ['trade', 'depth', 'orderflow'] }),
  )
  const { connectionId } = stream
  // One huge string and 10,000 short ones, '0' to '9999', try both ways in which a list can be
  // large.
  const odd = { 'one interval of 900 kB': ['x'.repeat(900_000)], '10,000 unknown intervals': listOf(10_000, String) }
  for (const [what, intervals] of Object.entries(odd)) {
    // Sent with `time` and not with `stream.subscribe`, which expects a 200 and then waits for a
    // status frame that a refused subscription need not bring.
    await time(`a subscribe with ${what}`, DATA.subscribe, { body: { connectionId, ...all, intervals }, status: 400 })
  }
  // 32 names of 32 characters, such as '7' followed by 31 times 'x'. `stream.subscribe` expects a
  // 200, so unlike the two bodies above this one has to stay within what the service accepts.
  const unknown = listOf(32, (i) => `${i}`.padEnd(32, 'x'))
  await timeStall('a subscribe with the most unknown intervals', () => stream.subscribe({ ...all, intervals: unknown }))
  stream.close()
}

async function timeDataRoutes(): Promise<void> {
  // Lower-casing "İ" in JavaScript gives two code units, so 190 of them become 380. This length
  // has to be refused with 400, while the 64 of the next row have to be accepted.
  await time('a search of 2,500 filters of 190 "İ"', DATA.search, {
    body: searchOf({ assetClass: 'İ'.repeat(190) }),
    status: 400,
  })
  await time('the largest search', DATA.search, { body: searchOf({ assetClass: 'İ'.repeat(64) }) })
  await time('the most lookups', DATA.resolve, { body: { lookups: listOf(MAX_LOOKUPS_PER_REQUEST, (i) => `x${i}`) } })
  await time('a page of the catalogue', `${DATA.instruments}?limit=${MAX_CATALOG_PAGE_ROWS}`)
  await time('the most quotes', DATA.quotes, { body: { instrumentIds: instrumentIds.slice(-MAX_QUOTES_PER_REQUEST) } })
  await time('all quotes of the mainland', `${DATA.marketQuotes}?market=CN`)
  for (const interval of ['1m', '4h', '12h', '1d', '1y']) {
    await time(`the largest page of a share's ${interval} bars`, barsOf(SHARE, interval))
  }
  await time("the largest page of a coin's 12h bars", barsOf(COIN, '12h'))
  await time('the patterns of the longest lookback', DATA.patterns, {
    body: { instrumentId: COIN, timeframe: '4h', lookback: MAX_PATTERN_LOOKBACK },
  })
  // Takes intervals from the end of the list and switches on each default indicator, whatever its
  // own setting, so that none is left out of the vote.
  await time('the largest vote', DATA.resonance, {
    body: {
      items: instrumentIds.slice(0, MAX_RESONANCE_ITEMS).map((id) => ({ symbol: id, instrumentId: id })),
      timeframes: BAR_INTERVALS.slice(-MAX_RESONANCE_TIMEFRAMES),
      mountedIndicators: buildDefaultMountedIndicators().map((mounted) => ({ ...mounted, enabled: true })),
    },
  })
  await time('the manifest of the static files', DATA.staticManifest)
  // The name holds the market's seed and the clock's time. `start` also builds its market without
  // arguments, so a new one here stands for it, and the clock still shows `START_MS` because no
  // row so far has moved it.
  await time('a hot file', `/v5/k/static/hot/${SHARE}/${new SimulatedMarket().seed}-${START_MS}.json`)
  // Has to answer 404, so the row times how the service finds out that there is nothing to send.
  await time('a cold file that does not exist', `/v5/k/static/cold/${SHARE}/0.json`, { status: 404 })
  for (const dataset of ['screener', 'daily_basic', 'stk_auction', 'limit_list_d', 'daily']) {
    await time(`a quarter of ${dataset}`, quarterOf(dataset))
  }
  const wholeMarket =
    'moneyflow moneyflow_mkt_dc market_daily daily_info moneyflow_hsgt hsgt_top10 top_list margin_detail block_trade'
  for (const dataset of wholeMarket.split(' ')) await time(`a quarter of ${dataset}`, quarterOf(dataset))
  for (const dataset of ['news', 'anns_d'])
    await time(`a year of ${dataset}`, `${DATA.reference}/${dataset}?start_date=20251201&end_date=20261221&limit=500`)
  // Steps of 7 from 600519 give 600519.SH, 600526.SH and so on up to 600652.SH, joined by commas.
  const codes = listOf(20, (i) => `${600519 + 7 * i}.SH`).join()
  const wholeLives =
    'stk_factor cyq_perf cyq_chips income balancesheet cashflow fina_indicator forecast express dividend share_float ' +
    'top10_holders top10_floatholders stk_holdertrade stk_holdernumber'
  for (const dataset of wholeLives.split(' '))
    await time(`${dataset} of 20 shares`, `${DATA.reference}/${dataset}?ts_code=${codes}`)
  // The same query goes to all seven datasets below, whichever of its parameters a dataset reads.
  const sections = 'valuation,ratings,company,panorama,drivers,concepts,events'
  for (const dataset of 'symbol_info earning_status statistics earnings dividend_payout revenue security_intelligence'.split(
    ' ',
  ))
    await time(
      `infoway_${dataset}`,
      `${DATA.reference}/infoway_${dataset}?symbol=AAPL&period_type=fq&periods=40&sections=${sections}`,
    )
  // The last entry brings a query of its own, which works because the name is put at the very end
  // of the path.
  for (const dataset of 'board_momentum fut_holding fut_wsr fut_weekly_detail index_daily?ts_code=NHCI.NH'.split(' '))
    await time(dataset, `${DATA.reference}/${dataset}`)
  await time('the overview of the mainland', `${DATA.marketOverview}?market=CN`)
  await time('the ranking of its shares', `${DATA.marketRank}?market=CN&key=stocks`)
  await time('the members of a board', `${DATA.plateMembers}?plate=881101.TI`)
  await time('500 daily closes', DATA.dailyCloses, {
    body: { tradeDate: '2026-12-21', instrumentIds: instrumentIds.slice(0, MAX_DAILY_CLOSES) },
  })
  await time('the branches of a year', `${DATA.dragonBoard}?kind=branch&range=366`)
  await time("a branch's year", `${DATA.dragonHistory}?type=branch&id=branch-1&range=366`)
  await time('all listings', `${DATA.reference}/stock_basic`)
  // 1 January 2100 to 31 December 2129, 30 whole years with both ends counted and far from any day
  // that other rows ask for.
  await time('30 years of trade_cal', `${DATA.reference}/trade_cal?start_date=21000101&end_date=21291231`)
  await time(
    '30 years of US days',
    `${DATA.reference}/infoway_trading_days?market=US&beginDay=21000101&endDay=21291231`,
  )
  // Each record costs three bytes with its comma, so the body has 3 × 340,000 + 1 = 1,020,001
  // bytes, just below 1 MiB (1,048,576), and parses into far more objects than its size suggests.
  await time('1 MiB of empty records', DATA.resolve, { body: listOf(340_000, () => ({})), status: 400 })
}

async function timeOperationsRoutes(): Promise<void> {
  const manyKeys = Object.fromEntries(listOf(49_000, (i) => [i.toString(36).padStart(4, 'k'), 0]))
  await time('an analytics event of 49,000 keys', OPERATIONS.analytics, { body: manyKeys })
  // 500 stacks of 10,400 characters are 5,200,000 bytes, which with some 13 bytes around each
  // stays below 5 MiB (5,242,880).
  await time('an error report of 5 MiB', OPERATIONS.errorReport, {
    body: reportOf(listOf(500, () => ({ stack: 'x'.repeat(10_400) }))),
  })
  // A single record that is itself an array of 1,700,000 empty objects, about 5.1 million bytes.
  // It has to be refused, yet all of it is valid JSON.
  await time('an error report of 5 MiB of empty records', OPERATIONS.errorReport, {
    body: reportOf([listOf(1_700_000, () => ({}))]),
    status: 400,
  })
  await time('a sign-in', OPERATIONS.login, { body: { account: 'nobody', password: 'x'.repeat(1024) }, status: 401 })

  const form = new FormData()
  // The first six bytes get the signature of a GIF and the rest stays zero, so the file has the
  // full size allowed and still starts like an image.
  form.set('file', new Blob([Buffer.alloc(MAX_IMAGE_BYTES).fill('GIF89a', 0, 6)]), 'large.gif')
  // A `Response` encodes the form as multipart. Its Content-Type names the boundary that separates
  // the parts, so header and bytes must come from the same object; with another boundary the body
  // could not be split.
  const upload = new Response(form)
  const headers = { 'Content-Type': upload.headers.get('Content-Type')! }
  await time('an image of 5 MiB', OPERATIONS.uploadImage, { body: Buffer.from(await upload.arrayBuffer()), headers })

  // An account of its own, so that 30 MB of events and 10,000 tickets do not weigh on later rows,
  // which use the main account.
  const { id, token: readerToken } = await services.register()
  services.operations.database.transaction(() => {
    // 1,000 payloads of 30,000 characters. The final event alone has the type 'last', which is how
    // the reader below knows that it has caught up.
    for (let i = 1; i <= 1000; i++) services.publish(id, i < 1000 ? 'notification' : 'last', 'x'.repeat(30_000))
  })
  // An event stream does not end by itself, so the row reads until the quoted type of the final
  // event shows up and then drops the connection. `fetchWhole` would wait for an end that does not
  // come.
  await timeStall('an events stream that starts 30 MB behind', async () => {
    const reply = await send(`${OPERATIONS.events}?after=1`, { headers: { Authorization: `Bearer ${readerToken}` } })
    await textSeen(reply.setEncoding('utf8'), '"last"')
    reply.destroy()
  })
  const docs = services.operations.documentsOf(id)
  // One transaction for all tickets spares the bench 10,000 separate commits. They are written to
  // the database directly, as the row measures reading them.
  services.operations.database.transaction(() => {
    for (let i = 0; i < 10_000; i++) docs.put('ticket', `${i}`, { status: 'open', content: 'x'.repeat(2000) })
  })
  await time('a page of 10,000 tickets', OPERATIONS.tickets, { headers: { Authorization: `Bearer ${readerToken}` } })
}

/**
 * Sets the clock forward tick by tick while ten long requests run, and measures how late the
 * stream tells of each tick. Other rows look at one request alone; this one shows what many do to
 * somebody who watches prices.
 */
async function timeTicksUnderLoad(): Promise<void> {
  const stream = await openStream()
  await stream.subscribe({ instrumentIds: [COIN], channels: ['bar', 'quote'], intervals: ['1m'] })
  const paths = [...['screener', 'daily_basic', 'stk_auction'].map(quarterOf), barsOf(SHARE, '12h')]
  let isLoaded = true
  // Eight requests go round the four paths, so each is asked twice, and two searches join them.
  // They are started here without waiting, and `finally` ends the loop below even if one fails.
  const load = Promise.all([
    ...listOf(8, (i) => fetchWhole(paths[i % paths.length]!)),
    ...listOf(2, () => fetchWhole(DATA.search, { body: searchOf({ exchange: 'none' }) })),
  ]).finally(() => (isLoaded = false))
  let latestMs = 0
  // The flag is read before each tick, so a tick that has begun is still waited for after the load
  // has ended.
  for (let tick = 1; isLoaded; tick++) {
    const startMs = performance.now()
    // Computed from the start and not from the clock, so tick 3 is `START_MS + 3 * TICK_MS`
    // however long the ticks before took.
    services.clock.set({ startMs: START_MS + tick * TICK_MS })
    // The listener is attached in the same turn in which the clock was set. Data from the socket
    // arrives in a later turn, so the frame cannot slip through between the two lines.
    await stream.until(`"serverTime":${services.clock.now()}`)
    latestMs = Math.max(latestMs, performance.now() - startMs)
  }
  // Passes on the failure of any of the ten requests before a figure is printed.
  await load
  reportFigure({ name: 'the latest tick during ten long requests at once', value: latestMs, goal: 200, unit: 'ms' })
  stream.close()
}

async function timeCommunityRoutes(): Promise<void> {
  const line = 'plot(ta.sma(close, 2) + 1)\n'
  // `repeat` drops the fraction, so the code ends with a whole line and stays within the limit:
  // with a limit of 100, 100 / 27 is 3.7, which gives 3 lines and 81 characters.
  const body = { title: 'Long', code: line.repeat(MAX_SCRIPT_LENGTH / line.length) }
  await time('publishing the longest script', `${COMMUNITY_ROOT}/my/scripts`, { body })

  // `time` throws answers away, so the script's id has to be fetched. The account has published
  // this one script, so it is the first of the list.
  const [script] = await services.call<CommunityScript[]>(`${COMMUNITY_ROOT}/my/scripts`, { token })
  const path = `${COMMUNITY_ROOT}/scripts/${script!.id}`
  const comment = { body: { content: '评'.repeat(COMMUNITY_LIMITS.commentLength) } }
  const { database, community } = services.operations
  const { id: userId } = await services.register()
  // Written straight into the store for one other user, as so many requests would take long. The
  // main account has written no comment yet when it posts the next one.
  database.transaction(() => {
    for (let i = 0; i < ACCOUNTS_WITH_COMMENTS * COMMUNITY_LIMITS.commentsOfAccount; i++) {
      const stored = { id: `${i}`, userId, ...comment.body, likedBy: [] }
      community.docs.put(commentsKindOf(script!.id), stored.id, stored)
    }
  })
  await time("a script's last comment", `${path}/comments`, comment)
  await time('the longest script with the most comments', path)
}

/** An upload of several MiB may take twice as long as parsing it, which the last figure shows. */
async function timeWorkspaceRoutes(): Promise<void> {
  const lineOf = (id: number) => ({
    id: `line-${id}`,
    type: 'trendLine',
    points: listOf(2, (time) => ({ time, price: id })),
  })
  // Every document gets 20 lines of its own, so 500 documents hold 10,000 lines.
  const drawingsMap = Object.fromEntries(listOf(MAX_KEYS_PER_UPLOAD, (key) => [`S${key}`, listOf(20, lineOf)]))
  await time('a first upload of 500 drawing documents', OPERATIONS.drawings, { body: { drawingsMap } })
  await time('a read of them all', OPERATIONS.drawings)
  const items = listOf(MAX_WATCHLIST_ENTRIES, (order) => ({ symbol: `S${order}`, order }))
  await time('the order of a full watchlist', OPERATIONS.watchlist, { method: 'PUT', body: { items } })
  // A line takes about 100 bytes as JSON, so 40,000 of them come to about 4 million bytes.
  const body = { stores: { 'drawing-templates': { data: listOf(40_000, lineOf) } } }
  await time('a push of 4 MiB', OPERATIONS.sync, { body })
  // The stored data now equals what is sent, so this row times a push that changes nothing.
  await time('the same push again', OPERATIONS.sync, { body })
  const text = JSON.stringify(body)
  // The text is made outside the timed part. The figure is the cost of `JSON.parse` alone in this
  // process, to hold against the two pushes above.
  await timeStall('parsing that push', async () => JSON.parse(text))

  // `start` keeps only the token, so the account's id is asked for. With it the rows below write
  // documents directly, including ones that no row here uploads.
  const docs = services.operations.documentsOf((await services.call<SignedInUser>(OPERATIONS.me, { token })).id)
  docs.put('store', 'drawing-templates', [{ token: '' }, ...listOf(1_000_000, () => ({}))])
  await time('an export of a million records, one of which seems to hold a secret', OPERATIONS.dataExport, {
    method: 'POST',
  })
  fillSyncedKeys(docs)
  await time('a read of every synced key, each with 4 MiB of empty records', OPERATIONS.sync)
  await time('an export of all that', OPERATIONS.dataExport, { method: 'POST' })
  for (const id of listOf(MAX_SCRIPTS_OF_ACCOUNT, String))
    docs.put('script', id, {
      title: 'x',
      description: '',
      code: 'x'.repeat(MAX_SCRIPT_LENGTH),
      kind: 'indicator',
      language: 'pine',
      tags: [],
    })
  // The bench sends no scripts of its own, so all that are stored have to come back in the answer.
  await time('a sync that brings 500 scripts of the greatest length', OPERATIONS.scriptsSync, { body: { scripts: [] } })
}

/** An upload is answered after the first check of its rules, so these figures hold the evaluator's stalls too. */
async function timeAlertRoutes(): Promise<void> {
  const upload = (what: string, alerts: unknown[], deletedClientIds: string[] = []) =>
    time(what, OPERATIONS.alertsSync, { body: { alerts, deletedClientIds } })
  // Fills an account to its limit with rules whose client ids are the prefix and the index. The
  // same prefix therefore changes existing rules; another one adds rules and needs the old ids
  // among the deleted ones to stay within the limit.
  const fullAccount = (
    prefix: string,
    type: string,
    params: (index: number) => Body,
    more?: (index: number) => object,
  ) => listOf(MAX_ALERTS_OF_ACCOUNT, (i) => ruleOf(prefix + i, type, params(i), more?.(i)))
  const idsOf = (rules: { clientId: string }[]) => rules.map(({ clientId }) => clientId)

  // A price above 1 or 2 is reached at once. Both uploads use the ids hit0, hit1 and so on, so the
  // second changes the rules of the first, and each brings 500 hits: the 1,000 notices of the next
  // rows.
  const hitting = (price: number, ruleVersion: number) =>
    fullAccount(
      'hit',
      'price_above',
      () => ({ price, operator: 'greater_than' }),
      () => ({ ruleVersion }),
    )
  await upload('500 new alerts that hit at once', hitting(1, 1))
  await upload('500 changed alerts that hit again', hitting(2, 1))
  await time('the newest 500 hits', OPERATIONS.alertEvents)
  await time('a page of 1,000 notices', `${OPERATIONS.notifications}?pageSize=100`)
  // Marking comes before deleting, because the next request deletes the notices that have been
  // read.
  await time('marking 1,000 notices read', `${OPERATIONS.notifications}/read-all`, { method: 'POST' })
  await time('deleting 1,000 notices', `${OPERATIONS.notifications}/read`, { method: 'DELETE' })

  const symbols = ['BTC/USDT', '600519.SH', '000001.SZ', 'EUR/USD']
  // Four neighbouring rules share their timeframes and differ in symbol, and each rule has a
  // period of its own, so no two can share an indicator. Rule 5 has symbol 5 % 4 = 1, the period
  // 495, and floor(5 / 4) = 1 moves its first condition to the last timeframe but one.
  const onBars = fullAccount(
    'bars',
    'indicator',
    (i) => ({
      conditions: listOf(MAX_ALERT_CONDITIONS, (nth) => ({
        type: 'indicator',
        timeframe: ALERT_TIMEFRAMES.at(-1 - ((Math.floor(i / symbols.length) + nth) % ALERT_TIMEFRAMES.length)),
        indicatorType: 'CCI',
        indicatorParams: { period: 500 - i },
        value: 1e6,
      })),
    }),
    (i) => ({ symbol: symbols[i % symbols.length] }),
  )
  // Takes the client id of the first rule, so `idsOf(onBars)` still covers it when the rules are
  // deleted further down.
  const onPrice = ruleOf('bars0', 'price_above', { price: 1e9 })
  // `with` returns a copy and leaves `onBars` as it is. The old rules are deleted in the same
  // request, so the account goes from one full set to another.
  await upload('500 alerts of five indicators in place of 500 others', onBars.with(0, onPrice), idsOf(hitting(1, 1)))
  // The clock jumps seven days in one step, and `settle` returns a promise that the row waits for,
  // so the catching up falls into the timed part.
  await timeStall('those alerts catching up on a week', () => {
    services.clock.set({ startMs: services.clock.now() + 7 * DAY_MS })
    return services.operations.alerts.evaluator.settle()
  })

  // The rules are switched off, so these rows are about storing and sending long scripts rather
  // than evaluating them.
  const scriptOf = (clientId: string, letter: string, ruleVersion = 1) =>
    ruleOf(clientId, 'script', { scriptCode: letter.repeat(MAX_SCRIPT_LENGTH) }, { enabled: false, ruleVersion })
  await upload(
    '3 MB of strategy alerts',
    listOf(15, (i) => scriptOf(`script${i}`, 'x')),
    idsOf(onBars),
  )
  // The letters take turns, z for version 1, y for version 2 and so on, so no edit repeats the
  // text before it. The first replaces the 'x' of the upload above.
  const edits = listOf(20, (i) => scriptOf('script0', i % 2 ? 'y' : 'z', i + 1))
  await upload('15 versions of one of them', edits.slice(0, 15))
  await upload('5 more versions', edits.slice(15))
  await time('all alerts with 1,000 deleted ones', `${OPERATIONS.alerts}?deleted=1`)
  // The rows below count on this being script0. Its edits carried the versions 1 to 20, so
  // restoring names 21 and the change of channels 22; another edit in between would shift these
  // numbers.
  const path = `${OPERATIONS.alerts}/${(await services.call<CloudAlertRule[]>(OPERATIONS.alerts, { token }))[0]!.id}`
  await time('the versions of that alert', `${path}/snapshots`)
  await time('restoring one', `${path}/snapshots/2/activate`, { body: { ruleVersion: 21 } })
  await time('a change of its channels', path, { method: 'PATCH', body: { ruleVersion: 22, notifyPush: true } })
  await time('a webhook secret', OPERATIONS.alertSecrets, { body: { secret: 'x'.repeat(MAX_WEBHOOK_SECRET_LENGTH) } })
}

async function timeAgentRoutes(): Promise<void> {
  // Has to stand before `load`, or it would no longer be the first look.
  await time('the first look at what the agent can do', `${CHART_AGENT_ROOT}/capabilities`)
  // Awaited outside any timed part, so that the first question does not carry the cost of loading.
  await services.operations.agent.load()
  const visible = { interval: '1m', visibleFromMs: 1, visibleToMs: START_MS }
  const context = chartOf(services, 'BTC/USDT', visible)
  const asked = question({ context, question: '问'.repeat(4000) })
  // The question's 4,000 characters take three bytes each in UTF-8, 12,000 in all. That leaves
  // about 1,000 of the 13,000 bytes set aside for the other fields, and the drawings fill the rest
  // of the allowed body.
  const body = { ...asked, userDrawings: 'x'.repeat(DEFAULT_INPUT_LIMITS.maxRequestBytes - 13_000) }
  await time('the largest question, about all minutes of a coin', `${CHART_AGENT_ROOT}/turns/stream`, { body })

  for (const [what, text] of longTexts(DEFAULT_INPUT_LIMITS.maxQuestionChars)) {
    const body = question({ context, question: text })
    await time(`the longest question of ${what}`, `${CHART_AGENT_ROOT}/turns/stream`, { body })
  }
  for (const [what, text] of longTexts(MAX_SCRIPT_LENGTH)) {
    // Runs the lexer here instead of sending a request. The open call in front makes it read the
    // repeated text as arguments, and `void` drops the tokens.
    await timeStall(`the longest script of ${what}`, async () => void new PineLexer(`f(a AND b, ${text}`).tokenize())
  }

  // The last 300 days of a share, so that each topic's own example question has data to be
  // answered from.
  const shareContext = chartOf(services, '600519.SH', { visibleFromMs: START_MS - 300 * DAY_MS, visibleToMs: START_MS })
  for (const { example } of TOPICS) {
    const topical = question({ context: shareContext, question: example.en })
    await time(`"${example.en}"`, `${CHART_AGENT_ROOT}/turns/stream`, { body: topical })
  }

  const fields = [
    'price',
    'pctChg',
    'volumeRatio',
    'turnoverRate',
    'fromHigh',
    'macdDif',
    'rsi',
    'kdjK',
    'atrPct',
    'ma250',
  ]
  // Ten fields, each ranked within its industry, so that every condition needs a comparison among
  // shares and none can be decided from one share alone.
  const where = { all: fields.map((field) => ({ field, pctRank: { within: 'industry', value: 1 } })) }
  await time('a search of the whole mainland by ten conditions', `${CHART_AGENT_ROOT}/screen:run`, { body: { where } })

  const { id, token: ownerToken } = await services.register()
  const { store } = services.operations.agent
  // 300,000 characters of three bytes each are 900,000 bytes an answer, or 27 MB of text for the
  // 30 turns.
  const text = '答'.repeat(300_000)
  const conversationId = 'long'
  for (const turnId of listOf(30, String)) {
    const ticket = { id: turnId, owner: id, conversationId, requestHash: '', origin: { title: 'x' } }
    // Every turn is admitted and then answered under the same ticket, straight in the store and
    // without asking the agent.
    store.admit(ticket)
    const turn = sampleTurn(undefined, { answer: { interpretation: text, facts: [], unknowns: [] } })
    store.answer(ticket, turn, { hasOthersWords: false })
  }
  const headers = { Authorization: `Bearer ${ownerToken}` }
  await time('a conversation of 30 MB', `${CHART_AGENT_ROOT}/conversations/${conversationId}`, { headers })
}

/** The model writes figures only, so that the service has a source to find for each. */
async function timeModelAnswers(): Promise<void> {
  // Opened before the services, whose settings need its address.
  const model = await TestModelServer.open()
  // Replaces `services` and `token`. The services before were closed by the main sequence, so only
  // these have to be closed at the end.
  await start({ model: readModelSettings({ KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'small' }) })
  await services.operations.agent.load()
  const context = chartOf(services, 'BTC/USDT')
  // Writes the event stream by hand to control its pace. The figures run from 1000.25 to 3999.25
  // without a repeat, and 3,000 pieces at five every 5 ms take about three seconds.
  const writeFigures: RawReply = (response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    let count = 0
    const timer = setInterval(() => {
      // Five every 5 ms are a thousand a second.
      response.write(listOf(5, () => modelEvent({ content: `${1000 + count++}.25 ` })).join(''))
      if (count < 3000) return
      clearInterval(timer)
      response.end('data: [DONE]\n\n')
    }, 5)
  }
  const reading: ScriptedReply = {
    calls: [
      ['read_report', {}],
      ['calculate_summary', {}],
      ['read_timeframes', {}],
    ],
  }
  // Three replies that call the tools are queued ahead of the figures, one for each of the three
  // questions asked at once.
  model.follow(reading, reading, reading, writeFigures)
  await timeStall('three answers of a language model at once, each of 1,000 pieces a second', () =>
    Promise.all(listOf(3, () => fetchWhole(`${CHART_AGENT_ROOT}/turns/stream`, { body: question({ context }) }))),
  )
  // Uses the same model server and chart, so it has to run before both are closed.
  await timeDrafts(model, context)
  model.close()
  await services.close()
}

/** Each answer gives a script of some 300 lines, which is checked first. A model writes no longer one. */
async function timeDrafts(model: TestModelServer, context: ReturnType<typeof chartOf>): Promise<void> {
  // Each line has its own name and length, from `a0 = ta.sma(close, 2)` to `a299 = ta.sma(close,
  // 301)`, so no average can stand in for another.
  const averages = listOf(300, (i) => `a${i} = ta.sma(close, ${i + 2}) // ${i + 2} bars`)
  // With the two lines at the top and the plot at the end the script has 303 lines.
  const code = ['//@version=5', 'indicator("Long")', ...averages, 'plot(a0)'].join('\n')
  const drafts = listOf<ScriptedReply>(20, () => ({ calls: [['write_pine_script', { code }]] }))
  model.follow(...drafts, { text: 'Here it is.' })
  // One account may ask three questions at a time.
  const askers = await Promise.all(listOf(7, () => services.register()))
  // 20 questions go round 7 accounts: six of them ask three and the last asks two, which keeps
  // every account within its limit.
  const asked = listOf(20, (i) => ({
    body: question({ context }),
    headers: { Authorization: `Bearer ${askers[i % 7]!.token}` },
  }))
  await timeStall('twenty scripts of a language model that are checked at once', () =>
    Promise.all(asked.map((sending) => fetchWhole(`${CHART_AGENT_ROOT}/turns/stream`, sending))),
  )
}

async function timeDrillRoutes(): Promise<void> {
  const sessions = `${OPERATIONS.drills}/sessions`
  const body = { questionDays: MAX_QUESTION_DAYS }
  await time('dealing the longest question', sessions, { body })
  // `time` discards the answer to the dealing, so the session is fetched again for its id and the
  // place at which it starts.
  const { id, startIndex } = await services.call<DrillSessionView>(`${sessions}/active`, { token })
  const path = `${sessions}/${id}`
  // Indexes count from 0, so a start at index 500 means 501 known bars. The count of 10,000 is
  // meant to reach past the end of the question in a single step.
  const step = { commands: [], knownBars: startIndex + 1, expectedRound: 1, advance: { count: 10_000 } }
  await time('a step through all of it', `${path}/step`, { body: step })
  await time('its days and the two years before', `${path}/view-bars?timeframe=1d`)
  await time('the end of it', `${path}/finish`, { body: { reason: 'manual' } })
  await time('its review', path)
}

/** Moves the time, so it comes last. */
async function timeTrainingHub(): Promise<void> {
  const { database, documentsOf, drills } = services.operations
  await time('dealing the questions of a day', `${OPERATIONS.drills}/official/today`)
  // 200 players, four times as many as the board in the row below shows.
  const players = addCrowd(services, 200)
  const day = drills.calendar.today
  const path = { value: 1.01, low: 1, high: 1.02, drawdown: 0.01 }
  const trade = { returnRate: 0.01, realizedR: 1, holdingBars: 9, size: 1, isBuiltUp: false }
  const result = { questionNo: 1, startedAt: 1, path, trades: listOf(5, () => trade) }
  const { challengeId } = drills.official.questionsOf(day)[0]!
  // Writes 200 × 300 = 60,000 results in one transaction. Each player also starts an official
  // session that nobody finishes, which is what the last row has to close.
  database.transaction(() => {
    for (const [index, userId] of players.entries()) {
      const docs = documentsOf(userId)
      listOf(300, (i) => docs.put('drillResult', `${i}`, { ...result, sessionId: `${i}`, endedAt: i * DAY_MS }))
      drills.sessions.startOfficial({ userId, docs }, challengeId)
      // Returns from 0 to 0.199 in steps of 0.001, so no two players share a place.
      addResult(services, day, userId, { equityReturn: index / 1000 })
    }
  })
  await time('a board whose 50 players have 300 questions each', `${OPERATIONS.drills}/boards/month`)
  // Every week and every month ends within it.
  services.skipTime(40 * DAY_MS)
  await timeStall('closing what 200 players have left open for 40 days', () => drills.closings.settle())
}

/** Every start of the services looks through them. Moves the time. */
async function timeOldPictures(): Promise<void> {
  const { database, documentsOf, agent } = services.operations
  const { id: owner } = await services.register()
  // The last six characters of the UUID give way to the index, so picture 42 ends in 000042 and
  // the name keeps its usual length.
  const nameOf = (i: number) => `image-${crypto.randomUUID().slice(0, -6)}${String(i).padStart(6, '0')}.png`
  const names = listOf(3900, nameOf)
  // The pictures fall into three groups: the first 1,000 are named by a ticket and a question, the
  // next 2,000 by a question alone, and the last 900 by neither.
  database.transaction(() => {
    const docs = documentsOf(owner)
    for (const name of names) docs.put(IMAGE_KIND, name, { use: 'image', type: 'image/png', bytes: 1 })
    for (const [i, name] of names.slice(0, 1000).entries()) {
      docs.put(TICKET_KIND, `${i}`, { objectKeys: [name], content: 'x'.repeat(4000) })
    }
    const turn = { conversationId: 'c', requestHash: '', state: 'answered' }
    for (const [i, name] of names.slice(0, 3000).entries()) docs.put('agentTurn', `${i}`, { ...turn, pictures: [name] })
  })
  // Comes after the documents are written, so that all of them have aged by 31 days when `erase`
  // looks at them.
  services.skipTime(31 * DAY_MS)
  await timeStall('looking through 3,900 old pictures, 3,000 questions and 1,000 tickets', () => agent.expiry.erase())
}

async function timeReviewRoutes(): Promise<void> {
  const day = `${OPERATIONS.review}/days/2026-12-22`
  // The dates go round 2,000 days from the start of 2020, so trade 2000 has the date of trade 0
  // again and all lie before the day that the rows below ask for.
  const trades = listOf(MAX_TRADES_OF_HOLDING, (i) => {
    const date = dateKeyOfDay(dayOfDate(2020, 1, 1) + (i % 2000))
    return { id: `t-${i}`, kind: 'trade', side: 'buy', date, time: '09:30', price: 10.01, quantity: 100, fees: 5.13 }
  })
  const named = { symbol: '600519.SH', name: 'Share', market: 'SH', status: 'active', createdAt: 1, updatedAt: 1 }
  let writes = 0
  // One counter gives each write its own id, series and time: the first has w1, s1 and 1. The body
  // is spread last, so a given `changed` replaces the empty one.
  const write = (body: object) => ({ writeId: `w${++writes}`, series: `s${writes}`, ts: writes, changed: [], ...body })
  // Takes the next number when it is called, so it must be called anew for each request; sending
  // the same result twice would repeat a write id.
  const save = (id: string, count: number, changed: string[] = []) => ({
    method: 'PUT',
    body: write({ holding: { ...named, id, trades: trades.slice(0, count) }, changed }),
  })
  await time('a holding of the most trades', `${OPERATIONS.review}/holdings/large`, save('large', trades.length))
  // Names every trade by its path, such as `trades/t-0`, so this write claims to change all of
  // them although the trades are the same.
  const changed = trades.map(({ id }) => `trades/${id}`)
  await time('a change of all of them', `${OPERATIONS.review}/holdings/large`, save('large', trades.length, changed))
  for (let i = 0; i < 300; i++) {
    // Preparation that is not timed. 300 holdings of up to 33 trades give the next row a day to
    // gather from many holdings.
    await fetchWhole(`${OPERATIONS.review}/holdings/h${i}`, { method: 'PUT', body: encode(save(`h${i}`, 33).body) })
  }
  await time('a day with 300 further holdings', day)
  await time('the versions of the largest', `${OPERATIONS.review}/holdings/large/versions`)
  const review = (id: string) => {
    const records = { thesisFeedback: { text: 'x'.repeat(16_000) }, thesisValidity: 'x'.repeat(16_000) }
    return { method: 'PUT', body: write({ review: { id, conclusion: '', ...records, createdAt: 1, updatedAt: 1 } }) }
  }
  // 31 texts go in first, so that the timed one is the 32nd.
  for (let i = 0; i < 31; i++) await fetchWhole(`${day}/holding-reviews/h${i}`, review(`h${i}`))
  await time('the last review that a day has room for', `${day}/holding-reviews/large`, review('large'))
  // The line has five characters with its break, so a fifth of the limit as count fills the note
  // exactly.
  const text = 'line\n'.repeat(MAX_NOTE_OF_DAY_LENGTH / 5)
  const note = { method: 'PUT', body: write({ content: text, madeFrom: '' }) }
  await time('the longest note', `${day}/notes/plan`, note)
  // 'word' is as long as 'line', so this note also has the greatest length, yet not one of its
  // lines equals a line of the stored note.
  const other = { method: 'PUT', body: write({ content: text.replaceAll('line', 'word'), madeFrom: '' }) }
  await time('the same of another device', `${day}/notes/plan`, other)
  const empty = { method: 'PUT', body: write({ content: '\n'.repeat(MAX_NOTE_OF_DAY_LENGTH), madeFrom: '' }) }
  await time('the longest note of empty lines', `${day}/notes/news`, empty)
  // Half the limit in letters with a break between them: for a limit of 100 that is 50 + 49 = 99
  // characters, and close to the most lines that are not empty.
  const shortLines = listOf(MAX_NOTE_OF_DAY_LENGTH / 2, () => 'a').join('\n')
  const short = { method: 'PUT', body: write({ content: shortLines, madeFrom: '' }) }
  await time('one of short lines of another device', `${day}/notes/news`, short)
  // A whole picture in a file that is far too large for it. The reading has a thread of its own.
  const picture = Buffer.concat([Buffer.from(SMALLEST_PNG, 'base64'), randomBytes(MAX_SHOT_BYTES - 100)])
  const image = { mime: 'image/png', data: picture.toString('base64') }
  await time('the largest screenshot', `${OPERATIONS.review}/holding-days/shots`, {
    status: 400,
    body: { requestId: 'r', image },
  })
  // `services.call` does not know the module's token, so it is given here. The request empties the
  // ledger, so it has to be the last of these rows.
  const clearing = { method: 'DELETE', body: write({ clearedAt: 1 }), token }
  await timeStall('the end of the ledger', () => services.call(`${OPERATIONS.review}/holdings`, clearing))
}

/** On a day that nobody has read yet. */
async function timeCanvasRoutes(): Promise<void> {
  const { condLeaves } = CONDITION_LIMITS
  const timeframes = [...CONDITION_TIMEFRAMES]
  // `change` is spread last and may replace anything that `condition` has set, such as the
  // operator or the value.
  const leaf = (i: number, change: object) => ({ ...condition(`c${i}`, 'price', 'gt', { value: i }), ...change })
  const filterOf = (children: ConditionLeaf[], gate: ConditionLeaf[] | null = null): CanvasBlock => {
    return { ...newBlock([], 'filter'), where: { ...EMPTY_ROOT, children }, gate }
  }
  // A period of its own for each condition, 2, 3, 4 and so on for `manyPeriods(2)`, so that no
  // result can be used twice.
  const manyPeriods = (first: number) =>
    listOf(condLeaves, (i) => leaf(i, { field: { id: 'rsi', args: [first + i], tf: timeframes }, tfMode: 'all' }))
  const sources = [newBlock([], 'market'), newBlock([], 'prompt', { mode: 'answer' })]
  // A new request id each time, so that equal blocks still make a new canvas.
  const create = async (blocks: CanvasBlock[]): Promise<ReviewCanvas> => {
    const body = { requestId: crypto.randomUUID(), source: 'draft', draft: { name: 'Bench', blocks } }
    return services.call<ReviewCanvas>(REVIEW_CANVASES_ROOT, { token, body })
  }
  const { id } = await create(sources)
  // Sends its own blocks and leaves the stored canvas alone, so the samples do not build on one
  // another. Each has to ask for something that no row before it has asked for, or it would not be
  // a first sample.
  const sample = (what: string, filter: CanvasBlock) => {
    const blocks = [sources[0]!, filter]
    const body = { canvasId: id, blocks, uid: filter.uid, distributions: [] }
    return time(`a first sample of ${what}`, `${REVIEW_CANVASES_ROOT}/catalog:sample`, { body })
  }
  // Compares a field with its own average over 250 values instead of a fixed number, which is why
  // `value` is null. It is spread over a finished condition.
  const ownAverage = { value: null, rhs: { mode: 'selfAvg', field: null, n: 250, scale: 1, offset: 0 } }
  await sample('the most conditions on all timeframes', filterOf(manyPeriods(2)))
  await sample(
    "every stock's longest average of its valuation",
    filterOf([leaf(1, { field: { id: 'pe', args: [] }, ...ownAverage })]),
  )
  await sample(
    'the longest averages of lists, auctions and ranges',
    filterOf(['dragonNet', 'auctionGap', 'atrPct'].map((id, i) => leaf(i, { field: { id, args: [] }, ...ownAverage }))),
  )
  const words = listOf(OPERAND_LIMITS.keywords, (i) => `${i}`.padEnd(60, 'İ'))
  // The first word is replaced by the index, so the conditions differ from one another while the
  // count stays at the limit.
  const named = (i: number) => condition(`c${i}`, 'name', 'keywordAny', { value: [`${i}`, ...words.slice(1)] })
  await sample("the most words in each stock's name", filterOf(listOf(condLeaves, named)))
  await sample('a year of dragon-tiger lists', filterOf([condition('c1', 'dragonTiger', 'withinPast', { value: 250 })]))
  const gate = [{ ...condition('g1', 'advancers', 'gte'), ...ownAverage } as ConditionLeaf]
  await sample("the market's longest average", filterOf([], gate))
  for (const [what, text] of longTexts(CANVAS_LIMITS.promptRunes)) {
    const body = { requestId: what, text, canvasId: id, blockUid: 'x' }
    await time(`the longest sentence of ${what}`, `${REVIEW_CANVASES_ROOT}/catalog:compile`, { body })
  }

  const questions = listOf(CANVAS_LIMITS.prompts, () => ({ ...sources[1]!, uid: crypto.randomUUID(), prompt: 'Why?' }))
  // One place is kept for the market block and the others for the questions, so 1 + filters +
  // questions comes to exactly the number of blocks allowed.
  const filters = listOf(CANVAS_LIMITS.blocks - questions.length - 1, (i) => {
    return filterOf(
      listOf(condLeaves, (at) => leaf(at, { op: 'gte', value: 0, field: { id: 'ma', args: [2 + at + 10 * i] } })),
    )
  })
  const largest = await create([sources[0]!, ...filters, ...questions])
  // The request answers with the run's id while the run may go on, so the row asks every 20 ms
  // until it is over. The waits leave the event loop free and hide no stall.
  await timeStall('the run of the largest canvas', async () => {
    const runs = `${REVIEW_CANVASES_ROOT}/${largest.id}`
    const { id: runId } = await services.call<ReviewCanvasRun>(`${runs}:run`, {
      token,
      body: { requestId: 'r', version: 1 },
    })
    while (services.operations.canvases.isRunning(runId)) await wait(20)
  })
  const [run] = await services.call<ReviewRunSummary[]>(`${REVIEW_CANVASES_ROOT}/${largest.id}/runs`, { token })
  await time('its result', `${REVIEW_CANVASES_ROOT}/${largest.id}/runs/${run!.id}`)
  // Copies of the largest canvas, so the list that follows covers 47 with the two made above.
  for (let i = 0; i < 45; i++) await create(largest.blocks)
  await time('all canvases of an account', REVIEW_CANVASES_ROOT)
}

/**
 * Encodes the body before the clock starts, because client and services share one event loop and
 * `JSON.stringify` of several MiB would count as a stall of the service.
 */
function time(what: string, path: string, { body, ...sending }: Sending = {}): Promise<void> {
  const prepared = body && encode(body)
  return timeStall(what, () => fetchWhole(path, { ...sending, body: prepared }))
}

/**
 * An error in the work passes through and ends the bench at its top-level `await`. The whole
 * duration goes into the name, and only the longest stall is held against the goal.
 */
async function timeStall(what: string, work: () => Promise<unknown>): Promise<void> {
  const { longestMs, tookMs } = await longestStall(work)
  const name = `the longest stall of ${what} (${Math.round(tookMs)} ms in all)`
  reportFigure({ name, value: longestMs, goal: STALL_GOAL_MS, unit: 'ms' })
}

/**
 * Reads the stream until its connection id has come, since each subscribe has to name the
 * connection it is for. The request itself answers as soon as the headers are there, and the body
 * stays open.
 */
async function openStream() {
  const reply = (await send(DATA.stream)).setEncoding('utf8')
  const connectionId = /"connectionId":"(.+?)"/.exec(await textSeen(reply, 'connectionId'))![1]
  // Sees only what arrives after it is called. Attach it before sending the request whose event it
  // waits for, as `subscribe` does by listing it first.
  const until = (text: string) => textSeen(reply, text)
  return {
    connectionId,
    until,
    close: () => reply.destroy(),
    /** The status frame follows the subscription's first events. */
    subscribe: (subscription: object) =>
      Promise.all([until('event: status'), fetchWhole(DATA.subscribe, { body: { connectionId, ...subscription } })]),
  }
}

/**
 * Waits for a text in a stream that stays open. It keeps the end of what came before, so a text
 * cut in two by chunks is still found: for 'status', 'sta' and then 'tus' join to a match.
 */
function textSeen(reply: IncomingMessage, wanted: string): Promise<string> {
  return new Promise((resolve, reject) => {
    let tail = ''
    // Listens for 'close' because that also comes when the connection breaks off, so a wait cannot
    // hang on a dead stream.
    const onEnd = () => reject(new Error(`The stream ended before ${wanted}`))
    const onData = (chunk: string) => {
      // Keeps at most the length of the wanted text from earlier chunks, so a stream of 30 MB does
      // not pile up in memory.
      tail = tail.slice(-wanted.length) + chunk
      if (!tail.includes(wanted)) return
      // Takes both listeners off, so that many waits on one stream do not add up and a later close
      // does not call this one.
      reply.off('data', onData).off('close', onEnd)
      resolve(tail)
    }
    reply.on('data', onData).on('close', onEnd)
  })
}

async function fetchWhole(path: string, sending?: Sending): Promise<void> {
  // `resume` lets the body flow away unread. Without a reader the stream would pause and 'end'
  // would not come.
  await once((await send(path, sending)).resume(), 'end')
}

async function send(path: string, { body, method = body ? 'POST' : 'GET', headers, status = 200 }: Sending = {}) {
  // The operations service answers paths under /api/, and any other path goes to the data service.
  const origin = path.startsWith('/api/') ? services.pageOrigin : services.dataOrigin
  // `agent: false` gives each request a connection of its own, so none waits for a kept socket or
  // finds one that has closed since.
  const sent = request(origin + path, {
    method,
    agent: false,
    headers: { Authorization: `Bearer ${token}`, ...headers },
  })
  // Settles when the headers are in, with the body still to be read by the caller. A failed
  // connection rejects here, as `once` turns an 'error' event into a rejection.
  const [reply] = (await once(sent.end(body ? encode(body) : undefined), 'response')) as [IncomingMessage]
  // The path in the message tells which row failed, since figures are printed only for rows that
  // succeed.
  if (reply.statusCode !== status) throw new Error(`${path} gave ${reply.statusCode}`)
  return reply
}

function encode(body: unknown): Buffer {
  // A buffer passes through, so a body that `time` has encoded is not encoded again in `send`, and
  // an upload keeps its exact bytes.
  return Buffer.isBuffer(body) ? body : Buffer.from(JSON.stringify(body))
}
