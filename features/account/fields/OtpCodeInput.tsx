import { useEffect, useRef, type ComponentProps } from 'react'
import { cleanVerificationCode, VERIFICATION_CODE_LENGTH } from '#packages/core/accounts/accountFields.ts'
import './fields.css'

interface OtpCodeInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'ref'> {
  value: string
  onChange: (code: string) => void
  /** Called when the last digit arrives. */
  onComplete?: ((code: string) => void) | undefined
  length?: number
  invalid?: boolean
  /** Each new value above 0 shakes the cells. */
  shakeNonce?: number
  /** Each new value above 0 focuses the input. */
  focusNonce?: number
}

/** One real input over a row of cells, so that pasting, autofill and screen readers work as in any field. */
export function OtpCodeInput({
  value,
  onChange,
  onComplete,
  length = VERIFICATION_CODE_LENGTH,
  invalid = false,
  shakeNonce = 0,
  focusNonce = 0,
  ...rest
}: OtpCodeInputProps) {
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (focusNonce > 0) input.current?.focus()
  }, [focusNonce])
  const code = cleanVerificationCode(value, length)

  function change(text: string): void {
    const typed = cleanVerificationCode(text, length)
    onChange(typed)
    if (typed.length === length && code.length < length) onComplete?.(typed)
  }

  return (
    <div className="otp-input">
      <input
        ref={input}
        inputMode="numeric"
        pattern="[0-9]*"
        autoComplete="one-time-code"
        spellCheck={false}
        aria-invalid={invalid}
        value={code}
        onChange={(event) => change(event.target.value)}
        {...rest}
      />
      <div key={shakeNonce} className="otp-input__cells" data-shaken={shakeNonce > 0} aria-hidden>
        {Array.from({ length }, (_, index) => (
          <span key={index} data-active={index === Math.min(code.length, length - 1)}>
            {code[index]}
          </span>
        ))}
      </div>
    </div>
  )
}
