import { classNames } from '#app/kit/classNames.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import './LoadingFallback.css'

interface LoadingFallbackProps {
  label?: string
  /** "modal" stands in the middle of the window, where a dialog is about to appear. */
  variant?: 'panel' | 'modal'
  className?: string
}

/** Stands in for a screen whose code is still loading. */
export function LoadingFallback({ label, variant = 'panel', className }: LoadingFallbackProps) {
  return (
    <div
      className={classNames('ks-loading-fallback', `ks-loading-fallback--${variant}`, className)}
      data-state-view="loading"
    >
      <Spinner label={label} />
    </div>
  )
}
