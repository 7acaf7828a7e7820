/*
 * Lays out the step in which the watched stocks are ranked and thinned out. The active watch items
 * come from the workflow, the scores, filter results and votes from useConvergence, and the day's
 * changes from the settled quotes; the three are joined here per stock and handed to the rows. The
 * primary button computes new stages for the stocks in one go, while the rows change theirs
 * singly, and both write through setWatchStages. The list then follows from the changed workflow.
 */
import { ListFilter, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { useSettledQuotes } from '#features/review/data/useSettledQuotes.ts'
import { useFiguresDate, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { MAX_PLAN_TARGETS, planBlockerCount } from '#features/review/window/reviewSteps.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { activeWatchItems, reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { AddWatchedStocks } from './AddWatchedStocks.tsx'
import { autoConvergeStages } from './converge.ts'
import { ConvergeItemRow } from './ConvergeItemRow.tsx'
import { ConvergeRulesDialog } from './ConvergeRulesDialog.tsx'
import { useConvergence } from './useConvergence.ts'
import { setWatchStages } from './watching.ts'
import './StockStep.css'

/** The stocks that the other steps have brought together, and the few that remain of them. */
export function StockStep({ hasTooMany }: { hasTooMany: boolean }) {
  const { t } = useI18n()
  const { watchItems } = useReviewWorkflow()
  const convergeTarget = useReviewWorkspaceStore((review) => review.preferences.convergeTarget)
  const convergence = useConvergence()
  // The rules dialog is mounted only while this is true, so its local state, such as a half-typed
  // template name, starts anew at each opening.
  const [showsRules, setShowsRules] = useState(false)
  const items = activeWatchItems(watchItems)
  // Quotes are asked for by instrument, so the items are converted first. The rows repeat the same
  // conversion to find their quote by its qualified code.
  const quotes = useSettledQuotes(items.map(watchItemToInstrument), useFiguresDate())
  const { metrics, metricsOf, resultOf, facts, isLoading, dataState } = convergence
  // A stock without a score counts as 0, so it ranks below the positive scores and above the
  // negative ones: 3, none, -1. Equal scores are ordered by symbol, which keeps the order
  // independent of how the items are stored.
  const scoreOf = (symbol: string) => metricsOf(symbol)?.score ?? 0
  // Keeping and dropping moves no row.
  const ranked = items.toSorted((a, b) => scoreOf(b.symbol) - scoreOf(a.symbol) || (a.symbol < b.symbol ? -1 : 1))
  // Counted over the active items only, to fit the total beside it.
  const kept = items.filter(({ stage }) => stage === 'kept').length
  // Automatic selection waits until loading is over, because it works from the metrics and would
  // otherwise choose by incomplete scores. Votes and quotes are kept under different keys, the
  // review symbol key and the qualified code, so the two lookups in the rows can't share one.
  return (
    <div className="review-page">
      <div className="review-page__head">
        <h3>{t('reviewDomain.steps.stock.title')}</h3>
        {items.length > 0 && <span>{t('reviewFlow.stockStep.keptCount', { kept, total: items.length })}</span>}
        <span className="review-page__actions">
          <AddWatchedStocks />
          <Tooltip content={t('reviewFlow.convergeSettings.title')}>
            <IconButton
              icon={<Icon icon={SlidersHorizontal} />}
              aria-label={t('reviewFlow.convergeSettings.title')}
              onClick={() => setShowsRules(true)}
            />
          </Tooltip>
          <Button
            variant="primary"
            size="sm"
            disabled={items.length === 0 || isLoading}
            onClick={() => setWatchStages(autoConvergeStages(metrics, items, convergeTarget, resultOf))}
          >
            {t('reviewFlow.stockStep.autoConverge', { count: convergeTarget })}
          </Button>
        </span>
      </div>
      {hasTooMany && (
        <InlineNotice>
          {t('reviewFlow.stockStep.planLimit', { max: MAX_PLAN_TARGETS, count: planBlockerCount(watchItems) })}
        </InlineNotice>
      )}
      <DataNote dataState={dataState} />
      {items.length === 0 && (
        <EmptyState
          icon={<Icon icon={ListFilter} size="lg" />}
          title={t('reviewFlow.stockStep.empty')}
          description={t('reviewFlow.stockStep.emptyHint')}
        />
      )}
      <ul ref={listAsOneStop} className="converge-list">
        {ranked.map((item) => (
          <ConvergeItemRow
            key={item.id}
            item={item}
            metrics={metricsOf(item.symbol)}
            votes={facts.resonance.get(reviewSymbolKey(item.symbol))}
            quote={quotes[toQualifiedCode(watchItemToInstrument(item))]}
            result={resultOf(item.symbol)}
          />
        ))}
      </ul>
      {showsRules && <ConvergeRulesDialog onClose={() => setShowsRules(false)} />}
    </div>
  )
}
