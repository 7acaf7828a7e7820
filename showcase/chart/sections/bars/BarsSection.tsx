/*
 * Keeps the chart filled with generated bars for the chosen instrument, timeframe and bar count. A
 * change of instrument or timeframe builds a new feed, which then loads; a change of the count
 * alone loads again through the same feed. While Live is on, a timer ticks the feed, and the two
 * buttons add bars at either end.
 */
import { useEffect, useMemo, useState } from 'react'
import { Actions, Section, Select, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { useChoice } from '#showcase/chart/controls/useSetting.ts'
import { GeneratedFeed } from './GeneratedFeed.ts'
import { SAMPLES, type SampleName } from './samples.ts'

const TICK_INTERVAL_MS = 400
const PREPENDED_BARS = 1000

export function BarsSection({ chart }: SectionProps) {
  const sample = useChoice('sample', Object.keys(SAMPLES) as SampleName[])
  const timeframe = useChoice('timeframe', ['1m', '5m', '1h', '1d'])
  const count = useChoice('bars', ['0', '1', '2', '50', '1000', '100000', '500000'], '100000')
  const [isLive, setLive] = useState(false)

  const feed = useMemo(
    () => new GeneratedFeed(chart, SAMPLES[sample.value], timeframe.value),
    [chart, sample.value, timeframe.value],
  )
  useEffect(() => feed.load(Number(count.value)), [feed, count.value])
  // Depends on the feed too, so that a new feed clears the old one's timer before it starts its
  // own.
  useEffect(() => {
    if (!isLive) return undefined
    const timer = setInterval(() => feed.tick(), TICK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [feed, isLive])

  return (
    <Section title="Bars">
      <Select label="Instrument" choice={sample} />
      <Select label="Timeframe" choice={timeframe} />
      <Select label="Bar count" choice={count} />
      <Toggle name="live" label="Live" initial apply={setLive} />
      <Actions
        actions={{ 'Prepend history': () => feed.prepend(PREPENDED_BARS), 'Append a bar': () => feed.append() }}
      />
    </Section>
  )
}
