// The levels that each Fibonacci tool has until the user saves others, as ratio and colour.
import type { FibLevel } from '#chart/drawings/model/DrawingStyle.ts'

/**
 * Stands in for a level without a colour of its own, unless the tool overrides
 * `defaultLevelColor`, and also colours the connectors between anchors.
 */
export const NEUTRAL_LEVEL_COLOR = '#787b86'

const RED = '#ee6570'
const ORANGE = '#ff9800'
const YELLOW = '#ffeb3b'
const GREEN = '#089981'
const BLUE = '#2196f3'
const PURPLE = '#9c27b0'
const CYAN = '#00bcd4'
const PINK = '#e91e63'
const ORCHID = '#b05fd0'

/**
 * A row without the third entry is a visible level. The word 'hidden' keeps the level in the list
 * but switched off, so the user can turn it on.
 */
type Row = readonly [value: number, color: string, state?: 'hidden']

// oxfmt-ignore
const RETRACEMENT: Row[] = [[0, NEUTRAL_LEVEL_COLOR], [0.236, RED], [0.382, ORANGE], [0.5, GREEN], [0.618, BLUE], [0.786, ORCHID], [1, NEUTRAL_LEVEL_COLOR]]
// oxfmt-ignore
const CHANNEL: Row[] = [[0, RED], [0.236, ORANGE], [0.382, YELLOW], [0.5, GREEN], [0.618, BLUE], [0.786, PURPLE], [1, RED]]
// oxfmt-ignore
const RADIAL: Row[] = [[0.236, RED], [0.382, ORANGE], [0.5, YELLOW], [0.618, GREEN], [0.786, BLUE], [1, PURPLE]]

// oxfmt-ignore
const FACTORY_LEVELS = {
  fibRetracement: RETRACEMENT,
  fibExtension: [...RETRACEMENT, [1.272, CYAN], [1.618, BLUE], [2.618, PINK]],
  fibChannel: CHANNEL,
  fibSpeedFan: [[0.236, RED], [0.382, ORANGE], [0.5, GREEN], [0.618, BLUE], [0.786, PURPLE]],
  fibTimeZone: [
    [0, NEUTRAL_LEVEL_COLOR], [0.382, RED], [0.5, ORANGE, 'hidden'], [0.618, '#4caf50'], [1, GREEN], [1.382, CYAN],
    [1.618, NEUTRAL_LEVEL_COLOR], [2, BLUE], [2.382, RED], [2.618, PURPLE], [3, '#673ab7'], [3.618, BLUE, 'hidden'],
    [4.236, PINK, 'hidden'],
  ],
  fibTrendTime: [...CHANNEL, [1.382, CYAN], [1.618, NEUTRAL_LEVEL_COLOR]],
  fibCircle: [...RADIAL, [1.618, '#0891b2'], [2.618, PINK]],
  fibSpeedArc: RADIAL,
  fibWedge: RADIAL,
  pitchfan: [[0.25, RED], [0.5, ORANGE], [0.75, GREEN], [1, BLUE]],
} satisfies Record<string, Row[]>

/**
 * Follows from the table's keys, so a tool that takes its levels from here needs an entry there
 * first.
 */
export type LevelToolType = keyof typeof FACTORY_LEVELS

/**
 * Makes new level objects on each call, so a drawing can change its list without touching the
 * shared table or another drawing.
 */
export function factoryLevels(type: LevelToolType): FibLevel[] {
  const rows: Row[] = FACTORY_LEVELS[type]
  return rows.map(([value, color, state]) => ({ value, visible: state !== 'hidden', color }))
}

/** Earlier versions stored the trend-based time with seven levels, ending at 1. Exactly that list gains the later two. */
export function upgradeTrendTimeLevels(levels: FibLevel[]): FibLevel[] {
  // Compares the count and the ratios in order, but not colours or visibility. The seven rows of
  // `CHANNEL` serve as the earlier list because the present one starts with them, and so cutting
  // off the first seven leaves 1.382 and 1.618 to append. Changing a ratio in `CHANNEL` would stop
  // stored lists from being recognised.
  const isEarlier = levels.length === CHANNEL.length && levels.every(({ value }, i) => value === CHANNEL[i]![0])
  return isEarlier ? [...levels, ...factoryLevels('fibTrendTime').slice(CHANNEL.length)] : levels
}
