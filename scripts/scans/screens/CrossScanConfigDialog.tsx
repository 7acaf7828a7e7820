/*
 * Renders the settings for a scan of strategies across the stocks of a watchlist group, and starts
 * that scan. The group, the sort key and the scan choices come from the shared cross-scan state,
 * while the ticked stocks are local to the dialog. The group's stocks are narrowed to the ticked
 * ones, and these decide which choices are shown, the number on the start button and the keys
 * handed to the compute. With an empty watchlist, the settings give way to a prompt that opens the
 * stock picker.
 */
import { List } from 'lucide-react'
import { useShallow } from 'zustand/react/shallow'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { getDefaultCustomDates } from '#pine/backtest/backtestRanges.ts'
import { hasInvalidDates, scanBoundOptions, settleScanChoices } from '#scripts/scans/scanChoices.ts'
import {
  getGroupStocks,
  handleCrossScanGroupChange,
  handleTriggerCompute,
  MAX_CROSS_SCAN_STOCKS,
  setCrossScanChoices,
  setCrossScanSortBy,
  showCrossScanScreen,
  useCrossScan,
} from '#scripts/scans/useCrossScan.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  BoundSection,
  ScanSettingsDialog,
  Section,
  SortSection,
  StrategyScopeSection,
  toggled,
} from './scanSettings.tsx'

export function CrossScanConfigDialog() {
  const { t } = useI18n()
  const scan = useCrossScan()
  const hasWatchlist = useAppStore((state) => state.watchlist.length > 0)
  // useShallow compares the list element by element, so a newly built array holding the same
  // stocks does not count as a change.
  const stocks = useAppStore(useShallow((state) => getGroupStocks(state, scan.crossScanGroupId)))
  const keys = stocks.map(watchlistEntryKey)
  // Null means that no tick has been changed yet. An empty set is different: it is truthy, so it
  // stands for a selection that was cleared and does not bring the default ticks back.
  const [chosen, setChecked] = useStateOf<ReadonlySet<string> | null>(scan.crossScanGroupId, null)
  // Until one is changed, as many as count are ticked. What has left the watchlist no longer does.
  const checked = new Set(chosen ? keys.filter((key) => chosen.has(key)) : keys.slice(0, MAX_CROSS_SCAN_STOCKS))
  // Filtering the stocks, not the set, keeps the order of the group whatever the order of ticking.
  // If A, B and C are listed and C was ticked before A, this gives A, C.
  const ticked = stocks.filter((stock) => checked.has(watchlistEntryKey(stock)))
  // With nothing ticked, the whole group stands in, so that the bounds and choices still have
  // stocks to settle against. Starting stays barred in that case, because canStart looks at ticked
  // and not at this list.
  const effectiveStocks = ticked.length > 0 ? ticked : stocks
  // Settled again on each render, as the ticks may have changed what can be chosen. The result is
  // what the sections show, and it can differ from the stored choices until one is edited or the
  // scan starts.
  const choices = settleScanChoices(scan.choices, effectiveStocks)
  const { start: minDate, end: maxDate } = getDefaultCustomDates()

  // The call to the compute carries only stock keys, so the settled choices are stored first. In
  // the other order, the scan would begin while the state still held the unsettled ones.
  function start(): void {
    setCrossScanChoices(choices)
    void handleTriggerCompute(ticked.map(watchlistEntryKey))
  }

  return (
    <ScanSettingsDialog
      title={t('scriptStudio.runConfig.shared.title')}
      startLabel={t('scriptStudio.runConfig.shared.startScan', {
        count: Math.min(ticked.length, MAX_CROSS_SCAN_STOCKS),
      })}
      canStart={ticked.length > 0 && !hasInvalidDates(choices)}
      isRunning={scan.crossScanComputing}
      onStart={start}
      onShowResult={scan.result && (() => showCrossScanScreen('panel'))}
      onClose={() => showCrossScanScreen('none')}
    >
      {hasWatchlist ? (
        <>
          <GroupSection groupId={scan.crossScanGroupId} />
          <StockSection stocks={stocks} checked={checked} onChange={setChecked} />
          <BoundSection
            choices={choices}
            onChange={setCrossScanChoices}
            options={scanBoundOptions('cross', effectiveStocks)}
            minDate={minDate}
            maxDate={maxDate}
          />
          <StrategyScopeSection choices={choices} onChange={setCrossScanChoices} />
          <SortSection value={scan.crossScanSortBy} onChange={setCrossScanSortBy} />
        </>
      ) : (
        <EmptyState
          icon={<Icon icon={List} size="lg" />}
          title={t('scriptStudio.runConfig.shared.emptyTitle')}
          description={t('scriptStudio.runConfig.shared.emptyDesc')}
          action={{
            label: t('scriptStudio.runConfig.shared.emptyAction'),
            // Reads the action from the store at the moment of the click, which needs no
            // subscription.
            onClick: () => useAppStore.getState().openStockPicker('watchlist'),
          }}
        />
      )}
    </ScanSettingsDialog>
  )
}

function GroupSection({ groupId }: { groupId: string }) {
  const { t } = useI18n()
  // The selector builds a new object on each run. useShallow compares its three fields, so the
  // chips render again only when one of those has changed.
  const lists = useAppStore(
    useShallow(({ watchlist, watchlistGroups, watchlistGroupAssign }) => ({
      watchlist,
      watchlistGroups,
      watchlistGroupAssign,
    })),
  )
  // flatMap maps and drops in one pass: an empty array adds no chip. Groups of 3, 0 and 5 stocks
  // give two chips, provided that neither filled one is the default group.
  const groups = lists.watchlistGroups.flatMap(({ id, name, color }) => {
    // Counted with the same function that fills the stock list, so the number on a chip agrees
    // with the list it opens.
    const count = getGroupStocks(lists, id).length
    const label = (
      <>
        <span className="scan-settings__dot" style={{ background: color }} />
        {`${name} (${count})`}
      </>
    )
    return id === DEFAULT_GROUP_ID || count === 0 ? [] : { value: id, label }
  })
  const all = {
    value: ALL_GROUPS,
    label: t('scriptStudio.runConfig.shared.allWatchlist', { count: lists.watchlist.length }),
  }
  return (
    <Section label={t('scriptStudio.runConfig.shared.selectGroup')}>
      <FilterChips size="sm" options={[all, ...groups]} value={groupId} onChange={handleCrossScanGroupChange} />
    </Section>
  )
}

/**
 * The set holds watchlistEntryKey values, and onChange expects the complete next set, not just the
 * key that changed.
 */
interface StockSectionProps {
  stocks: readonly StockInfo[]
  checked: ReadonlySet<string>
  onChange: (checked: ReadonlySet<string>) => void
}

/**
 * Keeps no state of its own: ticks are read from checked, and changes go up through onChange.
 */
function StockSection({ stocks, checked, onChange }: StockSectionProps) {
  const { t } = useI18n()
  const [selected, total] = [checked.size, stocks.length]
  // Going over the limit colours the hint and shows a warning, but takes no tick away.
  const isOverLimit = selected > MAX_CROSS_SCAN_STOCKS
  // Decides whether the button clears or selects all: 4 of 4 clears, 3 of 4 selects all. The test
  // on total keeps an empty group, where 0 >= 0 holds, from counting as fully ticked.
  const isAllChecked = total > 0 && selected >= total
  const hint = (
    <span className={isOverLimit ? 'scan-settings__over' : undefined}>
      {selected === 0
        ? t('scriptStudio.runConfig.shared.totalCount', { count: total })
        : t('scriptStudio.runConfig.shared.selectedCount', { selected, total })}
    </span>
  )
  // Selecting all ticks the entire group, even beyond the limit, whereas the default ticks stop at
  // it.
  const switchAll = (
    <Button
      variant="ghost"
      size="xs"
      disabled={total === 0}
      onClick={() => onChange(new Set(isAllChecked ? [] : stocks.map(watchlistEntryKey)))}
    >
      {t(isAllChecked ? 'scriptStudio.runConfig.shared.clear' : 'scriptStudio.common.selectAll')}
    </Button>
  )
  return (
    <Section label={t('scriptStudio.runConfig.shared.selectStocks')} hint={hint} action={switchAll}>
      {isOverLimit && (
        <InlineNotice tone="warning">
          {t('scriptStudio.runConfig.shared.overLimit', { count: selected, max: MAX_CROSS_SCAN_STOCKS })}
        </InlineNotice>
      )}
      {total === 0 && <p className="scan-settings__muted">{t('scriptStudio.runConfig.shared.groupEmpty')}</p>}
      <ul className="scan-settings__list">
        {stocks.map((stock) => {
          // Must be built by the same function as the keys in checked, or no box would match its
          // tick.
          const key = watchlistEntryKey(stock)
          const label = (
            <>
              {instrumentDisplayName(stock)} <span className="scan-settings__muted">{writtenCodeText(stock)}</span>
            </>
          )
          return (
            <li key={key}>
              <Checkbox label={label} checked={checked.has(key)} onChange={() => onChange(toggled(checked, key))} />
            </li>
          )
        })}
      </ul>
    </Section>
  )
}
