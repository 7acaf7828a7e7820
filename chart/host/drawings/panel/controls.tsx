// The small parts that the panel's sections are made of.
import { Check } from 'lucide-react'
import { useState, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useBlurOnOutsidePress } from '#app/kit/interaction/useBlurOnOutsidePress.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { isAutoColor } from '#chart/drawings/model/drawingColors.ts'
import { chosenColor } from '#chart/drawings/style/drawingColor.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { AUTO_COLOR, type DrawingStyle } from '#chart/drawings/model/DrawingStyle.ts'
import type { DrawingEditor } from '#chart/host/drawings/DrawingEditor.ts'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/** The drawing changes in place; the panel renders its sections again after every change. */
export interface SectionProps {
  /**
   * Sections write through this editor's manager and treat the drawing as read-only, naming it by
   * its id.
   */
  editor: DrawingEditor
  drawing: DrawingObject
}

/**
 * Gives the names of the style fields that can hold any value of the given type. FieldsOf<string>
 * takes a colour field but not the line style, since not every string is a line style. The -?
 * keeps undefined out of the resulting union for optional fields.
 */
type FieldsOf<Value> = {
  [Name in keyof DrawingStyle]-?: Value extends DrawingStyle[Name] ? Name : never
}[keyof DrawingStyle]

/**
 * Takes only the fields that change. A field that is itself an object, such as the timeframe
 * visibility, must be passed complete.
 */
export function restyle({ editor, drawing }: SectionProps, patch: Partial<DrawingStyle>): void {
  editor.manager.updateStyleById(drawing.id, patch)
}

/**
 * The label is both shown and given to the group as its accessible name, so the controls inside
 * need labels only for themselves.
 */
export function PropertyRow({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="drawing-properties__row" role="group" aria-label={label}>
      <span>{label}</span>
      {children}
    </div>
  )
}

/**
 * The label serves as tooltip and accessible name, as the button shows nothing but an icon. The
 * click handler is set after the spread, so a disabled button has none, whatever the caller passed
 * in.
 */
export function QuickButton({ icon, label, ...button }: { icon: Glyph; label: string } & ComponentProps<'button'>) {
  return (
    <Tooltip content={label}>
      <IconButton
        icon={<Icon icon={icon} />}
        aria-label={label}
        {...button}
        onClick={button.disabled ? undefined : button.onClick}
      />
    </Tooltip>
  )
}

interface QuickMenuProps<Value> {
  label: string
  value: Value
  /**
   * Must be distinct, since each choice is also the React key of its menu item. The current value
   * should be among them, or no item is checked.
   */
  choices: readonly Value[]
  nameOf: (value: Value) => string
  /**
   * Draws both the button's icon and the icon of each menu item, so the two always match.
   */
  sampleOf: (value: Value) => ReactNode
  onChange: (value: Value) => void
}

/** A button that shows a sample of the value, and opens into the choices. */
export function QuickMenu<Value extends string | number>({
  label,
  value,
  choices,
  nameOf,
  sampleOf,
  onChange,
}: QuickMenuProps<Value>) {
  const { button, dropdown } = useDropdown()
  // Reports the choice even if it equals the current value, then closes the menu.
  const choose = (choice: Value) => {
    onChange(choice)
    dropdown.onClose()
  }
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton {...button} icon={sampleOf(value)} aria-label={label} aria-haspopup="menu" />
      </Tooltip>
      <DropdownPortal {...dropdown} ariaLabel={label} className="ks-menu" autoFocus>
        {choices.map((choice) => (
          <MenuItem
            key={choice}
            role="menuitemradio"
            aria-checked={choice === value}
            icon={sampleOf(choice)}
            label={nameOf(choice)}
            trailing={choice === value && <Icon icon={Check} size="sm" />}
            onClick={() => choose(choice)}
          />
        ))}
      </DropdownPortal>
    </>
  )
}

/**
 * A colour control for one style field. It may show a colour taken from another field, but it
 * writes only its own, so the first choice ends the borrowing.
 */
export function StyleColor({ field, label, ...section }: SectionProps & { field: FieldsOf<string>; label: string }) {
  const { style, scene } = section.drawing
  // Without a colour of its own, a text background shows the fill colour and a font colour shows
  // the line colour. A fill shows nothing, because falling back to the line colour would suggest a
  // fill that was never chosen.
  const color =
    style[field] ??
    (field === 'textBackgroundColor' ? style.fillColor : field === 'fillColor' ? undefined : style.lineColor)
  // Whatever counts as automatic is turned into the one AUTO_COLOR value, so that the field can
  // recognise it. Its swatch takes the scene's text colour.
  return (
    <ColorField
      label={label}
      value={isAutoColor(color) ? AUTO_COLOR : color}
      automatic={{ value: AUTO_COLOR, color: scene.colors.text }}
      onChange={(chosen) => restyle(section, { [field]: chosenColor(chosen) })}
    />
  )
}

export function PropertySwitch({
  label,
  isOn,
  onChange,
}: {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}) {
  return (
    <Switch
      className="drawing-properties__switch"
      label={label}
      labelPlacement="left"
      checked={isOn}
      onChange={(event) => onChange(event.target.checked)}
    />
  )
}

/**
 * An unset field reaches the switch as it is; only a click stores true or false.
 */
export function StyleSwitch({ field, label, ...section }: SectionProps & { field: FieldsOf<boolean>; label: string }) {
  const isOn = section.drawing.style[field]
  return <PropertySwitch label={label} isOn={isOn} onChange={(chosen) => restyle(section, { [field]: chosen })} />
}

/** Shows a share from 0 to 1 in percent. */
export function ShareSlider({
  label,
  share,
  onChange,
}: {
  label: string
  share: number
  onChange: (share: number) => void
}) {
  // Rounded because the product can be slightly off: 0.29 * 100 gives 28.999999999999996, shown as
  // 29%. The stored share keeps its precision until the slider moves; choosing 35 then stores
  // 0.35.
  const percent = Math.round(share * 100)
  return (
    <Slider
      aria-label={label}
      min={0}
      max={100}
      value={percent}
      valueText={`${percent}%`}
      onChange={(chosen) => onChange(chosen / 100)}
    />
  )
}

interface NumberFieldProps {
  label: string
  /**
   * Null shows an empty field, as do NaN and the infinities.
   */
  value: number | null
  /**
   * Affects only how the value is shown. What is typed is committed with all its digits.
   */
  decimals?: number
  disabled?: boolean
  onCommit: (value: number) => void
}

/**
 * Commits with Enter and on leaving, so that a half-typed price never moves the drawing. What is no number is dropped,
 * and Escape drops anything.
 */
export function NumberField({ label, value, decimals, disabled, onCommit }: NumberFieldProps) {
  // The draft. Undefined means that nobody is typing and the field follows the value; an empty
  // string is a draft too, of a field that was cleared.
  const [typed, setTyped] = useState<string>()
  // Active only while there is a draft. The blur it causes on a press outside runs commit, just as
  // tabbing away does.
  const fieldRef = useBlurOnOutsidePress(typed !== undefined)
  // With 2 decimals, 1.5 shows as 1.50; without the setting it shows as 1.5.
  const shown =
    value === null || !Number.isFinite(value) ? '' : decimals === undefined ? String(value) : value.toFixed(decimals)

  // Enter leaves the focus in the field, so the later blur runs this again with no draft. It then
  // parses an empty text, and the parser must answer null for that, or leaving the field would
  // commit a number nobody typed.
  function commit(): void {
    const number = parseTypedNumber(typed ?? '')
    if (number !== null) onCommit(number)
    // Also runs when the text was no number, which brings the current value back into view.
    setTyped(undefined)
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Without a draft the keys pass through untouched, so Escape can still close whatever
    // surrounds the field. While an input method is composing, Enter belongs to it and must not
    // commit.
    if (typed === undefined || isComposingKeyEvent(event)) return
    if (event.key === 'Enter') commit()
    if (event.key !== 'Escape') return
    // A sheet around the field would close, and the field would commit as it loses the focus.
    event.preventDefault()
    event.stopPropagation()
    // Dropping the draft here means that a later blur has nothing left to commit.
    setTyped(undefined)
  }

  return (
    <Input
      ref={fieldRef}
      className="drawing-properties__number"
      aria-label={label}
      inputMode="decimal"
      disabled={disabled}
      value={typed ?? shown}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={commit}
      onKeyDown={onKeyDown}
    />
  )
}

export function NumberRow(field: NumberFieldProps) {
  return (
    <PropertyRow label={field.label}>
      <NumberField {...field} />
    </PropertyRow>
  )
}

/** A stored value that is not among the choices joins them, so that the control tells the truth. */
export function withValue(choices: readonly number[], value: number): number[] {
  // Adding 6 to 1, 2, 3, 4 gives 1, 2, 3, 4, 6; adding 2 changes nothing, thanks to the Set. The
  // comparison function is needed because the default sort goes by text and would put 10 before 2.
  // The result is a new array, so the shared constants stay as they are.
  return [...new Set([...choices, value])].sort((a, b) => a - b)
}
