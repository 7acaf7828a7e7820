/*
 * Keeps the state of one screen's result: its view, the operation under way and the last failure.
 * Without a view, an effect loads the stored screen's first page. Rerunning and expanding both go
 * through `run`, which aborts the operation before it and turns errors into a failure with a
 * retry. A rerun also reports the new spec, hash and day through `onChange`, so that the owner can
 * update its record.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { buildScreenChips } from '#agent/screener/screenChips.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import type { LocalScreenRecord } from './localScreenRecords.ts'
import { describeScreenError, FIRST_PAGE_ROWS, loadLocalScreenPage, readAllRows } from './runScreen.ts'
import { screenViewFromRun, type ScreenView } from './screenViews.ts'

export type ScreenRecordChange = Partial<Pick<LocalScreenRecord, 'spec' | 'specHash' | 'tradeDate' | 'edited'>>

interface ScreenResultOptions {
  record: LocalScreenRecord
  /** The result itself, when it has been read already. */
  result: ScreenView | undefined
  /** Nothing may be read now. */
  isOff: boolean
  catalog: ScreenCatalog | undefined
  onChange: (change: ScreenRecordChange) => void
}

interface ScreenFailure {
  text: string
  /** What is wrong with a condition, by its path. */
  invalid: ReadonlyMap<string, string>
  retry: () => void
}

/** Reads what a screen has found, runs it again and reads on. Each of these ends the one before. */
export function useScreenResult({ record, result, isOff, catalog, onChange }: ScreenResultOptions) {
  const [view, setView] = useState(result)
  const [running, setRunning] = useState<'rerun' | 'expand'>()
  const [failure, setFailure] = useState<ScreenFailure>()
  const operation = useRef<AbortController>(undefined)
  useEffect(() => () => operation.current?.abort(), [])
  // Other cards of the conversation may change while this one waits for its answer.
  const tellChange = useEffectEvent(onChange)

  async function run(name: 'rerun' | 'expand', work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    operation.current?.abort()
    const own = (operation.current = new AbortController())
    setRunning(name)
    setFailure(undefined)
    try {
      await work(own.signal)
    } catch (error) {
      // An operation that was replaced or unmounted ends silently, or its error would appear
      // beside the newer one's progress.
      if (own.signal.aborted || isAbortError(error)) return
      // Without a catalog there are no chips to match, so messages about conditions go into the
      // general text.
      const chips = catalog ? buildScreenChips(record.spec, catalog) : []
      setFailure({ ...describeScreenError(error, chips), retry: () => void run(name, work) })
    } finally {
      // A replaced operation gets here after its successor has set `running`, and must not clear
      // it.
      if (operation.current === own) setRunning(undefined)
    }
  }

  const rerun = (spec = record.spec) => {
    void run('rerun', async (signal) => {
      const { tradeDate, edited, specHash: before } = record
      const next = await chartAgentApi.runScreen({ ...spec, offset: 0, limit: FIRST_PAGE_ROWS, tradeDate }, signal)
      if (signal.aborted) return
      setView(screenViewFromRun(next))
      const { specHash } = next
      // The flag sticks: after a change from A to B, running B again gives an equal hash, yet the
      // record stays edited.
      const isEdited = edited === true || specHash !== before
      tellChange({ spec: next.spec, specHash, tradeDate: next.tradeDate, edited: isEdited })
    })
  }

  // Being an effect event, it sees the current record without making the effect depend on it. What
  // `readThroughOutage` returns serves as the effect's cleanup.
  const readFirst = useEffectEvent(() =>
    readThroughOutage(
      (signal) => loadLocalScreenPage(record, signal),
      (page) => {
        setView(screenViewFromRun(page))
        setFailure(undefined)
      },
      (error) => setFailure({ ...describeScreenError(error, []), retry: () => rerun() }),
    ),
  )
  // As soon as a view arrives or reading is switched off, this turns false and the cleanup of the
  // first read runs.
  const isMissing = !view && !isOff
  useEffect(() => (isMissing ? readFirst() : undefined), [isMissing])

  // Must be called only once there is a view. Each page read updates the view, so rows appear step
  // by step.
  const expand = () => void run('expand', (signal) => readAllRows(view!, signal, setView))
  return { view, running, failure, rerun, expand }
}
