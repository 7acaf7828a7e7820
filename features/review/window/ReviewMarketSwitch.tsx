/*
 * Shows a tab for each market and stores the chosen one, on which the rest of the review depends.
 * The market is read from the store, so a change made elsewhere moves the tab as well.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { REVIEW_MARKETS, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

export function ReviewMarketSwitch() {
  const { t } = useI18n()
  const reviewMarket = useReviewWorkspaceStore((review) => review.reviewMarket)
  // With a single market there is nothing to choose.
  if (REVIEW_MARKETS.length < 2) return null
  function choose(market: ReviewMarket): void {
    // Has to come before the market changes, while pending edits still belong to the review they
    // were typed in.
    flushPendingNoteEdits()
    useReviewWorkspaceStore.getState().setReviewMarket(market)
  }
  return (
    <Tabs value={reviewMarket} onValueChange={choose} className="review-markets">
      <TabList aria-label={t('reviewFlow.globalMarket.switchAria')}>
        {REVIEW_MARKETS.map((market) => (
          <Tab key={market} value={market} hasPanel={false}>
            {t(`reviewFlow.globalMarket.markets.${market}`)}
          </Tab>
        ))}
      </TabList>
    </Tabs>
  )
}
