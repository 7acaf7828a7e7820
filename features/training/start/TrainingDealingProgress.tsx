import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ProgressBar } from '#app/kit/status/ProgressBar.tsx'

/** Nobody knows how long dealing takes, so the bar approaches this share and never reaches it. */
const CEILING = 0.9
const PACE_MS = 3200
const REDUCED_MOTION_SHARE = 0.65
const FULL_MS = 420

interface TrainingDealingProgressProps {
  active: boolean
  /** What has certainly been done, from 0 to 1. */
  floor?: number
}

/** Creeps on while a question is being dealt, and fills when that has ended. */
export function TrainingDealingProgress({ active, floor = 0 }: TrainingDealingProgressProps) {
  const { t } = useI18n()
  const [percent, setPercent] = useState(0)
  const latestFloor = useRef(floor)
  useEffect(() => void (latestFloor.current = floor), [floor])

  useEffect(() => {
    if (!active) return undefined
    const startMs = performance.now()
    const reach = (share: number) =>
      setPercent((shown) => Math.max(shown, Math.round(100 * Math.min(CEILING, Math.max(share, latestFloor.current)))))
    let frame = requestAnimationFrame(function creep(nowMs) {
      if (matchMedia('(prefers-reduced-motion: reduce)').matches) return reach(REDUCED_MOTION_SHARE)
      reach(CEILING * (1 - Math.exp((startMs - nowMs) / PACE_MS)))
      frame = requestAnimationFrame(creep)
    })
    return () => {
      cancelAnimationFrame(frame)
      setPercent((shown) => (shown > 0 ? 100 : 0))
    }
  }, [active])

  const isFull = percent === 100
  useEffect(() => {
    if (!isFull || active) return undefined
    const timer = setTimeout(() => setPercent(0), FULL_MS)
    return () => clearTimeout(timer)
  }, [isFull, active])

  if (!active && percent === 0) return null
  const label = t('miscUi.training.dock.dealing')
  return (
    <div className="training-dealing">
      <span>{label}</span>
      <ProgressBar percent={percent} label={label} />
    </div>
  )
}
