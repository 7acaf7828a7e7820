import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMoneyflowBadge, reviewToneClass } from '#state/review/model/model.ts'
import './WatchFacts.css'

interface WatchFactsProps {
  longVotes?: number | undefined
  shortVotes?: number | undefined
  neutralVotes?: number | undefined
  limitUp?: boolean | undefined
  onDragon?: boolean | undefined
  moneyflowWan?: number | null | undefined
  /** What speaks against the stock. */
  warnings?: readonly string[]
  /** Stands before the facts. */
  before?: ReactNode
  children?: ReactNode
}

/** Why a stock is on the list, in one quiet line. */
export function WatchFacts({ before, children, warnings = [], ...facts }: WatchFactsProps) {
  const { t } = useI18n()
  const { longVotes: long, shortVotes: short, neutralVotes: neutral = 0, moneyflowWan } = facts
  return (
    <p className="watch-facts">
      {before}
      {isFiniteNumber(long) && isFiniteNumber(short) && (
        <span title={t('reviewFlow.convergeBadge.resonanceVotesTip', { long, short, neutral })}>
          {t('reviewFlow.convergeBadge.resonanceVotes', { long, short })}
        </span>
      )}
      {facts.limitUp && <span>{t('reviewFlow.convergeBadge.limitUp')}</span>}
      {facts.onDragon && <span>{t('reviewFlow.convergeBadge.dragon')}</span>}
      {isFiniteNumber(moneyflowWan) && (
        <span className={reviewToneClass(moneyflowWan)}>{withRealMinus(formatMoneyflowBadge(moneyflowWan, t))}</span>
      )}
      {warnings.map((warning) => (
        <span key={warning} className="watch-facts__warning">
          {warning}
        </span>
      ))}
      {children}
    </p>
  )
}
