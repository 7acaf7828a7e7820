import { useEffect, useState } from 'react'
import type { LegendValueItem } from '#chart/engine/legend/readouts/LegendValueItem.ts'
import type { SectionProps } from '#showcase/chart/controls/controls.tsx'
import { shownName } from './shownName.ts'

const REFRESH_INTERVAL_MS = 100

/** The indicator's values at the pointer. The canvas shows them for panels only; for overlays that is the host's job. */
export function InstanceReadout({ chart, type }: SectionProps & { type: string }) {
  const [values, setValues] = useState<readonly LegendValueItem[]>([])
  useEffect(() => {
    const read = () => chart.getIndicatorLegendSnapshot().items.find(({ id }) => id === `builtin_${type}`)?.values ?? []
    const timer = setInterval(() => setValues(read()), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [chart, type])

  // MA5 and MA10 say what they are, and the only line of an indicator needs no name of its own.
  const labelsNameIt = values.length > 1 && values.every(({ label }) => label.startsWith(type))
  const needsLabel = (label: string) => label !== type && (values.length > 1 || !/^[a-z]+$/i.test(label))
  return (
    <div className="indicator-readout">
      {!labelsNameIt && shownName(type)}
      {values.map(({ key, label, displayValue, color }) => (
        <span key={key}>
          {needsLabel(label) && label} <b style={{ color }}>{displayValue}</b>
        </span>
      ))}
    </div>
  )
}
