/*
 * Shows the plan for the trading day after the review date and lets the user edit, complete,
 * reopen or export it. The targets come from useReviewPlan, while edits go to the review store
 * through review() or setWatchStages, and nothing here keeps its own copy of the plan. Whether the
 * day is past or completed decides which prices are dated, which buttons appear and what can be
 * edited. The poster takes its date, memo and sealed trade date from the store when its data is
 * asked for, so sealing has to come before that.
 */
import { BookmarkPlus, ListChecks } from 'lucide-react'
import { useRef, useState } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { WatchlistGroupMenu } from '#features/watchlist/groups/WatchlistGroupMenu.tsx'
import { askAboutReviewNames } from '#features/review/asking/askAboutReviewNames.ts'
import {
  isReviewCompleted,
  notesOf,
  review,
  useFiguresDate,
  useIsPastReview,
  useReviewDay,
  workflowOf,
} from '#features/review/window/reviewDay.ts'
import { useDraft } from '#features/review/window/useDraft.ts'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MAX_MEMO_LENGTH } from '#packages/core/review/records/ReviewWorkflow.ts'
import { reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { selectNews } from '#features/review/news/selectedNews.ts'
import { setWatchStages } from '#features/review/stocks/watching.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { adjacentTradeDate } from '#packages/core/markets/settledDays.ts'
import type { ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import { reviewMarketOfSymbol, toReviewInstrument, watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { addPlanToWatchlist } from './addPlanToWatchlist.ts'
import { BattlePlanWatchRow } from './BattlePlanWatchRow.tsx'
import { completeDay } from './completeDay.ts'
import { PlanJournal } from './PlanJournal.tsx'
import { PlanSide } from './PlanSide.tsx'
import { BattlePlanPosterButton } from './poster/BattlePlanPosterButton.tsx'
import { buildBattlePosterData } from './poster/buildBattlePosterData.ts'
import { readPlanTradeDate, type ReviewPlan, type ReviewPlanTarget } from './ReviewPlan.ts'
import { useReviewPlan } from './useReviewPlan.ts'
import './BattlePlanRecap.css'

/**
 * The plan doesn't switch steps itself. It asks its owner to, for choosing stocks when it is empty
 * and for reading a news item.
 */
interface BattlePlanRecapProps {
  onStepChange: (step: ReviewStepId) => void
}

/** What the evening comes to: a few stocks, each with what to do tomorrow, and the day at its side. */
export function BattlePlanRecap({ onStepChange }: BattlePlanRecapProps) {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  // The trade date of the figures at hand, which can lie before the review date. It dates the
  // prices of an open plan and is handed to completeDay as the market's trade date.
  const figuresDate = useFiguresDate()
  const isPast = useIsPastReview()
  const isCompleted = useReviewWorkspaceStore(isReviewCompleted)
  // A sealed plan keeps the prices that it was sealed with. Without one, a past day has none.
  const sealedDate = useReviewWorkspaceStore(({ snapshotsByDate }) =>
    readPlanTradeDate(snapshotsByDate[reviewDate]?.payload),
  )
  // Completion is checked first, so a past day that was completed still shows its sealed date. A
  // past day without completion gets an empty string, which hides the notice below. For an open
  // day, figures of 2026-03-03 under a review of 2026-03-04 bring up the notice with 2026-03-03;
  // equal dates show none. The two dates are compared as text, so both must be written year first
  // in the same form.
  const pricesDate = isCompleted ? sealedDate : isPast ? '' : figuresDate
  const { plan, buildNow } = useReviewPlan()
  // Covers the targets, the memo and the conclusion. The journal below takes isPast instead, so it
  // can still be written in after the day is completed, until the day is past.
  const isReadOnly = isPast || isCompleted
  const instrumentOf = useTargetInstruments()
  const boardNameOf = useBoardNames()
  const targets = plan.observationTargets
  // Kept in the order of the targets. These are what the watchlist button adds, so the dropped
  // stocks are not among them.
  const stocks = targets.map(instrumentOf)
  // Shared by the complete button and the poster's seal. The poster skips it when the plan is
  // read-only: its button is shown for a past day only if that day was completed, so there is
  // nothing left to seal.
  const complete = () => completeDay({ buildPlan: buildNow, marketTradeDate: figuresDate, boardNameOf, t })

  return (
    <div className="review-columns">
      <div className="review-columns__main">
        <div className="review-page__head">
          <h3>
            {t('reviewFlow.recap.planFor', {
              date: formatDate(adjacentTradeDate(reviewMarket, reviewDate, 1), 'longDay', { timeZone: 'UTC' }),
            })}
          </h3>
          {pricesDate && pricesDate < reviewDate && targets.length > 0 && (
            <span>{t('reviewFlow.marketStep.dataThrough', { date: pricesDate })}</span>
          )}
          <span className="review-page__actions">
            {!isPast && targets.length > 0 && <AddToWatchlistButton stocks={stocks} />}
            {(isCompleted || !isPast) && (
              <BattlePlanPosterButton
                reviewDate={reviewDate}
                seal={() => isReadOnly || complete()}
                getData={() => posterDataOf(plan, t)}
              />
            )}
            {!isReadOnly && (
              <Button variant={targets.length > 0 ? 'primary' : 'secondary'} onClick={complete}>
                {t('reviewFlow.recap.complete')}
              </Button>
            )}
            {isCompleted && !isPast && (
              <Button onClick={() => review().reopenReview()}>{t('reviewFlow.recap.reopen')}</Button>
            )}
          </span>
        </div>
        {targets.length === 0 && (
          <EmptyState
            icon={<Icon icon={ListChecks} size="lg" />}
            title={t('reviewFlow.recap.empty')}
            description={isReadOnly ? undefined : t('reviewFlow.recap.emptyHint')}
            action={!isReadOnly && { label: t('reviewFlow.recap.chooseStocks'), onClick: () => onStepChange('stock') }}
          />
        )}
        <ul className="battle-plan__targets">
          {targets.map((target) => (
            <BattlePlanWatchRow
              key={target.symbol}
              item={target}
              isReadOnly={isReadOnly}
              isPast={isPast}
              onAskAgent={() => void askAboutReviewNames([target.name])}
              onJumpToChart={() => void selectChartSymbol(instrumentOf(target))}
              onOpenNews={(id) => {
                // The item is selected before the step changes, so the news step finds it already
                // chosen when it first renders.
                selectNews(id)
                onStepChange('news')
              }}
              onPlanChange={(patch) => review().upsertBattlePlanItem(target.symbol, { ...patch, name: target.name })}
              onRemoveFromPlan={() => moveStock(target.symbol, 'dropped')}
              onClearPlan={() => review().removeBattlePlanItem(target.symbol)}
            />
          ))}
        </ul>
        <PlanWords isReadOnly={isReadOnly} />
        <LeftOut plan={plan} isReadOnly={isReadOnly} />
        <PlanJournal isReadOnly={isPast} />
      </div>
      <PlanSide plan={plan} isReadOnly={isReadOnly} />
    </div>
  )
}

/** The plan has been sealed by now. */
function posterDataOf(plan: ReviewPlan, t: Translate) {
  // Read from the store at the time of the call and not through a hook: sealing may have just
  // written the snapshot, and values captured by the last render would lack its trade date.
  const state = useReviewWorkspaceStore.getState()
  const { reviewDate, reviewMarket, snapshotsByDate } = state
  const marketTradeDate = readPlanTradeDate(snapshotsByDate[reviewDate]?.payload)
  // A day without a memo gives the poster an empty text.
  const memo = workflowOf(state).battleMemo ?? ''
  return buildBattlePosterData(plan, { reviewDate, reviewMarket, marketTradeDate, memo }, t)
}

/** The stocks that the evening has dropped. A click takes one back. */
function LeftOut({ plan: { droppedTargets = [] }, isReadOnly }: { plan: ReviewPlan; isReadOnly: boolean }) {
  // The hook has to run before the early return, since React needs the same hooks in each render.
  const { t } = useI18n()
  if (droppedTargets.length === 0) return null
  return (
    <p className="battle-plan__dropped">
      {t('reviewFlow.recap.leftOut')}
      {droppedTargets.map(({ name, symbol }) => (
        <button
          key={symbol}
          type="button"
          disabled={isReadOnly}
          title={t('reviewFlow.recap.takeBack', { name })}
          onClick={() => moveStock(symbol, 'pool')}
        >
          {name}
        </button>
      ))}
    </p>
  )
}

/**
 * Dropping and taking back are the same operation with another stage: 'dropped' from a row, 'pool'
 * from the list of those left out. The symbol is put in upper case because it serves as the key of
 * the map. What was planned for the stock is not touched here; clearing that is a separate call,
 * removeBattlePlanItem.
 */
function moveStock(symbol: string, stage: WatchItem['stage']): void {
  setWatchStages(new Map([[upperText(symbol), stage]]))
}

/**
 * The memo and the conclusion stand together on the page but are stored apart: the memo in the
 * day's workflow, the conclusion in its notes. Each has its own draft and its own setter, so
 * saving one doesn't write the other.
 */
function PlanWords({ isReadOnly }: { isReadOnly: boolean }) {
  const { t } = useI18n()
  const memo = useReviewWorkspaceStore((state) => workflowOf(state).battleMemo ?? '')
  const conclusion = useReviewWorkspaceStore((state) => notesOf(state).conclusion)
  // Both drafts are asked to save in pauses of typing, which the short fields of a plan row don't
  // ask for.
  const pauses = { savesInPauses: true }
  const memoDraft = useDraft(memo, (text) => review().setBattleMemo(text), pauses)
  const conclusionDraft = useDraft(conclusion, (text) => review().updateNote('conclusion', text), pauses)
  // An open day shows both fields even when empty, so that they can be filled in. A read-only day
  // hides them only if both are empty; with one filled, the other shows as an empty field.
  if (isReadOnly && !memo && !conclusion) return null
  return (
    <div className="battle-plan__words">
      <Textarea
        fullWidth
        autoResize
        rows={2}
        label={t('reviewFlow.recap.memo')}
        maxLength={MAX_MEMO_LENGTH}
        readOnly={isReadOnly}
        {...memoDraft}
      />
      <Textarea
        fullWidth
        autoResize
        rows={2}
        label={t('reviewFlow.recap.conclusion')}
        readOnly={isReadOnly}
        {...conclusionDraft}
      />
    </div>
  )
}

/**
 * Adds all the plan's stocks in one go. With groups in the watchlist a click opens the menu and
 * the choice there starts the adding; without any it starts at once.
 */
function AddToWatchlistButton({ stocks }: { stocks: readonly StockInfo[] }) {
  const { t } = useI18n()
  const groups = useAppStore((state) => state.watchlistGroups)
  const anchor = useRef<HTMLButtonElement>(null)
  const [isChoosing, setChoosing] = useState(false)
  // While the adding runs the button is disabled, so a second click can't start it again.
  const { run, isRunning } = useAction()
  // Without a group id, no group is named to addPlanToWatchlist.
  const add = (groupId?: string) => run(() => addPlanToWatchlist(stocks, groupId))
  const label = t('reviewFlow.recap.addToWatchlist')
  return (
    <>
      <Tooltip content={label}>
        <IconButton
          ref={anchor}
          icon={<Icon icon={BookmarkPlus} />}
          aria-label={label}
          aria-busy={isRunning}
          disabled={isRunning}
          onClick={() => (groups.length > 0 ? setChoosing(true) : add())}
        />
      </Tooltip>
      <WatchlistGroupMenu
        selectionOnly
        anchorRef={anchor}
        isOpen={isChoosing}
        onClose={() => setChoosing(false)}
        groups={groups}
        isWatched={false}
        onSelectGroup={(id) => {
          // The menu closes before the adding starts, so it doesn't stay open while that runs. The
          // default group is passed on as no group, the same call as when there are no groups at
          // all.
          setChoosing(false)
          add(id === DEFAULT_GROUP_ID ? undefined : id)
        }}
      />
    </>
  )
}

/** A sealed target knows only its symbol. The day's watch items often know more. */
function useTargetInstruments(): (target: ReviewPlanTarget) => StockInfo {
  // Subscribes to the day's watch items, so the returned function looks through the current ones
  // after each change.
  const items = useReviewWorkspaceStore((state) => workflowOf(state).watchItems)
  return ({ symbol, name }) => {
    // Both symbols go through reviewSymbolKey, so two spellings that share a key count as the same
    // stock.
    const item = items.find((own) => reviewSymbolKey(own.symbol) === reviewSymbolKey(symbol))
    // Without a watch item the instrument is built from the target's symbol and name. The market
    // is the symbol's own suffix if it has one, and is otherwise worked out from the symbol.
    return item
      ? watchItemToInstrument(item)
      : toReviewInstrument(symbol, name, splitSuffix(symbol).suffix || reviewMarketOfSymbol(symbol))
  }
}
