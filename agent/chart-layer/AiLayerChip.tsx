/*
 * Renders a small group of controls for the agent's marks on one chart, which come in two kinds,
 * drawings and notes. Drawings are counted by asking the chart, notes by filtering the stored
 * records, and each kind has its own hook that subscribes to what can change its numbers. The two
 * results are added up to decide whether anything is rendered and whether the toggle hides or
 * shows. No count is kept in component state: the buttons send commands to the chart and to the
 * records, and the new numbers return through the subscriptions.
 */
import { Eye, EyeOff, Trash } from 'lucide-react'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { countAgentDrawings, removeAgentDrawings, setAgentDrawingsVisible } from '#chart/host/commands/agentDrawings.ts'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import type { LayerProps } from '#chart/host/layers/ChartLayer.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import {
  removeAiLayerNotes,
  setAiLayerNotesHidden,
  useAiLayerRecords,
  type AiLayerRecord,
} from '#state/agent/aiLayerRecords.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { useHasNotePanel } from './useHasNotePanel.ts'
import './AiLayerChip.css'

const CONFIRM_MS = 3000

/** Counts what the agent has put on a chart, and hides, shows or clears all of it. */
export function AiLayerChip({ compact }: Pick<LayerProps, 'compact'>) {
  const { t } = useI18n()
  const chart = useHostedChart()
  const drawings = useDrawingCount(chart)
  const { notes, shown, hidden } = useNotes(chart)
  const total = drawings.total + shown
  // A mixed state counts as not hidden, so the toggle first hides the rest. With 2 drawings, 1 of
  // them hidden, and 1 visible note, 1 is compared with 3 and the button offers to hide.
  const areAllHidden = drawings.hidden + hidden === total
  // This return has to stay below the hooks, which React must see in the same order on each
  // render.
  if (total === 0) return null

  const toggleLabel = t(areAllHidden ? 'chartUi.aiLayer.show' : 'chartUi.aiLayer.hide')
  const toggle = () => {
    setAgentDrawingsVisible(chart, areAllHidden)
    // The ids cover the whole instrument, so notes without a panel on the chart now are switched
    // too, although the count leaves them out.
    void setAiLayerNotesHidden(notes, !areAllHidden)
  }
  const clear = () => {
    removeAgentDrawings(chart)
    void removeAiLayerNotes(notes)
  }
  return (
    <div
      className="ai-layer-chip"
      role="group"
      aria-label={t('chartUi.aiLayer.aria')}
      data-compact={compact || undefined}
    >
      <span className="ai-layer-chip__dot" aria-hidden />
      <span className="ai-layer-chip__text">
        {t(areAllHidden ? 'chartUi.aiLayer.titleHidden' : 'chartUi.aiLayer.title', { count: total })}
      </span>
      <Tooltip content={toggleLabel}>
        <IconButton
          size="xs"
          icon={<Icon icon={areAllHidden ? EyeOff : Eye} size="sm" />}
          aria-label={toggleLabel}
          aria-pressed={areAllHidden}
          onClick={toggle}
        />
      </Tooltip>
      <ClearButton onClear={clear} />
    </div>
  )
}

/** The first click only arms it, since the marks of several answers go at once. */
function ClearButton({ onClear }: { onClear: () => void }) {
  const { t } = useI18n()
  const [isArmed, setArmed] = useState(false)
  useEffect(() => {
    if (!isArmed) return undefined
    // Once armed, the button waits 3000 ms: a second click after 2 seconds clears, one after 4
    // seconds only arms it again.
    const timer = setTimeout(() => setArmed(false), CONFIRM_MS)
    // Runs on disarming and on unmounting, so no timer is left to set the state of a button that
    // is gone.
    return () => clearTimeout(timer)
  }, [isArmed])
  const label = t(isArmed ? 'chartUi.aiLayer.clearConfirm' : 'chartUi.aiLayer.clear')
  return (
    <Tooltip content={label}>
      <IconButton
        size="xs"
        icon={<Icon icon={Trash} size="sm" />}
        aria-label={label}
        data-armed={isArmed || undefined}
        onClick={() => (isArmed ? onClear() : setArmed(true))}
      />
    </Tooltip>
  )
}

function useDrawingCount(chart: HostedChart): { total: number; hidden: number } {
  // The value is not used. Subscribing to it renders the hook again when the timeframe changes,
  // and that reads a new snapshot; the chart type below is there for the same effect.
  useAppStore((state) => state.getChartSession(chart.chartId).timeframe)
  useAppStore((state) => state.chartSettings.chartType)
  // Must keep its identity between renders, or React would unsubscribe and subscribe again each
  // time. Events of other charts are dropped by their index.
  const subscribe = useMemo(
    () => (listener: () => void) =>
      eventBus.on('drawing:list-changed', ({ chartIndex }) => chartIndex === chart.chartIndex && listener()),
    [chart],
  )
  // The snapshot is a text, because React compares by identity.
  const text = useSyncExternalStore(subscribe, () => JSON.stringify(countAgentDrawings(chart)))
  return JSON.parse(text) as ReturnType<typeof countAgentDrawings>
}

/** The ids of all notes on the chart's instrument, and how many of them have a panel on the chart now. */
function useNotes(chart: HostedChart): { notes: string[]; shown: number; hidden: number } {
  const records = useAiLayerRecords()
  const hasPanel = useHasNotePanel()
  const drawsNotes = useAppStore((state) => !viewLimitOf(state, chartTimeframeOf(state, chart.chartIndex)))
  // The shallow comparison keeps the same object while its fields are equal, so the memo below is
  // not computed again for each change of the store.
  const series = useAppStore(useShallow((state) => chartSeriesOf(state, chart.chartIndex)))
  // The ids and the counts differ in scope. If the instrument has records with 3 and 2 notes, and
  // only the first has a panel here with 1 note hidden, this gives 5 ids, 3 shown and 1 hidden.
  return useMemo(() => {
    const ofInstrument = records.filter(({ instrumentId }) => instrumentId === series?.instrumentId)
    const isShown = ({ target, interval, adjustment }: AiLayerRecord) =>
      interval === series?.interval && adjustment === series.adjustment && hasPanel(target)
    const shown = drawsNotes ? ofInstrument.filter(isShown) : []
    return {
      notes: ofInstrument.flatMap(({ notes }) => notes.map(({ id }) => id)),
      shown: shown.reduce((sum, { notes }) => sum + notes.length, 0),
      hidden: shown.reduce((sum, { hiddenIds }) => sum + hiddenIds.length, 0),
    }
  }, [records, hasPanel, drawsNotes, series])
}
