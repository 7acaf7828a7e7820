// The datasets of mainland companies. Each panel is one description.
import { t } from '#app/i18n/i18n.ts'
import { formatPercent2, formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { formatCompactDate, formatDateNotBefore, formatQuantity, signedQuantity } from '#features/market/panelParts.tsx'
import { seatNameText } from '#features/rankings/dragon/dragonTexts.ts'
import {
  fetchHolderTradesWithFallback,
  fetchShareFloatsWithFallback,
  fetchTop10FloatHoldersWithFallback,
  fetchTop10HoldersWithFallback,
} from '#market-data/reference/companies/holders.ts'
import {
  fetchExpressWithFallback,
  fetchForecastWithFallback,
  readDividends,
} from '#market-data/reference/companies/statements.ts'
import { fetchBlockTradesWithFallback } from '#market-data/reference/trading/tradingStatistics.ts'
import { tradeDateKeyOfTime } from '#packages/core/markets/zones/tradeDates.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { percentChangeOf } from '#packages/core/numbers/percentChangeOf.ts'
import { cutName, dividendStageText, forecastRangeText, forecastTypeOf, reportPeriodText } from './companyTexts.ts'
import { datasetPanel } from './DatasetTable.tsx'

/**
 * Compared with the amount of a block trade; a trade of exactly this size is already marked.
 */
const LARGE_TRADE_YUAN = 1e8
/**
 * Compared with floatRatio, which is in percent: 5 earns the badge and 4.99 does not.
 */
const LARGE_FLOAT_PERCENT = 5
/**
 * Upper limits for the whole list. The table shows fewer at first and reveals the rest, up to
 * these limits, on request.
 */
const MAX_ROWS = { blockTrades: 20, dividends: 20, holderTrades: 30 }

/**
 * Derives the row type from what a fetcher resolves to, so the helpers below follow when the
 * fetcher changes. Parameters typed as never let a function with any parameter list satisfy the
 * constraint.
 */
type RowOf<Fetcher extends (...args: never[]) => Promise<unknown[]>> = Awaited<ReturnType<Fetcher>>[number]
type TopHolder = RowOf<typeof fetchTop10HoldersWithFallback>
type ShareFloat = RowOf<typeof fetchShareFloatsWithFallback>

/** Payouts have up to four decimals, of which none may be rounded away. */
const payoutText = (amount: number) =>
  amount > 0
    ? amount.toLocaleString('en', { useGrouping: false, minimumFractionDigits: 2, maximumFractionDigits: 6 })
    : MISSING_NUMBER
/**
 * Rows without a price carry no positive number, and those show as missing, not as 0.00.
 */
const priceText = (price: number) => (price > 0 ? formatFixed(price, 2) : MISSING_NUMBER)

export const ForecastPanel = datasetPanel({
  dataset: 'forecast',
  fetcher: fetchForecastWithFallback,
  emptyKey: 'marketIntel.fundamental.forecast.empty',
  columns: [
    { labelKey: 'marketIntel.common.reportPeriod', cell: ({ endDate }) => reportPeriodText(endDate) },
    {
      labelKey: 'marketIntel.fundamental.forecast.type',
      // Text and sign come from one lookup, so the wording and the tone of the badge cannot drift
      // apart.
      cell({ type }) {
        const { text, sign } = forecastTypeOf(type)
        return <Badge tone={sign > 0 ? 'up' : sign < 0 ? 'down' : 'neutral'}>{text}</Badge>
      },
    },
    {
      labelKey: 'marketIntel.fundamental.forecast.netProfitChange',
      cell: ({ pChangeMin, pChangeMax }) => forecastRangeText(pChangeMin, pChangeMax),
      // The upper end of the range decides the colour, and the lower end only steps in where the
      // upper is missing. A forecast of -10 to 5 takes 5 and counts as rising; without both ends
      // the cell stays neutral.
      sign({ pChangeMin, pChangeMax }) {
        const change = pChangeMax ?? pChangeMin
        return change === null ? 0 : change > 0 ? 1 : -1
      },
      // The summary is too long for a column, so it is only the hover text of the range.
      title: ({ summary }) => summary,
    },
    {
      labelKey: 'marketIntel.fundamental.forecast.annDate',
      cell: ({ annDate, endDate }) => formatDateNotBefore(annDate, endDate),
    },
  ],
})

export const ExpressPanel = datasetPanel({
  dataset: 'express',
  fetcher: fetchExpressWithFallback,
  emptyKey: 'marketIntel.fundamental.express.empty',
  columns: [
    {
      labelKey: 'marketIntel.common.reportPeriod',
      cell: ({ endDate }) => reportPeriodText(endDate),
      title: ({ perfSummary }) => perfSummary,
    },
    { labelKey: 'marketIntel.fundamental.express.revenue', cell: ({ revenue }) => formatQuantity(revenue) },
    { labelKey: 'marketIntel.fundamental.express.netProfit', cell: ({ nIncome }) => formatQuantity(nIncome) },
    {
      labelKey: 'marketIntel.fundamental.express.netProfitYoy',
      // The percentage is worked out here from two fields of the row. Despite its name,
      // yoyNetProfit is an operand of that calculation and is not shown as a percentage itself.
      cell: ({ nIncome, yoyNetProfit }) => withRealMinus(formatPercentLabel(percentChangeOf(nIncome, yoyNetProfit), 1)),
      // Repeats the calculation of the cell so that colour and figure agree. A change that cannot
      // be computed becomes 0, because the table needs a number.
      sign: ({ nIncome, yoyNetProfit }) => percentChangeOf(nIncome, yoyNetProfit) ?? 0,
    },
  ],
  // A second line halves what the table shows at first, from ten rows to five.
  under: ({ annDate, endDate }) =>
    t('marketIntel.fundamental.express.announced', { date: formatDateNotBefore(annDate, endDate) }),
})

export const BlockTradePanel = datasetPanel({
  dataset: 'block_trade',
  fetcher: fetchBlockTradesWithFallback,
  emptyKey: 'marketIntel.fundamental.blockTrade.empty',
  // Cuts without sorting, so the order of the fetcher decides which 20 trades remain.
  arrange: (rows) => rows.slice(0, MAX_ROWS.blockTrades),
  columns: [
    { labelKey: 'marketIntel.common.date', cell: ({ tradeDate }) => formatCompactDate(tradeDate) },
    { labelKey: 'marketIntel.fundamental.blockTrade.priceYuan', cell: ({ price }) => formatFixed(price, 2) },
    { labelKey: 'marketIntel.common.volume', cell: ({ vol }) => formatQuantity(vol) },
    { labelKey: 'marketIntel.common.amount', cell: ({ amount }) => formatQuantity(amount) },
  ],
  isMarked: ({ amount }) => amount >= LARGE_TRADE_YUAN,
  // The visible name passes through seatNameText, and the title keeps the name as the dataset has
  // it. Each side is checked on its own, so a missing buyer does not hide the seller.
  under: ({ buyer, seller }) => (
    <>
      <div title={buyer}>
        {t('marketIntel.common.buy')} {buyer ? seatNameText(buyer, t) : MISSING_NUMBER}
      </div>
      <div title={seller}>
        {t('marketIntel.common.sell')} {seller ? seatNameText(seller, t) : MISSING_NUMBER}
      </div>
    </>
  ),
})

/**
 * The arrange function is declared further down. This works because function declarations are
 * hoisted, while a const arrow function there would not yet be initialised when this panel is
 * built.
 */
export const ShareFloatPanel = datasetPanel({
  dataset: 'share_float',
  fetcher: fetchShareFloatsWithFallback,
  emptyKey: 'marketIntel.fundamental.shareFloat.empty',
  arrange: upcomingFirst,
  columns: [
    { labelKey: 'marketIntel.fundamental.shareFloat.floatDate', cell: ({ floatDate }) => formatCompactDate(floatDate) },
    { labelKey: 'marketIntel.fundamental.shareFloat.floatSize', cell: ({ floatShare }) => formatQuantity(floatShare) },
    { labelKey: 'marketIntel.fundamental.shareFloat.floatRatio', cell: ({ floatRatio }) => formatPercent2(floatRatio) },
  ],
  // The planned badge uses the same test as the sorting, so the badged rows are exactly the
  // leading group. A missing ratio counts as 0 and earns no badge for size.
  under: (row) => (
    <>
      <span>{row.holderName || MISSING_NUMBER}</span>
      <span>
        {isUpcoming(row) && <Badge>{t('marketIntel.fundamental.shareFloat.planned')}</Badge>}
        {(row.floatRatio ?? 0) >= LARGE_FLOAT_PERCENT && (
          <Badge tone="warning">{t('marketIntel.fundamental.shareFloat.largeScale')}</Badge>
        )}
      </span>
    </>
  ),
})

/**
 * Shared by the two holder panels, whose rows have the same shape. The row type is written out
 * here because the object stands outside datasetPanel, which could otherwise infer it from the
 * fetcher.
 */
const topHolders = {
  // Keeps one report period, that of the first row, so the fetcher has to put the wanted period
  // first. The assertion holds on an empty list too, since filter then does not call the function.
  arrange: (rows: readonly TopHolder[]) => rows.filter(({ endDate }) => endDate === rows[0]!.endDate),
  // Gets the arranged rows. There is at least one: the card renders only lists with rows, and the
  // filter above keeps the first.
  note: ([holder]: readonly TopHolder[]) => formatCompactDate(holder!.endDate),
  columns: [
    {
      labelKey: 'marketIntel.fundamental.top10.holderName',
      // The name is cut to fit beside the figures, so the title has to carry it in full.
      cell: ({ holderName }: TopHolder) => cutName(holderName, 12),
      title: ({ holderName }: TopHolder) => holderName,
      isName: true,
    },
    {
      labelKey: 'marketIntel.fundamental.top10.holdAmount',
      cell: ({ holdAmount }: TopHolder) => formatQuantity(holdAmount),
    },
    { labelKey: 'marketIntel.common.ratio', cell: ({ holdRatio }: TopHolder) => formatPercent2(holdRatio) },
    {
      labelKey: 'marketIntel.common.change',
      // No change and an unknown change both show as missing, since 0 is falsy as well.
      cell: ({ holdChange }: TopHolder) => (holdChange ? signedQuantity(holdChange) : MISSING_NUMBER),
      // The raw amount will do, because the table reduces it with Math.sign: -35000 becomes -1.
      sign: ({ holdChange }: TopHolder) => holdChange,
    },
  ],
}

export const Top10HoldersPanel = datasetPanel({
  dataset: 'top10_holders',
  fetcher: fetchTop10HoldersWithFallback,
  emptyKey: 'marketIntel.fundamental.top10.empty',
  ...topHolders,
})

export const Top10FloatHoldersPanel = datasetPanel({
  dataset: 'top10_floatholders',
  fetcher: fetchTop10FloatHoldersWithFallback,
  emptyKey: 'marketIntel.fundamental.top10Float.empty',
  ...topHolders,
})

export const HolderTradesPanel = datasetPanel({
  dataset: 'stk_holdertrade',
  fetcher: fetchHolderTradesWithFallback,
  emptyKey: 'marketIntel.fundamental.holderTrades.empty',
  arrange: (rows) => rows.slice(0, MAX_ROWS.holderTrades),
  columns: [
    {
      labelKey: 'marketIntel.fundamental.shareFloat.holder',
      cell: ({ holderName }) => cutName(holderName, 8),
      title: ({ holderName }) => holderName,
      isName: true,
    },
    {
      labelKey: 'marketIntel.fundamental.holderTrades.direction',
      // Only IN counts as an increase; any other code reads as a decrease, here and in the sign
      // below.
      cell: ({ inDe }) => t(`marketIntel.fundamental.holderTrades.${inDe === 'IN' ? 'increase' : 'decrease'}`),
      sign: ({ inDe }) => (inDe === 'IN' ? 1 : -1),
    },
    {
      labelKey: 'marketIntel.fundamental.holderTrades.changeVolume',
      // The direction has its own column, so the volume goes without a sign. The check in front
      // lets a missing volume through as it is, where Math.abs would turn null into 0.
      cell: ({ changeVol }) => formatQuantity(changeVol && Math.abs(changeVol)),
    },
    { labelKey: 'marketIntel.fundamental.holderTrades.avgPriceYuan', cell: ({ avgPrice }) => priceText(avgPrice) },
  ],
  under: ({ annDate }) => formatCompactDate(annDate),
})

export const DividendPanel = datasetPanel({
  dataset: 'dividend',
  fetcher: readDividends,
  emptyKey: 'marketIntel.fundamental.dividend.empty',
  arrange: (rows) => rows.slice(0, MAX_ROWS.dividends),
  columns: [
    { labelKey: 'marketIntel.common.reportPeriod', cell: ({ endDate }) => reportPeriodText(endDate) },
    { labelKey: 'marketIntel.fundamental.dividend.plan', cell: ({ divProc }) => dividendStageText(divProc) },
    {
      labelKey: 'marketIntel.fundamental.dividend.perShareYuan',
      // Uses the finer format because two decimals would shorten a payout such as 0.1234.
      cell: ({ cashDiv }) => payoutText(cashDiv),
      sign: ({ cashDiv }) => cashDiv,
    },
    {
      labelKey: 'marketIntel.fundamental.dividend.stockPerShare',
      // Adds both kinds of new shares for each share held: 0.3 and 0.2 give 0.50. A sum of 0 shows
      // as missing.
      cell: ({ stkDiv, stkBoRate }) => priceText(stkDiv + stkBoRate),
    },
    { labelKey: 'marketIntel.fundamental.dividend.exDate', cell: ({ exDate }) => formatCompactDate(exDate) },
  ],
})

/** The coming unlocks, the next first, and then the past ones, the latest first. The day is China's. */
function upcomingFirst(rows: readonly ShareFloat[]): readonly ShareFloat[] {
  // Dates are compared as text, and toSorted leaves the cached rows untouched. If today is the
  // 10th, unlocks on the 8th, 12th, 9th and 15th come out as 12th, 15th, 9th and 8th.
  const upcoming = rows.filter(isUpcoming).toSorted((a, b) => (a.floatDate < b.floatDate ? -1 : 1))
  const past = rows.filter((row) => !isUpcoming(row)).toSorted((a, b) => (a.floatDate > b.floatDate ? -1 : 1))
  return [...upcoming, ...past]
}

/**
 * An unlock due today still counts as upcoming. The clock is read at each call, so the answer can
 * change at midnight without new data.
 */
function isUpcoming({ floatDate }: ShareFloat): boolean {
  return floatDate >= tradeDateKeyOfTime(Date.now())
}
