/*
 * Renders a text area with its label and its error or hint, and on request keeps it as high as its
 * text. `describeField` supplies the id and the ARIA attributes that tie these together, while
 * `fitTextarea` measures the element and sets its height directly, outside React's state. A fit
 * follows a change of the width, of `value` or of the limits, and each input.
 */
import { useId, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { describeField, type FieldTexts } from './describeField.tsx'
import { fitTextarea, keepTextareaFitted } from './fitTextarea.ts'
import './Textarea.css'

interface TextareaProps extends ComponentProps<'textarea'>, FieldTexts {
  size?: 'sm' | 'md' | 'lg'
  fullWidth?: boolean
  /** Grows with its text, from `rows` to `maxRows` lines. */
  autoResize?: boolean
  maxRows?: number
}

export function Textarea({
  size = 'md',
  label,
  error,
  hint,
  fullWidth = false,
  autoResize = false,
  maxRows = 8,
  rows,
  className,
  id,
  ref,
  value,
  onChange,
  ...rest
}: TextareaProps) {
  // Made even when the caller gives an `id`, because a hook has to run on each render.
  const ownId = `ks-textarea-${useId()}`
  const area = useRef<HTMLTextAreaElement>(null)
  const mergedRef = useMergedRef(area, ref)
  const { attributes, message } = describeField('ks-textarea', id ?? ownId, { error, hint })

  // Watches the width. `value` is no dependency here, or each key would take the observer down and
  // reset the height.
  useLayoutEffect(
    () => (autoResize ? keepTextareaFitted(area.current!, { rows, maxRows }) : undefined),
    [autoResize, rows, maxRows],
  )
  // Covers text that the owner sets without any typing, such as a draft that is emptied.
  useLayoutEffect(() => {
    if (autoResize) fitTextarea(area.current!, { rows, maxRows })
  }, [autoResize, rows, maxRows, value])

  return (
    <div
      className={classNames(
        'ks-textarea-wrapper',
        `ks-textarea-wrapper--${size}`,
        fullWidth && 'ks-textarea-wrapper--full',
        Boolean(error) && 'ks-textarea-wrapper--error',
        autoResize && 'ks-textarea-wrapper--auto',
        className,
      )}
    >
      {label && (
        <label className="ks-textarea__label" htmlFor={attributes.id}>
          {label}
        </label>
      )}
      <div className="ks-textarea__container">
        <textarea
          ref={mergedRef}
          className="ks-textarea"
          rows={rows ?? (autoResize ? 1 : undefined)}
          value={value}
          onChange={(event) => {
            onChange?.(event)
            // Without a `value` from the caller, typing changes no dependency of the effects, so
            // the height has to be fitted here.
            if (autoResize) fitTextarea(event.target, { rows, maxRows })
          }}
          {...attributes}
          {...rest}
        />
      </div>
      {message}
    </div>
  )
}
