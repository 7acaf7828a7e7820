// What the page and the agent's service have agreed on, beside the records that they exchange.

/** Every path of the agent's service lies below this one. */
export const CHART_AGENT_ROOT = '/api/v1/chart-agent'

/** The analyses that the service runs as a whole when `TurnRequest.preset` names them. */
export const TURN_PRESETS = { structure: 'structure_analysis', checkup: 'watchlist_checkup' } as const

/** A page shows an `AnswerSurface` of any other form or catalogue of components by its fallback text. */
export const ANSWER_SURFACE_VERSION = 1
export const ANSWER_CATALOG_ID = 'kestrune.answer'

/** What the page goes by until the service has told its own limits. */
export const DEFAULT_INPUT_LIMITS = { maxRequestBytes: 120_000, maxQuestionChars: 4000 } as const

/** Of a spoken question. */
export const MAX_VOICE_SECONDS = 60

/** Evidence ids begin with this. An answer's text turns no other id into a reference. */
export const EVIDENCE_ID_PREFIX = 'ref-'

/** The `EvidenceQuality` of figures that are older than they should be. */
export const DELAYED_QUALITY = 'stale'

/** The service keeps the frames of a turn for this long after its end. */
export const FRAMES_KEPT_MS = 15 * 60_000
/** A turn that has not ended by then is ended by the service. */
export const LONGEST_TURN_MS = 10 * 60_000

/** The `AgentModel` that every service offers, since it needs no language model. */
export const BUILT_IN_MODEL_ID = 'built-in'

/** A deleted conversation can be restored for this long. */
export const CONVERSATION_KEPT_DAYS = 30
/** Of conversations and projects, in Unicode code points. */
export const MAX_TITLE_LENGTH = 80
