import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import type { SignInMethods } from './identities.ts'

export const OPERATIONS_API_ROOT = '/api/v1'

/** The operations service's paths. Each returns a `Success` or an `OperationsFailure`; the records are in `accounts.ts`. */
export const OPERATIONS_ROUTES = {
  /** GET: `RemoteConfiguration`. */
  config: '/api/v1/config/api',
  /** GET: `CommunityGroupQr`. */
  groupQr: '/api/v1/community/group-qr',
  /** GET with `?platform=`: `LatestVersion`. */
  appVersion: '/api/v1/app/version',
  /** POST `AnalyticsEvent`. */
  analytics: '/api/v1/analytics/track',
  /** POST `ErrorReport`. */
  errorReport: '/api/v1/client-errors/report',
  /** POST `CrashRecord`, from the desktop host. */
  crashReport: '/api/v1/client-errors/crash-report',

  /** POST `RegistrationRequest` with `phone`: `SessionReply`. */
  registerByPhone: '/api/v1/users/register/phone',
  /** POST `RegistrationRequest` with `email`: `SessionReply`. */
  registerByEmail: '/api/v1/users/register/email',
  /** POST `LoginRequest`: `SessionReply`. With `/<provider>`, a social sign-in. */
  login: '/api/v1/users/login',
  /** POST `CodeLoginRequest`: `SessionReply`. */
  loginWithCode: '/api/v1/users/login/code',
  /** POST `{ refreshToken }`, or no body in a cookie session: `SessionTokens`. */
  refresh: '/api/v1/users/refresh',
  /** POST with the session's token, however outdated, or with the cookie alone. It succeeds when nothing is left to end. */
  logout: '/api/v1/users/logout',
  /** POST `SendCodeRequest`. */
  sendCode: '/api/v1/users/send-code',
  /** POST `VerifyCodeRequest`. The code stays good for the call that it was sent for. */
  verifyCode: '/api/v1/users/verify-code',
  /** POST `ResetPasswordRequest`. */
  resetPassword: '/api/v1/users/reset-password',
  /** PUT `ChangePasswordRequest`. */
  password: '/api/v1/users/password',
  /** GET: `SliderChallenge`. */
  captcha: '/api/v1/users/captcha',
  /** GET with `?username=`: `{ available }`. */
  checkUsername: '/api/v1/users/check-username',

  /** GET: `SignedInUser`. PATCH `{ name }`: `SignedInUser`. */
  me: '/api/v1/users/me',
  /** POST `{ phone, code }`, the code sent with the purpose "register": `SessionReply`. */
  bindPhone: '/api/v1/users/bind-phone',
  /** GET: `DistributorCentreInfo`. The calls for payouts lie below this path. */
  distributor: '/api/v1/users/distributor',
  /** GET and PUT: `NotificationPreference`. */
  notificationPreference: '/api/v1/users/notification-preference',
  /** POST: `DataExport`. */
  dataExport: '/api/v1/users/export',
  /** POST `{ kind, version }`: that the user accepts a document. A repeat changes nothing. */
  consents: '/api/v1/consents',
  /** GET: `{ completed }`. POST `SurveySubmission`. */
  profileSurvey: '/api/v1/profile-survey',
  /**
   * GET with `?page=&limit=&status=`: `TicketPage`. POST `NewTicket`. With `/<id>`, GET; with `/<id>/reply`, POST
   * `{ content }`; with `/<id>/close`, PUT. All but the first return the `Ticket`.
   */
  tickets: '/api/v1/tickets',

  /** POST: `HandoffReply`. */
  ssoHandoff: '/api/v1/users/sso-handoff',
  /** POST: `{ nonce }`, for a sign-in with Google or Apple. It is good once, for ten minutes. */
  loginNonce: '/api/v1/users/login-nonce',

  /** POST with the hand-off token as the bearer: `SessionReply`. */
  ssoExchange: '/api/v1/users/sso-exchange',
  /** POST: `DataTicket`. */
  dataTicket: '/api/v1/users/data-ticket',

  /** POST a form with the field "file": `UploadedImage`. */
  uploadImage: '/api/v1/upload/image',
  /** POST a form with the field "file": `{ url }`. It also sets the account's picture. */
  uploadAvatar: '/api/v1/upload/avatar',
  /** GET with `/<name>`: the image itself. */
  uploadedFiles: '/api/v1/upload/files',

  /**
   * GET: `WatchlistItem[]`. POST `WatchlistAddRequest`: `WatchlistItem`. PUT `{ items: WatchlistPosition[] }`.
   * With `/<symbol>`, DELETE. With `/<symbol>/groups`, PUT `{ groupIds }`.
   */
  watchlist: '/api/v1/watchlist',
  /** GET, also with `?keys=`: `CloudSyncSnapshot`. POST `CloudSyncPushRequest`: `CloudSyncPushResult`. */
  sync: '/api/v1/users/sync',
  /** POST `ScriptSyncRequest`: `ScriptSyncResponse`. */
  scriptsSync: '/api/v1/scripts/sync',
  /**
   * GET with `/<id>/versions`: `ScriptVersion[]`, the newest first. POST with `/<id>/versions/<version>/restore`: `{ code }`.
   * The page writes that text, and the next sync stores it.
   */
  scripts: '/api/v1/scripts',
  /**
   * GET: `DrawingDocuments`. POST `{ drawingsMap }`, which only creates: `DrawingBatchResult`.
   * With `/<key>`, GET: `DrawingDocument`, and PUT `DrawingSaveRequest`: `{ updatedAt }`.
   */
  drawings: '/api/v1/drawings',

  /**
   * GET, with `?deleted=1` also the deleted: `CloudAlertRule[]`. With `/<id>`, PATCH `AlertRulePatch`: `CloudAlertRule`.
   * With `/<id>/snapshots`, GET: `AlertRuleVersion[]`; with `/<version>/activate` after that, POST `{ ruleVersion }`:
   * the new `AlertRuleVersion`.
   */
  alerts: '/api/v1/alerts',
  /** POST `AlertSyncRequest`: `AlertSyncResponse`. */
  alertsSync: '/api/v1/alerts/sync',
  /** GET with `?limit=`: `{ data: CloudAlertTriggerEvent[] }`, newest first. */
  alertEvents: '/api/v1/alerts/events',
  /** POST `{ secret }`: `{ handle }`. */
  alertSecrets: '/api/v1/alerts/secrets',
  /**
   * GET with `?page=&pageSize=`: `NotificationPage`. With `/unread-count`, GET: `{ count }`. With `/<id>/read` or
   * `/read-all`, POST. With `/<id>`, DELETE. With `/read`, DELETE: `{ count }`.
   */
  notifications: '/api/v1/notifications',

  /**
   * The records are in `drills.ts`. With `/sessions`, POST `DrillStartRequest`: `DrillSessionView`. With
   * `/sessions/active`, GET: the view, or null. With `/sessions/<id>`, GET: `DrillReview`; after that `/state`, GET: the
   * view; `/view-bars`, GET with `?timeframe=&from=&range=`: `{ items }`; `/step`, POST `DrillStepRequest`, and `/next`:
   * `DrillStepResult`; `/finish`, POST `{ reason }`: the view. `drillHub.ts` has what the training hub asks for.
   */
  drills: '/api/v1/drills',

  /**
   * The records are in `review.ts`, and the market is in the query. With `/days/<date>`, GET: `ReviewWorkspaceDay`; after
   * that `/notes/<key>`, PUT `NoteWrite`; `/workflow`, PUT `WorkflowWrite`; `/holding-reviews/<holding id>`, PUT
   * `HoldingReviewWrite`: `HoldingReview`; `/complete`, POST `CompletionWrite`: `Completion`; `/reopen`, POST
   * `ReviewWrite`: `ReviewSession`. With `/holdings/<id>`, PUT `HoldingWrite`: `Holding`, and DELETE `ReviewWrite`; after
   * that `/versions`, GET: `HoldingVersion[]`. With `/capital/<id>`, PUT `CapitalWrite`, and DELETE `ReviewWrite`. With
   * `/holdings`, DELETE `LedgerClearing`.
   */
  review: '/api/v1/review',

  /**
   * GET with `?session=&date=&startDate=&endDate=&page=&limit=`: `DailyBriefPage`, also without a sign-in. With
   * `/<id>.svg`, GET: the picture.
   */
  dailyBriefs: '/api/v1/daily-briefs',
  /** GET: `TeachVideoItem[]`, also without a sign-in. */
  helpVideos: '/api/v1/help/videos',

  /** GET with `?after=&limit=&topics=`: the stream of business events. */
  events: '/api/v1/events/sse',
  /** The paths of the WeChat sign-in lie below this one, all but the next. */
  wechat: '/api/v1/oauth/wechat',
  /** GET with `?code=&state=`, once WeChat has sent the browser back: `SessionReply` with `state`, the return path. */
  wechatCallback: '/api/v1/oauth/callback/wechat',
  /**
   * The official account. With `/subscribe-qr`, GET: `WechatSubscribeReply`. With `/subscribe-status`, GET:
   * `{ subscribed }`. With `/messages`, POST `{ content }`.
   */
  wechatOfficial: '/api/v1/wechat/official',
} as const

/** Below these paths people sign in, and codes are sent and checked. */
export const SIGN_IN_PATH = /^\/api\/v1\/(?:users|oauth)\//

export const OPERATIONS_HEADERS = {
  /** A `ClientType`. */
  clientType: 'X-Client-Type',
  clientVersion: 'X-Client-Version',
  clientPlatform: 'X-Client-Platform',
  /** A language tag. `Accept-Language` can't tell it, since a browser adds its own languages there. */
  pageLanguage: 'X-Kestrune-Page-Language',
  expectedUserId: 'X-Kestrune-Expected-User-Id',
  expectedSessionIdentity: 'X-Kestrune-Expected-Session-Identity',
  identityEpoch: 'X-Kestrune-Identity-Epoch',
  watchlistSeed: 'X-Kestrune-Watchlist-Seed',
  /** The `browserMarks` of a `SessionReply`, from a client that sends no cookies. */
  browserMarks: 'X-Kestrune-Browser-Marks',
} as const

/** "web" gets a cookie session; every other client gets a refresh token. */
export type ClientType = 'web' | 'desktop' | 'mobile'

/** The service shows these pages at the page's own origin. */
export const LEGAL_PATHS = {
  terms: '/terms',
  privacy: '/privacy',
  disclaimer: '/legal-disclaimer/',
  aiProcessing: '/ai-data-processing',
} as const

export interface OperationsFailure {
  success: false
  error: {
    code: OperationsErrorCode
    message: string
    details?: Record<string, unknown>
    reason?: string
    issues?: { path: string; code: string; message: string }[]
  }
  retryAfterMs?: number
}

export interface RemoteConfiguration {
  feature_flags?: Record<string, boolean>
  sign_in?: SignInMethods
  [key: string]: unknown
}

export interface CommunityGroupQr {
  /** Empty when there is no picture. */
  imageUrl: string
}

export interface LatestVersion {
  version: string
  buildId?: string
  isHotfix?: boolean
  releaseAt?: string
  forced?: boolean
  forcedReason?: string
  minSupportedVersion?: string
}

export interface AnalyticsEvent {
  event: string
  category: string
  metadata: Record<string, unknown>
  sessionId: string
  platform: string
  version: string
}

export interface ErrorReport<ErrorRecord = unknown> {
  records: ErrorRecord[]
  environment: string
  release: string
  platform: string
}

export const UPLOAD_IMAGE_TYPES: readonly string[] = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']
export const MAX_IMAGE_BYTES = 5 * 2 ** 20
/** The name of an uploaded image that only its owner sees. */
export const PRIVATE_IMAGE_KEY = String.raw`^image-[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.(?:jpg|png|gif|webp)$`
export const MAX_IMAGE_BYTES_OF_ACCOUNT = 256 * 2 ** 20

export interface UploadedImage {
  /** Relative to the service's origin, and good for ten minutes. */
  url: string
  /** Identifies the image permanently, unlike `url`. */
  objectKey: string
}
