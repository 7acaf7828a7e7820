/*
 * Loads one finished question and shows its title, result, chart and AI evaluation. QuickReview
 * deals with loading and failure, and hands over to Review once there is data. Review builds one
 * timeline from the record, and the chart, the trade marks and the win and loss counts all come
 * from it, so they agree with each other. Opening the question on the main chart goes through
 * openDrillReview.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { DrillAiEvalPanel } from '#features/training/evaluation/DrillAiEvalPanel.tsx'
import { buildReviewTimeline } from '#features/training/review/buildReviewTimeline.ts'
import { buildReviewTradeMarks } from '#features/training/review/reviewModel.ts'
import { loadDrillReview } from '#features/training/session/drillFetch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { classifyDrillReviewError, openDrillReview } from '#features/training-hub/review/openDrillReview.ts'
import { SEPARATOR } from '#features/training-hub/hub/hubTexts.ts'
import { Rate } from '#features/training-hub/hub/Rate.tsx'
import { useRecord } from '#features/training-hub/hub/useHubRead.ts'
import { quickReviewChartOption } from './quickReviewChartOption.ts'

const CHART_PX = 420
/** While the instrument must not be known, its code is "Q" and a number. */
const BLIND_CODE = /^Q\d+$/i
/**
 * The keys are the kinds that classifyDrillReviewError returns, so a new kind needs a text here.
 */
const FAILURES = {
  notFound: 'drillReviewUi.quick.notFound',
  active: 'drillReviewUi.quick.stillActive',
  failed: 'drillReviewUi.quick.loadFailed',
}

interface QuickReviewProps {
  sessionId: string
  /** Called when the question has been opened on the main chart. */
  onOpened: () => void
}

/** A finished question at a glance, without leaving the hub. */
export function QuickReview({ sessionId, onOpened }: QuickReviewProps) {
  const { t } = useI18n()
  const { data, status, failure, reload } = useRecord(sessionId, (signal) => loadDrillReview(sessionId, signal))
  // Data is looked at before the status, because useRecord keeps what it has read while it reads
  // again and after a failure. A review on screen thus isn't replaced by an error.
  if (data) return <Review review={data} onOpened={onOpened} />
  if (status !== 'error') return <LoadingState text={t('drillReviewUi.quick.loading')} />
  const kind = classifyDrillReviewError(failure)
  // Only a failed load offers a retry. The other two kinds show their message alone.
  return <ErrorState message={t(FAILURES[kind])} {...(kind === 'failed' && { onRetry: reload })} />
}

function Review({ review, onOpened }: { review: DrillReview; onOpened: () => void }) {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const colors = useChartTheme()
  // The timeline is kept as long as the review is the same object. The options below depend on it,
  // and a new one on each render would rebuild the whole chart.
  const timeline = useMemo(() => buildReviewTimeline(review), [review])
  const option = useMemo(() => {
    const { bars, timeframe, market, symbol } = review
    const marks = buildReviewTradeMarks(timeline)
    return quickReviewChartOption(
      { bars: bars.items, timeframe, market, code: symbol.code, isBlind: !symbol.name, timeline, marks },
      colors,
      t,
    )
  }, [review, timeline, colors, t])
  const { id, symbol, questionNo } = review
  // A symbol without a name is treated as blind, here and in isBlind above. The title is then the
  // question's number, and a code such as "Q12" is left out, while another code stays as the
  // subtitle.
  const { title, subtitle } = symbol.name
    ? titleOf({ ...symbol, type: 'stock' })
    : {
        title: t('drillUi.records.question', { n: questionNo }),
        subtitle: BLIND_CODE.test(symbol.code) ? '' : symbol.code,
      }
  // Rounds in which nothing was held don't enter the summary.
  const held = timeline.rounds.filter(({ holding }) => holding)
  // A missing return becomes 0, which is neither a win nor a loss. Returns of 0.02, -0.01 and null
  // give a count of 3 with one win and one loss.
  const results = held.map(({ accountReturnRate }) => accountReturnRate ?? 0)
  const open = async () => {
    // The hub is told only when opening has succeeded; otherwise the review stays where it is.
    if (await openDrillReview({ sessionId: id, mode: 'play' })) onOpened()
  }
  return (
    <div className="quick-review hub-scroll">
      <header>
        <h3>
          {title}
          {subtitle && <small> {subtitle}</small>}
        </h3>
        <p>
          <Rate rate={timeline.finalReturn} />
          {SEPARATOR}
          {t('drillReviewUi.quick.summary', {
            count: held.length,
            wins: results.filter((rate) => rate > 0).length,
            losses: results.filter((rate) => rate < 0).length,
          })}
        </p>
        <Button variant="primary" onClick={() => void open()}>
          {t('drillReviewUi.quick.openPlay')}
        </Button>
      </header>
      <figure aria-label={t('drillReviewUi.quick.chartAria')}>
        <BaseChart notMerge option={option} height={CHART_PX} />
      </figure>
      <p className="hub-note">{t('drillReviewUi.quick.legend')}</p>
      <DrillAiEvalPanel sessionId={id} />
    </div>
  )
}
