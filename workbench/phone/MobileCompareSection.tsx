/*
 * Manages the comparisons of the active chart in a phone sheet. The drawn entries come from the
 * compare store and feed the rows, the limit and the filter for the quick picks. New symbols pass
 * through `addSymbol`, whether they come from a quick pick or from the picker, while the rows hide
 * and remove entries through the store directly. If comparison is unsupported for the present
 * timeframe or chart, a reason replaces the controls for adding, but the existing rows stay
 * usable.
 */
import { Eye, EyeOff, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { focusKeyboardProxy } from '#app/platform/phone/focusKeyboardProxy.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import {
  COMPARE_UNSUPPORTED_REASON_KEYS,
  useAddCompareSymbol,
  useCompareUnsupportedReason,
} from '#chart/host/comparison/compareRules.ts'
import {
  compareSymbolsStore,
  MAX_COMPARE_SYMBOLS,
  useDrawnComparisons,
  type CompareEntry,
} from '#chart/host/comparison/compareSymbolsStore.ts'
import { ComparePickerSheet } from '#features/picker/phone/MobileStockPickerSheet.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DEFAULT_WATCHLIST_SYMBOLS } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import './MobileCompareSection.css'

/** Adds, hides and removes the instruments that are drawn over the chart of a narrow frame. */
export function MobileCompareSection() {
  const { t } = useI18n()
  const chartIndex = useAppStore((state) => state.activeChartIndex)
  const mainSymbol = useAppStore(selectShownStock)
  const entries = useDrawnComparisons(chartIndex, mainSymbol)
  const addSymbol = useAddCompareSymbol({ chartIndex, mainSymbol })
  const unsupported = useCompareUnsupportedReason(useAppStore(selectActiveTimeframe), chartIndex)
  const [isPicking, setPicking] = useState(false)
  const isFull = entries.length >= MAX_COMPARE_SYMBOLS
  // An instrument counts as taken if it is the main one or already compared, so the quick picks
  // offer neither.
  const isOnChart = (symbol: StockInfo) =>
    isSameInstrument(symbol, mainSymbol) || entries.some((entry) => isSameInstrument(entry.symbol, symbol))
  // At the limit there are no quick picks, since none could be added. Below it, a default symbol
  // leaves the list as soon as it is among the entries.
  const picks = isFull ? [] : DEFAULT_WATCHLIST_SYMBOLS.filter((symbol) => !isOnChart(symbol))

  // The button is marked with `aria-disabled` and not `disabled`, so a tap at the limit still
  // arrives here and can be answered with a warning.
  function openPicker(): void {
    triggerHaptic(isFull ? 'warning' : 'tap')
    if (isFull)
      return void queuedToast.warning(t('chartScaleCompare.compare.limitReached', { max: MAX_COMPARE_SYMBOLS }))
    // Has to happen within the tap itself. Mobile browsers may refuse to raise the keyboard for a
    // focus that comes later, such as one set after the sheet has rendered.
    focusKeyboardProxy()
    setPicking(true)
  }

  return (
    <div className="compare-sheet">
      {entries.length > 0 && (
        <ul aria-label={t('chartScaleCompare.compare.added')}>
          {entries.map((entry) => (
            <ComparedRow key={entry.id} chartIndex={chartIndex} entry={entry} />
          ))}
        </ul>
      )}
      {unsupported ? (
        <p>{t(COMPARE_UNSUPPORTED_REASON_KEYS[unsupported])}</p>
      ) : (
        <>
          {entries.length === 0 && <p>{t('chartScaleCompare.compare.emptyHint')}</p>}
          <Button fullWidth icon={<Icon icon={Plus} />} aria-disabled={isFull} onClick={openPicker}>
            {t('chartScaleCompare.mobile.add')}
          </Button>
          {picks.length > 0 && <QuickPicks picks={picks} onPick={addSymbol} />}
        </>
      )}
      {/* With the chart's own instrument nothing is compared, so the picker stays open for another one. */}
      <ComparePickerSheet
        open={isPicking}
        onClose={() => setPicking(false)}
        onPick={(symbol) => addSymbol(symbol) !== 'same-as-main' && setPicking(false)}
      />
    </div>
  )
}

/**
 * Leaves the filtering to the caller and draws the picks as given. The key joins market and code,
 * because the same code can exist in two markets.
 */
function QuickPicks({ picks, onPick }: { picks: readonly StockInfo[]; onPick: (symbol: StockInfo) => void }) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  return (
    <section>
      <h4>{t('chartScaleCompare.compare.quickPicks')}</h4>
      <div className="compare-sheet__picks">
        {picks.map((symbol) => (
          <Button
            key={`${symbol.market}:${symbol.code}`}
            onClick={() => {
              triggerHaptic('select')
              // The result is not needed here, as there is no sheet to close and the main
              // instrument was filtered out of the picks.
              onPick(symbol)
            }}
          >
            {titleOf(symbol).title}
          </Button>
        ))}
      </div>
    </section>
  )
}

function ComparedRow({ chartIndex, entry }: { chartIndex: number; entry: CompareEntry }) {
  const { t } = useI18n()
  const { palette } = useChartTheme()
  const { title, subtitle } = useInstrumentNames().titleOf(entry.symbol)
  // The status is looked up by chart and then by entry. The optional step covers a chart that has
  // no statuses yet.
  const status = compareSymbolsStore((state) => state.statuses[chartIndex]?.[entry.id])
  // The actions are read without a subscription. What changes on screen arrives through `entry`
  // and through the selected status.
  const { toggleHidden, remove } = compareSymbolsStore.getState()
  // A missing status is treated as 'ready', which has no text. With 'error' the result is
  // 'loadFailed', and the line below the title ends with the text of
  // `chartScaleCompare.compare.loadFailed`.
  const statusText = { loading: 'loading', error: 'loadFailed', ready: undefined }[status ?? 'ready']
  // Returns a click handler bound to this row's chart and entry. Both store actions take the same
  // two arguments, so one helper serves them and gives each the same haptic tap.
  const act = (run: typeof remove) => () => {
    triggerHaptic('tap')
    run(chartIndex, entry.id)
  }
  return (
    <li className="compare-sheet__row" data-hidden={entry.hidden || undefined}>
      <i style={{ background: palette[entry.color] }} />
      <span>
        {title}
        <small>
          {[subtitle, statusText && t(`chartScaleCompare.compare.${statusText}`)].filter(Boolean).join(' · ')}
        </small>
      </span>
      <IconButton
        icon={<Icon icon={entry.hidden ? EyeOff : Eye} />}
        aria-label={t(entry.hidden ? 'chartScaleCompare.compare.show' : 'chartScaleCompare.compare.hide', {
          name: title,
        })}
        aria-pressed={!entry.hidden}
        onClick={act(toggleHidden)}
      />
      <IconButton
        icon={<Icon icon={X} />}
        aria-label={t('chartScaleCompare.compare.remove', { name: title })}
        onClick={act(remove)}
      />
    </li>
  )
}
