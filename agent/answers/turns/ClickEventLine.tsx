/*
 * Turns a click that started a turn into one line of text with its time, standing where a question
 * would. `directTurnLabel` reads the turn's mode and gives back a text key, with the turn it came
 * from if that is known. Its undefined result marks an ordinary question, so callers ask it first
 * and hand what they get to `ClickEventLine`.
 */
import { useState } from 'react'
import { showTurn } from '#agent/answers/evidence/evidenceAnchors.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

interface DirectTurnLabel {
  /** The key of a text. */
  label: string
  sourceTurnId?: string
}

/** What a turn is called that a button has started. Undefined for one that began with a question. */
export function directTurnLabel({ mode, sourceTurnId, action }: Turn): DirectTurnLabel | undefined {
  if (mode === 'mark_key_levels') return withoutUndefined({ label: 'agentCards.event.markOnChart', sourceTurnId })
  if (mode !== 'pine_run') return undefined
  const { mode: kind, draftTurnId } = action?.pineRun ?? {}
  // Each kind but 'backtest', a missing `pineRun` included, gets the text for running a script.
  const label = `agentCards.event.${kind === 'backtest' ? 'backtestScript' : 'runScript'}`
  // The link leads to the turn of the draft, not to this turn's own `sourceTurnId`.
  return withoutUndefined({ label, sourceTurnId: draftTurnId })
}

/** Stands in place of a question, since nobody has written one. */
export function ClickEventLine({ turn, event: { label, sourceTurnId } }: { turn: Turn; event: DirectTurnLabel }) {
  const { t, locale } = useI18n()
  const [shownAt] = useState(() => new Date())
  const timeZone = agentDisplayTimeZone()
  const clock = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23', timeZone } as const
  // These strings are only compared, never shown, so the fixed 'en' does no harm. Both days must
  // be taken in the same time zone.
  const dayOf = (time: Date) => time.toLocaleDateString('en', { timeZone })
  const askedAt = new Date(turn.createdAt)
  const isToday = dayOf(askedAt) === dayOf(shownAt)
  const time = askedAt.toLocaleString(locale, isToday ? clock : { month: 'short', day: 'numeric', ...clock })
  return (
    <p className="turn__event">
      {`${t('agentCards.event.clicked', { label: t(label) })} · ${time}`}
      {sourceTurnId && (
        <Button
          size="xs"
          variant="ghost"
          title={t('agentCards.event.sourceTitle')}
          onClick={() => showTurn(sourceTurnId)}
        >
          {t('agentCards.event.source')}
        </Button>
      )}
    </p>
  )
}
