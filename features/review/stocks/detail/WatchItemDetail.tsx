import { ListFilter, Trash2 } from 'lucide-react'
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
import { ledgerTradesOf } from '#packages/core/review/ledger/Holding.ts'
import { reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { ReviewCandleChart } from './ReviewCandleChart.tsx'
import './WatchItemDetail.css'

const SHOWN_CANDLES = 60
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
  const { value: candles = [], dataState } = useDailyCandles(stock, useFiguresDate())
  const holding = useReviewWorkspaceStore(({ holdings }) =>
    holdings.find((own) => !own.deletedAt && reviewSymbolKey(own.symbol) === reviewSymbolKey(item.symbol)),
  )
  const note = useDraft(item.note ?? '', (text) => review().updateWatchItemNote(item.symbol, text.trim()))
  const noteLabel = t('reviewFlow.recap.remarkPlaceholder')
  return (
    <div className="watch-detail">
      <ReviewCandleChart
        instrument={{ market: stock.market, code: stock.code }}
        candles={candles}
        height={CHART_HEIGHT_PX}
        {...(holding && {
          avgCost: holding.avgCost,
          stopLoss: holding.stopLoss,
          targetPrice: holding.targetPrice,
          trades: ledgerTradesOf(holding),
        })}
      />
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
          onAsk={() => askAboutReviewNames([name])}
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

/** The unadjusted bars up to the day under review. */
function useDailyCandles(stock: StockInfo, tradeDate: string) {
  return useReviewData<Candle[]>(`review:candles:${toQualifiedCode(stock)}:${tradeDate}`, async () => {
    const daysSince = Math.max(0, (Date.now() - Date.parse(tradeDate)) / DAY_MS)
    const countBack = Math.min(MAX_CANDLES, SHOWN_CANDLES + Math.ceil(daysSince))
    const { candles } = await fetchCandlesFirstPage(stock, '1d', undefined, { countBack, adjust: 'none' })
    const known = cutCandlesAtTradeDate(stock, candles, tradeDate)
    return { value: known.slice(-SHOWN_CANDLES), failures: [] }
  })
}
