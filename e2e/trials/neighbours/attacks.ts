import { randomUUID } from 'node:crypto'
import { COIN } from '#local-services/data/dataService.testing.ts'
import { question } from '#local-services/operations/agent/agent.testing.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { DAY_MS, dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { MAX_BARS_PER_PAGE } from '#packages/core/wire/bars.ts'
import { MAX_CATALOG_PAGE_ROWS, MAX_SEARCH_GROUPS } from '#packages/core/wire/catalogue.ts'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import { MAX_IMAGE_BYTES, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_NOTE_OF_DAY_LENGTH, MAX_TRADES_OF_HOLDING } from '#packages/core/wire/review.ts'
import { MAX_SYNCED_VALUE_BYTES } from '#packages/core/wire/storeSync.ts'
import type { MANNERS } from './Attacker.ts'

export interface Attack {
  /** So many requests are under way at any time. */
  atOnce: number
  request: (count: number) => Sending
  /** It needs no account. */
  isVisitor?: true
  /** How its client differs from others. */
  manner?: keyof typeof MANNERS
}

export interface Sending {
  path: string
  /** POST when there is a body, else GET. */
  method?: string
  /** A text is sent as it is, anything else as JSON. */
  body?: unknown
  headers?: Record<string, string>
}

const LONG_SCRIPTS = 30
/** It runs for seconds, but ends within the time that a script has. */
const LONG_SCRIPT = `//@version=5
strategy("Long")
x = 0
for i = 1 to 100000
    x += i
if x > 0
    strategy.entry("L", strategy.long)`

const TODAY = Math.floor(Date.now() / DAY_MS)
const DATASET = `${DATA.reference}/screener?start_date=${dateKeyOfDay(TODAY - 90)}&end_date=${dateKeyOfDay(TODAY)}`
const BARS = `${DATA.bars}?instrument_id=${COIN}&interval=1d&limit=${MAX_BARS_PER_PAGE}`
const SEARCH = {
  limit: MAX_CATALOG_PAGE_ROWS,
  groups: listOf(MAX_SEARCH_GROUPS, (key) => ({ key: `${key}`, filters: listOf(50, () => ({ exchange: 'none' })) })),
}
const SCREEN_FIELDS = 'price pctChg volumeRatio turnoverRate fromHigh macdDif rsi kdjK atrPct ma250'.split(' ')
const SCREEN = { all: SCREEN_FIELDS.map((field) => ({ field, pctRank: { within: 'industry', value: 1 } })) }
const ERROR_REPORT = {
  path: ROUTES.errorReport,
  body: JSON.stringify({ records: listOf(500, () => ({ stack: 'x'.repeat(10_400) })) }),
}

/** No other JSON text of this length takes as much time and memory to parse. */
const EMPTY_RECORDS = `[${'{},'.repeat(MAX_SYNCED_VALUE_BYTES / '{},'.length - 2)}{}]`
const IMAGE = {
  path: ROUTES.uploadImage,
  headers: { 'Content-Type': 'multipart/form-data; boundary=end' },
  body: [
    '--end\r\nContent-Disposition: form-data; name="file"; filename="large.gif"\r\n\r\n',
    'GIF89a'.padEnd(MAX_IMAGE_BYTES),
    '\r\n--end--\r\n',
  ].join(''),
}
/** An account fills everything that is synced, and reads it back. */
const WORKSPACE: ((count: number) => Sending)[] = [
  (count) => {
    const keys = [0, 1, 2].map((index) => SYNCABLE_STORE_KEYS[(3 * count + index) % SYNCABLE_STORE_KEYS.length]!)
    return { path: ROUTES.sync, body: `{"stores":{${keys.map((key) => `"${key}":{"data":${EMPTY_RECORDS}}`).join()}}}` }
  },
  (count) => {
    const body = `{"drawings":${EMPTY_RECORDS},"baseUpdatedAt":0}`
    return { path: `${ROUTES.drawings}/${count}`, method: 'PUT', body }
  },
  () => IMAGE,
  () => ({ path: ROUTES.dataExport, method: 'POST' }),
  () => ({ path: ROUTES.sync }),
]

const TRADES = listOf(MAX_TRADES_OF_HOLDING, (index) => {
  const date = dateKeyOfDay(TODAY - 1 - (index % 2000))
  return { id: `t-${index}`, kind: 'trade', side: 'buy', date, time: '09:30', price: 10.01, quantity: 100, fees: 5.13 }
})
const write = (count: number, body: object) => {
  return { method: 'PUT', body: { writeId: randomUUID(), series: randomUUID(), ts: count + 1, changed: [], ...body } }
}

/** What a program can do to the services, as hard as it can. A route that is open, slow or large adds its row. */
export const ATTACKS: Record<string, Attack> = {
  datasets: { atOnce: 2000, request: () => ({ path: DATASET }) },
  'bars that are never read': { atOnce: 1250, manner: 'reads nothing', request: () => ({ path: BARS }) },
  'bars read at 1 kB a second': { atOnce: 400, manner: 'reads slowly', request: () => ({ path: BARS }) },
  'datasets whose clients leave': { atOnce: 200, manner: 'leaves early', request: () => ({ path: DATASET }) },
  'error reports without an end': {
    atOnce: 400,
    manner: 'never ends its body',
    isVisitor: true,
    request: () => ERROR_REPORT,
  },
  'error reports of a byte every ten seconds': {
    atOnce: 400,
    manner: 'sends slowly',
    isVisitor: true,
    request: () => ERROR_REPORT,
  },
  'error reports': { atOnce: 100, isVisitor: true, request: () => ERROR_REPORT },
  'searches for instruments': { atOnce: 300, isVisitor: true, request: () => ({ path: DATA.search, body: SEARCH }) },
  'searches for stocks': {
    atOnce: 200,
    request: () => ({ path: `${CHART_AGENT_ROOT}/screen:run`, body: { where: SCREEN } }),
  },
  questions: { atOnce: 8, request: () => ({ path: `${CHART_AGENT_ROOT}/turns/stream`, body: question() }) },
  'wrong sign-ins': {
    atOnce: 500,
    isVisitor: true,
    request: (count) => ({ path: ROUTES.login, body: { account: `nobody${count}`, password: 'wrong-123' } }),
  },
  'the synced workspace': { atOnce: 12, request: (count) => WORKSPACE[count % WORKSPACE.length]!(count) },
  holdings: {
    atOnce: 8,
    request: (count) => {
      const id = `h${count}`
      const named = { symbol: '600519.SH', name: 'Share', market: 'SH', status: 'active', createdAt: 1, updatedAt: 1 }
      return { path: `${ROUTES.review}/holdings/${id}`, ...write(count, { holding: { ...named, id, trades: TRADES } }) }
    },
  },
  'notes of the day': {
    atOnce: 8,
    request: (count) => {
      const content = `${count}\n`.repeat(MAX_NOTE_OF_DAY_LENGTH / `${count}\n`.length)
      const date = dateKeyOfDay(TODAY - (count % 1000))
      return { path: `${ROUTES.review}/days/${date}/notes/plan`, ...write(count, { content, madeFrom: '' }) }
    },
  },
  'reviews of holdings on one day': {
    atOnce: 8,
    request: (count) => {
      const path = `${ROUTES.review}/days/${dateKeyOfDay(TODAY)}/holding-reviews/h${count}`
      const review = { id: `hr-${count}`, conclusion: 'x'.repeat(20_000), createdAt: 1, updatedAt: 1 }
      return { path, ...write(count, { review }) }
    },
  },
  'support tickets': {
    atOnce: 8,
    request: (count) => {
      const ticket = { subject: 'Many', content: 'x'.repeat(2000), category: 'bug' }
      return { path: ROUTES.tickets, body: count % 2 ? ticket : undefined }
    },
  },
  // Its rules go on after the attack, so it comes last.
  'long scripts in alerts': {
    atOnce: 1,
    request: () => {
      const alerts = listOf(LONG_SCRIPTS, (index) => {
        return ruleOf(`long ${index}`, 'script', { timeframe: '1m', scriptCode: LONG_SCRIPT })
      })
      return { path: ROUTES.alertsSync, body: { alerts } }
    },
  },
}

function listOf<Item>(length: number, itemAt: (index: number) => Item): Item[] {
  return Array.from({ length }, (_, index) => itemAt(index))
}
