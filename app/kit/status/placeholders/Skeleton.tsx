import type { CSSProperties, ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { classNames } from '#app/kit/classNames.ts'
import './Skeleton.css'

/** A CSS length. A number means pixels. */
type Length = number | string

interface BarShape {
  width?: Length
  height?: Length
  variant?: 'text' | 'circular' | 'rectangular'
  radius?: Length
}

interface SkeletonProps extends BarShape {
  /**
   * With 1 or less a single bar is drawn, without a group around it, and `gap` has no effect.
   */
  lines?: number
  gap?: Length
  /** Hides it from screen readers, for when a surrounding element already announces the wait. */
  decorative?: boolean
  label?: string
  className?: string
  style?: CSSProperties
}

interface SkeletonListProps {
  count?: number
  label?: string
  className?: string
}

const CIRCLE_PX = 32

export function Skeleton({ lines = 1, gap, decorative = false, label, className, style, ...shape }: SkeletonProps) {
  // Called for decorative skeletons too, because a hook may not depend on a condition.
  const busy = useBusyStatus(label)
  const meaning = decorative ? { 'aria-hidden': true } : busy
  if (lines <= 1)
    return (
      <span className={classNames(barClass(shape), className)} style={{ ...barStyle(shape), ...style }} {...meaning} />
    )
  // The last line is cut to 60%, even when `width` is given, to look like the end of a paragraph.
  // Here `style` goes to the group and not to its lines.
  return (
    <span className={classNames('ks-skeleton-group', className)} style={{ gap, ...style }} {...meaning}>
      {repeat(lines, (line) => (
        <span
          key={line}
          className={barClass(shape)}
          style={{ ...barStyle(shape), ...(line === lines - 1 && { width: '60%' }) }}
          aria-hidden
        />
      ))}
    </span>
  )
}

export function SkeletonCards({ count = 3, label, className }: SkeletonListProps) {
  return (
    <div className={classNames('ks-skeleton-cards', className)} {...useBusyStatus(label)}>
      {repeat(count, (card) => (
        <div key={card} className="ks-skeleton-card" aria-hidden>
          <Bar variant="rectangular" width={36} height={36} radius={6} />
          <div className="ks-skeleton-card__body">
            <Bar width="70%" height={14} />
            <Bar width="40%" height={12} />
          </div>
          <Bar width={60} height={14} />
        </div>
      ))}
    </div>
  )
}

/**
 * Every third row, starting with the first, has a shorter main bar: rows 0, 3 and 6 get 58%, the
 * others 72%.
 */
export function SkeletonRows({ count = 8, label, className }: SkeletonListProps) {
  return (
    <div className={classNames('ks-skeleton-rows', className)} {...useBusyStatus(label)}>
      {repeat(count, (row) => (
        <div key={row} className="ks-skeleton-rows__row" aria-hidden>
          <Bar width={16} height={10} />
          <div className="ks-skeleton-rows__main">
            <Bar width={row % 3 === 0 ? '58%' : '72%'} height={11} />
            <Bar width="30%" height={9} />
          </div>
          <Bar width={44} height={11} />
        </div>
      ))}
    </div>
  )
}

function Bar(shape: BarShape) {
  return <span className={barClass(shape)} style={barStyle(shape)} aria-hidden />
}

function barClass({ variant = 'text' }: BarShape): string {
  return `ks-skeleton ks-skeleton--${variant}`
}

/**
 * A circle given only a width of 48 is 48 high as well, and one given neither is 32 by 32. Other
 * shapes fill the width at 12px high, and without a radius leave the corners to the stylesheet.
 */
function barStyle({ variant, width, height, radius }: BarShape): CSSProperties {
  return variant === 'circular'
    ? { width: width ?? CIRCLE_PX, height: height ?? width ?? CIRCLE_PX, borderRadius: radius ?? '50%' }
    : { width: width ?? '100%', height: height ?? '12px', borderRadius: radius }
}

function useBusyStatus(label: string | undefined) {
  const { t } = useI18n()
  return { role: 'status', 'aria-busy': true, 'aria-label': label ?? t('miscUi.feedback.loadingPlain') }
}

/**
 * The index can serve as a key because the pieces hold no state and never change places. A count
 * of 0 gives an empty list.
 */
function repeat(count: number, draw: (index: number) => ReactNode): ReactNode[] {
  return Array.from({ length: count }, (_, index) => draw(index))
}
