import { boardOfCode, type AShareBoard } from './board.ts'

const chinaMidnight = (date: string) => Date.parse(`${date}T00:00:00+08:00`)

const LIMITS_INTRODUCED = chinaMidnight('1996-12-16')

/** What held on a board `until` its present limit came. An absent percent is the present one. */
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

/** The company's name follows the mark without a blank ("*ST国华"), while "STAR" is just a word. */
const SPECIAL_TREATMENT = /(?:^|\s)\*?ST(?![a-z\d])|S\*?ST/i

/** The daily price limit of an A-share at `time`, as a fraction; 0 when it had none. */
export function historicalLimitPct(code: string, name: string, time: number, presentPct: number): number {
  return limitHistoryOf(code, name, presentPct)(time)
}

/** `historicalLimitPct` for a whole series: code and name are read once. */
export function limitHistoryOf(code: string, name: string, presentPct: number): (time: number) => number {
  const earlier = EARLIER_LIMITS[boardOfCode(code)]
  const earlierPct = (SPECIAL_TREATMENT.test(name) ? earlier.specialTreatment : earlier.ordinary) ?? presentPct
  return (time) => {
    if (presentPct <= 0 || time < LIMITS_INTRODUCED) return 0
    return time < earlier.until ? earlierPct : presentPct
  }
}
