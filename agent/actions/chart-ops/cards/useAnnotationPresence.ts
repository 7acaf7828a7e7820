import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { chartIndexOfAction, instrumentOfAction } from '#agent/actions/chart-ops/actionChart.ts'
import { aiLayerPresence, areLevelsOnChart } from '#agent/chart-layer/layerDrawings.ts'
import { useHasNotePanel } from '#agent/chart-layer/useHasNotePanel.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { KeyLevel, Turn } from '#packages/core/agent/Turn.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAiLayerRecords } from '#state/agent/aiLayerRecords.ts'

/** A drag changes the list of drawings many times. */
const SETTLE_MS = 100

export interface Presence {
  /** A chart is there to tell. */
  mounted: boolean
  present: number
  hidden: number
}

const NOTHING: Presence = { mounted: false, present: 0, hidden: 0 }

/** How many of the drawings are on the chart now, and how many of those are hidden. */
export function useAnnotationDrawingPresence(turn: ActionTurn, shapeIds: readonly string[], active: boolean): Presence {
  const chartIndex = chartIndexOfAction(turn)
  const subject = active && shapeIds.length > 0 && [turn.id, chartIndex, ...shapeIds].join(' ')
  return useDrawnReading(subject, () => aiLayerPresence(turn.id, chartIndex, shapeIds)) ?? NOTHING
}

/**
 * Whether all levels stand on the answer's chart, as lines of any answer or as its own `shapes`. Undefined while no chart
 * can tell.
 */
export function useLevelsOnChart(
  turn: Turn,
  levels: readonly KeyLevel[],
  shapes: readonly AgentShape[],
): boolean | undefined {
  const prices = levels.map(({ price }) => price)
  const subject = prices.length > 0 && [turn.id, ...prices, ...shapes.map(({ id }) => id)].join(' ')
  return useDrawnReading(subject, () => {
    return areLevelsOnChart(prices, {
      turnId: turn.id,
      chartIndex: chartIndexOfAction(turn),
      instrumentId: instrumentOfAction(turn),
      shapes,
    })
  })
}

/**
 * Reads something of a chart's drawings, and again whenever these have changed. `subject` names what is read, and is false
 * while nothing is.
 */
function useDrawnReading<Value>(subject: string | false, read: () => Value): Value | undefined {
  const [value, setValue] = useState<Value>()
  const readNow = useEffectEvent(read)
  useEffect(() => {
    if (subject === false) return undefined
    const refresh = () => {
      const next = readNow()
      setValue((before) => (isSameJson(before, next) ? before : next))
    }
    const timer = new Timer()
    refresh()
    const release = eventBus.on('drawing:list-changed', () => timer.start(SETTLE_MS, refresh))
    return () => {
      release()
      timer.clear()
    }
  }, [subject])
  return subject === false ? undefined : value
}

/** The same for notes on the panels of indicators. */
export function useNotePresence(noteIds: readonly string[]): Presence {
  const records = useAiLayerRecords()
  const hasPanel = useHasNotePanel()
  return useMemo(() => {
    const seen = records.filter(({ target }) => hasPanel(target))
    const present = seen.flatMap(({ notes }) => notes).filter(({ id }) => noteIds.includes(id))
    const hiddenIds = records.flatMap((record) => record.hiddenIds)
    const hidden = present.filter(({ id }) => hiddenIds.includes(id)).length
    return { mounted: present.length > 0, present: present.length, hidden }
  }, [records, noteIds, hasPanel])
}
