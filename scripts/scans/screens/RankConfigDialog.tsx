/*
 * Renders the settings for ranking strategies on a single stock, the one followed by the studio's
 * chart slot. Edits go straight to the shared rank-scan state through its setters, and the start
 * handler is then called without arguments. What the sections show is that state settled against
 * the current stock.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { TRADE_DIRECTIONS, type BacktestTradeDirection } from '#pine/backtest/BacktestConfig.ts'
import { EARLIEST_CUSTOM_RANGE_DATE, getDefaultCustomDates } from '#pine/backtest/backtestRanges.ts'
import { hasInvalidDates, scanBoundOptions, settleScanChoices } from '#scripts/scans/scanChoices.ts'
import {
  handleRankStrategies,
  setRankChoices,
  setRankDirection,
  setRankSortKey,
  showRankScreen,
  useRankScan,
} from '#scripts/scans/useRankScan.ts'
import { STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { BoundSection, ScanSettingsDialog, Section, SortSection, StrategyScopeSection } from './scanSettings.tsx'

/**
 * A direction added to the type without a label here fails to compile.
 */
export const DIRECTION_LABEL_KEYS: Record<BacktestTradeDirection, string> = {
  both: 'scriptStudio.common.longShort',
  long_only: 'scriptStudio.common.longOnly',
  short_only: 'scriptStudio.common.shortOnly',
}

export function RankConfigDialog() {
  const { t } = useI18n()
  const scan = useRankScan()
  const stock = useAppStore((state) => followedStock(state, STUDIO_CHART_INDEX))
  // The shared helpers expect a list. Without a followed stock it is empty, and the title falls
  // back to one without a name.
  const stocks = stock ? [stock] : []
  // Recomputed on each render, so a change of the followed stock settles the choices anew.
  const choices = settleScanChoices(scan.choices, stocks)
  // The chips follow the order of TRADE_DIRECTIONS, not that of the label table.
  const directions = TRADE_DIRECTIONS.map((value) => ({ value, label: t(DIRECTION_LABEL_KEYS[value]) }))
  // Custom dates may reach back to EARLIEST_CUSTOM_RANGE_DATE here, while the latest date is the
  // end of the default custom range.
  return (
    <ScanSettingsDialog
      title={
        stock
          ? t('scriptStudio.crossScanner.rankTitle', { name: instrumentDisplayName(stock) })
          : t('scriptStudio.crossScanner.singleRank')
      }
      startLabel={t('scriptStudio.crossScanner.startRank')}
      canStart={!hasInvalidDates(choices)}
      isRunning={scan.rankRunning}
      onStart={() => void handleRankStrategies()}
      onShowResult={scan.result && (() => showRankScreen('panel'))}
      onClose={() => showRankScreen('none')}
    >
      <BoundSection
        choices={choices}
        onChange={setRankChoices}
        options={scanBoundOptions('rank', stocks)}
        minDate={EARLIEST_CUSTOM_RANGE_DATE}
        maxDate={getDefaultCustomDates().end}
      />
      <Section label={t('scriptStudio.crossScanner.direction')}>
        <FilterChips size="sm" options={directions} value={scan.rankDirection} onChange={setRankDirection} />
      </Section>
      <StrategyScopeSection choices={choices} onChange={setRankChoices} />
      <SortSection value={scan.rankSortKey} onChange={setRankSortKey} />
    </ScanSettingsDialog>
  )
}
