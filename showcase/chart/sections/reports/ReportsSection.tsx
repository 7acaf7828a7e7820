/*
 * Lists what `useReports` returns as rows, each with its label and its value, in the order of the
 * object's entries.
 */
import { Section } from '#showcase/chart/controls/controls.tsx'
import { useReports } from './reports.ts'

export function ReportsSection() {
  const reports = useReports()
  return (
    <Section title="Reports">
      {Object.entries(reports).map(([label, value]) => (
        <label key={label} className="control-row">
          <span>{label}</span>
          <output aria-label={label} aria-live="off">
            {value}
          </output>
        </label>
      ))}
    </Section>
  )
}
