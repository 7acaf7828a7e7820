/*
 * Puts the reasons for and against a stock into one line: votes, limit-up, dragon list, money flow
 * and then the warnings. Each fact is left out when its value is missing, so callers can pass
 * whatever they have. The money flow is split into plain text and a coloured amount by its own
 * small component.
 */
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatMoneyflowBadge, reviewToneClass } from '#state/review/model/model.ts'
import './WatchFacts.css'

interface WatchFactsProps {
  /**
   * Long and short votes are shown only when both are finite numbers, and 0 counts as one. Neutral
   * votes appear in the tooltip alone.
   */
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
      {isFiniteNumber(moneyflowWan) && <Moneyflow amountWan={moneyflowWan} />}
      {warnings.map((warning) => (
        <span key={warning} className="watch-facts__warning">
          {warning}
        </span>
      ))}
      {children}
    </p>
  )
}

/** Only the amount is coloured, which ends the text in every language. */
function Moneyflow({ amountWan }: { amountWan: number }) {
  const { t } = useI18n()
  const text = formatMoneyflowBadge(amountWan, t)
  // The colour starts at the first plus or real minus sign. In 'Net +120' that is index 4, so 'Net
  // ' stays plain. Without a sign the search gives -1, which becomes 0, and the whole text is
  // coloured.
  const start = Math.max(0, text.search(/[+−]/))
  return (
    <span>
      {text.slice(0, start)}
      <span className={reviewToneClass(amountWan)}>{text.slice(start)}</span>
    </span>
  )
}
