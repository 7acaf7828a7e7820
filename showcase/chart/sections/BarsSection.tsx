import type { ComponentType } from 'react'
import { Section, Select, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { useChoice } from '#showcase/chart/controls/useSetting.ts'
import { GeneratedBars } from '#showcase/chart/sources/generated/GeneratedBars.tsx'
import { ServiceBars } from '#showcase/chart/sources/service/ServiceBars.tsx'

/** A source feeds the chart for as long as it is mounted, and shows its own controls. The first is the default. */
const SOURCES: Record<string, ComponentType<SectionProps>> = {
  generated: GeneratedBars,
  service: ServiceBars,
}

export function BarsSection({ chart }: SectionProps) {
  const source = useChoice('source', Object.keys(SOURCES))
  const Source = SOURCES[source.value]!
  return (
    <Section title="Bars">
      <Select label="Source" choice={source} />
      <Source chart={chart} />
    </Section>
  )
}
