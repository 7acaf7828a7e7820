// What the user last chose for a question of their own. The service counts its questions in days; those that the page
// deals by itself are counted in bars.
import { isRecord } from '#packages/core/records/isRecord.ts'
import { isSize } from '#packages/core/training/validateTrainingPlan.ts'
import { DEFAULT_QUESTION_DAYS, MAX_QUESTION_DAYS, MIN_QUESTION_DAYS } from '#packages/core/wire/drills.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

export const TRAINING_BOARDS = ['random', 'main', 'star', 'chinext'] as const
export const QUESTION_DAYS_PRESETS = [10, 20, 40, 60]
export const QUESTION_BARS_PRESETS = [10, 20, 60, 120]
export const MIN_QUESTION_BARS = 5
export const MAX_QUESTION_BARS = 500
const SETTINGS_KEY = 'training-question'
const TRADE_KEY = 'training-trade'

export type TrainingBoard = (typeof TRAINING_BOARDS)[number]

export interface TrainingQuestionPrefs {
  board: TrainingBoard
  days: number
  bars: number
}

/** "quick" orders fill at once; a "plan" names its entry, stop and target first. */
export type TradeStyle = 'quick' | 'plan'

export interface TrainingTradePrefs {
  style: TradeStyle
  /** The share of the account that a plan opens with. */
  openSize: number
}

export function loadTrainingTradePrefs(): TrainingTradePrefs {
  const stored = readStoredJson(TRADE_KEY)
  const { style, openSize } = isRecord(stored) ? stored : {}
  return { style: style === 'plan' ? 'plan' : 'quick', openSize: isSize(openSize) ? openSize : 1 }
}

export function saveTrainingTradePrefs(changes: Partial<TrainingTradePrefs>): void {
  writeStoredJson(TRADE_KEY, { ...loadTrainingTradePrefs(), ...changes })
}

export function loadTrainingQuestionPrefs(): TrainingQuestionPrefs {
  const stored = readStoredJson(SETTINGS_KEY)
  const { board, days, bars } = isRecord(stored) ? stored : {}
  return {
    board: TRAINING_BOARDS.find((known) => known === board) ?? 'random',
    days: isValidQuestionDays(days) ? days : DEFAULT_QUESTION_DAYS,
    bars: isValidQuestionBars(bars) ? bars : DEFAULT_QUESTION_DAYS,
  }
}

export function saveTrainingQuestionPrefs(prefs: TrainingQuestionPrefs): void {
  writeStoredJson(SETTINGS_KEY, prefs)
}

export function isValidQuestionDays(days: unknown): days is number {
  return isWithin(days, MIN_QUESTION_DAYS, MAX_QUESTION_DAYS)
}

export function isValidQuestionBars(bars: unknown): bars is number {
  return isWithin(bars, MIN_QUESTION_BARS, MAX_QUESTION_BARS)
}

function isWithin(value: unknown, least: number, most: number): value is number {
  return Number.isInteger(value) && (value as number) >= least && (value as number) <= most
}
