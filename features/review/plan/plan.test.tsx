/*
 * Renders one rich sample plan in two ways, as the recap page and as the poster, and compares the
 * visible text of each. The recap reads its plan from the review store, so its test first
 * completes a review there. The poster takes its plan through buildBattlePosterData and needs no
 * store call of its own. Expected strings run together, as textContent puts nothing between
 * neighbouring elements.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { figuresIn } from '#agent/answers/blocks/blocks.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { openReviewEvening } from '#features/review/reviewEvening.testing.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { BattlePlanRecap } from './BattlePlanRecap.tsx'
import { BattlePlanPoster } from './poster/BattlePlanPoster.tsx'
import { buildBattlePosterData } from './poster/buildBattlePosterData.ts'
import type { ReviewPlan } from './ReviewPlan.ts'

const DAY = '2026-03-03'

/**
 * Iron fills nearly every optional field and Tin has only the required ones, so each view is
 * tested with a full stock and a bare one. The count of 3 news hits is larger than the two listed,
 * and the recap is expected to show the first title and "+2", which is 3 − 1.
 */
const PLAN: ReviewPlan = {
  marketFacts: [
    { kind: 'sentiment', label: 'Sentiment 67', tone: 'up', mood: { score: 67, label: 'Bullish' } },
    { kind: 'limit', label: '2 limit-down', tone: 'down' },
  ],
  mainline: [{ id: 'm', name: 'Metals', count: 2, stocks: ['Iron', 'Tin'] }],
  observationTargets: [
    {
      name: 'Iron',
      symbol: '600001.SH',
      source: 'News',
      newsHitCount: 3,
      newsHits: [
        { id: 'n1', title: 'Iron wins an order' },
        { id: 'n2', title: 'Iron is dear' },
      ],
      promoted: true,
      onDragon: true,
      limitUp: true,
      moneyflowWan: -300,
      resonanceLong: 4,
      resonanceShort: 1,
      resonanceNeutral: 2,
      lastPrice: 11,
      lastPct: -2,
      note: 'Watch the volume',
      stance: 'probe',
      priceLevel: '10.5',
      condition: 'Opens below',
    },
    { name: 'Tin', symbol: '600002.SH', source: 'Metals', newsHitCount: 0, promoted: false, onDragon: false },
  ],
  droppedTargets: [{ name: 'Zinc', symbol: '600003.SH', source: 'News' }],
  plannedNews: ['A meeting'],
  holdingActions: [{ name: 'Copper', symbol: '600004.SH', decision: 'Reduce' }],
}

beforeEach(() => openReviewEvening(DAY))

test('a sealed plan tells all that it knows of each stock, and what the day was like', async () => {
  // The figures are dated a day before the review, so the recap has to name their day in its head.
  // The review must be complete before the render, as the page is given no plan through its props.
  useReviewWorkspaceStore
    .getState()
    .completeReview({ completedAt: Date.now(), plan: PLAN, evidence: { marketTradeDate: '2026-03-02' } })
  const { container } = await render(<BattlePlanRecap onStepChange={() => {}} />)
  // Gathers all parts into one object, so a failure shows every difference at once. A moneyflow of
  // −300 is expected as −3.00M, since its unit is ten thousand.
  expect({
    head: [...container.querySelectorAll('.review-page__head > :not(.review-page__actions)')].map(
      (own) => own.textContent,
    ),
    figures: figuresIn(container).filter(Boolean),
    facts: Array.from(
      container.querySelectorAll<HTMLElement>('[data-dot]'),
      ({ dataset, textContent }) => `${dataset['dot']} ${textContent}`,
    ),
    dropped: container.querySelector('.battle-plan__dropped')?.textContent,
    votes: container.querySelector<HTMLElement>('.watch-facts [title]')?.title,
  }).toEqual({
    head: ['Plan for Wednesday, March 4', 'Figures of 2026-03-02'],
    figures: [
      [
        'Iron600001.SH · NewsAsk AI11.00−2.00%',
        '4 long, 1 shortLimit upDragon-Tiger listMain force −3.00MNow heldIron wins an order +2Watch the volume',
        'Probe · Price 10.5 · Opens below',
      ].join(' '),
      'Tin600002.SH · MetalsAsk AI',
      'Copper Reduce',
      'Metals 2',
      'A meeting',
    ],
    facts: ['up Sentiment 67', 'down 2 limit-down'],
    dropped: 'Left outZinc',
    votes: 'Indicator votes: 4 long, 1 short, 2 neutral',
  })
})

test('the poster says of each stock how it stands and what to do with it', async () => {
  // The const assertion keeps 'CN' a literal type, which the builder's market field asks for. Here
  // the figures are of the review day itself.
  const day = { reviewDate: DAY, reviewMarket: 'CN', marketTradeDate: DAY, memo: 'Be calm' } as const
  const { container } = await render(<BattlePlanPoster data={buildBattlePosterData(PLAN, day, t)} />)
  // Matches come in document order, whatever the order of the selectors. Only the first block of
  // the mood is taken, because the scale below it would add its marks as text.
  const parts = container.querySelectorAll(
    'header > p, section > h2, .plan-poster__mood > div:first-child, li, blockquote',
  )
  // Iron is tagged "Limit up" although it is also on the Dragon-Tiger list and has votes, as only
  // the strongest reason is shown. Tin has no price change, reason or stance, which gives a dash,
  // the bare symbol and "Observe".
  expect(Array.from(parts, ({ textContent }) => textContent)).toEqual([
    'Daily review · KestruneBattle plan',
    '2026.03.03Tue · Mainland China',
    'MarketBullishSentiment67/100',
    '2 limit-down',
    'Key sectors Where the chosen stocks are',
    'Metals2 chosen · Iron, Tin',
    'Stocks to watch 2 in the plan',
    '01Iron−2.00%600001.SH · Limit upProbePrice: 10.5Condition: Opens below',
    '02Tin—600002.SHObserve',
    'Be calm',
  ])
})
