// The codes of Wyckoff structures, each with the key of its text. The data service, the panel and the chart all read
// them here.

export const WYCKOFF_KIND_KEYS = {
  accumulation: 'chartUi.wyckoff.kinds.accumulation',
  reaccumulation: 'chartUi.wyckoff.kinds.reaccumulation',
  distribution: 'chartUi.wyckoff.kinds.distribution',
  redistribution: 'chartUi.wyckoff.kinds.redistribution',
} as const

/**
 * The keys are also the type `WyckoffPhase`, so a phase added here becomes valid wherever that
 * type is used.
 */
export const WYCKOFF_PHASE_KEYS = {
  A: 'chartUi.wyckoff.phases.a',
  B: 'chartUi.wyckoff.phases.b',
  C: 'chartUi.wyckoff.phases.c',
  D: 'chartUi.wyckoff.phases.d',
  E: 'chartUi.wyckoff.phases.e',
} as const

/**
 * A new state also needs a decision in `isEndedWyckoffState`, which treats every state that it
 * doesn't name as still running.
 */
export const WYCKOFF_STATE_KEYS = {
  forming: 'chartUi.wyckoff.states.forming',
  confirmed: 'chartUi.wyckoff.states.confirmed',
  completed: 'chartUi.wyckoff.states.completed',
  failed: 'chartUi.wyckoff.states.failed',
} as const

/**
 * No type ties these keys to `WYCKOFF_PHASE_KEYS`, so a phase added there needs its note added
 * here by hand.
 */
export const WYCKOFF_PHASE_NOTE_KEYS = {
  A: 'chartUi.wyckoff.phaseNotes.a',
  B: 'chartUi.wyckoff.phaseNotes.b',
  C: 'chartUi.wyckoff.phaseNotes.c',
  D: 'chartUi.wyckoff.phaseNotes.d',
  E: 'chartUi.wyckoff.phaseNotes.e',
} as const

export const WYCKOFF_CONFIDENCE_KEYS = {
  high: 'chartUi.common.gradeHigh',
  medium: 'chartUi.common.gradeMid',
  low: 'chartUi.common.gradeLow',
} as const

export const WYCKOFF_VOLUME_CLASS_KEYS = {
  high: 'chartUi.wyckoff.volume.high',
  normal: 'chartUi.wyckoff.volume.normal',
  low: 'chartUi.wyckoff.volume.low',
} as const

/**
 * `at` gives a fixed side of the range, or "climax" where the side depends on the kind of
 * structure. `isWyckoffEventAtLow` resolves it.
 */
interface EventWords {
  code: string
  shortKey: string
  nameKey: string
  /** Where in the range it happens. "climax" is the side on which the range began: the low of a bullish one. */
  at: 'low' | 'high' | 'climax'
}

/**
 * `satisfies` checks each entry but keeps the literal keys, from which `WyckoffEventType` is
 * derived. An entry added here is therefore accepted by `isWyckoffEventType` at once.
 */
const EVENTS = {
  ps: { code: 'PS', shortKey: 'chartUi.wyckoff.eventsShort.ps', nameKey: 'chartUi.wyckoff.events.ps', at: 'low' },
  sc: { code: 'SC', shortKey: 'chartUi.wyckoff.eventsShort.sc', nameKey: 'chartUi.wyckoff.events.sc', at: 'low' },
  psy: { code: 'PSY', shortKey: 'chartUi.wyckoff.eventsShort.psy', nameKey: 'chartUi.wyckoff.events.psy', at: 'high' },
  bc: { code: 'BC', shortKey: 'chartUi.wyckoff.eventsShort.bc', nameKey: 'chartUi.wyckoff.events.bc', at: 'high' },
  ar: { code: 'AR', shortKey: 'chartUi.wyckoff.eventsShort.ar', nameKey: 'chartUi.wyckoff.events.ar', at: 'high' },
  st: { code: 'ST', shortKey: 'chartUi.wyckoff.eventsShort.st', nameKey: 'chartUi.wyckoff.events.st', at: 'climax' },
  spring: {
    code: 'Spring',
    shortKey: 'chartUi.wyckoff.eventsShort.spring',
    nameKey: 'chartUi.wyckoff.events.spring',
    at: 'low',
  },
  test: {
    code: 'Test',
    shortKey: 'chartUi.wyckoff.eventsShort.test',
    nameKey: 'chartUi.wyckoff.events.test',
    at: 'climax',
  },
  sos: { code: 'SOS', shortKey: 'chartUi.wyckoff.eventsShort.sos', nameKey: 'chartUi.wyckoff.events.sos', at: 'high' },
  lps: { code: 'LPS', shortKey: 'chartUi.wyckoff.eventsShort.lps', nameKey: 'chartUi.wyckoff.events.lps', at: 'low' },
  bu: { code: 'BU', shortKey: 'chartUi.wyckoff.eventsShort.bu', nameKey: 'chartUi.wyckoff.events.bu', at: 'low' },
  ut: { code: 'UT', shortKey: 'chartUi.wyckoff.eventsShort.ut', nameKey: 'chartUi.wyckoff.events.ut', at: 'high' },
  utad: {
    code: 'UTAD',
    shortKey: 'chartUi.wyckoff.eventsShort.utad',
    nameKey: 'chartUi.wyckoff.events.utad',
    at: 'high',
  },
  sow: { code: 'SOW', shortKey: 'chartUi.wyckoff.eventsShort.sow', nameKey: 'chartUi.wyckoff.events.sow', at: 'low' },
  lpsy: {
    code: 'LPSY',
    shortKey: 'chartUi.wyckoff.eventsShort.lpsy',
    nameKey: 'chartUi.wyckoff.events.lpsy',
    at: 'high',
  },
} as const satisfies Record<string, EventWords>

/** In a bearish structure the move that follows the climax goes down, and has another name. */
const AUTOMATIC_REACTION: EventWords = {
  code: 'AR',
  shortKey: 'chartUi.wyckoff.eventsShort.reaction',
  nameKey: 'chartUi.wyckoff.events.reaction',
  at: 'low',
}

/**
 * These unions are read off the tables above, so a code can't exist without the key of its text.
 */
export type WyckoffKind = keyof typeof WYCKOFF_KIND_KEYS
export type WyckoffPhase = keyof typeof WYCKOFF_PHASE_KEYS
export type WyckoffState = keyof typeof WYCKOFF_STATE_KEYS
export type WyckoffEventType = keyof typeof EVENTS
/** Events are labelled with their code, their short name or their full name. */
export type WyckoffLabelMode = 'L1' | 'L2' | 'L3'

export function isBullishWyckoffKind(kind: WyckoffKind): boolean {
  return kind === 'accumulation' || kind === 'reaccumulation'
}

export function isEndedWyckoffState(state: WyckoffState): boolean {
  return state === 'completed' || state === 'failed'
}

/** The data service may know events that this version does not. */
export function isWyckoffEventType(type: string): type is WyckoffEventType {
  // `hasOwn` ignores inherited names: "constructor" is not an event, though `in` would find it.
  return Object.hasOwn(EVENTS, type)
}

/**
 * Needs no kind, because an automatic reaction has the same code "AR" as the entry in `EVENTS`.
 * The two text keys do differ, so their functions ask for the kind.
 */
export function wyckoffEventCode(type: WyckoffEventType): string {
  return EVENTS[type].code
}

export function wyckoffEventShortKey(kind: WyckoffKind, type: WyckoffEventType): string {
  return wordsOf(kind, type).shortKey
}

export function wyckoffEventNameKey(kind: WyckoffKind, type: WyckoffEventType): string {
  return wordsOf(kind, type).nameKey
}

/**
 * Tells on which side of the range an event lies. "st" is at the low in an accumulation and at the
 * high in a distribution, while "sos" is at the high in both. "ar" is at the high in an
 * accumulation, but at the low in a distribution, since its words are swapped first.
 */
export function isWyckoffEventAtLow(kind: WyckoffKind, type: WyckoffEventType): boolean {
  const { at } = wordsOf(kind, type)
  return at === 'climax' ? isBullishWyckoffKind(kind) : at === 'low'
}

/**
 * Lookups that depend on the kind must come through here. Reading `EVENTS` directly would give the
 * "ar" of a bearish structure the wrong name and put it at the high.
 */
function wordsOf(kind: WyckoffKind, type: WyckoffEventType): EventWords {
  return type === 'ar' && !isBullishWyckoffKind(kind) ? AUTOMATIC_REACTION : EVENTS[type]
}
