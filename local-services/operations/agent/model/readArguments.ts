import { z } from 'zod'
import { lookUpWritten } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { ToolRefusal, type AgentTool, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { spokenIndicator } from '#local-services/operations/agent/tools/indicatorParams.ts'
import {
  argumentAmong,
  flagIn,
  nameAmong,
  numberIn,
  plainColor,
  recordIn,
  timeframeIn,
  withPlainDate,
} from '#local-services/operations/agent/tools/plainValues.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { calendarDateKey, dateKeyOfDay, dayOfDate, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { readBarTime, readMoment, type NamedBars } from './modelTimes.ts'

type Schema = z.core.JSONSchema.BaseSchema

/** Every tool calls them so. */
const INSTRUMENT_ARGUMENTS = new Set(['instrumentId', 'instrumentIds'])
/** These name bars of a chart. */
const BAR_TIME_ARGUMENTS = new Set(['time', 'from', 'toTime', 'to'])
const RANGE_START_ARGUMENTS = new Set(['from', 'fromDate'])
const RANGE_END_ARGUMENTS = new Set(['toTime', 'to', 'toDate'])
/** Most of them are plain texts for their tools. */
const TIMEFRAME_ARGUMENTS = new Set(['interval', 'timeframe', 'timeframes', 'primary', 'visibleTimeframes'])
/** Lists of names and ids, which have no commas. */
const NAME_LIST_ARGUMENTS = /ids$|^names$|timeframes$/i
const COLOR_ARGUMENTS = new Set(['color', 'colors', 'fillColor', 'up', 'down'])
/** An empty one takes the text of a drawing away. */
const EMPTY_ARGUMENT = 'text'
const NOTHING = /^\s*(?:null|none|undefined)?\s*$/i
const MAX_CANDIDATES = 5
/** Of a time that is a number, by the count of its digits. Shorter ones are years, or no times. */
const UNIT_MS: Record<number, number> = { 10: SECOND_MS, 13: 1 }
/** "2025" or "2025-03" */
const YEAR_OR_MONTH = /^((?:19|20)\d\d)(?:-(0[1-9]|1[0-2]))?$/

const schemas = new WeakMap<z.ZodType, Schema>()

/**
 * Reads the arguments that a language model gives a tool. A symbol will do for an instrument's id, a time stands for the bar
 * that the chart names so, and a value in another form than the schema's becomes what the tool takes, if it can mean only one
 * thing. What the tool doesn't know is refused: without it, the call would do something else than what was meant. With
 * `isPartial`, it is left out, and what is missing is the caller's affair.
 */
export function readArguments(
  { args: type }: Pick<AgentTool, 'args'>,
  args: unknown,
  reading: Reading,
  { isPartial = false } = {},
): unknown {
  let schema = schemas.get(type)
  if (!schema) schemas.set(type, (schema = z.toJSONSchema(type, { io: 'input' }) as Schema))
  return readValue(args, schema, {
    name: '',
    reading,
    bars: barsOnChart(args, reading),
    listParams: listParamsOf(args, reading),
    isPartial,
  })
}

/** Those of the chart that the call is about: one that it names, else that of the question. */
function barsOnChart(args: unknown, { request: { context, layout }, markets }: Reading): NamedBars | undefined {
  const chartId = isPlainRecord(args) ? args['chartId'] : undefined
  const chart = layout?.panes.find((pane) => pane.chartId === chartId) ?? context
  const instrument = chart ? markets.catalogue.find(chart.instrumentId) : undefined
  return chart && instrument ? { instrument, interval: chart.interval } : undefined
}

/** The parameters that are lists, of the indicator that the call is about. */
function listParamsOf(args: unknown, { request: { indicators } }: Reading): string[] {
  const [, id] = Object.entries(fieldsOf(args)).find(([name]) => nameAmong(['indicatorId'], name)) ?? []
  const shown = indicators?.active.find(({ instanceId }) => instanceId === id)
  const type = shown?.id ?? spokenIndicator(String(id))?.type
  const usual = (type && getIndicatorMeta(type)?.defaultParams) || {}
  return Object.keys(usual).filter((name) => Array.isArray(usual[name]))
}

interface Place {
  /** Of the argument that holds the value. */
  name: string
  reading: Reading
  bars: NamedBars | undefined
  listParams: readonly string[]
  isPartial: boolean
}

function readValue(given: unknown, schema: Schema, place: Place): unknown {
  const variants = variantsOf(schema)
  if (variants) {
    const variant =
      variants.find((candidate) => suits(given, candidate)) ??
      variants.find((candidate) => suits(inForm(given, candidate, place.name), candidate))
    return variant ? readValue(given, variant, place) : given
  }
  const value = inForm(given, schema, place.name)
  if (Array.isArray(value)) {
    const { items } = schema
    return isPlainRecord(items) ? value.map((item) => readValue(item, items as Schema, place)) : value
  }
  if (isPlainRecord(value)) return readRecord(value, schema, place)
  if (schema.format === 'date-time') return readTime(value, place)
  if (typeof value === 'string' && INSTRUMENT_ARGUMENTS.has(place.name)) return findInstrumentId(value, place.reading)
  return value
}

function variantsOf(schema: Schema): Schema[] | undefined {
  // A flag that may be null has both types at once.
  const types: unknown = schema.type
  if (Array.isArray(types)) return types.map((type: Schema['type']) => ({ ...schema, type }) as Schema)
  return (schema.anyOf ?? schema.oneOf) as Schema[] | undefined
}

/** Returns the value as the schema takes it, or as it is when its meaning isn't clear. */
function inForm(given: unknown, schema: Schema, name: string): unknown {
  const { type, format } = schema
  if (type === 'array') {
    const list = typeof given === 'string' ? (recordIn(given) ?? partsOf(given, schema.items as Schema, name)) : given
    return Array.isArray(list) ? list : [list]
  }
  const value = type && Array.isArray(given) && given.length === 1 ? (given[0] as unknown) : given
  if (format === 'date-time') return value
  if (typeof value === 'number' && (type === 'string' || type === 'boolean')) return inForm(String(value), schema, name)
  if (typeof value !== 'string') return value
  switch (type) {
    case 'object':
      return recordIn(value) ?? value
    case 'number':
    case 'integer':
      return numberIn(value) ?? value
    case 'boolean':
      return flagIn(value) ?? value
    default: {
      // The time of day says no more about a date.
      if (format === 'date')
        return plainDateIn(value, name).replace(/(?<=^\d{4}-\d\d-\d\d)[T ][\d:.]+(?:Z|[+-][\d:]+)?$/, '')
      if (COLOR_ARGUMENTS.has(name)) return plainColor(value)
      const text = TIMEFRAME_ARGUMENTS.has(name) ? timeframeIn(value) : value
      return nameAmong((schema.enum ?? [schema.const ?? text]) as string[], text) ?? text
    }
  }
}

/** Cuts "5,200" at its commas for a list of numbers, fixed choices or names. A sentence has commas of its own. */
function partsOf(text: string, items: Schema, name: string): string[] {
  const hasPlainItems = [items, ...(variantsOf(items) ?? [])].some(({ type, enum: choices }) => {
    return choices !== undefined || type === 'number' || type === 'integer' || type === 'boolean'
  })
  return hasPlainItems || NAME_LIST_ARGUMENTS.test(name) ? cutAtCommas(text) : [text]
}

/** The same for a parameter that is a list. Models also write "[5, 200]" and ["5,200"]. */
function partsOfParam(given: unknown): unknown[] {
  const list = typeof given === 'string' ? (recordIn(given) ?? given) : given
  return [list].flat().flatMap((part) => (typeof part === 'string' ? cutAtCommas(part) : [part]))
}

function cutAtCommas(text: string): string[] {
  return text.split(/[,，、]/).flatMap((part) => part.trim() || [])
}

/** Of several forms of a record, a fixed value such as `"what": "grid"` tells which one is meant. */
function suits(value: unknown, { type, enum: choices, properties = {} }: Schema): boolean {
  if (!isPlainRecord(value)) {
    const own = Array.isArray(value) ? 'array' : value === null ? 'null' : typeof value
    return (type === own || (type === 'integer' && own === 'number')) && choices?.includes(value as string) !== false
  }
  return (
    type === 'object' &&
    Object.entries(properties).every(([key, property]) => {
      const fixed = isPlainRecord(property) ? property['const'] : undefined
      return fixed === undefined || nameAmong([String(fixed)], String(value[key])) !== undefined
    })
  )
}

function readRecord(value: Record<string, unknown>, schema: Schema, place: Place): Record<string, unknown> {
  const { properties, required = [], additionalProperties: others } = schema
  const entries = Object.entries(value).filter(
    ([name, item]) => !isNothing(item, { name, isNeeded: required.includes(name) }),
  )
  if (!properties) {
    // The settings of an indicator. The schema doesn't know their names.
    if (!isPlainRecord(others)) return value
    return Object.fromEntries(
      entries.map(([name, item]) => {
        const isList = argumentAmong(place.listParams, name) !== undefined
        return [name, readValue(isList ? partsOfParam(item) : item, others as Schema, { ...place, name })]
      }),
    )
  }
  const names = Object.keys(properties)
  // What is given under its own name isn't also meant by another.
  const free = names.filter((name) => !Object.hasOwn(value, name))
  const nameOf = (name: string) => nameAmong(names, name) ?? argumentAmong(free, name) ?? name
  const all = withStraysInside(
    entries.map(([name, item]) => [nameOf(name), item]),
    properties as Record<string, Schema>,
  )
  const given = place.isPartial ? all.filter(([name]) => Object.hasOwn(properties, name)) : all
  const unknown = given.flatMap(([key]) => (Object.hasOwn(properties, key) ? [] : `"${key}"`))
  if (unknown.length > 0) {
    throw new ToolRefusal(
      'invalid_arguments',
      `There is no argument ${unknown.join(', ')}. Those that exist: ${names.join(', ') || 'none'}.`,
    )
  }
  const missing = required.filter((key) => !given.some(([name]) => name === key))
  if (missing.length > 0 && !place.isPartial)
    throw new ToolRefusal('invalid_arguments', `"${missing.join('", "')}" is missing.`)
  return Object.fromEntries(
    given.map(([name, item]) => [name, readValue(item, properties[name] as Schema, { ...place, name })]),
  )
}

/** Some models give the fields of a record beside it, such as a color that belongs into "patch". Only one record may take them. */
function withStraysInside(given: [string, unknown][], properties: Record<string, Schema>): [string, unknown][] {
  const strays = given.filter(([name]) => !Object.hasOwn(properties, name))
  const others = given.filter(([name]) => Object.hasOwn(properties, name))
  const fields = strays.map(([name]) => name)
  const takers = Object.keys(properties).filter((name) => {
    return !others.some(([own]) => own === name) && takesFields(properties[name]!, fields)
  })
  return strays.length > 0 && takers.length === 1 ? [...others, [takers[0]!, Object.fromEntries(strays)]] : given
}

function takesFields(schema: Schema, fields: readonly string[]): boolean {
  const { items } = schema
  const forms = [schema, ...(variantsOf(schema) ?? []), ...(isPlainRecord(items) ? [items as Schema] : [])]
  return forms.some(({ properties }) => {
    return properties && fields.every((field) => argumentAmong(Object.keys(properties), field) !== undefined)
  })
}

/** Some models name each argument, and write "" or "None" for those that they don't need. */
function isNothing(value: unknown, { name, isNeeded }: { name: string; isNeeded: boolean }): boolean {
  if (value === null || value === undefined) return true
  return !isNeeded && name !== EMPTY_ARGUMENT && typeof value === 'string' && NOTHING.test(value)
}

/** A year or a month stands for its first day where a range begins, and for its last one where a range ends. */
function plainDateIn(text: string, name: string): string {
  const [, year, month] = YEAR_OR_MONTH.exec(text.trim()) ?? []
  if (year && RANGE_START_ARGUMENTS.has(name)) return calendarDateKey(Number(year), Number(month ?? 1), 1)
  if (year && RANGE_END_ARGUMENTS.has(name)) return dateKeyOfDay(dayOfDate(Number(year), Number(month ?? 12) + 1, 0))
  return withPlainDate(text)
}

/** Results tell some times in milliseconds, and those are exact. */
function readTime(value: unknown, { name, bars }: Place): unknown {
  if (typeof value !== 'string' && typeof value !== 'number') return value
  const text = plainDateIn(String(value), name)
  const timeMs = /^\d+$/.test(text)
    ? (UNIT_MS[text.length] ?? NaN) * Number(text)
    : bars && BAR_TIME_ARGUMENTS.has(name)
      ? readBarTime(text, bars, { endsRange: RANGE_END_ARGUMENTS.has(name) })
      : readMoment(text, bars?.instrument)
  // What is no time is refused by the tool.
  return Number.isFinite(new Date(timeMs).getTime()) ? new Date(timeMs).toISOString() : value
}

function findInstrumentId(text: string, { markets: { catalogue }, language }: Reading): string {
  const found = lookUpWritten(catalogue, text)
  const instrument = found.length === 1 ? found[0] : namedWithSymbol(catalogue, text)
  if (instrument) return instrument.instrumentId
  const candidates = (found.length > 0 ? found : matchName(catalogue, text))
    .slice(0, MAX_CANDIDATES)
    .map((instrument) => `${instrument.displaySymbol} (${nameIn(instrument, language)})`)
  const hint = candidates.length > 0 ? `Did you mean ${candidates.join(', ')}?` : 'Find it by its name first.'
  throw new ToolRefusal('unknown_instrument', `"${text}" stands for no single instrument. ${hint}`)
}

/** Results name an instrument as "Apple AAPL", and some models put one of both in brackets. */
function namedWithSymbol(catalogue: Catalogue, text: string): Instrument | undefined {
  const words = text.split(/[\s()（）]+/).filter(Boolean)
  return [words.at(-1), words[0]]
    .map((symbol = '') => {
      const name = words
        .filter((word) => word !== symbol)
        .join(' ')
        .toLowerCase()
      const found = name ? catalogue.findBySymbol(symbol) : undefined
      const names = found ? LANGUAGES.map((language) => nameIn(found, language).toLowerCase()) : []
      return names.some((known) => known.includes(name) || name.includes(known)) ? found : undefined
    })
    .find(Boolean)
}
