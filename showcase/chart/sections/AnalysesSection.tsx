/*
 * Switches the chart's analyses on and off, mostly through setters handed straight to the
 * controls.
 */
import { Choice, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

/**
 * The points choice passes the current `showChanLun` back, so that a change of mode does not also
 * switch ChanLun.
 */
export function AnalysesSection({ chart }: SectionProps) {
  return (
    <Section title="Analyses">
      <Toggle name="chanLun" label="ChanLun" apply={chart.setChanLun} />
      <Choice
        name="chanLunPoints"
        label="ChanLun points"
        options={['theory', 'assisted'] as const}
        apply={(signalMode) => chart.setChanLun(chart.getContext().showChanLun, { signalMode })}
      />
      <Toggle name="dow" label="Dow theory" apply={chart.setDowTheory} />
      <Toggle name="smc" label="Smart money" apply={chart.setSMC} />
      <Toggle name="mainForce" label="Main force" apply={chart.setMainForce} />
    </Section>
  )
}
