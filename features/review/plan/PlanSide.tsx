/*
 * Draws the column beside the plan. The part about holdings depends on isReadOnly: a read-only
 * plan shows the decisions stored in it, otherwise HoldingsToday asks useHoldingDay for the
 * figures and gives each held day to a HeldRow, where a decision can still be chosen. Those
 * choices go to the review store and not into the plan object. Market facts, sectors and planned
 * news come from the plan in both cases, and a list without entries leaves out its heading too.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { QuietSelect } from '#app/kit/form/field/QuietSelect.tsx'
import { formatHoldingNumber, formatSignedAmount } from '#features/holdings/holdingNumbers.ts'
import { ReviewSide, SideFact, SideRow, SideSection } from '#features/review/window/ReviewSide.tsx'
import { useFiguresDate, useReviewDay } from '#features/review/window/reviewDay.ts'
import { useByTheClock } from '#app/kit/useByTheClock.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import { holdingCurrency } from '#packages/core/review/ledger/Holding.ts'
import { reviewMarketProfile, reviewMarketToday } from '#packages/core/review/reviewMarkets.ts'
import type { HoldingDecision } from '#packages/core/review/records/ReviewDay.ts'
import {
  formatSignedPercent,
  HOLDING_DECISION_OPTIONS,
  reviewToneClass,
  watchItemToInstrument,
} from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import type { ReviewPlan } from './ReviewPlan.ts'
import { useHoldingDay, type HeldDay } from './useHoldingDay.ts'

/** The day that the plan rests on: what it has brought, and what the market has said. */
export function PlanSide({ plan, isReadOnly }: { plan: ReviewPlan; isReadOnly: boolean }) {
  const { t } = useI18n()
  // Sector names are translated while rendering, so the plan itself keeps the names it was built
  // with. The lang attribute follows the name that is shown, not the stored one.
  const boardNameOf = useBoardNames()
  const { marketFacts, mainline, plannedNews } = plan
  return (
    <ReviewSide label={t('reviewFlow.recap.sideAria')}>
      {isReadOnly ? <SealedHoldings plan={plan} /> : <HoldingsToday />}
      {marketFacts.length > 0 && (
        <SideSection title={t('reviewFlow.globalMarket.factsTitle')}>
          <ul>
            {marketFacts.map(({ kind, label, tone }) => (
              <SideFact key={kind} tone={tone}>
                {label}
              </SideFact>
            ))}
          </ul>
        </SideSection>
      )}
      {mainline.length > 0 && (
        <SideSection title={t('reviewFlow.recap.mainline')}>
          <ul>
            {mainline.map(({ id, name, count, stocks }) => (
              <SideRow
                key={id}
                label={<span lang={languageOfBoardName(boardNameOf(name))}>{boardNameOf(name)}</span>}
                value={count}
                title={stocks?.join(', ')}
              />
            ))}
          </ul>
        </SideSection>
      )}
      {plannedNews.length > 0 && (
        <SideSection title={t('reviewFlow.recap.plannedNews')}>
          <ul>
            {plannedNews.map((title) => (
              <SideRow key={title} label={title} title={title} />
            ))}
          </ul>
        </SideSection>
      )}
    </ReviewSide>
  )
}

function HoldingsToday() {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const tradeDate = useFiguresDate()
  // The market's own calendar day decides the caption. If the figures are of 2026-03-13 and the
  // market is already at 2026-03-14, the caption names the date instead of saying today.
  const today = useByTheClock(() => reviewMarketToday(Date.now(), reviewMarket))
  const { held, pnl, marketValue, pct, unknownCount, unpricedCount } = useHoldingDay(tradeDate)
  // An empty list alone doesn't hide the section: when everything was sold during the day, there
  // can still be a profit to show. The test is for null, so a result of zero is shown as well.
  if (held.length === 0 && pnl === null) return null
  return (
    <section>
      <h4 className="review-side__caption">
        {tradeDate === today
          ? t('reviewFlow.recap.holdingsToday')
          : t('reviewFlow.recap.holdingsOn', { date: tradeDate })}
      </h4>
      <strong className={reviewToneClass(pnl)}>{formatSignedAmount(pnl)}</strong>
      <p>
        <span className={reviewToneClass(pct)}>{formatSignedPercent(pct)}</span>
        <span>{t('reviewFlow.recap.ofValue', { value: formatHoldingNumber(marketValue) })}</span>
      </p>
      {unknownCount > 0 && <p>{t('holdingDay.view.withoutDayProfit', { n: unknownCount })}</p>}
      {unpricedCount > 0 && <p>{t('holdingDay.view.withoutPrice', { n: unpricedCount })}</p>}
      <ul>
        {held.map((day) => (
          <HeldRow key={day.holding.id} day={day} />
        ))}
      </ul>
    </section>
  )
}

function HeldRow({ day: { holding, pnl, pct } }: { day: HeldDay }) {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  // A foreign amount is followed by its currency. For the market's own currency the second part is
  // false, and filter(Boolean) drops it, which leaves the bare amount.
  const currency = holdingCurrency(holding)
  // The sum above counts the market's own currency alone.
  const isForeign = currency !== reviewMarketProfile(reviewMarket).currency
  const { nameOf } = useInstrumentNames()
  // One stock held in two accounts gives two rows with the same name, so the row adds the
  // account's name where there is one.
  const name = nameOf(watchItemToInstrument(holding))
  // The selector returns just this holding's decision, so a change to another holding's review
  // doesn't render this row again. It is undefined when the date has no reviews or none for this
  // holding.
  const decision = useReviewWorkspaceStore(
    ({ holdingReviewsByDate, reviewDate }) =>
      holdingReviewsByDate[reviewDate]?.find(({ holdingId }) => holdingId === holding.id)?.decision,
  )
  // The empty value stands for "no decision" inside the select alone. An undefined decision is
  // shown as '', and choosing '' is turned back into undefined before it is stored.
  const options = useMemo(
    (): { value: HoldingDecision | ''; label: string }[] => [
      { value: '', label: t('reviewDomain.decision.unknown') },
      ...HOLDING_DECISION_OPTIONS.map(({ key, labelKey }) => ({ value: key, label: t(labelKey) })),
    ],
    [t],
  )
  return (
    <li className="plan-side__held">
      <span>{[name, holding.accountName].filter(Boolean).join(' · ')}</span>
      <span className={reviewToneClass(pnl)}>
        {[formatSignedAmount(pnl), isForeign && currency].filter(Boolean).join(' ')}
      </span>
      <QuietSelect
        label={`${t('reviewFlow.holdingsStep.decisionLabel')} · ${name}`}
        options={options}
        value={decision ?? ''}
        onChange={(chosen) =>
          useReviewWorkspaceStore.getState().updateHoldingReview(holding.id, { decision: chosen || undefined })
        }
      />
      <span className={reviewToneClass(pct)}>{formatSignedPercent(pct)}</span>
    </li>
  )
}

/**
 * The decision is shown as the text that was stored, so it stays in the language in which the plan
 * was built. The row key joins symbol and name because the live plan puts the account into the
 * name, which keeps two accounts with one stock apart.
 */
function SealedHoldings({ plan: { holdingActions } }: { plan: ReviewPlan }) {
  const { t } = useI18n()
  // A past plan that had to be rebuilt has no holding actions, so this section is missing there.
  if (holdingActions.length === 0) return null
  return (
    <SideSection title={t('reviewFlow.recap.holdings')}>
      <ul>
        {holdingActions.map(({ symbol, name, decision }) => (
          <SideRow key={`${symbol} ${name}`} label={name} value={decision} />
        ))}
      </ul>
    </SideSection>
  )
}
