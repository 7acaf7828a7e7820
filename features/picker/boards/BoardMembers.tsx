// The members of one board: live prices beside the limit facts of the last closed day.
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { PickerListPlaceholder, PickerLoading } from '#features/picker/list/PickerListPlaceholder.tsx'
import { RowStar } from '#features/picker/list/PickerRows.tsx'
import { usePickerWatchlistStar, type PickerStar } from '#features/picker/list/usePickerWatchlistStar.tsx'
import { formatPickerPrice } from '#features/picker/select/formatPickerPrice.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import {
  loadConceptMembers,
  loadIndustryMembers,
  loadLimitSentiment,
  loadMarketQuoteMap,
  type BoardMember,
  type MemberQuote,
} from './boardLoaders.ts'
import { LIMIT_FACTS, limitFactsOf } from './limitFacts.ts'
import { useBoardMemberQuotes } from './useBoardMemberQuotes.ts'
import type { PickerBoard } from './useBoardMoneyFlow.ts'

/**
 * Calendar days, with the limit included: a member that joined 30 days ago still counts as new,
 * one of 31 days ago does not.
 */
const NEW_MEMBER_DAYS = 30
/**
 * Keyed by the board's `kind`, so a further kind needs its loader here.
 */
const MEMBER_LOADERS = { industry: loadIndustryMembers, concept: loadConceptMembers }

interface BoardMembersProps {
  board: PickerBoard
  /** The day of the limit facts. */
  tradeDate: string
  /**
   * Qualified code of the stock whose boards were looked up; its row is marked and scrolled into
   * view. Undefined when the board was chosen by hand.
   */
  locatedCode: string | undefined
  isPhone: boolean
}

/** Give each board its own instance: it loads once. */
export function BoardMembers({ board, tradeDate, locatedCode, isPhone }: BoardMembersProps) {
  const { t } = useI18n()
  const boardName = useBoardNames()(board.name)
  const star = usePickerWatchlistStar()
  const current = useAppStore(selectCurrentStock)
  // Serves as the subject of the member request: raising it by one makes `useAnswer` drop the
  // failed answer and ask again, so the loading state shows during a retry.
  const [reloads, setReloads] = useState(0)
  const loaded = useAnswer(() => MEMBER_LOADERS[board.kind](board.code, board.name), reloads)
  const limits = useAnswer(() => loadLimitSentiment(tradeDate), tradeDate)
  // Members whose code does not normalize to a stock are dropped here, so the rows can rely on
  // `stock`. The list can thus be empty although the loader returned items.
  const members = (loaded?.items ?? []).flatMap((member) => {
    const stock = normalizeStockInfo({ code: member.tsCode, name: member.name, type: 'stock' })
    return stock ? { ...member, stock } : []
  })
  const quotes = useBoardMemberQuotes(members)
  // The last closes stand in only while no live price can be had, and the notice says so.
  const isWithoutPrices = quotes.error !== null && quotes.lookup.size === 0
  // The flag is also the subject, so the closes are requested when it turns true and forgotten as
  // soon as it turns false. In the usual case the loader resolves to undefined without a request.
  const closes = useAnswer(async () => (isWithoutPrices ? loadMarketQuoteMap() : undefined), isWithoutPrices)

  // Must stay below the hooks, which have to run in the same order on each render.
  if (!loaded) return <PickerLoading />
  if (members.length === 0) {
    // An empty list has two meanings: with an error it offers a retry, without one the board
    // simply has no members to show. An error beside existing members ends up in the notice below
    // instead.
    return loaded.error ? (
      <PickerListPlaceholder
        message={t('chartUi.picker.loadFailedRetry')}
        errorDetail={loaded.error}
        onRetry={() => setReloads(reloads + 1)}
      />
    ) : (
      <PickerListPlaceholder message={t('chartUi.picker.categoryEmpty', { category: boardName })} />
    )
  }
  // One notice at a time, in order of weight: prices first, then limit facts, then the member
  // list. If both prices and limit facts fail, the reader sees the message about prices.
  const notice =
    ((quotes.error || quotes.stale) && t('chartUi.picker.pricesStale')) ||
    (limits?.error && t('chartUi.picker.limitSentimentLoadFailed')) ||
    (loaded.error && t('chartUi.picker.refreshFailedStale'))

  return (
    <>
      {notice && <InlineNotice className="picker-list__notice">{notice}</InlineNotice>}
      <div className="board-member board-member--header" aria-hidden>
        <span>{t('chartUi.picker.name')}</span>
        <span>{t('chartUi.picker.price')}</span>
        <span>{t('chartUi.picker.change')}</span>
        {!isPhone && LIMIT_FACTS.map((key) => <span key={key}>{t(key)}</span>)}
      </div>
      <ul ref={listAsOneStop} className="boards__scroll" aria-label={boardName} onScroll={star.closeGroupMenu}>
        {members.map((member) => (
          <BoardMemberRow
            key={member.tsCode}
            member={member}
            quote={quotes.lookup.get(member.tsCode) ?? closes?.get(member.tsCode)}
            limit={limits?.items.find(({ tsCode }) => tsCode === member.tsCode)}
            isActive={!!current && toQualifiedCode(current) === member.tsCode}
            isLocated={member.tsCode === locatedCode}
            isPhone={isPhone}
            star={star}
          />
        ))}
      </ul>
      {star.groupMenu}
    </>
  )
}

/**
 * The parent resolves the quote and limit facts of each row by `tsCode`; either may be undefined,
 * and the row is still drawn.
 */
interface BoardMemberRowProps {
  member: BoardMember & { stock: StockInfo }
  quote: MemberQuote | undefined
  limit: LimitListRow | undefined
  isActive: boolean
  isLocated: boolean
  isPhone: boolean
  star: PickerStar
}

function BoardMemberRow({ member, quote, limit, isActive, isLocated, isPhone, star }: BoardMemberRowProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { tsCode, inDate = '', stock } = member
  const name = nameOf(stock)
  const ref = useRef<HTMLLIElement>(null)
  // Runs on mount and when the flag turns true, so locating a second stock in the same board
  // scrolls to its row, while price updates leave the scroll position alone.
  useEffect(() => {
    if (isLocated) ref.current?.scrollIntoView({ block: 'center' })
  }, [isLocated])
  // Read once per mounted row, in Beijing time, because joining dates are compared as days of that
  // zone. It does not move on if the row stays open past midnight.
  const [today] = useState(() => zonedDay(Date.now(), BEIJING_TIME_ZONE))
  const joinedDay = dayOfDateKey(inDate)
  // Both sides are day numbers, so plain subtraction gives days: a member that joined three days
  // ago yields 3, which is within 30, and gets the badge.
  const isNew = today - joinedDay <= NEW_MEMBER_DAYS
  // The facts match `LIMIT_FACTS` by index. The wide layout relies on that order for its column
  // heads, the phone layout for the label before each fact.
  const facts = limitFactsOf(limit)

  // Enter selects the stock only when the row itself is the event target. Key presses on the star
  // button bubble up to the row too, and without that check they would select the stock as well.
  return (
    <li
      ref={ref}
      className="board-member"
      tabIndex={0}
      aria-current={isActive}
      data-located={isLocated || undefined}
      data-sealed={limit?.limit === 'U' || undefined}
      onClick={() => star.fallbackSelect(stock)}
      onKeyDown={(event) => event.key === 'Enter' && event.target === event.currentTarget && star.fallbackSelect(stock)}
    >
      <span className="board-member__name">
        <span title={name}>{name}</span>
        <small>{tsCode}</small>
        {isNew && (
          <Badge
            size="sm"
            tone="accent"
            title={t('chartUi.picker.newMemberTooltip', { days: NEW_MEMBER_DAYS, date: dateKeyOfDay(joinedDay) })}
          >
            {t('chartUi.picker.newBadge')}
          </Badge>
        )}
      </span>
      <span data-sign={percentSign(quote?.pctChg)}>{formatPickerPrice(quote?.close, stock)}</span>
      <span data-sign={percentSign(quote?.pctChg)}>{withRealMinus(formatPercentLabel(quote?.pctChg))}</span>
      {!isPhone &&
        facts.map((fact, index) => (
          <span key={index} className="board-member__fact">
            {fact}
          </span>
        ))}
      <RowStar item={stock} star={star} />
      {isPhone && limit && (
        <small className="board-member__facts">
          {LIMIT_FACTS.map((key, index) => `${t(key)} ${facts[index]}`).join(' · ')}
        </small>
      )}
    </li>
  )
}

/** Loads again whenever `subject` changes. The loader must not reject. */
function useAnswer<Answer>(load: () => Promise<Answer>, subject: unknown): Answer | undefined {
  // The answer is stored together with the subject it was loaded for, which lets the hook tell a
  // current answer from an outdated one.
  const [last, setLast] = useState<{ subject: unknown; answer: Answer }>()
  // The effect event calls the `load` of the latest render, so callers can pass an inline function
  // without causing a new request on each render.
  const loadLatest = useEffectEvent(load)
  useEffect(() => {
    // The cleanup clears this flag when the subject changes or the component unmounts, so a slow
    // answer to an earlier subject can't replace a newer one.
    let isCurrent = true
    void loadLatest().then((answer) => isCurrent && setLast({ subject, answer }))
    return () => void (isCurrent = false)
  }, [subject])
  // On the render where the subject changes, the state still holds the previous answer. Comparing
  // subjects hides it at once, so callers see undefined until the new answer arrives.
  return last && last.subject === subject ? last.answer : undefined
}
