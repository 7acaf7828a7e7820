/*
 * Draws the figures of one share's opening auction in a single row. A hook reads the auction row
 * for a symbol and date and polls for it, a builder joins it with the open and previous close
 * handed in by the parent, and the component prints the figures that are known. The same model
 * supplies the texts and raw numbers of the ask button. Until a price is known from either source,
 * nothing is rendered.
 */
import { useEffect, useState } from 'react'
import { formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatChartPercent, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { askParts } from '#chart/host/askParts.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { fetchAuctionRows, isAuctionWindowNow } from '#market-data/quotes/whole-market/fetchAuctionRows.ts'
import { toTsCode } from '#market-data/reference/toTsCode.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'

const POLL_INTERVAL_MS = 20_000

/**
 * The two prices come in as props and the row from the hook, so the strip can appear before the
 * row has been read.
 */
interface AuctionFacts {
  row: ReferenceRow | undefined
  sessionOpen: number | undefined
  prevClose: number | undefined
}

/**
 * Null marks a figure that is not known, and its item is left out. Zero is a known figure and is
 * printed. The price cannot be null, because without one there is no model.
 */
interface AuctionStripModel {
  price: number
  changePercent: number | null
  volume: number | null
  turnover: number | null
  volumeRatio: number | null
  turnoverRate: number | null
}

const log = createLogger('Intraday')

interface CallAuctionStripProps extends Omit<AuctionFacts, 'row'> {
  symbol: StockInfo
  date: string
  /** The same date, where it is not the market's last day. */
  pastDate: string | undefined
  chartIndex: number
}

/** The result of the opening auction of one A-share on one date. */
export function CallAuctionStrip({ symbol, date, pastDate, chartIndex, ...prices }: CallAuctionStripProps) {
  const { t } = useI18n()
  // The hook runs inside this argument, so it has to stay above the early return: React needs the
  // same hooks in each render.
  const model = buildAuctionStripModel({ row: useAuctionRow({ tsCode: toTsCode(symbol), date }), ...prices })
  if (!model) return null
  const { market, code } = symbol
  const direction = percentSign(model.changePercent)
  const { Auction: AskButton } = askParts()
  const { price, changePercent: changePct, volumeRatio, turnover: amount } = model
  // An unknown figure becomes an empty text here, while `raw` keeps its null.
  const textOf = (value: number | null, format: (value: number) => string) => (value === null ? '' : format(value))
  const asked = {
    price: formatInstrumentPrice(price, market, code),
    change: textOf(changePct, formatChartPercent),
    volumeRatio: textOf(volumeRatio, (ratio) => formatFixed(ratio, 2)),
    amount: textOf(amount, formatTurnoverText),
    raw: { price, changePct, volumeRatio, amount },
  }
  const item = (labelKey: string, value: number | null, format: (value: number) => string, tone = 0) =>
    value !== null && <Figure label={t(labelKey)} text={format(value)} direction={tone} />
  // A turnover rate below 0.01 gets four decimals, since 0.0042 would read 0.00% with two.
  return (
    <div className="intraday__figures intraday__auction" role="group" aria-label={t('chartUi.pattern.auctionStrip')}>
      <span>{t('chartUi.pattern.auctionTitle')}</span>
      {pastDate && <span>{pastDate}</span>}
      {item(
        'chartUi.pattern.auctionPrice',
        model.price,
        (price) => formatInstrumentPrice(price, market, code),
        direction,
      )}
      {item('chartUi.pattern.auctionChange', model.changePercent, formatChartPercent, direction)}
      {item('chartUi.pattern.auctionVolume', model.volume, (volume) => formatVolumeByAsset(volume, market, code))}
      {item('chartUi.pattern.auctionAmount', model.turnover, formatTurnoverText)}
      {item('chartUi.pattern.auctionVolumeRatio', model.volumeRatio, (ratio) => formatFixed(ratio, 2))}
      {item(
        'chartUi.pattern.auctionTurnover',
        model.turnoverRate,
        (rate) => `${formatFixed(rate, rate < 0.01 ? 4 : 2)}%`,
      )}
      {AskButton && (
        <LateBoundary screen={AskButton}>
          <AskButton stock={symbol} date={date} chartIndex={chartIndex} {...asked} />
        </LateBoundary>
      )}
    </div>
  )
}

/** `direction` is the sign of the change that colours it. */
export function Figure({ label, text, direction }: { label?: string; text: string; direction: number }) {
  return (
    <span className="intraday__figure">
      {label}
      <b data-sign={direction}>{text}</b>
    </span>
  )
}

function buildAuctionStripModel({ row, sessionOpen, prevClose }: AuctionFacts): AuctionStripModel | undefined {
  const figure = (name: string) => (isFiniteNumber(row?.[name]) ? row[name] : null)
  // With `||`, a price of zero counts as missing and gives way to the session's open. If that is
  // zero or absent too, there is no strip.
  const price = figure('price') || sessionOpen
  if (!price) return undefined
  // The caller's previous close goes before the row's own. A price of 11 on a base of 10 is a
  // change of 10 percent; without a base, or with a zero one, the change stays null instead of
  // dividing by zero.
  const base = prevClose || figure('pre_close')
  return {
    price,
    changePercent: base ? percentFromBase(price, base) : null,
    volume: figure('vol'),
    turnover: figure('amount'),
    volumeRatio: figure('volume_ratio'),
    turnoverRate: figure('turnover_rate'),
  }
}

/** It reads again while the rows of the date are still coming in. */
function useAuctionRow({ tsCode, date }: { tsCode: string; date: string }): ReferenceRow | undefined {
  // The row is kept with the symbol and date it was read for, so that a row of an earlier pair can
  // be told apart.
  const [read, setRead] = useState<{ tsCode: string; date: string; row: ReferenceRow | undefined }>()
  useEffect(() => {
    // Plain variables serve here because the poll must see the latest value without restarting the
    // effect.
    let isCurrent = true
    let hasRow = false
    // A failed read is logged and leaves `hasRow` as it was, so if no row has come yet, the next
    // tick tries again.
    const load = () =>
      fetchAuctionRows(date, { tsCode }).then(
        ([row]) => {
          hasRow = !!row
          if (isCurrent) setRead({ tsCode, date, row })
        },
        (error: unknown) => log.info(`The auction of ${tsCode} could not be read.`, error),
      )
    void load()
    // Once a row is there, ticks read again only during the auction window of the date, when its
    // figures can still change.
    const stop = startVisibilityAwarePoll(() => (!hasRow || isAuctionWindowNow(date)) && load(), POLL_INTERVAL_MS)
    return () => {
      isCurrent = false
      stop()
    }
  }, [tsCode, date])
  // In the first render after a change of symbol or date, the state still holds the earlier
  // answer. This check hides it until the new one comes.
  return read?.tsCode === tsCode && read.date === date ? read.row : undefined
}
