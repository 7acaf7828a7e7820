import { Plus } from 'lucide-react'
import type { CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { parseColorRgb, toHex } from '#packages/core/theme/colorText.ts'
import './ColorField.css'

const COLOR_PRESETS = [
  '#4546dc',
  '#3b82f6',
  '#0891b2',
  '#0a7d66',
  '#eab308',
  '#f97316',
  '#ee6570',
  '#ec4899',
  '#a855f7',
  '#8b5e3c',
  '#607d8b',
  '#131722',
  '#e5e7eb',
]

/** Where the system's picker starts when the value is no colour that it can show. */
const NEUTRAL_COLOR = '#787b86'

interface ColorFieldProps {
  label: string
  value: string
  /** Called for each move in the system's picker. */
  onChange: (color: string) => void
  presets?: readonly string[]
  /** A first choice that leaves the colour to the theme: the value that stands for it, and how it looks now. */
  automatic?: { value: string; color: string }
}

/** A swatch that opens into the presets and the system's colour picker. */
export function ColorField({ label, value, onChange, presets = COLOR_PRESETS, automatic }: ColorFieldProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const shown = value === automatic?.value ? automatic.color : value
  const rgb = parseColorRgb(shown)
  const choices = [
    ...(automatic ? [{ ...automatic, name: t('common.automaticColor') }] : []),
    ...presets.map((color) => ({ value: color, color, name: color })),
  ]

  function choose(color: string): void {
    onChange(color)
    dropdown.onClose()
  }

  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <IconButton {...button} icon={<Swatch color={shown} />} aria-label={label} aria-haspopup="dialog" />
      </Tooltip>
      <DropdownPortal {...dropdown} role="dialog" ariaLabel={label} className="ks-popover ks-color-field" autoFocus>
        {choices.map((choice, position) => (
          <IconButton
            key={position}
            icon={<Swatch color={choice.color} isAutomatic={choice.value === automatic?.value} />}
            aria-label={choice.name}
            title={choice.name}
            aria-pressed={choice.value === value.toLowerCase()}
            onClick={() => choose(choice.value)}
          />
        ))}
        <label className="ks-color-field__custom" title={t('common.customColor')}>
          <Icon icon={Plus} />
          <input
            type="color"
            aria-label={t('common.customColor')}
            value={rgb ? toHex(rgb) : NEUTRAL_COLOR}
            onChange={(event) => onChange(event.target.value)}
          />
        </label>
      </DropdownPortal>
    </>
  )
}

function Swatch({ color, isAutomatic }: { color: string; isAutomatic?: boolean }) {
  return <span className="ks-swatch" data-automatic={isAutomatic} style={{ '--swatch': color } as CSSProperties} />
}
