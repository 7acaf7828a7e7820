/*
 * Shows the controls of one indicator instance and sends each edit out through `onChange` as the
 * text of a setting; the result comes back as a new `config`. A line is a position in
 * `style.colors`, and an edit to one line sends the list for all of them. The parameter fields
 * keep their own text, so a half-typed value isn't overwritten.
 */
import { isLineVisible, penAt } from '#chart/indicators/strokes/Pen.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import { parseRgba, toHex } from '#packages/core/theme/colorText.ts'

interface InstanceControlsProps {
  config: IndicatorConfig
  /** `name` is one of the settings of `instanceFromQuery`; an empty value brings its default back. */
  onChange: (name: string, value: string) => void
}

export function InstanceControls({ config, onChange }: InstanceControlsProps) {
  const { type, params, style, visible } = config
  // One width for each colour, because `with` throws on a position past the end of the list.
  const widths = style.colors.map((color, line) => penAt(config, line, { color }).width)
  const toggleLine = (toggled: number) =>
    onChange(
      'hiddenLines',
      [...style.colors.keys()].filter((line) => isLineVisible(config, line) === (line === toggled)).join(),
    )

  return (
    <div className="indicator-instance" role="group" aria-label={type}>
      <label className="control-row">
        <h3>{type}</h3>
        <input
          type="checkbox"
          aria-label="Visible"
          checked={visible}
          onChange={() => onChange('visible', visible ? 'off' : '')}
        />
      </label>
      {Object.entries(params).map(([key, value]) => (
        <label key={key} className="control-row">
          <span>{key}</span>
          <input type="text" defaultValue={String(value)} onChange={(event) => onChange(key, event.target.value)} />
        </label>
      ))}
      {style.colors.map((color, line) => (
        <div key={line} className="control-row">
          <span>{INDICATOR_OUTPUT_LINE_NAMES.get(type)?.[line] ?? line + 1}</span>
          <input
            type="color"
            aria-label={`Colour ${line + 1}`}
            value={toColorInputValue(color)}
            onChange={(event) => onChange('colors', style.colors.with(line, event.target.value).join())}
          />
          <input
            type="number"
            aria-label={`Width ${line + 1}`}
            min={0.5}
            max={6}
            step={0.5}
            value={widths[line]}
            onChange={(event) => onChange('widths', widths.with(line, event.target.valueAsNumber || 1).join())}
          />
          <input
            type="checkbox"
            aria-label={`Line ${line + 1}`}
            checked={isLineVisible(config, line)}
            onChange={() => toggleLine(line)}
          />
        </div>
      ))}
    </div>
  )
}

/** A colour input takes nothing but six digits. */
function toColorInputValue(color: string): string {
  // A colour that can't be parsed shows as black here, while the config keeps its text. Alpha is
  // left out.
  const { r, g, b } = parseRgba(color) ?? { r: 0, g: 0, b: 0 }
  return toHex([r, g, b])
}
