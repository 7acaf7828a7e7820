/*
 * Builds the Hono app that answers API calls and serves the pages. A request first passes the
 * loopback guard, for API paths also the check of foreign links and the desktop's permission, and
 * then `openDoor`, which is told whose request it is and in which line it belongs. After that come
 * the routes of the families, a catch-all for unknown API paths, and the pages. What a handler
 * throws becomes a `Failure` in `toFailure`, so errors are answered in one form. The order of
 * registration matters, since Hono runs matching handlers in that order.
 */
import { Hono, type Context } from 'hono'
import { callerOf } from '#local-services/http/callerOf.ts'
import { guardLoopback, refuseForeignLinks } from '#local-services/http/guardLoopback.ts'
import { openDoor, RETRY_AFTER_MS, type SharedParty } from '#local-services/http/openDoor.ts'
import { readBearer } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { normalizeAccount } from '#packages/core/accounts/accountFields.ts'
import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { OPERATIONS_ROUTES, SIGN_IN_PATH } from '#packages/core/wire/operationsRoutes.ts'
import { addOfficialRoutes } from './accounts/identities/officialRoutes.ts'
import { addRelayRoutes } from './accounts/identities/relayRoutes.ts'
import { addSocialRoutes } from './accounts/identities/socialRoutes.ts'
import { addTestPages } from './accounts/identities/testPages.ts'
import { addWechatRoutes } from './accounts/identities/wechatRoutes.ts'
import { addProfileRoutes } from './accounts/profileRoutes.ts'
import { findCookieGrant } from './accounts/credentials.ts'
import { addSessionRoutes } from './accounts/sessionRoutes.ts'
import { addSignInRoutes } from './accounts/signInRoutes.ts'
import { addAgentRoutes } from './agent/agentRoutes.ts'
import { addScreenRoutes } from './agent/screener/screenRoutes.ts'
import { addConversationRoutes } from './agent/conversationRoutes.ts'
import { addAlertRoutes } from './alerts/alertRoutes.ts'
import { allowDesktop } from './api/allowDesktop.ts'
import { Api } from './api/Api.ts'
import { Failure } from './api/failures.ts'
import { addBootRoutes } from './bootRoutes.ts'
import { addBriefRoutes } from './briefs/briefRoutes.ts'
import { addBrowsingRoutes } from './community/browsingRoutes.ts'
import { addCanvasRoutes } from './canvases/canvasRoutes.ts'
import { addCommentRoutes } from './community/commentRoutes.ts'
import { addPublishingRoutes } from './community/publishingRoutes.ts'
import { addSkillRoutes } from './community/skills/skillRoutes.ts'
import { addDrillRoutes } from './drills/drillRoutes.ts'
import { addHubRoutes } from './drills/hubRoutes.ts'
import { addEventRoutes } from './events/eventRoutes.ts'
import { addNoticeRoutes } from './notices/notices.ts'
import type { Operations } from './Operations.ts'
import { addPages } from './pages/addPages.ts'
import { contentPolicyFor } from './pages/contentPolicy.ts'
import { sitePages } from './pages/sitePages.ts'
import { isDiskFull } from './storage/Database.ts'
import { addHoldingDayRoutes } from './review/holdingDayRoutes.ts'
import { addReviewRoutes } from './review/reviewRoutes.ts'
import { addScriptRoutes } from './workspace/scriptRoutes.ts'
import { addSurveyRoutes } from './support/surveyRoutes.ts'
import { addTicketRoutes } from './support/ticketRoutes.ts'
import { addUploadRoutes } from './uploads/uploadRoutes.ts'
import { addDrawingRoutes } from './workspace/drawingRoutes.ts'
import { addSyncRoutes } from './workspace/syncRoutes.ts'
import { addWatchlistRoutes } from './workspace/watchlistRoutes.ts'

/** A feature that needs routes adds its family here. */
const FAMILIES: ((api: Api, operations: Operations) => void)[] = [
  addBootRoutes,
  addSignInRoutes,
  addSocialRoutes,
  addWechatRoutes,
  addRelayRoutes,
  addOfficialRoutes,
  addSessionRoutes,
  addProfileRoutes,
  addUploadRoutes,
  addEventRoutes,
  addBriefRoutes,
  addWatchlistRoutes,
  addSyncRoutes,
  addDrawingRoutes,
  addScriptRoutes,
  addBrowsingRoutes,
  addCommentRoutes,
  addPublishingRoutes,
  addSkillRoutes,
  addAlertRoutes,
  addAgentRoutes,
  addScreenRoutes,
  addConversationRoutes,
  addDrillRoutes,
  addHubRoutes,
  addReviewRoutes,
  addHoldingDayRoutes,
  addCanvasRoutes,
  addNoticeRoutes,
  addTicketRoutes,
  addSurveyRoutes,
]

/** The desktop shows these pictures in pages of another origin. */
const OPEN_TO_OTHER_SITES = [`${OPERATIONS_ROUTES.uploadedFiles}/`, `${OPERATIONS_ROUTES.dailyBriefs}/`]

const log = createLogger('Operations')

/**
 * `isPagePort` goes to the loopback guard, and `pageFolder` to the page routes.
 */
interface ServiceOptions {
  pageFolder: string
  isPagePort: (port: number) => boolean
}

/** Serves the routes of every family under /api/, and the built page everywhere else. */
export function createOperationsService(operations: Operations, { pageFolder, isPagePort }: ServiceOptions): Hono {
  const app = new Hono()
  const refuse = (context: Context, code: OperationsErrorCode) => new Failure(code).toResponse(context)
  // Registered before any route, because a handler that answers ends the chain, and middleware
  // added after it would not run.
  app.use(guardLoopback(isPagePort, refuse))
  // Pages skip these two, which concern API paths only.
  app.use('/api/*', refuseForeignLinks(OPEN_TO_OTHER_SITES, refuse), allowDesktop)
  app.use(
    openDoor({
      findParty: (context) => findParty(context, operations),
      // A party may also be a user id, which has no entry in `LINES`; the line is then empty, as
      // it is for shared parties without an entry.
      findLine: (context, party, body) => LINES[party as SharedParty]?.(context, body, operations) ?? '',
      refuse: (context) => new Failure('TOO_MANY_REQUESTS', { retryAfterMs: RETRY_AFTER_MS }).toResponse(context),
    }),
  )
  const api = new Api(app, operations)
  // Families are added in the order of the list, so of two that match the same path the earlier
  // one answers first.
  for (const addFamily of FAMILIES) addFamily(api, operations)
  // Stops API paths that no family has taken, before the pages below can answer them. `notFound`
  // leads to the handler set further down, so the caller gets a `NOT_FOUND` failure.
  app.all('/api/*', (context) => context.notFound())
  addPages(app, {
    pageFolder,
    sitePages: sitePages(operations.agent.consent.machine),
    contentPolicy: contentPolicyFor(operations.signInMethods),
    addMore: () => addTestPages(app, operations),
  })

  app.notFound((context) => new Failure('NOT_FOUND').toResponse(context))
  app.onError((error, context) => toFailure(error, context).toResponse(context))
  return app
}

/** An outdated token still tells whose request it is. */
function findParty(context: Context, { sessions }: Operations): string {
  const { path } = context.req
  if (!path.startsWith('/api/')) return 'pages' satisfies SharedParty
  // Decided before any token is looked up, so renewals share one party even if they carry the
  // token of a known user.
  if (path === OPERATIONS_ROUTES.refresh) return 'renewing' satisfies SharedParty
  // Used only if no session is found below.
  const nobody: SharedParty = SIGN_IN_PATH.test(path) ? 'signingIn' : 'visitors'
  const session = sessions.findByAccessToken(readBearer(context) ?? '')
  // With a session the user is a party of their own, even on a sign-in path.
  return session?.userId ?? nobody
}

/** No account can have this name. */
const INVENTED = ' invented'

/**
 * Attempts at one account take turns with those at all others, and a browser that the account knows with strangers. So
 * thousands of guesses keep nobody from signing in. What may be invented shares one line: names that nobody has, and every
 * address and number, since whoever got in sooner with one would learn that it has an account.
 */
function findAccountNamed(context: Context, body: Buffer | undefined, { sessions, users }: Operations): string {
  const fields = parseJson(body?.toString() ?? '')
  // Logins name the account in `account`, requests for a code in `target`. A body that is no
  // record gives false here, and so an empty line below.
  const named = isRecord(fields) && (fields['account'] ?? fields['target'])
  if (typeof named !== 'string') return ''
  const account = normalizeAccount(named)
  const found = users.find(account)
  // A result other than the account itself means that this browser is counted apart from
  // strangers.
  const line = sessions.browsers.countedAs(account, { context, userId: found?.id })
  // `find` may also have found the user by an address or a number, so the user name is compared
  // separately.
  const isUserName = found !== undefined && normalizeAccount(found.username) === account
  // A strange browser that names the existing user `ada` waits in the line `ada`. If it names
  // Ada's email address instead, it waits with the invented ones, exactly as it would for an
  // address without an account. A browser counted apart keeps its own line in both cases.
  return isUserName || line !== account ? line : INVENTED
}

/** Thousands of invented tokens share one line, and keep nobody from renewing a real one. */
function findSessionNamed(context: Context, body: Buffer | undefined, { sessions }: Operations): string {
  const fields = parseJson(body?.toString() ?? '')
  const secret = isRecord(fields) ? fields['refreshToken'] : undefined
  // Only a text is looked up; any other value counts as no token.
  const ofToken = typeof secret === 'string' ? sessions.findBySecret(secret, 'bearer') : undefined
  // The token in the body goes first, and the cookie is asked only if that leads to no session. If
  // neither does, the request joins the shared line.
  return (ofToken ?? findCookieGrant(context, sessions)?.session)?.id ?? INVENTED
}

/**
 * Parties without an entry, such as `visitors` and `pages`, are not divided into lines.
 */
const LINES: { [party in SharedParty]?: typeof findAccountNamed } = {
  signingIn: findAccountNamed,
  renewing: findSessionNamed,
}

function toFailure(error: Error, context: Context): Failure {
  // A `Failure` was thrown on purpose and already holds its code and details, so it passes
  // unchanged.
  if (error instanceof Failure) return error
  if (error instanceof InvalidField) {
    // Handlers can thus throw from deep within their checks. An empty skill name, for instance,
    // arrives as the field `name` with the error's message as the reason.
    return new Failure('INVALID_REQUEST', { details: { field: error.field, reason: error.message } })
  }
  // A full disk is told apart from unexpected errors: it is logged as a warning without the error,
  // and the caller gets a code of its own.
  if (isDiskFull(error)) {
    log.warn(`${context.req.method} ${context.req.path} failed: the disk with the data folder is full`)
    return new Failure('DISK_FULL')
  }
  // A client that leaves in the middle of its body is no fault. The log gets no query, which may hold a signature.
  if (!callerOf(context).hangUp.aborted) log.error(`${context.req.method} ${context.req.path} failed`, error)
  // The caller learns only the code; the message of the unexpected error is not sent along.
  return new Failure('INTERNAL_ERROR')
}
