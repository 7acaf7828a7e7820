import { useEffect, useEffectEvent, type ReactNode } from 'react'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { useChoice, useSetting, type ChoiceState } from './useSetting.ts'
import './controls.css'

export interface SectionProps {
  chart: ChartController
}

/** A control whose value is the query's `name`. `apply` runs when the page opens and at every change. */
interface SettingProps<Value> {
  name: string
  label: string
  initial?: Value
  apply: (value: Value) => void
}

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="control-section" aria-label={title}>
      <h2>{title}</h2>
      {children}
    </section>
  )
}

/** Starts at its first option, unless `initial` names another. */
export function Choice<Value extends string>(props: SettingProps<Value> & { options: readonly Value[] }) {
  const choice = useChoice(props.name, props.options, props.initial)
  useApplied(choice.value, props.apply)
  return <Select label={props.label} choice={choice} />
}

/** A select for a section that needs the value itself, and gets it from `useChoice`. */
export function Select({ label, choice }: { label: string; choice: ChoiceState<string> }) {
  return (
    <label className="control-row">
      <span>{label}</span>
      <select aria-label={label} value={choice.value} onChange={(event) => choice.choose(event.target.value)}>
        {choice.options.map((option) => (
          <option key={option}>{option}</option>
        ))}
      </select>
    </label>
  )
}

/** A fact beside its label. A long one wraps. */
export function Readout({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="control-readout">
      <span>{label}</span>
      <output aria-label={label}>{children || '--'}</output>
    </div>
  )
}

/** "on" or "off" in the query. */
export function Toggle({ name, label, initial = false, apply }: SettingProps<boolean>) {
  const [value, setValue] = useSetting(name, initial ? 'on' : 'off')
  useApplied(value === 'on', apply)
  return (
    <label className="control-row">
      <span>{label}</span>
      <input
        type="checkbox"
        checked={value === 'on'}
        onChange={(event) => setValue(event.target.checked ? 'on' : 'off')}
      />
    </label>
  )
}

/** A row of buttons, by their labels. */
export function Actions({ actions }: { actions: Record<string, () => void> }) {
  return (
    <div className="control-actions">
      {Object.entries(actions).map(([label, run]) => (
        <button key={label} type="button" onClick={() => run()}>
          {label}
        </button>
      ))}
    </div>
  )
}

function useApplied<Value>(value: Value, apply: (value: Value) => void): void {
  // The body is a block, so that React does not take the result of `apply` for a clean-up function.
  const applyLatest = useEffectEvent((next: Value) => {
    apply(next)
  })
  useEffect(() => applyLatest(value), [value])
}
