// Opens instruments on charts. Only the newest open counts: it aborts the one that is still being resolved.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import {
  MarketInstrumentResolutionError,
  resolveInstrumentStatus,
  type InstrumentResolver,
} from '#market-data/instruments/resolveInstrument.ts'
import {
  isInstrumentUnsupported,
  warnUnsupportedInstrument,
} from '#market-data/instruments/sources/isInstrumentUnsupported.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { readStockDetails } from '#packages/core/instruments/readStockDetails.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { excludeFromPersistence } from '#state/workspace/persistAppStoreKey.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { chartCellSymbol, ownSymbolOf } from './chartSlots.ts'
import type { Transience } from './gridSlice.ts'

/** An open that is quicker than this shows no sign of waiting, which would only flicker. */
const OPEN_INDICATOR_DELAY_MS = 200

type OpenResult = 'opened' | 'unresolved' | 'superseded'

interface OpenSymbolOptions {
  /** The active chart when absent. */
  chartIndex?: number
  transient?: Transience
  /** When true, nothing is opened: the call only tells whether the instrument could be. */
  checkOnly?: boolean
  /** False suppresses the warning about an instrument that cannot be opened. */
  notify?: boolean
  /** Names the instrument in that warning. */
  label?: string
  resolver?: InstrumentResolver
}

interface SelectSymbolOptions extends OpenSymbolOptions {
  /**
   * Says why the record needs no resolving; the chart then shows it before the call returns. "startup" is the symbol
   * that the page picks for an empty workspace. It is transient, or it would replace the user's own at their sign-in.
   */
  trusted?: 'startup' | 'restore' | 'checked' | 'catalog'
}

interface OpenIndicator {
  /** An opening takes long enough to be shown. */
  isWaiting: boolean
  /** Null while it is still being looked up. */
  opening: StockInfo | null
}

const NOTHING_OPENS: OpenIndicator = { isWaiting: false, opening: null }

export const useOpenIndicatorStore = create<OpenIndicator>(() => NOTHING_OPENS)

interface Open extends AbortController {
  chartIndex?: number
  symbol?: StockInfo
}

let currentOpen: Open | undefined
let addressSymbol: StockInfo | undefined
let confirmLeavingQuestion = () => Promise.resolve(true)

onStartFresh(() => {
  abortSymbolOpen()
  addressSymbol = undefined
})

/** `confirm` asks the user before another instrument ends the question that they are trading on. */
export function provideQuestionGuard(confirm: () => Promise<boolean>): void {
  confirmLeavingQuestion = confirm
}

/**
 * The way to open what a user has picked. An instrument that the catalogue does not know, or for which the edition has no
 * data, is "unresolved" too.
 */
export async function selectChartSymbol(symbol: StockInfo, options: SelectSymbolOptions = {}): Promise<OpenResult> {
  if (!options.trusted && isInstrumentUnsupported(symbol)) {
    if (options.notify !== false) warnUnsupportedInstrument(symbol)
    return 'unresolved'
  }
  const endsQuestion = useAppStore.getState().replayTrainingGuard.active && !options.checkOnly
  if (endsQuestion && options.trusted !== 'restore' && !(await confirmLeavingQuestion())) return 'superseded'
  if (!options.trusted) {
    return openSymbolWithResolution(symbol, options).catch((error) => {
      if (!(error instanceof MarketInstrumentResolutionError)) throw error
      return refuse('stateUi.symbol.notFound', symbol, options)
    })
  }
  if (options.checkOnly) return 'opened'
  abortSymbolOpen()
  const { activeChartIndex } = useAppStore.getState()
  const { chartIndex = activeChartIndex, transient = options.trusted === 'startup' && 'startup' } = options
  if (options.trusted !== 'startup' && options.trusted !== 'restore') recordPick(chartIndex, symbol)
  if (options.trusted === 'checked') bringIntoView(chartIndex, symbol)
  show(chartIndex, symbol, transient)
  return 'opened'
}

/** Rejects when the instrument cannot be resolved. */
export async function openSymbolWithResolution(
  symbol: StockInfo,
  options: OpenSymbolOptions = {},
): Promise<OpenResult> {
  const { chartIndex = useAppStore.getState().activeChartIndex, transient } = options
  const { open, end } = begin(chartIndex, symbol)
  try {
    const { status, instrumentId } = await resolveInstrumentStatus(symbol, options.resolver, open.signal)
    if (open.signal.aborted) return 'superseded'
    if (status === 'inactive') return refuse('stateUi.symbol.inactive', symbol, options)
    const resolved = withDetails(symbol, { instrumentId })
    if (options.checkOnly) return 'opened'
    recordPick(chartIndex, symbol)
    bringIntoView(chartIndex, symbol)
    show(chartIndex, resolved, transient)
    return 'opened'
  } catch (error) {
    if (open.signal.aborted || isAbortError(error)) return 'superseded'
    throw error
  } finally {
    end()
  }
}

/**
 * Opens an instrument that has still to be looked up. From the call on, this is the newest open, on the chart that is active
 * now. `onMissing` is called when `lookUp` finds none, unless another open has begun since.
 */
export async function openLookedUpSymbol(
  lookUp: (signal: AbortSignal) => Promise<StockInfo | null | undefined>,
  { onMissing, ...options }: SelectSymbolOptions & { onMissing?: () => void } = {},
): Promise<OpenResult> {
  const { chartIndex = useAppStore.getState().activeChartIndex } = options
  const { open, end } = begin(chartIndex)
  try {
    const symbol = await lookUp(open.signal)
    if (open.signal.aborted) return 'superseded'
    // Without a name the record is a guess, which the workspace must not keep.
    if (symbol) return await selectChartSymbol(symbol, { transient: !symbol.name, ...options, chartIndex })
    onMissing?.()
    return 'unresolved'
  } catch (error) {
    if (open.signal.aborted || isAbortError(error)) return 'superseded'
    throw error
  } finally {
    end()
  }
}

/** What the chart shows, or will as soon as it has been looked up. */
export function openingSymbolOf(chartIndex: number): StockInfo | undefined {
  return currentOpen?.chartIndex === chartIndex ? currentOpen.symbol : undefined
}

function begin(chartIndex: number, symbol?: StockInfo) {
  abortSymbolOpen()
  const open: Open = (currentOpen = Object.assign(new AbortController(), { chartIndex, ...(symbol && { symbol }) }))
  const showOpening = () =>
    open === currentOpen && useOpenIndicatorStore.setState({ isWaiting: true, opening: symbol ?? null })
  const timer = setTimeout(showOpening, OPEN_INDICATOR_DELAY_MS)
  const end = () => {
    clearTimeout(timer)
    if (open === currentOpen) endOpen()
  }
  return { open, end }
}

/** Whether an instrument is still being looked up. Opening or checking another one would end that. */
export function isSymbolOpening(): boolean {
  return currentOpen !== undefined
}

export function abortSymbolOpen(): void {
  currentOpen?.abort()
  endOpen()
}

/** Opens the symbol that the page's address names. If it comes before the workspace has loaded, it replaces the stored one. */
export function openSymbolFromAddress(symbol: StockInfo, options: OpenSymbolOptions = {}): Promise<OpenResult> {
  addressSymbol = symbol
  return selectChartSymbol(symbol, { ...options, chartIndex: 0 })
}

export function isSymbolFromAddress(symbol: StockInfo | null): boolean {
  return isSameInstrument(symbol, addressSymbol)
}

/** For a page that has one chart, whatever the workspace shows elsewhere. */
export function showSingleChart(): void {
  excludeFromPersistence(
    'chartLayout',
    'activeChartIndex',
    'chartOverrides',
    'chartBorrowedSymbols',
    'chartTimeframeOverrides',
  )
  useAppStore.getState().setChartLayout({ rows: 1, cols: 1 })
  useAppStore.getState().setActiveChartIndex(0)
}

/** Shows a symbol in a chart tab. From then on, neither its symbol nor its timeframe is stored as the user's own. */
export function setChartOnlySymbol(symbol: StockInfo): void {
  excludeFromPersistence('currentSymbol', 'timeframe')
  void selectChartSymbol(symbol, { chartIndex: 0, trusted: 'restore' })
}

/**
 * Adds what the catalogue knows to a chart's symbol, if the chart still shows the symbol with that canonical key.
 * Returns whether the record was replaced.
 */
export function updateChartSymbol(chartIndex: number, symbolKey: string, details: Partial<StockInfo>): boolean {
  const state = useAppStore.getState()
  const symbol = chartCellSymbol(state, chartIndex)
  if (!symbol || canonicalSymbolKey(symbol) !== symbolKey) return false
  const updated = withDetails(symbol, details)
  if (updated === symbol) return false
  const transient = chartIndex === 0 ? state.currentSymbolTransient : chartIndex in state.chartTransientOverrides
  state.setChartSymbolAt(chartIndex, updated, { transient, addsDetails: true })
  return true
}

/** Code, market and type stay as they are. Returns the same record when nothing is new. */
function withDetails(symbol: StockInfo, details: Partial<StockInfo>): StockInfo {
  const { name = symbol.name } = details
  const merged = { ...symbol, name, ...readStockDetails(details) }
  return isSameStoredValue(merged, symbol) ? symbol : merged
}

function recordPick(chartIndex: number, symbol: StockInfo): void {
  const isAnother = !isSameInstrument(symbol, ownSymbolOf(useAppStore.getState(), chartIndex))
  if (isAnother && symbol !== addressSymbol) recordFirstRunAction('pick-stock')
}

/** After a reload, the address only names what the main chart shows anyway, and the user may be on another one. */
function bringIntoView(chartIndex: number, symbol: StockInfo): void {
  const { currentSymbol, bringChartIntoView } = useAppStore.getState()
  const isRestored = symbol === addressSymbol && isSameInstrument(symbol, currentSymbol)
  if (!isRestored) bringChartIntoView(chartIndex)
}

function show(chartIndex: number, symbol: StockInfo, transient: Transience | undefined): void {
  useAppStore.getState().setChartSymbolAt(chartIndex, symbol, { transient })
  eventBus.emit('workspace:symbol-opened', { chartIndex })
}

function endOpen(): void {
  currentOpen = undefined
  if (useOpenIndicatorStore.getState().isWaiting) useOpenIndicatorStore.setState(NOTHING_OPENS)
}

function refuse(messageKey: string, symbol: StockInfo, { notify, label }: OpenSymbolOptions): 'unresolved' {
  const message = t(messageKey, { name: label || instrumentDisplayName(symbol) || symbol.code })
  if (notify !== false) eventBus.emit('store:toast', { type: 'warning', message })
  return 'unresolved'
}
