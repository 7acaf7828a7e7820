/*
 * Shows one watched stock in a panel: its chart, the user's note, and buttons to ask about it, to
 * go to the stock step or to remove it. The bars are loaded for the date of the figures, the cost,
 * levels and trades come from the holdings in the workspace store, and both meet in the chart.
 * Changes go out through the actions of review(). A read-only panel shows the note as plain text
 * and offers no removal.
 */
import { ListFilter, Trash2 } from 'lucide-react'
import { useMemo } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { askAboutReviewNames, RECAP_SCENE } from '#features/review/asking/askAboutReviewNames.ts'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { review, useFiguresDate } from '#features/review/window/reviewDay.ts'
import { useDraft } from '#features/review/window/useDraft.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { cutCandlesAtTradeDate } from '#packages/core/markets/settledDays.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { ledgerTradesOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { openHoldingsOf } from '#packages/core/review/ledger/openHoldingOf.ts'
import type { WatchItem } from '#packages/core/review/records/watchItems.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { ReviewCandleChart } from './ReviewCandleChart.tsx'
import './WatchItemDetail.css'

const SHOWN_CANDLES = 60
/**
 * Upper limit for one request, however far back the day under review lies.
 */
const MAX_CANDLES = 250
const CHART_HEIGHT_PX = 180
const MAX_NOTE_LENGTH = 50

interface WatchItemDetailProps {
  item: WatchItem
  readOnly: boolean
  onClose: () => void
}

/** The last months of a watched stock, the user's note on it, and where to go from here. */
export function WatchItemDetail({ item, readOnly, onClose }: WatchItemDetailProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = watchItemToInstrument(item)
  const name = nameOf(stock) || item.symbol
  const { value: candles, isLoading, dataState } = useDailyCandles(stock, useFiguresDate())
  const holdings = useReviewWorkspaceStore((state) => state.holdings)
  // Without an open holding this is undefined, and spreading it into the chart adds no props. The
  // instrument is made again from the item, so that the memo depends on the item and not on a
  // value computed anew in each render.
  const held = useMemo(() => joinAccounts(openHoldingsOf(holdings, watchItemToInstrument(item))), [holdings, item])
  const note = useDraft(item.note ?? '', (text) => review().updateWatchItemNote(item.symbol, text.trim()))
  const noteLabel = t('reviewFlow.recap.remarkPlaceholder')
  return (
    <div className="watch-detail">
      {isLoading ? (
        <div aria-busy style={{ height: CHART_HEIGHT_PX }} />
      ) : (
        <ReviewCandleChart
          instrument={{ market: stock.market, code: stock.code }}
          candles={candles ?? []}
          height={CHART_HEIGHT_PX}
          {...held}
        />
      )}
      <DataNote dataState={dataState} />
      {readOnly ? (
        item.note && <p>{item.note}</p>
      ) : (
        <Input
          size="sm"
          fullWidth
          maxLength={MAX_NOTE_LENGTH}
          placeholder={noteLabel}
          aria-label={noteLabel}
          {...note}
        />
      )}
      <div className="watch-detail__actions">
        <AskAiButton
          showLabel
          scene={RECAP_SCENE}
          target={readOnly ? `${name} · ${t('reviewFlow.aiAsk.historical')}` : name}
          disabled={readOnly}
          onAsk={() => void askAboutReviewNames([name])}
        />
        <Button
          size="xs"
          icon={<Icon icon={ListFilter} size="sm" />}
          onClick={() => {
            review().setActiveStep('stock')
            onClose()
          }}
        >
          {t('reviewFlow.watchDock.goConverge')}
        </Button>
        {!readOnly && (
          <Button
            size="xs"
            icon={<Icon icon={Trash2} size="sm" />}
            onClick={() => {
              // The panel closes before its item leaves the list, so that it doesn't stay open on
              // a stock that is gone.
              onClose()
              review().removeWatchItem(item.symbol)
            }}
          >
            {t('reviewFlow.watchDock.removeShort')}
          </Button>
        )}
      </div>
    </div>
  )
}

/** What the ledger says about a stock, in all accounts that hold it together. */
function joinAccounts(accounts: readonly Holding[]) {
  // The reductions below have no start value and would throw on an empty list.
  if (accounts.length === 0) return undefined
  const quantity = accounts.map((holding) => holding.quantity).reduce(decimalSum)
  // Weights each account's average cost by its quantity: 100 at 10 and 300 at 12 cost 4,600
  // together, which over 400 shares gives 11.5, where a plain mean of the two prices would give
  // 11.
  const cost = accounts.map((holding) => decimalProduct(holding.quantity, holding.avgCost)).reduce(decimalSum)
  // Levels are not averaged. The first account that has a stop loss supplies it, and the first
  // that has a target supplies that, so the two may come from different accounts.
  return {
    avgCost: cost / quantity,
    stopLoss: accounts.find(({ stopLoss }) => stopLoss)?.stopLoss,
    targetPrice: accounts.find(({ targetPrice }) => targetPrice)?.targetPrice,
    trades: accounts.flatMap(ledgerTradesOf),
  }
}

/** The unadjusted bars up to the day under review. */
function useDailyCandles(stock: StockInfo, tradeDate: string) {
  // The key holds both the stock and the day, so a change of either asks for other bars.
  return useReviewData<Candle[]>(`review:candles:${toQualifiedCode(stock)}:${tradeDate}`, async () => {
    const daysSince = Math.max(0, (Date.now() - Date.parse(tradeDate)) / DAY_MS)
    // Bars after the day under review are cut off below, so one more is requested for each
    // calendar day since then. A day that lies 30.4 days back asks for 60 + 31 = 91 bars, which is
    // ample because markets don't trade on every calendar day. Beyond 190 days the upper limit of
    // 250 applies.
    const countBack = Math.min(MAX_CANDLES, SHOWN_CANDLES + Math.ceil(daysSince))
    const { candles } = await fetchCandlesFirstPage(stock, '1d', undefined, { countBack, adjust: 'none' })
    // The cut has to come before the slice. The other way round, bars after the day would use up
    // some of the 60 places and then vanish, which would leave a shorter chart.
    const known = cutCandlesAtTradeDate(stock, candles, tradeDate)
    return { value: known.slice(-SHOWN_CANDLES), failures: [] }
  })
}
