import { z } from 'zod'
import { lookUpWritten } from '#local-services/data/catalogue/searchCatalogue.ts'
import { ToolRefusal, type AgentTool, type Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { readBarTime, readMoment, type NamedBars } from './modelTimes.ts'

type Schema = z.core.JSONSchema.BaseSchema

/** Every tool calls them so. */
const INSTRUMENT_ARGUMENTS = new Set(['instrumentId', 'instrumentIds'])
/** These name bars of a chart, and those of the second set may end a range. */
const BAR_TIME_ARGUMENTS = new Set(['time', 'from', 'toTime', 'to'])
const RANGE_END_ARGUMENTS = new Set(['toTime', 'to'])
const MAX_CANDIDATES = 5

const schemas = new WeakMap<AgentTool, Schema>()

/**
 * Reads the arguments that a language model gives a tool. A symbol will do for an instrument's id, and a time stands for the
 * bar that the chart names so. What the tool doesn't know is refused: without it, the call would do something else than what
 * was meant.
 */
export function readArguments(tool: AgentTool, args: unknown, reading: Reading): unknown {
  let schema = schemas.get(tool)
  if (!schema) schemas.set(tool, (schema = z.toJSONSchema(tool.args, { io: 'input' }) as Schema))
  return readValue(args, schema, { name: '', reading, bars: barsOnChart(args, reading) })
}

/** Those of the chart that the call is about: one that it names, else that of the question. */
function barsOnChart(args: unknown, { request: { context, layout }, markets }: Reading): NamedBars | undefined {
  const chartId = isPlainRecord(args) ? args['chartId'] : undefined
  const chart = layout?.panes.find((pane) => pane.chartId === chartId) ?? context
  const instrument = chart ? markets.catalogue.find(chart.instrumentId) : undefined
  return chart && instrument ? { instrument, interval: chart.interval } : undefined
}

interface Place {
  /** Of the argument that holds the value. */
  name: string
  reading: Reading
  bars: NamedBars | undefined
}

function readValue(value: unknown, schema: Schema, place: Place): unknown {
  const variants = (schema.anyOf ?? schema.oneOf) as Schema[] | undefined
  if (variants) {
    const variant = variants.find((candidate) => suits(value, candidate))
    return variant ? readValue(value, variant, place) : value
  }
  if (Array.isArray(value)) {
    const { items } = schema
    return isPlainRecord(items) ? value.map((item) => readValue(item, items as Schema, place)) : value
  }
  if (isPlainRecord(value)) return schema.properties ? readRecord(value, schema, place) : value
  if (schema.format === 'date-time') return readTime(value, place)
  if (typeof value === 'string' && INSTRUMENT_ARGUMENTS.has(place.name)) return findInstrumentId(value, place.reading)
  return value
}

/** Of several forms of a record, a fixed value such as `"what": "grid"` tells which one is meant. */
function suits(value: unknown, { type, properties = {} }: Schema): boolean {
  if (!isPlainRecord(value)) return type === (Array.isArray(value) ? 'array' : value === null ? 'null' : typeof value)
  return (
    type === 'object' &&
    Object.entries(properties).every(([key, property]) => {
      return !isPlainRecord(property) || property['const'] === undefined || property['const'] === value[key]
    })
  )
}

function readRecord(value: Record<string, unknown>, schema: Schema, place: Place): Record<string, unknown> {
  const { properties = {}, required = [] } = schema
  const given = Object.entries(value).filter(([, item]) => item !== null && item !== undefined)
  const unknown = given.flatMap(([key]) => (Object.hasOwn(properties, key) ? [] : `"${key}"`))
  if (unknown.length > 0) {
    const known = Object.keys(properties).join(', ') || 'none'
    throw new ToolRefusal(
      'invalid_arguments',
      `There is no argument ${unknown.join(', ')}. Those that exist: ${known}.`,
    )
  }
  const missing = required.filter((key) => !given.some(([name]) => name === key))
  if (missing.length > 0) throw new ToolRefusal('invalid_arguments', `"${missing.join('", "')}" is missing.`)
  return Object.fromEntries(
    given.map(([name, item]) => [name, readValue(item, properties[name] as Schema, { ...place, name })]),
  )
}

/** Results tell some times in milliseconds, and those are exact. */
function readTime(value: unknown, { name, bars }: Place): unknown {
  if (typeof value !== 'string' && typeof value !== 'number') return value
  const timeMs =
    typeof value === 'number'
      ? value
      : bars && BAR_TIME_ARGUMENTS.has(name)
        ? readBarTime(value, bars, { endsRange: RANGE_END_ARGUMENTS.has(name) })
        : readMoment(value, bars?.instrument)
  // What is no time is refused by the tool.
  return Number.isFinite(new Date(timeMs).getTime()) ? new Date(timeMs).toISOString() : value
}

function findInstrumentId(text: string, { markets: { catalogue }, language }: Reading): string {
  const found = lookUpWritten(catalogue, text)
  if (found.length === 1) return found[0]!.instrumentId
  const candidates = (found.length > 0 ? found : matchName(catalogue, text))
    .slice(0, MAX_CANDIDATES)
    .map((instrument) => `${instrument.displaySymbol} (${nameIn(instrument, language)})`)
  const hint = candidates.length > 0 ? `Did you mean ${candidates.join(', ')}?` : 'Find it by its name first.'
  throw new ToolRefusal('unknown_instrument', `"${text}" stands for no single instrument. ${hint}`)
}
