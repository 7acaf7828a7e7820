import { useEffect, useRef, useState } from 'react'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

const reducedMotion = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)')

interface TweenOptions {
  durationMs?: number
  /** A larger step, as a fraction of the number shown, is no tick but another instrument or a gap. It is not eased. */
  maxJumpRatio?: number
}

/** Lets a displayed number glide to each new value. The component renders on every frame meanwhile, so keep it small. */
export function useTweenedNumber<Value extends number | null | undefined>(
  value: Value,
  { durationMs = 240, maxJumpRatio = 0.05 }: TweenOptions = {},
): Value | number {
  const [shown, setShown] = useState<Value | number>(value)
  const lastShown = useRef(shown)
  const isSmallStep = isFiniteNumber(shown) && isFiniteNumber(value) && Math.abs(value / shown - 1) <= maxJumpRatio
  const isGliding = isSmallStep && !reducedMotion?.matches

  useEffect(() => {
    const from = lastShown.current
    const show = (number: Value | number) => setShown((lastShown.current = number))
    if (!isGliding || !isFiniteNumber(from) || !isFiniteNumber(value) || from === value) return show(value)
    const startMs = performance.now()
    let frame = requestAnimationFrame(function step() {
      const left = 1 - (performance.now() - startMs) / durationMs
      show(left > 0 ? value + (from - value) * left ** 3 : value)
      if (left > 0) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [value, isGliding, durationMs])

  return isGliding ? shown : value
}
