/*
 * Shows the checks that belong to the day's market and how many of them are ticked. The list comes
 * from marketChecksOf, the ticks from the review workflow, and a click goes back to that store
 * through toggleMarketCheck. In a replay the boxes are disabled, so the ticks can be read but not
 * changed.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { review, useReviewDay, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { SideSection } from '#features/review/window/ReviewSide.tsx'
import { marketChecksOf } from './marketChecks.ts'

/** What to look at before the day's verdict. */
export function MarketChecklist({ isReplay }: { isReplay: boolean }) {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const { marketChecks } = useReviewWorkflow()
  const checks = marketChecksOf(reviewMarket)
  // Counts over this market's checks and not over the stored ticks, so a stored key that isn't in
  // the list can't push the count above the total.
  const ticked = checks.filter(({ key }) => marketChecks[key]).length
  return (
    <SideSection
      title={
        <>
          {t(isReplay ? 'reviewFlow.marketStep.checklistThatDay' : 'reviewFlow.marketStep.checklistToday')}{' '}
          <small>
            {ticked}/{checks.length}
          </small>
        </>
      }
    >
      <ul className="market-checks">
        {checks.map(({ key, labelKey }) => (
          <li key={key}>
            <Checkbox
              size="sm"
              label={t(labelKey)}
              checked={Boolean(marketChecks[key])}
              disabled={isReplay}
              onChange={() => review().toggleMarketCheck(key)}
            />
          </li>
        ))}
      </ul>
    </SideSection>
  )
}
