import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import './Spinner.css'

interface SpinnerProps {
  size?: 'sm' | 'md' | 'lg'
  /** When true, the spinner has the accent colour. */
  brand?: boolean
  label?: string
  /** Hides it from screen readers, for when a surrounding element already announces the wait. */
  decorative?: boolean
  className?: string
}

export function Spinner({ size = 'md', brand = false, label, decorative = false, className }: SpinnerProps) {
  const { t } = useI18n()
  const meaning = decorative
    ? { 'aria-hidden': true }
    : { role: 'status', 'aria-label': label ?? t('miscUi.feedback.loadingPlain') }
  return (
    <span className={classNames('ks-spinner-wrapper', className)} {...meaning}>
      <span className={classNames('ks-spinner', `ks-spinner--${size}`, brand && 'ks-spinner--brand')}>
        <svg viewBox="0 0 16 16">
          <circle cx="8" cy="8" r="7" opacity="0.2" />
          <path d="M8 1a7 7 0 0 1 6 10.5" />
        </svg>
      </span>
      {label && <span className="ks-spinner__label">{label}</span>}
    </span>
  )
}
