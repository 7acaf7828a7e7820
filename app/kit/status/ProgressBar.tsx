import { classNames } from '#app/kit/classNames.ts'
import './ProgressBar.css'

/** For work whose end is known. `percent` runs from 0 to 100. */
export function ProgressBar({ percent, label, className }: { percent: number; label: string; className?: string }) {
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
      className={classNames('ks-progress', className)}
    >
      <div style={{ width: `${percent}%` }} />
    </div>
  )
}
