// What is stored about a user's first steps, and how it is read back.
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

const VARIANTS = ['guided', 'control'] as const
const DOORS = ['novice', 'veteran', 'explore'] as const
/** The steps of a newcomer's tour, in order. */
export const FIRST_MINUTE_STEPS = ['pick', 'read', 'draw', 'star'] as const
const JOURNEY_ACTIONS = ['import', 'tryAi', 'map', 'plain', 'tryFeature'] as const
const OUTCOMES = ['done', 'dismissed'] as const

export type OnboardingVariant = (typeof VARIANTS)[number]
export type JourneyDoor = (typeof DOORS)[number]
export type JourneyStep = (typeof FIRST_MINUTE_STEPS)[number]
export type JourneyAction = (typeof JOURNEY_ACTIONS)[number]
export type JourneyOutcome = (typeof OUTCOMES)[number]

/** Times are in milliseconds, and 0 means that something has not happened. */
export interface OnboardingJourney {
  openedAt: number
  door: JourneyDoor | null
  doorAt: number
  /** The steps that were done or skipped. */
  steps: Partial<Record<JourneyStep, number>>
  skipped: Partial<Record<JourneyStep, number>>
  actions: Partial<Record<JourneyAction, number>>
  outcome: JourneyOutcome | null
  endedAt: number
  /** How often the journey has been opened. */
  runs: number
}

export interface OnboardingRecord {
  /** The user has been introduced to the workbench, so nothing opens by itself for that any more. */
  completed: boolean
  firstRunTasks: Record<string, boolean>
  firstRunDismissed: boolean
  firstRunNeverShow: boolean
  firstRunSuccessCelebrated: boolean
  /** When the variant was assigned. */
  startedAt: number
  variant: OnboardingVariant | null
  journey: OnboardingJourney | null
}

/** Whatever is missing or damaged gets its default. */
export function readOnboardingRecord(stored: unknown): OnboardingRecord {
  const fields = fieldsOf(stored)
  return {
    completed: Boolean(fields['completed']),
    firstRunTasks: readTasks(fields['firstRunTasks']),
    firstRunDismissed: Boolean(fields['firstRunDismissed']),
    firstRunNeverShow: Boolean(fields['firstRunNeverShow']),
    firstRunSuccessCelebrated: Boolean(fields['firstRunSuccessCelebrated']),
    startedAt: toTime(fields['startedAt']),
    variant: oneOf(VARIANTS, fields['variant']),
    journey: normalizeOnboardingJourney(fields['journey']),
  }
}

export function normalizeOnboardingJourney(stored: unknown): OnboardingJourney | null {
  const { openedAt, door, doorAt, steps, skipped, actions, outcome, endedAt, runs } = fieldsOf(stored)
  if (!toTime(openedAt)) return null
  return {
    openedAt: toTime(openedAt),
    door: oneOf(DOORS, door),
    doorAt: oneOf(DOORS, door) ? toTime(doorAt) : 0,
    steps: readTimes(FIRST_MINUTE_STEPS, steps),
    skipped: readTimes(FIRST_MINUTE_STEPS, skipped),
    actions: readTimes(JOURNEY_ACTIONS, actions),
    outcome: oneOf(OUTCOMES, outcome),
    endedAt: toTime(endedAt),
    runs: Number.isInteger(runs) ? Math.max(1, Number(runs)) : 1,
  }
}

export function isJourneyOpen(journey: OnboardingJourney | null): journey is OnboardingJourney {
  return journey !== null && journey.outcome === null
}

export function readTasks(stored: unknown): Record<string, boolean> {
  return Object.fromEntries(
    Object.entries(isPlainRecord(stored) ? stored : {}).map(([id, isDone]) => [id, isDone === true]),
  )
}

export function toTime(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0
}

function readTimes<Id extends string>(ids: readonly Id[], stored: unknown): Partial<Record<Id, number>> {
  const times = ids.map((id) => [id, toTime(fieldsOf(stored)[id])] as const)
  return Object.fromEntries(times.filter(([, time]) => time > 0)) as Partial<Record<Id, number>>
}

function oneOf<Choice>(choices: readonly Choice[], value: unknown): Choice | null {
  return choices.find((choice) => choice === value) ?? null
}
