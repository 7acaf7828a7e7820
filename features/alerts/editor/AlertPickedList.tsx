/*
 * Shows the editor's chosen conditions as a list of cards, each with its fields, a remove button
 * and, where due, an error or a warning that the level is already reached. The picks belong to the
 * parent: an edit or a removal builds a new array and hands it up through `onPicksChange`, and the
 * list redraws from the props that come back. Kept here are the uids of the cards whose price is
 * the user's own, which decide about the warning, and the last card count, which decides about
 * scrolling. The cards are checked again on each render, and the warning is considered once a card
 * has no issue.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { roundedPercentFor } from '#packages/core/numbers/decimals.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { describe } from './catalog.ts'
import { ISSUE_MESSAGES, validateAlertPick, type AlertPick } from './conditionForms.ts'
import { AlertPickEditor } from './pickEditors.tsx'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

interface AlertPickedListProps {
  picks: readonly AlertPick[]
  stock: StockInfo
  quote: Quote | null
  /**
   * Read for the first state of `pricedUids`. A later change of this prop has no effect on cards
   * that are already shown.
   */
  isNew: boolean
  /** Until the user tries to save, a field that is merely empty is no error. */
  showsMissing: boolean
  onPicksChange: (picks: AlertPick[]) => void
}

export function AlertPickedList({ picks, stock, quote, isNew, showsMissing, onPicksChange }: AlertPickedListProps) {
  const { t } = useI18n()
  /** The cards whose price is the user's own. The last price, which a new card is filled in with, is always reached. */
  const [pricedUids, setPricedUids] = useState<ReadonlySet<string>>(() => new Set(isNew ? [] : picks.map(uidOf)))
  const listRef = useRef<HTMLOListElement>(null)
  const shownCount = useRef(picks.length)
  useEffect(() => {
    // Only a longer list scrolls, so removing a card leaves the view in place. The ref starts at
    // the first render's count, so opening with three cards does not scroll either.
    if (picks.length > shownCount.current) listRef.current?.lastElementChild?.scrollIntoView({ block: 'nearest' })
    shownCount.current = picks.length
  }, [picks.length])

  function change(index: number, changed: AlertPick): void {
    const before = picks[index]!
    // The texts are compared, so a change of the operator alone does not make the price the user's
    // own.
    if (before.type === 'price' && changed.type === 'price' && changed.value !== before.value) {
      setPricedUids(new Set([...pricedUids, changed.uid]))
    }
    // Title and `catalogKey` are derived from the content, so they are laid over the edited card.
    // `describe` returns no uid, so the one in `changed` stays.
    onPicksChange(picks.with(index, { ...changed, ...describe(changed, t) }))
  }

  if (picks.length === 0) return <p className="alert-editor__empty">{t('panelExtras.alertCreate.pickedEmpty')}</p>
  return (
    <ol ref={listRef} className="alert-cards">
      {picks.map((pick, index) => {
        const label = t('panelExtras.alertCreate.conditionLabel', { index: index + 1 })
        const issue = validateAlertPick(pick)
        // The suffix has a meaning here: `price_required` waits for `showsMissing`, while
        // `price_invalid` shows at once. A new issue for an empty field needs the same ending to
        // be held back.
        const shownIssue = showsMissing || !issue?.endsWith('_required') ? issue : undefined
        return (
          <li key={pick.uid} className="alert-card">
            <header>
              <h3>{pick.title || label}</h3>
              <IconButton
                size="sm"
                icon={<CloseIcon size="sm" />}
                aria-label={`${t('panelExtras.alertCreate.pickedRemove')} ${label}`}
                onClick={() => onPicksChange(picks.toSpliced(index, 1))}
              />
            </header>
            <div className="alert-editor__fields">
              <AlertPickEditor
                picked={pick}
                prefix={label}
                invalid={shownIssue !== undefined}
                onChange={(changed) => change(index, changed)}
              />
            </div>
            {shownIssue && (
              <ErrorLine ref={scrollIntoView} className="alert-editor__error">
                {t(ISSUE_MESSAGES[shownIssue])}
              </ErrorLine>
            )}
            {!issue && (pick.type !== 'price' || pricedUids.has(pick.uid)) && isAlreadyPast(pick, stock, quote) && (
              <p className="alert-editor__warning">{t('panelExtras.alertCreate.alreadyPast')}</p>
            )}
          </li>
        )
      })}
    </ol>
  )
}

/** The message under the lowest field would otherwise appear below the fold. */
function scrollIntoView(message: HTMLElement | null): void {
  // When saving reveals several messages at once, a card without the focus does not pull the view
  // to itself. React also calls this with null when the message goes away.
  if (message?.parentElement?.contains(document.activeElement)) message.scrollIntoView({ block: 'nearest' })
}

const uidOf = ({ uid }: AlertPick) => uid

/**
 * Such a rule does not hit at once: the reading has to leave its level and reach it again. A change starts afresh with
 * each trading day.
 */
function isAlreadyPast(pick: AlertPick, stock: StockInfo, quote: Quote | null): boolean {
  if (pick.type === 'change') {
    const level = typedNumber(pick.value)
    const change = roundedPercentFor([level])(quote?.changePercent ?? NaN)
    // The level is a positive size, so the sign is turned for `below`: at a level of 3, a day's
    // change of -4 gives 4 >= 3 and counts as past, while +4 gives -4 and does not.
    return (pick.direction === 'above' ? change : -change) >= level && isDayUnderWay(stock)
  }
  // A plain `crossing` can come from either side, so no price counts as past it.
  if (pick.type !== 'price' || !quote || pick.operator === 'crossing') return false
  return pick.operator === 'crossing_up'
    ? quote.price >= typedNumber(pick.value)
    : quote.price <= typedNumber(pick.value)
}

/** A break at midday is part of the day. */
function isDayUnderWay(stock: StockInfo): boolean {
  const schedule = tradingScheduleOf(stock)
  // A day without sessions gives undefined here and counts as not under way.
  const lastSession = schedule.windowsOf(schedule.lastOpenedDay(Date.now())).at(-1)
  return lastSession !== undefined && lastSession.endMs > Date.now()
}
