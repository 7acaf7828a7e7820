/*
 * Draws one row of the chart's legend: a name, the current figures and the buttons for what can be
 * done with the item. The item brings its own callbacks, and a button appears only if its callback
 * is there. `Values` subscribes to the legend snapshots by itself, so that new figures need not
 * render the name and the buttons. A hidden item keeps its row, without figures, so that it can be
 * shown again.
 */
import { Eye, EyeOff, Settings, X } from 'lucide-react'
import { useState, type MouseEvent } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { legibleOn } from '#app/kit/theme/color/contrast.ts'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { VOLUME_LEGEND_ITEM_ID } from '#chart/engine/snapshot/LegendSnapshotBuilder.ts'
import { askParts } from '#chart/host/askParts.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { indicatorLimitOf, VIEW_LIMIT_KEYS } from '#chart/host/viewLimits.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ChartLegendStore } from './ChartLegendStore.ts'
import { useStatusLine, type LegendItem } from './legendSources.ts'

interface RowActionProps {
  icon: Glyph
  tooltip: string
  /**
   * The accessible name. It includes the item's name, since the short tooltip would be the same in
   * every row.
   */
  label: string
  /**
   * Set only for a toggle. Left undefined, it keeps `aria-pressed` off the button, which is then
   * announced as a plain one.
   */
  isPressed?: boolean
  onClick: (event: MouseEvent<HTMLElement>) => void
}

export function ActiveIndicatorRow({ item }: { item: LegendItem }) {
  useI18n()
  const { name, visible, indicator, onToggleVisibility, onSettings, isCode, onRemove } = item
  // The ask button is optional: without this part, the row simply goes without it.
  const { Indicator: AskButton } = askParts()
  return (
    <div className="legend-row" role="group" aria-label={name} data-hidden={!visible || undefined}>
      <Name item={item} />
      {visible && <Values item={item} />}
      <span className="legend-row__actions">
        {onToggleVisibility && (
          <RowAction
            icon={visible ? Eye : EyeOff}
            tooltip={t(visible ? 'chartUi.common.hide' : 'chartUi.common.show')}
            label={t(visible ? 'chartUi.indicator.hideItem' : 'chartUi.indicator.showItem', { name })}
            isPressed={visible}
            onClick={() => onToggleVisibility()}
          />
        )}
        {onSettings && (
          <RowAction
            icon={Settings}
            tooltip={t(isCode ? 'chartUi.indicator.editCode' : 'chartUi.common.settings')}
            label={t(isCode ? 'chartUi.indicator.editCodeAria' : 'chartUi.indicator.itemSettingsAria', { name })}
            onClick={(event) => onSettings(event.currentTarget)}
          />
        )}
        {indicator && visible && AskButton && (
          <LateBoundary screen={AskButton}>
            <AskButton item={item} />
          </LateBoundary>
        )}
        {onRemove && (
          <RowAction
            icon={X}
            tooltip={t('chartUi.common.remove')}
            label={t('chartUi.indicator.removeAria', { name })}
            onClick={() => onRemove()}
          />
        )}
      </span>
    </div>
  )
}

export function RowAction({ icon, tooltip, label, isPressed, onClick }: RowActionProps) {
  return (
    <Tooltip content={tooltip}>
      <IconButton
        className="legend-action"
        size="xs"
        icon={<Icon icon={icon} size="sm" />}
        aria-label={label}
        aria-pressed={isPressed}
        onClick={onClick}
      />
    </Tooltip>
  )
}

/** A number that keeps the room of the longest text it has had, so that its neighbours stand still. */
export function SteadyNumber({ text, color }: { text: string; color?: string }) {
  // The room only grows: "9.98", "10.02" and "9.97" in turn leave "10.02" as the longest. Only a
  // remount starts again, which the instrument key in `Values` brings about.
  const [longest, setLongest] = useState(text)
  // Setting state while rendering makes React render again at once, before the children. The
  // strict comparison ends this after one extra pass.
  if (text.length > longest.length) setLongest(text)
  return (
    <span className="legend-number" data-longest={longest} style={{ color }}>
      {text}
    </span>
  )
}

/**
 * The name is a button if the item has settings, and otherwise plain text that can take the focus.
 */
function Name({ item: { name, shortName = name, icon, description = [], onSettings, isCode } }: { item: LegendItem }) {
  useI18n()
  const promise = t(isCode ? 'chartUi.indicator.clickToEditCode' : 'chartUi.indicator.clickToConfigure', { name })
  // The tooltip's first line says what a click does, or else gives the full name, which
  // `shortName` may have cut.
  const lines = [onSettings ? promise : name, ...description]
  const label = t(isCode ? 'chartUi.indicator.editCodeAria' : 'chartUi.indicator.openSettingsAria', { name })
  const content = (
    <>
      {icon}
      <span>{shortName}</span>
    </>
  )
  return (
    <Tooltip placement="bottom-start" delay={700} className="legend-tooltip" content={lines.join('\n')}>
      {onSettings ? (
        <button
          type="button"
          className="legend-row__name"
          aria-label={nameWithShownText(label, shortName)}
          onClick={(event) => onSettings(event.currentTarget)}
        >
          {content}
        </button>
      ) : (
        // A tap gives it the focus, which shows the row's buttons.
        <span className="legend-row__name" tabIndex={-1}>
          {content}
        </span>
      )}
    </Tooltip>
  )
}

/** The only part of a row that renders when the pointer moves. */
function Values({ item: { id, occurrence = 0, name, category } }: { item: LegendItem }) {
  const { chartId, chartIndex } = useHostedChart()
  // Snapshot ids carry a prefix that the limits do not know: "builtin_MA" becomes "MA".
  const type = id.replace('builtin_', '')
  // Only overlays are asked about limits; for other categories the selector gives false.
  const limit = useAppStore((state) => category === 'overlay' && indicatorLimitOf(type, state, chartIndex))
  const { bgCanvas } = useChartTheme()
  const statusLine = useStatusLine(id)
  // The same id can occur more than once in a snapshot, and `occurrence` counts from 0 which of
  // them this row stands for. The selector hands out the entry's own list and not the filtered
  // copy, which would be new at each call.
  const values = ChartLegendStore(
    ({ snapshots }) => snapshots[chartId]?.items.filter((item) => item.id === id)[occurrence]?.values,
  )
  const instrument = ChartLegendStore(({ snapshots }) => snapshots[chartId]?.instrument)
  // The first that applies wins: a limit of the view, then a problem, then an empty row's text,
  // then the figures. The returns must stay below the hooks.
  if (limit) return <span className="legend-row__values">{t(VIEW_LIMIT_KEYS[limit])}</span>
  if (statusLine?.isProblem) {
    return (
      <span className="legend-row__problem" title={statusLine.text}>
        {statusLine.text}
      </span>
    )
  }
  // An empty list and a missing one differ: with no status text, the first shows the mark for a
  // missing number and the second shows nothing.
  if (!values?.length) {
    // An analysis has no entry in the snapshot, and no number is missing from its row.
    const text = statusLine?.text ?? (values && MISSING_NUMBER)
    // Strong only if the status line says outright that it is not muted. With no status line, the
    // attribute is left out.
    return (
      <span className="legend-row__values" data-strong={statusLine?.muted === false || undefined}>
        {text}
      </span>
    )
  }
  return (
    // The figures of the next instrument begin with room of their own.
    <span key={instrument} className="legend-row__values">
      {values.map(({ key, label, displayValue, color }) => (
        <span key={key} className="legend-row__pair">
          <span>{withoutEcho(label, { id, name })}</span>
          <SteadyNumber text={displayValue} color={color && legibleOn(color, bgCanvas)} />
        </span>
      ))}
    </span>
  )
}

/** A label does not repeat its row's name, or the rows would read "RSI 14  RSI 55.20" and "MA  MA5 12.40". */
function withoutEcho(label: string, { id, name }: Pick<LegendItem, 'id' | 'name'>): string {
  if (id === VOLUME_LEGEND_ITEM_ID && label === t('renderUi.chart.volume')) return ''
  // Splits off the digits at the end: "MA5" gives "MA" and "5", and "DIF" gives "DIF" and an empty
  // period. The pattern matches any string, line breaks included, so `exec` does not return null
  // here.
  const [, word, period] = /^(.*?)(\d*)$/s.exec(label)!
  // In the row "builtin_MA", "MA5" is cut to "5", while a label with another word stays whole. A
  // label that is just the row's word becomes empty.
  return word === name || id === `builtin_${word}` ? period! : label
}
