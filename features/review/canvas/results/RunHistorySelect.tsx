/*
 * Reads the recent runs of a canvas and offers them in a select, so that an earlier result can be
 * opened. `useRunHistory` holds the list, and its caller passes it to `RunHistorySelect`, which
 * keeps no state: the open run comes in as `runId`, and a choice goes out through `onOpenRun`.
 */
import { useEffect, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Select } from '#app/kit/form/field/Select.tsx'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { dayLabel, timeLabel } from '#features/review/canvas/runTimes.ts'
import type { ReviewRunSummary } from '#packages/core/canvas/ReviewCanvas.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

/**
 * An open run older than these is missing from the list, and `RunHistorySelect` adds an option for
 * it.
 */
const RUNS_LISTED = 20
const HEADLINE_LENGTH = 24

/** The newest runs of a canvas. They are read again whenever `key` changes; until then the old ones stay. */
export function useRunHistory(canvasId: string, key: string): readonly ReviewRunSummary[] {
  const [runs, setRuns] = useState<readonly ReviewRunSummary[]>([])
  // A failure is not told: the result itself is on the screen, and can be read without its predecessors.
  useEffect(
    () => readThroughOutage((signal) => reviewCanvasApi.listRuns(canvasId, RUNS_LISTED, signal), setRuns),
    [canvasId, key],
  )
  return runs
}

interface RunHistorySelectProps {
  runs: readonly ReviewRunSummary[]
  runId: string
  onOpenRun: (runId: string) => void
}

export function RunHistorySelect({ runs, runId, onOpenRun }: RunHistorySelectProps) {
  const { t } = useI18n()
  const isListed = runs.some(({ id }) => id === runId)
  // Hidden when there is nothing to switch to: no runs, or just the one on the screen. One listed
  // run while another is open still makes two options.
  if (runs.length < 2 && (isListed || runs.length === 0)) return null
  // The first run is labelled as the latest, so `runs` has to come newest first.
  const options = runs.map((run, index) => ({ value: run.id, label: optionText(t, run, index === 0) }))
  // Without this option the select's value would match none of its options.
  if (!isListed) options.push({ value: runId, label: t('aiCanvasResult.history.this') })
  return (
    <Select
      size="sm"
      className="canvas-history"
      aria-label={t('aiCanvasResult.history.label')}
      options={options}
      value={runId}
      onChange={({ target }) => onOpenRun(target.value)}
    />
  )
}

function optionText(t: Translate, run: ReviewRunSummary, isLatest: boolean): string {
  // A run that hasn't finished shows when it started.
  const [day, time] = [dayLabel(run.date) || run.date, timeLabel(run.finishedAt ?? run.startedAt)]
  const headline = run.headline?.trim() ?? ''
  const state = {
    failed: t('aiCanvasHome.card.failed'),
    running: t('aiCanvasHome.card.runningPlain'),
    done: headline.length > HEADLINE_LENGTH ? `${cutText(headline, HEADLINE_LENGTH)}…` : headline,
  }[run.status]
  // The filter drops a false "latest" and an empty headline, so no separator is left dangling.
  return [
    time ? t('aiCanvasResult.history.option', { day, time }) : t('aiCanvasResult.page.day', { day }),
    isLatest && t('aiCanvasResult.history.latest'),
    state,
  ]
    .filter(Boolean)
    .join(' · ')
}
