/*
 * Assembles the HTTP application of the data service from middleware, groups of routes and a
 * common end for failures. A request passes the guards in the order in which they are registered,
 * then reaches a handler that checks the account where one is needed, reads the request and passes
 * it to an answering function. Handlers share one market, one clock and one set of faults, and
 * take the current time from that clock. To refuse, code throws a `Refusal`, which the error
 * handler turns into the reply. Whoever creates the service has to dispose of it to end its
 * streams.
 */
import { Hono, type Context } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { etag } from 'hono/etag'
import { TrieRouter } from 'hono/router/trie-router'
import { callerOf } from '#local-services/http/callerOf.ts'
import { guardLoopback } from '#local-services/http/guardLoopback.ts'
import { openDoor, RETRY_AFTER_MS, type SharedParty } from '#local-services/http/openDoor.ts'
import { readBearer, readBody, readChoice, readTexts } from '#local-services/http/readRequest.ts'
import { notFound, notImplemented, Refusal, succeed } from '#local-services/http/Refusal.ts'
import { succeedWithList } from '#local-services/http/succeedWithList.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { ANONYMOUS_INTERVALS } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { MAX_QUOTES_PER_REQUEST } from '#packages/core/wire/quotes.ts'
import { allowPages } from './access/allowPages.ts'
import { findAccount, loginRequired, requireAccount, type TokenCheck } from './access/tokens.ts'
import { answerPatterns, answerWyckoff } from './analyses/answerPatterns.ts'
import { answerResonance } from './analyses/answerResonance.ts'
import { readResonanceRequest } from './analyses/readResonanceRequest.ts'
import { answerBars } from './bars/answerBars.ts'
import { readBarsRequest } from './bars/readBarsRequest.ts'
import { coldFile, hotFile, staticManifest } from './bars/staticFiles.ts'
import {
  answerCataloguePage,
  answerGroupSearch,
  answerInstrument,
  answerResolve,
  CAPABILITIES,
} from './catalogue/answerCatalogue.ts'
import { answerDragonBoard, answerDragonEntry, answerDragonHistory } from './dragon-tiger/answerDragon.ts'
import { applyFaultRequest, failRoutes } from './faults/applyFaultRequest.ts'
import { Faults } from './faults/Faults.ts'
import { answerDailyCloses } from './overview/answerDailyCloses.ts'
import { answerOverview } from './overview/answerOverview.ts'
import { answerPlateMembers, answerRank, answerRankCategories } from './overview/answerRanks.ts'
import { answerMainlandQuotes, answerQuotes } from './quotes.ts'
import { answerDataset } from './reference/answerDataset.ts'
import type { Sources } from './Sources.ts'
import { readinessOf } from './stream/freshness.ts'
import { MarketStreams } from './stream/MarketStreams.ts'

interface DataServiceOptions {
  market: SimulatedMarket
  clock: MarketClock
  /**
   * Resolves to the account of a token. Without one, `findParty` counts the caller as outdated.
   */
  checkToken: TokenCheck
  isPagePort: (port: number) => boolean
  /** Opens POST /faults, for a test in another process. */
  hasFaultRoute: boolean
}

interface DataService {
  fetch: Hono['fetch']
  routes: Hono['routes']
  /**
   * The same object that POST /faults changes, so a test in this process can inject faults even
   * when that route is closed.
   */
  faults: Faults
  /** Ends the open streams. */
  dispose(): void
}

/**
 * 1,048,576 bytes. The limit applies to the body of every POST, whatever its route.
 */
const MAX_BODY_BYTES = 2 ** 20

/** Clients know this route, but the service does not provide it. They get 501 instead of 404. */
const UNSERVED_ROUTE = '/v5/k/plate-heatmap'

const log = createLogger('DataService')

/** Serves the simulated markets in the formats of `packages/core/wire/`. */
export function createDataService(options: DataServiceOptions): DataService {
  const { market, clock, checkToken } = options
  // Passed on as one object, so that a fault or a change of the clock takes effect for all routes
  // at once.
  const sources: Sources = { market, clock, faults: new Faults() }
  const streams = new MarketStreams(sources)

  // The default router would take the ":snapshot" of "quotes:snapshot" for a parameter.
  const app = new Hono({ router: new TrieRouter() })
  // Hono runs middleware in the order of registration, and all of it has to come before the
  // routes. The guard stands first, so what it refuses with 403 costs neither a token check nor a
  // place in the queue.
  app.use(guardLoopback(options.isPagePort, (_, code, message) => new Refusal(403, code, message).toResponse()))
  // Comes before the door and the injected faults, so that their refusals carry the headers
  // without which a page can't read them.
  app.use(allowPages())
  // Requests are counted by party: the account, or one of two shared parties for callers without a
  // valid token.
  app.use(openDoor({ findParty: (context) => findParty(context, checkToken), refuse: refuseCrowd }))
  app.use(failRoutes(sources.faults))
  // Stands before the routes, so a body that is too large is refused with 413 before a handler
  // parses it.
  app.post('*', bodyLimit({ maxSize: MAX_BODY_BYTES, onError: refuseLargeBody }))

  addOpenRoutes(app, sources)
  addBarsRoute(app, sources, checkToken)
  addAccountRoutes(app, sources, checkToken)
  addMarketRoutes(app, sources, checkToken)
  addDragonRoutes(app, sources, checkToken)
  addAnalysisRoutes(app, sources, checkToken)
  addStreamRoutes(app, streams, checkToken)
  // Without this option POST /faults doesn't exist and ends in the 404 below.
  if (options.hasFaultRoute) addFaultRoute(app, sources, checkToken)

  app.notFound(({ req }) => notFound(`${req.method} ${req.path}`).toResponse())
  // Receives whatever a handler throws. A `Refusal` is an intended answer and isn't logged.
  app.onError((error, context) => {
    if (error instanceof Refusal) return error.toResponse()
    // Work that ended because its client left is no fault.
    if (!callerOf(context).hangUp.aborted) log.error(`${context.req.method} ${context.req.path} failed`, error)
    // The client gets a general text only; the details of the error stay in the log.
    return new Refusal(500, 'internal_error', 'The service failed to answer.').toResponse()
  })
  return { fetch: app.fetch, routes: app.routes, faults: sources.faults, dispose: () => streams.dispose() }
}

/**
 * None of these handlers looks at a token, so an expired one doesn't matter here.
 */
function addOpenRoutes(app: Hono, { market, clock, faults }: Sources): void {
  // A function and not a value, because the catalogue depends on the time: instruments are listed
  // and delisted while the service runs.
  const catalogue = () => market.catalogueAt(clock.now())
  app.get(DATA_ROUTES.readiness, () => Response.json(readinessOf(faults)))
  app.get(DATA_ROUTES.capabilities, () => succeed(CAPABILITIES))
  app.get(DATA_ROUTES.instruments, ({ req }) => succeed(answerCataloguePage(catalogue(), req.query())))
  app.get(`${DATA_ROUTES.instruments}/:id`, ({ req }) => succeed(answerInstrument(catalogue(), req.param('id'))))
  app.post(DATA_ROUTES.resolve, async (context) => {
    const reply = answerResolve(catalogue(), await readBody(context))
    return succeedWithList(Turns.of(context), 'results', reply)
  })
  app.post(DATA_ROUTES.search, async (context) => {
    const reply = answerGroupSearch(catalogue(), await readBody(context))
    return succeedWithList(Turns.of(context), 'groups', reply)
  })

  // `etag()` derives the tag from the finished body and answers 304 if the client already has it.
  // This saves the transfer, but not the work of building the reply.
  app.get(DATA_ROUTES.staticManifest, etag(), () => Response.json(staticManifest(market, clock.now())))
  for (const [folder, readFile] of Object.entries({ hot: hotFile, cold: coldFile })) {
    app.get(`/v5/k/static/${folder}/:instrumentId/:file`, etag(), ({ req }) => {
      const { instrumentId, file } = req.param()
      // The reader expects the name without its ending: "1d.json" is passed on as "1d".
      return Response.json(readFile(market, { instrumentId, name: file.replace(/\.json$/, ''), nowMs: clock.now() }))
    })
  }
}

function addBarsRoute(app: Hono, sources: Sources, checkToken: TokenCheck): void {
  app.get(DATA_ROUTES.bars, async (context) => {
    // The order of the checks decides which error a client sees. A token that is present but
    // invalid fails first, even for an interval that is open to visitors. Next comes a malformed
    // request with 400, and the missing login last, since the interval is known only after the
    // request has been read.
    const account = await findAccount(context, checkToken)
    // Read once, so that the catalogue and the bars belong to the same moment.
    const nowMs = sources.clock.now()
    const request = readBarsRequest(context.req.query(), sources.market.catalogueAt(nowMs))
    // Without an account daily bars pass, while 5m ends in 401.
    if (!account && !ANONYMOUS_INTERVALS.includes(request.series.interval)) throw loginRequired()
    return Response.json(answerBars(sources, request, nowMs))
  })
}

function addAccountRoutes(app: Hono, { market, clock }: Sources, checkToken: TokenCheck): void {
  app.get(DATA_ROUTES.marketQuotes, async (context) => {
    await requireAccount(context, checkToken)
    // Called only for its refusal: any market but CN ends in 400, and the result isn't needed.
    readChoice('market', upperText(context.req.query('market')), ['CN'])
    return Response.json(await answerMainlandQuotes(market, clock.now(), Turns.of(context)))
  })
  app.post(DATA_ROUTES.quotes, async (context) => {
    await requireAccount(context, checkToken)
    // The body is unchecked JSON, so `readTexts` has to establish that this is a list of texts
    // within the maximum. A list such as [1] is refused with 400.
    const instrumentIds = readTexts('instrumentIds', (await readBody(context))['instrumentIds'], MAX_QUOTES_PER_REQUEST)
    return Response.json(await answerQuotes(market, instrumentIds, clock.now(), Turns.of(context)))
  })
  app.get(`${DATA_ROUTES.reference}/:dataset`, async (context) => {
    await requireAccount(context, checkToken)
    const { req } = context
    const reply = answerDataset(req.param('dataset'), { market, query: req.query(), nowMs: clock.now() })
    return succeedWithList(Turns.of(context), 'rows', reply)
  })
  app.post(DATA_ROUTES.dailyCloses, async (context) => {
    await requireAccount(context, checkToken)
    return Response.json(await answerDailyCloses(market, await readBody(context), clock.now(), Turns.of(context)))
  })
  app.get(UNSERVED_ROUTE, async (context) => {
    // The login comes first here too: a visitor gets 401, and only an account learns with 501 that
    // the route isn't provided.
    await requireAccount(context, checkToken)
    throw notImplemented(context.req.path)
  })
}

/** These replies carry an entity tag, so that a client which asks again within a tick gets no second copy. */
function addMarketRoutes(app: Hono, { market, clock }: Sources, checkToken: TokenCheck): void {
  // Every answer in this table is called with market, query, time and turns. A new route with the
  // same arguments needs just another entry.
  const answers = {
    [DATA_ROUTES.marketOverview]: answerOverview,
    [DATA_ROUTES.rankCategories]: answerRankCategories,
    [DATA_ROUTES.marketRank]: answerRank,
    [DATA_ROUTES.plateMembers]: answerPlateMembers,
  }
  for (const [path, answer] of Object.entries(answers)) {
    app.get(path, etag(), async (context) => {
      await requireAccount(context, checkToken)
      // One reading of the clock serves both the reply and its header, so `X-Data-Fetched-At` is
      // the exact time of the data. The header doesn't disturb the entity tag, which depends on
      // the body alone.
      const nowMs = clock.now()
      const reply = await answer(market, context.req.query(), nowMs, Turns.of(context))
      return Response.json(reply, { headers: { 'X-Data-Stale': 'false', 'X-Data-Fetched-At': String(nowMs) } })
    })
  }
}

function addDragonRoutes(app: Hono, { market, clock }: Sources, checkToken: TokenCheck): void {
  // These answers take one request object instead of separate arguments, so they can't join the
  // table of the market routes. They carry no entity tag.
  const answers = {
    [DATA_ROUTES.dragonBoard]: answerDragonBoard,
    [DATA_ROUTES.dragonHistory]: answerDragonHistory,
    [DATA_ROUTES.dragonEntry]: answerDragonEntry,
  }
  for (const [path, answer] of Object.entries(answers)) {
    app.get(path, async (context) => {
      await requireAccount(context, checkToken)
      const request = { market, query: context.req.query(), nowMs: clock.now() }
      return Response.json(await answer(request, Turns.of(context)))
    })
  }
}

function addAnalysisRoutes(app: Hono, sources: Sources, checkToken: TokenCheck): void {
  app.post(DATA_ROUTES.patterns, async (context) => {
    // As in the other handlers, the account is checked before the body is read, so nothing is
    // parsed for a caller without one.
    await requireAccount(context, checkToken)
    return Response.json(await answerPatterns(sources, await readBody(context), Turns.of(context)))
  })
  app.post(DATA_ROUTES.wyckoff, async (context) => {
    await requireAccount(context, checkToken)
    return Response.json(await answerWyckoff(sources, await readBody(context), Turns.of(context)))
  })
  app.post(DATA_ROUTES.resonance, async (context) => {
    await requireAccount(context, checkToken)
    // Reading is a step of its own here, while the two routes above leave the raw body to their
    // answering functions.
    const request = readResonanceRequest(await readBody(context))
    return Response.json(await answerResonance(sources, request, Turns.of(context)))
  })
}

function addStreamRoutes(app: Hono, streams: MarketStreams, checkToken: TokenCheck): void {
  app.get(DATA_ROUTES.stream, async (context) => {
    const account = await requireAccount(context, checkToken)
    const { req } = context
    // HEAD requests reach this handler too. Their body is never read, so the stream would hold one of the account's
    // connections for ever.
    if (req.method !== 'GET') return context.notFound()
    // Both headers are optional and `undefined` if the client doesn't send them.
    const client = { account, surface: req.header('X-Kestrune-Client-Surface'), userAgent: req.header('User-Agent') }
    // The caller brings the `hangUp` signal, which tells that the client has left.
    return streams.open(client, callerOf(context))
  })
  // An event stream runs only from the service to the client, so subscriptions arrive by a
  // separate POST. The account is what connects the two.
  app.post(DATA_ROUTES.subscribe, async (context) => {
    const account = await requireAccount(context, checkToken)
    return succeed(streams.subscribe(account, await readBody(context)))
  })
}

function addFaultRoute(app: Hono, sources: Sources, checkToken: TokenCheck): void {
  app.post('/faults', async (context) => {
    await requireAccount(context, checkToken)
    applyFaultRequest(sources, await readBody(context))
    // Replies with the time after the request has been applied, since the request may itself have
    // set the clock.
    return succeed({ nowMs: sources.clock.now() })
  })
}

/**
 * Names the party whose requests are counted together. No token gives 'marketVisitors', a token
 * that fails the check gives 'outdated', and a valid one gives its account. Clients with outdated
 * tokens therefore don't use up the share of the visitors.
 */
async function findParty(context: Context, checkToken: TokenCheck): Promise<string> {
  const token = readBearer(context)
  const nobody: SharedParty = token === undefined ? 'marketVisitors' : 'outdated'
  return (token && (await checkToken(token))) || nobody
}

function refuseCrowd(): Response {
  const refusal = new Refusal(429, 'too_many_requests', 'Too many requests of this account are waiting.')
  // `Retry-After` is given in whole seconds, so 2000 ms become "2". The constant has to stay a
  // multiple of a second.
  return refusal.toResponse({ 'Retry-After': String(RETRY_AFTER_MS / SECOND_MS) })
}

/**
 * Returns the reply instead of throwing, because `bodyLimit` sends what its `onError` returns.
 */
function refuseLargeBody(): Response {
  return new Refusal(413, 'body_too_large', `A body may have ${MAX_BODY_BYTES} bytes at most.`).toResponse()
}
