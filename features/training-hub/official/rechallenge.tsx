/*
 * Lets the user begin a further attempt at the day's question and shows how many attempts are
 * used. The button runs the whole sequence: it asks for consent, drops the cached drill data and
 * status, requests the question, and tells its owner if an attempt has begun. The dots only draw
 * the numbers they are given.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import type { RechallengeOffer } from '#features/training/session/attempts.ts'
import { invalidateDrillCache } from '#features/training/session/drillFetch.ts'
import { askRechallenge } from '#features/training/start/askRechallenge.ts'
import { requestTrainingQuestion } from '#features/training/start/dealing.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { resetOfficialStatusCache } from './officialStatus.ts'
import './official.css'

/**
 * Begins a further attempt, after asking: its result replaces the one that counts, also when it is worse. Returns
 * whether one has begun.
 */
export async function confirmRechallenge(offer: RechallengeOffer): Promise<boolean> {
  // Declining ends here, with the caches untouched and nothing requested.
  if (!(await askRechallenge(offer))) return false
  invalidateDrillCache()
  resetOfficialStatusCache()
  // Passes on the number of the attempt that the user has just agreed to.
  return requestTrainingQuestion({ official: true, confirmedNo: offer.nextNo })
}

interface RechallengeButtonProps extends Pick<ButtonProps, 'variant' | 'size' | 'disabled'> {
  info: RechallengeOffer
  /** Called once the new attempt has begun. */
  onAccepted?: (() => void) | undefined
}

export function AttemptRechallengeButton({ info, onAccepted, variant = 'primary', ...button }: RechallengeButtonProps) {
  const { t: translate } = useI18n()
  const [isAsking, setAsking] = useState(false)
  const ask = async () => {
    // The button shows as loading through both the question to the user and the request.
    setAsking(true)
    const hasBegun = await confirmRechallenge(info)
    setAsking(false)
    if (hasBegun) onAccepted?.()
  }
  return (
    <Button {...button} variant={variant} loading={isAsking} onClick={() => void ask()}>
      {translate('drillSessionUi.attempt.rechallenge', { left: info.remaining })}
    </Button>
  )
}

/** How many of the day's attempts have been used. */
export function AttemptDots({ used, max }: { used: number; max: number }) {
  const { t: translate } = useI18n()
  // At least one dot is drawn, and no more are lit than exist: 4 used of 3 lights 3. Unlit dots
  // get undefined, because React would write false into a data attribute as text.
  const count = Math.max(1, Math.round(max))
  const lit = clamp(Math.round(used), 0, count)
  return (
    <span
      role="img"
      className="attempt-dots"
      aria-label={translate('drillSessionUi.attempt.dots', { used: lit, max: count })}
    >
      {Array.from({ length: count }, (_, index) => (
        <i key={index} data-lit={index < lit || undefined} />
      ))}
    </span>
  )
}
