import { useRef, useState, type ComponentProps, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isShown } from '#app/kit/isShown.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { describeField, type FieldTexts } from './describeField.tsx'
import './Input.css'

/** Without a limit, browsers take years of six digits, and one that begins with the year reads 20240105 as 202401. */
const LAST_DATE = '9999-12-31'

interface InputProps extends Omit<ComponentProps<'input'>, 'size' | 'prefix'>, FieldTexts {
  size?: 'sm' | 'md' | 'lg'
  prefix?: ReactNode
  suffix?: ReactNode
  clearable?: boolean
  /** Is called before `onChange` receives the empty text. */
  onClear?: () => void
  fullWidth?: boolean
}

export function Input({
  size = 'md',
  label,
  prefix,
  suffix,
  clearable = false,
  onClear,
  error,
  hint,
  fullWidth = false,
  className,
  id,
  ref,
  ...rest
}: InputProps) {
  const { t } = useI18n()
  const [ownId] = useState(() => `ks-input-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`)
  const input = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRef(input, ref)
  const { attributes, message } = describeField('ks-input', id ?? ownId, { error, hint })
  const max = rest.max ?? (rest.type === 'date' ? LAST_DATE : undefined)
  const isEmptyDate = (rest.type === 'date' || rest.type === 'time') && !rest.value
  const canClear = clearable && typeof rest.value === 'string' && rest.value !== '' && !rest.disabled && !rest.readOnly

  function clear() {
    onClear?.()
    if (input.current) emptyAsIfTyped(input.current)
  }

  return (
    <div
      className={classNames(
        'ks-input-wrapper',
        `ks-input-wrapper--${size}`,
        fullWidth && 'ks-input-wrapper--full',
        Boolean(error) && 'ks-input-wrapper--error',
        className,
      )}
    >
      {label && (
        <label className="ks-input__label" htmlFor={attributes.id}>
          {label}
        </label>
      )}
      <div className="ks-input__container">
        {isShown(prefix) && <span className="ks-input__prefix">{prefix}</span>}
        <input
          ref={mergedRef}
          className="ks-input"
          data-empty-date={isEmptyDate || undefined}
          {...attributes}
          {...rest}
          max={max}
        />
        {canClear && (
          <button
            type="button"
            className="ks-input__clear"
            aria-label={t('miscUi.overlay.inputClear')}
            tabIndex={-1}
            // The field keeps the focus: an owner that commits on blur must not commit the old text.
            onMouseDown={(event) => event.preventDefault()}
            onClick={clear}
          >
            <CloseIcon size="sm" />
          </button>
        )}
        {isShown(suffix) && <span className="ks-input__suffix">{suffix}</span>}
      </div>
      {message}
    </div>
  )
}

function emptyAsIfTyped(input: HTMLInputElement): void {
  // React tracks the element's own value setter and would ignore the event as no change. The prototype's setter
  // bypasses that tracking.
  Reflect.set(HTMLInputElement.prototype, 'value', '', input)
  input.dispatchEvent(new Event('input', { bubbles: true }))
  input.focus()
}
