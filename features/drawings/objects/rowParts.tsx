// What the rows of objects and of compositions have in common.
import { useRef, type ComponentProps, type KeyboardEvent } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useBlurOnOutsidePress } from '#app/kit/interaction/useBlurOnOutsidePress.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'

/** A type of a newer version has no label, and goes by its id. */
export function typeLabelOf(type: string): string {
  const key = drawingToolLabelKey(type)
  return t(key) === key ? type : t(key)
}

export function RowButton({
  icon,
  tooltip,
  ...button
}: Omit<ComponentProps<typeof IconButton>, 'icon' | 'aria-label'> & {
  icon: Glyph
  tooltip: string
  'aria-label'?: string
}) {
  return (
    <Tooltip content={tooltip}>
      <IconButton size="sm" icon={<Icon icon={icon} size="sm" />} aria-label={tooltip} {...button} />
    </Tooltip>
  )
}

interface NameFieldProps {
  label: string
  name: string
  maxLength?: number
  /** Gets the trimmed text after Enter or on leaving the field, and nothing after Escape. */
  onEnd: (typed?: string) => void
}

export function NameField({ label, name, maxLength, onEnd }: NameFieldProps) {
  // A field that is taken away loses the focus, which must not commit what Escape has dropped.
  const hasEnded = useRef(false)
  const fieldRef = useBlurOnOutsidePress()
  function end(typed?: string): void {
    if (!hasEnded.current) onEnd(typed?.trim())
    hasEnded.current = true
  }
  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (isComposingKeyEvent(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    end(event.key === 'Enter' ? event.currentTarget.value : undefined)
  }
  return (
    <Input
      ref={fieldRef}
      size="sm"
      fullWidth
      autoFocus
      aria-label={label}
      placeholder={label}
      defaultValue={name}
      maxLength={maxLength}
      onFocus={(event) => event.target.select()}
      onBlur={(event) => end(event.target.value)}
      onKeyDown={onKeyDown}
    />
  )
}
