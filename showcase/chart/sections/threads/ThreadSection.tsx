/*
 * Lets somebody choose which thread draws the charts and how many there are, and shows how busy
 * that leaves the page's thread. Both choices live with the parent and arrive as props. The idle
 * share appears once the count is not 1, and the button that breaks the worker only while a worker
 * draws.
 */
import { useCallback, useEffect, useState } from 'react'
import { Actions, Section, Select, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import type { ChoiceState } from '#showcase/chart/controls/useSetting.ts'
import { breakWorker, type Thread } from '#showcase/chart/createChart.ts'
import { measureIdleShare, startTickingChart } from './busyCharts.ts'

const COMPANIONS = 8
const MEASURE_MS = 1000

interface ThreadSectionProps extends SectionProps {
  thread: ChoiceState<Thread>
  count: ChoiceState<string>
}

export function ThreadSection({ chart, thread, count }: ThreadSectionProps) {
  return (
    <Section title="Threads">
      <Select label="Drawn by" choice={thread} />
      <Select label="Charts" choice={count} />
      {count.value !== '1' && <IdleShare />}
      {thread.value === 'worker' && <Actions actions={{ 'Make the worker fail': () => breakWorker(chart) }} />}
    </Section>
  )
}

/** Eight more charts that tick ten times a second, to load the page. */
export function CompanionCharts({ thread }: { thread: Thread }) {
  // React runs the returned `stop` when the element goes. The callback stays the same until
  // `thread` changes, so a plain render leaves the charts running, while a new thread stops all
  // eight and starts them again.
  const mount = useCallback((container: HTMLDivElement) => startTickingChart(container, thread).stop, [thread])
  return Array.from({ length: COMPANIONS }, (_, position) => <div key={position} ref={mount} />)
}

function IdleShare() {
  // The share sits in an object so that each result is a new value. Two equal shares in a row
  // would otherwise not run the effect again, and the measuring would stop.
  const [measured, setMeasured] = useState<{ share: number }>()
  useEffect(() => {
    let isMounted = true
    void measureIdleShare(MEASURE_MS).then((share) => isMounted && setMeasured({ share }))
    return () => void (isMounted = false)
  }, [measured])
  return (
    <label className="control-row">
      <span>The page's thread is idle</span>
      <output>{measured ? `${Math.round(100 * measured.share)} %` : '…'}</output>
    </label>
  )
}
