/*
 * Supplies a chart with marks for the days on which its stock was listed. A query picks the stock,
 * follows its history for changes, loads that history and turns the entries within the asked days
 * into marks. The provider remembers one stock at a time, and `onRefresh` is its way to make the
 * chart ask again after a change, a late answer or an outage. Pressing a mark opens the tab of the
 * list and passes the day on through `requestDragonTradeDate`.
 */
import { t } from '#app/i18n/i18n.ts'
import { withLabel } from '#app/i18n/joinTexts.ts'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import type { BarMark, MarksSymbolInfo } from '#chart/engine/marks/providers/MarksProvider.ts'
import { PROVIDER_TIMEOUT_MS } from '#chart/engine/marks/providers/MarksRegistry.ts'
import { formatDragonAmount } from '#features/rankings/dragon/dragonTexts.ts'
import { dragonReasonLabel, readableDragonReason } from '#features/rankings/dragon/listingReasons.ts'
import { requestDragonTradeDate } from '#features/rankings/dragon/dragonTradeDate.ts'
import { dragonReasonText, readDragonMetric } from '#market-data/reference/dragon-tiger/dragonClient.ts'
import {
  dragonStockSubjectId,
  loadDragonListingHistory,
  subscribeDragonStockHistory,
  type DragonListingHistory,
} from '#market-data/reference/dragon-tiger/dragonListingHistory.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { formatFixed, formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { DragonBoardEntry } from '#packages/core/wire/dragonTiger.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { classifyDragonReason } from '#packages/core/markets/dragonReasons.ts'

/** Bars of a day or longer begin at midnight. Within a day the mark stands at the last bar, since the list follows it. */
const DAILY = /^\d*(?:d|w|mo|q|y)$/
/**
 * Minutes since midnight: 15 * 60 - 1 = 899, which is 14:59, the minute before the close at 15:00.
 */
const LAST_MINUTE = 15 * 60 - 1
/**
 * From this many limit-ups in a row the label counts them and no longer tells the reason.
 */
const STREAK = 2

/** Tells a chart the days on which its stock was listed. A failure rejects, and is tried again with the next query. */
export class DragonTigerMarksProvider extends Owner {
  /**
   * Holds the subscription to the history of the stock in `subject`. Being owned, it ends with the
   * provider.
   */
  private readonly following = this.own(new Slot())
  /**
   * The callback looks up `onRefresh` when it runs, because a field can be initialised before the
   * constructor's parameter is stored on the instance.
   */
  private readonly returnRetry = this.own(new ReturnRetry(() => this.onRefresh()))
  private subject = ''

  constructor(private readonly onRefresh: () => void) {
    super()
  }

  async getMarks(symbol: MarksSymbolInfo, fromMs: number, toMs: number, timeframe: string): Promise<BarMark[]> {
    const subject = dragonStockSubjectId(symbol as Pick<MarksSymbolInfo, 'code' | 'name'> & StockInfo)
    // A symbol without a listing subject and a reader who isn't signed in get an empty answer, not
    // a failure, so no retry is started for them.
    if (!subject || !isSignedIn()) return []
    // Subscribes when the stock changes, not with each query. This comes before the load, so that
    // a change during the reading is heard too.
    if (subject !== this.subject) {
      this.subject = subject
      this.following.set(subscribeDragonStockHistory(subject, this.onRefresh))
    }
    const { items } = await this.load(subject)
    // Both ends become Beijing dates and count as inside. A range that starts at 09:30 on
    // 2026-03-03 therefore still holds that day's listing, which a comparison of instants with
    // midnight would lose. Keys written as YYYY-MM-DD sort as text in the order of the days.
    const [from, to] = [fromMs, toMs].map((timeMs) => dateKeyOfDay(zonedDay(timeMs, BEIJING_TIME_ZONE)))
    return items
      .filter(({ asOf }) => asOf >= from! && asOf <= to!)
      .map((entry) => buildDragonListMark(subject, entry, timeframe))
  }

  /** The chart takes a failure or a long silence for an answer, and a still one would not ask again by itself. */
  private async load(subject: string): Promise<DragonListingHistory> {
    const startMs = Date.now()
    try {
      const history = await loadDragonListingHistory(subject)
      // A success ends what an earlier failure had set going.
      this.returnRetry.reset()
      // An answer that took as long as the chart waits is too late for its own query, so the chart
      // is asked to query again.
      if (Date.now() - startMs >= PROVIDER_TIMEOUT_MS) this.onRefresh()
      return history
    } catch (error) {
      // The retry is arranged first, then the error goes on to the caller, who must not take a
      // failure for a stock without listings.
      this.returnRetry.after(error)
      throw error
    }
  }
}

/** The mark of one day. Pressing its label leads to the list of that day. */
export function buildDragonListMark(subject: string, entry: DragonBoardEntry, timeframe: string): BarMark {
  const { up, down } = readChartTheme()
  const { asOf } = entry
  // `1d`, `w` and `3mo` match and give midnight. `5m` and `1h` don't, so their mark stands at
  // 14:59.
  const minute = DAILY.test(timeframe) ? 0 : LAST_MINUTE
  // The id is made of stock and day, so a new reading gives the same mark the same id. An entry
  // without a net figure counts as 0 and takes the rising colour. The click exists only on pages
  // that have the rankings.
  return {
    kind: 'bar',
    id: `dragon-${subject}-${asOf}`,
    time: instantOnDay(dayOfDateKey(asOf), minute, BEIJING_TIME_ZONE),
    color: (readDragonMetric(entry, 'netBuy') ?? 0) >= 0 ? up : down,
    label: labelOf(entry),
    position: 'above',
    tooltip: tooltipOf(entry),
    ...(hasPagePart('rankings') && { onClick: () => setTimeout(() => openListOf(asOf)) }),
  }
}

/** What happened on that day. Lines without their figures are left out. */
function tooltipOf(entry: DragonBoardEntry): string[] {
  const text = (key: string, values?: Record<string, string>) => t(`chartUi.dragonList.${key}`, values)
  // The names on the right must keep the order of the variables on the left.
  const [net, traded, change, close, rate] = ['netBuy', 'lAmount', 'pctChange', 'close', 'turnoverRate'].map((name) =>
    readDragonMetric(entry, name),
  )
  const reason = dragonReasonText(entry)
  const tag = dragonReasonLabel(classifyDragonReason(reason), t)
  const readable = readableDragonReason(reason, t)
  // `lAmount` is bought and sold together, so half of it plus the net is what was bought: 10
  // traded with a net of 4 gives 7 bought and 3 sold. For the reason, the kind alone is shown
  // where the readable text is that same kind. In simplified Chinese the exchange's wording
  // follows the kind in brackets, and a reason of no named kind stands by itself. Empty lines drop
  // out at the end.
  return [
    text('tooltipTitle', { date: entry.asOf }),
    change !== undefined && close !== undefined
      ? text('tooltipChange', { change: withRealMinus(formatSigned(change, 2)), close: formatFixed(close, 2) })
      : '',
    net === undefined
      ? ''
      : text('tooltipNet', {
          side: text(net >= 0 ? 'buy' : 'sell'),
          net: formatDragonAmount(Math.abs(net)),
          amount: formatDragonAmount(traded === undefined ? undefined : (traded + net) / 2),
        }),
    rate !== undefined && rate > 0 ? text('tooltipTurnover', { rate: formatFixed(rate, 2) }) : '',
    tag === readable ? withLabel(t('panelExtras.dragonDaily.csvReason'), tag) : tag ? `[${tag}] ${reason}` : readable,
    hasPagePart('rankings') ? text('tooltipHint') : '',
  ].filter(Boolean)
}

function labelOf(entry: DragonBoardEntry): string {
  // A missing count is taken as 0, so the reason decides.
  const times = readDragonMetric(entry, 'limitTimes') ?? 0
  if (times >= STREAK) return t('chartUi.dragonList.labelBoardTimes', { times })
  const reason = classifyDragonReason(dragonReasonText(entry))
  if (reason === 'trend') return t('chartUi.dragonList.labelTrend')
  // Both kinds of fall share a label. Whatever is left, such as a reason about turnover, gets the
  // general one.
  return t(`chartUi.dragonList.${reason === 'drop' || reason === 'trend-down' ? 'labelDown' : 'labelDragon'}`)
}

function openListOf(date: string): void {
  // The tab is called up before the day is requested. If the list isn't listening yet, the date
  // waits in `dragonTradeDate.ts` until it subscribes.
  eventBus.emit('switch-right-panel-tab', { tab: 'dragon' })
  requestDragonTradeDate(date)
}
