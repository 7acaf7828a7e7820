import { useEffect, useMemo, useState } from 'react'
import { chartIndexOfAction } from '#agent/actions/chart-ops/actionChart.ts'
import { aiLayerPresence } from '#agent/chart-layer/layerDrawings.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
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
  const [presence, setPresence] = useState(NOTHING)
  const chartIndex = chartIndexOfAction(turn)
  const idText = shapeIds.join(' ')
  const isWatching = active && idText !== ''
  useEffect(() => {
    if (!isWatching) return undefined
    const read = () => {
      const next = aiLayerPresence(turn.id, chartIndex, idText.split(' '))
      setPresence((before) => (isSameJson(before, next) ? before : next))
    }
    const timer = new Timer()
    read()
    const release = eventBus.on('drawing:list-changed', () => timer.start(SETTLE_MS, read))
    return () => {
      release()
      timer.clear()
    }
  }, [turn.id, chartIndex, idText, isWatching])
  return isWatching ? presence : NOTHING
}

export function useNotePresence(noteIds: readonly string[]): Presence {
  const records = useAiLayerRecords()
  return useMemo(() => {
    const present = records.flatMap(({ notes }) => notes).filter(({ id }) => noteIds.includes(id))
    const hiddenIds = records.flatMap((record) => record.hiddenIds)
    const hidden = present.filter(({ id }) => hiddenIds.includes(id)).length
    return { mounted: present.length > 0, present: present.length, hidden }
  }, [records, noteIds])
}
