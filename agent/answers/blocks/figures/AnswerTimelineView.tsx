/*
 * Lists events either in one run, each with its date, or in sections under a heading for each day.
 * Both layouts keep the order of the items and draw them with the same item component. An event's
 * title is a button if its place can be shown, and its caption holds the kind and the source, as a
 * link if the address passes sanitizeAnswerLink.
 */
import { Crosshair, ExternalLink } from 'lucide-react'
import { withLabel } from '#app/i18n/joinTexts.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import '#agent/answers/blocks/openButton.css'

export interface AnswerTimelineEvent {
  key: string
  date: string
  kind: string
  kindLabel: string
  title: string
  source?: string | undefined
  href?: string | undefined
  detail?: string | undefined
  badge?: string | undefined
  /** Shows the event's place, such as its bar. */
  onLocate?: (() => void) | undefined
  locateLabel?: string | undefined
  locateDisabledReason?: string | undefined
}

interface AnswerTimelineViewProps {
  items: readonly AnswerTimelineEvent[]
  /** A calendar has a heading for each day. */
  layout?: 'list' | 'calendar'
  label: string
}

export function AnswerTimelineView({ items, layout = 'list', label }: AnswerTimelineViewProps) {
  if (layout === 'list') {
    return (
      <ol className="answer-timeline" aria-label={label}>
        {items.map((item) => (
          <AnswerTimelineItem key={item.key} item={item} showsDate />
        ))}
      </ol>
    )
  }
  // The heading tells the date here, so the items leave it out. Each group has at least one event,
  // which is why its first one can be read without a check.
  return (
    <div role="group" aria-label={label}>
      {groupByDay(items).map((day, index) => (
        // A date may come back after another one, so its place belongs to the key.
        <section key={`${day[0]!.date}-${index}`} className="answer-timeline__day">
          <h5>{day[0]!.date}</h5>
          <ol className="answer-timeline">
            {day.map((item) => (
              <AnswerTimelineItem key={item.key} item={item} />
            ))}
          </ol>
        </section>
      ))}
    </div>
  )
}

function AnswerTimelineItem({ item, showsDate = false }: { item: AnswerTimelineEvent; showsDate?: boolean }) {
  const { date, kind, kindLabel, detail, badge, source, href } = item
  // An address that is missing or refused leaves the source as plain text. If there is an address
  // but no source, the link shows the host, and this needs an absolute address, since new URL
  // throws on a relative one.
  const address = href && sanitizeAnswerLink(href)
  return (
    <li data-kind={kind}>
      {showsDate && <time dateTime={date}>{date}</time>}
      <div className="answer-timeline__event">
        <p>
          <Title item={item} />
          {badge && <small className="answer-timeline__badge">{badge}</small>}
        </p>
        {detail && <p>{detail}</p>}
        <p className="answer-caption">
          {kindLabel}
          {(source || address) && ' · '}
          {address ? (
            <Tooltip content={address}>
              <a href={address} target="_blank" rel="noopener noreferrer nofollow">
                {source || new URL(address).host} <Icon icon={ExternalLink} size="sm" aria-hidden />
              </a>
            </Tooltip>
          ) : (
            source
          )}
        </p>
      </div>
    </li>
  )
}

function Title({ item }: { item: AnswerTimelineEvent }) {
  const { title, onLocate, locateLabel, locateDisabledReason } = item
  if (!onLocate) return <span>{title}</span>
  // The reason takes the place of the label in the tooltip. Only undefined means enabled, so even
  // an empty reason disables the button and withholds its click handler.
  return (
    <Tooltip content={locateDisabledReason ?? locateLabel}>
      <Button
        variant="ghost"
        size="xs"
        className="answer-open"
        iconRight={<Icon icon={Crosshair} size="sm" />}
        aria-label={locateLabel ? withLabel(locateLabel, title) : title}
        disabled={locateDisabledReason !== undefined}
        {...(locateDisabledReason === undefined && { onClick: onLocate })}
      >
        {title}
      </Button>
    </Tooltip>
  )
}

/** Only events that follow one another share a day. */
function groupByDay(items: readonly AnswerTimelineEvent[]): AnswerTimelineEvent[][] {
  const days: AnswerTimelineEvent[][] = []
  for (const item of items) {
    const day = days.at(-1)
    // The first item finds no group and opens one. The dates 18, 18, 25, 18 make three groups, the
    // last with a date that was there before; sorted items make one group for each date.
    if (day?.[0]!.date === item.date) day.push(item)
    else days.push([item])
  }
  return days
}
