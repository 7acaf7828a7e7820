// The rank of many strategies on the main chart's instrument: its settings, its progress and its last result.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { backtestSettingsOf } from '#scripts/run/BacktestReport.ts'
import { STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { followBusyWork } from '#services/BusyWorkRegistry.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { isAheadOfReplay, scanCutoffOf } from './openScanRow.ts'
import { loadPersistedSingleRank, persistScan, SINGLE_RANK_KEY, type PersistedSingleRank } from './persistedScans.ts'
import { loadScanBars, runScan, type ScanBarsOutcome, type ScanRow } from './runScan.ts'
import {
  DEFAULT_SCAN_CHOICES,
  hasInvalidDates,
  scanWindowOf,
  selectScanStrategies,
  settleScanChoices,
  warnOfNoStrategies,
  type ScanChoices,
} from './scanChoices.ts'
import { countOmissions, type RankResult, type ScanSortKey } from './scanResults.ts'

/**
 * Shared state of the rank, which is held in a store outside the components, so a scan and its
 * progress outlive the screen that started it.
 */
interface RankScanState {
  /** As the user left them. `settleScanChoices` fits them to the instrument. */
  choices: ScanChoices
  rankDirection: BacktestTradeDirection
  rankSortKey: ScanSortKey
  rankRunning: boolean
  /** The running scan's instrument, which the chart may have left since. */
  rankRunningStock: StockInfo | undefined
  /** 0 to 100. */
  rankProgress: number
  result: PersistedSingleRank | undefined
  rankHydrated: boolean
  showRankConfig: boolean
  showRankPanel: boolean
}

const INITIAL_STATE: RankScanState = {
  choices: DEFAULT_SCAN_CHOICES,
  rankDirection: 'both',
  rankSortKey: 'totalReturnPct',
  rankRunning: false,
  rankRunningStock: undefined,
  rankProgress: 0,
  result: undefined,
  rankHydrated: false,
  showRankConfig: false,
  showRankPanel: false,
}

export const useRankScan = create(() => INITIAL_STATE)
/**
 * The functions below read and write through these two outside React. `set` merges, so a partial
 * object leaves the other fields as they were.
 */
const { getState: get, setState: set } = useRankScan

/**
 * The controller of the scan in progress, also used as its identity. A scan compares its own
 * controller with this one to learn whether it still owns the state.
 */
let running: AbortController | undefined

onUserNamespaceChange(forget)
onStartFresh(forget)
// The label is passed as a function, so its text is not fixed in one language when the module
// loads.
followBusyWork(useRankScan, ({ rankRunning }) => rankRunning, {
  reason: 'rank-scan',
  describe: () => t('scriptStudio.crossScanner.singleRank'),
})

export const setRankChoices = (choices: ScanChoices) => set({ choices })
export const setRankDirection = (rankDirection: BacktestTradeDirection) => set({ rankDirection })
export const setRankSortKey = (rankSortKey: ScanSortKey) => set({ rankSortKey })
/**
 * Both flags come from one argument, so the settings and the panel cannot both be open through
 * this call. 'none' closes both.
 */
export const showRankScreen = (screen: 'config' | 'panel' | 'none') =>
  set({ showRankConfig: screen === 'config', showRankPanel: screen === 'panel' })
/**
 * Sends the signal and leaves `running` set. The scan clears it in its own `finally`, so a new
 * scan cannot start before the old one has wound down.
 */
export const cancelRank = () => running?.abort()

/**
 * Shows the scan that is running, or the current instrument's last result unless that would tell a replay's ending.
 * Otherwise it shows the settings.
 */
export async function openRank(): Promise<void> {
  // Awaited first, because before the stored result is read `result` may be undefined and the
  // settings would open in its place.
  await restoreRankScan()
  const { rankRunning, result } = get()
  const isResultApt = result && isCurrentStock(result.stock) && !isAheadOfReplay(result)
  showRankScreen(rankRunning || isResultApt ? 'panel' : 'config')
}

export async function openRankSettings(): Promise<void> {
  useScriptStore.getState().setEditorVisible(true)
  await restoreRankScan()
  showRankScreen('config')
}

/** Reads the user's last result and its settings, once. */
async function restoreRankScan(): Promise<void> {
  if (get().rankHydrated) return
  // Noted before the read, so that a change of user during the wait can be recognised afterwards.
  const context = persistenceManager.captureNamespaceContext()
  const result = await loadPersistedSingleRank()
  // Drops what was read if the user has changed, or if a finished scan or a parallel call has
  // filled the state meanwhile. Without the second check an older stored result could overwrite a
  // newer one.
  if (!persistenceManager.isCurrent(context) || get().rankHydrated) return
  if (result) {
    // The saved window replaces the fields it shares with the choices, and the rest of the choices
    // stay.
    const choices = { ...get().choices, ...scanWindowOf(result) }
    set({ result, choices, rankDirection: result.direction, rankSortKey: result.sortKey })
  }
  // Set even when nothing was stored, so an empty storage is not read again at the next opening.
  set({ rankHydrated: true })
}

export function resetRankScan(): void {
  void persistenceManager.remove(SINGLE_RANK_KEY)
  set({ result: undefined, rankProgress: 0, showRankPanel: false })
}

export async function handleRankStrategies(): Promise<void> {
  // There is no `await` between this check and the assignment of `running`, so a second click
  // cannot slip in between and start another scan.
  if (running) return
  const stock = followedStock(useAppStore.getState(), STUDIO_CHART_INDEX)
  // With no instrument the choices are still settled, against an empty list, so that wrong dates
  // are reported before a missing instrument.
  const choices = settleScanChoices(get().choices, stock ? [stock] : [])
  if (hasInvalidDates(choices)) return void notify.error(t('scriptStudio.hooks.customRangeInvalid'))
  if (!stock) return void notify.error(t('scriptStudio.hooks.selectStock'))
  const strategies = selectScanStrategies(useStrategyCatalog.getState().items, choices)
  if (strategies.length === 0) return warnOfNoStrategies(choices)

  const direction = get().rankDirection
  // The direction is spread last and so wins over the one in the script's settings, which are
  // copied and not changed.
  const settings = { ...backtestSettingsOf(useScriptStore.getState()), tradeDirection: direction }
  const scan = (running = new AbortController())
  const { signal } = scan
  // Kept to tell in `finally`, by reference, whether this scan has put a new result in place.
  const resultBefore = get().result
  recordFirstRunAction('try-reverse')
  set({ rankRunning: true, rankRunningStock: stock, rankProgress: 0, showRankConfig: false, showRankPanel: true })
  try {
    // The bars are loaded ahead of the scan, so that a failed fetch or too few candles end it
    // before a strategy runs.
    const scanned = await loadScanBars(stock, choices, { replayCutoff: scanCutoffOf(stock), signal })
    if (signal.aborted) return
    // The chart may have moved to another instrument during the load. From here on a switch no
    // longer stops the scan, whose result carries its own `stock`.
    if (!isCurrentStock(stock)) return void notify.warning(t('scriptStudio.hooks.symbolSwitchedCancel'))
    if (!scanned.ok) return refuse(scanned)

    const onProgress = (rankProgress: number) => set({ rankProgress })
    // Hands the scan the bars that were just checked, in place of a second load.
    const loadBars = async () => scanned
    // A cancelled scan that already has rows goes on and is kept as a partial result. One without
    // rows is dropped.
    const { rows, ...account } = await runScan({ stocks: [stock], strategies, settings, loadBars, signal, onProgress })
    // After a change of account the rows are nobody's.
    if (running !== scan || (account.stoppedEarly && rows.length === 0)) return
    // Later spreads win, so the span of the loaded bars replaces any field of the same name from
    // the chosen window. `direction` is the one the rows were computed with, while the sort key is
    // read now, as the user may have changed it during the scan.
    const result: PersistedSingleRank = {
      version: 1,
      savedAt: Date.now(),
      ...scanWindowOf(choices),
      ...scanned.span,
      ...account,
      stock,
      direction,
      sortKey: get().rankSortKey,
      failedCount: countOmissions(account.omissions, 'scriptError'),
      hasRun: true,
      results: rows.map(toRankResult),
      windowCandleCount: scanned.bars.candles.length,
    }
    // Marking the state as hydrated keeps a pending read of the storage from replacing this
    // result.
    set({ result, rankHydrated: true })
    persistScan(SINGLE_RANK_KEY, result)
    if (rows.length === 0) warnOfNoResult(strategies.length, result.failedCount)
  } finally {
    // After `forget` a newer scan may be in progress. An older one that ends late must not clear
    // its controller or its progress flags.
    if (running === scan) {
      running = undefined
      set({ rankRunning: false, rankRunningStock: undefined })
      // A scan that ends without a result must not leave the older one on screen, as if that were its answer.
      if (get().showRankPanel && get().result === resultBefore) showRankScreen('config')
    }
  }
}

/**
 * Reads the workspace anew at each call, so after a wait it compares with the instrument on the
 * chart now.
 */
function isCurrentStock(stock: StockInfo): boolean {
  return isSameInstrument(followedStock(useAppStore.getState(), STUDIO_CHART_INDEX), stock)
}

/**
 * Flattens a row to the strategy's id and title plus its figures. A missing position size becomes
 * 0.
 */
function toRankResult({ strategy: { id, title }, figures }: ScanRow): RankResult {
  return { id, title, ...figures, positionSizePct: figures.backtestConfig.positionSizePct ?? 0 }
}

function refuse(failure: Exclude<ScanBarsOutcome, { ok: true }>): void {
  if (failure.reason === 'fetchFailed') notify.error(t('scriptStudio.hooks.fetchKlineFailed'))
  else if (failure.isRangeTooShort) notify.error(t('scriptStudio.hooks.rangeKlineInsufficient'))
  else notify.error(t('scriptStudio.hooks.klineInsufficient'))
}

/**
 * With 12 strategies of which 3 had a script error, the message gets `success` 9 and `failed` 3,
 * although none of the 12 gave a row.
 */
function warnOfNoResult(strategyCount: number, failed: number): void {
  if (failed === 0) notify.warning(t('scriptStudio.hooks.rankNoResult'))
  else notify.warning(t('scriptStudio.hooks.rankNoResultWithCounts', { success: strategyCount - failed, failed }))
}

/**
 * The abort must come before `running` is cleared, or there would be nothing left to abort.
 * Clearing it also disowns the scan, so its late rows are not stored. The reset makes
 * `rankHydrated` false, and the next opening reads the storage again.
 */
function forget(): void {
  cancelRank()
  running = undefined
  set(INITIAL_STATE)
}
