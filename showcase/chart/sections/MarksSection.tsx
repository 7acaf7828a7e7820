/*
 * Puts marks and analyses on the chart, either prepared samples or what the engines find in the
 * loaded bars. Toggles fill a map of switches, and one effect applies every layer in that map
 * whenever the switches, the findings, their source or the clicked label change. Two polling
 * timers stand in for announcements from the chart: one makes the samples when bars first come
 * into view, the other applies layers again as bars change. A click on a label comes back as an
 * id, which the effect hands to the layers that show a selection.
 */
import { useEffect, useState } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { ChartMarks } from '#chart/engine/marks/ChartMarks.ts'
import { sampleFindings, type SampleFindings } from '#chart/engine/marks/sampleFindings.testing.ts'
import { Actions, Readout, Section, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { engineFindings, type EngineFindings } from './engineFindings.ts'

const PROVIDER_ID = 'samples'
/** Bars and indicators arrive after the page has started, and the chart does not announce them. */
const LOOK_EVERY_MS = 100

/**
 * All that a layer may need to draw itself. It is built anew on each run of the effect, so a layer
 * sees the current selection.
 */
interface Scene {
  chart: ChartController
  findings: SampleFindings
  /** What the engines find, or the prepared findings in its place. */
  found: EngineFindings
  /** The label that was last clicked. */
  clickedId: string | null
  report: (id: string) => void
}

interface Layer {
  label: string
  apply: (scene: Scene, isOn: boolean) => void
  /** It shows what an engine finds, and so is applied again whenever the bars change. */
  followsBars?: true
}

/**
 * The keys serve as toggle names and as keys of the switches, so the two cannot drift apart. Each
 * `apply` must handle being switched off as well, since that is how a layer is cleared.
 */
const LAYERS: Record<string, Layer> = {
  providerMarks: { label: 'Marks of a provider', apply: showProviderMarks },
  resonance: {
    label: 'Resonance',
    followsBars: true,
    apply: ({ chart, found }, isOn) => chart.setResonanceMarks(isOn ? found.resonance() : [], isOn),
  },
  divergences: {
    label: 'Divergences',
    followsBars: true,
    apply: ({ chart, found }, isOn) => chart.setDivergenceAnnotations(found.divergences(), isOn, 0.6),
  },
  patterns: {
    label: 'Patterns',
    followsBars: true,
    // `selectedId` overrides whatever selection the findings carry.
    apply: ({ chart, found, clickedId }, isOn) =>
      chart.setPatternAnnotations({ ...found.patterns(), selectedId: clickedId }, isOn),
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
  // Holds an entry from the first time a layer is turned on, and keeps it as false afterwards.
  const [switches, setSwitches] = useState<Record<string, boolean>>({})
  const [clickedId, report] = useState<string | null>(null)
  const [isPrepared, setIsPrepared] = useState(false)
  const [findings, renew] = useFindings(chart)

  useEffect(() => {
    // All kinds of label share one clicked id, so a click on one kind replaces the selection of
    // another.
    chart.setOnDivergenceLabelClick(report)
    chart.setOnPatternLabelClick(report)
    chart.setOnWyckoffLabelClick(report)
    chart.setOnAnnotationClick(({ id }) => report(id))
  }, [chart])
  useEffect(() => {
    // No samples exist until bars are in view. The switches are kept meanwhile and applied once
    // the findings arrive.
    if (!findings) return
    const found = isPrepared ? findings : engineFindings(chart.getContext())
    const scene = { chart, findings, found, clickedId, report }
    // Layers switched off are applied too, which takes their marks away.
    for (const [name, isOn] of Object.entries(switches)) LAYERS[name]!.apply(scene, isOn)
    // Prepared findings do not change with the bars, so there is nothing to watch.
    if (isPrepared) return
    const living = Object.entries(LAYERS).filter(([name, { followsBars }]) => followsBars && switches[name])
    // The returned function stops the watch before the next run, so two scenes do not draw over
    // each other.
    return onBarsChange(chart, () => living.forEach(([, layer]) => layer.apply(scene, true)))
  }, [chart, findings, isPrepared, switches, clickedId])

  // A layer that was never on is left alone, so that the other sections measure a chart without marks.
  const turn = (name: string, isOn: boolean) =>
    setSwitches((old) => ((old[name] ?? false) === isOn ? old : { ...old, [name]: isOn }))
  return (
    <Section title="Marks and analyses">
      {Object.entries(LAYERS).map(([name, { label }]) => (
        <Toggle key={name} name={name} label={label} apply={(isOn) => turn(name, isOn)} />
      ))}
      <Toggle name="prepared" label="Prepared findings only" apply={setIsPrepared} />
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
      // Made of the series' generation and the types of the panels, so scrolling or zooming alone
      // does not replace the findings.
      const key = [candles.generation, ...context.subIndicators.map(({ type }) => type)].join()
      // An empty view leaves `knownKey` as it was, so the next look tries again.
      if (key === knownKey || end < start) return
      knownKey = key
      setFindings(sampleFindings(context))
    }, LOOK_EVERY_MS)
    return () => clearInterval(timer)
  }, [chart])
  // Skips the key, so the button makes new findings for the current view even when series and
  // panels are the same.
  return [findings, () => setFindings(sampleFindings(chart.getContext()))]
}

/**
 * Compares versions at intervals, so several changes between two looks lead to one call. The
 * listener is not called for the bars present at the start.
 */
function onBarsChange(chart: ChartController, listener: () => void): () => void {
  let { version } = chart.getViewport().getAllCandles()
  const timer = setInterval(() => {
    const bars = chart.getViewport().getAllCandles()
    if (bars.version !== version) listener()
    version = bars.version
  }, LOOK_EVERY_MS)
  return () => clearInterval(timer)
}

function showProviderMarks({ chart, findings, report }: Scene, isOn: boolean): void {
  const { marksRegistry } = chart.getContext().marks as ChartMarks
  // Each mark gets a handler of its own that reports its id.
  const marks = findings.marks().map((mark) => ({ ...mark, onClick: () => report(mark.id) }))
  // Registered again on each run to carry the latest marks, even when the layer is off. The
  // provider is enabled or disabled after that, under the same id.
  marksRegistry.register({ id: PROVIDER_ID, name: 'Samples', getMarks: async () => marks })
  marksRegistry.setEnabled(PROVIDER_ID, isOn)
  chart.render()
}
