/*
 * Turns values of unknown shape into review preferences in which every field is set.
 * `normalizeReviewPreferences` is the widest entry; it hands the rules and the saved templates to
 * their own readers, and both rest on `readConvergeRules`. The tables of switches, thresholds and
 * bounds drive the types as well as the reading, so a name added to one of them shows up in both.
 * The default rules come from the same reader, run on an empty object while the module loads.
 */
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { fieldsOf, isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { normalizeResonanceTimeframe, type ResonanceTimeframe } from './ReviewWorkflow.ts'
import { cut } from './watchItems.ts'

export const BOARD_SCOPES = ['all', 'sh', 'sz', 'shMain', 'szMain', 'star', 'chinext', 'bse'] as const
export const LIMIT_DIRECTIONS = ['up', 'down', 'any'] as const
export const CANDIDATE_LIMITS = [10, 20, 40, 80] as const
const MAX_LIMIT_TIMES = 99
export const MAX_RULE_TEMPLATES = 20
export const MAX_TEMPLATE_NAME_LENGTH = 30

/**
 * Each is on unless the given value is exactly false, so a switch added here is on for rules that
 * were saved without it.
 */
const SWITCHES = [
  'ruleResonanceEnabled',
  'ruleSignalEnabled',
  'ruleFundamentalEnabled',
  'limitUpEnabled',
  'dragonEnabled',
  'moneyflowEnabled',
] as const

/** "Wan" counts ten thousands, "Yi" hundred millions. */
const THRESHOLDS = {
  moneyflowThresholdWan: { min: 0, max: 100_000, usual: 1000 },
  peMax: { min: 1, max: 500, usual: 60 },
  pbMax: { min: 0.5, max: 100, usual: 8 },
  turnoverRateMax: { min: 1, max: 100, usual: 25 },
  volumeRatioMax: { min: 0.5, max: 50, usual: 5 },
} as const

/** Null is no bound. */
const BOUNDS = {
  circMvMinYi: { min: 0, max: 1_000_000 },
  circMvMaxYi: { min: 0, max: 1_000_000 },
  turnoverMin: { min: 0, max: 100 },
  turnoverMax: { min: 0, max: 100 },
  pctChgMin: { min: -100, max: 1000 },
  pctChgMax: { min: -100, max: 1000 },
} as const

/** What can be entered for each figure of the rules. */
export const CONVERGE_RANGES: Record<keyof typeof THRESHOLDS | keyof typeof BOUNDS, { min: number; max: number }> = {
  ...THRESHOLDS,
  ...BOUNDS,
}

/** Which candidate stocks a review keeps. */
export type ConvergeRules = Record<(typeof SWITCHES)[number], boolean> &
  Record<keyof typeof THRESHOLDS, number> &
  Record<keyof typeof BOUNDS, number | null> & {
    boardScope: (typeof BOARD_SCOPES)[number]
    limitDirection: (typeof LIMIT_DIRECTIONS)[number]
    /** How many limit moves in a row. Null for the direction "any". */
    limitAtLeast: number | null
    /** "YYYY-MM-DD", or empty. */
    listedAfter: string
    listedBefore: string
  }

export interface ConvergeRuleTemplate {
  id: string
  /**
   * Tells templates apart within a list: `normalizeConvergeRuleTemplates` keeps one for each name.
   */
  name: string
  rules: ConvergeRules
  updatedAt: number
}

export interface ReviewPreferences {
  candidateLimit: (typeof CANDIDATE_LIMITS)[number]
  /** How many stocks are meant to remain, 5 to 10. */
  convergeTarget: number
  convergeRules: ConvergeRules
  convergeRuleTemplates: ConvergeRuleTemplate[]
  defaultTimeframe: ResonanceTimeframe
  resonanceDirection: 'long' | 'short'
  /** Whether a new day begins with yesterday's watch items. */
  carryWatchItems: boolean
}

/**
 * The reader is a hoisted function, but the tables it uses are constants, so this line has to stay
 * below them, or loading the module throws.
 */
export const DEFAULT_CONVERGE_RULES: ConvergeRules = readConvergeRules({})

export const DEFAULT_REVIEW_PREFERENCES: ReviewPreferences = {
  candidateLimit: 20,
  convergeTarget: 8,
  convergeRules: DEFAULT_CONVERGE_RULES,
  convergeRuleTemplates: [],
  defaultTimeframe: '1d',
  resonanceDirection: 'long',
  carryWatchItems: true,
}

/**
 * Anything but an object gives the shared default object itself, not a copy, so callers must not
 * write to the result. In an object, fields that are missing get their usual values one by one.
 */
export function normalizeConvergeRules(value: unknown): ConvergeRules {
  return isJsonObject(value) ? readConvergeRules(value) : DEFAULT_CONVERGE_RULES
}

/**
 * Of several templates with one name, the first stays. Names are compared after trimming and
 * cutting, so two that differ only beyond the 30th character count as one.
 */
export function normalizeConvergeRuleTemplates(value: unknown): ConvergeRuleTemplate[] {
  const templates = new Map<string, ConvergeRuleTemplate>()
  for (const element of listOf(value)) {
    const { id, name, rules, updatedAt } = fieldsOf(element)
    const template = {
      id: cut(id, 80),
      name: cut(name, MAX_TEMPLATE_NAME_LENGTH),
      rules: normalizeConvergeRules(rules),
      updatedAt: isFiniteNumber(updatedAt) ? updatedAt : 0,
    }
    if (template.id && template.name && !templates.has(template.name)) templates.set(template.name, template)
  }
  // Cut only after duplicates are gone, so that they take up no places. A map keeps the order of
  // insertion, so the first 20 names remain.
  return [...templates.values()].slice(0, MAX_RULE_TEMPLATES)
}

/**
 * A choice that isn't offered falls back to the default and not to the nearest one: a candidate
 * limit of 15 becomes 20. The target is a range instead, so 12 becomes 10.
 */
export function normalizeReviewPreferences(value: unknown): ReviewPreferences {
  const given = fieldsOf(value)
  const usual = DEFAULT_REVIEW_PREFERENCES
  const { candidateLimit, convergeTarget, defaultTimeframe, resonanceDirection } = given
  return {
    candidateLimit: isOneOf(candidateLimit, CANDIDATE_LIMITS) ? candidateLimit : usual.candidateLimit,
    convergeTarget: isFiniteNumber(convergeTarget) ? clamp(Math.round(convergeTarget), 5, 10) : usual.convergeTarget,
    convergeRules: normalizeConvergeRules(given['convergeRules']),
    convergeRuleTemplates: normalizeConvergeRuleTemplates(given['convergeRuleTemplates']),
    defaultTimeframe: normalizeResonanceTimeframe(defaultTimeframe ?? usual.defaultTimeframe),
    resonanceDirection: isOneOf(resonanceDirection, ['long', 'short'] as const)
      ? resonanceDirection
      : usual.resonanceDirection,
    carryWatchItems: given['carryWatchItems'] !== false,
  }
}

function readConvergeRules(given: Record<string, unknown>): ConvergeRules {
  const { boardScope, limitDirection, limitAtLeast } = given
  const direction = isOneOf(limitDirection, LIMIT_DIRECTIONS) ? limitDirection : 'any'
  // The limits are whole numbers, so rounding after the clamp can't leave the range: 150 gives 99
  // and 0.2 gives 1. The result is used only when a direction is set.
  const times = isFiniteNumber(limitAtLeast) ? Math.round(clamp(limitAtLeast, 1, MAX_LIMIT_TIMES)) : 1
  return {
    ...recordOf(SWITCHES, (name) => given[name] !== false),
    ...recordOf(keysOf(THRESHOLDS), (name) => {
      // A number out of range moves to the nearest end, while a missing value or a text gives the
      // usual one: for `peMax`, 0 becomes 1 and "0" becomes 60.
      const { min, max, usual } = THRESHOLDS[name]
      const value = given[name]
      return isFiniteNumber(value) ? clamp(value, min, max) : usual
    }),
    ...recordOf(keysOf(BOUNDS), (name) => {
      // No usual value here: what isn't a number means no bound. Zero is a number and stays a real
      // bound.
      const value = given[name]
      return isFiniteNumber(value) ? clamp(value, BOUNDS[name].min, BOUNDS[name].max) : null
    }),
    boardScope: isOneOf(boardScope, BOARD_SCOPES) ? boardScope : 'all',
    limitDirection: direction,
    limitAtLeast: direction === 'any' ? null : times,
    listedAfter: dateOrEmpty(given['listedAfter']),
    listedBefore: dateOrEmpty(given['listedBefore']),
  }
}

/**
 * A text without a hyphen is turned down before it is parsed, and so is a day that the calendar
 * lacks: "2026-02-30" gives an empty text.
 */
function dateOrEmpty(value: unknown): string {
  const text = trimmedText(value)
  return text.includes('-') && !Number.isNaN(dayOfDateKey(text)) ? text : ''
}

/**
 * The cast holds as long as a table has no keys beyond its type, as is the case for the constant
 * tables above.
 */
function keysOf<Table extends object>(table: Table): (keyof Table & string)[] {
  return Object.keys(table) as (keyof Table & string)[]
}

function recordOf<Name extends string, Value>(
  names: readonly Name[],
  valueOf: (name: Name) => Value,
): Record<Name, Value> {
  return Object.fromEntries(names.map((name) => [name, valueOf(name)])) as Record<Name, Value>
}
