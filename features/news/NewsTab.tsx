/*
 * Shows the news tab: categories, a search field, a topic filter and the list itself, or a sign-in
 * prompt for visitors. Category, topic, instrument and settled search text form one query, which
 * goes to useNews, and what comes back is grouped by day and drawn as rows. Category and topic are
 * kept choices that outlive the component, while the search is local state. Rows report presses
 * upwards: a stock topic opens that instrument, another topic becomes the filter, and a question
 * goes to askAboutNews.
 */
import { ArrowUp, Newspaper, Search, X } from 'lucide-react'
import { Fragment, use, useCallback, useEffect, useState } from 'react'
import { useLatestAsk } from '#agent/asking/entry/useLatestAsk.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { PageShownContext } from '#app/platform/phone/pageContexts.ts'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { useKeptChoice } from '#features/market/useKeptChoice.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { openStockPicker } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { NewsItem, NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { MAX_NEWS_KEYWORD_LENGTH } from '#packages/core/wire/news.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { openLookedUpSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { askAboutNews, resolveTopicStock } from './askAboutNews.ts'
import { NewsItemRow } from './NewsItemRow.tsx'
import { NEWS_CATEGORIES, newsQueryKey, type NewsCategory } from './newsQuery.ts'
import { newsDayLabel, useTopicNames } from './newsTexts.ts'
import { useNews } from './useNews.ts'
import './NewsTab.css'

/** How long the user must stop typing before a search begins. */
const SEARCH_DELAY_MS = 300

/**
 * Made once outside the component, so that the merged ref gets the same function on each render.
 */
const itemsAsOneStop = asOneStop('.news-item')

/** The news of the markets. It starts anew for each user. */
export function NewsTab() {
  const { t } = useI18n()
  const visible = use(PageShownContext)
  // A user object that is still in the store after signing out doesn't count, since the id is read
  // only while signed in.
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  // The key mounts a new list for another user, so typed words, open rows and a begun search don't
  // pass from one to the other.
  if (userId) return <News key={userId} visible={visible} />
  return (
    <div className="news">
      <PanelHeader title={t('news.title')} />
      <SignInPrompt icon={Newspaper} title={t('news.signInFirst')} />
    </div>
  )
}

/** The news of a replayed instrument would tell what comes. */
function selectToldStock(state: AppState): StockInfo | null {
  // Null stands for "no instrument" as well as for "replayed". Either way the instrument tab goes
  // away and the query carries no code.
  const stock = selectCurrentStock(state)
  return isReplayed(state, stock) ? null : stock
}

function News({ visible }: { visible: boolean }) {
  const { t } = useI18n()
  const names = useInstrumentNames()
  const topicNameOf = useTopicNames()
  const stock = useAppStore(selectToldStock)
  const [category, setCategory] = useKeptChoice<NewsCategory>('news category', 'all')
  const [topic, setTopic] = useKeptChoice<NewsTopic | undefined>('news topic', undefined)
  const [isSearching, setSearching] = useState(false)
  const [typed, setTyped] = useState('')
  // Closing the search makes the text empty, which ends the search without the delay. The typed
  // words stay, so opening the field again searches for them once more.
  const text = useSettled(isSearching ? typed.trim() : '', SEARCH_DELAY_MS)
  // The kept category isn't overwritten here. Who chose the instrument's news and loses the
  // instrument sees all news, and is back on the instrument's tab as soon as there is one again.
  const shownCategory = category === 'instrument' && !stock ? 'all' : category
  const query = { category: shownCategory, instrumentCode: stock ? newsCodeOf(stock) : '', topic, text }
  const list = useBeginAtTop<HTMLDivElement>(newsQueryKey(query))
  const listRef = useMergedRef(list, itemsAsOneStop)
  // The user counts as reading when the list is scrolled down, or when a row is open even at the
  // very top. It looks at the page at the moment of the call, so scrolling needs no state and no
  // render, and the function itself stays the same.
  const isReading = useCallback(
    () => (list.current?.scrollTop ?? 0) > 0 || Boolean(list.current?.querySelector('[aria-expanded="true"]')),
    [list],
  )
  const news = useNews(query, { enabled: visible, isReading })

  // Goes down to the memoized rows, so its identity matters: it changes only when setTopic does.
  const openTopic = useCallback(
    (chosen: NewsTopic) => {
      // A stock is opened in the workspace and leaves topic, search and category of the list as
      // they are.
      if (chosen.type === 'stock') return openTopicStock(chosen)
      setTopic(chosen)
      setSearching(false)
    },
    [setTopic],
  )
  // A tab shows its whole category, so a topic or a search from before must not narrow it. The
  // topic is a kept choice and would otherwise still be there after the switch.
  const choose = (next: NewsCategory) => {
    setTopic(undefined)
    setSearching(false)
    setCategory(next)
  }
  return (
    <Tabs className="news" value={shownCategory} onValueChange={choose}>
      <PanelHeader
        title={t('news.title')}
        actions={
          <Tooltip content={t('news.search')}>
            <IconButton
              icon={<Icon icon={Search} />}
              aria-label={t('news.search')}
              aria-pressed={isSearching}
              onClick={() => setSearching(!isSearching)}
            />
          </Tooltip>
        }
        tabs={
          <TabList aria-label={t('news.title')}>
            {NEWS_CATEGORIES.map((value) =>
              value === 'instrument' ? (
                stock && (
                  <Tab key={value} value={value}>
                    {names.nameOf(stock)}
                  </Tab>
                )
              ) : (
                <Tab key={value} value={value}>
                  {t(`news.category.${value}`)}
                </Tab>
              ),
            )}
          </TabList>
        }
      />
      {isSearching && (
        <div className="news__search">
          <SearchField
            autoFocus
            aria-label={t('news.search')}
            maxLength={MAX_NEWS_KEYWORD_LENGTH}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            onKeyDown={(event) => {
              // While an input method is composing, Escape belongs to it and must not close the
              // search.
              if (event.key !== 'Escape' || isComposingKeyEvent(event)) return
              event.preventDefault()
              setSearching(false)
            }}
          />
        </div>
      )}
      {topic && !text && (
        <div className="news__topic">
          <span>{topicNameOf(topic)}</span>
          <IconButton
            size="xs"
            icon={<Icon icon={X} size="sm" />}
            aria-label={t('news.allTopics')}
            onClick={() => setTopic(undefined)}
          />
        </div>
      )}
      <TabPanel value={shownCategory} className="news__page">
        {news.waitingCount > 0 && (
          <Button
            variant="ghost"
            size="xs"
            className="news__waiting"
            icon={<Icon icon={ArrowUp} size="sm" />}
            onClick={() => {
              // What was waiting is shown first, then the list goes to its top. Unless a row is
              // open, that also makes isReading false again.
              news.showWaiting()
              list.current?.scrollTo({ top: 0 })
            }}
          >
            {t('news.waiting', { count: news.waitingCount })}
          </Button>
        )}
        <div ref={listRef} className="news__list">
          {news.error ? (
            <ErrorState message={t('news.loadFailed')} onRetry={news.reload} />
          ) : !news.items ? (
            <NewsSkeleton label={t('news.loading')} />
          ) : news.items.length === 0 ? (
            <EmptyState
              icon={<Icon icon={Newspaper} size="lg" />}
              title={t(text ? 'news.nothingFound' : 'news.empty')}
            />
          ) : (
            <Days items={news.items} onTopicClick={openTopic} />
          )}
          {news.hasMore && (
            <Button variant="ghost" size="sm" fullWidth className="news__more" onClick={news.showMore}>
              {t('news.more')}
            </Button>
          )}
        </div>
      </TabPanel>
    </Tabs>
  )
}

/**
 * Splits the items into days by comparing each one with the group before it, so it relies on items
 * that are already in order of time. Labels that read Today, Today, Yesterday give two groups.
 */
function Days({ items, onTopicClick }: { items: readonly NewsItem[]; onTopicClick: (topic: NewsTopic) => void }) {
  const { t } = useI18n()
  // Ticks twice a minute, so a text such as "5 min ago" is at most about half a minute behind, and
  // the day headings move on after midnight without new items.
  const now = useNowTicker(MINUTE_MS / 2)
  const { busyKey, run } = useLatestAsk()
  // The item's id is the key of the run, which is how just the row whose question is being
  // prepared gets askBusy. The callback must stay the same for the memoized rows.
  const ask = useCallback((item: NewsItem) => run(item.id, (isCurrent) => askAboutNews(item, isCurrent)), [run])
  const days: { label: string; items: NewsItem[] }[] = []
  for (const item of items) {
    const timeMs = newsTimeMs(item)
    // An item without a time gets an empty label, and its group is drawn without a heading.
    const label = timeMs ? newsDayLabel(timeMs, t, now) : ''
    // For the first item there is no group yet, and undefined differs from an empty label too. So
    // a group exists whenever the next line adds to it.
    if (days.at(-1)?.label !== label) days.push({ label, items: [] })
    days.at(-1)!.items.push(item)
  }
  // The index serves as key because a label may be empty and isn't bound to be unique.
  return days.map((day, i) => (
    <Fragment key={i}>
      {day.label && <h3 className="news__day">{day.label}</h3>}
      <ul className="news__items">
        {day.items.map((item) => (
          <NewsItemRow
            key={item.id}
            item={item}
            now={now}
            showSource
            onTopicClick={onTopicClick}
            onAsk={ask}
            askBusy={busyKey === item.id}
          />
        ))}
      </ul>
    </Fragment>
  ))
}

export function NewsSkeleton({ label }: { label: string }) {
  return (
    <div className="news__skeleton" role="status" aria-busy aria-label={label}>
      {Array.from({ length: 6 }, (_, i) => (
        <div key={i}>
          <Skeleton decorative width="24%" height={10} />
          <Skeleton decorative lines={2} height={12} />
        </div>
      ))}
    </div>
  )
}

/**
 * Nothing waits for the result. Unlike a question about the item, this lookup passes no signal and
 * so has no time limit of its own here. Where no instrument is found, the stock picker is the way
 * on.
 */
function openTopicStock(topic: NewsTopic): void {
  void openLookedUpSymbol(() => resolveTopicStock(topic), { onMissing: openStockPicker })
}

/**
 * The qualified code steps in only where the display symbol is null or undefined.
 */
function newsCodeOf(stock: StockInfo): string {
  return stock.displaySymbol ?? toQualifiedCode(stock)
}

/** The value as it was when it last stood still for a while. */
function useSettled(value: string, delayMs: number): string {
  // The first value counts as settled at once, so the first render has no delay.
  const [settled, setSettled] = useState(value)
  useEffect(() => {
    // Each change clears the timer of the one before. With 300 ms, "a" typed at 0 and "ab" at 200
    // settle once, as "ab" at 500. An empty value gets no delay, so that clearing the field brings
    // the full list back right away.
    const timer = setTimeout(() => setSettled(value), value ? delayMs : 0)
    return () => clearTimeout(timer)
  }, [value, delayMs])
  return settled
}
