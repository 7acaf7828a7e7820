/** The boards of the mainland exchanges, as far as their daily price limits differ. */
type AShareBoard = 'main' | 'chinext' | 'star' | 'beijing'

const BOARD_CODES: readonly (readonly [AShareBoard, RegExp])[] = [
  ['chinext', /^30[012]/],
  ['star', /^68[89]/],
  ['beijing', /^(?:(?:43|82|83|87|88)\d{4}|920\d{3})$/],
]

const PRESENT_LIMITS: Record<AShareBoard, number> = { main: 0.1, chinext: 0.2, star: 0.2, beijing: 0.3 }

const chinaMidnight = (date: string) => Date.parse(`${date}T00:00:00+08:00`)

const LIMITS_INTRODUCED = chinaMidnight('1996-12-16')

/** The limits that applied on a board before the time `until`. An absent value means the present limit. */
interface EarlierLimit {
  until: number
  ordinary?: number
  specialTreatment?: number
}

const EARLIER_LIMITS: Record<AShareBoard, EarlierLimit> = {
  main: { until: chinaMidnight('2026-07-06'), specialTreatment: 0.05 },
  chinext: { until: chinaMidnight('2020-08-24'), ordinary: 0.1, specialTreatment: 0.05 },
  star: { until: LIMITS_INTRODUCED },
  beijing: { until: chinaMidnight('2020-07-27'), ordinary: 0, specialTreatment: 0 },
}

/**
 * Matches the "ST" mark in a name. The name may follow it without a blank ("*ST国华"), but a word such as "STAR" is no
 * mark.
 */
const SPECIAL_TREATMENT = /(?:^|\s)\*?ST(?![a-z\d])|S\*?ST/i

/** Whether the name says that the exchange watches the company, which limits its price more tightly. */
export function isSpecialTreatment(name: string): boolean {
  return SPECIAL_TREATMENT.test(name)
}

/** Returns the board on which an A-share is listed. The code may carry its exchange suffix. */
export function boardOfCode(code: string): AShareBoard {
  const bare = code.replace(/\.[a-z\d]+$/i, '')
  return BOARD_CODES.find(([, pattern]) => pattern.test(bare))?.[0] ?? 'main'
}

/** Today's daily price limit of an A-share's board, as a fraction. Names and dates matter to `resolveAsharePriceLimitPct` only. */
export function inferPriceLimitPct(code?: string | null): number {
  return PRESENT_LIMITS[boardOfCode(code ?? '')]
}

/** The daily price limit of an A-share at `time`, as a fraction; 0 when it had none. */
export function resolveAsharePriceLimitPct(code: string, name: string, time: number, presentPct: number): number {
  return limitHistoryOf(code, name, presentPct)(time)
}

/** `resolveAsharePriceLimitPct` for a whole series: code and name are read once. */
export function limitHistoryOf(code: string, name: string, presentPct: number): (time: number) => number {
  const earlier = EARLIER_LIMITS[boardOfCode(code)]
  const earlierPct = (isSpecialTreatment(name) ? earlier.specialTreatment : earlier.ordinary) ?? presentPct
  return (time) => {
    if (presentPct <= 0 || time < LIMITS_INTRODUCED) return 0
    return time < earlier.until ? earlierPct : presentPct
  }
}
