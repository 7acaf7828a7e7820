/*
 * Lets the user search for instruments to compare with the active chart, or pick one from a short
 * list of defaults, and manages those already added. The keyword is held here and drives the
 * search; while a search is on, its results take the place of the quick picks and the added list.
 * Both ways of adding end in the same handler. The entries live in the comparison store and not in
 * this component, so a change there flows back through the hook.
 */
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { CompareActions } from '#chart/host/comparison/CompareLegend.tsx'
import { useAddCompareSymbol } from '#chart/host/comparison/compareRules.ts'
import {
  compareSymbolsStore,
  MAX_COMPARE_SYMBOLS,
  useDrawnComparisons,
  type CompareEntry,
} from '#chart/host/comparison/compareSymbolsStore.ts'
import { pickerLockedCategoryKeys, pickerSearchScopes } from '#features/picker/categories/categoryRules.ts'
import { usePickerCategories } from '#features/picker/categories/usePickerCategories.ts'
import { PickerSearchInput, PickerSearchResults } from '#features/picker/search/PickerSearch.tsx'
import { usePickerSearch } from '#features/picker/search/usePickerSearch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DEFAULT_WATCHLIST_SYMBOLS } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import './ComparePopover.css'

/** Adds, hides and removes the instruments that are drawn over the active chart. */
export function ComparePopover() {
  const { t } = useI18n()
  const chartIndex = useAppStore((state) => state.activeChartIndex)
  const mainSymbol = useAppStore(selectShownStock)
  // Tied to the chart and its main instrument, so the list changes when either does.
  const entries = useDrawnComparisons(chartIndex, mainSymbol)
  const addSymbol = useAddCompareSymbol({ chartIndex, mainSymbol })
  const fieldRef = useRef<HTMLInputElement>(null)
  const [keyword, setKeyword] = useState('')
  // Serves the search results and the quick picks alike.
  const add = (symbol: StockInfo) => {
    const result = addSymbol(symbol)
    // A duplicate counts as done, because the instrument is already there. After another result
    // the keyword stays, so the user need not type it again.
    if (result === 'added' || result === 'duplicate') setKeyword('')
    // The button that was pressed goes away.
    fieldRef.current?.focus()
  }
  const { categories } = usePickerCategories()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // Worked out from the sign-in state, then passed on so that the search scopes take the locked
  // categories into account.
  const locked = pickerLockedCategoryKeys(categories, isSignedIn)
  const search = usePickerSearch({ keyword, scopes: pickerSearchScopes(categories, locked), onSelect: add })
  // The main instrument counts as well, so it is not offered for comparison with itself.
  const isOnChart = (symbol: StockInfo) =>
    isSameInstrument(symbol, mainSymbol) || entries.some((entry) => isSameInstrument(entry.symbol, symbol))
  // At the limit the list is empty and the whole section disappears. Below it, the defaults
  // already on the chart are left out, so a pick vanishes once it has been added.
  const picks =
    entries.length < MAX_COMPARE_SYMBOLS ? DEFAULT_WATCHLIST_SYMBOLS.filter((symbol) => !isOnChart(symbol)) : []

  return (
    <div className="compare-popover">
      <header>
        <strong>{t('chartScaleCompare.compare.title')}</strong>
        {t('chartScaleCompare.compare.count', { count: entries.length, max: MAX_COMPARE_SYMBOLS })}
      </header>
      <PickerSearchInput ref={fieldRef} model={search} value={keyword} onChange={setKeyword} />
      {search.searching ? (
        <div className="compare-popover__results">
          <PickerSearchResults model={search} onUseKeyword={setKeyword} />
        </div>
      ) : (
        <>
          {picks.length > 0 && <QuickPicks picks={picks} onPick={add} />}
          <ComparedList chartIndex={chartIndex} entries={entries} />
        </>
      )}
      {entries.length > 0 && <Footer chartIndex={chartIndex} />}
    </div>
  )
}

/**
 * Market and code together form the key, so the same code in two markets would still give two
 * distinct buttons.
 */
function QuickPicks({ picks, onPick }: { picks: StockInfo[]; onPick: (symbol: StockInfo) => void }) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  return (
    <section>
      <h3>{t('chartScaleCompare.compare.quickPicks')}</h3>
      <div className="compare-popover__picks">
        {picks.map((symbol) => (
          <Button key={`${symbol.market}:${symbol.code}`} size="sm" onClick={() => onPick(symbol)}>
            {titleOf(symbol).title}
          </Button>
        ))}
      </div>
    </section>
  )
}

/**
 * The empty hint is returned only after the hooks have run, because the list can go from empty to
 * filled while it stays mounted.
 */
function ComparedList({ chartIndex, entries }: { chartIndex: number; entries: readonly CompareEntry[] }) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  // An entry stores a key into the palette and not a colour, so its swatch follows the chart
  // theme.
  const { palette } = useChartTheme()
  if (entries.length === 0) return <p>{t('chartScaleCompare.compare.emptyHint')}</p>
  return (
    <section>
      <h3>{t('chartScaleCompare.compare.added')}</h3>
      {entries.map((entry) => {
        const { title, subtitle } = titleOf(entry.symbol)
        // React would write false into a data attribute as the text "false". With undefined the
        // attribute is left out for a visible entry.
        return (
          <div key={entry.id} className="compare-popover__row" data-hidden={entry.hidden || undefined}>
            <i className="legend-swatch" style={{ background: palette[entry.color] }} />
            <span className="compare-popover__name">
              <span>{title}</span> {subtitle}
            </span>
            <CompareActions chartIndex={chartIndex} entry={entry} />
          </div>
        )
      })}
    </section>
  )
}

/**
 * Drawn only while there are entries, so clearing them removes this footer too.
 */
function Footer({ chartIndex }: { chartIndex: number }) {
  const { t } = useI18n()
  // Pressing the switch sets the very setting that is read here, so the hint and its button go
  // away by themselves.
  const isPercent = useAppStore((state) => state.chartSettings.scaleType === 'percent')
  return (
    <footer>
      {!isPercent && (
        <>
          <p>{t('chartScaleCompare.compare.percentHint')}</p>
          <Button size="sm" onClick={() => useAppStore.getState().updateChartSettings({ scaleType: 'percent' })}>
            {t('chartScaleCompare.compare.switchToPercent')}
          </Button>
        </>
      )}
      <Button size="sm" variant="ghost" onClick={() => compareSymbolsStore.getState().clear(chartIndex)}>
        {t('chartScaleCompare.compare.clearAll')}
      </Button>
    </footer>
  )
}
