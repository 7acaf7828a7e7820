// The two rankings, each with what it says of its scan.
import type { Translate } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { openScanRow } from '#scripts/scans/openScanRow.ts'
import type { PersistedCrossScan, PersistedSingleRank } from '#scripts/scans/persistedScans.ts'
import type { ScanStrategy } from '#scripts/scans/scanChoices.ts'
import {
  countRanked,
  crossScanPositionLine,
  dropOutdatedRows,
  type CrossScanResult,
  type RankResult,
} from '#scripts/scans/scanResults.ts'
import {
  cancelCrossScan,
  resetCrossScan,
  setCrossScanSortBy,
  showCrossScanScreen,
  useCrossScan,
} from '#scripts/scans/useCrossScan.ts'
import { cancelRank, resetRankScan, setRankSortKey, showRankScreen, useRankScan } from '#scripts/scans/useRankScan.ts'
import { DIRECTION_LABEL_KEYS } from './RankConfigDialog.tsx'
import { ScanResultDialog, StrategyName, type ScanRanking } from './ScanResultDialog.tsx'

/**
 * While a rank runs, ranking stays undefined even if an older result is in the store, so that old
 * rows don't stand beside new progress. Afterwards the stored result goes through rankingOfRank at
 * each render, which means that an edit to the strategy catalogue is taken into account without a
 * new scan.
 */
export function RankPanel() {
  const { t } = useI18n()
  const { result, rankRunning, rankProgress, rankSortKey, rankRunningStock } = useRankScan()
  const strategies = useStrategyCatalog((state) => state.items)
  // The stock of a running rank comes first, because result may still hold the scan before it,
  // made on another stock. With neither of them the title gets no name.
  const stock = rankRunningStock ?? result?.stock
  return (
    <ScanResultDialog
      title={t('scriptStudio.crossScanner.rankTitle', { name: stock ? instrumentDisplayName(stock) : '' })}
      ranking={rankRunning ? undefined : result && rankingOfRank(result, strategies, t)}
      progress={rankProgress}
      sortKey={rankSortKey}
      onSort={setRankSortKey}
      onStop={cancelRank}
      onConfigure={() => showRankScreen('config')}
      onClear={resetRankScan}
      onClose={() => showRankScreen('none')}
    />
  )
}

/**
 * Works as RankPanel does, but the title is fixed, since the instruments have a column of their
 * own in this ranking.
 */
export function CrossScanPanel() {
  const { t } = useI18n()
  const { result, crossScanComputing, crossScanComputeProgress, crossScanSortBy } = useCrossScan()
  const strategies = useStrategyCatalog((state) => state.items)
  return (
    <ScanResultDialog
      title={t('scriptStudio.crossScanner.crossRank')}
      ranking={crossScanComputing ? undefined : result && rankingOfCrossScan(result, strategies, t)}
      progress={crossScanComputeProgress}
      sortKey={crossScanSortBy}
      onSort={setCrossScanSortBy}
      onStop={cancelCrossScan}
      onConfigure={() => showCrossScanScreen('config')}
      onClear={resetCrossScan}
      onClose={() => showCrossScanScreen('none')}
    />
  )
}

/**
 * Turns a stored rank into what the dialog shows. Both the rows and the ranked count come from
 * current, after dropOutdatedRows has compared them with the catalogue, so the count agrees with
 * the rows on screen. What that step leaves out is listed after the omissions of the scan itself.
 */
function rankingOfRank(result: PersistedSingleRank, strategies: ScanStrategy[], t: Translate): ScanRanking<RankResult> {
  const { timeFrame, direction, stoppedEarly } = result
  const current = dropOutdatedRows(result.results, (row) => row, strategies)
  return {
    facts: [
      translateTimeframeLabel(timeFrame, t),
      t(DIRECTION_LABEL_KEYS[direction]),
      t('scriptStudio.crossScanner.barCount', { count: formatCount(result.windowCandleCount) }),
      t('scriptStudio.crossScanner.rankedCount', { count: countRanked(current.rows) }),
    ],
    rows: current.rows,
    // The title names the one stock already.
    omissions: [...result.omissions, ...current.omissions].map((omission) => ({
      ...omission,
      stock: undefined,
      stockName: undefined,
    })),
    stoppedEarly,
    nameColumns: [
      {
        id: 'strategy',
        title: t('scriptStudio.common.strategy'),
        cell: (row) => <StrategyName id={row.id} row={row} />,
      },
    ],
    // A rank covers one stock, so the dates stand once on the result and each row gets the same
    // span.
    spanOf: () => result,
    // The spread order matters: fields of the row win over fields of the same name on the result,
    // and strategyId and tradeDirection are set last. The direction is the one the rank ran with,
    // not the one chosen in the settings since.
    onOpen: (row) =>
      void openScanRow({ ...result, ...row, strategyId: row.id, tradeDirection: direction }, () =>
        showRankScreen('none'),
      ),
  }
}

/**
 * Does for many stocks what rankingOfRank does for one. Where more rows were found than stored,
 * the facts give both numbers: 130 found and 100 kept reads as the best 100 of 130. Otherwise they
 * count the ranked rows that are still current.
 */
function rankingOfCrossScan(
  result: PersistedCrossScan,
  strategies: ScanStrategy[],
  t: Translate,
): ScanRanking<CrossScanResult> {
  const { batch, foundCount, stocks, explicitFields, stoppedEarly } = result
  // These rows name their strategy strategyId and strategyTitle, so they are mapped to the id and
  // title that dropOutdatedRows compares.
  const current = dropOutdatedRows(
    result.results,
    (row) => ({ id: row.strategyId, title: row.strategyTitle }),
    strategies,
  )
  // An omission without a strategy title concerns a whole stock. With 10 stocks in the batch and 2
  // such omissions the facts say 8 of 10; omissions of single strategies don't lower the number.
  const omittedStockCount = result.omissions.filter(({ strategyTitle }) => strategyTitle === undefined).length
  return {
    facts: [
      translateTimeframeLabel(result.timeFrame, t),
      omittedStockCount > 0
        ? t('scriptStudio.crossScanner.stocksOfTotal', {
            count: batch.stockCount - omittedStockCount,
            total: batch.stockCount,
          })
        : t('scriptStudio.runConfig.shared.totalCount', { count: batch.stockCount }),
      t('scriptStudio.runConfig.shared.totalStrategies', { count: batch.strategyCount }),
      foundCount > batch.resultCount
        ? t('scriptStudio.crossScanner.bestOfTotal', { count: batch.resultCount, total: foundCount })
        : t('scriptStudio.crossScanner.rankedCount', { count: countRanked(current.rows) }),
      crossScanPositionLine(current.rows, t),
    ].filter(Boolean),
    rows: current.rows,
    omissions: [...result.omissions, ...current.omissions],
    stoppedEarly,
    nameColumns: [
      {
        id: 'stock',
        isShortName: true,
        title: t('scriptStudio.crossScanner.instrument'),
        // The lookup can't miss for a scan made by handleTriggerCompute, as it builds both
        // stockCode and the keys of stocks with watchlistEntryKey.
        cell: (row) => <span title={row.stockCode}>{instrumentDisplayName(stocks[row.stockCode]!)}</span>,
      },
      {
        id: 'strategy',
        title: t('scriptStudio.common.strategy'),
        cell: (row) => <StrategyName id={row.strategyId} row={row} />,
      },
    ],
    // Stocks can have bars over different dates, so here each row carries its own span.
    spanOf: (row) => row,
    // The direction is fixed to 'both' because handleTriggerCompute runs its strategies with that
    // setting. Another value here would open a backtest that differs from the ranked one.
    onOpen: (row) => {
      const stock = stocks[row.stockCode]!
      void openScanRow({ ...row, stock, explicitFields, tradeDirection: 'both' }, () => showCrossScanScreen('none'))
    },
  }
}
