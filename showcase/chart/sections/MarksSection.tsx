import { useEffect, useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { ChartMarks } from '#chart/engine/marks/ChartMarks.ts'
import { sampleFindings, type SampleFindings } from '#chart/engine/marks/sampleFindings.testing.ts'
import { Actions, Readout, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'

const PROVIDER_ID = 'samples'
/** Bars and indicators arrive after the page has started, and the chart does not announce them. */
const LOOK_EVERY_MS = 100

interface Scene {
  chart: ChartController
  findings: SampleFindings
  /** The label that was last clicked. */
  clickedId: string | null
  report: (id: string) => void
}

const LAYERS: Record<string, { label: string; apply: (scene: Scene, isOn: boolean) => void }> = {
  providerMarks: { label: 'Marks of a provider', apply: showProviderMarks },
  resonance: {
    label: 'Resonance',
    apply: ({ chart, findings }, isOn) => chart.setResonanceMarks(isOn ? findings.resonance() : [], isOn),
  },
  divergences: {
    label: 'Divergences',
    apply: ({ chart, findings }, isOn) => chart.setDivergenceAnnotations(findings.divergences(), isOn, 0.6),
  },
  patterns: {
    label: 'Patterns',
    apply: ({ chart, findings, clickedId }, isOn) =>
      chart.setPatternAnnotations({ ...findings.patterns(), selectedId: clickedId }, isOn),
  },
  wyckoff: {
    label: 'Wyckoff',
    apply: ({ chart, findings, clickedId }, isOn) =>
      chart.setWyckoffAnnotations({ ...findings.wyckoff(), selectedId: clickedId }, isOn),
  },
  annotations: {
    label: 'Annotations',
    apply: ({ chart, findings }, isOn) => chart.setAnalysisAnnotations(isOn ? findings.annotations() : []),
  },
  notes: {
    label: 'Notes of the agent',
    apply: ({ chart, findings }, isOn) => chart.setAgentIndicatorNotes(isOn ? findings.notes() : []),
  },
}

export function MarksSection({ chart }: SectionProps) {
  const [switches, setSwitches] = useState<Record<string, boolean>>({})
  const [clickedId, report] = useState<string | null>(null)
  const [findings, renew] = useFindings(chart)

  useEffect(() => {
    chart.setOnDivergenceLabelClick(report)
    chart.setOnPatternLabelClick(report)
    chart.setOnWyckoffLabelClick(report)
    chart.setOnAnnotationClick(({ id }) => report(id))
  }, [chart])
  useEffect(() => {
    if (!findings) return
    for (const [name, isOn] of Object.entries(switches))
      LAYERS[name]!.apply({ chart, findings, clickedId, report }, isOn)
  }, [chart, findings, switches, clickedId])

  // A layer that was never on is left alone, so that the other sections measure a chart without marks.
  const turn = (name: string, isOn: boolean) =>
    setSwitches((old) => ((old[name] ?? false) === isOn ? old : { ...old, [name]: isOn }))
  return (
    <Section title="Marks and analyses">
      {Object.entries(LAYERS).map(([name, { label }]) => (
        <Toggle key={name} name={name} label={label} apply={(isOn) => turn(name, isOn)} />
      ))}
      <Toggle name="gaps" label="Gaps" apply={chart.setShowGapMarks} />
      <Toggle name="highLow" label="High and low" initial apply={chart.setShowHighLowMarks} />
      <Toggle name="volumeProfile" label="Volume profile" apply={chart.setShowVolumeProfile} />
      <Actions actions={{ 'Find in this view': renew }} />
      <Readout label="Clicked label">{clickedId}</Readout>
    </Section>
  )
}

/** Returns findings for the bars in view. They are made anew for another series and for other panels. */
function useFindings(chart: ChartController): [SampleFindings | undefined, () => void] {
  const [findings, setFindings] = useState<SampleFindings>()
  useEffect(() => {
    let knownKey = ''
    const timer = setInterval(() => {
      const context = chart.getContext()
      const { candles, start, end } = context.viewport.getVisibleRange()
      const key = [candles.generation, ...context.subIndicators.map(({ type }) => type)].join()
      if (key === knownKey || end < start) return
      knownKey = key
      setFindings(sampleFindings(context))
    }, LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [chart])
  return [findings, () => setFindings(sampleFindings(chart.getContext()))]
}

function showProviderMarks({ chart, findings, report }: Scene, isOn: boolean): void {
  const { marksRegistry } = chart.getContext().marks as ChartMarks
  const marks = findings.marks().map((mark) => ({ ...mark, onClick: () => report(mark.id) }))
  marksRegistry.register({ id: PROVIDER_ID, name: 'Samples', getMarks: async () => marks })
  marksRegistry.setEnabled(PROVIDER_ID, isOn)
  chart.render()
}
