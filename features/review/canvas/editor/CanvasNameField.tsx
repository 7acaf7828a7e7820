import { Pencil } from 'lucide-react'
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'

interface CanvasNameFieldProps {
  name: string
  max: number
  disabled: boolean
  onChange: (name: string) => void
}

/** The name changes while it is typed. A field that is left blank gets back the name that it had. */
export function CanvasNameField({ name, max, disabled, onChange }: CanvasNameFieldProps) {
  const { t } = useI18n()
  /** What is being typed. Undefined while the field has no focus, and after Enter. */
  const [typed, setTyped] = useState<string>()
  const before = useRef(name)
  function take(text: string): void {
    setTyped(text)
    const next = cutText(text.replaceAll(/\s+/g, ' ').trim(), max)
    if (next && next !== name) onChange(next)
  }
  function leave(): void {
    if (typed?.trim() !== '') before.current = name
    else if (before.current !== name) onChange(before.current)
    setTyped(undefined)
  }
  return (
    <label className="canvas-name">
      <input
        aria-label={t('aiCanvasEdit.page.name')}
        maxLength={max}
        disabled={disabled}
        value={typed ?? name}
        placeholder={t('aiCanvasResult.page.untitled')}
        onFocus={() => {
          before.current = name
          setTyped(name)
        }}
        onBlur={leave}
        onChange={({ target }) => take(target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !isComposingKeyEvent(event.nativeEvent)) leave()
        }}
      />
      <Icon icon={Pencil} size="sm" aria-hidden />
    </label>
  )
}
