/*
 * Shows one news item as a list row: a head with time, source and title, a button that asks about
 * it, its topics, and a body that a press on the head opens. Only the open state belongs to the
 * row. Presses on a topic or on the question go back to the parent with the topic or the item. The
 * row is memoized, so the parent has to pass callbacks that stay the same between renders, or each
 * of its renders reaches every row.
 */
import { ArrowUpRight } from 'lucide-react'
import { memo, useState, type KeyboardEvent } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import type { NewsItem, NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { relativeNewsTime, useTopicNames } from './newsTexts.ts'

/** News are written in one language, whatever the interface speaks. */
const NEWS_LANGUAGE = byEdition({ cn: 'zh-CN', global: 'en' })

interface NewsItemRowProps {
  item: NewsItem
  now: number
  showSource?: boolean
  onTopicClick: (topic: NewsTopic) => void
  onAsk: (item: NewsItem) => void
  /** Its question is being prepared. */
  askBusy: boolean
}

/** A press on an item with a text opens it. */
export const NewsItemRow = memo(function NewsItemRow({
  item,
  now,
  showSource,
  onTopicClick,
  onAsk,
  askBusy,
}: NewsItemRowProps) {
  const { t } = useI18n()
  const topicNameOf = useTopicNames()
  const [isOpen, setOpen] = useState(false)
  const { title, content, url, topics, sourceLabel, source } = item
  const timeMs = newsTimeMs(item)
  // The label goes before the bare source. Where both are empty, the dot after the time is left
  // out too.
  const shownSource = showSource && (sourceLabel || source)
  // The address becomes an href only after sanitizing, and an empty result leaves the link out.
  const link = url && sanitizeAnswerLink(url)
  const toggle = () => setOpen((wasOpen) => !wasOpen)
  const press = (event: KeyboardEvent) => {
    // Keys that bubble up from something inside the head don't count, only those pressed on the
    // head itself.
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
    // Without this, the space key would scroll the list as well.
    event.preventDefault()
    toggle()
  }
  // An item without a text spreads an empty string here, which adds no role, tab stop or handler.
  // The aria-expanded value is more than a hint for screen readers: the news tab looks for it in
  // the list to tell whether the user is reading.
  const expandable = content && {
    role: 'button',
    tabIndex: 0,
    'aria-expanded': isOpen,
    onClick: toggle,
    onKeyDown: press,
  }
  return (
    <li className="news-item">
      <div className="news-item__head" {...expandable}>
        <p className="news-item__meta">
          {timeMs > 0 && <time dateTime={new Date(timeMs).toISOString()}>{relativeNewsTime(timeMs, t, now)}</time>}
          {timeMs > 0 && shownSource && ' · '}
          {shownSource && <span lang={NEWS_LANGUAGE}>{shownSource}</span>}
        </p>
        <p className="news-item__title">
          <span lang={NEWS_LANGUAGE}>{title}</span>
        </p>
      </div>
      <AskAiButton
        mark
        scene="news.item"
        className="news-item__ask"
        target={title}
        disabled={askBusy}
        onAsk={() => onAsk(item)}
      />
      {isOpen && (
        <div className="news-item__body">
          <p>
            <span lang={NEWS_LANGUAGE}>{content}</span>
          </p>
          {link && (
            <a href={link} target="_blank" rel="noreferrer noopener">
              {t('news.readOriginal')}
              <Icon icon={ArrowUpRight} size="sm" />
            </a>
          )}
        </div>
      )}
      {topics.length > 0 && (
        <div className="news-item__topics">
          {topics.map((topic) => (
            <Button
              key={topic.code}
              variant="ghost"
              size="xs"
              className="news-item__topic"
              data-topic={topic.type === 'stock' ? 'stock' : 'board'}
              onClick={() => onTopicClick(topic)}
            >
              <span lang={topicNameOf(topic) === topic.name ? NEWS_LANGUAGE : undefined}>{topicNameOf(topic)}</span>
            </Button>
          ))}
        </div>
      )}
    </li>
  )
})
