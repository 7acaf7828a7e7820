/*
 * Shows a player's training statistics for one scope: a row of figures, a curve over the
 * questions, and a switch between scopes. The caller owns the scope and supplies the matching
 * stats, so the switch only reports a choice through onScope. PerformancePanel draws the frame and
 * hands all its props to Body, which picks between the hidden note, loading, error, empty and
 * summary. The summary builds the curve nodes once and uses them for both the chart and the
 * drawdown.
 */
import { ChartLine } from 'lucide-react'
import { useMemo } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { StateAction } from '#app/kit/status/states/StateAction.ts'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { formatTrainingPercent, formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import { formatRMultiple } from '#features/training/results/tradeTexts.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import type { TrainingStats } from '#packages/core/wire/drillHub.ts'
import { dayText } from '#features/training-hub/model/periods.ts'
import { HubSection } from './HubSection.tsx'
import { SEPARATOR } from './hubTexts.ts'
import { buildCurve, curveDrawdown, performanceCurveOption } from './performanceCurve.ts'
import { Rate } from './Rate.tsx'
import type { ReadStatus } from './useHubRead.ts'

export type PerformanceScope = 'personal' | 'official'

/**
 * What the reset button needs from its owner. The button only reads the counts and calls run; it
 * keeps no state of its own.
 */
export interface StatsReset {
  remaining: number
  limit: number
  busy: boolean
  run: () => void
}

/**
 * Null stats mean that there is nothing to show yet, and status then tells why. Stats with zero
 * trades are a different case and lead to the empty state.
 */
interface PerformancePanelProps {
  status?: ReadStatus
  stats: TrainingStats | null
  compact?: boolean
  /** The player shows no trades. */
  hidden?: boolean
  scope: PerformanceScope
  onScope: (scope: PerformanceScope) => void
  onRetry?: () => void
  /** What somebody without a trade can do about it. */
  emptyAction?: StateAction | undefined
  reset?: StatsReset | null
}

/**
 * The values must match PerformanceScope, and the names are keys below drillUi.perf. The order
 * here is the order of the options.
 */
const SCOPES = [
  { value: 'personal', name: 'scopePersonal' },
  { value: 'official', name: 'scopeOfficial' },
] as const
const CURVE_PX = 140
const COMPACT_CURVE_PX = 96
/** Fewer questions make no curve. */
const MIN_CURVE_NODES = 2

/** What all questions of a player were worth, their own or the days'. */
export function PerformancePanel(props: PerformancePanelProps) {
  const { t } = useI18n()
  // Body receives the raw props, so the defaults for compact and hidden are set there again and
  // have to agree with these.
  const { stats, compact = false, hidden = false, scope, onScope, reset } = props
  const text = (name: string) => t(`drillUi.perf.${name}`)
  return (
    <HubSection
      title={text('title')}
      {...(!compact && {
        info: { text: text(scope === 'personal' ? 'infoPersonal' : 'info'), label: text('infoAria') },
      })}
      afterTitle={
        !hidden && (
          <Segmented
            size="xs"
            aria-label={text('scopeAria')}
            options={SCOPES.map(({ value, name }) => ({ value, label: text(name) }))}
            value={scope}
            onChange={onScope}
          />
        )
      }
      action={reset && !hidden && stats && stats.stats.trades > 0 && <StatsResetButton reset={reset} />}
    >
      <Body {...props} />
    </HubSection>
  )
}

/**
 * The order of the checks matters. Hidden comes first so that no figure shows whatever stats
 * holds, and present stats win over status, so a failed reread doesn't replace them with an error.
 */
function Body({
  status = 'ready',
  stats,
  compact = false,
  hidden = false,
  scope,
  onRetry,
  emptyAction,
}: PerformancePanelProps) {
  const { t } = useI18n()
  if (hidden) return <p className="hub-note">{t('drillUi.perf.hidden')}</p>
  if (!stats) {
    if (status === 'loading') return <Skeleton lines={3} />
    // A status that is neither loading nor error, with no stats, leaves the section with its
    // header alone.
    return status === 'error' ? <ErrorState className="error-state--compact" {...(onRetry && { onRetry })} /> : null
  }
  if (stats.stats.trades > 0) return <PerformanceSummary stats={stats} compact={compact} />
  const { resetAt } = stats.stats
  // Only the personal scope mentions a reset. There an empty result after resetAt names the day of
  // the reset, so that the player sees why earlier trades are gone.
  const title =
    scope === 'official'
      ? t('drillUi.perf.emptyOfficial')
      : resetAt
        ? t('drillUi.perf.emptyResetTitle', { date: resetDay(resetAt) })
        : t('drillUi.perf.emptyPersonalTitle')
  // Without an action a plain note is enough. The larger empty state is kept for viewers who can
  // do something about it.
  if (!emptyAction) return <p className="hub-note">{title}</p>
  return (
    <EmptyState
      icon={<Icon icon={ChartLine} size="lg" />}
      className="empty-state--compact"
      title={title}
      secondaryAction={emptyAction}
    />
  )
}

/**
 * The day is counted in the edition's zone, not the viewer's, so everyone reads the same date for
 * one reset.
 */
function resetDay(resetAt: number): string {
  return dayText(zonedDay(resetAt, drillEditionTimeZone()))
}

interface Figure {
  label: string
  value: string
  detail?: string
}

function PerformanceSummary({ stats: { stats, questionCurve }, compact }: { stats: TrainingStats; compact: boolean }) {
  const { t } = useI18n()
  const theme = useChartTheme()
  // Kept apart from the option below, so a change of theme or language restyles the chart without
  // building the nodes again.
  const nodes = useMemo(() => buildCurve(questionCurve, stats.questions), [questionCurve, stats.questions])
  const option = useMemo(() => performanceCurveOption(nodes, theme, { compact, t }), [nodes, theme, compact, t])
  // The headline is the sum over all questions, got back from the average: 20 questions at 0.01
  // each give 0.2, shown as a percentage.
  const { questions, avgQuestionReturn, practiceDays, resetAt } = stats
  // Left-out facts are empty strings, which are filtered before joining. Compact panels keep the
  // question count only.
  const facts = [
    t('drillUi.perf.summaryQuestions', { count: questions }),
    compact || !practiceDays ? '' : t('drillUi.perf.summaryDays', { count: practiceDays }),
    compact || !resetAt ? '' : t('drillUi.perf.sinceReset', { date: resetDay(resetAt) }),
  ]
  return (
    <>
      <dl className="performance">
        <div>
          <dd>
            <Rate rate={avgQuestionReturn * questions} />
          </dd>
          <dt>{facts.filter(Boolean).join(SEPARATOR)}</dt>
        </div>
        {figuresOf(stats, curveDrawdown(nodes), compact, t).map(({ label, value, detail }) => (
          <div key={label} title={detail}>
            <dd>{value}</dd>
            <dt>{label}</dt>
          </div>
        ))}
      </dl>
      {nodes.length < MIN_CURVE_NODES ? (
        !compact && <p className="hub-note">{t('drillUi.perf.noCurve')}</p>
      ) : (
        <figure aria-label={t('drillUi.perf.chartAriaQuestion')}>
          <BaseChart notMerge option={option} height={compact ? COMPACT_CURVE_PX : CURVE_PX} />
        </figure>
      )}
    </>
  )
}

function figuresOf(stats: TrainingStats['stats'], drawdown: number | null, compact: boolean, t: Translate): Figure[] {
  const { winRate, trades, avgQuestionReturn, avgR, avgReturn } = stats
  // The number of wins is worked back from the rate. Rounding removes floating-point error: 0.29 ×
  // 100 gives 28.999999999999996, which becomes 29 wins. All other trades, here 71, go into the
  // second number, so the two add up to trades.
  const wins = winRate === null ? 0 : Math.round(winRate * trades)
  const figure = (name: string, value: string) => ({ label: t(`drillUi.perf.${name}`), value })
  // The labels serve as React keys in the summary, so two figures must not share a text.
  return [
    figure('kpiAvgPerQuestion', formatTrainingPercent(avgQuestionReturn)),
    {
      ...figure('kpiWinRate', formatWholePercent(winRate)),
      ...(winRate !== null && { detail: t('drillUi.perf.winLoss', { w: wins, l: trades - wins }) }),
    },
    ...(compact
      ? []
      : [figure('kpiAvgPerTrade', formatTrainingPercent(avgReturn)), figure('kpiAvgR', formatRMultiple(avgR))]),
    figure('kpiDrawdown', formatTrainingPercent(drawdown, 2, false)),
    figure('kpiTrades', String(trades)),
  ]
}

/**
 * The button uses aria-disabled instead of disabled, so it can still take focus and show its hint.
 * It therefore stays clickable, and the click handler itself must check remaining and busy.
 * Repeated keydown events are cancelled, so holding Enter doesn't fire run again and again.
 */
function StatsResetButton({ reset: { remaining, limit, busy, run } }: { reset: StatsReset }) {
  const { t } = useI18n()
  // With resets left the hint tells how many. At zero the limit picks the text: 1 or less gives
  // resetNoneFree, more gives resetNone.
  const hint =
    remaining > 0
      ? t('drillUi.perf.resetTitle', { count: remaining })
      : t(limit <= 1 ? 'drillUi.perf.resetNoneFree' : 'drillUi.perf.resetNone')
  return (
    <Tooltip content={hint}>
      <Button
        size="xs"
        variant="ghost"
        aria-disabled={remaining <= 0 || busy}
        onClick={() => remaining > 0 && !busy && run()}
        onKeyDown={(event) => event.repeat && event.preventDefault()}
      >
        {t('drillUi.perf.reset')}
      </Button>
    </Tooltip>
  )
}
