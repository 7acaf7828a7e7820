// The scan of many strategies on stocks of the watchlist: its settings, its progress and its last result.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { backtestSettingsOf, type BacktestSettings } from '#scripts/run/BacktestReport.ts'
import { followBusyWork } from '#services/BusyWorkRegistry.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { isInWatchlistGroup, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS, type WatchlistSlice } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isAheadOfReplay, scanCutoffOf } from './openScanRow.ts'
import { CROSS_SCAN_KEY, loadPersistedCrossScan, persistScan, type PersistedCrossScan } from './persistedScans.ts'
import { loadScanBars, runScan, type ScanRow } from './runScan.ts'
import {
  DEFAULT_SCAN_CHOICES,
  hasInvalidDates,
  scanWindowOf,
  selectScanStrategies,
  settleScanChoices,
  warnOfNoStrategies,
  type ScanChoices,
} from './scanChoices.ts'
import {
  countOmissions,
  sortScanRows,
  type CrossScanResult,
  type ScannedSpan,
  type ScanOmission,
  type ScanSortKey,
} from './scanResults.ts'

/**
 * The limit on stocks for one scan. handleTriggerCompute cuts longer lists itself, so a caller
 * that passes more gets the first ten scanned and no error.
 */
export const MAX_CROSS_SCAN_STOCKS = 10
/**
 * The most rows that a result keeps. foundCount holds the number before the cut, so the panel can
 * tell that there were more.
 */
const MAX_ROWS = 100

interface CrossScanState {
  /** As the user left them. `settleScanChoices` fits them to the stocks. */
  choices: ScanChoices
  crossScanGroupId: string
  crossScanSortBy: ScanSortKey
  crossScanComputing: boolean
  /** 0 to 100. */
  crossScanComputeProgress: number
  result: PersistedCrossScan | undefined
  /**
   * Set once the stored result has been looked up, or once a scan has produced a newer one. From
   * then on nothing is read from storage, which keeps an older result from replacing a newer.
   */
  crossScanHydrated: boolean
  showCrossScanConfig: boolean
  showCrossScanPanel: boolean
}

/**
 * Also the state that forget returns to. As crossScanHydrated is false in it, the next opening
 * reads the result of the user who is then signed in.
 */
const INITIAL_STATE: CrossScanState = {
  choices: DEFAULT_SCAN_CHOICES,
  crossScanGroupId: ALL_GROUPS,
  crossScanSortBy: 'compositeScore',
  crossScanComputing: false,
  crossScanComputeProgress: 0,
  result: undefined,
  crossScanHydrated: false,
  showCrossScanConfig: false,
  showCrossScanPanel: false,
}

/**
 * The store holds data alone. The actions are functions of this module that work through get and
 * set, so they can be called outside React.
 */
export const useCrossScan = create(() => INITIAL_STATE)
const { getState: get, setState: set } = useCrossScan

/**
 * The controller of the scan in progress. It also serves as the scan's identity: a scan that no
 * longer finds its own controller here has been dropped and must not write its result.
 */
let running: AbortController | undefined

onUserNamespaceChange(forget)
onStartFresh(forget)
followBusyWork(useCrossScan, ({ crossScanComputing }) => crossScanComputing, {
  reason: 'cross-scan',
  describe: () => t('scriptStudio.crossScanner.crossRank'),
})

export const setCrossScanChoices = (choices: ScanChoices) => set({ choices })
export const handleCrossScanGroupChange = (crossScanGroupId: string) => set({ crossScanGroupId })
export const setCrossScanSortBy = (crossScanSortBy: ScanSortKey) => set({ crossScanSortBy })
/**
 * Sets both flags in one step, so the settings and the panel take turns; 'none' hides both.
 */
export const showCrossScanScreen = (screen: 'config' | 'panel' | 'none') =>
  set({ showCrossScanConfig: screen === 'config', showCrossScanPanel: screen === 'panel' })
/**
 * Sends the signal and leaves running in place. The scan clears it on its way out, and until then
 * a new one can't start.
 */
export const cancelCrossScan = () => running?.abort()

export function getGroupStocks(
  { watchlist, watchlistGroupAssign }: Pick<WatchlistSlice, 'watchlist' | 'watchlistGroupAssign'>,
  groupId: string,
): readonly StockInfo[] {
  return watchlist.filter((item) => groupId === ALL_GROUPS || isInWatchlistGroup(watchlistGroupAssign, item, groupId))
}

/** Shows the running scan, or the last result unless that would tell a replay's ending, or else the settings. */
export async function openCrossScan(): Promise<void> {
  await restoreCrossScan()
  const { crossScanComputing, result } = get()
  const isResultApt =
    result && !result.results.some((row) => isAheadOfReplay({ ...row, stock: result.stocks[row.stockCode]! }))
  showCrossScanScreen(crossScanComputing || isResultApt ? 'panel' : 'config')
}

/** Reads the user's last result and its settings, once. */
async function restoreCrossScan(): Promise<void> {
  if (get().crossScanHydrated) return
  // Taken before the wait, so that the check after it can tell whether the account changed in
  // between.
  const context = persistenceManager.captureNamespaceContext()
  const result = await loadPersistedCrossScan()
  // During the wait the user may have changed or a scan may have finished. In both cases the
  // loaded result is dropped. After a change of user the flag stays unset, so the next opening
  // tries again.
  if (!persistenceManager.isCurrent(context) || get().crossScanHydrated) return
  // Just the scan window and the sort key come from the stored result; the chosen strategies stay
  // as they are.
  if (result) set({ result, choices: { ...get().choices, ...scanWindowOf(result) }, crossScanSortBy: result.sortBy })
  set({ crossScanHydrated: true })
}

/**
 * Removes the result from storage and from the store. The choices, the group and the sort key
 * remain for the next scan.
 */
export function resetCrossScan(): void {
  void persistenceManager.remove(CROSS_SCAN_KEY)
  set({ result: undefined, crossScanComputeProgress: 0, showCrossScanPanel: false })
}

/** Scans the first ten of these watchlist keys. Without keys it takes the stocks of the last scan. */
export async function handleTriggerCompute(keys: readonly string[] = get().result?.activeCodes ?? []): Promise<void> {
  // From here to the line that sets running there is no await, so two quick calls can't both get
  // through.
  if (running) return
  const activeCodes = keys.slice(0, MAX_CROSS_SCAN_STOCKS)
  const watched = new Map(useAppStore.getState().watchlist.map((item) => [watchlistEntryKey(item), item]))
  // Takes the stocks in the order of the keys and skips keys that the watchlist no longer has.
  // Those are kept in unwatched and end up as omissions, with the key as their name.
  const stocks = activeCodes.flatMap((key) => watched.get(key) ?? [])
  const unwatched = activeCodes.filter((key) => !watched.has(key))
  // The fitted choices are used for this scan and not stored, so the user's own settings survive a
  // list of stocks that can't take them.
  const choices = settleScanChoices(get().choices, stocks)
  if (hasInvalidDates(choices)) return void notify.error(t('scriptStudio.hooks.customRangeInvalid'))
  if (activeCodes.length === 0) return void notify.warning(t('scriptStudio.hooks.selectStocksToRank'))
  const strategies = selectScanStrategies(useStrategyCatalog.getState().items, choices)
  if (strategies.length === 0) return warnOfNoStrategies(choices)

  const settings: BacktestSettings = { ...backtestSettingsOf(useScriptStore.getState()), tradeDirection: 'both' }
  const scan = (running = new AbortController())
  const { signal } = scan
  // Kept to see at the end, by identity, whether this scan has put a new result into the store.
  const resultBefore = get().result
  // Read once before the first load, so that each stock gets its replay cutoff from the same
  // state, even if the user moves on during the scan.
  const workspace = useAppStore.getState()
  const { klineAdjust: adjustment } = useChartPreferencesStore.getState()
  const spans: ScannedSpan[] = []
  set({ crossScanComputing: true, crossScanComputeProgress: 0, showCrossScanConfig: false, showCrossScanPanel: true })

  async function loadBars(stock: StockInfo) {
    const scanned = await loadScanBars(stock, choices, {
      replayCutoff: scanCutoffOf(stock, workspace),
      adjustment,
      signal,
    })
    // Each successful load adds its dates. The date range of the whole result is drawn from these,
    // whether or not a stock ends up with a row.
    if (scanned.ok) spans.push(scanned.span)
    return scanned
  }

  try {
    const onProgress = (crossScanComputeProgress: number) => set({ crossScanComputeProgress })
    const { rows, ...account } = await runScan({ stocks, strategies, settings, loadBars, signal, onProgress })
    // After a change of account the rows are nobody's.
    if (running !== scan || (account.stoppedEarly && rows.length === 0)) return
    // The cut goes by score, whatever order the panel shows. Of 130 rows the 100 with the best
    // scores stay, even if the user sorts by return.
    const sorted = sortScanRows(rows.map(toCrossScanResult), 'compositeScore')
    const results = sorted.slice(0, MAX_ROWS)
    // These stand last and so are the first to be cut, but not for a low score.
    const cutLookaheads = sorted.slice(MAX_ROWS).filter((row) => row.hasUnsafeLookahead)
    // The stock count includes keys that left the watchlist: of 3 keys with 1 unwatched it is 3,
    // and the panel reads 2 of 3. The trade date is the UTC day, so 2024-06-28 becomes 20240628.
    // The range runs from the earliest start to the latest end, found by sorting the dates as
    // text, and stays undefined if nothing was loaded.
    const result: PersistedCrossScan = {
      version: 1,
      savedAt: Date.now(),
      ...scanWindowOf(choices),
      ...account,
      omissions: [
        ...unwatched.map((stockName): ScanOmission => ({ reason: 'notInWatchlist', stockName })),
        ...account.omissions,
        ...cutLookaheads.map(({ stockCode, stockName, strategyId, strategyTitle }): ScanOmission => ({
          reason: 'lookahead',
          stock: stocks.find((stock) => watchlistEntryKey(stock) === stockCode),
          stockName,
          strategyId,
          strategyTitle,
        })),
      ],
      activeCodes,
      stocks: Object.fromEntries(stocks.map((stock) => [watchlistEntryKey(stock), stock])),
      sortBy: get().crossScanSortBy,
      batch: {
        tradeDate: new Date().toISOString().slice(0, 10).replaceAll('-', ''),
        stockCount: activeCodes.length,
        strategyCount: strategies.length,
        resultCount: results.length,
      },
      results,
      foundCount: rows.length,
      rangeStartDate: spans.map((span) => span.actualStartDate).sort()[0],
      rangeEndDate: spans
        .map((span) => span.actualEndDate)
        .sort()
        .at(-1),
    }
    // Setting the flag along with the result makes a restore that is still waiting give up its
    // older one.
    set({ result, crossScanHydrated: true })
    persistScan(CROSS_SCAN_KEY, result)
    if (rows.length === 0) warnOfNoResult(result)
  } finally {
    // After forget another scan may already be running, so a dropped scan must leave both the
    // controller and the state alone.
    if (running === scan) {
      running = undefined
      set({ crossScanComputing: false })
      // A scan that ends without a result must not leave the older one on screen, as if that were its answer.
      if (get().showCrossScanPanel && get().result === resultBefore) showCrossScanScreen('config')
    }
  }
}

/**
 * Flattens a row into plain fields for storage. stockCode is the watchlist key, the same one that
 * stocks in the result is keyed by, so the full instrument can be found again.
 */
function toCrossScanResult({ stock, strategy, figures, scanned }: ScanRow): CrossScanResult {
  return {
    strategyId: strategy.id,
    strategyTitle: strategy.title,
    stockCode: watchlistEntryKey(stock),
    stockName: instrumentDisplayName(stock),
    market: stock.market,
    timeFrame: scanned.bars.timeframe,
    ...figures,
    ...scanned.span,
  }
}

/**
 * Names the failures that explain an empty result. A count of 0 leaves false in the list, which
 * the filter removes: 2 failed fetches and no script error give one entry and no joining word.
 * Without failures the message goes out with no detail.
 */
function warnOfNoResult({ omissions, batch }: PersistedCrossScan): void {
  const fetchFailures = countOmissions(omissions, 'fetchFailed')
  const runFailures = countOmissions(omissions, 'scriptError')
  const failures = [
    fetchFailures > 0 && t('scriptStudio.hooks.fetchFailedSuffix', { count: fetchFailures }),
    runFailures > 0 && t('scriptStudio.hooks.execFailedSuffix', { count: runFailures }),
  ]
  const listed = failures.filter(Boolean).join(t('scriptStudio.hooks.listJoin'))
  const detail = listed && t('scriptStudio.hooks.crossNoResultDetail', { detail: listed })
  notify.warning(t('scriptStudio.hooks.crossNoResult', { count: batch.stockCount, detail }))
}

/**
 * The order matters. The abort needs the controller, so it comes before the clearing; with running
 * cleared, the old scan finds in its finally block that it is no longer the current one, and
 * leaves the fresh state untouched.
 */
function forget(): void {
  cancelCrossScan()
  running = undefined
  set(INITIAL_STATE)
}
