// What the evening review stores, and sound requests about it.
import { vi } from 'vitest'
import { SHARE } from '#local-services/data/dataService.testing.ts'
import { condition } from '#local-services/operations/canvases/library/presets.ts'
import type { TestServices } from '#local-services/services.testing.ts'
import { newBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import type { ReviewCanvas } from '#packages/core/canvas/ReviewCanvas.ts'
import type { HoldingDay } from '#packages/core/review/records/HoldingDay.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { HoldingDayAnswer, ShotAnswer } from '#packages/core/wire/holdingDays.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { REVIEW_CANVASES_ROOT } from '#packages/core/wire/reviewCanvases.ts'
import type { Sample, Target } from './Target.ts'

const HOLDING_DAYS = `${ROUTES.review}/holding-days`
const SYMBOL = '600519.SH'
const FIELD = { id: 'pctChg', args: [] }
const AVERAGE = { mode: 'field' as const, field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 }
/** A white pixel. */
const IMAGE = {
  mime: 'image/png',
  data: 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
}

/** In an order in which each is accepted. */
export function reviewSamples(text: string): Sample[] {
  const day = `${ROUTES.review}/days/2026-03-02`
  const trade = { id: 't-1', kind: 'trade', side: 'buy', date: '2026-03-02', price: 10, quantity: 100, note: text }
  const times = { createdAt: 1, updatedAt: 1 }
  const holding = { symbol: SYMBOL, name: text, market: 'SH', status: 'active', trades: [trade], ...times }
  const review = { id: 'r', conclusion: text, decision: 'hold', ...times }
  const entry = { date: '2026-03-02', ts: 1, type: 'deposit', amount: 5, note: text }
  const samples: Sample[] = [
    ['PUT', `${ROUTES.review}/holdings/holding`, { holding, changed: ['trades/t-1', 'name'] }],
    ['PUT', `${ROUTES.review}/capital/deposit`, { entry }],
    ['PUT', `${day}/notes/plan`, { content: text, madeFrom: '' }],
    ['PUT', `${day}/workflow`, { workflow: { battleMemo: text }, changed: ['battleMemo'] }],
    ['PUT', `${day}/holding-reviews/holding`, { review, changed: ['conclusion'] }],
    ['POST', `${day}/complete`, { clientMutationId: 'm', payload: { completedAt: 1, notes: text } }],
    ['POST', `${day}/reopen`, {}],
  ]
  return samples.map(([method, path, body], index) => {
    const id = `${text} ${index}`
    return [method, path, { ...body, writeId: id, series: id, ts: index }]
  })
}

/** Confirms a day, and begins to correct it with another screenshot. Returns both states. */
export async function recordHoldingDay(services: TestServices, token: string, name: string): Promise<HoldingDay[]> {
  const rows = [{ symbol: SYMBOL, name, quantity: 100, cost: 9, price: 10, marketValue: 1000 }]
  const reading = vi.spyOn(services.operations.screenshots, 'read').mockResolvedValue({ rows, isCut: false })
  const shoot = async (requestId: string) => {
    const body = { requestId, image: IMAGE }
    return (await services.call<ShotAnswer>(`${HOLDING_DAYS}/shots`, { token, body })).day
  }
  const { day, revision } = await shoot('first')
  const path = `${HOLDING_DAYS}/${day}/confirm`
  const confirmed = await services.call<HoldingDayAnswer>(path, { token, body: { revision, absent: [] } })
  const draft = await shoot('second')
  reading.mockRestore()
  return [confirmed.day, draft]
}

export function holdingDaySamples([confirmed, draft]: HoldingDay[]): Sample[] {
  const { day, revision } = draft!
  const rows = [{ name: 'Text', symbol: SYMBOL, quantity: 200, cost: 8 }]
  const samples: Sample[] = [
    ['GET', '?before=2026-03-03&limit=5'],
    ['POST', '/shots', { requestId: 'third', image: IMAGE }],
    ['PUT', `/${day}`, { revision, rows }],
    ['POST', `/${day}/confirm`, { revision, absent: [{ symbol: SYMBOL, isHeld: true }] }],
    ['POST', `/${day}/overrule`, { revision: confirmed!.revision, symbols: [SYMBOL] }],
  ]
  return samples.map(([method, path, body]) => [method, HOLDING_DAYS + path, body])
}

/** Stores a canvas and runs it to its end. */
export async function runCanvas(target: Target, token: string, name: string): Promise<ReviewCanvas> {
  const call = <Data>(path: string, body?: unknown) =>
    target.services.call<Data>(REVIEW_CANVASES_ROOT + path, { token, body })
  // The first reading also stores the official ones.
  await call('')
  const blocks = [
    newBlock([], 'pick', { symbols: [{ instrumentId: SHARE, code: SYMBOL, name }] }),
    { ...newBlock([], 'prompt'), prompt: name },
  ]
  const source = { source: 'draft', presetId: null, draft: { name, blocks } }
  const { id, version } = await call<ReviewCanvas>('', { requestId: 'canvas', ...source })
  await call(`/${id}:run`, { requestId: 'run', version })
  await target.settle()
  return call(`/${id}`)
}

export function canvasSamples({ id, version }: ReviewCanvas, turnId: string): Sample[] {
  const children = [
    condition('price', 'price', 'gt', { value: null, rhs: AVERAGE }),
    condition('change', 'pctChg', 'gte', { value: null, rank: { within: 'market', top: null, pct: 70 } }),
  ]
  const filter = {
    ...newBlock([], 'filter'),
    where: { ...EMPTY_ROOT, children },
    gate: [condition('up', 'advancers', 'gt')],
  }
  const sort = newBlock([], 'sort', { by: { token: 'pctChg', order: 'desc' }, keep: 10 })
  const blocks = [newBlock([], 'market'), filter, sort, { ...newBlock([], 'prompt'), prompt: 'Which are strong?' }]
  const draft = { name: 'Text', blocks }
  const sentence = { requestId: 'text', text: 'up more than 2%', canvasId: id, blockUid: filter.uid }
  const samples: Sample[] = [
    ['POST', '', { requestId: 'other', source: 'draft', presetId: null, draft }],
    ['POST', '', { requestId: 'official', source: 'preset', presetId: 'my-holdings', draft: null }],
    ['PUT', `/${id}`, { baseVersion: version, ...draft }],
    ['POST', '/catalog:sample', { canvasId: id, blocks, uid: filter.uid, distributions: [FIELD] }],
    ['POST', '/catalog:compile', sentence],
    ['POST', `/${id}:run`, { requestId: 'again', version }],
    ['GET', `/${id}/runs?limit=5`],
  ]
  return [
    ...samples.map(([method, path, body]): Sample => [method, REVIEW_CANVASES_ROOT + path, body]),
    ['POST', `${CHART_AGENT_ROOT}/turns/${turnId}:toWorkflow`, {}],
  ]
}
