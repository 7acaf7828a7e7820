/*
 * Draws the button that names the current instrument and opens the stock picker. An instrument
 * that is being opened takes precedence over the one on the active chart, and a spinner replaces
 * the icon while the wait lasts. Narrow screens get a headline with the subtitle below, wide ones
 * a toolbar button with a tooltip, and both spread the same set of properties.
 */
import { ChevronDown, Search } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import { useOpenIndicatorStore } from '#state/workspace/symbols/openSymbol.ts'
import { useShortcutText, withShortcut } from '#workbench/controls/RowControl.tsx'
import { requestStockPicker } from '#workbench/grid/requestStockPicker.ts'
import { STOCK_PICKER_SCREEN } from '#workbench/places/modals.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'

/** Names the active chart's instrument, or the one that is being opened, and leads to the choice of another. */
export function InstrumentButton({ showsCode = false }) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  // The title function belongs to the active chart's index, so switching charts switches it too.
  const chartTitleOf = useChartInstrumentTitle(useAppStore((state) => state.activeChartIndex))
  const isNarrow = useIsNarrow()
  const shortcutText = useShortcutText('OPEN_STOCK_PICKER_F7')
  const { isWaiting, opening } = useOpenIndicatorStore()
  const shown = useAppStore(selectShownStock)
  const symbol = opening ?? shown
  // An instrument still being opened is not on the chart yet, so it takes its name from the
  // general function and not from the chart's. With no instrument at all, the title invites a
  // choice.
  const { title, subtitle } = symbol
    ? (opening ? titleOf : chartTitleOf)(symbol)
    : { title: t('shellUi.chartGrid.chooseInstrument'), subtitle: '' }
  // False when nothing is awaited, which lets each layout fall back to its own icon.
  const spinner = isWaiting && <Spinner size="sm" decorative />
  // The narrow form reads the subtitle aloud as well: title "Alpha" and subtitle "A1" give "Alpha
  // A1". An empty subtitle would leave a space at the end, hence the trim.
  const button = {
    'aria-label': symbol
      ? t('shellUi.chartGrid.instrumentAria', { name: isNarrow ? `${title} ${subtitle}`.trim() : title })
      : title,
    'data-guide-target': 'stock-picker-btn',
    'aria-busy': isWaiting,
    onPointerEnter: STOCK_PICKER_SCREEN.preload,
    // Wrapped so that the click event is not passed on as an argument.
    onClick: () => requestStockPicker(),
  }

  if (isNarrow) {
    return (
      <button type="button" className="instrument-headline" {...button}>
        <strong>{title}</strong> {spinner || <Icon icon={ChevronDown} aria-hidden />}
        {subtitle && <small>{subtitle}</small>}
      </button>
    )
  }
  // The wide button may leave the code out, so the tooltip puts the subtitle before this hint if
  // there is one.
  const hint = withShortcut(t('toolbar.topbar.switchInstrument'), shortcutText)
  return (
    <Tooltip content={subtitle ? `${subtitle} · ${hint}` : hint} placement="bottom-start">
      <Button
        variant="ghost"
        className="bar-button instrument-button"
        icon={spinner || <Icon icon={Search} />}
        {...button}
      >
        <strong>{title}</strong> {showsCode && subtitle}
      </Button>
    </Tooltip>
  )
}
