export interface PineTimeframeInfo {
  /** The period as scripts write it: "5", "240", "15S", "D", "2W", "3M". */
  period: string
  multiplier: number
  unit: 'seconds' | 'minutes' | 'days' | 'weeks' | 'months'
  /** The length of one bar. A month counts 30 days. */
  seconds: number
}

type Unit = PineTimeframeInfo['unit']

const SECONDS_PER_DAY = 86_400

const UNITS: Record<Unit, { letter: string; seconds: number }> = {
  seconds: { letter: 'S', seconds: 1 },
  minutes: { letter: '', seconds: 60 },
  days: { letter: 'D', seconds: SECONDS_PER_DAY },
  weeks: { letter: 'W', seconds: 7 * SECONDS_PER_DAY },
  months: { letter: 'M', seconds: 30 * SECONDS_PER_DAY },
}

/** The endings of the workspace's timeframe identifiers, each as a number of one unit. Letter case matters. */
const ENDINGS: Record<string, [count: number, unit: Unit]> = {
  s: [1, 'seconds'],
  m: [1, 'minutes'],
  h: [60, 'minutes'],
  H: [60, 'minutes'],
  d: [1, 'days'],
  D: [1, 'days'],
  w: [1, 'weeks'],
  W: [1, 'weeks'],
  mo: [1, 'months'],
  M: [1, 'months'],
  q: [3, 'months'],
  y: [12, 'months'],
}

const CUSTOM_IDENTIFIER = /^custom_([1-9]\d*)([mHDWM])$/
const SHORT_IDENTIFIER = /^([1-9]\d*)(mo|[mhdwqys])$/
const PERIOD = /^([1-9]\d*)?([SDWM]?)$/i

/** The period that scripts use for one of the workspace's timeframes: "4h" is "240". Other texts are only trimmed. */
export function normalizePineTimeframe(text: string): string {
  const trimmed = text.trim()
  const match = CUSTOM_IDENTIFIER.exec(trimmed) ?? SHORT_IDENTIFIER.exec(trimmed)
  if (!match) return trimmed
  const [count, unit] = ENDINGS[match[2]!]!
  return periodText(Number(match[1]) * count, unit)
}

/** Reads a workspace's timeframe or a script's period. "1m" is a minute, while "m" and "1M" are a month. */
export function parsePineTimeframe(text: string): PineTimeframeInfo | undefined {
  const [whole, count = '1', letter = ''] = PERIOD.exec(normalizePineTimeframe(text)) ?? []
  if (!whole) return undefined
  const unit = (Object.keys(UNITS) as Unit[]).find((name) => UNITS[name].letter === letter.toUpperCase())!
  const multiplier = Number(count)
  return { period: periodText(multiplier, unit), multiplier, unit, seconds: multiplier * UNITS[unit].seconds }
}

function periodText(count: number, unit: Unit): string {
  const showsCount = count !== 1 || unit === 'seconds' || unit === 'minutes'
  return `${showsCount ? count : ''}${UNITS[unit].letter}`
}
