/** The ways in which a session ends. Each comes with status 401, and is also the reason of a forced sign-out. */
const SESSION_END_CODES = ['SESSION_EXPIRED', 'SESSION_REVOKED', 'PASSWORD_CHANGED', 'SIGNED_IN_ELSEWHERE'] as const

export type SessionEndCode = (typeof SESSION_END_CODES)[number]

export function isSessionEndCode(code: unknown): code is SessionEndCode {
  return SESSION_END_CODES.some((candidate) => candidate === code)
}

/** Every code with which the operations service refuses a request, and its HTTP status. */
export const OPERATIONS_ERROR_STATUS = {
  /** A field is missing, of the wrong type or too long. `details.field` names it. */
  INVALID_REQUEST: 400,
  HOST_NOT_ALLOWED: 403,
  ORIGIN_NOT_ALLOWED: 403,
  NOT_FOUND: 404,
  PAYLOAD_TOO_LARGE: 413,
  INTERNAL_ERROR: 500,
  /** More requests of the account are waiting than anybody needs. It comes with `retryAfterMs`. */
  TOO_MANY_REQUESTS: 429,
  /** The account's documents take all the room that they may. Whatever makes them smaller is still accepted. */
  STORAGE_LIMIT_REACHED: 413,
  /** The account has too many open streams of events. */
  TOO_MANY_STREAMS: 429,
  /** The data folder's disk has no room. Nothing of the request was stored. */
  DISK_FULL: 507,

  /** The request carried no credential, or one that this service never issued. */
  UNAUTHORIZED: 401,
  /** The access token is outdated but its session lives: a refresh helps. */
  TOKEN_EXPIRED: 401,
  SESSION_EXPIRED: 401,
  SESSION_REVOKED: 401,
  PASSWORD_CHANGED: 401,
  SIGNED_IN_ELSEWHERE: 401,
  /** The session is not the one that the request expected. Nobody is signed out by it. */
  IDENTITY_MISMATCH: 403,
  /** The same at a refresh: another tab has put another user's session into the shared cookie. */
  SESSION_CONFLICT: 409,
  HANDOFF_INVALID: 401,

  INVALID_CREDENTIALS: 401,
  /** Not 401, which would make the client refresh its token and try the wrong password again. */
  CURRENT_PASSWORD_WRONG: 400,
  /** The account was made by a code or another provider's sign-in. */
  PASSWORD_NOT_SET: 400,
  /** The same, and no code can be sent to its owner yet. */
  PASSWORD_NEEDS_PHONE: 400,
  /** The one 429 that does not slow the whole page. It comes with `retryAfterMs`. */
  TOO_MANY_ATTEMPTS: 429,
  LEGAL_CONSENT_REQUIRED: 400,
  CAPTCHA_REQUIRED: 400,
  VERIFICATION_CODE_INVALID: 400,
  CONTACT_INVALID: 400,
  USERNAME_INVALID: 400,
  PASSWORD_INVALID: 400,
  PASSWORD_MISMATCH: 400,
  /** Told only to somebody who has proved the contact with its code. */
  ACCOUNT_NOT_FOUND: 404,
  USERNAME_TAKEN: 409,
  PHONE_ALREADY_REGISTERED: 409,
  EMAIL_ALREADY_REGISTERED: 409,
  PHONE_ALREADY_BOUND: 409,

  SOCIAL_LOGIN_UNAVAILABLE: 501,
  /** Google's or Apple's keys could not be read, so nobody can tell whether the token is real. */
  SOCIAL_KEYS_UNAVAILABLE: 503,
  /** The provider's token is not for this service, not valid any more, or used. */
  SOCIAL_TOKEN_INVALID: 400,
  WECHAT_UNAVAILABLE: 501,
  /** The round trip was begun in another browser, is over, or began too long ago. */
  SIGN_IN_OUT_OF_DATE: 400,
  /** The identity has another account, or the account another identity. */
  WECHAT_ALREADY_BOUND: 409,
  WECHAT_RELAY_EXPIRED: 410,
  /** The relay has been answered already. */
  WECHAT_RELAY_USED: 409,

  UNSUPPORTED_IMAGE: 415,
  TOO_MANY_PIXELS: 422,
  UPLOAD_QUOTA_EXCEEDED: 413,
  TICKET_CLOSED: 409,
  TICKET_LIMIT_REACHED: 413,
  TICKET_REPLY_LIMIT_REACHED: 413,
  DISTRIBUTOR_DISABLED: 403,

  WATCHLIST_LIMIT_EXCEEDED: 409,
  /** The built-in list was offered for a user who has removed entries before. */
  WATCHLIST_SEED_REFUSED: 409,
  /** The document's revision is not the one that the request builds on. */
  DRAWING_CONFLICT: 409,
  ALERT_CONFLICT: 409,

  CHART_AGENT_INVALID_REQUEST: 400,
  CHART_AGENT_REQUEST_TOO_LARGE: 413,
  CHART_AGENT_IMAGE_UNSUPPORTED: 400,
  CHART_AGENT_IMAGE_INVALID: 400,
  CHART_AGENT_VOICE_INVALID: 400,
  CHART_AGENT_VOICE_EMPTY: 400,
  /** The results of the page's analyses have another form, or are about another chart. */
  CHART_AGENT_CLIENT_RESEARCH_INVALID: 400,
  /** The question would leave this machine, and the user has not accepted that yet. */
  CHART_AGENT_CONSENT_REQUIRED: 403,
  /** `issues` names the faulty conditions, or `reason` says what can't be had. */
  CHART_AGENT_INVALID_SCREEN_SPEC: 400,
  CHART_AGENT_CONVERSATION_NOT_FOUND: 404,
  CHART_AGENT_PROJECT_NOT_FOUND: 404,
  CHART_AGENT_PROJECT_LIMIT: 409,
  CHART_AGENT_INVALID_FILTER: 400,
  /** The cursor belongs to another list. */
  CHART_AGENT_INVALID_CURSOR: 400,
  /** The conversation has a turn that is still being answered. */
  CHART_AGENT_CONVERSATION_BUSY: 409,
  /** Not 429, which would slow the whole page. */
  CHART_AGENT_TOO_MANY_ACTIVE_TURNS: 409,
  /** The key was used before, for another request. */
  CHART_AGENT_IDEMPOTENCY_CONFLICT: 409,
  /** The user has stopped this request before it arrived. */
  CHART_AGENT_TURN_STOPPED: 409,
  CHART_AGENT_TURN_NOT_FOUND: 404,
  /** The turn has fewer frames than the client says that it has. */
  CHART_AGENT_TURN_EVENTS_UNAVAILABLE: 409,
  CHART_AGENT_IN_PROGRESS: 409,
  /** The turn has failed for good: the question can only be asked anew. `reason` says why. */
  CHART_AGENT_RETRY_NEW_KEY: 409,
  /** The turn has failed, and the same request may be sent again. */
  CHART_AGENT_UNAVAILABLE: 503,
  /** The language model can't be reached, or isn't offered any more. */
  CHART_AGENT_MODEL_UNAVAILABLE: 503,
  /** The question is longer than what the model can take in. */
  CHART_AGENT_MODEL_INPUT_BUDGET: 413,
  /** A model was chosen that isn't offered. */
  model_unavailable: 409,
  /** What was to be stopped has already ended, or an action was settled otherwise: "action_settled". */
  CHART_AGENT_ACTION_CONFLICT: 409,
  /** `reason` says what was done too often. It isn't a 429, which would slow down the whole page. */
  CHART_AGENT_RATE_LIMITED: 409,
  /** Nothing of the answer can become a canvas. */
  CHART_AGENT_BLOCK_UNSAVABLE: 409,
  /** It tells the outcome of an action that the turn doesn't have. */
  CHART_AGENT_INVALID_RECEIPT: 400,

  /** The record belongs to a ledger that the user has cleared since. Writing it would bring it back. */
  REVIEW_LEDGER_CLEARED: 409,
  REVIEW_WORKFLOW_NOT_FOUND: 404,
  /**
   * A picture without a list of positions, an answer that doesn't complete one, or blocks that can't be a canvas:
   * `details.problems` names what is wrong with them.
   */
  REVIEW_WORKFLOW_BAD_INPUT: 400,
  /** The record has changed since the revision that the request was made from. Of a canvas, `details.current` is it. */
  REVIEW_WORKFLOW_CONFLICT: 409,
  /** The text recognition can't start on this machine. */
  REVIEW_WORKFLOW_UNAVAILABLE: 501,
  REVIEW_WORKFLOW_CANVAS_LIMIT: 409,
  /** `details.runId` names the run. */
  REVIEW_WORKFLOW_RUN_IN_PROGRESS: 409,

  drill_not_found: 404,
  /** The question has ended: nothing can be traded in it any more. */
  drill_finished: 409,
  /** The question, or its round, has to end first. */
  drill_active: 409,
  /** The round is not the one that the request acts on. The client reads the state again. */
  drill_out_of_date: 409,
  /** No instrument of the board has a history that is long enough. */
  drill_question_unavailable: 409,
  /** It is none of today's questions, or an earlier one has to be played first. */
  drill_challenge_unavailable: 409,
  /** The statistics have already begun anew in this month. */
  drill_reset_used: 409,
  /** Nobody follows themselves. */
  drill_follow_self: 400,
  drill_name_taken: 409,
  /** The reason says which rule the name or the bio breaks. */
  drill_name_invalid: 400,
  drill_bio_invalid: 400,

  SCRIPT_SOURCE_CLOSED: 403,
  COMMENT_NOT_YOURS: 403,
  USERNAME_NOT_FOUND: 404,
  COMMUNITY_LIMIT_REACHED: 409,
  COMMUNITY_SKILL_NOT_FOUND: 404,
  /** Only who has used another's skill can vote on it. */
  COMMUNITY_SKILL_VOTE_REFUSED: 403,
} as const satisfies Record<string, number> & Record<SessionEndCode, 401>

export type OperationsErrorCode = keyof typeof OPERATIONS_ERROR_STATUS
