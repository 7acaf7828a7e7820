/*
 * Sums up one trade of a run in three rows: a label, the return, and a line of details. The
 * figures come from trainingRunMetrics, and the component decides from the position and the closed
 * trades whether the trade is open, settled or absent. describeTrade builds the last line and
 * leaves the time held to heldFor.
 */
import type { ReactNode } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  formatTrainingPercent,
  formatWholePercent,
  returnTone,
  trimDecimal,
} from '#features/training/archive/trainingFormat.ts'
import { rewardToRisk } from '#features/training/plan/planRules.ts'
import { countTradingDays } from '#features/training/session/barBuckets.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { trainingRunMetrics, type TrainingRunMetrics } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { FACT_SEPARATOR, formatHoldingDuration, formatRMultiple, formatRoundReturn } from './tradeTexts.ts'

const MINUTES_PER_HOUR = 60
const HOURS_PER_DAY = 24

interface TrainingTradeSummaryProps {
  run: TrainingRun
  /** Stands beside the label. */
  action?: ReactNode
}

/** The open trade, or the last one: what it has brought, and what it took. Its lines keep their places without a trade. */
export function TrainingTradeSummary({ run, action }: TrainingTradeSummaryProps) {
  const { t } = useI18n()
  const { position } = run
  const metrics = trainingRunMetrics(run)
  const { returnRate, accountReturnRate } = metrics
  // A closed trade makes the run settled. An open position alone counts as a trade too, but gets
  // the floating label and no R figure.
  const isSettled = metrics.closedTrades > 0
  const hasTrade = position !== null || isSettled
  const tone = returnTone(returnRate)
  // The tone picks the label of an open trade. Without any trade the label is 'flat', whatever the
  // tone says.
  const floating = { up: 'floatWin', down: 'floatLoss', flat: 'flat' }[tone]
  const label = isSettled ? 'panel.heroLabel' : `summary.${hasTrade ? floating : 'flat'}`
  return (
    <section className="training-trade" aria-label={t('miscUi.training.facts.tradeTitle')}>
      <div className="training-row">
        <span>{t(`miscUi.training.${label}`)}</span>
        {action}
      </div>
      <div className="training-row">
        <strong className="training-trade__return" data-tone={hasTrade ? tone : 'none'}>
          {hasTrade ? formatRoundReturn(returnRate) : MISSING_NUMBER}
          {isSettled && metrics.realizedR !== null && (
            <Tooltip content={t('miscUi.training.dock.rHint')}>
              <span>{FACT_SEPARATOR + formatRMultiple(metrics.realizedR)}</span>
            </Tooltip>
          )}
        </strong>
        {hasTrade && accountReturnRate !== null && (
          <Tooltip content={t('miscUi.training.facts.accountReturnHint')}>
            <span>{t('miscUi.training.panel.account', { rate: formatTrainingPercent(accountReturnRate) })}</span>
          </Tooltip>
        )}
      </div>
      <p>{hasTrade ? describeTrade(run, metrics, t) : t('trainingQuickUi.flat')}</p>
    </section>
  )
}

/**
 * Once the position is gone, the side comes from the plan, and the planned reward to risk appears:
 * entry 1000, stop 900 and target 1200 give 1:2. A stop or target of 0 is passed on as null,
 * meaning there is none.
 */
function describeTrade(run: TrainingRun, { holdingBars, maxDrawdown }: TrainingRunMetrics, t: Translate): string {
  const { position, plan } = run
  const side = position?.side ?? plan?.side
  // While a trade is open, its prices stand below with what they promise now.
  const ratio =
    !position &&
    plan &&
    rewardToRisk({ entry: plan.entryCents, stop: plan.stopCents || null, target: plan.targetCents || null })
  return [
    ...(side ? [t(`miscUi.training.side.${side}`) + (position ? ` ${formatWholePercent(position.size)}` : '')] : []),
    ...(ratio ? [`${t('miscUi.training.panel.rewardLabel')} 1:${trimDecimal(ratio)}`] : []),
    `${t('miscUi.training.summary.holding')} ${heldFor(run, holdingBars, t)}`,
    `${t('miscUi.training.summary.drawdown')} ${formatTrainingPercent(maxDrawdown, 2, false)}`,
  ].join(FACT_SEPARATOR)
}

/** In days for a trade that has lasted over a night, whatever its bars are. */
function heldFor({ source, events }: TrainingRun, bars: number, t: Translate): string {
  const entryTime = events.find(({ kind }) => kind === 'fill')?.time
  const first = source.candles.findIndex(({ time }) => time === entryTime)
  // Counting starts at the bar before the entry, so that the day of entry is included. Three daily
  // bars held make three days and two nights, told as 3 days. Without a matching fill the nights
  // are 0, and the length goes by bars.
  const nights = first < 0 ? 0 : countTradingDays(source, first - 1, first + bars - 1) - 1
  if (nights > 0) return formatHoldingDuration(nights + 1, '1d', t)
  // Six bars of 15 minutes make 1.5 and are told in hours. Two of them make 0.5 and stay a number
  // of bars, as does anything from 24 hours on that reaches this point.
  const hours = (bars * getMinutes(source.timeframe)) / MINUTES_PER_HOUR
  return hours >= 1 && hours < HOURS_PER_DAY
    ? formatHoldingDuration(hours, '1h', t)
    : formatHoldingDuration(bars, source.timeframe, t)
}
