/*
 * Shows the day's news as a filtered list beside the details of one event, and lets the user plan
 * or ignore each. The events come from `useReviewNewsEvents`, while what the user did with them
 * lies in the review's workflow as `newsActions`, keyed by event id. Rows and details write there
 * through `setNewsStatus`, and the list is derived from both on the next render. Which event is
 * selected is kept outside the component. Related stocks open in the chart, and related concepts
 * lead to the sector step.
 */
import { ArrowUpRight, Check, ClipboardPlus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { ReviewStepAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { WatchItemButton } from '#features/review/stocks/WatchableStock.tsx'
import { reviewHoldingsOf } from '#features/review/window/completion.ts'
import { review, useReviewDay, useReviewWorkflow } from '#features/review/window/reviewDay.ts'
import { ReviewSide, SideSection } from '#features/review/window/ReviewSide.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import type { NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { activeWatchItems, reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'
import { reviewMarketOfSymbol, toReviewInstrument, watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import type { ReviewNewsEvent } from './newsEvents.ts'
import { selectNews, useSelectedNewsId } from './selectedNews.ts'
import { useReviewNewsEvents } from './useReviewNewsEvents.ts'
import './NewsStep.css'

/**
 * The order is that of the chips. `policy` and `company` are compared directly with an event's
 * `eventType`, so they have to be spelled like it.
 */
const FILTERS = ['all', 'watchlist', 'policy', 'company', 'planned'] as const
type Filter = (typeof FILTERS)[number]
/**
 * What the rows and details show. `pending` is never written to the workflow: an event without an
 * entry is pending.
 */
type NewsStatus = 'pending' | 'planned' | 'ignored'

/**
 * For each block of related topics; further ones are dropped without a note.
 */
const MAX_TOPICS = 8
/**
 * The row's small line names at most this many of the user's stocks.
 */
const MAX_NAMED_HITS = 2

/** The day's news by what they mean to this user. What is planned goes into tomorrow's plan. */
export function NewsStep() {
  const { t } = useI18n()
  const { reviewDate } = useReviewDay()
  const { events, isLoading, dataState, reload } = useReviewNewsEvents()
  const { newsActions } = useReviewWorkflow()
  const selectedId = useSelectedNewsId()
  const [filter, setFilter] = useKeptChoice<Filter>('review news', 'all')
  const hitsOf = useReviewHits()
  // Ignored events aren't filtered out here. They stay under `all`, and under their type, with the
  // status in the row.
  const shown = events.filter((event) => passes(event, newsActions[event.id], filter))
  // What was ignored here stays until the user chooses something else, or a second click would ignore the next one.
  const [ignoredId, setIgnoredId] = useState('')
  // An event can drop out of the list by being ignored, as a planned one does under the `planned`
  // filter. Its id in `ignoredId` still lets it count as selectable.
  const isKept = (event: ReviewNewsEvent) => event.id === ignoredId || shown.includes(event)
  // Falls back to the first shown event when nothing is selected or the selected one has left the
  // list. With an empty list this is undefined, and there are no details.
  const selected = events.find((event) => event.id === selectedId && isKept(event)) ?? shown[0]
  return (
    <div className="review-columns">
      <div className="review-columns__main">
        <div className="review-page__head">
          <h3>{t('reviewDomain.steps.news.title')}</h3>
          <span className="review-page__actions">
            <ReviewStepAskButton scene="review.news" date={reviewDate} />
            <Tooltip content={t('reviewFlow.newsStep.refresh')}>
              <IconButton
                icon={<Icon icon={RefreshCw} />}
                aria-label={t('reviewFlow.newsStep.refresh')}
                disabled={isLoading}
                onClick={reload}
              />
            </Tooltip>
          </span>
        </div>
        <FilterChips
          aria-label={t('reviewFlow.newsStep.filterAria')}
          className="news-filters"
          options={FILTERS.map((value) => ({ value, label: t(`reviewFlow.newsStep.filter.${value}`) }))}
          value={filter}
          onChange={(value) => {
            setFilter(value)
            // Ends the hold on the ignored event, so under the new filter it is judged like the
            // others.
            setIgnoredId('')
          }}
        />
        <DataNote dataState={dataState} />
        {isLoading && <SkeletonRows />}
        {!isLoading && shown.length === 0 && dataState.status !== 'error' && (
          <p className="review-page__note">{t('reviewFlow.newsStep.empty')}</p>
        )}
        <ul ref={listAsOneStop} className="news-list">
          {shown.map((event) => (
            <NewsRow
              key={event.id}
              event={event}
              status={statusOf(newsActions[event.id])}
              reviewHits={hitsOf(event)}
              isSelected={event === selected}
            />
          ))}
        </ul>
      </div>
      {selected && (
        <NewsDetail
          event={selected}
          status={statusOf(newsActions[selected.id])}
          onIgnore={() => {
            // The details may show this event merely because it is first in the list. Selecting it
            // makes the choice explicit; otherwise the id in `ignoredId` would match no selection,
            // and the details would jump to the next event.
            selectNews(selected.id)
            setIgnoredId(selected.id)
          }}
        />
      )}
    </div>
  )
}

interface NewsRowProps {
  event: ReviewNewsEvent
  status: NewsStatus
  /** The user's own stocks that it names. */
  reviewHits: readonly string[]
  /**
   * True also for the first row when it is shown by default, without a click.
   */
  isSelected: boolean
}

/**
 * One event as two separate controls: the title selects it, and the button at the end puts it into
 * the plan or takes it out.
 */
function NewsRow({ event, status, reviewHits, isSelected }: NewsRowProps) {
  const { t } = useI18n()
  const { id, title, importance, timeMs, sourceLabel, eventType, matchedWatchlist } = event
  const isPlanned = status === 'planned'
  const planTip = t(isPlanned ? 'reviewFlow.newsStep.unplanTip' : 'reviewFlow.newsStep.planTip')
  // Serves as both the tooltip and the accessible name, since the bare number doesn't say what it
  // measures.
  const heat = t('reviewFlow.newsStep.heatAria', { value: importance })
  // Parts that don't apply are false and are filtered out before joining, so no separator is left
  // without a text. A pending event gets no status part.
  const meta = [
    t(`reviewFlow.newsStep.type.${eventType}`),
    formatShortDateTime(timeMs),
    reviewHits.length > 0 &&
      t('reviewFlow.newsStep.reviewTag', {
        names: reviewHits.slice(0, MAX_NAMED_HITS).join(t('configUi.common.listSeparator')),
      }),
    matchedWatchlist && `★ ${t('reviewFlow.common.watchlist')}`,
    status !== 'pending' && t(`reviewFlow.newsStep.status.${status}`),
  ]
  return (
    <li className="news-row" data-status={status}>
      <button type="button" aria-pressed={isSelected} onClick={() => selectNews(id)}>
        <span lang="zh-CN">{title}</span>
        <small>
          {meta.filter(Boolean).join(' · ')} {sourceLabel && <span lang="zh-CN">{sourceLabel}</span>}
        </small>
      </button>
      <Tooltip content={heat}>
        <span className="news-row__heat" role="img" aria-label={heat}>
          {importance}
        </span>
      </Tooltip>
      <Tooltip content={planTip}>
        <IconButton
          size="sm"
          className="news-row__plan"
          icon={<Icon icon={isPlanned ? Check : ClipboardPlus} size="sm" />}
          aria-label={`${planTip} · ${title}`}
          aria-pressed={isPlanned}
          onClick={() => setNewsStatus(id, isPlanned ? 'pending' : 'planned')}
        />
      </Tooltip>
    </li>
  )
}

interface NewsDetailProps {
  event: ReviewNewsEvent
  status: NewsStatus
  /**
   * Called before the status is stored, and only when the event becomes ignored, not when that is
   * taken back.
   */
  onIgnore: () => void
}

function NewsDetail({ event, status, onIgnore }: NewsDetailProps) {
  const { t } = useI18n()
  const { id, title, content, hotReason, url, relatedStocks, relatedConcepts } = event
  // The address comes from the news source, so it passes through `sanitizeAnswerLink` first. When
  // nothing comes of it, the link is left out.
  const link = url && sanitizeAnswerLink(url)
  const isIgnored = status === 'ignored'
  return (
    <ReviewSide label={t('reviewFlow.newsStep.detailAria')}>
      <section className="news-detail">
        <h4>
          <span lang="zh-CN">{title}</span>
        </h4>
        <p className="review-page__note">{hotReason}</p>
        {content && <span lang="zh-CN">{content}</span>}
        <span className="news-detail__actions">
          {link && (
            <a href={link} target="_blank" rel="noopener noreferrer">
              {t('reviewFlow.newsStep.original')} <Icon icon={ArrowUpRight} size="sm" aria-hidden />
            </a>
          )}
          <Button
            size="xs"
            aria-pressed={isIgnored}
            onClick={() => {
              // Comes before the status changes, so the event is already held when the change
              // takes it out of the filtered list.
              if (!isIgnored) onIgnore()
              // An event has one status, so ignoring a planned one removes it from the plan.
              // Taking that back leaves it pending, not planned again.
              setNewsStatus(id, isIgnored ? 'pending' : 'ignored')
            }}
          >
            {t(isIgnored ? 'reviewFlow.newsStep.unignore' : 'reviewFlow.newsStep.ignore')}
          </Button>
        </span>
      </section>
      <NewsRelatedBlock title={t('reviewFlow.newsStep.stocks')} topics={relatedStocks} newsEventId={id} />
      <NewsRelatedBlock title={t('reviewFlow.newsStep.concepts')} topics={relatedConcepts} />
    </ReviewSide>
  )
}

interface NewsRelatedBlockProps {
  title: string
  topics: readonly NewsTopic[]
  /** The topics are stocks, and can be watched because of this event. */
  newsEventId?: string
}

/**
 * One block for both kinds of topic. `newsEventId` decides which it is: with it a topic is named
 * as an instrument, opens the chart and can be watched; without it, it is named as a board and
 * opens the sector step.
 */
function NewsRelatedBlock({ title, topics, newsEventId }: NewsRelatedBlockProps) {
  const { nameOf } = useInstrumentNames()
  const boardNameOf = useBoardNames()
  // Stands below the hooks because they must run in the same order on every render, with or
  // without topics.
  if (topics.length === 0) return null
  return (
    <SideSection title={title}>
      <ul>
        {topics.slice(0, MAX_TOPICS).map((topic) => {
          const { code, name } = topic
          // Built for concepts as well, but used only for stocks.
          const stock = toReviewInstrument(code, name, reviewMarketOfSymbol(code))
          const shownName = newsEventId ? nameOf(stock) : boardNameOf(name)
          return (
            <li key={code} className="review-side__row news-topic">
              <button
                type="button"
                className="review-stock"
                onClick={() => (newsEventId ? void selectChartSymbol(stock) : openConcept(code))}
              >
                <span lang={languageOfBoardName(shownName)}>{shownName}</span>
              </button>
              {newsEventId && <WatchItemButton stock={stock} source="news" origin={{ newsEventId }} />}
            </li>
          )
        })}
      </ul>
    </SideSection>
  )
}

/**
 * `action` is the stored value, not the status made of it. After `all`, `watchlist` and `planned`
 * are dealt with, the filter that is left is an event type: `policy` passes an event whose
 * `eventType` is `policy`, whatever was done with it.
 */
function passes(event: ReviewNewsEvent, action: string | undefined, filter: Filter): boolean {
  if (filter === 'all') return true
  if (filter === 'watchlist') return event.matchedWatchlist
  return filter === 'planned' ? action === 'planned' : event.eventType === filter
}

/** What an older version has stored counts as handled, but has no place of its own. */
function statusOf(action: string | undefined): NewsStatus {
  // Undefined, an empty string and `pending` all give pending. Every other value except `planned`
  // gives ignored.
  return action === 'planned' ? 'planned' : action && action !== 'pending' ? 'ignored' : 'pending'
}

/**
 * Changes one event's entry and builds new objects instead of writing into the stored ones. The
 * others are carried over.
 */
function setNewsStatus(id: string, status: NewsStatus): void {
  review().updateWorkflow((workflow) => {
    // Takes the entry out first. For `pending` that is the whole change, so the record holds only
    // events that were handled; otherwise the new status is put back under the same id.
    const { [id]: _before, ...others } = workflow.newsActions
    return { ...workflow, newsActions: status === 'pending' ? others : { ...others, [id]: status } }
  })
}

/**
 * The concept is chosen before the step changes, so the sector step already finds it when it
 * opens.
 */
function openConcept(code: string): void {
  review().selectSector('concept', code)
  review().setActiveStep('sector')
}

/** The names of the watched and the held stocks that an event mentions. */
function useReviewHits(): (event: ReviewNewsEvent) => string[] {
  const { watchItems } = useReviewWorkflow()
  const { reviewMarket } = useReviewDay()
  // Selects just the holdings, so other changes in the workspace don't render the news again.
  const holdings = useReviewWorkspaceStore((state) => state.holdings)
  const { nameOf } = useInstrumentNames()
  // Watch items that are no longer active don't count, and holdings are those of the market under
  // review.
  const own = [...activeWatchItems(watchItems), ...reviewHoldingsOf(holdings, reviewMarket)]
  // A stock that is both watched and held has one key and so appears once. The keys must have the
  // form of an event's `stockKeys`, or nothing would match.
  const names = new Map(own.map((item) => [reviewSymbolKey(item.symbol), nameOf(watchItemToInstrument(item))]))
  // Keeps the order in which the event lists its stocks. A stock that isn't the user's gives an
  // empty array, which `flatMap` drops, so an event without hits returns an empty list.
  return ({ stockKeys }) => stockKeys.flatMap((key) => names.get(key) ?? [])
}
