// Measures one journey from end to end: the picker opens, its lists load, the user clicks an instrument, and the chart
// draws it. All steps carry the identifier of one interaction, and travel in batches. Nothing here throws or waits.
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { normalizeCodeForMarket } from '#packages/core/instruments/spelling/normalizeCodeForMarket.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { toCanonicalTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { env } from '#services/config/env.ts'
import { readPickerMarketEvent, type PickerMarketEvent } from './PickerMarketEvent.ts'
import { trackEvent } from './trackEvent.ts'

const MAX_QUEUED = 100
const FLUSH_DELAY_MS = 5000
const CLICK_MEMORY_MS = 120_000
const RENDER_ACK_DELAY_MS = 3000
/**
 * Case matters here, as 1m is a minute and 1M a month.
 */
const TIMEFRAME_BUCKETS = '1m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 1w 1M custom'.split(' ')
/**
 * The count cannot start with a zero, so custom_15m matches and custom_0m does not.
 */
const CUSTOM_TIMEFRAME = /^custom_[1-9]\d*[mHDWM]$/
const FUTURES_SUFFIX = /\.FUTURES$/i

export type PickerPlace = Pick<
  PickerMarketEvent,
  'categoryKey' | 'categoryLabel' | 'subcategoryKey' | 'subcategoryLabel'
>

interface PickerClick extends PickerPlace {
  interactionId: string
  symbol: string
  symbolName: string
  clickedAt: number
}

interface KlineRender {
  interactionId: string
  symbol: string
  timeframe: string
}

interface RenderWatch {
  key: string
  timer: Timer
}

/**
 * Accepted events that are not yet handed over for sending, oldest first.
 */
let queue: PickerMarketEvent[] = []
let interaction: { id: string; startedAt: number } | undefined
let isFlushing = false
const flushTimer = new Timer()
/**
 * Keyed by symbolKeyOf, so a later click on the same instrument replaces the earlier one. An
 * expired click stays until it is looked up.
 */
const clicks = new Map<string, PickerClick>()
/** The renders that are waited for. A successful one strikes off the watches of its key. */
const renderWatches = new Set<RenderWatch>()

// Ending the watches and the flush timer matters as much as emptying the data: a timer left
// running would record or send something after the reset.
onStartFresh(() => {
  queue = []
  interaction = undefined
  isFlushing = false
  flushTimer.clear()
  clicks.clear()
  renderWatches.forEach(endWatch)
})

export function beginPickerInteraction(): string {
  // Browsers offer randomUUID only in secure contexts, so elsewhere the time and a random suffix
  // make up the identifier.
  const id = globalThis.crypto?.randomUUID?.() ?? `picker-${Date.now()}-${Math.random().toString(36).slice(2)}`
  interaction = { id, startedAt: Date.now() }
  return id
}

export function currentPickerInteractionId(): string | undefined {
  return interaction?.id
}

export function closePickerInteraction(reason = 'close'): void {
  if (!interaction) return
  // The step must be recorded before the interaction is cleared, because recordPickerStep takes
  // the identifier from it. A second close finds no interaction and records nothing.
  recordPickerStep({ event: 'picker.close', result: 'success', reason, durationMs: Date.now() - interaction.startedAt })
  interaction = undefined
}

/** Records a step of the current interaction. Without one it does nothing. */
export function recordPickerStep(step: Omit<PickerMarketEvent, 'interactionId'>): void {
  if (interaction) recordPickerMarketEvent({ ...step, interactionId: interaction.id })
}

export function recordPickerSymbolClick(
  { code, market, name }: { code: string; market?: string; name?: string },
  place: PickerPlace,
): void {
  if (!interaction) return
  const click = { ...place, interactionId: interaction.id, symbol: code, symbolName: name ?? '' }
  // Charts ask by the qualified code. A list may show a bare one, such as 00700.
  const key = symbolKeyOf(toQualifiedCode({ code, market }))
  // Without a key the click cannot be looked up later, but its event is still recorded.
  if (key) clicks.set(key, { ...click, clickedAt: Date.now() })
  recordPickerMarketEvent({ ...click, event: 'picker.symbol.click', result: 'success' })
}

export function recentPickerClick(symbol: string): PickerClick | undefined {
  const key = symbolKeyOf(symbol)
  const click = clicks.get(key)
  // The limit is inclusive: a click exactly 120,000 ms old is still returned.
  if (!click || Date.now() - click.clickedAt <= CLICK_MEMORY_MS) return click
  clicks.delete(key)
  return undefined
}

/**
 * Every event enters the queue here, whether from a picker step, a click or an expired render
 * watch. An unusable event is dropped silently, before it can acknowledge a render or take up
 * room.
 */
export function recordPickerMarketEvent(given: PickerMarketEvent): void {
  const record = readPickerMarketEvent(given)
  if (!record) return
  const { event, result, interactionId, symbol, timeframe } = record
  if (event === 'market.kline.render' && result === 'success' && symbol && timeframe) {
    const rendered = renderKeyOf({ interactionId, symbol, timeframe })
    for (const watch of renderWatches) if (watch.key === rendered) endWatch(watch)
  }
  if (queue.length >= MAX_QUEUED) {
    // A full queue gives up its oldest success first, so that failures last longest. When there is
    // none, findIndex gives -1, which becomes 0, and the oldest entry goes instead.
    const oldestSuccess = queue.findIndex((queued) => queued.result === 'success')
    queue.splice(Math.max(0, oldestSuccess), 1)
  }
  queue.push(record)
  // Successes and cancellations wait for the batch delay. Any other result flushes at once and
  // takes all that is queued along.
  if (result === 'success' || result === 'client_cancelled') scheduleFlush()
  else void flush()
}

/**
 * Reports a failure unless the chart acknowledges, within the delay, that it has drawn the bars it is about to be given.
 * Returns what ends the wait.
 */
export function watchKlineRenderAck({
  delayMs = RENDER_ACK_DELAY_MS,
  ...render
}: KlineRender & { rowCount: number; delayMs?: number }): Release {
  const startedAt = Date.now()
  // The key is fixed now, and only a successful render event with the same interaction, instrument
  // and timeframe ends the wait. An acknowledgement from before this call does not count, so start
  // the watch before the chart gets the bars.
  const watch = { key: renderKeyOf(render), timer: new Timer() }
  renderWatches.add(watch)
  watch.timer.start(delayMs, () => {
    renderWatches.delete(watch)
    recordPickerMarketEvent({
      ...render,
      event: 'market.kline.render',
      result: 'technical_failure',
      failureClass: 'frontend_render_missing',
      stage: 'response_success_render_missing',
      reason: 'kline_response_committed_without_render_ack',
      durationMs: Date.now() - startedAt,
      clientVersion: env.APP_VERSION,
    })
  })
  return () => endWatch(watch)
}

export function normalizeObservabilityTimeframe(value: unknown): string | undefined {
  const text = trimmedText(value)
  if (!text) return undefined
  // Answered before any normalizing, so that a month keeps its capital M.
  if (text === '1M') return text
  if (CUSTOM_TIMEFRAME.test(text)) return 'custom'
  const canonical = toCanonicalTimeframe(text)
  // The canonical month, 1mo, is reported as 1M. A timeframe outside the buckets, such as 3d,
  // gives undefined.
  return canonical === '1mo' ? '1M' : TIMEFRAME_BUCKETS.find((bucket) => bucket === canonical)
}

/** The `errorCode` of a failure. */
export function errorNameOf(failure: unknown): string {
  return (failure instanceof Error && failure.name) || 'UNKNOWN'
}

function scheduleFlush(): void {
  // A pending timer is not restarted, so a steady stream of events cannot postpone the batch:
  // events at 0 s and 4 s both leave at 5 s.
  if (!flushTimer.isPending) flushTimer.start(FLUSH_DELAY_MS, () => void flush())
}

/**
 * Only one flush runs at a time. The queue is emptied before the wait, so events recorded
 * meanwhile, failures included, collect there and get a new timer when the flush ends.
 */
async function flush(): Promise<void> {
  if (isFlushing || queue.length === 0) return
  flushTimer.clear()
  isFlushing = true
  await Promise.all(queue.splice(0).map(({ event, ...fields }) => trackEvent(event, 'picker_market', fields)))
  isFlushing = false
  if (queue.length > 0) scheduleFlush()
}

function endWatch(watch: RenderWatch): void {
  watch.timer.clear()
  renderWatches.delete(watch)
}

/**
 * The instrument is compared by its normalized key, but the timeframe as it is written, so the
 * watch and the acknowledgement must spell it alike.
 */
function renderKeyOf({ interactionId, symbol, timeframe }: KlineRender): string {
  return [interactionId, symbolKeyOf(symbol), timeframe].join('|')
}

function symbolKeyOf(symbol: string): string {
  const text = symbol.trim()
  // Futures codes go through their own market's normalization, without the suffix. If that yields
  // nothing, the code in capitals serves as the key.
  if (!FUTURES_SUFFIX.test(text)) return symbolCodeKey(text)
  const code = text.replace(FUTURES_SUFFIX, '')
  return normalizeCodeForMarket(code, 'FUTURES') ?? code.toUpperCase()
}
