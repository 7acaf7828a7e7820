import { hash } from 'node:crypto'
import { Failure } from '#local-services/operations/api/failures.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import { AUCTION_LEAD_MS } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, MINUTE_MS, SECOND_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { ScreenAnswer, ScreenCell, ScreenColumn, ScreenFunnelStep } from '#packages/core/screen/ScreenAnswer.ts'
import {
  isScreenLeaf,
  type ScreenLeaf,
  type ScreenMarket,
  type ScreenNode,
  type ScreenSpec,
} from '#packages/core/screen/ScreenSpec.ts'
import { nameOfCategory } from './fields/companyFields.ts'
import { findField, type ScreenField } from './fields/fields.ts'
import { HOLDS, matchNode, matchUniverse, UNKNOWN, type Verdicts } from './match.ts'
import { ScreenTable } from './ScreenTable.ts'

/** How long the figures of an open market may be reused. */
const FRESH_MS = 10 * SECOND_MS
const MAX_TABLES = 6
/** Later pages are cut from the list of the first one, or moving prices would double some rows and lose others. */
const KEPT_RUN_MS = 10 * MINUTE_MS
const MAX_RUNS = 200
const HASH_LENGTH = 16

const SCHEDULES: Record<ScreenMarket, TradingSchedule> = {
  CN: tradingScheduleOf({ market: 'SH' }),
  HK: tradingScheduleOf({ market: 'HK' }),
  US: tradingScheduleOf({ market: 'US' }),
}

const COLUMN_NAMES: Record<'name' | 'code', Texts> = {
  name: { 'zh-CN': '名称', 'zh-TW': '名稱', en: 'Name', ja: '名称', ko: '이름' },
  code: { 'zh-CN': '代码', 'zh-TW': '代碼', en: 'Code', ja: 'コード', ko: '코드' },
}

const WITH_UNIT: Texts = {
  'zh-CN': '{label}（{unit}）',
  'zh-TW': '{label}（{unit}）',
  en: '{label} ({unit})',
  ja: '{label}（{unit}）',
  ko: '{label}({unit})',
}

const MOMENT: Texts = {
  'zh-CN': '数据截至 {time}',
  'zh-TW': '資料截至 {time}',
  en: 'Figures as of {time}',
  ja: '{time}時点のデータ',
  ko: '{time} 기준 데이터',
}

type MarketSpec = ScreenSpec & { market: ScreenMarket }

export interface ScreenRequest {
  spec: MarketSpec
  /** "The ten largest": how many are wanted of those found. The first condition then ranks them, and is narrowed to them. */
  first?: number | undefined
  /** Its first page is run anew, and the later ones are cut from it. */
  owner: string
  offset: number
  limit: number
  /** Without it, the newest day that has opened. */
  day?: Day | undefined
  language: Language
}

/** It keeps the figures that its rows show, and not the table: with the bars of a whole market, that takes 12 MB. */
interface Run {
  header: Omit<ScreenAnswer, 'columns' | 'rows' | 'notes'> & { figuresAtMs: number }
  /** All stocks of the table, and the indexes of those that were found. */
  instruments: readonly Instrument[]
  indexes: readonly number[]
  /** What the rows tell beside name and code. */
  fields: readonly ScreenField[]
  /** Of each field, by the index of the stock. */
  figures: readonly (Float64Array | readonly (readonly string[])[])[]
  madeAtMs: number
}

/** Searches a whole market by conditions that anybody can check on the charts. */
export class Screener {
  private readonly tables = new LruMap<string, ScreenTable>(MAX_TABLES)
  private readonly runs = new LruMap<string, Run>(MAX_RUNS)

  constructor(
    private readonly market: SimulatedMarket,
    private readonly nowMs: () => number,
  ) {}

  async run(request: ScreenRequest): Promise<ScreenAnswer> {
    if (request.first !== undefined) return this.run(await this.narrow(request, request.first))
    const { spec, owner, offset } = request
    const nowMs = this.nowMs()
    const day = request.day ?? newestOpenDay(spec.market, nowMs)
    const specHash = hashOf(spec)
    const key = `${owner} ${specHash} ${day}`
    let run = this.runs.get(key)
    const isKept =
      offset > 0
        ? run && Math.abs(nowMs - run.madeAtMs) <= KEPT_RUN_MS
        : // The same conditions find the same stocks, as long as the figures are the same.
          run?.header.figuresAtMs === this.tableOf(spec.market, day, nowMs).atMs
    if (!run || !isKept) {
      run = await this.screen(owner, spec, specHash, day, nowMs)
      this.runs.set(key, run)
    }
    return toAnswer(run, request)
  }

  /**
   * Ends the first condition at the place of the last stock that is wanted, so that whoever runs the search again finds as
   * many.
   */
  private async narrow({ first: _first, ...request }: ScreenRequest, count: number): Promise<ScreenRequest> {
    const { spec, owner } = request
    const { where, market } = spec
    const [ranked, ...others] = where && 'all' in where ? where.all : []
    const field = ranked && isScreenLeaf(ranked) ? findField(ranked.field, market) : undefined
    if (!field || field.kind === 'category') return request
    const { rows } = await this.run({ ...request, offset: count - 1, limit: 1 })
    const [last] = rows
    if (!last) return request
    const table = this.newestTable(market)
    const places = await table.rank(owner, field, 'market')
    const value = places[table.stocks.findIndex(({ instrument }) => instrument.instrumentId === last[1])]!
    const narrowed = { ...(ranked as ScreenLeaf), pctRank: { within: 'market', value } } as const
    return { ...request, spec: { ...spec, where: { all: [narrowed, ...others] } } }
  }

  newestDay(market: ScreenMarket): Day {
    return newestOpenDay(market, this.nowMs())
  }

  newestTable(market: ScreenMarket): ScreenTable {
    return this.tableOf(market, this.newestDay(market))
  }

  /** Refuses a day without trading, and one that has not opened. */
  tableOf(market: ScreenMarket, day: Day, nowMs = this.nowMs()): ScreenTable {
    const untilMs = Math.min(nowMs, settledBy(market, day, nowMs))
    if (openingOf(market, day) > nowMs)
      throw new Failure('CHART_AGENT_INVALID_SCREEN_SPEC', { reason: 'no_trading_day' })
    const key = `${market} ${day}`
    const known = this.tables.get(key)
    const ageMs = untilMs - (known?.atMs ?? -Infinity)
    if (known && ageMs >= 0 && ageMs < FRESH_MS) return known
    const table = new ScreenTable(this.market, market, day, untilMs)
    this.tables.set(key, table)
    return table
  }

  private async screen(owner: string, spec: MarketSpec, specHash: string, day: Day, nowMs: number): Promise<Run> {
    const table = this.tableOf(spec.market, day, nowMs)
    const universe = await matchUniverse(owner, table, spec.universe)
    const conditions = conditionsOf(spec.where)
    const verdicts: Verdicts[] = []
    for (const { node } of conditions) verdicts.push(await matchNode(owner, table, node))

    let eligibleRows = 0
    for (const index of universe) if (!isUnknownToAny(verdicts, index)) eligibleRows++
    let left = universe
    const funnel = conditions.map(({ path }, place): ScreenFunnelStep => {
      const own = verdicts[place]!
      left = left.filter((index) => own[index] === HOLDS)
      return { path, count: left.length }
    })
    const relaxations = left.length > 0 ? [] : relax(universe, conditions, verdicts)
    const fields = fieldsOf(spec.where, spec.market)
    return {
      header: {
        spec,
        specHash,
        tradeDate: dateKeyOfDay(day),
        quality: 'complete',
        totalMatched: left.length,
        eligibleRows,
        universeRows: universe.length,
        funnel,
        relaxations,
        figuresAtMs: table.atMs,
      },
      instruments: table.stocks.map(({ instrument }) => instrument),
      indexes: await sort(owner, left, table, spec),
      fields,
      figures: await Promise.all(fields.map((field) => readFigures(owner, table, field))),
      madeAtMs: nowMs,
    }
  }
}

async function readFigures(owner: string, table: ScreenTable, field: ScreenField): Promise<Run['figures'][number]> {
  return field.kind === 'category' ? table.stocks.map((stock) => field.read(stock)) : table.column(owner, field)
}

function newestOpenDay(market: ScreenMarket, nowMs: number): Day {
  const schedule = SCHEDULES[market]
  const today = zonedDay(nowMs, schedule.profile.timezone)
  return openingOf(market, today) <= nowMs ? today : schedule.previousTradingDay(today)
}

/** The last moment at which figures of the day change: its close, or the evening's lists and money flows once they are out. */
function settledBy(market: ScreenMarket, day: Day, nowMs: number): number {
  const closeMs = SCHEDULES[market].windowsOf(day).at(-1)?.endMs ?? Infinity
  if (market !== 'CN') return closeMs
  const published = Object.values(PUBLISHED_AT).map((minute) => instantOnDay(day, minute, BEIJING_TIME_ZONE))
  return Math.max(closeMs, ...published.filter((outMs) => outMs <= nowMs))
}

/** A day of the mainland begins with the result of its auction: from then on the watchlist shows its prices. */
function openingOf(market: ScreenMarket, day: Day): number {
  const firstTradeMs = SCHEDULES[market].windowsOf(day)[0]?.startMs ?? Infinity
  return market === 'CN' ? firstTradeMs - AUCTION_LEAD_MS : firstTradeMs
}

/** The same for equal conditions, however their members are ordered. */
export function hashOf(spec: ScreenSpec): string {
  return hash('sha256', JSON.stringify(sorted(spec))).slice(0, HASH_LENGTH)
}

function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted)
  if (typeof value !== 'object' || value === null) return value
  const entries = Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1))
  return Object.fromEntries(entries.map(([key, member]) => [key, sorted(member)]))
}

interface Condition {
  path: string
  node: ScreenNode
}

/** Those that the chips show: the members of the outer group, or the one condition. */
function conditionsOf(where: ScreenNode | undefined): Condition[] {
  if (!where) return []
  if ('all' in where) return where.all.map((node, index) => ({ path: `where.all[${index}]`, node }))
  return [{ path: 'where', node: where }]
}

function isUnknownToAny(verdicts: readonly Verdicts[], index: number): boolean {
  for (const own of verdicts) if (own[index] === UNKNOWN) return true
  return false
}

function relax(universe: readonly number[], conditions: readonly Condition[], verdicts: readonly Verdicts[]) {
  if (conditions.length < 2) return []
  return conditions
    .map(({ path }, left): ScreenFunnelStep => ({
      path,
      count: universe.filter((index) => verdicts.every((of, place) => place === left || of[index] === HOLDS)).length,
    }))
    .filter(({ count }) => count > 0)
}

function fieldsOf(where: ScreenNode | undefined, market: ScreenMarket): ScreenField[] {
  const asked = leavesOf(where).flatMap(({ field, ref }) => (ref ? [field, ref] : [field]))
  return [...new Set(['price', 'pctChg', ...asked])].map((id) => findField(id, market)!)
}

function leavesOf(node: ScreenNode | undefined): ScreenLeaf[] {
  if (!node) return []
  if (isScreenLeaf(node)) return [node]
  return ('all' in node ? node.all : node.any).flatMap(leavesOf)
}

/** By the first numeric condition, those that meet it by far before the others; without one, by the day's change. */
async function sort(
  owner: string,
  indexes: readonly number[],
  table: ScreenTable,
  { where, market }: ScreenRequest['spec'],
): Promise<number[]> {
  const valuesOf = (id: string) => {
    const field = findField(id, market)
    return field && field.kind !== 'category' ? table.column(owner, field) : undefined
  }
  const leaf = leavesOf(where).find(({ field }) => findField(field, market)?.kind !== 'category')
  const [values, others] = await Promise.all([valuesOf(leaf?.field ?? 'pctChg'), leaf?.ref && valuesOf(leaf.ref)])
  const sign = leaf?.op?.startsWith('<') ? -1 : 1
  const strengthOf = (index: number) => {
    const [value, other] = [values![index]!, others ? others[index]! : 0]
    // Relative to the other field, which may be negative, as the lines of MACD are.
    const strength = (sign * (value - other)) / (Math.abs(other) || 1)
    return Number.isNaN(strength) ? -Infinity : strength
  }
  const strengths = new Float64Array(table.stocks.length)
  for (const index of indexes) strengths[index] = strengthOf(index)
  // Equal ones stay in the order of the table, which is that of their codes.
  return indexes.toSorted((a, b) => strengths[b]! - strengths[a]! || 0)
}

function toAnswer(
  { header, instruments, indexes, fields, figures }: Run,
  { spec, offset, limit, language }: ScreenRequest,
): ScreenAnswer {
  const rows = indexes.slice(offset, offset + limit).map((index): ScreenCell[] => {
    const instrument = instruments[index]!
    const cells = figures.map((of): ScreenCell => {
      const value = of[index]!
      if (typeof value === 'number') return Number.isNaN(value) ? null : value
      const names = value.map((name) => nameOfCategory(name, language))
      return joinList(names, language)
    })
    return [nameIn(instrument, language), instrument.instrumentId, ...cells]
  })
  const columns: ScreenColumn[] = [
    { key: 'name', kind: 'text', label: COLUMN_NAMES.name[language] },
    { key: 'instrumentId', kind: 'instrument', label: COLUMN_NAMES.code[language] },
    ...fields.map(({ id, kind, label, unit }): ScreenColumn => ({
      key: id,
      kind: kind === 'category' ? 'text' : kind,
      // The cells of such a column are plain numbers.
      label:
        kind === 'number' && unit
          ? fillText(WITH_UNIT[language], { label: label[language], unit: unit[language] })
          : label[language],
    })),
  ]
  const { timezone: timeZone } = SCHEDULES[spec.market].profile
  const time = clockOf(language, timeZone).format(header.figuresAtMs)
  return { ...header, columns, rows, notes: [fillText(MOMENT[language], { time })] }
}

const clocks = new Map<string, Intl.DateTimeFormat>()

/** Making one takes longer than a search of figures that are there. */
function clockOf(language: Language, timeZone: string): Intl.DateTimeFormat {
  const key = `${language} ${timeZone}`
  let clock = clocks.get(key)
  if (!clock) {
    clock = new Intl.DateTimeFormat(language, { timeZone, dateStyle: 'medium', timeStyle: 'short' })
    clocks.set(key, clock)
  }
  return clock
}
