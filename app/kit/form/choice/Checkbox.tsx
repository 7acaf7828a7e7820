/*
 * Renders a native check box with a drawn box beside it, a label, and the hint or error that
 * `describeField` prepares. Whether it is checked stays with the owner or the browser, since those
 * props pass straight through to the input. The mixed state is set by hand, as HTML has no
 * attribute for it; the inner ref serves that and is merged with the caller's.
 */
import { Check, Minus } from 'lucide-react'
import { useId, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { classNames } from '#app/kit/classNames.ts'
import { describeField, type FieldTexts } from '#app/kit/form/field/describeField.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import './Checkbox.css'

/**
 * The native `size` is a number, so it makes way for the named sizes.
 */
interface CheckboxProps extends Omit<ComponentProps<'input'>, 'size' | 'type'>, FieldTexts {
  size?: 'sm' | 'md' | 'lg'
  indeterminate?: boolean
  density?: 'default' | 'compact'
  labelPlacement?: 'right' | 'left'
}

export function Checkbox({
  size = 'md',
  label,
  hint,
  error,
  indeterminate = false,
  density = 'default',
  labelPlacement = 'right',
  className,
  id,
  ref,
  ...rest
}: CheckboxProps) {
  const ownId = `ks-checkbox-${useId()}`
  const input = useRef<HTMLInputElement>(null)
  const mergedRef = useMergedRef(input, ref)
  const { attributes, message } = describeField('ks-checkbox', id ?? ownId, { error, hint })
  const Mark = indeterminate ? Minus : Check

  // This runs after every render, because a click clears `indeterminate` even when the owner's state stays mixed.
  useLayoutEffect(() => {
    // React attaches the input's ref before this effect runs, and the browser paints only after
    // it, so a wrong mark is never seen.
    input.current!.indeterminate = indeterminate
  })

  return (
    <div
      className={classNames(
        'ks-checkbox-wrapper',
        `ks-checkbox-wrapper--${size}`,
        density === 'compact' && 'ks-checkbox-wrapper--compact',
        `ks-checkbox-wrapper--label-${labelPlacement}`,
        Boolean(error) && 'ks-checkbox-wrapper--error',
        rest.disabled && 'ks-checkbox-wrapper--disabled',
        className,
      )}
    >
      <label className="ks-checkbox__field" htmlFor={attributes.id}>
        <span className="ks-checkbox">
          <input ref={mergedRef} type="checkbox" className="ks-checkbox__input" {...attributes} {...rest} />
          <span className="ks-checkbox__box" aria-hidden>
            <Mark className="ks-checkbox__check" strokeWidth={3} />
          </span>
        </span>
        {label && <span className="ks-checkbox__label">{label}</span>}
      </label>
      {message}
    </div>
  )
}
