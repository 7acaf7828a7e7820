// The rows that the forms of all analyses are made of. In a sheet they grow, and a finger feels each change.
import { Fragment, type ReactNode } from 'react'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import './analysisSettings.css'

export interface RowTexts {
  label: string
  hint?: string
}

/**
 * The type parameter ties the callback to the options, so a caller gets back its own union of
 * values instead of a plain string. The value may be undefined when none is chosen yet.
 */
interface ChoiceProps<Value extends string> extends RowTexts {
  value: Value | undefined
  options: readonly { value: Value; label: string }[]
  onChange: (value: Value) => void
}

/**
 * The aside stands in the title's line, so it is not drawn in a group without a title.
 */
export function SettingsGroup({ title, aside, children }: { title?: string; aside?: ReactNode; children: ReactNode }) {
  return (
    <section className="analysis-form__group">
      {title && (
        <div className="analysis-form__title">
          <h3>{title}</h3>
          {aside}
        </div>
      )}
      {children}
    </section>
  )
}

/**
 * With the role "status", screen readers announce the text when it changes. Leave it out for fixed
 * hints.
 */
export function SettingsHint({ children, role }: { children: ReactNode; role?: 'status' }) {
  return (
    <p className="analysis-form__hint" role={role}>
      {children}
    </p>
  )
}

/**
 * The label is a plain span that is not tied to the control, so a control passed as a child needs
 * an accessible name of its own.
 */
export function SettingsRow({ label, hint, children }: RowTexts & { children: ReactNode }) {
  return (
    <>
      <div className="analysis-form__row">
        <span className="analysis-form__label">{label}</span>
        {children}
      </div>
      {hint && <SettingsHint>{hint}</SettingsHint>}
    </>
  )
}

function SettingsSwitch({ label, on, onChange }: { label: string; on: boolean; onChange: (on: boolean) => void }) {
  const isTouch = useUsesSheets()
  const change = useFelt(onChange)
  return (
    <Switch
      size={isTouch ? 'lg' : 'sm'}
      aria-label={label}
      checked={on}
      onChange={(event) => change(event.target.checked)}
    />
  )
}

/**
 * Children stand between the label and the switch. The label goes both to the row, where it is
 * seen, and to the switch as its accessible name.
 */
export function SettingsToggleRow({
  hint,
  children,
  ...toggle
}: Parameters<typeof SettingsSwitch>[0] & RowTexts & { children?: ReactNode }) {
  return (
    <SettingsRow label={toggle.label} hint={hint}>
      {children}
      <SettingsSwitch {...toggle} />
    </SettingsRow>
  )
}

export function SettingsSegmentedRow<Value extends string>({
  label,
  hint,
  value,
  options,
  onChange,
}: ChoiceProps<Value>) {
  const size = useUsesSheets() ? 'lg' : 'sm'
  // The test against the current value below comes before this call, so pressing the option that
  // is already chosen neither vibrates nor reports a change.
  const change = useFelt(onChange)
  return (
    <>
      <div className="analysis-form__choice">
        <span className="analysis-form__label">{label}</span>
        <Segmented
          fullWidth
          size={size}
          aria-label={label}
          value={value}
          options={options}
          onChange={(next) => next !== value && change(next)}
        />
      </div>
      {hint && <SettingsHint>{hint}</SettingsHint>}
    </>
  )
}

/** For options whose names are too long to stand side by side. */
export function SettingsSelectRow<Value extends string>({ label, hint, value, options, onChange }: ChoiceProps<Value>) {
  // The DOM hands back a plain string. The cast below holds because the select is given no options
  // but those of the caller's type.
  const size = useUsesSheets() ? 'lg' : 'sm'
  return (
    <SettingsRow label={label} hint={hint}>
      <Select
        size={size}
        aria-label={label}
        value={value}
        options={options}
        onChange={(event) => onChange(event.target.value as Value)}
      />
    </SettingsRow>
  )
}

/**
 * The action takes no arguments, and the arrow function below keeps the click event from reaching
 * it. The caller's props are spread after the variant and size, so they can replace both, but not
 * the click handler.
 */
export function SettingsAction({ onClick, ...button }: Omit<ButtonProps, 'onClick'> & { onClick: () => void }) {
  const size = useUsesSheets() ? 'lg' : 'sm'
  const press = useFelt(onClick)
  return <Button variant="secondary" size={size} {...button} onClick={() => press()} />
}

export function SettingsActions({ children }: { children: ReactNode }) {
  return <div className="analysis-form__actions">{children}</div>
}

/** Names at the left, values at the right. Empty entries are left out. */
export function TermList({
  terms,
}: {
  /**
   * The false and undefined members let a caller write a condition before an entry, as in "isKnown
   * && [term, value]". The term also serves as the React key, so terms in one list must differ.
   */
  terms: readonly (readonly [term: string, value: ReactNode] | false | undefined)[]
}) {
  return (
    <dl className="analysis-form__terms">
      {terms.map(
        (entry) =>
          entry && (
            <Fragment key={entry[0]}>
              <dt>{entry[0]}</dt>
              <dd>{entry[1]}</dd>
            </Fragment>
          ),
      )}
    </dl>
  )
}

/** A badge in the colour of rising or falling prices, or in none. */
export function DirectionChip({ direction = '', children }: { direction: string | undefined; children: ReactNode }) {
  // Matches the start of the word, in lower case: "bullish" and "long" give up, "bearish" and
  // "short" give down. "Bullish" with a capital, an unknown word or undefined gives neutral.
  const tone = /^(bull|long)/.test(direction) ? 'up' : /^(bear|short)/.test(direction) ? 'down' : 'neutral'
  return (
    <Badge size="sm" tone={tone}>
      {children}
    </Badge>
  )
}

/**
 * Wraps an action so that it gives a haptic tap first where sheets are used, and passes the
 * arguments on unchanged. It calls a hook, so it must itself be called at the top level of a
 * component, not inside a handler.
 */
function useFelt<Values extends unknown[]>(action: (...values: Values) => void): (...values: Values) => void {
  const isTouch = useUsesSheets()
  return (...values) => {
    if (isTouch) triggerHaptic('tap')
    action(...values)
  }
}
