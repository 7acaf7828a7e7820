/*
 * Shows an action's status as one line, an icon chosen by tone beside a text, and announces that
 * text. A status awaiting confirmation is also watched for its deadline: the countdown hook can
 * turn it into an expired one, and tone, icon, text and announcement all follow from that adjusted
 * status.
 */
import { Check, CircleAlert, CircleDashed, Minus, TriangleAlert, type LucideIcon } from 'lucide-react'
import { useEffect } from 'react'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import type { ActionStatus, ActionTone } from '#agent/actions/kinds/ActionStatus.ts'
import { actionStatusTone } from '#agent/actions/kinds/actionStatusOf.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { countdownText, statusLine } from './statusTexts.ts'
import { FINAL_WINDOW_MS, useExpiryCountdown } from './useExpiryCountdown.ts'
import './ActionCard.css'

/**
 * Issue and failure share the triangle, so only data-tone tells them apart.
 */
export const TONE_ICONS: Record<ActionTone, LucideIcon> = {
  attention: CircleAlert,
  progress: CircleDashed,
  done: Check,
  issue: TriangleAlert,
  muted: Minus,
  failure: TriangleAlert,
}

/** How an action stands, for one that has no card. */
export function ActionStatusStrip({ status }: { status: ActionStatus }) {
  const { t } = useI18n()
  const isAwaiting = status.kind === 'awaiting_confirmation'
  // Without a deadline the remaining time defaults to Infinity, which keeps the countdown below
  // from appearing.
  const { remainingMs = Infinity, expired } = useExpiryCountdown(isAwaiting ? status.expiresAt : undefined)
  const shown: ActionStatus = expired ? { ...status, kind: 'expired' } : status
  const tone = actionStatusTone(shown)
  const line = statusLine(t, shown)
  // Depends on the line without its countdown, so a passing second isn't announced.
  useEffect(() => announceToAgent(line), [line])
  const isEnding = isAwaiting && !expired && remainingMs <= FINAL_WINDOW_MS
  return (
    <div
      className="action-line"
      role="group"
      aria-label={t('chartAgent.actionStatus.aria')}
      data-state={shown.kind}
      data-tone={tone}
    >
      <Icon className="action-line__icon" icon={TONE_ICONS[tone]} size="sm" />
      <span className="action-line__text">
        {isEnding ? t('agentCards.strip.countdown', { line, countdown: countdownText(t, remainingMs) }) : line}
      </span>
    </div>
  )
}
